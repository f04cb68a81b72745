// Where everything is after rows or columns were inserted or deleted.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { adjustAst } from '../parser/index.ts'
import type { Node, Rect } from '../types.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

export interface Place {
  r: number
  c: number
}

/** Cells of one sheet that changed their places. */
export interface Movement {
  readonly wb: Workbook
  readonly sheet: Sheet
  /** Where a cell is now; null when it is gone. */
  cell(r: number, c: number): Place | null
  /** Where a rectangle is now, without what is gone of it; null when nothing is left. */
  rect(area: Readonly<Rect>): Rect | null
  /** The first cell of a rectangle that is still there, by its old place. */
  firstKept(area: Readonly<Rect>): Place
  /** A formula on the sheet `host` with its references following. */
  formula(tree: Node, host: Sheet): Node
}

/** Rows or columns inserted before index `at` (count above 0), or -count of them deleted from there on. */
export class Shift implements Movement {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly axis: 'row' | 'col'
  readonly at: number
  readonly count: number
  private readonly size: number

  constructor(wb: Workbook, sheet: Sheet, axis: 'row' | 'col', at: number, count: number) {
    this.wb = wb
    this.sheet = sheet
    this.axis = axis
    this.at = at
    this.count = count
    this.size = axis === 'row' ? MAX_ROWS : MAX_COLS
  }

  /** A row or column index after the shift; null when it was deleted or pushed off the sheet. */
  index = (i: number): number | null => {
    if (i < this.at) return i
    if (i < this.at - this.count) return null
    return i + this.count < this.size ? i + this.count : null
  }
  /** First and last index of a span; null when nothing of it is left. */
  span(first: number, last: number): [number, number] | null {
    const { at, count, size } = this
    const from = first < at ? first : Math.max(first + count, at)
    const to = last < at ? last : Math.max(last + count, at - 1)
    return from <= to && from < size ? [from, Math.min(to, size - 1)] : null
  }

  cell(r: number, c: number): Place | null {
    const i = this.index(this.axis === 'row' ? r : c)
    if (i === null) return null
    return this.axis === 'row' ? { r: i, c } : { r, c: i }
  }
  rect({ r1, c1, r2, c2 }: Readonly<Rect>): Rect | null {
    const span = this.axis === 'row' ? this.span(r1, r2) : this.span(c1, c2)
    if (!span) return null
    return this.axis === 'row' ? { r1: span[0], c1, r2: span[1], c2 } : { r1, c1: span[0], r2, c2: span[1] }
  }
  firstKept({ r1, c1 }: Readonly<Rect>): Place {
    const first = (i: number) => (i >= this.at && i < this.at - this.count ? this.at - this.count : i)
    return this.axis === 'row' ? { r: first(r1), c: c1 } : { r: r1, c: first(c1) }
  }
  formula(tree: Node, host: Sheet): Node {
    return adjustAst(tree, host.name, this.sheet.name, this.axis, this.at, this.count)
  }
}
