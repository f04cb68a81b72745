// Histograms and Pareto charts: how many values lie where, or which categories matter most, with the share that
// they and those before them have of the whole.
import { type Axes, addAxes, addBaseline } from './axes.ts'
import { valueText } from './axis-numbers.ts'
import { type Bin, binned } from './bins.ts'
import type { Categories, ChartData } from './data.ts'
import type { Sketch } from './frame.ts'
import { shortText } from './label-text.ts'
import { placeLabels } from './point-labels.ts'
import { type Box, TEXT } from './scene.ts'
import { slotsOf } from './slots.ts'
import { OTHER } from './tree.ts'

/** Height of a histogram's axis, in heights of its bars. */
const ABOVE = 1.02
/** Part of the width that is left for names at least. */
const NAMED = 0.85
/** More bars can't be told apart: the rest is one. */
const MOST_CATEGORIES = 2000

/** Sums of the values by category, the largest first. */
function byCategory({ categories, series }: ChartData): Bin[] {
  const sums = new Map<string, number>()
  const { values } = series[0]!
  for (let i = 0; i < values.length; i++) {
    const name = categories.text(i)
    sums.set(name, (sums.get(name) ?? 0) + (values[i]! || 0))
  }
  const all = [...sums].map(([name, count]) => ({ name, count })).sort((a, b) => b.count - a.count)
  const others = all.slice(MOST_CATEGORIES)
  if (others.length === 0) return all
  const count = others.reduce((sum, bin) => sum + bin.count, 0)
  return [...all.slice(0, MOST_CATEGORIES), { name: OTHER, count }]
}

const namesOf = (bins: readonly Bin[], areShort: boolean): Categories => ({
  count: bins.length,
  levels: 1,
  text: i => (areShort && bins[i]?.short) || (bins[i]?.name ?? ''),
  numbers: () => null,
  format: undefined,
})

export function layHistogram(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks } = sketch
  const { chart, series, categories } = data
  const [first] = series
  if (!first) return room
  const isPareto = chart.type === 'pareto'
  const hasNames = isPareto && categories.count > 0
  const counted = hasNames ? byCategory(data) : binned(first.values, chart.bins, first.format)
  const bins = isPareto && !hasNames ? counted.toSorted((a, b) => b.count - a.count) : counted
  const format = hasNames ? first.format : undefined
  const most = Math.max(0, ...bins.map(({ count }) => count))
  // How many values there are is counted in whole ones. Bars that fill their plot show no
  // shape: the axis goes beyond them.
  const high = hasNames ? most || 1 : Math.max(1, most) * (isPareto ? 1 : ABOVE)
  const each = (room.w * NAMED) / Math.max(1, bins.length)
  const areShort = bins.some(({ name }) => sketch.measure(name, TEXT) > each)
  const axes = addAxes(sketch, room, {
    slots: slotsOf(namesOf(bins, areShort), bins.length, true),
    values: { low: 0, high, fromZero: true, whole: !hasNames, format, beyond: chart.labels === 'none' ? 0 : 20 },
    second: isPareto ? { low: 0, high: 1, fromZero: true, isPercent: true } : null,
  })
  // Bars of neighbouring values almost touch.
  const width = hasNames ? axes.each * 0.8 : Math.max(axes.each - 1, axes.each * 0.9)
  for (const [i, { name, count }] of bins.entries()) {
    const middle = axes.at(i)
    const says = `${name}: ${valueText(count, format)}`
    const of = { kind: 'series', series: first.place, point: i, says } as const
    marks.push({ t: 'box', ...axes.box(middle - width / 2, middle + width / 2, 0, count), fill: first.color, of })
  }
  addBaseline(sketch, axes)
  if (isPareto) addShares(sketch, data, bins, axes)
  if (chart.labels !== 'none') {
    const labels = bins.map(({ count }, i) => ({
      series: first.place,
      text: count === 0 ? '' : valueText(count, format),
      short: shortText(count, format),
      spots: () => [{ x: axes.at(i), y: axes.value(Math.max(0, count)) - 10, isOver: isPareto }],
    }))
    placeLabels(sketch, labels, { room: axes.plot })
  }
  return axes.plot
}

/** The line of the shares that add up to the whole. */
function addShares({ marks }: Sketch, { chart }: ChartData, bins: readonly Bin[], axes: Axes): void {
  const whole = bins.reduce((sum, { count }) => sum + Math.max(0, count), 0)
  if (whole === 0) return
  const color = chart.colors[1] ?? chart.colors[0]!
  const points: number[] = []
  let sum = 0
  for (const [i, { count }] of bins.entries()) {
    sum += Math.max(0, count)
    points.push(axes.at(i), axes.value(sum / whole, true))
  }
  marks.push({ t: 'path', points, line: color, width: 2.5 })
  if (axes.each >= 9) marks.push({ t: 'dots', points, size: 6, fill: color })
}
