// Which rows or columns of a block change places, and with which.

/** Where rows or columns go. Lists by their numbers, because every cell of a block asks. */
export class Moves {
  /** The lines that anything can move between. */
  readonly first: number
  readonly last: number
  /** How many lines move. */
  readonly count: number
  /** Every place that is left is taken by another line. */
  readonly areSwapped: boolean
  private readonly targets: Int32Array
  private readonly sources: Int32Array

  /** The lines `ordered` take the places, one after the other. */
  constructor(places: readonly number[], ordered: readonly number[]) {
    let first = Infinity
    let last = -1
    for (const lines of [places, ordered]) {
      for (const line of lines) {
        first = Math.min(first, line)
        last = Math.max(last, line)
      }
    }
    this.first = last < 0 ? 0 : first
    this.last = last
    const size = last < 0 ? 0 : last - first + 1
    this.targets = new Int32Array(size).fill(-1)
    this.sources = new Int32Array(size).fill(-1)
    let count = 0
    for (const [i, line] of ordered.entries()) {
      const to = places[i]!
      if (to === line) continue
      count++
      this.targets[line - first] = to
      this.sources[to - first] = line
    }
    this.count = count
    this.areSwapped = this.targets.every((to, i) => to < 0 === this.sources[i]! < 0)
  }

  /** The new place of a line; -1 when it stays. */
  to(line: number): number {
    return this.targets[line - this.first] ?? -1
  }
  /** The line that comes to a place; -1 when none does. */
  from(place: number): number {
    return this.sources[place - this.first] ?? -1
  }
  /** Visits the lines that move. */
  each(visit: (from: number, to: number) => void): void {
    for (const [i, to] of this.targets.entries()) if (to >= 0) visit(this.first + i, to)
  }
}
