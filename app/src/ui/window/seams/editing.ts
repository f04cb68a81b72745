// What typed entries, tables and the grid tell each other.
import type { SheetRect, Table } from '../../../engine/types.ts'

/** What a typed entry means for a table beside its cell. */
export interface TableEditPlan {
  kind: 'header' | 'calc' | 'growRow' | 'growCol'
  t: Table
  /** Column of the table. */
  i?: number
  /** How much the entry may change. */
  scope: 'workbook' | 'sheet'
  /** The cell's formula before, as it would read in the first data row. */
  prev?: string
}

/** An arrow between a formula and what it reads. */
export interface TraceArrow {
  from: SheetRect
  to: SheetRect
  offSheet: boolean
}
