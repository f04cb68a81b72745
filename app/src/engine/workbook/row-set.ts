// Sets of rows, kept as runs: a person hides the million rows below a list as easily as one, and a filter
// mostly hides rows that stand together.
import { lowerBound } from '../core/filled-rows.ts'

/** A set of rows. Gives its rows in ascending order, whatever the order in which they came. */
export class RowSet implements Iterable<number> {
  /** First row of each run, and the row after its last. */
  private edges: number[] = []
  private count = 0
  /** How many rows there are up to the end of each run; null until it is needed. */
  private sums: number[] | null = null

  constructor(rows: Iterable<number> = []) {
    for (const row of rows) this.add(row)
  }

  /** The set whose runs these are. */
  static ofRuns(runs: readonly number[]): RowSet {
    const set = new RowSet()
    for (let i = 0; i < runs.length; i += 2) set.add(runs[i]!, runs[i + 1]! - 1)
    return set
  }
  /** The first row of each run and the row after its last, ascending. Changes with the set. */
  get runs(): readonly number[] {
    return this.edges
  }
  /** How many rows there are. */
  get size(): number {
    return this.count
  }

  equals({ edges }: RowSet): boolean {
    return edges.length === this.edges.length && edges.every((edge, i) => edge === this.edges[i])
  }
  has(row: number): boolean {
    return lowerBound(this.edges, row + 1) % 2 === 1
  }
  /** Adds a row, or all from one to another. */
  add(first: number, last: number = first): this {
    this.replace(first, last + 1, true)
    return this
  }
  /** Takes a row out, or all from one to another. False when none was there. */
  delete(first: number, last: number = first): boolean {
    const before = this.count
    this.replace(first, last + 1, false)
    return this.count < before
  }
  clear(): void {
    this.sums = null
    this.edges = []
    this.count = 0
  }

  /** The first row from a row downward that is not in the set. */
  nextOutside(row: number): number {
    const at = lowerBound(this.edges, row + 1)
    return at % 2 === 1 ? this.edges[at]! : row
  }
  /** The first row from a row upward that is not in the set; -1 when there is none. */
  previousOutside(row: number): number {
    const at = lowerBound(this.edges, row + 1)
    return at % 2 === 1 ? this.edges[at - 1]! - 1 : row
  }

  /** How many of its rows lie above one. */
  countBefore(row: number): number {
    const { edges } = this
    if (!this.sums) {
      let sum = 0
      this.sums = Array.from({ length: edges.length / 2 }, (_, i) => (sum += edges[2 * i + 1]! - edges[2 * i]!))
    }
    const at = lowerBound(edges, row)
    const whole = this.sums[(at >> 1) - 1] ?? 0
    return at % 2 === 1 ? whole + row - edges[at - 1]! : whole
  }

  *keys(): Generator<number> {
    for (let i = 0; i < this.edges.length; i += 2) {
      const end = this.edges[i + 1]!
      for (let row = this.edges[i]!; row < end; row++) yield row
    }
  }
  [Symbol.iterator](): Generator<number> {
    return this.keys()
  }

  /** Has the rows from one up to another be in the set, or not. */
  private replace(start: number, end: number, isIn: boolean): void {
    this.sums = null
    const { edges } = this
    const from = lowerBound(edges, start)
    const to = lowerBound(edges, end + 1)
    // Behind an odd number of edges a row is in the set.
    let had = 0
    for (let i = from, at = start; i <= to; i++) {
      const next = i < to ? edges[i]! : end
      if (i % 2 === 1) had += next - at
      at = next
    }
    const outside = isIn ? 0 : 1
    const between: number[] = []
    if (from % 2 === outside) between.push(start)
    if (to % 2 === outside) between.push(end)
    edges.splice(from, to - from, ...between)
    this.count += (isIn ? end - start : 0) - had
  }
}
