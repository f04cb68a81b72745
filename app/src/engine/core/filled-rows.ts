// Which rows of each column hold something, in order. Whole-column references, Ctrl+arrow and the
// like jump from one filled cell to the next instead of asking a million blank ones.

import type { Rect } from '../types.ts'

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

/** Up to this many changes are made one by one; for more the whole list is written again. */
const FEW = 8

/** An ascending list of rows after some changes: by row, whether it is filled now. */
function changedRows(rows: number[], changes: ReadonlyMap<number, boolean>): number[] {
  if (changes.size > FEW) {
    const added = [...changes.keys()].filter(row => changes.get(row))
    return rows
      .filter(row => !changes.has(row))
      .concat(added)
      .sort((a, b) => a - b)
  }
  for (const [row, filled] of changes) {
    const at = lowerBound(rows, row)
    if (!filled && rows[at] === row) rows.splice(at, 1)
    else if (filled && rows[at] !== row) rows.splice(at, 0, row)
  }
  return rows
}

export class FilledRows {
  private readonly columns = new Map<number, number[]>()
  /** What changed in a column since its list was last read, so that a million changes cost one new list. */
  private readonly changes = new Map<number, Map<number, boolean>>()
  /** How many changes were noted there since the index was built. */
  changed = 0

  /** Rows of a column that hold something, ascending. */
  column(c: number): readonly number[] {
    const rows = this.columns.get(c) ?? []
    const changes = this.changes.get(c)
    if (!changes) return rows
    this.changes.delete(c)
    const now = changedRows(rows, changes)
    if (now.length > 0) this.columns.set(c, now)
    else this.columns.delete(c)
    return now
  }
  /** Columns that hold something, ascending. */
  filledColumns(): number[] {
    for (const c of [...this.changes.keys()]) this.column(c)
    return [...this.columns.keys()].sort((a, b) => a - b)
  }
  /** The filled rows of each column of a rectangle, ascending; columns without any are left out. */
  within({ r1, c1, r2, c2 }: Rect): { c: number; rows: number[] }[] {
    const columns = c1 === c2 ? [c1] : this.filledColumns().filter(c => c >= c1 && c <= c2)
    return columns
      .map(c => {
        const rows = this.column(c)
        return { c, rows: rows.slice(lowerBound(rows, r1), lowerBound(rows, r2 + 1)) }
      })
      .filter(({ rows }) => rows.length > 0)
  }
  /** The columns that hold something in a rectangle, ascending. */
  columnsIn({ r1, c1, r2, c2 }: Rect): number[] {
    return this.filledColumns().filter(c => {
      if (c < c1 || c > c2) return false
      const rows = this.column(c)
      const first = rows[lowerBound(rows, r1)]
      return first !== undefined && first <= r2
    })
  }
  /** The first and the last row of a rectangle that hold something; null when none does. */
  span({ r1, c1, r2, c2 }: Rect): { r1: number; r2: number } | null {
    let [first, last] = [r2 + 1, r1 - 1]
    for (const c of this.columnsIn({ r1, c1, r2, c2 })) {
      const rows = this.column(c)
      first = Math.min(first, rows[lowerBound(rows, r1)]!)
      last = Math.max(last, rows[lowerBound(rows, r2 + 1) - 1]!)
    }
    return first <= last ? { r1: first, r2: last } : null
  }
  /** The last row and the last column of a rectangle that hold something; null when none does. */
  end({ r1, c1, r2, c2 }: Rect): { r: number; c: number } | null {
    let r = -1
    let c = -1
    for (const col of c1 === c2 ? [c1] : this.filledColumns()) {
      if (col < c1 || col > c2) continue
      const rows = this.column(col)
      const last = rows[lowerBound(rows, r2 + 1) - 1]
      if (last === undefined || last < r1) continue
      r = Math.max(r, last)
      c = col
    }
    return c < 0 ? null : { r, c }
  }
  /** Notes whether a cell holds something now. */
  set(r: number, c: number, filled: boolean): void {
    const changes = this.changes.get(c)
    if (changes) {
      changes.set(r, filled)
      this.changed++
      return
    }
    const rows = this.columns.get(c)
    // Most columns are filled from the top down.
    if (filled && !rows) this.columns.set(c, [r])
    else if (filled && rows && r > rows[rows.length - 1]!) rows.push(r)
    else if (!rows || (rows[lowerBound(rows, r)] === r) !== filled) this.changes.set(c, new Map([[r, filled]]))
  }
}
