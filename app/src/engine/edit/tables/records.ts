// Single records and columns of tables: cells below or beside a table make room for a new one, and close up when one
// goes.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { contains, overlaps } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { shiftCells } from '../blocks/index.ts'
import { isFilled } from '../room.ts'
import { fillCalcColumns } from './typing.ts'

const WITHOUT_RECALC = { recalc: false }
/** Why nothing can be inserted where cells would be lost. */
export const NO_ROOM = "Cells that aren't empty would be pushed off the sheet. Delete something at its end first."

/** The table's columns from a row of the sheet on. */
const below = ({ c1, c2 }: Table, r: number): Rect => ({ r1: r, c1, r2: MAX_ROWS - 1, c2 })

/** Refuses what would tear another table apart. */
function checkOthers(sheet: Sheet, table: Table, r: number): void {
  const moving = below(table, r)
  const cut = sheet.tables.find(other => other !== table && overlaps(other, moving) && !contains(moving, other))
  if (cut) throw new Error(`This would move only a part of the table ${cut.name} below.`)
}

/** Whether the table's only record has nothing in it. */
export function isBlankTable(sheet: Sheet, table: Table): boolean {
  const [r1, r2] = [dataR1(table), dataR2(table)]
  return r1 === r2 && !isFilled(sheet, { ...table, r1, r2 })
}

/** Gives the row the formats of the record before it, or of the one behind the first. */
function formatRecord(sheet: Sheet, table: Table, r: number): void {
  const like = r > dataR1(table) ? r - 1 : r + 1
  if (like > dataR2(table)) return
  for (let c = table.c1; c <= table.c2; c++) {
    const style = sheet.getCell(like, c)?.style
    if (style) sheet.wb.setStyleObj(sheet, r, c, style)
  }
}

/**
 * Inserts a record at a row of the sheet, from the first data row to the one behind the last. Its calculated columns are
 * filled. Throws, for the user, when there is no room.
 */
export function insertRecord(sheet: Sheet, table: Table, r: number): void {
  const { wb } = sheet
  const { c1, r2, c2 } = table
  checkOthers(sheet, table, r)
  if (r2 + 1 >= MAX_ROWS || isFilled(sheet, { ...below(table, MAX_ROWS - 1) })) throw new Error(NO_ROOM)
  const moving = below(table, r)
  const isFree = r > r2 && !isFilled(sheet, moving) && !sheet.tables.some(other => overlaps(other, moving))
  if (!isFree) shiftCells(sheet, { r1: r, c1, r2: r, c2 }, 'down', true)
  if (table.r2 === r2) wb.resizeTable(sheet, table, { ...table, r2: r2 + 1 })
  else wb.tablesChanged()
  formatRecord(sheet, table, r)
  fillCalcColumns(sheet, table, r)
}

/** The table of which a rectangle is one or more whole records; undefined for other cells. */
export const tableOfRecords = (sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): Table | undefined =>
  sheet.tables.find(t => t.c1 === c1 && t.c2 === c2 && r1 >= dataR1(t) && r2 <= dataR2(t))

/** Takes records away, from a row of the sheet to another. The last one of a table is only emptied: it keeps a row. */
export function removeRecords(sheet: Sheet, table: Table, first: number, last = first): void {
  const { wb } = sheet
  const { c1, r2, c2 } = table
  const isAll = first === dataR1(table) && last === dataR2(table)
  if (isAll) {
    const row = { r1: first, c1, r2: first, c2 }
    for (const cell of cellsIn(sheet, row)) if (cell.hasInput) wb.setInput(sheet, first, cell.c, null, WITHOUT_RECALC)
    if (first === last) return
  }
  const gone = { r1: isAll ? first + 1 : first, c1, r2: last, c2 }
  checkOthers(sheet, table, last + 1)
  shiftCells(sheet, gone, 'down', false)
  if (table.r2 === r2) wb.resizeTable(sheet, table, { ...table, r2: r2 - (gone.r2 - gone.r1 + 1) })
  else wb.tablesChanged()
}

/** Inserts a column at a place of the table, from 0 to behind the last. Throws, for the user, when there is no room. */
export function insertColumn(sheet: Sheet, table: Table, i: number): void {
  const { r1, c2, r2 } = table
  const c = table.c1 + i
  const right = { r1, c1: c, r2, c2: MAX_COLS - 1 }
  const cut = sheet.tables.find(other => other !== table && overlaps(other, right) && !contains(right, other))
  if (cut) throw new Error(`This would move only a part of the table ${cut.name}.`)
  if (isFilled(sheet, { ...right, c1: MAX_COLS - 1 })) throw new Error(NO_ROOM)
  if (c <= c2 || isFilled(sheet, right) || sheet.tables.some(other => overlaps(other, right))) {
    shiftCells(sheet, { r1, c1: c, r2, c2: c }, 'right', true)
  }
  if (table.c2 === c2) sheet.wb.resizeTable(sheet, table, { ...table, c2: c2 + 1 })
}
/** Takes a column away; one of a table has to stay. */
export function removeColumn(sheet: Sheet, table: Table, i: number): void {
  const { r1, r2 } = table
  const c = table.c1 + i
  if (table.columns.length === 1) throw new Error('A table needs a column.')
  shiftCells(sheet, { r1, c1: c, r2, c2: c }, 'right', false)
}
