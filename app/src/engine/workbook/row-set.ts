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

  /** The set whose runs these are, ascending. One may begin where the one before it ends. */
  static ofRuns(runs: readonly number[]): RowSet {
    const set = new RowSet()
    const { edges } = set
    for (let i = 0; i < runs.length; i += 2) {
      const end = runs[i + 1]!
      if (edges.length > 0 && edges.at(-1) === runs[i]) edges[edges.length - 1] = end
      else edges.push(runs[i]!, end)
      set.count += end - runs[i]!
    }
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
  /** Its rows that are not in another set. */
  without(other: RowSet): RowSet {
    const left: number[] = []
    const { edges } = other
    let j = 0
    for (let i = 0; i < this.edges.length; i += 2) {
      let start = this.edges[i]!
      const end = this.edges[i + 1]!
      while (j < edges.length && edges[j + 1]! <= start) j += 2
      // The last run may reach into the next one of these rows.
      for (let k = j; k < edges.length && edges[k]! < end; k += 2) {
        if (edges[k]! > start) left.push(start, edges[k]!)
        start = edges[k + 1]!
      }
      if (start < end) left.push(start, end)
    }
    return RowSet.ofRuns(left)
  }
  has(row: number): boolean {
    return lowerBound(this.edges, row + 1) % 2 === 1
  }
  /** Whether any row from one to another is in the set. */
  hasAny(first: number, last: number): boolean {
    const at = lowerBound(this.edges, first + 1)
    return at % 2 === 1 || (this.edges[at] ?? Number.POSITIVE_INFINITY) <= last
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

/** The runs of two sets as those of one; rows may be in both. */
export function runsOfBoth(a: readonly number[], b: readonly number[]): readonly number[] {
  if (a.length === 0 || b.length === 0) return a.length === 0 ? b : a
  const merged: number[] = []
  for (let i = 0, j = 0; i < a.length || j < b.length; ) {
    const isNext = j >= b.length || (i < a.length && a[i]! <= b[j]!)
    const [start, end] = isNext ? [a[i]!, a[i + 1]!] : [b[j]!, b[j + 1]!]
    if (isNext) i += 2
    else j += 2
    if (merged.length > 0 && start <= merged.at(-1)!) merged[merged.length - 1] = Math.max(merged.at(-1)!, end)
    else merged.push(start, end)
  }
  return merged
}

/** At most this many edges of runs wait before they are sorted in. */
const MOST_WAITING = 20_000

/**
 * A set to which rows are added one by one while very many cells change, in any order: they are sorted in when the set
 * is read.
 */
export class NotedRows {
  private set = new RowSet()
  /** The run that grows, and runs that are not in the set yet: each by its first row and the row after its last. */
  private first = 0
  private end = 0
  private waiting: number[] = []

  add(first: number, last: number): void {
    if (first >= this.first && first <= this.end) {
      if (last >= this.end) this.end = last + 1
      return
    }
    if (this.end > 0) this.waiting.push(this.first, this.end)
    this.first = first
    this.end = last + 1
    if (this.waiting.length > MOST_WAITING + this.set.runs.length) this.sortIn()
  }
  get rows(): RowSet {
    if (this.end > 0) this.sortIn()
    return this.set
  }
  set rows(rows: RowSet) {
    this.set = rows
    this.waiting = []
    this.first = this.end = 0
  }

  private sortIn(): void {
    const { waiting, first, end } = this
    // Both edges of a run in one number, which sorts quickly.
    const runs = new Float64Array(waiting.length / 2 + 1)
    for (let i = 0; i < waiting.length; i += 2) runs[i / 2] = waiting[i]! * EDGES + waiting[i + 1]!
    runs[runs.length - 1] = first * EDGES + end
    runs.sort()
    const edges: number[] = []
    for (const run of runs) {
      const from = Math.floor(run / EDGES)
      const to = run % EDGES
      if (edges.length > 0 && from <= edges.at(-1)!) edges[edges.length - 1] = Math.max(edges.at(-1)!, to)
      else edges.push(from, to)
    }
    this.rows = RowSet.ofRuns(runsOfBoth(this.set.runs, edges))
  }
}
/** More than there are edges of rows. */
const EDGES = 2 ** 21
