// The trend lines of a chart's series in a package.

import { esc, kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { canHaveTrends, trendsOf } from '../../../drawing/chart/index.ts'
import type { Chart, ChartSeries, ChartTrend, TrendKind } from '../../../drawing/records.ts'
import { isOn } from '../reading.ts'
import { numberOf, solid, val, valOf } from './chart-parts.ts'

const TYPES: readonly (readonly [string, TrendKind])[] = [
  ['exp', 'exponential'],
  ['linear', 'linear'],
  ['log', 'logarithmic'],
  ['movingAvg', 'movingAverage'],
  ['poly', 'polynomial'],
  ['power', 'power'],
]

/** The trend lines that a series shows, in its colour. */
export function trendsXml(chart: Chart, series: ChartSeries, drawnAs: string, color: string): string {
  if (!canHaveTrends(chart, drawnAs)) return ''
  const line = tag('a:ln', { w: '19050', cap: 'rnd' }, solid(color) + tag('a:prstDash', { val: 'sysDot' }))
  return trendsOf(series)
    .map(({ kind, name, order, period, forward, backward, intercept, equation, rSquared }) => {
      const type = TYPES.find(([, own]) => own === kind)![0]
      return tag(
        'c:trendline',
        {},
        (name ? `<c:name>${esc(name)}</c:name>` : '') +
          tag('c:spPr', {}, line) +
          val('c:trendlineType', type) +
          (kind === 'polynomial' ? val('c:order', order) : '') +
          (kind === 'movingAverage' ? val('c:period', period) : '') +
          (forward > 0 ? val('c:forward', forward) : '') +
          (backward > 0 ? val('c:backward', backward) : '') +
          (intercept === null ? '' : val('c:intercept', intercept)) +
          val('c:dispRSqr', rSquared ? 1 : 0) +
          val('c:dispEq', equation ? 1 : 0),
      )
    })
    .join('')
}

function readTrend(trend: XmlNode): ChartTrend {
  const kind = TYPES.find(([type]) => type === valOf(trend, 'trendlineType'))?.[1] ?? 'linear'
  const name = textOf(kid(trend, 'name')).trim()
  const read: ChartTrend = { kind, ...(name && { name }) }
  for (const field of ['order', 'period', 'forward', 'backward', 'intercept'] as const) {
    const value = numberOf(trend, field)
    if (value !== undefined) read[field] = value
  }
  // Both are on where the file names them without a value.
  if (kid(trend, 'dispEq') && isOn(valOf(trend, 'dispEq') ?? '1')) read.equation = true
  if (kid(trend, 'dispRSqr') && isOn(valOf(trend, 'dispRSqr') ?? '1')) read.rSquared = true
  return read
}

export function readTrends(series: XmlNode): Pick<ChartSeries, 'trends'> {
  const trends = kids(series, 'trendline').map(readTrend)
  return trends.length > 0 ? { trends } : {}
}
