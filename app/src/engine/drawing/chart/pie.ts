// Pies and doughnuts: shares of a whole, from twelve o'clock on. A pie shows its first series, a doughnut one
// ring for each.
import type { NamedSlice } from './checked-looks.ts'
import type { ChartData, SeriesData } from './data.ts'
import type { LegendEntry, Sketch } from './frame.ts'
import { labelText } from './label-text.ts'
import { textOver } from './palettes.ts'
import { placeLabels, type WantedLabel } from './point-labels.ts'
import { type Box, LINE_HEIGHT, TEXT } from './scene.ts'
import { partsOf, tellLeftOut } from './shares.ts'
import { OTHER } from './tree.ts'

const TURN = 2 * Math.PI
/** Of more points the smallest are one slice: thinner ones can't be seen. */
const MOST_SLICES = 60
const THINNEST = 0.003
/** Stands for that slice where others have the place of their point. */
const OTHERS = -1
/** Distance of outer labels from the pie. */
const OUTSIDE = 12
/** Sizes of labels beside a pie. */
const SIZES = [TEXT, 10.5, 9] as const
/** Part of the radius that is free in the middle, and where numbers need the room. */
const USUAL_HOLE = 0.5
const SMALL_HOLE = 0.25
/** Room at both sides that is enough for numbers. */
const BESIDE = 34
/**
 * Pies with a smaller radius have small letters in their slices; smaller than the least they have no labels around
 * them.
 */
const SMALL = 60
const LEAST = 30

const GREY = '#a6a6a6'

/** The series that a pie or doughnut shows. */
const ringsOf = ({ chart, series }: ChartData): readonly SeriesData[] =>
  chart.type === 'pie' ? series.slice(0, 1) : series

const shownPoints = new WeakMap<ChartData, readonly number[]>()

/** The points that have slices of their own, in their order. The others of many are together. */
function shownIn(data: ChartData): readonly number[] {
  const known = shownPoints.get(data)
  if (known) return known
  const shares = new Map<number, number>()
  for (const series of ringsOf(data)) {
    const parts = partsOf(series)
    const whole = parts.reduce((sum, part) => sum + part, 0)
    for (const [i, part] of parts.entries()) if (part > 0) shares.set(i, Math.max(shares.get(i) ?? 0, part / whole))
  }
  const points = [...shares.keys()]
  const shareOf = (i: number): number => shares.get(i)!
  const isCrowd = points.length > MOST_SLICES
  const largest = points.filter(i => !isCrowd || shareOf(i) >= THINNEST).sort((a, b) => shareOf(b) - shareOf(a))
  const shown = (isCrowd ? largest.slice(0, MOST_SLICES - 1) : largest).sort((a, b) => a - b)
  if (shares.size > shown.length) shown.push(OTHERS)
  shownPoints.set(data, shown)
  return shown
}

/** The points that have slices of their own, with their names. */
export const shownSlices = (data: ChartData): (NamedSlice & { readonly point: number })[] => {
  const points = shownIn(data).filter(point => point !== OTHERS)
  return points.map(point => ({ point, name: data.categories.text(point), place: data.series[0]!.placeOf(point) }))
}

const knownColors = new WeakMap<ChartData, ReadonlyMap<number, string>>()

/** The colour of a point's slice. */
export function sliceColor(data: ChartData, i: number): string {
  let known = knownColors.get(data)
  if (!known) {
    const slices = shownSlices(data)
    const colors = data.chart.sliceColors(slices)
    known = new Map(slices.map(({ point }, n) => [point, colors[n]!]))
    knownColors.set(data, known)
  }
  return known.get(i) ?? GREY
}

/** The legend of a pie names its points, that of a doughnut those of all rings. */
export function pieEntries(data: ChartData): LegendEntry[] {
  const [first] = data.series
  if (!first) return []
  return shownIn(data).map(i => {
    const of = { kind: 'legend', series: first.place, point: i } as const
    return { text: i === OTHERS ? OTHER : data.categories.text(i), color: sliceColor(data, i), sign: 'box', of }
  })
}

interface Slice {
  readonly i: number
  readonly from: number
  readonly to: number
  readonly share: number
}

/** The slices of a series, from an angle on. */
function slicesOf(data: ChartData, series: SeriesData, start = 0): Slice[] {
  const parts = partsOf(series)
  const whole = parts.reduce((sum, part) => sum + part, 0)
  const slices: Slice[] = []
  if (whole === 0) return slices
  let from = start
  let left = 1
  for (const i of shownIn(data)) {
    const share = i === OTHERS ? left : (parts[i] ?? 0) / whole
    if (share <= 0) continue
    const to = from + share * TURN
    slices.push({ i, from, to, share })
    from = to
    left -= share
  }
  return slices
}

interface Ring {
  readonly x: number
  readonly y: number
  readonly inner: number
  readonly outer: number
}

const pointOn = ({ x, y }: Ring, radius: number, angle: number): [number, number] => [
  x + Math.sin(angle) * radius,
  y - Math.cos(angle) * radius,
]

/** Whether a label fits into its slice, standing at a radius: its corners stay off the edges. */
function fits({ from, to }: Slice, outer: number, width: number, size: number): boolean {
  const radius = outer * LABELS_AT
  const needed = Math.max(size / 2, width * 0.55 + 1)
  const toSides = to - from >= Math.PI ? radius : radius * Math.sin((to - from) / 2)
  return toSides >= needed && outer - radius >= needed
}

interface Outer {
  text: string
  slice: Slice
  y: number
  isRight: boolean
}

/** Moves labels of one side apart, keeping their order; the ones without room are dropped. */
function spread(labels: Outer[], top: number, bottom: number, line: number): Outer[] {
  const sorted = [...labels].sort((a, b) => a.y - b.y)
  while (sorted.length * line > bottom - top && sorted.length > 0) {
    const smallest = sorted.reduce((least, label) => (label.slice.share < least.slice.share ? label : least))
    sorted.splice(sorted.indexOf(smallest), 1)
  }
  let free = top + line / 2
  for (const label of sorted) {
    label.y = Math.max(label.y, free)
    free = label.y + line
  }
  free = bottom - line / 2
  for (const label of sorted.toReversed()) {
    label.y = Math.min(label.y, free)
    free = label.y - line
  }
  return sorted
}

/** How far a slice stands off the middle, in parts of the radius. */
const awayOf = ({ explosionOf, placeOf }: SeriesData, { i }: Slice): number => explosionOf(placeOf(i))

/** The ring of a slice that stands off the middle. */
function ringOf(series: SeriesData, slice: Slice, ring: Ring): Ring {
  const { from, to } = slice
  const away = awayOf(series, slice)
  if (away === 0) return ring
  const [x, y] = pointOn(ring, away * ring.outer, (from + to) / 2)
  return { ...ring, x, y }
}

const textIn = ({ chart }: ChartData, series: SeriesData, { i, share }: Slice): string =>
  i === OTHERS
    ? `${OTHER} ${(share * 100).toFixed(0)}%`
    : labelText(series, i, chart.labels === 'percent' ? 'percent' : 'value', share)

/** The number of a label that also says names; all of it where there is none. */
function numberIn(data: ChartData, series: SeriesData, slice: Slice): string {
  const parts = series.labels.parts?.filter(part => part === 'value' || part === 'percent') ?? []
  const labels = { ...series.labels, parts: parts.slice(0, 1) }
  return textIn(data, parts.length > 0 ? { ...series, labels } : series, slice)
}

/** Where labels within a pie have their middle, in parts of the radius. */
const LABELS_AT = 0.68

/** The width of the widest label that doesn't fit into its slice; 0 when all do. */
function widestBeside({ measure }: Sketch, data: ChartData, series: SeriesData, outer: number, size: number): number {
  const widths = slicesOf(data, series).map(slice => {
    const width = measure(textIn(data, series, slice), size)
    return fits(slice, outer, width, size) ? 0 : width
  })
  return Math.max(0, ...widths)
}

interface PieSize {
  readonly radius: number
  /** Of the labels in the slices; null when there is no room for labels. */
  readonly size: number | null
}

/** A pie as large as its labels allow. */
function sizeOf(sketch: Sketch, data: ChartData, { w, h }: Box): PieSize {
  const [series] = data.series
  const largest = Math.max(4, Math.min(w, h) / 2 - 2)
  if (data.chart.labels === 'none' || !series) return { radius: largest, size: null }
  // Small letters within a small pie are better than a still smaller one with lines around it.
  const inside = (largest < SMALL ? SIZES : [TEXT]).find(
    size => widestBeside(sketch, data, series, largest, size) === 0,
  )
  if (inside) return { radius: largest, size: inside }
  const radiusBeside = (room: number): number => Math.max(4, Math.min(w / 2 - room, h / 2 - 14))
  const widest = widestBeside(sketch, data, series, radiusBeside(BESIDE), TEXT)
  const radius = radiusBeside(Math.max(BESIDE, Math.min(w / 4, widest + OUTSIDE + 5)))
  return radius < Math.min(LEAST, largest * 0.75) ? { radius: largest, size: null } : { radius, size: TEXT }
}

/** The labels of a ring: beside it there is no room, so that names are left to the legend before a number is. */
function ringLabels(data: ChartData, series: SeriesData, slices: readonly Slice[], ring: Ring): WantedLabel[] {
  const thickness = ring.outer - ring.inner
  const radius = (ring.inner + ring.outer) / 2
  return slices.map(slice => {
    const angle = (slice.from + slice.to) / 2
    const [x, y] = pointOn(ringOf(series, slice, ring), radius, angle)
    const [across, up] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
    const length = (slice.to - slice.from) * radius
    const w = Math.min(thickness / across, length / up)
    const h = Math.min(thickness / up, length / across)
    return {
      series: series.place,
      text: textIn(data, series, slice),
      short: numberIn(data, series, slice),
      spots: () => [
        { x, y, color: textOver(sliceColor(data, slice.i)), within: { x: x - w / 2, y: y - h / 2, w, h } },
        { x, y, isOver: true, isLast: true },
      ],
    }
  })
}

/** Writes the labels of a pie: in their slices, or beside it where these are too small. */
function addLabels(
  sketch: Sketch,
  data: ChartData,
  series: SeriesData,
  slices: readonly Slice[],
  ring: Ring,
  room: Box,
  inside: number,
): void {
  const { marks, measure, look } = sketch
  const outer: Outer[] = []
  const of = { kind: 'labels', series: series.place } as const
  for (const slice of slices) {
    const { i, from, to } = slice
    const text = textIn(data, series, slice)
    if (text === '') continue
    const middle = (from + to) / 2
    const radius = ring.outer * LABELS_AT
    const own = ringOf(series, slice, ring)
    const [x, y] = pointOn(own, radius, middle)
    if (fits(slice, ring.outer, measure(text, inside), inside)) {
      marks.push({ t: 'text', text, x, y, size: inside, color: textOver(sliceColor(data, i)), align: 'center', of })
    } else {
      const [, end] = pointOn(own, ring.outer + OUTSIDE, middle)
      outer.push({ text, slice, y: end, isRight: middle % TURN < Math.PI })
    }
  }
  for (const side of [true, false]) {
    const own = outer.filter(({ isRight }) => isRight === side)
    const size = SIZES.find(size => own.length * size * LINE_HEIGHT <= room.h) ?? SIZES.at(-1)!
    for (const { text, slice, y } of spread(own, room.y, room.y + room.h, size * LINE_HEIGHT)) {
      const angle = (slice.from + slice.to) / 2
      const own = ringOf(series, slice, ring)
      const [x1, y1] = pointOn(own, own.outer + 1, angle)
      const beside = Math.sqrt(Math.max(0, (own.outer + OUTSIDE) ** 2 - (y - own.y) ** 2))
      const x = own.x + (side ? 1 : -1) * Math.max(beside, Math.abs(pointOn(own, own.outer + 6, angle)[0] - own.x))
      marks.push({ t: 'path', points: [x1, y1, x, y], line: look.axis, width: 1 })
      const align = side ? 'left' : 'right'
      marks.push({ t: 'text', text, x: x + (side ? 3 : -3), y, size, color: look.text, align, of })
    }
  }
}

export function layPie(sketch: Sketch, data: ChartData, whole: Box): Box {
  const { marks, look } = sketch
  const { chart } = data
  const isPie = chart.type === 'pie'
  const rings = ringsOf(data)
  const room = tellLeftOut(sketch, data, rings, whole)
  const { radius: reach, size } = isPie
    ? sizeOf(sketch, data, room)
    : { radius: Math.max(4, Math.min(room.w, room.h) / 2 - 2), size: null }
  // What stands off the middle needs its room, too.
  const outmost = rings.at(-1)
  const farthest = outmost ? Math.max(0, ...slicesOf(data, outmost).map(slice => awayOf(outmost, slice))) : 0
  const radius = reach / (1 + farthest)
  const x = room.x + room.w / 2
  const y = room.y + room.h / 2
  // Several rings need all the room that they can have for their numbers.
  const isNarrow = rings.length > 1 && chart.labels !== 'none' && chart.hole === USUAL_HOLE
  const hole = isPie ? 0 : radius * (isNarrow ? SMALL_HOLE : chart.hole)
  const labels: WantedLabel[] = []
  const thickness = (radius - hole) / Math.max(1, rings.length)
  for (const [k, series] of rings.entries()) {
    const ring: Ring = { x, y, inner: hole + k * thickness, outer: hole + (k + 1) * thickness }
    const slices = slicesOf(data, series, chart.start * TURN)
    for (const slice of slices) {
      const { i, from, to } = slice
      const own = k === rings.length - 1 ? ringOf(series, slice, ring) : ring
      const of = { kind: 'series', series: series.place, point: i } as const
      // The border of a single slice would be a line from the middle to the top.
      const line = slices.length > 1 ? look.area : 'transparent'
      marks.push({ t: 'slice', ...own, from, to, fill: sliceColor(data, i), line, of })
    }
    if (chart.labels === 'none') continue
    if (size) addLabels(sketch, data, series, slices, ring, room, size)
    else if (!isPie) labels.push(...ringLabels(data, series, slices, ring))
  }
  placeLabels(sketch, labels, { room })
  return { x: x - reach, y: y - reach, w: 2 * reach, h: 2 * reach }
}
