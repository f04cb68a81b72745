// Inserting and deleting whole rows and columns, as many as the current range has. The engine moves everything
// that stands there or refers to it.
import { addr, MAX_COLS, MAX_ROWS, rangeToString } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import { formatColsLike, insertLikeOthers } from '../../../engine/edit/lists/inserted.ts'
import { belowRepeatedHeadings } from '../../../engine/edit/lists/list.ts'
import type { LineChange } from '../../../engine/edit/obstacles.ts'
import { misledByNumber } from '../../../engine/edit/readers/by-number.ts'
import { type OfTwoLists, ofTwoLists } from '../../../engine/edit/readers/read-beside.ts'
import { hasRoomForCols, hasRoomForRows, isFilled, showsData } from '../../../engine/edit/room.ts'
import { deleteSheetCols, deleteSheetRows } from '../../../engine/edit/tables/records.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { drawnFrom } from '../../../engine/workbook/chart-references.ts'
import { type OutlineAxis, outlineGroups } from '../../../engine/workbook/outline.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { tellWrong, toastOfChange } from '../../widgets/index.ts'
import { deleting } from '../../window/hidden-cells.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { noteUnmended, tellLeftOut } from '../notices/index.ts'

/** Blank cells that new rows may get with the formats of their neighbours, in all. */
const MOST_FORMATTED = 10_000_000
const TOO_MANY = 'Select fewer rows to insert.'

const LAST_ROW = MAX_ROWS - 1
const LAST_COL = MAX_COLS - 1
const ALL: Rect = { r1: 0, c1: 0, r2: LAST_ROW, c2: LAST_COL }

/** Says that there is no room at the end of the sheet. */
export function tellNoRoom(app: App): void {
  void app.dialogs.alert(
    'To prevent possible loss of data, Quintabel cannot shift nonblank cells off of the worksheet.',
  )
}
/** Rows of a range, in order, except for those that a filter or a folded group hides. */
export function shownRows(sheet: Sheet, { r1, r2 }: Rect): number[] {
  const unseen = unseenRows(sheet)
  const rows: number[] = []
  for (let r = r1; r <= r2; r++) if (!unseen.has(r)) rows.push(r)
  return rows
}

/** Whether rows inserted at a place would store more formats than a window has room for. */
function areTooMany(sheet: Sheet, at: number, count: number): boolean {
  const formatted = (r: number): number => cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: LAST_COL }).length
  return count * Math.max(at > 0 ? formatted(at - 1) : 0, formatted(at)) > MOST_FORMATTED
}

/** The scope of rows or columns that come or go. */
const linesOf = (type: LineChange, sheet: Sheet, rect: Rect): Scope => ({
  ...WORKBOOK,
  changes: [{ type, sheet, rect }],
})

/** Says that charts and sparklines show other cells after all that they read were deleted. */
function tellOfDrawn(count: number): void {
  const shown = count === 1 ? 'A chart or sparkline shows' : `${count} charts or sparklines show`
  if (count > 0)
    toastOfChange(`${shown} other cells now: all that ${count === 1 ? 'it' : 'they'} read were deleted.`, 8000)
}

/** Says which of some tables are none any more, because their headings were deleted. */
function tellOfHeadings(sheet: Sheet, tables: readonly Table[]): void {
  const [first] = tables.filter(table => !sheet.tables.includes(table))
  if (first)
    toastOfChange(`${first.name} is a normal range now: its headings were deleted. To keep the table, undo this.`, 8000)
}

/** Names some formulas as those that do something, as in "take" for several ones; null without any. */
export function formulasThat(does: string, formulas: readonly Cell[], sheet: Sheet): string | null {
  const [first] = formulas
  if (!first) return null
  const place = sheetPrefix(first.sheet === sheet ? undefined : first.sheet.name) + addr(first.r, first.c)
  return formulas.length === 1
    ? `The formula in ${place} ${does}s`
    : `${counted(formulas.length, 'formula')}, such as ${place}, ${does}`
}

/** Tells of formulas that take another column, or row, by its number than before; null without any. */
export function textOfNumbers(misled: readonly Cell[], sheet: Sheet, axis: OutlineAxis = 'col'): string | null {
  const which = formulasThat('take', misled, sheet)
  if (which === null) return null
  const line = axis === 'row' ? 'row' : 'column'
  return `${which} a ${line} by its number, which is another ${line} now. Change the number there, or undo this.`
}

/**
 * Says that formulas take another column by its number, or another row, since some came or went: `from` are the cells
 * that have moved.
 */
export function tellOfNumbers(sheet: Sheet, from: Rect, axis: OutlineAxis = 'col'): void {
  const unmended = noteUnmended(misledByNumber(sheet, from, axis))
  tellWrong(() => textOfNumbers(unmended(), sheet, axis), 8000)
}

/** Says that two lists side by side have lost a row, of which one reads the other. */
function tellOfTwoLists({ formula, entries: { r1, c1, c2 } }: OfTwoLists): void {
  toastOfChange(
    `Two lists lost a row here, with ${addr(formula.r, formula.c)} and ${rangeToString(r1, c1, r1, c2)}. To delete it from one only, undo this, select its cells there, and delete those.`,
    12_000,
  )
}

/** Whether columns hold more than a heading. One that was inserted by mistake goes again without a word. */
export function holdsRecords(sheet: Sheet, columns: Rect): boolean {
  const rows = sheet.filled().span(columns)
  return rows !== null && rows.r1 < rows.r2
}

const FOLDED_STAY =
  'The rows of folded groups were not deleted. To delete them, too, undo this and unfold the groups first.'

/**
 * Whether folded groups hold data in some rows, or below headings or totals that stand there: it isn't seen
 * that they stay.
 */
function foldsData(sheet: Sheet, { r1, r2 }: Rect): boolean {
  if (sheet.hiddenRows.size === 0) return false
  return outlineGroups(sheet, 'row').some(({ a, b, summary, collapsed }) => {
    const isMeant = (a <= r2 && b >= r1) || (summary >= r1 && summary <= r2)
    return collapsed && isMeant && showsData(sheet, { r1: a, c1: 0, r2: b, c2: LAST_COL })
  })
}

/** Deletes the columns of the current range. */
function deleteColumns(app: App): boolean {
  const { sheet, range, sel } = app
  const { c1, c2 } = range
  const remove = (): true => {
    deleteSheetCols(sheet, c1, c2 - c1 + 1)
    return true
  }
  const gone = { r1: 0, c1, r2: LAST_ROW, c2 }
  const drawn = drawnFrom(sheet, gone)
  const areMissed = holdsRecords(sheet, gone)
  if (!app.act('Delete Columns', linesOf('deleteCols', sheet, range), remove, () => app.deleteCols())) return false
  tellOfDrawn(drawn)
  if (areMissed) tellOfNumbers(sheet, { ...ALL, c1 })
  app.tellOthersLeft(gone)
  app.selectCell(sel.active.r, c1)
  app.leaveHidden()
  return true
}

const operations = {
  /** Inserts rows above the current range, which look like their neighbours, and selects them. False when refused. */
  insertRows(this: App): boolean {
    const { sheet, range, sel } = this
    const { r1, r2 } = range
    const count = r2 - r1 + 1
    if (this.isWholeCol(range) || !hasRoomForRows(sheet, count)) {
      tellNoRoom(this)
      return false
    }
    if (areTooMany(sheet, r1, count)) {
      void this.dialogs.alert(TOO_MANY)
      return false
    }
    const insert = (): true => {
      insertLikeOthers(sheet, r1, count)
      return true
    }
    const done = this.act('Insert Rows', linesOf('insertRows', sheet, range), insert, () => this.insertRows())
    if (!done) return false
    tellOfNumbers(sheet, { ...ALL, r1 }, 'row')
    this.tellOthersLeft()
    this.setSelection({ r1, c1: 0, r2, c2: LAST_COL }, { r: r1, c: sel.active.c })
    return true
  },
  /** Inserts columns left of the current range, which look like the column before them, and selects them. */
  insertCols(this: App): boolean {
    const { sheet, range, sel } = this
    const { c1, c2 } = range
    const count = c2 - c1 + 1
    if (this.isWholeRow(range) || !hasRoomForCols(sheet, count)) {
      tellNoRoom(this)
      return false
    }
    const insert = (): true => {
      this.wb.insertCols(sheet, c1, count)
      formatColsLike(sheet, c1, count, c1 - 1)
      return true
    }
    const done = this.act('Insert Columns', linesOf('insertCols', sheet, range), insert, () => this.insertCols())
    if (!done) return false
    tellOfNumbers(sheet, { ...ALL, c1 })
    this.tellOthersLeft()
    this.setSelection({ r1: 0, c1, r2: LAST_ROW, c2 }, { r: sel.active.r, c: c1 })
    return true
  },
  /** Deletes the rows of the current range, except for hidden ones, and goes on with the next that shows. */
  deleteRows(this: App): boolean {
    const { sheet, range, sel } = this
    const { r1, r2 } = range
    const rows = shownRows(sheet, range)
    const remove = (): true => {
      deleteSheetRows(sheet, rows)
      return true
    }
    const both = ofTwoLists(sheet, rows)
    const drawn = drawnFrom(sheet, { r1, c1: 0, r2, c2: LAST_COL })
    const headed = sheet.tables.filter(table => table.r1 >= r1 && table.r1 <= r2 && table.r2 > r2)
    const areLeft = foldsData(sheet, range)
    const areMissed = isFilled(sheet, { r1, c1: 0, r2, c2: LAST_COL })
    const joining = belowRepeatedHeadings(sheet, range)
    if (!this.act('Delete Rows', linesOf('deleteRows', sheet, range), remove, () => this.deleteRows())) return false
    if (both) tellOfTwoLists(both)
    tellOfDrawn(drawn)
    tellOfHeadings(sheet, headed)
    if (areLeft) toastOfChange(FOLDED_STAY, 8000)
    if (areMissed) tellOfNumbers(sheet, { ...ALL, r1 }, 'row')
    if (joining) tellLeftOut(this, sheet, joining)
    this.tellOthersLeft({ r1, c1: 0, r2, c2: LAST_COL })
    this.selectCell(r1, sel.active.c)
    this.leaveHidden()
    return true
  },
  /** Deletes the columns of the current range; where some that are folded hold data, only if the user agrees. */
  deleteCols(this: App): unknown {
    const { c1, c2 } = this.range
    return deleting(this, [{ r1: 0, c1, r2: LAST_ROW, c2 }], () => deleteColumns(this))
  },
}
type LineCommands = typeof operations
declare module '../../app.ts' {
  interface App extends LineCommands {}
}

export function installLines(app: typeof App): void {
  extend(app, operations)
}
