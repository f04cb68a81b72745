// Pairs of small numbers, numbered in the order in which they are asked for: items inside outer items, and the
// crossings of rows and columns.

/** More possible pairs than this are looked up in a map instead of a list. */
const MOST_LISTED = 1 << 22

export class Pairs {
  /** How many there are; the first is 1. */
  count = 0
  private readonly width: number
  private readonly listed: Int32Array | null
  private readonly mapped = new Map<number, number>()

  /** For pairs of a number below `height` and one below `width`. */
  constructor(height: number, width: number) {
    this.width = width
    this.listed = height * width <= MOST_LISTED ? new Int32Array(height * width) : null
  }
  /** The number of a pair; 0 when it was not added. */
  find(a: number, b: number): number {
    const pair = a * this.width + b
    return this.listed ? this.listed[pair]! : (this.mapped.get(pair) ?? 0)
  }
  /** Gives the next number to a pair that has none. */
  add(a: number, b: number): number {
    const pair = a * this.width + b
    const number = ++this.count
    if (this.listed) this.listed[pair] = number
    else this.mapped.set(pair, number)
    return number
  }
}
