// The header row and the total row of a table: shown, hidden, and what the total row says.
import { MAX_ROWS } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import { escapeName } from '../../parser/index.ts'
import { dataR1, dataR2, inTable, TOTAL_FNS } from '../../tables/index.ts'
import type { Rect, Table, TableColumn } from '../../types.ts'
import { adoptFormat, dropFormat } from '../../workbook/result-format.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { leaveColumns, writeHeader } from '../../workbook/table-operations.ts'
import { moveContents } from '../blocks/index.ts'
import { isUnnamed, unname, withPlainRows } from '../blocks/tables.ts'
import { continueFormats, fillRecords } from './calculated.ts'
import { makeRoom } from './giving-way.ts'
import { isTaken } from './making.ts'

const WITHOUT_RECALC = { recalc: false }

function clearRow(sheet: Sheet, r: number, { c1, c2 }: Rect): void {
  for (let c = c1; c <= c2; c++) if (sheet.getCell(r, c)) sheet.wb.setInput(sheet, r, c, null, WITHOUT_RECALC)
}

/** Whether a row must be inserted for the header row to be shown. */
export const headerNeedsRow = (sheet: Sheet, table: Table): boolean =>
  !table.header && (table.r1 === 0 || isTaken(sheet, table.r1 - 1, table))
export const totalNeedsRow = (sheet: Sheet, table: Table): boolean =>
  !table.totals && (table.r2 + 1 === MAX_ROWS || isTaken(sheet, table.r2 + 1, table))

/** Shows or hides the header row; the columns keep their names. */
export function switchHeader(sheet: Sheet, table: Table): void {
  const { wb } = sheet
  if (table.header) {
    clearRow(sheet, table.r1, table)
    table.header = false
    table.r1++
  } else {
    if (headerNeedsRow(sheet, table)) wb.insertRows(sheet, table.r1, 1)
    table.r1--
    table.header = true
    for (const [i, { name }] of table.columns.entries()) writeHeader(sheet, table.r1, table.c1 + i, name)
  }
  wb.tablesChanged()
}

/** The last row that a table gets with new cells: it keeps a row of data. */
const lastRowOf = (table: Table, { r1, r2 }: Rect): number =>
  Math.max(r2, r1 + Math.max(1, Number(table.header) + Number(table.totals)))

/** Whether a row must be inserted for the total row when the table gets other cells. */
export function resizeNeedsRow(sheet: Sheet, table: Table, area: Rect): boolean {
  const last = lastRowOf(table, area)
  const columns = { c1: Math.min(area.c1, table.c1), c2: Math.max(area.c2, table.c2) }
  return table.totals && last !== table.r2 && isTaken(sheet, last, columns, table)
}

/** Has the formulas of records that stay below a smaller table go on reading their own row, which is no record now. */
function leaveBelow(sheet: Sheet, table: Table, last: number): void {
  const { wb } = sheet
  const end = dataR2(table)
  for (const cell of last < end ? [...wb.srefCells] : []) {
    if (cell.sheet !== sheet || !cell.f || cell.r <= last || cell.r > end) continue
    const tree = withPlainRows(cell.f, cell, other => other !== table)
    if (tree === cell.f) continue
    wb.overwritten?.note(cell)
    wb.rewriteFormula(cell, tree)
  }
}

/** Gives a table other cells. Its total row comes last again, with all that stands in it. */
export function resize(sheet: Sheet, table: Table, area: Rect): void {
  const { wb } = sheet
  const last = lastRowOf(table, area)
  const unnamed: number[] = []
  if (table.totals && last !== table.r2) {
    if (resizeNeedsRow(sheet, table, area)) wb.insertRows(sheet, last, 1)
    const { c1, r2, c2 } = table
    for (let c = c1; c <= c2; c++) if (isUnnamed(sheet.getCell(r2, c)?.f)) unnamed.push(c)
    moveContents(sheet, { r1: r2, c1, r2, c2 }, last - r2, 0)
  }
  const first = dataR2(table) + 1
  const added = last - Number(table.totals) - first + 1
  if (added > 0) continueFormats(sheet, table, added)
  leaveBelow(sheet, table, last)
  const stays = (i: number): boolean => table.c1 + i >= area.c1 && table.c1 + i <= area.c2
  leaveColumns(
    wb,
    sheet,
    table,
    table.columns.filter((_, i) => !stays(i)),
  )
  wb.resizeTable(sheet, table, { ...area, r2: last })
  if (added > 0) fillRecords(sheet, table, first, added)
  // On their way the totals stood outside the table and had to name it.
  for (const c of unnamed) if (inTable(table, last, c)) unname(table, sheet.getCell(last, c))
}

/** What the total row shows below a column by itself, as it would be typed; null for nothing. */
function chosenTotal({ name, total, label }: TableColumn): string | null {
  const code = TOTAL_FNS.find(({ id }) => id === total)?.code
  return code ? `=SUBTOTAL(${code},[${escapeName(name)}])` : (label ?? null)
}

/** Writes what the total row shows below one column. */
export function writeTotal(sheet: Sheet, table: Table, i: number): void {
  const { wb } = sheet
  const column = table.columns[i]!
  const [r, c] = [table.r2, table.c1 + i]
  const before = sheet.getCell(r, c)?.f
  const shown = column.ownTotal ?? chosenTotal(column)
  if (column.ownTotal === undefined && shown !== null && !shown.startsWith('=')) {
    wb.setValue(sheet, r, c, shown, WITHOUT_RECALC)
  } else wb.setInput(sheet, r, c, shown, WITHOUT_RECALC)
  if (shown?.startsWith('=')) adoptFormat(sheet, r, c, before)
  else if (before) dropFormat(sheet, r, c, before)
}

/** Remembers what people typed into the total row, for the next time that it shows. */
function keepTotals(sheet: Sheet, { r2, c1, columns }: Table): void {
  for (const [i, column] of columns.entries()) {
    const cell = sheet.getCell(r2, c1 + i)
    const input = cell?.input ?? null
    if (input === chosenTotal(column)) continue
    delete column.label
    if (typeof cell?.value === 'string') column.label = cell.value
    else if (input !== null) column.ownTotal = input
    if (!cell?.isFormula) column.total = 'none'
  }
}

/** Shows or hides the total row. The first time it names the row and sums or counts the last column. */
export function switchTotals(sheet: Sheet, table: Table): void {
  const { wb } = sheet
  if (table.totals) {
    keepTotals(sheet, table)
    clearRow(sheet, table.r2, table)
    table.totals = false
    table.r2--
    wb.tablesChanged()
    return
  }
  const last = { r1: dataR1(table), r2: dataR2(table), c1: table.c2, c2: table.c2 }
  if (totalNeedsRow(sheet, table)) makeRoom(sheet, table, table.r2 + 1, 1)
  table.r2++
  table.totals = true
  const { columns } = table
  if (
    columns.every(({ total, label, ownTotal }) => total === 'none' && label === undefined && ownTotal === undefined)
  ) {
    // Days add up to nothing.
    const isAmount = ([r, c, value]: readonly [number, number, unknown]): boolean =>
      typeof value === 'number' && !showsDays(sheet.getStyle(r, c).numFmt)
    const values = sheet.iterValues(last)
    if (columns.length > 1) columns[0]!.label = 'Total'
    // Before the first record a sum is expected: a count of amounts that come later would pass for it.
    columns.at(-1)!.total = values.length === 0 || values.some(isAmount) ? 'sum' : 'count'
  }
  wb.tablesChanged()
  for (const [i, column] of columns.entries()) {
    writeTotal(sheet, table, i)
    delete column.ownTotal
  }
}
