// Makes records that stand beside a list part of it: what reads the list reads them, too, and
// they get what its records share.
import { overlaps, WHOLE_SHEET } from '../../core/rects.ts'
import { isDateFormat } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect, Style } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { Growth, growAreas, growReaders } from '../../workbook/growing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { commonStyle } from '../../workbook/style.ts'
import { moveContents } from '../blocks/index.ts'
import { showNewRows } from '../charts/index.ts'
import { isNamedLike } from '../readers/chapters.ts'
import { newRows } from '../readers/missing-formulas.ts'
import { type LeftOut, leftOut } from '../readers/unread-records.ts'
import { isFilled } from '../room.ts'
import { tableAboveTotals, takeAboveTotals, takeWritten } from '../tables/growing.ts'
import { closeWithNew } from './closing.ts'
import { continueFormula, type NewRows } from './continuing.ts'
import { insertLikeOthers } from './inserted.ts'
import { firstRecord, listAt } from './list.ts'
import { goOnOverBlank } from './passed-over.ts'
import { refsOf } from './shared-formulas.ts'
import { subtotalElsewhere } from './subtotals.ts'

/**
 * Makes left out records part of their list: all that reads it reads them, and they get the formats, rules and formulas
 * that its records share. In a list with subtotals a record goes to the group that it names. The caller makes it a step
 * of the whole workbook and recalculates.
 */
export function takeInRecords(found: LeftOut): void {
  const { sheet, records, by } = found
  if (by === 'table') {
    takeAboveTotals(sheet, tableAboveTotals(sheet, records)!, records)
    return
  }
  if (joinsTable(sheet, records)) return
  const region = currentRegion(sheet, records.r1, records.c1) ?? records
  const subtotal = records.r1 === records.r2 ? subtotalElsewhere(sheet, region, records.r1) : null
  if (subtotal === null) {
    if (found.growth) {
      const { before, now } = found.growth
      growReaders(found.growth)
      if (now.r2 > before.r2)
        showNewRows(sheet, { r1: before.r1, r2: now.r2 }, { ...records, r1: before.r2 + 1, r2: now.r2 })
      continueList(found)
      return
    }
    continueRules(sheet, records)
    const list = listAt(sheet, records.r1, records.c1)
    if (list) showNewRows(sheet, { r1: firstRecord(list), r2: list.r2 }, records)
    continueList(found)
    goOnOverBlank(sheet, records)
    return
  }
  const r = moveToGroup(sheet, records, subtotal)
  // Who reads the group is known again once everything has its place.
  sheet.wb.finishResults()
  const there = leftOut(sheet, { ...records, r1: r, r2: r })
  if (there) takeInRecords(there)
}

/** Has the rules of a list go on over its last records, which only lack what the others have. */
function continueRules(sheet: Sheet, records: Rect): void {
  const list = listAt(sheet, records.r1, records.c1)
  const first = list ? firstRecord(list) : records.r1
  if (!list || first >= records.r1 || list.r2 > records.r2) return
  const before = { ...records, r1: first, r2: records.r1 - 1 }
  growAreas(new Growth(sheet, before, { r1: first, r2: records.r2 }, { top: first, hasTotals: false }))
}

/** Whether the table right above some records takes them in, as it does what is typed there. */
function joinsTable(sheet: Sheet, records: Rect): boolean {
  const { tables } = sheet
  const isBelow = tables.some(({ r2, c1, c2 }) => r2 + 1 === records.r1 && c1 <= records.c1 && c2 >= records.c2)
  if (isBelow) takeWritten(sheet, records)
  return isBelow && tables.some(table => overlaps(table, records))
}

/** Moves a record to the end of its group in a list with subtotals, and gives its row there. */
function moveToGroup(sheet: Sheet, { r1: r, c1, c2 }: Rect, subtotal: number): number {
  const { wb } = sheet
  const from = subtotal <= r ? r + 1 : r
  insertLikeOthers(sheet, subtotal, 1)
  // Below a total it looks like that. What it gets in its place is the look of the other records.
  for (let c = c1; c <= c2; c++) {
    const style = sheet.getCell(from, c)?.style
    if (style && style === sheet.getCell(from - 1, c)?.style) wb.setStyleObj(sheet, from, c, null)
  }
  moveContents(sheet, { r1: from, c1, r2: from, c2 }, subtotal - from, 0)
  if (isFilled(sheet, { ...WHOLE_SHEET, r1: from, r2: from })) return subtotal
  wb.deleteRows(sheet, from, 1)
  return from < subtotal ? subtotal - 1 : subtotal
}

/** The new records as rows of their list, as far as it goes now. */
function rowsOf({ sheet, records, growth, opensGroup }: LeftOut): NewRows {
  const { r1, c1, r2, c2 } = records
  // Chapters may begin with several headings.
  let headings = 0
  while (opensGroup && r1 + headings <= r2 && isNamedLike(sheet, r1 + headings, r1, records)) headings++
  const list = headings === 0 ? listAt(sheet, r1, c1) : null
  const isFirst = list !== null && firstRecord(list) === r1
  // Below a blank row the list goes on, and below all that were inserted.
  const above = Math.max(0, sheet.insertedRows.previousOutside(r1 - 1) - 2)
  const isAbove = isFirst && !cellsIn(sheet, { r1: above, c1, r2: r1 - 1, c2 }).some(cell => cell.isFormula)
  return {
    ...newRows(sheet, records),
    ...{ c1, c2 },
    // How far the next record is isn't known of the last one. Below inserted rows that are still blank the list goes on.
    ...(list?.r2 === r2 && !sheet.insertedRows.has(r2 + 1) && { last: r2 }),
    ...(growth && { first: growth.now.r1, last: growth.now.r2 }),
    ...(isAbove && { first: r1, isInserted: true }),
    headings,
  }
}

/** Gives new records the formats and formulas of those beside them. */
function continueList(found: LeftOut): void {
  const { sheet, records, growth } = found
  const { r1, c1, r2, c2 } = records
  const rows = rowsOf(found)
  const [beside, next] = !growth || growth.before.r2 < r1 ? [r1 - 1, r1 - 2] : [r2 + 1, r2 + 2]
  const isSingle = growth !== null && growth.before.r1 === growth.before.r2
  for (let c = c1; c <= c2; c++) {
    const own = sheet.getCell(beside, c)?.style
    const style = isSingle ? own : commonStyle(own, sheet.getCell(next, c)?.style)
    if (style) continueStyle(sheet, records, c, style)
    // The only record of a chapter may hold a sum of its own, such as 2.4*3.5: only what it calculates goes on.
    const isCalculated = isSingle && readsOwnRow(sheet.getCell(beside, c))
    continueFormula(sheet, rows, c, isCalculated)
  }
  for (let c = c1; c <= c2; c++) closeWithNew(sheet, records, c)
}

function continueStyle(sheet: Sheet, { r1, r2 }: Rect, c: number, style: Style): void {
  for (let r = r1; r <= r2; r++) {
    if (sheet.getCell(r, c)?.style) continue
    sheet.wb.setStyleObj(sheet, r, c, style)
    // A year among days was typed as a number: it would show as a day of 1905.
    if (isDateFormat(style.numFmt) && typeof sheet.getValue(r, c) === 'number') {
      sheet.wb.setStyle(sheet, r, c, { numFmt: null })
    }
  }
}

/**
 * Whether a formula adds a number to what it reads, as the first row of a cash book does with what was there before.
 */
const addsNumber = (tree: Node): boolean =>
  tree.t === 'paren' || tree.t === 'plus'
    ? addsNumber(tree.a)
    : tree.t === 'bin' &&
      (tree.op === '+' || tree.op === '-') &&
      [tree.a, tree.b].some(part => part.t === 'num' || addsNumber(part))

/**
 * Whether a formula calculates with other cells of its row, and with nothing that each row would read elsewhere. Of a
 * single record it isn't clear how a balance goes on from its opening.
 */
function readsOwnRow(cell: Cell | undefined): boolean {
  if (!cell?.f || addsNumber(cell.f)) return false
  const refs = refsOf(cell.f).filter(({ deleted, kind, ar1, ar2 }) => !deleted && kind !== 'cols' && !(ar1 && ar2))
  return refs.length > 0 && refs.every(({ sheet, r1, r2 }) => sheet === undefined && r1 === cell.r && r2 === cell.r)
}
