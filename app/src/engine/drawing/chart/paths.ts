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
  const isDense = each < 0.5
  // The points that share a pixel.
  let pixel = Number.NaN
  let first = -1
  let low = -1
  let high = -1
  let last = -1
  const flush = (): void => {
    if (first < 0) return
    const [early, late] = low < high ? [low, high] : [high, low]
    add(first)
    if (early !== first) add(early)
    if (late !== early && late !== last) add(late)
    if (last !== first && last !== early) add(last)
    first = -1
  }
  for (let rank = 0; rank < count; rank++) {
    const i = order ? order[rank]! : rank
    const v = values[i]!
    if (Number.isNaN(v)) {
      if (isDense) flush()
      breakLine()
      continue
    }
    if (!isDense) {
      add(i)
      continue
    }
    const here = Math.floor(at(slotOf ? slotOf[i]! : i))
    if (here !== pixel || first < 0) {
      flush()
      pixel = here
      first = low = high = i
    }
    if (v < values[low]!) low = i
    if (v > values[high]!) high = i
    last = i
  }
  if (isDense) flush()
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
