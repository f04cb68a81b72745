// Tables, groups of sheets, formats and formulas, as menus, keys, the grid and typed entries call them.
import type { SheetRect, Style, Table } from '../../../engine/types.ts'
import type { ConditionalFormat, ForeignRecord } from '../../../engine/workbook/records.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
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

/** How a sheet goes on paper. Margins are in inches. */
export interface PageSetup {
  landscape: boolean
  paper: string
  margins: { top: number; bottom: number; left: number; right: number; header: number; footer: number }
  /** Percent. */
  scale: number
  /** Pages that the sheet is made to fit on; null for as many as it needs. */
  fitWide: number | null
  fitTall: number | null
  gridlines: boolean
  headings: boolean
}

const painting: { painter: ForeignRecord | null } = { painter: null }
const auditing: { arrows: readonly TraceArrow[]; invalidCircles: readonly CellPos[]; showNotes: boolean } = {
  arrows: [],
  invalidCircles: [],
  showNotes: false,
}

const PAGE: PageSetup = {
  landscape: false,
  paper: 'Letter',
  margins: { top: 0.75, bottom: 0.75, left: 0.7, right: 0.7, header: 0.3, footer: 0.3 },
  scale: 100,
  fitWide: null,
  fitTall: null,
  gridlines: false,
  headings: false,
}

export const editing = {
  // formats
  ...painting,
  formatPainter(): void {},
  /** Applies the pending format painter to the selection. */
  applyPainter(): void {},
  applyCellStyle(style: Style, name: string): void {},
  /** The workbook's own cell styles, in the order in which they were added. */
  customStyles(): [name: string, style: Style][] {
    return []
  },
  mergeStyles(): void {},
  /** Puts a rule for the selection before the others. */
  cfAdd(rule: Partial<ConditionalFormat>): void {},
  cfClear(where: 'selection' | 'sheet'): void {},

  // formulas
  /** Adds arrows from or to the active cell; without a kind all arrows go. */
  traceArrows(kind?: 'prec' | 'dep'): void {},
  errorCheck(): void {},
  circleInvalid(on: boolean): void {},
  /** Inserts a function into the open edit, or asks for its arguments. */
  insertFunctionByName(name: string): void {},
  insertText(text: string): void {},
  /** Addresses are shown in R1C1 style. */
  r1c1(): boolean {
    return false
  },
  ...auditing,

  // notes
  stepNote(direction: 1 | -1): void {},
  toggleShowNotes(): void {},

  // finding and filling
  justifyFill(): void {},
  zoomToSelection(): void {},

  // pages
  pageSetup(sheet?: Sheet): PageSetup {
    return PAGE
  },
  setPageSetup(change: Partial<PageSetup>): void {},
  setPrintArea(set: boolean): void {},
  pageBreak(change: 'insert' | 'remove' | 'reset'): void {},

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
