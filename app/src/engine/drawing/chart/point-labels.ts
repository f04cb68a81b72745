// Numbers beside the points. A missing number reads like missing data: so each series has all of its numbers or none.
// Before one goes without, all are written smaller, upright or short, such as "128K".
import { boxesOverlap } from '../shape/boxes.ts'
import type { Sketch } from './frame.ts'
import { type Box, TEXT, type TextMark } from './scene.ts'

/** More labels than this can't be read. */
const MOST = 400
/** Height of digits with a little room around them, and without, in sizes of the letters. */
const HEIGHT = 0.76
const DIGITS = 0.66
/** Pixels around the room of labels in which they may end, too. */
const BEYOND = 6
/** The same at the left, where the numbers of the axis stand. */
const BEFORE = 1
/** Labels may touch the edge of a bar beside their own by so much, and each other where they stand upright. */
const TOUCH = 1
/** Pixels between two level labels. */
const APART = 3
/** Part of their room that labels may fill: more of them hide what they stand for. */
const FULLEST = 0.45
/** Labels that may stand in places of last resort, and the part of all that may where there are more. */
const FEW_LAST = 4
const MOST_LAST = 0.25
/** Series up to this number are left out one after the other, to see whether that makes room for the rest. */
const FEW_SERIES = 12

/** A place where a label may stand. */
export interface Spot {
  /** Its middle. */
  readonly x: number
  readonly y: number
  /** Written upwards. */
  readonly isUpright?: boolean
  readonly color?: string
  /** The label must fit into it. */
  readonly within?: Box
  /** It may cover bars and lines: an edge in the colour of the background keeps it readable. */
  readonly isOver?: boolean
  /** Only for labels that have no better place in any size. */
  readonly isLast?: boolean
}

/** Size of a label's text when it is written level, and how all are written this time. */
export interface LabelSize {
  readonly w: number
  readonly h: number
  /** Bars have theirs upright. */
  readonly isUpright: boolean
  /** Some series go without, so that a label must be nearest to its own point. */
  readonly isPartial: boolean
}

export interface WantedLabel {
  readonly series: number
  /** What it says; the short text is that of a rounded number. */
  readonly text: string
  readonly short: string
  /** Places for a text of a size, the best first. */
  spots(size: LabelSize): readonly Spot[]
  /** Nothing is missed without it, as at a bar that has no height. */
  readonly isSpare?: boolean
}

/** How all labels of a chart are written. */
interface Style {
  readonly size: number
  readonly isShort?: boolean
  readonly isUpright?: boolean
  /** Takes the last places, too. */
  readonly isAnywhere?: boolean
  readonly isPartial?: boolean
}
const STYLES: readonly Style[] = [
  { size: TEXT },
  { size: 10.5 },
  { size: TEXT, isUpright: true },
  { size: 10.5, isUpright: true },
  { size: TEXT, isShort: true },
  { size: TEXT, isShort: true, isUpright: true },
  { size: 10.5, isShort: true },
  { size: 9, isShort: true },
  { size: 10.5, isShort: true, isUpright: true },
  { size: 9, isShort: true, isUpright: true },
]

export interface LabelRoom {
  /** Where labels may stand. */
  readonly room: Box
  /** Square pixels of what they belong to, where that is smaller. */
  readonly area?: number
  /** Bars that they don't cover. */
  readonly bars?: readonly Box[]
  /** Other texts, which no label covers. */
  readonly texts?: readonly Box[]
  /** Points that labels over bars and lines keep clear of where they can. */
  readonly signs?: readonly Box[]
  /** Pieces of lines that the other labels do. */
  readonly lines?: readonly Box[]
  /** Whether labels can be written upwards. */
  readonly canTurn?: boolean
}

interface Placed {
  readonly marks: readonly TextMark[]
  /** How many labels stand in their last places. */
  readonly last: number
  /** How many stand on points or lines. */
  readonly crossed: number
  /** How many labels of each series had no place. */
  readonly missing: ReadonlyMap<number, number>
}

const shrunk = ({ x, y, w, h }: Box): Box => ({
  x: x + TOUCH,
  y: y + TOUCH,
  w: Math.max(0, w - 2 * TOUCH),
  h: Math.max(0, h - 2 * TOUCH),
})

/** Writes labels one after the other, each at the first of its places that is free. */
class Placer {
  private readonly sketch: Sketch
  private readonly style: Style
  private readonly room: Box
  private readonly bars: readonly Box[]
  private readonly signs: readonly Box[]
  private readonly lines: readonly Box[]
  private readonly taken: Box[]

  constructor(sketch: Sketch, style: Style, { room, bars = [], texts = [], signs = [], lines = [] }: LabelRoom) {
    this.sketch = sketch
    this.style = style
    this.room = room
    this.bars = bars.slice(0, MOST).map(shrunk)
    this.signs = signs
    this.lines = lines
    this.taken = [...texts]
  }

  /** The text at a place, moved inside the room when it would leave it sideways; null when that is not free. */
  private at(spot: Spot, w: number, h: number, isClear: boolean): { box: Box; x: number } | null {
    const { room, taken, bars, signs, lines } = this
    const { y, within, isOver } = spot
    const [width, height] = spot.isUpright ? [h, w] : [w, h]
    if (within) {
      const digits = (h * DIGITS) / HEIGHT
      const [across, up] = spot.isUpright ? [digits, w] : [w, digits]
      if (across > within.w - 1 || up > within.h - 1) return null
    }
    const [left, right] = [room.x - BEFORE + width / 2, room.x + room.w + BEYOND - width / 2]
    const x = isOver ? Math.max(left, Math.min(right, spot.x)) : spot.x
    const box = { x: x - width / 2, y: y - height / 2, w: width, h: height }
    const around = spot.isUpright
      ? { ...box, x: box.x + TOUCH / 2, w: width - TOUCH }
      : { ...box, x: box.x - APART / 2, w: width + APART }
    if (x < left - 0.5 || x > right + 0.5 || box.y < room.y - 2 || box.y + height > room.y + room.h + BEYOND)
      return null
    const blocked = [...(within || isOver ? [] : [bars]), ...(isClear ? [isOver ? signs : lines] : [])]
    const isFree =
      !taken.some(other => boxesOverlap(around, other)) &&
      !blocked.some(boxes => boxes.some(other => boxesOverlap(box, other)))
    return isFree ? { box: around, x } : null
  }

  /** How many labels stand in their last places, and how many on points or lines. */
  last = 0
  crossed = 0

  add(label: WantedLabel): TextMark | null {
    const { look, measure } = this.sketch
    const { size, isShort = false, isUpright = false, isAnywhere = false, isPartial = false } = this.style
    const text = isShort ? label.short : label.text
    const [w, h] = [measure(text, size), size * HEIGHT]
    const spots = label.spots({ w, h, isUpright, isPartial }).filter(({ isLast }) => isAnywhere || !isLast)
    for (const isClear of this.signs.length + this.lines.length > 0 ? [true, false] : [false]) {
      for (const spot of spots) {
        const free = this.at(spot, w, h, isClear)
        if (!free) continue
        this.taken.push(free.box)
        if (spot.isLast) this.last++
        if (!isClear) this.crossed++
        return {
          t: 'text',
          text,
          x: free.x,
          y: spot.y,
          size,
          color: spot.color ?? look.text,
          align: 'center',
          ...(spot.isUpright && { turn: -90 }),
          ...(spot.isOver && { halo: look.area }),
          of: { kind: 'labels', series: label.series },
        }
      }
    }
    return null
  }
}

function placed(sketch: Sketch, labels: readonly WantedLabel[], style: Style, where: LabelRoom): Placed {
  const placer = new Placer(sketch, style, where)
  const marks: TextMark[] = []
  const missing = new Map<number, number>()
  for (const label of labels) {
    const mark = placer.add(label)
    if (mark) marks.push(mark)
    else if (!label.isSpare) missing.set(label.series, (missing.get(label.series) ?? 0) + 1)
  }
  return { marks, missing, last: placer.last, crossed: where.lines ? placer.crossed : 0 }
}

/** Without the series that lacks most labels, or without all that lack some where there are many. */
function withoutWorst(labels: readonly WantedLabel[], missing: ReadonlyMap<number, number>): WantedLabel[] {
  const count = new Set(labels.map(({ series }) => series)).size
  const [worst] = [...missing].reduce((most, own) => (own[1] >= most[1] ? own : most))
  return labels.filter(({ series }) => (count > FEW_SERIES ? !missing.has(series) : series !== worst))
}

/** The area that labels cover. */
const inkOf = ({ measure }: Sketch, labels: readonly WantedLabel[], { size, isShort }: Style): number =>
  labels.reduce((sum, { text, short }) => sum + measure(isShort ? short : text, size) * size * HEIGHT, 0)

/** How hard labels are to read: small, upright or rounded ones, and those in places of last resort. */
function effortOf({ size, isShort, isUpright }: Style, { last, crossed, marks }: Placed): number {
  const small = (TEXT - size) ** 2 / 2
  const moved = last > 0 ? 2 + (30 * last) / marks.length : 0
  const onLines = (10 * crossed) / Math.max(1, marks.length)
  return small + (isShort ? 1.5 : 0) + (isUpright ? 1 : 0) + moved + onLines
}

interface Written {
  readonly style: Style
  readonly result: Placed
  readonly effort: number
}

/** The way to write labels in which most have a place and are easy to read; null when there are too many of them. */
function bestWritten(
  sketch: Sketch,
  labels: readonly WantedLabel[],
  where: LabelRoom,
  isPartial: boolean,
): Written | null {
  const usual = STYLES.filter(({ isUpright }) => where.canTurn || !isUpright)
  const styles = [...usual, ...usual.map(style => ({ ...style, isAnywhere: true }))].map(style => ({
    ...style,
    isPartial,
  }))
  let best: Written | null = null
  for (const style of styles) {
    if (inkOf(sketch, labels, style) > (where.area ?? where.room.w * where.room.h) * FULLEST) continue
    const result = placed(sketch, labels, style, where)
    const effort = effortOf(style, result)
    // Where many numbers stand over others' bars, none can be read.
    if (result.last > Math.max(FEW_LAST, labels.length * MOST_LAST)) continue
    const isFuller = !best || result.missing.size < best.result.missing.size
    if (isFuller || (result.missing.size === best!.result.missing.size && effort < best!.effort)) {
      best = { style, result, effort }
    }
    if (result.missing.size === 0 && effort === 0) break
  }
  return best
}

const withoutLast = (labels: readonly WantedLabel[]): WantedLabel[] =>
  labels.filter(({ series }) => series !== labels.at(-1)!.series)

/** Writes the labels of a chart: for each series all of them, or none when there is no room. */
export function placeLabels(sketch: Sketch, wanted: readonly WantedLabel[], where: LabelRoom): void {
  let labels = wanted.filter(({ text }) => text !== '')
  while (labels.length > MOST) labels = withoutLast(labels)
  const all = labels.length
  let best: Written | null = null
  while (labels.length > 0) {
    best = bestWritten(sketch, labels, where, labels.length < all)
    if (best) break
    labels = withoutLast(labels)
  }
  if (!best) return
  const style = { ...best.style, isPartial: true }
  let { result } = best
  while (result.missing.size > 0) {
    labels = withoutWorst(labels, result.missing)
    result = placed(sketch, labels, style, where)
  }
  sketch.marks.push(...result.marks)
}

// ---- around points ----

/** A point of a line or scatter chart, in pixels. */
export interface PlacedPoint {
  readonly x: number
  readonly y: number
}

/** Where the label of a point goes among those of others above and below it. */
export interface Side {
  /** Up or down. */
  readonly way: 1 | -1
  readonly isAlone: boolean
  /** Pixels to the next point on that side. */
  readonly gap: number
}

/**
 * The sides of some points on which their labels go, in the order in which these are to be placed: so that the labels
 * above and below one another have the order of their points, and it is clear which number is whose.
 */
export function sidesOf<P extends PlacedPoint>(points: readonly P[]): Map<P, Side> {
  const columns = new Map<number, P[]>()
  for (const point of points) {
    const x = Math.round(point.x)
    const column = columns.get(x)
    if (column) column.push(point)
    else columns.set(x, [point])
  }
  const sides = new Map<P, Side>()
  for (const column of columns.values()) {
    column.sort((a, b) => a.y - b.y)
    const upper = Math.ceil(column.length / 2)
    const add = (i: number, way: 1 | -1): void => {
      const next = column[i - way]
      const gap = next ? Math.abs(next.y - column[i]!.y) : Number.POSITIVE_INFINITY
      sides.set(column[i]!, { way, isAlone: column.length === 1, gap })
    }
    // The ones nearest to the middle take the nearest places.
    for (let i = upper - 1; i >= 0; i--) add(i, 1)
    for (let i = upper; i < column.length; i++) add(i, -1)
  }
  return sides
}

/** Radius of a point with a little room around it. */
const SIGN = 5.5

/** Places around a point: over or under it, farther away where others are in the way, or beside it. */
export function spotsAround(
  { x, y }: PlacedPoint,
  { way, isAlone, gap }: Side,
  { w, h, isPartial }: LabelSize,
): Spot[] {
  const off = (steps: number): number => -way * (SIGN + h / 2 + steps * (h + 1))
  const spots: Spot[] = [
    { x, y: y + off(0) },
    ...(isAlone ? [{ x, y: y - off(0) }] : []),
    // Beyond the next point a number would seem to be that one's, unless all are there together.
    ...(gap === Number.POSITIVE_INFINITY || gap < h + SIGN
      ? [
          { x, y: y + off(1) },
          { x, y: y + off(2), isLast: true },
        ]
      : []),
    { x: x + w / 2 + SIGN, y, isLast: true },
    { x: x - w / 2 - SIGN, y, isLast: true },
    { x, y: y - off(0), isLast: true },
  ]
  const isOwn = (spot: Spot): boolean => way * (y - spot.y) <= gap / 2
  return spots.filter(spot => !isPartial || isOwn(spot)).map(spot => ({ ...spot, isOver: true }))
}
