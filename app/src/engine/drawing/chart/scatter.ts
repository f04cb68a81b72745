// Points by two numbers each. Both axes count values; points that share a pixel are drawn once.
import { isDateFormat } from '../../format/index.ts'
import { addAxisAreas } from './axes.ts'
import { axisTexts } from './axis-numbers.ts'
import { type ChartData, type SeriesData, xValues } from './data.ts'
import { addErrorBars, errorEnds } from './error-bars.ts'
import { isCut, onScale, scaleWith, shareOf, spaced } from './fixed-scale.ts'
import type { Sketch } from './frame.ts'
import { labelTexts } from './label-text.ts'
import { smoothed } from './paths.ts'
import { type PlacedPoint, placeLabels, sidesOf, spotsAround, type WantedLabel } from './point-labels.ts'
import { type Box, inBox, LINE_HEIGHT, TEXT } from './scene.ts'
import { type Extent, extentOf, formatOf, leastAboveZero } from './stacks.ts'
import type { Scale } from './ticks.ts'
import { addEquations, addTrendLines, backwards, trendLines, withTrends } from './trend-lines.ts'

const LINE = TEXT * LINE_HEIGHT
const OFF_AXIS = 7
const MARKER = 7
/** Points are compared by their places, not by lengths: zero is left out while they span less of the axis. */
const NARROW = 0.6
/** From this many points on, markers are small, so that single points can still be seen. */
const MANY = 600
const SMALL_MARKER = 4
const TINY_MARKER = 2.5

interface Pairs {
  series: SeriesData
  x: Float64Array
}

/** Points as they are drawn, and their places among all of the series. */
interface ShownDots {
  points: number[]
  places: number[]
}

/** One marker for each pixel that points fall on. */
function shownDots(
  { series, x }: Pairs,
  toX: (v: number) => number,
  toY: (v: number) => number,
  fine: number,
): ShownDots {
  const points: number[] = []
  const places: number[] = []
  const taken = new Set<number>()
  const { values } = series
  for (let i = 0; i < values.length; i++) {
    const px = toX(x[i] ?? Number.NaN)
    const py = toY(values[i]!)
    if (Number.isNaN(px) || Number.isNaN(py)) continue
    if (fine > 0) {
      const pixel = Math.round(px / fine) * 100_000 + Math.round(py / fine)
      if (taken.has(pixel)) continue
      taken.add(pixel)
    }
    points.push(px, py)
    places.push(i)
  }
  return { points, places }
}

/** What the axes have to reach, and all the numbers across. */
interface Reach {
  across: Extent
  up: Extent
  xs: readonly Float64Array[]
}

/** Both axes with their texts, and the box between them. */
interface Axes {
  xScale: Scale
  yScale: Scale
  xTexts: readonly string[]
  yTexts: readonly string[]
  plot: Box
  /** Where a number stands across the chart, and down it. */
  toX: (v: number) => number
  toY: (v: number) => number
}

function axesOf({ measure }: Sketch, { chart, series }: ChartData, room: Box, { across, up, xs }: Reach): Axes {
  const { category: xRules, value: yRules } = chart.axes
  const xFormat = series[0]?.categories.format
  const yFormat = formatOf(series)
  const bottom = xRules.hidden ? LINE / 2 : LINE + OFF_AXIS
  const height = Math.max(1, room.h - bottom - LINE / 2)
  const yOptions = {
    most: Math.max(1, Math.min(8, Math.floor(height / 30))),
    fromZero: false,
    narrow: NARROW,
    isTime: isDateFormat(yFormat),
  }
  const yScale = scaleWith(yRules, up.low, up.high, yOptions, () => leastAboveZero(series.map(own => own.values)))
  const yTexts = spaced(yScale, axisTexts(yScale, yRules, yFormat), height, LINE)
  const left = Math.max(0, ...yTexts.map(text => measure(text, TEXT))) + OFF_AXIS
  const xScaleFor = (closest: number): Scale => {
    const most = Math.max(1, Math.min(10, Math.floor((room.w - left) / closest)))
    const options = { most, fromZero: false, narrow: NARROW, isTime: isDateFormat(xFormat) }
    return scaleWith(xRules, across.low, across.high, options, () => leastAboveZero(xs))
  }
  let xScale = xScaleFor(56)
  let xTexts = axisTexts(xScale, xRules, xFormat)
  const wide = Math.max(0, ...xTexts.map(text => measure(text, TEXT))) + 14
  if (wide > 56) {
    xScale = xScaleFor(wide)
    xTexts = axisTexts(xScale, xRules, xFormat)
  }
  const last = measure((xScale.reversed ? xTexts[0] : xTexts.at(-1)) ?? '', TEXT) / 2
  const plot: Box = { x: room.x + left, y: room.y + LINE / 2, w: Math.max(1, room.w - left - last), h: height }
  const toX = (v: number): number => plot.x + shareOf(xScale, v) * plot.w
  const toY = (v: number): number => plot.y + plot.h - shareOf(yScale, v) * plot.h
  xTexts = spaced(xScale, xTexts, plot.w, wide)
  return { xScale, yScale, xTexts, yTexts, plot, toX, toY }
}

/** Draws the grid, its numbers and the line at zero. */
function drawAxes({ marks, look }: Sketch, { chart }: ChartData, shown: Axes): void {
  const { category: xRules, value: yRules } = chart.axes
  const { xScale, yScale, xTexts, yTexts, plot, toX, toY } = shown
  const text = { t: 'text', size: TEXT, color: look.text } as const
  for (const [i, tick] of yScale.ticks.entries()) {
    const y = toY(tick)
    if (!yRules.lineless) {
      marks.push({ t: 'path', points: [plot.x, y, plot.x + plot.w, y], line: look.grid, width: 1 })
    }
    if (yTexts[i]) marks.push({ ...text, text: yTexts[i], x: plot.x - OFF_AXIS, y, align: 'right' })
  }
  for (const [i, tick] of xScale.ticks.entries()) {
    const x = toX(tick)
    if (!xRules.lineless) {
      marks.push({ t: 'path', points: [x, plot.y, x, plot.y + plot.h], line: look.grid, width: 1 })
    }
    const below = plot.y + plot.h + OFF_AXIS + LINE / 2
    if (xTexts[i]) marks.push({ ...text, text: xTexts[i], x, y: below, align: 'center' })
  }
  const zero = toY(onScale(yScale, 0))
  marks.push({ t: 'path', points: [plot.x, zero, plot.x + plot.w, zero], line: look.axis, width: 1 })
}

/** How points are drawn between the axes: smaller where they are many, and none beyond an axis. */
interface Plan extends Axes {
  size: number
  areMany: boolean
  within: Box | undefined
}

/** Draws the line and the markers of a series; gives those of its points that show. */
function drawPair({ marks }: Sketch, { chart }: ChartData, pair: Pairs, plan: Plan): ShownDots {
  const { series } = pair
  const { size, areMany, within, toX, toY } = plan
  const dots = shownDots(pair, toX, toY, areMany ? size / 3 : 0)
  const of = { kind: 'series', series: series.place } as const
  const hasLine = chart.sub === 'lines' && series.lineWidth !== 0
  if (hasLine) {
    const line = joined(pair, toX, toY)
    const shape = series.isSmooth ? smoothed(line) : line
    marks.push({ t: 'path', ...shape, line: series.color, ...lineOf(series), within, of })
  }
  if (chart.markers || !hasLine) {
    marks.push({ t: 'dots', ...dots, size, ...(!areMany && series.marker), fill: series.color, within, of })
  }
  return dots
}

type LabelledPoint = PlacedPoint & { series: SeriesData; i: number }

/** Where labels go from: above the points that show, and above their error bars, which end at `tops`. */
function labelled(
  series: SeriesData,
  { points, places }: ShownDots,
  { within, toY, yScale }: Plan,
  tops?: Float64Array,
): LabelledPoint[] {
  return places.flatMap((i, k) => {
    const [x, y] = [points[2 * k]!, points[2 * k + 1]!]
    if (within && !inBox(within, x, y)) return []
    return { x, y: tops ? toY(onScale(yScale, tops[i]!)) : y, series, i }
  })
}

export function layScatter(sketch: Sketch, data: ChartData, room: Box): Box {
  const { chart } = data
  const pairs: Pairs[] = data.series.map(series => ({ series, x: xValues(series) }))
  const trends = trendLines(data.series, series => pairs.find(pair => pair.series === series)!.x, backwards)
  const errors = pairs.flatMap(({ series, x }) =>
    series.errorBars.map(bars => {
      const own = bars.along === 'x' ? x.subarray(0, series.values.length) : series.values
      return { series, x, ends: errorEnds(bars, own) }
    }),
  )
  /** Ends of the error bars along one of the axes. */
  const endsAlong = (axis: 'x' | 'y'): Float64Array[] =>
    errors.filter(({ ends }) => ends.bars.along === axis).flatMap(({ ends }) => [ends.low, ends.high])
  const xs = pairs.map(({ x, series }) => x.subarray(0, series.values.length))
  const points = extentOf([...xs, ...endsAlong('x')])
  const across = {
    low: trends.reduce((low, { fit, from }) => (fit ? Math.min(low, from) : low), points.low),
    high: trends.reduce((high, { fit, to }) => (fit ? Math.max(high, to) : high), points.high),
  }
  const up = withTrends(extentOf([...data.series.map(({ values }) => values), ...endsAlong('y')]), trends)
  const axes = axesOf(sketch, data, room, { across, up, xs })
  const { xScale, yScale, plot, toX, toY } = axes
  /** Points beyond an axis don't show. */
  const isWhole = !isCut(xScale, points.low, points.high) && !isCut(yScale, up.low, up.high)
  const within = isWhole ? undefined : plot

  drawAxes(sketch, data, axes)

  const labels: LabelledPoint[] = []
  const count = data.series.reduce((sum, { values }) => sum + values.length, 0)
  const size = count > 20 * MANY ? TINY_MARKER : count > MANY ? SMALL_MARKER : MARKER
  const plan = { ...axes, size, areMany: count > MANY, within }
  for (const { series, x, ends } of errors) {
    const isLevel = ends.bars.along === 'x'
    addErrorBars(sketch, ends, { kind: 'errors', series: series.place }, plot, {
      at: i => (isLevel ? toY(series.values[i]!) : toX(x[i] ?? Number.NaN)),
      along: isLevel ? toX : toY,
      isLevel,
      room: MARKER,
    })
  }
  for (const pair of pairs) {
    const { series } = pair
    const dots = drawPair(sketch, data, pair, plan)
    if (chart.labels === 'none' || dots.places.length >= MANY) continue
    const up = errors.find(own => own.series === series && own.ends.bars.along === 'y')
    labels.push(...labelled(series, dots, plan, up?.ends.high))
  }
  const place = (px: number, py: number): [number, number] => [toX(px), toY(py)]
  addTrendLines(sketch, chart, trends, plot, place, (means, series) => {
    const pair = pairs.find(one => one.series === series)!
    return joined({ ...pair, series: { ...series, values: means } }, toX, toY).points
  })
  const wanted = Array.from(
    sidesOf(labels),
    ([point, side]): WantedLabel => ({
      series: point.series.place,
      ...labelTexts(point.series, point.i),
      spots: size => spotsAround(point, side, size),
    }),
  )
  placeLabels(sketch, wanted, { room: plot })
  addEquations(sketch, trends, plot, place)
  addAxisAreas(sketch, room, plot)
  return plot
}

const lineOf = ({ lineWidth, dash }: SeriesData) => ({ width: lineWidth ?? 2, ...(dash && { dash }) })

/** A line from point to point, in the order of the cells; a blank breaks it. */
function joined({ series, x }: Pairs, toX: (v: number) => number, toY: (v: number) => number): ShownDots {
  const points: number[] = []
  const places: number[] = []
  let lastX = Number.NaN
  let lastY = Number.NaN
  for (let i = 0; i < series.values.length; i++) {
    const px = toX(x[i] ?? Number.NaN)
    const py = toY(series.values[i]!)
    const isGap = Number.isNaN(px) || Number.isNaN(py)
    if (!isGap && Math.abs(px - lastX) < 0.5 && Math.abs(py - lastY) < 0.5) continue
    points.push(isGap ? Number.NaN : px, isGap ? Number.NaN : py)
    places.push(isGap ? -1 : i)
    lastX = px
    lastY = py
  }
  return { points, places }
}
