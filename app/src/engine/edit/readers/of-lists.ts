// What reads a list: ranges of formulas, charts, sparklines and PivotTables that end with one of its rows, or begin
// there.
import { isWholeCol } from '../../core/rects.ts'
import { objectsOf } from '../../drawing/shape/order.ts'
import { someNode } from '../../parser/index.ts'
import type { Rect, SheetRef } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { shownReferences } from '../../workbook/chart-references.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { moveMaps } from '../../workbook/map-reference.ts'
import { isRect } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { sumsUpOne, TOTALS } from '../lists/totals.ts'

/** What one formula, chart or PivotTable reads of a list. */
export interface Reading extends Rect {
  /** Row of the formula that reads it, when that stands on the same sheet; null for all others. */
  reader: number | null
  /** Column of that formula. */
  readerColumn?: number
  isFormula: boolean
  /** A formula that sums up or counts, not one that only looks for something. */
  isTotal: boolean
}

/**
 * Whether a formula has a range of one cell in some row, such as C2:C2: not written by hand, it is what stays of a
 * longer one when all records but the first are deleted for a new year.
 */
const hasShrunk = ({ sheet: home, f }: Cell, sheet: Sheet, r: number): boolean =>
  f !== null &&
  someNode(f, node => {
    if (node.t !== 'ref' || node.kind !== 'range' || node.deleted || sheetOf(node, home) !== sheet) return false
    // A running total begins with one cell, too.
    return node.r1 === r && node.r2 === r && node.c1 === node.c2 && node.ar1 === node.ar2
  })

/**
 * What formulas read up to a row, or from it on, in some columns. A single row counts for the total of its group, and
 * for what read more of them before.
 */
function formulaReadings(sheet: Sheet, edge: number, { c1, c2 }: Rect, isLast: boolean): Reading[] {
  const found: Reading[] = []
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching({ r1: edge, c1, r2: edge, c2 }, read => {
      if (read.c1 < c1 || read.c2 > c2) return
      const { formula } = read
      const { from, to } = read.readersOf(edge, edge)
      if (from > to) return
      // Of readers whose rows move with them, one ends at the edge. Where its neighbours read
      // as it does, that is by chance.
      const own = read.rowsOf(formula.r)
      const next = read.rowsOf(formula.r + 1)
      const isFixed = own.from === next.from && own.to === next.to
      // Running totals all begin with the first record: the last of them reads the others, too.
      const isRunning = !isFixed && !isLast && own.from === next.from && own.from === edge
      const reader = isFixed ? formula.r : isRunning ? to : formula.r + edge - (isLast ? own.to : own.from)
      const rows = read.rowsOf(reader)
      if ((isLast ? rows.to : rows.from) !== edge) return
      if (rows.from === rows.to) {
        const total = formula.sheet.getCell(reader, formula.c)
        const isOfRecord = formula.sheet === sheet && reader === edge && formula.c >= c1 && formula.c <= c2
        const isTotalOfOne = formula.sheet === sheet && total && sumsUpOne(total)
        if (!total || (!isTotalOfOne && (isOfRecord || !hasShrunk(total, sheet, edge)))) return
      }
      const has = (r: number): boolean =>
        sheet.wb.sheets.includes(formula.sheet) && formula.sheet.getCell(r, formula.c)?.formula === formula
      if (!isFixed && !isRunning && (!has(reader) || has(reader - 1) || has(reader + 1))) return
      const home = formula.sheet === sheet ? reader : null
      const isTotal = someNode(formula.treeAt(reader), node => node.t === 'fn' && TOTALS.has(node.name))
      const range = { r1: rows.from, c1: read.c1, r2: rows.to, c2: read.c2 }
      found.push({ ...range, reader: home, readerColumn: formula.c, isFormula: true, isTotal })
    })
  }
  return found
}

/** What the maps of a sheet show. */
function mapReferences(own: Sheet): SheetRef[] {
  const found: SheetRef[] = []
  moveMaps(objectsOf(own), ({ sheet, rect }) => {
    const home = sheet === null ? own : own.wb.getSheet(sheet)
    if (home) found.push({ ...rect, s: home.uid })
    return null
  })
  return found
}

/** What charts, maps, sparklines and PivotTables of all sheets show of a sheet, each of several rows. */
function drawnReadings(sheet: Sheet): Reading[] {
  const refs = sheet.wb.sheets.flatMap(own => {
    const sources = own.pivots.map(({ src }) => (src.table === undefined ? src : null))
    const all = [...shownReferences(own), ...mapReferences(own), ...sources]
    return all.filter((ref): ref is SheetRef => isRect(ref) && ((ref as SheetRef).s ?? own.uid) === sheet.uid)
  })
  return refs
    .filter(({ r1, r2 }) => r1 < r2)
    .map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2, reader: null, isFormula: false, isTotal: false }))
}

/** Finds what reads the lists of a sheet, as long as nothing is changed: charts and the like are looked through once. */
export class ListReaders {
  readonly sheet: Sheet
  #drawn: readonly Reading[] | undefined

  constructor(sheet: Sheet) {
    this.sheet = sheet
  }

  /** What ends with a row of a list, or begins there, in some columns. */
  at(edge: number, columns: Rect, isLast: boolean): Reading[] {
    const drawn = (this.#drawn ??= drawnReadings(this.sheet))
    const here = drawn.filter(
      ({ r1, c1, r2, c2 }) => (isLast ? r2 : r1) === edge && c1 >= columns.c1 && c2 <= columns.c2,
    )
    return [...formulaReadings(this.sheet, edge, columns, isLast), ...here]
  }
}

/** The rows from the first among some where a range of several rows begins to the last where one ends; -1 without any. */
export function spanRead(sheet: Sheet, rows: Readonly<Rect>): { first: number; last: number } {
  let [first, last] = [Infinity, -1]
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching(rows, ({ r1, r2, isOneRow }) => {
      if (isOneRow) return
      if (r1 >= rows.r1) first = Math.min(first, r1)
      if (r2 <= rows.r2) last = Math.max(last, r2)
    })
  }
  // The one record that was left for a new year is read by itself. It may have come with its heading.
  const isEnd = (r: number): boolean => r <= rows.r2 && formulaReadings(sheet, r, rows, true).length > 0
  if (last < 0) last = [rows.r1 + 1, rows.r1].find(isEnd) ?? last
  return { first, last }
}

/** Whether a formula reads a row in some columns together with others. Whole columns say nothing about a list. */
export function isReadAmongOthers(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  let isRead = false
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching({ r1: r, c1, r2: r, c2 }, read => {
      const { from, to } = read.readersOf(r, r)
      isRead ||= !read.isOneRow && !isWholeCol(read) && from <= to
    })
  }
  return isRead
}
