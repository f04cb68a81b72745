// Making tables of cells, and cells of tables.

import { isErr } from '../../core/index.ts'
import { isSameName } from '../../core/letter-case.ts'
import { areaOf, overlaps } from '../../core/rects.ts'
import { dataR2, tableNameError } from '../../tables/index.ts'
import type { CellValue, Rect, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading, readersOfRows } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { eachStyled } from '../../workbook/table-look.ts'
import { writeHeader } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { refilter } from '../filter/refilter.ts'
import { isFilled, showsData } from '../room.ts'
import { calculatesAlike } from './calculated.ts'

export const OVERLAPS = "A table can't overlap another table."
export const MERGED = "A table can't have merged cells. Unmerge them first (Home > Merge & Center)."
const SPILLS =
  "A table can't contain a spilling formula (like SORT or FILTER). Copy the results and paste them as values first."

/** Whether a row has no room for one of a table: it holds something, or is part of another table or a merged area. */
export function isTaken(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>, table?: Table): boolean {
  const row = { r1: r, c1, r2: r, c2 }
  const isInWay = (area: Rect): boolean => overlaps(area, row)
  return (
    isFilled(sheet, row) ||
    showsData(sheet, row) ||
    sheet.tables.some(other => other !== table && isInWay(other)) ||
    sheet.merges.some(isInWay)
  )
}

/** Why cells can't become a table, as a sentence; null when they can. */
export function tableProblem(sheet: Sheet, g: Rect, hasHeaders: boolean): string | null {
  // A header alone takes the row below it. Without headers a row is made for them, which would push a table
  // right below into this one.
  const reach = { ...g, r2: hasHeaders ? Math.max(g.r2, g.r1 + 1) : g.r2 + 1 }
  const own = hasHeaders ? reach : g
  if (sheet.tables.some(t => overlaps(t, reach))) return OVERLAPS
  if (sheet.merges.some(area => overlaps(area, own))) return MERGED
  return [...sheet.spills.values()].some(area => areaOf(area) > 1 && overlaps(area, own)) ? SPILLS : null
}

/** Makes a header row above some cells, in a free row or in an inserted one, and gives the cells with it. */
function addHeaders(sheet: Sheet, g: Rect, insertsRow: boolean): Rect {
  if (insertsRow) sheet.wb.insertRows(sheet, g.r1, 1)
  const area = insertsRow ? { ...g, r2: g.r2 + 1 } : { ...g, r1: g.r1 - 1 }
  for (let c = area.c1; c <= area.c2; c++) writeHeader(sheet, area.r1, c, `Column${c - area.c1 + 1}`)
  return area
}

/** Takes off the formats of headers that would hide the table's style. */
function plainHeaders(sheet: Sheet, { r1, c1, c2 }: Rect): void {
  for (let c = c1; c <= c2; c++) {
    const own = sheet.getCell(r1, c)?.style
    if (own?.fill || own?.color || own?.borders) {
      sheet.wb.setStyle(sheet, r1, c, { fill: null, color: null, borders: null })
    }
  }
}

/** Why a table can't have a name, as a sentence; null when it can. */
export function nameProblem(wb: Workbook, table: Table, name: string): string | null {
  const other = wb.getTable(name)
  if (tableNameError(name)) return tableNameError(name)
  if (other && other.t !== table) return 'That name is already used by another table.'
  return wb.getName(name, null) ? 'That name is already used by a named range.' : null
}

/** Whether a row must be inserted for the headers of a new table. */
export const headersNeedRow = (sheet: Sheet, area: Rect, hasHeaders: boolean): boolean =>
  !hasHeaders && (area.r1 === 0 || isTaken(sheet, area.r1 - 1, area))

/**
 * Notes what formulas say that read years, rates or other numbers among the headings of some cells. In a table these
 * are texts: what is returned gives a formula that says something else since, once all is calculated; null without any.
 */
export function noteHeadingReaders(sheet: Sheet, { r1, c1, c2 }: Rect): () => Cell | null {
  const headings = { r1, c1, r2: r1, c2 }
  if (!sheet.iterValues(headings).some(([, , value]) => typeof value === 'number')) return () => null
  const resultOf = (cell: Cell): CellValue => cell.sheet.getValue(cell.r, cell.c)
  const readers = [...formulasReading(sheet, headings)].filter(cell => cell.sheet !== sheet || cell.r !== r1)
  const before = new Map(readers.map(cell => [cell, resultOf(cell)]))
  const ofHeadings = new Set(readersOfRows(sheet, headings).map(([cell]) => cell))
  return () => {
    const isMisled = ([cell, value]: [Cell, CellValue]): boolean => {
      const now = resultOf(cell)
      // Sums of whole columns counted them by mistake. HLOOKUP finds nothing there now.
      return !isErr(value) && (ofHeadings.has(cell) ? now !== value : isErr(now))
    }
    return [...before].find(isMisled)?.[0] ?? null
  }
}

/**
 * Makes a table of cells that `tableProblem` has nothing against. It takes the place of an AutoFilter on them: the
 * caller filters the sheet again.
 */
export function makeTable(sheet: Sheet, cells: Rect, hasHeaders: boolean, style: string | null): Table {
  const area = hasHeaders ? { ...cells } : addHeaders(sheet, cells, headersNeedRow(sheet, cells, hasHeaders))
  area.r2 = Math.max(area.r2, area.r1 + 1)
  if (sheet.filter && overlaps(sheet.filter, area)) sheet.filter = null
  const made = sheet.wb.addTable(sheet, area, { style })
  plainHeaders(sheet, area)
  // New records get a formula that all share, also when some of the last ones are typed over later.
  for (const [i, column] of made.columns.entries()) {
    if (calculatesAlike(sheet, made, i)) column.calc = true
  }
  return made
}

/** Has PivotTables that read a table go on with its cells. Without a header these have no names for their fields. */
function leaveToPivots(sheet: Sheet, table: Table): void {
  const { name, header, r1, c1, c2 } = table
  if (!header) return
  for (const { pivots, keptPivots } of sheet.wb.sheets) {
    for (const pivot of [...pivots, ...keptPivots]) {
      const isReader = pivot.src.table !== undefined && isSameName(pivot.src.table, name)
      if (isReader) pivot.src = { s: sheet.uid, r1, c1, r2: dataR2(table), c2 }
    }
  }
}

/** Turns a table into cells that look as they did in it. The caller filters the sheet again. */
export function dissolveTable(sheet: Sheet, table: Table): void {
  leaveToPivots(sheet, table)
  leaveCells(sheet, table)
}

/** The same for a table that loses its headings: PivotTables can't go on without these. */
export function leaveCells(sheet: Sheet, table: Table): void {
  const { wb } = sheet
  // Its stripes count the rows that show, and soon they all do.
  table.criteria = {}
  refilter(sheet)
  eachStyled(sheet, table, (r, c, shown) => wb.setStyleObj(sheet, r, c, shown))
  wb.removeTable(sheet, table)
}
