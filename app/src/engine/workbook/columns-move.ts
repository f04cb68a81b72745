// The columns of a table after some came, went or changed places, as a refreshed query leaves them. Cells around the
// table stay.
import { inOrder, mapRefs } from '../parser/index.ts'
import type { Node, Rect, RefNode } from '../types.ts'
import { sheetOf } from './formula-references.ts'
import type { Movement, Place } from './movement.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

/**
 * Whether a rectangle holds cells of a table's columns alone. It may be longer than the table: people write ranges for
 * the records to come, too.
 */
export const isOfColumns = (table: Readonly<Rect>, { r1, c1, r2, c2 }: Readonly<Rect>): boolean =>
  c1 >= table.c1 && c2 <= table.c2 && (r1 < table.r1 ? r2 >= table.r2 : r1 <= table.r2)

export class ColumnsMove implements Movement {
  readonly wb: Workbook
  readonly sheet: Sheet
  readonly to: Sheet
  /** The table as it was. */
  private readonly area: Readonly<Rect>
  /** For each of its columns the one that it is now; null for one that is gone. */
  private readonly now: readonly (number | null)[]
  /** The last column of the table now. */
  private readonly last: number
  /** The last of the blank rows below the table, where its next records go; its own last one if there are none. */
  private readonly end: number
  onFollow: () => void = () => {}

  constructor(sheet: Sheet, area: Readonly<Rect>, now: readonly (number | null)[], last: number, end: number) {
    this.wb = sheet.wb
    this.sheet = sheet
    this.to = sheet
    this.area = area
    this.now = now
    this.last = last
    this.end = end
  }

  /** Formulas for records to come read blank cells below the table: they go on reading the same columns. */
  takes(rect: Readonly<Rect>): boolean {
    const { area, end } = this
    return isOfColumns(area, rect) || (rect.r1 > area.r2 && isOfColumns({ ...area, r2: end }, rect))
  }
  cell(r: number, c: number): Place | null {
    if (!isOfColumns(this.area, { r1: r, c1: c, r2: r, c2: c })) return { r, c }
    const now = this.now[c - this.area.c1]!
    if (now !== c) this.onFollow()
    return now === null ? null : { r, c: now }
  }
  rect(rect: Readonly<Rect>): Rect | null {
    const { r1, c1, r2, c2 } = rect
    if (!this.takes(rect)) return { r1, c1, r2, c2 }
    const span = this.columns(c1, c2)
    if (span?.[0] !== c1 || span[1] !== c2) this.onFollow()
    return span && { r1, c1: span[0], r2, c2: span[1] }
  }
  formula(tree: Node, host: Sheet): Node {
    return mapRefs(tree, ref => this.reference(ref, host))
  }
  name(tree: Node, home: Sheet | null): Node {
    return mapRefs(tree, ref => (ref.ac1 && ref.ac2 ? this.reference(ref, home ?? this.sheet) : ref))
  }

  /** Where some columns of the table are now: from the first to the last one, with new ones between them. */
  private columns(c1: number, c2: number): readonly [first: number, last: number] | null {
    const { area, last } = this
    if (c1 < c2 && c1 === area.c1 && c2 === area.c2) return [c1, last]
    const now = this.now.slice(c1 - area.c1, c2 - area.c1 + 1).filter(c => c !== null)
    return now.length > 0 ? [Math.min(...now), Math.max(...now)] : null
  }
  private reference(ref: RefNode, host: Sheet): RefNode {
    if (ref.deleted || sheetOf(ref, host) !== this.sheet) return ref
    const range = inOrder(ref)
    if (!this.takes(range)) return ref
    const { c1, c2 } = range
    const span = this.columns(c1, c2)
    if (span?.[0] === c1 && span[1] === c2) return ref
    this.onFollow()
    return span ? { ...range, c1: span[0], c2: span[1] } : { ...ref, deleted: true }
  }
}
