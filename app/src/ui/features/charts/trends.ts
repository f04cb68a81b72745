// Trend lines of a series: the menu of their kinds, and the dialog for all that can be said about one.

import { ORDERS, PERIODS } from '../../../engine/drawing/chart/checked-trends.ts'
import {
  canHaveTrends,
  fittingTrends,
  TREND_KINDS,
  TREND_NAMES,
  trendsOf,
} from '../../../engine/drawing/chart/index.ts'
import type { Chart, ChartTrend, TrendKind } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, chosenIn, complain, Dialogs, field, fields, num, sel } from '../../widgets/dialogs.ts'
import type { Offer } from '../../window/commands.ts'
import { laidOutOnSheet } from './screen.ts'

/** Gives a series one trend line in the place of those it has, or none. */
function setTrend(chart: Chart, place: number, trend: ChartTrend | null): void {
  const series = chart.series[place]
  if (!series) return
  if (trend) series.trends = [trend]
  else delete series.trends
}

/**
 * The kinds of trend lines for a series; those that its numbers allow can be picked. `at` is the line that was
 * clicked.
 */
export function trendMenu(app: App, chart: Chart, place: number, at = 0): Offer[] {
  const series = chart.series[place]
  if (!series || !canHaveTrends(chart, series.kind ?? (place === 0 ? 'column' : 'line'))) return []
  const own = trendsOf(series)
  const fitting = fittingTrends(laidOutOnSheet(app, chart, app.sheet).data, place)
  const pick = (kind: TrendKind | null): void =>
    app.chartAct('Trendline', found => {
      // What was said about the line before holds for another kind too.
      const before = found.series[place]?.trends?.[0]
      setTrend(found, place, kind && { ...before, kind })
    })
  return [
    {
      label: 'Trendline',
      icon: 'chartLine',
      sub: [
        { label: 'None', checked: own.length === 0, run: () => pick(null) },
        { sep: true },
        ...TREND_KINDS.map(kind => ({
          label: TREND_NAMES[kind],
          checked: own.some(trend => trend.kind === kind),
          disabled: !fitting.includes(kind),
          run: () => pick(kind),
        })),
        { sep: true },
        { label: 'Format Trendline...', run: () => void app.dialogs.formatTrend(place, at) },
      ],
    },
  ]
}

const operations = {
  /** Changes one of the trend lines of a series, or gives it the first one. */
  async formatTrend(this: Dialogs, place: number, at = 0): Promise<void> {
    const { app } = this
    const chart = app.findChart(app.selChart)
    const series = chart?.series[place]
    if (!chart || !series || app.drawingsLocked([chart])) return
    const [before = trendsOf({ trends: [{ kind: 'linear' }] })[0]!] = trendsOf(series).slice(at)
    const kinds = TREND_KINDS.map(kind => [kind, TREND_NAMES[kind]] as const)
    const kind = sel(kinds, before.kind)
    const order = num(before.order, ORDERS)
    const period = num(before.period, PERIODS)
    const forward = num(before.forward, { min: 0 })
    const backward = num(before.backward, { min: 0 })
    const [equationLabel, equation] = chk('Display equation on chart', before.equation)
    const [fitLabel, fit] = chk('Display R-squared value on chart', before.rSquared)
    const orderField = field('Order:', order)
    const periodField = field('Period:', period)
    // A moving average has no equation, and ends where the points do.
    const ofLines = [
      field('Forecast forward:', forward, 'periods'),
      field('Forecast backward:', backward, 'periods'),
      equationLabel,
      fitLabel,
    ]
    const follow = (): void => {
      const chosen = chosenIn(kind, kinds)
      orderField.hidden = chosen !== 'polynomial'
      periodField.hidden = chosen !== 'movingAverage'
      for (const part of ofLines) part.hidden = chosen === 'movingAverage'
    }
    kind.addEventListener('change', follow)
    follow()
    const body = fields(field('Trendline:', kind), orderField, periodField, ofLines)
    const isBetween = (box: HTMLInputElement, { min, max }: typeof ORDERS): boolean => {
      const value = Number(box.value || Number.NaN)
      return (
        (Number.isInteger(value) && value >= min && value <= max) ||
        complain(box, `Enter a whole number from ${min} to ${max}.`)
      )
    }
    const isLength = (box: HTMLInputElement): boolean =>
      Number(box.value) >= 0 || complain(box, 'Enter 0 or a larger number.')
    const check = (): boolean => {
      const chosen = chosenIn(kind, kinds)
      if (chosen === 'movingAverage') return isBetween(period, PERIODS)
      return (chosen !== 'polynomial' || isBetween(order, ORDERS)) && isLength(forward) && isLength(backward)
    }
    if (!(await this.form('Format Trendline', body, { check }))) return
    app.chartAct('Format Trendline', found => {
      const own = found.series[place]
      if (!own) return
      const chosen = chosenIn(kind, kinds)
      const trends = Array.isArray(own.trends) ? [...own.trends] : []
      const { name, intercept } = trends[at] ?? {}
      trends[at] = {
        kind: chosen,
        ...(name !== undefined && { name }),
        ...(intercept !== undefined && { intercept }),
        ...(chosen === 'polynomial' && { order: Number(order.value) }),
        ...(chosen === 'movingAverage' && { period: Number(period.value) }),
        ...(Number(forward.value) > 0 && { forward: Number(forward.value) }),
        ...(Number(backward.value) > 0 && { backward: Number(backward.value) }),
        ...(equation.checked && { equation: true }),
        ...(fit.checked && { rSquared: true }),
      }
      own.trends = trends
    })
  },
}
type TrendDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends TrendDialogs {}
}

export function installTrendDialogs(): void {
  extend(Dialogs, operations)
}
