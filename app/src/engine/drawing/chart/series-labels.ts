// The numbers of bars, lines and areas: at the ends of bars, within the parts of stacked ones, over points.
import type { Axes } from './axes.ts'
import { colorAt, type SeriesData } from './data.ts'
import type { SeriesErrors } from './error-bars.ts'
import { isCut, onScale } from './fixed-scale.ts'
import type { Sketch } from './frame.ts'
import { labelText, labelTexts } from './label-text.ts'
import { textOver } from './palettes.ts'
import { type LabelSize, placeLabels, type Spot, sidesOf, spotsAround, type WantedLabel } from './point-labels.ts'
import { type Box, TEXT } from './scene.ts'
import type { Slots } from './slots.ts'
import { barOffset, barWidth, type Layer } from './stacks.ts'

/** Distance of a label from the end of its bar or point, and between one beside its bar and that. */
const OFF = 4
const BESIDE = 3
const HALF_LINE = 7
/** Numbers whose width is looked at. */
const SAMPLE = 200
/** Size of a line's point, and how many are kept free of numbers. */
const POINT = 7
const MOST_POINTS = 400
/** Distance of the pieces of a line, and how many are looked at. */
const PIECE = 5
const MOST_PIECES = 1000
/** Places closer than this have no labels. */
const CLOSEST = 3
/** Of thinner bars side by side it can't be seen whose a label is. */
const THINNEST = 5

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

/** Whether the bars of several series with labels are too thin for these. */
const isCrowded = (layer: Layer, each: number): boolean =>
  layer.kind === 'column' &&
  layer.stacking === 'none' &&
  layer.stacked.filter(({ series }) => series.labels.areShown).length > 1 &&
  barWidth(layer, each) < THINNEST

/** Pixels beyond the longest bar that its label needs. */
export function labelRoom(sketch: Sketch, layers: readonly Layer[], each: number, lying: boolean): number {
  const beyond = layers
    .filter(layer => (layer.kind !== 'column' || layer.stacking === 'none') && !isCrowded(layer, each))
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

/** The lines over bars, in small pieces. */
function piecesOf(points: readonly Point[], axes: Axes): Box[] {
  const pieces: Box[] = []
  const lines = points.filter(({ layer }) => layer.kind === 'line')
  for (const [n, { layer, k, i, series, at, value }] of lines.entries()) {
    const next = lines[n + 1]
    if (pieces.length > MOST_PIECES || !next || next.series !== series || Number.isNaN(value + next.value)) continue
    const y = axes.value(layer.stacked[k]!.tops[i]!, series.secondary)
    const toY = axes.value(layer.stacked[k]!.tops[next.i]!, series.secondary)
    const count = Math.max(1, Math.ceil(Math.hypot(next.at - at, toY - y) / PIECE))
    for (let piece = 0; piece <= count; piece++) {
      const part = piece / count
      pieces.push({ x: at + (next.at - at) * part - 1, y: y + (toY - y) * part - 1, w: 2, h: 2 })
    }
  }
  return pieces
}

/** Finds the places where the number of a point may stand. */
class Places {
  private readonly look: Sketch['look']
  private readonly axes: Axes
  private readonly errors: readonly SeriesErrors[]
  /** Several kinds of series lie over each other. */
  private readonly isCombined: boolean

  constructor({ look }: Sketch, axes: Axes, errors: readonly SeriesErrors[], isCombined: boolean) {
    this.look = look
    this.axes = axes
    this.errors = errors
    this.isCombined = isCombined
  }

  private colorOver({ series, i }: Point): string {
    return series.outline === null ? textOver(colorAt(series, i)) : this.look.text
  }

  of(point: Point, size: LabelSize): Spot[] {
    const { layer, k, i, series, bar } = point
    if (!bar) return this.inBand(point, layer.stacked[k]!.bases![i]!, size)
    if (layer.stacking !== 'none') return this.inStack(point, bar, size)
    const middle = series.labels.place === 'middle' ? [this.inMiddle(point, bar, size)] : []
    return [...middle, ...this.atBar(point, bar, size)]
  }

  /**
   * Whether the number goes over or under its point, and not into a bar or area. Areas behind columns are no ground for
   * it.
   */
  isByItself({ bar, layer }: Point): boolean {
    return bar === null && (layer.kind !== 'area' || layer.stacking === 'none' || this.isCombined)
  }

  /** The pixel at which a bar, a point or its error bar ends. */
  endOf({ layer, k, i, series, value, bar }: Point): number {
    const { axes } = this
    const scale = (series.secondary && axes.secondScale) || axes.scale
    const ends = this.errors.find(own => own.series === series)?.ends
    const end = (value < 0 && bar ? ends?.low : ends?.high)?.[i] ?? layer.stacked[k]!.tops[i]!
    return axes.value(onScale(scale, end), series.secondary)
  }

  private inMiddle(point: Point, bar: Box, { isUpright }: LabelSize): Spot {
    return {
      x: bar.x + bar.w / 2,
      y: bar.y + bar.h / 2,
      isUpright: isUpright && !this.axes.lying,
      color: this.colorOver(point),
      within: bar,
    }
  }

  /** In its part of a stacked bar; beside that, or over its neighbours, when the part is too small. */
  private inStack(point: Point, bar: Box, size: LabelSize): Spot[] {
    const inner = this.inMiddle(point, bar, size)
    const { x, y } = inner
    const beside = { x: bar.x + bar.w + BESIDE + size.w / 2, y, isLast: true }
    return [inner, beside, { x, y, isOver: true, isLast: true }]
  }

  /** In the middle of a stacked area, as high as it is there. */
  private inBand(point: Point, base: number, { w }: LabelSize): Spot[] {
    const { at, layer, k, i, series } = point
    const { each, plot } = this.axes
    const top = this.axes.value(layer.stacked[k]!.tops[i]!, series.secondary)
    // The first and the last one stand on the edges.
    const x = Math.max(plot.x + w / 2 + OFF, Math.min(plot.x + plot.w - w / 2 - OFF, at))
    const band = { x: at - each / 2, y: top, w: each, h: this.axes.value(base) - top }
    const y = top + band.h / 2
    return [
      { x, y, color: this.colorOver(point), within: band },
      { x, y, isOver: true, isLast: true },
    ]
  }

  /**
   * Beyond the end of a bar, or of its error bar. Where a longer bar stands in the way, the number goes inside its own;
   * some series want it there first.
   */
  private atBar(point: Point, bar: Box, size: LabelSize): Spot[] {
    const { series, value } = point
    const { axes } = this
    const scale = (series.secondary && axes.secondScale) || axes.scale
    const away = value < 0 !== Boolean(scale.reversed) ? -1 : 1
    const hasErrors = this.errors.some(own => own.series === series)
    const end = this.endOf(point)
    const { lying } = this.axes
    const isUpright = size.isUpright && !lying
    const length = lying || isUpright ? size.w : size.h
    const spot = (side: number): Spot => {
      const off = side * (length / 2 + OFF)
      return lying
        ? { x: end + off, y: bar.y + bar.h / 2 }
        : { x: bar.x + bar.w / 2, y: end - off, ...(isUpright && { isUpright }) }
    }
    const outer = spot(away)
    const inner = { ...spot(-away), color: this.colorOver(point), within: bar }
    if (hasErrors || (lying ? bar.w : bar.h) < length + OFF) return [outer]
    return point.series.labels.place === 'end' ? [inner, outer] : [outer, inner]
  }

  /** Whether all of a point lies beyond its axis, so that nothing of it shows. */
  isHidden({ layer, k, i, series, bar }: Point): boolean {
    const top = layer.stacked[k]!.tops[i]!
    const scale = (series.secondary && this.axes.secondScale) || this.axes.scale
    // Bars that go on beyond their axis have the number at its end.
    return isCut(scale, top, top) && (!bar || bar.w * bar.h === 0)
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
  const places = new Places(sketch, axes, errors, layers.length > 1)
  const shown = points.filter(
    point => !Number.isNaN(point.value) && !places.isHidden(point) && !isCrowded(point.layer, axes.each),
  )
  const sides = sidesOf(
    shown.filter(point => places.isByItself(point)).map(point => ({ x: point.at, y: places.endOf(point), point })),
  )
  const wantedFor = (point: Point, spots: WantedLabel['spots']): WantedLabel => ({
    series: point.series.place,
    ...labelTexts(point.series, point.i),
    spots,
    isSpare: point.bar !== null && point.value === 0,
  })
  const wanted = [
    ...shown.filter(point => !places.isByItself(point)).map(point => wantedFor(point, size => places.of(point, size))),
    ...Array.from(sides, ([at, side]) => wantedFor(at.point, size => spotsAround(at, side, size))),
  ]
  placeLabels(sketch, wanted, {
    room: axes.plot,
    bars: points.flatMap(({ bar }) => bar ?? []),
    signs: signsOf(points, axes),
    ...(layers.some(({ kind }) => kind === 'column') && { lines: piecesOf(points, axes) }),
    canTurn: !axes.lying && layers.some(({ kind }) => kind === 'column'),
  })
}
