// Tables, groups of sheets, formats and formulas, as menus, keys, the grid and typed entries call them.
import type { SheetRect, Style, Table } from '../../../engine/types.ts'
import type { ForeignRecord } from '../../../engine/workbook/records.ts'
import type { CellAt, CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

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

const painting: { painter: ForeignRecord | null } = { painter: null }
const auditing: { arrows: readonly TraceArrow[]; invalidCircles: readonly CellPos[]; showNotes: boolean } = {
  arrows: [],
  invalidCircles: [],
  showNotes: false,
}

export const editing = {
  // formats
  ...painting,
  /** Applies the pending format painter to the selection. */
  applyPainter(): void {},

  // formulas
  calcNow(): void {},
  calcSheet(): void {},
  toggleShowFormulas(): void {},
  /** Addresses are shown in R1C1 style. */
  r1c1(): boolean {
    return false
  },
  ...auditing,

  // tables
  tableHere(): Table | null {
    return null
  },
  async createTable(style?: string): Promise<Table | null> {
    return null
  },
  toggleTableProp(property: 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol' | 'showFilter'): void {},
  resizeTableUI(): void {},
  async convertTableToRange(): Promise<void> {},
  toggleTotalRow(): void {},
  setColumnTotal(table: Table, column: number, total: string): void {},
  totalsMenuFor(r: number, c: number): { t: Table; i: number } | null {
    return null
  },
  /** What typing a text into a cell does to a table; null when it does nothing. */
  tableEditPlan(home: CellAt, text: string): TableEditPlan | null {
    return null
  },
  /** Carries a plan out, inside the step of the typed entry. */
  tableAfterEdit(plan: TableEditPlan, home: CellAt, text: string): void {},
  /** Makes header cells and column names of a sheet's tables agree. */
  syncTableHeaders(sheet: Sheet): void {},
  refreshTableTab(force?: boolean): void {},
  /** Shows the ribbon's tab for the table under the active cell. */
  openTableDesign(): void {},
  /** A cell's style over the look of the table around it. */
  tableStyled(sheet: Sheet, r: number, c: number, style: Style): Style {
    return style
  },

  // grouped sheets
  /** A change is being repeated on each grouped sheet. */
  inGroup: false,
  groupSheets(): Sheet[] | null {
    return null
  },
  isGrouped(): boolean {
    return false
  },
  /** Whether a click on a tab changed the group of sheets. */
  groupClick(sheet: Sheet, event: MouseEvent): boolean {
    return false
  },
  selectAllSheets(): void {},
  ungroupSheets(): void {},
}
