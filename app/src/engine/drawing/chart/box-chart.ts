// Box and whisker charts: how the values of each category and series are spread.
import { mix } from '../../core/colors.ts'
import { addAxes } from './axes.ts'
import { valueText } from './axis-numbers.ts'
import type { Categories, ChartData, SeriesData } from './data.ts'
import type { Sketch } from './frame.ts'
import { type BoxNumbers, boxNumbers } from './quartiles.ts'
import type { Box } from './scene.ts'
import { slotsOf } from './slots.ts'
import { formatOf } from './stacks.ts'

/** Of more names each is hardly there twice: all values of a series are one box. */
const MOST_GROUPS = 500

interface Group {
  readonly slot: number
  /** Position among the boxes of its slot, and how many there are. */
  readonly k: number
  readonly side: number
  readonly series: SeriesData
  readonly numbers: BoxNumbers
  readonly name: string
}

/**
 * The values of a series by the names beside them. Null when there are too many names, or none is there twice, such as
 * the days of a month: a single value has no spread.
 */
function byName({ values, categories }: SeriesData): Map<string, number[]> | null {
  const groups = new Map<string, number[]>()
  for (let i = 0; i < values.length; i++) {
    const name = categories.text(i)
    const group = groups.get(name)
    if (group) group.push(values[i]!)
    else if (groups.size === MOST_GROUPS) return null
    else groups.set(name, [values[i]!])
  }
  return groups.size > 1 && groups.size === values.length ? null : groups
}

/** Boxes by category and series; without categories each series is one of its own. */
function groupsOf({ series, chart, categories }: ChartData): { names: string[]; groups: Group[] } {
  const { inclusiveQuartiles } = chart
  const groups: Group[] = []
  const named = categories.count === 0 ? [] : series.map(byName)
  if (named.length === 0 || named.includes(null)) {
    for (const [slot, one] of series.entries()) {
      const numbers = boxNumbers(one.values, inclusiveQuartiles)
      if (numbers) groups.push({ slot, k: 0, side: 1, series: one, numbers, name: one.name })
    }
    return { names: series.map(({ name }) => name), groups }
  }
  const names: string[] = []
  for (const [k, one] of series.entries()) {
    for (const [name, values] of named[k]!) {
      let slot = names.indexOf(name)
      if (slot < 0) slot = names.push(name) - 1
      const numbers = boxNumbers(Float64Array.from(values), inclusiveQuartiles)
      if (numbers) groups.push({ slot, k, side: series.length, series: one, numbers, name })
    }
  }
  return { names, groups }
}

export function layBoxes(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks, look } = sketch
  const { chart } = data
  const { names, groups } = groupsOf(data)
  const all = groups.flatMap(({ numbers }) => [numbers.low, numbers.high, ...numbers.outliers])
  const categories: Categories = {
    count: names.length,
    levels: 1,
    text: i => names[i] ?? '',
    numbers: () => null,
    format: undefined,
  }
  const axes = addAxes(sketch, room, {
    slots: slotsOf(categories, names.length, true),
    values: {
      low: all.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY),
      high: all.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY),
      fromZero: false,
      narrow: 0.7,
      format: formatOf(data.series),
    },
  })
  for (const { slot, k, side, series, numbers, name } of groups) {
    const width = Math.min(70, axes.each / (side + 0.5))
    const middle = axes.at(slot) + (k - side / 2 + 0.5) * width
    const half = (width * 0.8) / 2
    const { low, q1, median, q3, high, mean, outliers } = numbers
    const { color, format, place } = series
    const text = (value: number): string => valueText(Number(value.toPrecision(6)), format)
    const says = `${name}: median ${text(median)}, quartiles ${text(q1)} to ${text(q3)}, range ${text(low)} to ${text(high)}`
    const of = { kind: 'series', series: place, says } as const
    const line = { t: 'path', line: color, width: 1.5, of } as const
    const y = (value: number): number => axes.value(value)
    marks.push({
      ...line,
      points: [middle, y(low), middle, y(q1), Number.NaN, Number.NaN, middle, y(q3), middle, y(high)],
    })
    for (const end of [low, high])
      marks.push({ ...line, points: [middle - half / 2, y(end), middle + half / 2, y(end)] })
    const fill = mix(color, look.area, 0.55)
    marks.push({
      t: 'box',
      x: middle - half,
      y: y(q3),
      w: 2 * half,
      h: Math.max(1, y(q1) - y(q3)),
      fill,
      line: color,
      of,
    })
    marks.push({ ...line, points: [middle - half, y(median), middle + half, y(median)], width: 2.5 })
    if (chart.showMean) marks.push({ t: 'dots', points: [middle, y(mean)], size: 8, fill: color, shape: 'cross', of })
    // One dot for each pixel: thousands of outliers lie over one another.
    const heights = new Set(outliers.map(value => Math.round(y(value))))
    const points = [...heights].flatMap(height => [middle, height])
    if (points.length > 0) marks.push({ t: 'dots', points, size: 6, fill: color, of })
  }
  return axes.plot
}
