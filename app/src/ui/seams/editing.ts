// Commands that change cells, sheets and tables, as menus, keys, dialogs and the grid call them.
import type { Rect, SheetRect, Style, Table } from '../../engine/types.ts'
import type { Cell } from '../../engine/workbook/cell.ts'
import type { ConditionalFormat, ForeignRecord, Validation } from '../../engine/workbook/records.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'

import type { CellAt, CellPos } from '../selection/record.ts'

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

export interface FindOptions {
  what: string
  with?: string
  within?: 'sheet' | 'workbook'
  byCols?: boolean
  lookIn?: 'formulas' | 'values' | 'notes'
  matchCase?: boolean
  matchEntire?: boolean
}
export interface FindHit extends CellAt {
  text: string
}
export interface GoToSpecialOptions {
  kind: string
  numbers?: boolean
  text?: boolean
  logicals?: boolean
  errors?: boolean
}

export interface SplitOptions {
  fixed?: boolean
  breaks?: number[]
  tab?: boolean
  comma?: boolean
  semicolon?: boolean
  space?: boolean
  other?: string
  consecutive?: boolean
  dest?: string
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
  formatPainter(): void {},
  /** Applies the pending format painter to the selection. */
  applyPainter(): void {},
  applyCellStyle(style: Style, name: string): void {},
  customStyles(): [string, Style][] {
    return []
  },
  addCustomStyle(name: string, style: Style): void {},
  async mergeStyles(): Promise<void> {},

  // calculating
  calcNow(): void {},
  calcSheet(): void {},
  setCalcMode(mode: 'auto' | 'semi' | 'manual'): void {},
  toggleShowFormulas(): void {},

  // data
  removeDuplicates(range: Rect, cols: readonly number[], header: boolean): void {},
  textToColumns(range: Rect, options: SplitOptions): void {},

  // finding
  findAll(options: FindOptions): FindHit[] {
    return []
  },
  findNext(options: FindOptions): FindHit | null {
    return null
  },
  replaceOne(options: FindOptions): FindHit | null {
    return null
  },
  replaceAll(options: FindOptions): number {
    return 0
  },
  goToSpecial(options: GoToSpecialOptions): number {
    return 0
  },

  // notes
  stepNote(direction: 1 | -1): void {},
  toggleShowNotes(): void {},

  // tables
  tableHere(): Table | null {
    return null
  },
  async createTable(style?: string): Promise<Table | null> {
    return null
  },
  setTableProp<K extends keyof Table>(property: K, value: Table[K], label?: string): void {},
  toggleTableProp(property: 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol' | 'showFilter'): void {},
  renameTableUI(name: string): boolean {
    return false
  },
  resizeTableUI(): void {},
  async convertTableToRange(): Promise<void> {},
  toggleHeaderRow(): void {},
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
  formatAsTableMenu(anchor?: HTMLElement): void {},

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

  // addresses in R1C1 style
  r1c1(): boolean {
    return false
  },

  // pages
  pageSetup(sheet?: Sheet): ForeignRecord {
    return {}
  },
  setPageSetup(patch: ForeignRecord): void {},
  setPrintArea(set: boolean): void {},
  pageBreak(kind: 'insert' | 'remove' | 'reset'): void {},
  justifyFill(): void {},

  // auditing, rules, functions
  ...auditing,
  precedentsOf(cell: Cell | undefined): SheetRect[] {
    return []
  },
  dependentsOf(sheet: Sheet, r: number, c: number): Cell[] {
    return []
  },
  traceArrows(kind?: 'prec' | 'dep'): void {},
  errorCheck(): void {},
  circleInvalid(on: boolean): void {},
  goalSeek(target: SheetRect, changing: SheetRect, goal: number): { ok: boolean; value: number } {
    return { ok: false, value: 0 }
  },
  zoomToSelection(): void {},
  setValidation(rule?: Omit<Validation, 'range'>): void {},
  cfAdd(rule: Omit<ConditionalFormat, 'ranges'>): void {},
  cfClear(where: 'sheet' | 'selection'): void {},
  insertFunctionByName(name: string): void {},
  /** Inserts a text at the editor's caret, or starts editing the active cell with it. */
  insertText(text: string): void {},
}
