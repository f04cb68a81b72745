// Which rows of each column hold something, in order. Whole-column references, Ctrl+arrow and the
// like jump from one filled cell to the next instead of asking a million blank ones.

/** First position in an ascending list whose value is at least `row`. */
export function lowerBound(rows: ArrayLike<number>, row: number): number {
  let low = 0
  let high = rows.length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (rows[middle]! < row) low = middle + 1
    else high = middle
  }
  return low
}

export class FilledRows {
  private readonly columns = new Map<number, number[]>()
  /** Columns filled out of order while building; sorted when first read. */
  private readonly unsorted = new Set<number>()

  /** Rows of a column that hold something, ascending. */
  column(c: number): readonly number[] {
    const rows = this.columns.get(c)
    if (!rows) return []
    if (this.unsorted.delete(c)) rows.sort((a, b) => a - b)
    return rows
  }
  /** Columns that hold something, ascending. */
  filledColumns(): number[] {
    return [...this.columns.keys()].sort((a, b) => a - b)
  }
  /** Adds a cell while the index is first built. */
  append(r: number, c: number): void {
    const rows = this.columns.get(c)
    if (!rows) {
      this.columns.set(c, [r])
      return
    }
    if (rows[rows.length - 1]! > r) this.unsorted.add(c)
    rows.push(r)
  }
  /** Adds a cell that became filled. */
  add(r: number, c: number): void {
    const rows = this.columns.get(c)
    if (!rows) {
      this.columns.set(c, [r])
      return
    }
    this.column(c)
    const at = lowerBound(rows, r)
    if (rows[at] !== r) rows.splice(at, 0, r)
  }
  /** Removes a cell that became blank. */
  remove(r: number, c: number): void {
    const rows = this.columns.get(c)
    if (!rows) return
    this.column(c)
    const at = lowerBound(rows, r)
    if (rows[at] !== r) return
    rows.splice(at, 1)
    if (rows.length === 0) this.columns.delete(c)
  }
}
