// Where everything is after rows or columns were inserted or deleted.
import { type Axis, type EditedPlace, followEdit, followEditInName, LineEdit } from '../parser/index.ts'
import type { Node, Rect } from '../types.ts'
import type { Movement, Place } from './movement.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/** Rows or columns of a sheet that were inserted or deleted, or cells in some of them. */
export class Shift extends LineEdit implements Movement {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly to: Sheet

  constructor(
    wb: Workbook,
    sheet: Sheet,
    axis: Axis,
    places: readonly EditedPlace[],
    across: readonly [first: number, last: number] | null = null,
  ) {
    super(axis, places, across)
    this.wb = wb
    this.sheet = sheet
    this.to = sheet
  }

  /** Whether whole rows or columns came or went, and with them all that a sheet keeps by row and column. */
  get isOfLines(): boolean {
    return this.across === null
  }
  /** Whether a rectangle lies within the columns or rows that are edited: one that is wider stays. */
  takes({ r1, c1, r2, c2 }: Readonly<Rect>): boolean {
    return this.axis === 'row' ? this.concerns(c1, c2) : this.concerns(r1, r2)
  }
  /** Where a cell is now; null when it is gone. */
  cell(r: number, c: number): Place | null {
    if (!this.takes({ r1: r, c1: c, r2: r, c2: c })) return { r, c }
    const i = this.index(this.axis === 'row' ? r : c)
    if (i === null) return null
    return this.axis === 'row' ? { r: i, c } : { r, c: i }
  }
  /** Where a rectangle is now, without what is gone of it; null when nothing is left. */
  rect(rect: Readonly<Rect>): Rect | null {
    const { r1, c1, r2, c2 } = rect
    if (!this.takes(rect)) return { r1, c1, r2, c2 }
    const span = this.axis === 'row' ? this.span(r1, r2) : this.span(c1, c2)
    if (!span) return null
    return this.axis === 'row' ? { r1: span[0], c1, r2: span[1], c2 } : { r1, c1: span[0], r2, c2: span[1] }
  }
  /** The first cell of a rectangle that is still there, by its old place. */
  firstKept(rect: Readonly<Rect>): Place {
    const { r1, c1 } = rect
    if (!this.takes(rect)) return { r: r1, c: c1 }
    return this.axis === 'row' ? { r: this.nextKept(r1), c: c1 } : { r: r1, c: this.nextKept(c1) }
  }
  formula(tree: Node, host: Sheet): Node {
    return followEdit(tree, host.name, this.sheet.name, this)
  }
  name(tree: Node, home: Sheet | null): Node {
    return followEditInName(tree, (home ?? this.sheet).name, this.sheet.name, this)
  }
}
