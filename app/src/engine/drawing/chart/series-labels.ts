// The numbers of bars, lines and areas: at the ends of bars, within the parts of stacked ones, over points.
import type { Axes } from './axes.ts'
import { colorAt, type SeriesData } from './data.ts'
import type { SeriesErrors } from './error-bars.ts'
import { isCut, onScale } from './fixed-scale.ts'
import type { Sketch } from './frame.ts'
import { labelText } from './label-text.ts'
import { textOver } from './palettes.ts'
import { PointLabels } from './point-labels.ts'
import { type Box, inBox, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { barOffset, barWidth, type Layer } from './stacks.ts'

/** Distance of a label from the end of its bar or point. */
const OFF = 4
const HALF_LINE = 7
/** Numbers whose width is looked at. */
const SAMPLE = 200
/** Size of a line's point, and how many are kept free of numbers. */
const POINT = 7
const MOST_POINTS = 400
/** Places closer than this have no labels. */
const CLOSEST = 3

function widest({ stacked }: Layer, { measure }: Sketch): number {
  let most = 0
  for (const { series } of stacked) {
    for (const [i, value] of series.values.subarray(0, SAMPLE).entries()) {
      if (!Number.isNaN(value)) most = Math.max(most, measure(labelText(series, i), TEXT))
    }
  }
  return most
}

/** Whether the numbers of standing bars are too wide to stand level. */
function isUpright(sketch: Sketch, layer: Layer, each: number): boolean {
  if (layer.kind !== 'column') return false
  const isAlone = layer.stacking === 'none' && layer.stacked.length === 1
  return widest(layer, sketch) > (isAlone ? each : barWidth(layer, each)) - 2
}

/** Pixels beyond the longest bar that its label needs. */
export function labelRoom(sketch: Sketch, layers: readonly Layer[], each: number, lying: boolean): number {
  const beyond = layers
    .filter(({ kind, stacking }) => kind !== 'column' || stacking === 'none')
    .map(layer => (lying || isUpright(sketch, layer, each) ? widest(layer, sketch) + 2 * OFF : 2 * HALF_LINE + OFF))
  return Math.max(0, ...beyond)
}

/** One value of a series, which may have a number. */
interface Point {
  readonly layer: Layer
  /** Place of its series in the layer, and its own in the series. */
  readonly k: number
  readonly i: number
  readonly series: SeriesData
  readonly value: number
  /** The middle of its place along the axis. */
  readonly at: number
  readonly bar: Box | null
}

function pointsOf(layers: readonly Layer[], slots: Slots, axes: Axes): Point[] {
  const middleOf = (i: number): number => axes.at(slots.places ? slots.places[i]! : i)
  const barOf = (layer: Layer, k: number, i: number): Box | null => {
    const { series, tops, bases } = layer.stacked[k]!
    if (layer.kind !== 'column' || Number.isNaN(tops[i]!)) return null
    const from = middleOf(i) + barOffset(layer, k, axes.each, slots)
    return axes.box(from, from + barWidth(layer, axes.each), bases?.[i] ?? 0, tops[i]!, series.secondary)
  }
  return layers.flatMap(layer =>
    layer.stacked.flatMap(({ series }, k) =>
      Array.from(series.values, (value, i) => ({
        ...{ layer, k, i, series, value },
        at: middleOf(i),
        bar: barOf(layer, k, i),
      })),
    ),
  )
}

/** The signs of lines, which numbers keep clear of. */
const signsOf = (points: readonly Point[], axes: Axes): Box[] =>
  points
    .filter(({ layer, value }) => layer.kind === 'line' && !Number.isNaN(value))
    .slice(0, MOST_POINTS)
    .map(({ layer, k, i, series, at }) => {
      const y = axes.value(layer.stacked[k]!.tops[i]!, series.secondary)
      return { x: at - POINT / 2, y: y - POINT / 2, w: POINT, h: POINT }
    })

const colorOver = ({ series, i }: Point, { look }: Sketch): string =>
  series.outline === null ? textOver(colorAt(series, i)) : look.text

/** Writes one number after the other, each where it has room. */
class SeriesLabels {
  private readonly sketch: Sketch
  private readonly axes: Axes
  private readonly errors: readonly SeriesErrors[]
  private readonly labels: PointLabels
  private readonly signs: readonly Box[]
  private readonly turned: ReadonlyMap<Layer, boolean>

  constructor(sketch: Sketch, axes: Axes, errors: readonly SeriesErrors[], points: readonly Point[]) {
    const bars = points.filter(({ layer }) => layer.stacking === 'none').flatMap(({ bar }) => bar ?? [])
    const layers = new Set(points.map(({ layer }) => layer))
    this.sketch = sketch
    this.axes = axes
    this.errors = errors
    this.labels = new PointLabels(sketch, axes.plot, bars)
    this.signs = signsOf(points, axes)
    this.turned = new Map(Array.from(layers, layer => [layer, !axes.lying && isUpright(sketch, layer, axes.each)]))
  }

  add(point: Point): void {
    const { layer, k, i, series, value, bar } = point
    const text = Number.isNaN(value) ? '' : labelText(series, i)
    if (text === '') return
    const isStacked = layer.stacking !== 'none'
    if (bar && (isStacked || series.labels.place === 'middle') && (this.inBar(text, point, bar) || isStacked)) return
    const base = layer.kind === 'area' ? layer.stacked[k]!.bases?.[i] : undefined
    if (base === undefined) this.atEnd(text, point)
    else this.inBand(text, point, base)
  }

  private inBar(text: string, point: Point, bar: Box): boolean {
    const isUp = this.turned.get(point.layer)!
    const look = { color: colorOver(point, this.sketch), within: bar, isUpright: isUp }
    return this.labels.add(text, bar.x + bar.w / 2, bar.y + bar.h / 2, look)
  }

  /** In the middle of a stacked area, as high as it is there. */
  private inBand(text: string, point: Point, base: number): void {
    const { at, layer, k, i, series } = point
    const { each, plot } = this.axes
    const top = this.axes.value(layer.stacked[k]!.tops[i]!, series.secondary)
    const band = { x: at - each / 2, y: top, w: each, h: this.axes.value(base) - top }
    const middle = top + band.h / 2
    const isInPlot = band.x >= plot.x && band.x + band.w <= plot.x + plot.w && inBox(plot, at, middle, -6)
    if (isInPlot) this.labels.add(text, at, middle, { color: colorOver(point, this.sketch), within: band })
  }

  /** Beyond the end of a bar, over a point, or beyond the end of its error bar. */
  private atEnd(text: string, point: Point): void {
    const { layer, k, i, series, value, bar } = point
    const { axes } = this
    const top = layer.stacked[k]!.tops[i]!
    const isBelow = value < 0 && bar !== null
    const scale = (series.secondary && axes.secondScale) || axes.scale
    // Bars that go on beyond their axis have the number at its end; what lies there wholly doesn't show.
    if (isCut(scale, top, top) && (!bar || bar.w * bar.h === 0)) return
    const away = isBelow !== Boolean(scale.reversed) ? -1 : 1
    const ends = this.errors.find(own => own.series === series)?.ends
    const end = axes.value(onScale(scale, (isBelow ? ends?.low : ends?.high)?.[i] ?? top), series.secondary)
    if (bar) this.atBar(text, point, bar, { end, away, hasErrors: ends !== undefined })
    else this.overPoint(text, point, end, away)
  }

  /** Where a longer bar stands in the way, the number goes inside its own; some series want it there first. */
  private atBar(
    text: string,
    point: Point,
    bar: Box,
    { end, away, hasErrors }: { end: number; away: 1 | -1; hasErrors: boolean },
  ): void {
    const { lying } = this.axes
    const isUpright = this.turned.get(point.layer)!
    const width = this.sketch.measure(text, TEXT)
    const inner = { color: colorOver(point, this.sketch), within: bar }
    const put = (isInside: boolean): boolean => {
      if (isInside && hasErrors) return false
      const side = isInside ? -away : away
      const look = isInside ? inner : {}
      if (lying) {
        return this.labels.add(text, end + side * OFF, bar.y + bar.h / 2, {
          ...look,
          align: side > 0 ? 'left' : 'right',
        })
      }
      const half = isUpright ? width / 2 : HALF_LINE - 2
      return this.labels.add(text, bar.x + bar.w / 2, end - side * (half + OFF), { ...look, isUpright })
    }
    const needed = (lying || isUpright ? width : 2 * HALF_LINE) + OFF
    const isInsideFirst = point.series.labels.place === 'end' && (lying ? bar.w : bar.h) >= needed
    if (!put(isInsideFirst)) put(!isInsideFirst)
  }

  /** Where the sign of another line would be covered, the number goes to the other side. */
  private overPoint(text: string, { at }: Point, end: number, away: 1 | -1): void {
    const off = away * (HALF_LINE - 2 + OFF)
    const free = { isOverLines: true, clearOf: this.signs }
    const isFree = this.labels.add(text, at, end - off, free) || this.labels.add(text, at, end + off, free)
    if (!isFree) this.labels.add(text, at, end - off, { isOverLines: true })
  }
}

/** Writes the numbers; those over or beside points with error bars stand beyond the ends of these. */
export function addSeriesLabels(
  sketch: Sketch,
  layers: readonly Layer[],
  slots: Slots,
  axes: Axes,
  errors: readonly SeriesErrors[],
): void {
  if (axes.each < CLOSEST) return
  const points = pointsOf(layers, slots, axes)
  const labels = new SeriesLabels(sketch, axes, errors, points)
  for (const point of points) labels.add(point)
}
