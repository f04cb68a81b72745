// Waterfalls: how a value grows and shrinks step by step, with totals that stand on the axis.
import { addAxes, addBaseline } from './axes.ts'
import { valueText } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import type { LegendEntry, Sketch } from './frame.ts'
import { shortText } from './label-text.ts'
import { placeLabels } from './point-labels.ts'
import type { Box } from './scene.ts'
import { slotsOf } from './slots.ts'

/** Names that begin like this mean totals: "Total", "Grand total", "Net income", "Ending balance". */
const TOTAL = /^\s*(?:(?:grand\s+)?(?:sub[-\s]?)?totals?|net|ending|end|closing)(?![\w])/i

/** "Net new customers" is a step: a net amount is a total where it comes close to the sum so far. */
const NET = /^\s*net/i
const CLOSE = 0.02

/**
 * The bars that stand on the axis where a chart doesn't list them: those with names of totals, and a last one
 * that is the sum of all before it.
 */
export function usualTotals(values: ArrayLike<number | null>, nameOf: (i: number) => string): number[] {
  const totals: number[] = []
  let sum = 0
  const last = values.length - 1
  for (let i = 0; i <= last; i++) {
    const value = values[i] ?? Number.NaN
    const isSum = i > 1 && i === last && sum !== 0 && Math.abs(value - sum) <= Math.abs(sum) * 1e-9
    const name = nameOf(i)
    const isStep = i > 0 && i < last && NET.test(name) && Math.abs(value - sum) > Math.abs(sum) * CLOSE
    if (isSum || (TOTAL.test(name) && !isStep)) {
      totals.push(i)
      sum = Number.isNaN(value) ? sum : value
    } else sum += value || 0
  }
  return totals
}

/** Room between two bars, in widths of a bar. */
const GAP = 0.5
/** Bars closer than this have no lines between them. */
const NARROWEST = 3

/** A bar of a waterfall. */
export interface Step {
  readonly from: number
  readonly to: number
  readonly kind: 'up' | 'down' | 'total'
}

/** Where each bar begins and ends. A total without a number of its own shows the sum so far. */
export function stepsOf({ chart, series, categories }: ChartData): Step[] {
  const [first] = series
  const values = first?.values ?? new Float64Array()
  const nameOf = (i: number): string => (categories.count > 0 ? categories.text(i) : '')
  const totals = new Set(chart.totals ?? usualTotals(values, nameOf))
  // Listed ones count hidden cells, too.
  const placeOf = (i: number): number => (chart.totals && first ? first.placeOf(i) : i)
  let sum = 0
  return Array.from(values, (value, i) => {
    const from = sum
    if (totals.has(placeOf(i))) {
      sum = Number.isNaN(value) ? sum : value
      return { from: 0, to: sum, kind: 'total' }
    }
    sum += value || 0
    return { from, to: sum, kind: value < 0 ? 'down' : 'up' }
  })
}

export function waterfallEntries({ chart, series }: ChartData): LegendEntry[] {
  const place = series[0]?.place ?? 0
  const entry = (text: string, color: string): LegendEntry => ({
    text,
    color,
    sign: 'box',
    of: { kind: 'legend', series: place },
  })
  return [entry('Increase', chart.up), entry('Decrease', chart.down), entry('Total', chart.total)]
}

export function layWaterfall(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks, look } = sketch
  const { chart, categories } = data
  const [series] = data.series
  if (!series) return room
  const steps = stepsOf(data)
  const ends = steps.flatMap(({ from, to }) => [from, to])
  const slots = slotsOf({ ...categories, format: undefined }, steps.length, true)
  const axes = addAxes(sketch, room, {
    slots,
    values: {
      low: ends.reduce((a, b) => Math.min(a, b), 0),
      high: ends.reduce((a, b) => Math.max(a, b), 0),
      fromZero: true,
      format: series.format,
      beyond: chart.labels === 'none' ? 0 : 20,
    },
  })
  const width = axes.each / (1 + GAP)
  const colors = { up: chart.up, down: chart.down, total: chart.total }
  let pixel = Number.NaN
  for (const [i, { from, to, kind }] of steps.entries()) {
    // Of bars thinner than a pixel one is drawn for each.
    const here = Math.floor(axes.at(i))
    if (axes.each < 1 && here === pixel) continue
    pixel = here
    const start = axes.at(i) - width / 2
    const box = axes.box(start, start + width, from, to)
    const of = { kind: 'series', series: series.place, point: i } as const
    marks.push({ t: 'box', ...box, h: Math.max(1, box.h), fill: colors[kind], of })
    const end = axes.value(to)
    // A thin line carries each sum over to the next bar.
    if (i < steps.length - 1 && axes.each > NARROWEST) {
      marks.push({ t: 'path', points: [start + width, end, start + axes.each, end], line: look.axis, width: 1 })
    }
  }
  addBaseline(sketch, axes)
  if (chart.labels !== 'none' && axes.each > NARROWEST) {
    const labels = steps.flatMap(({ from, to, kind }, i) => {
      const shown = kind === 'total' ? to : series.values[i]!
      if (Number.isNaN(shown)) return []
      const [top, bottom] = [axes.value(Math.max(from, to)) - 10, axes.value(Math.min(from, to)) + 10]
      const spots = kind === 'down' || to < 0 ? [bottom, top] : [top, bottom]
      return {
        series: series.place,
        text: valueText(shown, series.format),
        short: shortText(shown, series.format),
        spots: () => spots.map(y => ({ x: axes.at(i), y, isOver: true })),
      }
    })
    placeLabels(sketch, labels, { room: axes.plot })
  }
  return axes.plot
}
