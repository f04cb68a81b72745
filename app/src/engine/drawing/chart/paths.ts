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
