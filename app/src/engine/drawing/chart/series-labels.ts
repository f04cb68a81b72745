// The numbers of bars, lines and areas: at the ends of bars, within the parts of stacked ones, over points.
import type { Axes } from './axes.ts'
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

/** Writes the numbers; those over or beside points with error bars stand beyond the ends of these. */
export function addSeriesLabels(
  sketch: Sketch,
  layers: readonly Layer[],
  slots: Slots,
  axes: Axes,
  errors: readonly SeriesErrors[],
): void {
  if (axes.each < CLOSEST) return
  const { lying, plot } = axes
  const middleOf = (i: number): number => axes.at(slots.places ? slots.places[i]! : i)
  /** The box of each bar, and nothing for other points. */
  const barOf = (layer: Layer, k: number, i: number): Box | null => {
    const { series, tops, bases } = layer.stacked[k]!
    if (layer.kind !== 'column' || Number.isNaN(tops[i]!)) return null
    const from = middleOf(i) + barOffset(layer, k, axes.each, slots)
    return axes.box(from, from + barWidth(layer, axes.each), bases?.[i] ?? 0, tops[i]!, series.secondary)
  }
  const each = layers.flatMap(layer =>
    layer.stacked.flatMap(({ series }, k) =>
      Array.from(series.values, (value, i) => ({ layer, k, i, series, value, bar: barOf(layer, k, i) })),
    ),
  )
  const bars = each.filter(({ layer }) => layer.stacking === 'none').flatMap(({ bar }) => bar ?? [])
  const labels = new PointLabels(sketch, plot, bars)
  const points = each
    .filter(({ layer, value }) => layer.kind === 'line' && !Number.isNaN(value))
    .slice(0, MOST_POINTS)
    .map(({ layer, k, i, series }) => {
      const y = axes.value(layer.stacked[k]!.tops[i]!, series.secondary)
      return { x: middleOf(i) - POINT / 2, y: y - POINT / 2, w: POINT, h: POINT }
    })
  const turned = new Map(layers.map(layer => [layer, !lying && isUpright(sketch, layer, axes.each)]))
  for (const { layer, k, i, series, value, bar } of each) {
    const text = Number.isNaN(value) ? '' : labelText(series, i)
    if (text === '') continue
    const isUp = turned.get(layer)!
    if (bar && (layer.stacking !== 'none' || series.labels.place === 'middle')) {
      const middle = { x: bar.x + bar.w / 2, y: bar.y + bar.h / 2 }
      const isDone = labels.add(text, middle.x, middle.y, {
        color: textOver(series.pointColors[i] ?? series.color),
        within: bar,
        isUpright: isUp,
      })
      if (isDone || layer.stacking !== 'none') continue
    }
    const { tops, bases } = layer.stacked[k]!
    if (layer.kind === 'area' && bases) {
      const top = axes.value(tops[i]!, series.secondary)
      const band = { x: middleOf(i) - axes.each / 2, y: top, w: axes.each, h: axes.value(bases[i]!) - top }
      const middle = top + band.h / 2
      const isInPlot = band.x >= plot.x && band.x + band.w <= plot.x + plot.w && inBox(plot, middleOf(i), middle, -6)
      if (isInPlot)
        labels.add(text, middleOf(i), middle, { color: textOver(series.pointColors[i] ?? series.color), within: band })
      continue
    }
    const isBelow = value < 0 && bar !== null
    const scale = (series.secondary && axes.secondScale) || axes.scale
    // Bars that go on beyond their axis have the number at its end; what lies there wholly doesn't show.
    if (isCut(scale, tops[i]!, tops[i]!) && (!bar || bar.w * bar.h === 0)) continue
    const away = isBelow !== Boolean(scale.reversed) ? -1 : 1
    const ends = errors.find(own => own.series === series)?.ends
    const tip = onScale(scale, (isBelow ? ends?.low : ends?.high)?.[i] ?? tops[i]!)
    // Where a longer bar stands in the way, the number goes inside its own.
    const inside = bar && !ends ? { color: textOver(series.pointColors[i] ?? series.color), within: bar } : null
    const needed = (lying || isUp ? sketch.measure(text, TEXT) : 2 * HALF_LINE) + OFF
    const isInsideFirst = series.labels.place === 'end' && inside !== null && (lying ? bar!.w : bar!.h) >= needed
    /** Beyond the end of a bar or inside of it, where it has room. */
    const addFirst = (beyond: () => boolean, within: () => boolean): void => {
      if (isInsideFirst) void (within() || beyond())
      else if (!beyond() && inside) within()
    }
    if (bar && lying) {
      const end = axes.value(tip)
      const y = bar.y + bar.h / 2
      const [outer, inner] = away > 0 ? (['left', 'right'] as const) : (['right', 'left'] as const)
      addFirst(
        () => labels.add(text, end + away * OFF, y, { align: outer }),
        () => labels.add(text, end - away * OFF, y, { ...inside, align: inner }),
      )
      continue
    }
    const end = axes.value(tip, series.secondary)
    const half = isUp ? sketch.measure(text, TEXT) / 2 : HALF_LINE - 2
    const x = bar ? bar.x + bar.w / 2 : middleOf(i)
    const beyond = end - away * (half + OFF)
    if (!bar) {
      // Where the point of another line would be covered, the number goes to the other side.
      const free = { isOverLines: true, clearOf: points }
      const isFree = labels.add(text, x, beyond, free) || labels.add(text, x, end + away * (half + OFF), free)
      if (!isFree) labels.add(text, x, beyond, { isOverLines: true })
      continue
    }
    addFirst(
      () => labels.add(text, x, beyond, { isUpright: isUp }),
      () => labels.add(text, x, end + away * (half + OFF), { ...inside, isUpright: isUp }),
    )
  }
}
