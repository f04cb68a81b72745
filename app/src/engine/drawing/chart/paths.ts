// Lines through many points. Where several points share a pixel, only those are kept that show: the first, the
// highest, the lowest and the last. The line looks the same, however long its series is.
import type { Slots } from './slots.ts'

export interface Corners {
  /** x and y in turn; NaN where the line breaks. */
  readonly points: number[]
  /** Position of the point at each corner, -1 at breaks. */
  readonly places: number[]
}

interface PathOptions {
  /** Where the points stand, and in which order. */
  readonly slots: Pick<Slots, 'places' | 'order'>
  readonly at: (slot: number) => number
  readonly value: (value: number) => number
  /** Pixels from one place to the next. */
  readonly each: number
}

/** Less than this many pixels between two places, and several points share one. */
const DENSE = 0.5

/** The corners of a line through values; NaN values break it. */
export function cornersOf(values: Float64Array, { slots, at, value, each }: PathOptions): Corners {
  const { places: slotOf, order } = slots
  const points: number[] = []
  const places: number[] = []
  const add = (i: number): void => {
    points.push(at(slotOf ? slotOf[i]! : i), value(values[i]!))
    places.push(i)
  }
  const breakLine = (): void => {
    if (places.length === 0 || places.at(-1) === -1) return
    points.push(Number.NaN, Number.NaN)
    places.push(-1)
  }
  const count = values.length
  const start = at(0)
  const isDense = each < DENSE
  for (let rank = 0; rank < count; rank++) {
    const first = order ? order[rank]! : rank
    if (Number.isNaN(values[first]!)) {
      breakLine()
      continue
    }
    add(first)
    if (!isDense) continue
    const pixel = Math.floor(start + (slotOf ? slotOf[first]! : first) * each)
    let low = first
    let high = first
    let last = first
    // The rest of the points that share this pixel, as far as the line goes on.
    for (; rank + 1 < count; rank++) {
      const i = order ? order[rank + 1]! : rank + 1
      const v = values[i]!
      if (Number.isNaN(v) || Math.floor(start + (slotOf ? slotOf[i]! : i) * each) !== pixel) break
      if (v < values[low]!) low = i
      if (v > values[high]!) high = i
      last = i
    }
    const [early, late] = low < high ? [low, high] : [high, low]
    if (early !== first) add(early)
    if (late !== early && late !== last) add(late)
    if (last !== first && last !== early) add(last)
  }
  if (places.at(-1) === -1) {
    places.pop()
    points.length -= 2
  }
  return { points, places }
}

/** The pieces of a line between its breaks. */
export function pieces({ points, places }: Corners): Corners[] {
  const found: Corners[] = []
  let start = 0
  for (let i = 0; i <= places.length; i++) {
    if (i < places.length && places[i] !== -1) continue
    if (i > start) found.push({ points: points.slice(start * 2, i * 2), places: places.slice(start, i) })
    start = i + 1
  }
  return found
}

/** Pixels between the corners of a bent line. */
const BEND = 4
/** More corners between two points would not show. */
const MOST_CORNERS = 100

/** A number between the middle two of four, on the curve that passes both (a Catmull-Rom spline). */
const between = (a: number, b: number, c: number, d: number, t: number): number =>
  b + (t / 2) * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))

/** The same line bent, so that it has no turns at its points. */
export function smoothed(corners: Corners): Corners {
  const points: number[] = []
  const places: number[] = []
  for (const piece of pieces(corners)) {
    if (places.length > 0) {
      points.push(Number.NaN, Number.NaN)
      places.push(-1)
    }
    const last = piece.places.length - 1
    const x = (i: number): number => piece.points[2 * Math.min(last, Math.max(0, i))]!
    const y = (i: number): number => piece.points[2 * Math.min(last, Math.max(0, i)) + 1]!
    for (let i = 0; i < last; i++) {
      const steps = Math.ceil(Math.min(MOST_CORNERS, Math.hypot(x(i + 1) - x(i), y(i + 1) - y(i)) / BEND)) || 1
      for (let k = 0; k < steps; k++) {
        const t = k / steps
        points.push(between(x(i - 1), x(i), x(i + 1), x(i + 2), t), between(y(i - 1), y(i), y(i + 1), y(i + 2), t))
        places.push(piece.places[t < 0.5 ? i : i + 1]!)
      }
    }
    points.push(x(last), y(last))
    places.push(piece.places[last]!)
  }
  return { points, places }
}
