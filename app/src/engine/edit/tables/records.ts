// Single records and columns of tables: what stands below or beside a table makes room for new ones, and closes up when
// some go. Nothing is torn apart: what is wider than the table moves whole, or a sentence says what is in the way.
import { lowerBound } from '../../core/filled-rows.ts'
import { KEY, MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { contains, movedBy, overlaps, WHOLE_SHEET, without } from '../../core/rects.ts'
import { joinRules } from '../../rules/placing.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { EMPTY_STYLE } from '../../workbook/style.ts'
import { holdsRecordsOf } from '../../workbook/table-size.ts'
import { areaProblem } from '../area-problem.ts'
import { besideIn } from '../blocks/beside.ts'
import { movePictures } from '../blocks/drawings.ts'
import { keepMergedInCols, keepMergedInRows, shiftCells } from '../blocks/index.ts'
import { readPastInLists, takeOut } from '../lists/gone-records.ts'
import { isFilled } from '../room.ts'
import { emptyRecord, fillRecords, openingFormulas } from './calculated.ts'
import { below, cutsAround, makeRoom, NO_ROOM, tornBelow, tornBeside, wholeThings } from './giving-way.ts'
import { leaveCells } from './making.ts'
import { resize, resizeNeedsRow, switchTotals } from './rows.ts'

/**
 * Makes rules whole again once some rows are gone, given in order, of which cells had been moved away with theirs: who
 * cuts a record to another sheet and deletes its row goes on with one list.
 */
function joinAround(sheet: Sheet, rows: readonly number[], { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): void {
  const [first = 0] = rows
  joinRules(sheet, { r1: Math.max(0, first - 1), c1, r2: rows.at(-1) ?? first, c2 })
}

// ---- records ----

/** Whether the table's only record has nothing in it but what it calculates by itself. */
export function isBlankTable(sheet: Sheet, table: Table): boolean {
  const [r1, r2] = [dataR1(table), dataR2(table)]
  if (r1 !== r2) return false
  const filled = cellsIn(sheet, { ...table, r1, r2 }).filter(({ hasInput }) => hasInput)
  return filled.length < table.columns.length && filled.every(({ isFormula }) => isFormula)
}

/**
 * Gives new records the formats of the one before them, or of the one behind the first. A row that is marked as a whole
 * marks the record that stood there, and not a new one.
 */
function formatRecords(sheet: Sheet, table: Table, r: number, count: number): void {
  const like = r > dataR1(table) ? r - 1 : r + count
  if (like > dataR2(table)) return
  for (let c = table.c1; c <= table.c2; c++) {
    const own = sheet.getCell(like, c)?.style
    for (let row = r; row < r + count; row++) {
      const style = own ?? (sheet.rowStyles.has(row) ? (sheet.colStyles.get(c) ?? EMPTY_STYLE) : undefined)
      if (style) sheet.wb.setStyleObj(sheet, row, c, style)
    }
  }
}

/** Where other cells of the sheet are after records were inserted; null for a rectangle that was parted. */
export type AfterInsert = (rect: Rect) => Rect | null

/**
 * Inserts records at a row of the sheet, from the first data row to the one behind the last. Their calculated columns
 * are filled. Throws, for the user, when there is no room.
 */
export function insertRecords(sheet: Sheet, table: Table, r: number, count = 1): AfterInsert {
  const { wb } = sheet
  const { r2 } = table
  const way = makeRoom(sheet, table, r, count)
  // Above the first row of a table without headings the whole table has moved.
  if (table.r1 > r) wb.resizeTable(sheet, table, { ...table, r1: r })
  else if (way === 'totals') resize(sheet, table, { ...table, r2: r2 + count })
  else if (table.r2 === r2) wb.resizeTable(sheet, table, { ...table, r2: r2 + count })
  else wb.tablesChanged()
  formatRecords(sheet, table, r, count)
  fillRecords(sheet, table, r, count, true)

  const moving = way === 'sheet' ? { ...WHOLE_SHEET, r1: r } : below(table, r)
  return rect => {
    if (way === 'free' || way === 'totals' || !overlaps(rect, moving)) return rect
    return contains(moving, rect) ? movedBy(rect, count, 0) : null
  }
}

/** The table of which a rectangle is one or more whole records; undefined for other cells. */
export const tableOfRecords = (sheet: Sheet, rect: Readonly<Rect>): Table | undefined =>
  sheet.tables.find(table => table.c1 === rect.c1 && table.c2 === rect.c2 && holdsRecordsOf(table, rect))

/**
 * Takes away what belongs to a record beside its values: its notes, links and pictures aren't those of the next one.
 */
function forgetRecord(sheet: Sheet, record: Rect): void {
  for (let c = record.c1; c <= record.c2; c++) {
    for (const kept of [sheet.comments, sheet.links]) kept.delete(KEY(record.r1, c))
  }
  movePictures(sheet, record, () => null)
}

/**
 * Takes records away, as rows of the sheet in order. The last one of a table is only emptied: it keeps a row, and its
 * columns go on calculating.
 */
export function removeRecords(sheet: Sheet, table: Table, rows: readonly number[]): void {
  const { wb } = sheet
  const { c1, r2, c2 } = table
  const [first, last] = [dataR1(table), dataR2(table)]
  const isAll = rows.length === last - first + 1
  const begin = isAll ? emptyRecord(sheet, table, first, openingFormulas(sheet, table)) : undefined
  if (isAll) forgetRecord(sheet, { r1: first, c1, r2: first, c2 })
  const gone = isAll ? rows.slice(1) : rows
  if (gone.length === 0) return
  takeOut(sheet, gone, { first, last, c1, c2 }, tornBelow(sheet, table) ? r2 : undefined)
  if (table.r2 === r2) wb.resizeTable(sheet, table, { ...table, r2: r2 - gone.length })
  else wb.tablesChanged()
  joinAround(sheet, gone, table)
  begin?.()
}

/**
 * Moves cells down to make room at a rectangle, or takes it away and has those below it move up. Tables that lie in its
 * columns get or lose records. The caller makes it a step of the whole workbook and recalculates.
 */
export function shiftRows(sheet: Sheet, area: Rect, insert: boolean): void {
  const { r1, r2 } = area
  if (!insert) readPastInLists(sheet, numbersFrom(r1, r2), area)
  shiftCells(sheet, area, 'down', insert)
  if (!insert) {
    joinAround(sheet, [r1, r2], area)
    return
  }
  for (const table of sheet.tables) {
    if (holdsRecordsOf(table, area)) fillRecords(sheet, table, r1, r2 - r1 + 1, true)
  }
}

/** Whether a table loses its headings with some rows, and keeps records: these are a list from then on. */
function losesHeadings(table: Table, isGone: (r: number) => boolean): boolean {
  if (!table.header || !isGone(table.r1)) return false
  for (let r = dataR1(table); r <= dataR2(table); r++) if (!isGone(r)) return true
  return false
}

/**
 * Deletes whole rows of the sheet, given in order. Its tables go on calculating. The caller makes it a step of the
 * whole workbook and recalculates.
 */
export function deleteSheetRows(sheet: Sheet, rows: readonly number[]): void {
  const [first, last] = [rows[0], rows.at(-1)]
  if (first === undefined || last === undefined) return
  const isGone = (r: number): boolean => rows[lowerBound(rows, r)] === r
  keepMergedInRows(sheet, isGone)
  const begin = renewTables(sheet, isGone)
  readPastInLists(sheet, rows)
  if (last - first < rows.length) sheet.wb.deleteRows(sheet, first, rows.length)
  else sheet.wb.deleteEachRow(sheet, rows)
  joinAround(sheet, rows, WHOLE_SHEET)
  begin()
}

/** Deletes whole columns of the sheet, from one on. The caller makes it a step of the whole workbook. */
export function deleteSheetCols(sheet: Sheet, at: number, count: number): void {
  keepMergedInCols(sheet, c => c >= at && c < at + count)
  sheet.wb.deleteCols(sheet, at, count)
}

/**
 * Has a table that is about to lose all its records take in the first row below them that stays, and gives that row.
 * Null when something stands there.
 */
function takeNextRow(sheet: Sheet, table: Table, isGone: (r: number) => boolean): number | null {
  let next = dataR2(table) + 1
  const longer = { ...table, r2: table.r2 + 1 }
  // Totals move down by a row where they can, with all that reads them.
  if (table.totals && !isGone(next) && !resizeNeedsRow(sheet, table, longer)) {
    resize(sheet, table, longer)
    return next
  }
  if (table.totals) switchTotals(sheet, table)
  while (next < MAX_ROWS && isGone(next)) next++
  const row = { ...table, r1: next, r2: next }
  const isTaken = isFilled(sheet, row) || [...wholeThings(sheet, table)].some(({ area }) => overlaps(area, row))
  if (next === MAX_ROWS || isTaken) return null
  sheet.wb.resizeTable(sheet, table, { ...table, r2: next })
  return next
}

/**
 * Call it before whole rows of the sheet go, and what it returns when they are gone. What reads a table that loses its
 * headings alone goes on reading its cells. A table that loses all its records keeps the first row below them that
 * stays. If that is blank, it is a record of the table before the others go: what reads these reads it, and the
 * columns go on calculating there.
 */
function renewTables(sheet: Sheet, isGone: (r: number) => boolean): () => void {
  for (const table of sheet.tables.filter(own => losesHeadings(own, isGone))) leaveCells(sheet, table)
  const begun = sheet.tables.map(table => {
    const [first, last] = [dataR1(table), dataR2(table)]
    if (table.header && isGone(table.r1)) return undefined
    for (let r = first; r <= last; r++) if (!isGone(r)) return undefined
    const next = takeNextRow(sheet, table, isGone)
    if (next === null) return undefined
    // What reads all records reads that row by now, and goes on doing so without the others.
    const formulas = openingFormulas(sheet, table)
    for (let c = table.c1; c <= table.c2; c++) {
      const style = sheet.getCell(last, c)?.style
      if (style) sheet.wb.setStyleObj(sheet, next, c, style)
    }
    return emptyRecord(sheet, table, next, formulas)
  })
  return () => {
    for (const begin of begun) begin?.()
  }
}

// ---- columns ----

/**
 * Whether a column of a table can come or go with the sheet's: nothing stands above and below the table from there on.
 * What reads whole columns, or ranges that are longer than the table, goes on reading the same data then.
 */
function isAlone(sheet: Sheet, { r1, r2 }: Table, c: number): boolean {
  const right = { ...WHOLE_SHEET, c1: c }
  return without(right, { ...right, r1, r2 }).every(
    area =>
      !areaProblem(sheet, area, null, true) &&
      Object.values(besideIn(sheet, area)).every((things: readonly unknown[]) => things.length === 0),
  )
}

/**
 * Has a column of the sheet come or go in the rows of a table, with all that stands to the right. What is longer than
 * the table moves whole, with the sheet's column. Throws, for the user, when it can't.
 */
function shiftColumn(sheet: Sheet, table: Table, c: number, insert: boolean): void {
  const { r1, r2 } = table
  const torn = tornBeside(sheet, table)
  if (torn && cutsAround(sheet, table, c, insert)) {
    throw new Error(`This would move only a part of ${torn}. Move that to another place first.`)
  }
  if (!torn && !isAlone(sheet, table, c)) shiftCells(sheet, { r1, c1: c, r2, c2: c }, 'right', insert)
  else if (insert) sheet.wb.insertCols(sheet, c, 1)
  else deleteSheetCols(sheet, c, 1)
}

/** Inserts a column at a place of the table, from 0 to behind the last. Throws, for the user, when there is no room. */
export function insertColumn(sheet: Sheet, table: Table, i: number): void {
  const { r1, c2, r2 } = table
  const c = table.c1 + i
  const right = { r1, c1: c, r2, c2: MAX_COLS - 1 }
  if (isFilled(sheet, { ...right, c1: MAX_COLS - 1 })) throw new Error(NO_ROOM)
  if (c <= c2 || isFilled(sheet, right) || sheet.tables.some(other => overlaps(other, right))) {
    shiftColumn(sheet, table, c, true)
  }
  if (table.c2 === c2) sheet.wb.resizeTable(sheet, table, { ...table, c2: c2 + 1 })
  // In front of the first one the whole table has moved.
  else if (table.c1 > c) sheet.wb.resizeTable(sheet, table, { ...table, c1: c })
}
/** Takes a column away; one of a table has to stay. Throws, for the user, when what stands beside it can't move up. */
export function removeColumn(sheet: Sheet, table: Table, i: number): void {
  if (table.columns.length === 1) throw new Error('A table needs a column.')
  shiftColumn(sheet, table, table.c1 + i, false)
}
