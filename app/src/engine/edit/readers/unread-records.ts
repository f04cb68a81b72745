// Records that stand right below or above a list without being part of it for those that read it: its totals, charts
// and PivotTables end just before them. Tables take such records in by themselves; for other lists people are asked.
import { MAX_ROWS } from '../../core/index.ts'
import { holdsCell, overlaps } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR2 } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import { Growth } from '../../workbook/growing.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { detectHeader, isSubtotalRow, isTotalRow } from '../lists/list.ts'
import { beyondBlank } from '../lists/shared-formulas.ts'
import { subtotalElsewhere } from '../lists/subtotals.ts'
import { repeats } from '../lists/totals.ts'
import { isFilled } from '../room.ts'
import { tableAboveTotals } from '../tables/growing.ts'
import { opensGroup, sumsUpBelow } from './chapters.ts'
import { beginsShown, columnsOf, endOfCounted, goesOn, holdsRates, isLike, namesCounted } from './like-records.ts'
import { lackingFormulas } from './missing-formulas.ts'
import { isReadAmongOthers, ListReaders, type Reading, spanRead } from './of-lists.ts'
import { totalsUpTo } from './periods.ts'

/** Records beside a list, and what reads it. */
export interface LeftOut {
  readonly sheet: Sheet
  /** The rows of the records, over all columns of the list. */
  readonly records: Rect
  /** How everything would follow that reads the list; null for records between others, which it reads. */
  readonly growth: Growth | null
  /**
   * What leaves them out: totals right below the list or elsewhere, or only lookups and the like, or charts and the
   * like; the group that a record names, below whose subtotal it stands; a table, below whose totals they stand.
   * "formulas" are those of the list itself, which they lack.
   */
  readonly by: 'totalsBelow' | 'totals' | 'lookups' | 'others' | 'formulas' | 'group' | 'table'
  /** The first row is the heading of a new group: it has no formulas of records. */
  readonly opensGroup?: boolean
  /**
   * The last of the rows that holds something to be counted: those below it may be records that are only begun, or
   * remarks. Null while no row does, so that nothing is missing yet.
   */
  readonly end: number | null
}

/** Whether cells stand in a table, which takes its records in, or beside a PivotTable, which takes none. */
const areNoRecords = (sheet: Sheet, cells: Readonly<Rect>): boolean => {
  const around = { ...cells, r1: cells.r1 - 1, r2: cells.r2 + 1 }
  return (
    sheet.tables.some(table => overlaps(table, cells)) ||
    [...sheet.pivots, ...sheet.keptPivots].some(({ out }) => !!out && overlaps(out, around))
  )
}

/**
 * Records among some cells that were just written, which those that read the list beside them leave out; null without
 * any. They may begin inside the list and end beyond it.
 */
export function leftOut(sheet: Sheet, cells: Readonly<Rect>): LeftOut | null {
  if (sheet.wb.indexStale || areNoRecords(sheet, cells)) return null
  const table = tableAboveTotals(sheet, cells)
  if (table && calculatesOn(sheet, table)) return null
  if (table) {
    const records = { ...cells, c1: table.c1, c2: table.c2 }
    const last = dataR2(table)
    const end = endOfCounted(sheet, cells, last, [table])
    return isLike(sheet, records, last) ? { sheet, records, growth: null, by: 'table', end } : null
  }
  const readers = new ListReaders(sheet)
  const found =
    besideGroup(sheet, cells) ?? beside(readers, cells, true) ?? belowGap(readers, cells) ?? aboveList(readers, cells)
  if (found && found.end !== null) return found
  const { first, last } = found || cells.r1 === cells.r2 ? { first: 0, last: -1 } : spanRead(sheet, cells)
  if (last >= 0 && last < cells.r2) return beside(readers, { ...cells, r1: last + 1 }, true)
  const above = first > cells.r1 && first <= cells.r2 ? aboveList(readers, { ...cells, r2: first - 1 }) : null
  if (above) return above
  // What came in is missing from no total of what was paid, but the balance may be missing beside it.
  const records = lackingFormulas(sheet, cells)
  return records ? { sheet, records, growth: null, by: 'formulas', end: records.r2 } : found
}

/** Records above a new one that are looked at: a month of days, and some more. */
const MOST_EARLIER = 50

/**
 * Whether a row right below a list counts nothing, but calculates from what stands above it, as half of a total does.
 * The formulas of a record that is only begun are those of the others.
 */
const isWorkedOut = (readers: ListReaders, row: Rect): boolean => {
  const found = beside(readers, row, true)
  return found?.end === null && cellsIn(found.sheet, found.records).some(cell => cell.isFormula && !repeats(cell, -1))
}

/** Whether a total reads an amount of a row by itself, as that of an offer does with the freight below its chapters. */
const countsAlone = (sheet: Sheet, r: number, columns: Pick<Rect, 'c1' | 'c2'>): boolean =>
  [...formulasReading(sheet, { ...columns, r1: r, r2: r })].some(
    total =>
      total.sheet === sheet &&
      isTotalRow(sheet, total.r, columns) &&
      rectsRead(total).some(({ r1, r2 }) => r1 === r && r2 === r),
  )

/**
 * A record that was just written at the end of a list, with those above it that its readers have left out since before:
 * they were not taken in then. Null without any.
 */
export function leftOutSince(sheet: Sheet, cells: Readonly<Rect>): LeftOut | null {
  if (sheet.wb.indexStale || areNoRecords(sheet, cells)) return null
  const readers = new ListReaders(sheet)
  const region = currentRegion(sheet, cells.r1, cells.c1)
  const isNear = region && region.r1 < cells.r1 && cells.r1 - region.r1 <= MOST_EARLIER
  // Of several rows inserted above a total that is parted from its list, those written before come first.
  const fromGap = isNear ? belowGap(readers, { ...cells, r1: region.r1 }) : null
  if (fromGap) return fromGap
  const isLast = region?.r2 === cells.r2 || (region && isTotalRow(sheet, cells.r2 + 1, region))
  if (!isLast || isReadAmongOthers(sheet, cells.r1, region)) return null
  // A range of one record is what stays of a list that was emptied for a new year.
  const endsRange = (r: number): boolean => readers.at(r, region, true).some(({ isFormula }) => isFormula)
  const isUnread = (r: number): boolean =>
    !isReadAmongOthers(sheet, r, region) &&
    !isTotalRow(sheet, r, region) &&
    !endsRange(r) &&
    !countsAlone(sheet, r, region)
  let { r1 } = cells
  while (r1 - 1 > region.r1 && cells.r1 - r1 < MOST_EARLIER && isUnread(r1 - 1)) r1--
  // Below its totals nothing belongs to the list.
  if (r1 === cells.r1 || isTotalRow(sheet, r1 - 1, region)) return null
  const found = beside(readers, { ...cells, r1 }, true)
  if (!found || isWorkedOut(readers, { ...cells, r1, r2: r1 })) return null
  const { by, end } = found
  // What was written may as well be a formula or a remark below the list.
  const isCountedNow = end !== null && end >= cells.r1
  return isCountedNow && by !== 'others' ? found : null
}

/** What reads a list up to the row beside some new ones, and means all of it; `columns` are those of the list. */
function readersOfAll(readers: ListReaders, rows: Rect, columns: Pick<Rect, 'c1' | 'c2'>, isBelow: boolean): Reading[] {
  const { sheet } = readers
  const records = { ...rows, ...columns }
  const edge = isBelow ? rows.r1 - 1 : rows.r2 + 1
  // Years and months over the columns are numbers, too.
  const areHeadings = (r1: number): boolean => isBelow && detectHeader(sheet, { ...records, r1, r2: edge })
  /** Whether the list goes on from one row to the next, so that a range that ends between them is a part of it. */
  const isInside = (range: Rect, r: number, next: number): boolean =>
    next >= 0 && goesOn(sheet, r, next, range) && !isTotalRow(sheet, next, range) && !areHeadings(next)
  /**
   * Whether a range means only a part of the list, such as the last three months: more than one record stands beyond
   * its other end. A single one is the opening balance, or was left out itself.
   */
  const isPart = (range: Rect): boolean => {
    const { r1, r2 } = range
    const [end, other, next] = isBelow ? [r1, r1 - 1, r1 - 2] : [r2, r2 + 1, r2 + 2]
    return isInside(range, end, other) && isInside(range, other, next)
  }
  const [near, beyond] = isBelow ? [records.r2, records.r2 + 1] : [records.r1, records.r1 - 1]
  // What comes after the new records may have been left out, too.
  const isReadBeyond = beyond >= 0 && beyond < MAX_ROWS && isReadAmongOthers(sheet, beyond, records)
  const ending = readers.at(edge, records, isBelow)
  // Where another range goes on from the new records, each reads its part, such as a quarter.
  const next = ending.length > 0 ? readers.at(isBelow ? records.r1 : records.r2, records, !isBelow) : []
  // A total right above what it adds up, or right below it, means all of that. Rows may have come between the two.
  const [from, step] = isBelow ? ([rows.r2, 1] as const) : ([rows.r1, -1] as const)
  const total = sheet.insertedRows.has(records.r1) ? beyondBlank(sheet, from, rows.c1, step) : null
  // The name of a list's best, looked up right below it, is no record that this formula leaves out.
  const isOwn = ({ reader, readerColumn }: Reading): boolean =>
    reader !== null && holdsCell(records, reader, readerColumn!)
  return ending.filter(range => {
    if (isOwn(range)) return false
    if (next.some(({ c1, c2 }) => c1 === range.c1 && c2 === range.c2)) return false
    if (range.isTotal && (range.reader === total || range.reader === range.r1 - 1)) return true
    return !isPart(range) && !(isReadBeyond && isInside(range, near, beyond))
  })
}

/**
 * Whether what was written begins columns that no record has so far which is read: next year's prices make no new records
 * of those that a total of some of this year's leaves out.
 */
const beginsColumns = (sheet: Sheet, { c1, c2 }: Rect, ranges: readonly Reading[]): boolean =>
  ranges.every(range => (range.c2 < c1 || range.c1 > c2) && !isFilled(sheet, { r1: range.r1, c1, r2: range.r2, c2 }))

/**
 * The records beside a row of a list that its readers leave out, on one side of it. The first of them may come after
 * blank rows.
 */
function beside(readers: ListReaders, rows: Rect, isBelow: boolean, first = rows.r1): LeftOut | null {
  const { sheet } = readers
  const [edge, inner] = isBelow ? [rows.r1 - 1, rows.r1 - 2] : [rows.r2 + 1, rows.r2 + 2]
  const columns = edge < 0 || edge >= MAX_ROWS ? null : columnsOf(sheet, edge, Math.max(0, inner), rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
  const reading = readersOfAll(readers, rows, columns, isBelow)
  // A new chapter belongs to the whole, and not to the chapter above it.
  const groups = isBelow ? reading.filter(range => opensGroup(sheet, rows.r1, records, range, reading)) : []
  // The conditions of a heading's SUMIFS end with what it adds up.
  const ended = reading.filter(({ reader, r1 }) => groups.some(group => group.reader === reader && group.r1 === r1))
  // The first record of February is missing from no total of January.
  const isOver = totalsUpTo(sheet, edge, isBelow ? rows.r1 : rows.r2, columns)
  const ranges = reading.filter(
    range => !ended.includes(range) && !(range.reader !== null && isOver({ r: range.reader, c: range.readerColumn! })),
  )
  if (ranges.length === 0 || beginsColumns(sheet, rows, ranges)) return null
  // Totals may add up the blank row above them, too.
  const isAfterRead = isBelow && first === rows.r1 && isInsertedBelowGap(sheet, records)
  const last = isAfterRead ? inner : edge
  if (!isLike(sheet, { ...records, r1: first }, last) || holdsRates(sheet, records)) return null
  if (!isBelow && namesCounted(sheet, records, edge, ranges)) return null
  const isGroup = ended.length > 0 || (isBelow && sumsUpBelow(sheet, rows.r1, records))
  if ((!isGroup && isTotalRow(sheet, rows.r1, records)) || isTotalRow(sheet, edge, records)) return null
  // A chapter that comes above another one brings its own total.
  if (!isBelow && isTotalRow(sheet, rows.r2, records)) return null

  const firsts = ranges.map(({ r1 }) => r1)
  const before = { ...records, r1: Math.max(...firsts), r2: Math.min(...ranges.map(({ r2 }) => r2)) }
  const now = isBelow ? { r1: before.r1, r2: rows.r2 } : { r1: rows.r1, r2: before.r2 }
  const headings = new Set(ended.map(({ r1 }) => r1 - 1))
  const isEnded = (at: CellPos): boolean => headings.has(at.r) || isOver(at)
  const growth = new Growth(sheet, before, now, { top: Math.min(...firsts), hasTotals: false, isEnded })
  const by = whoLeavesOut(sheet, records, now.r2 + 1, ranges)
  if (by === 'others' && !ranges.some(range => beginsShown(sheet, rows, edge, range))) return null
  const end = endOfCounted(sheet, { ...rows, r1: first }, last, ranges)
  return { sheet, records: { ...records, r1: first }, growth, by, opensGroup: isGroup, end }
}

/** Whether rows were inserted right above a total that a blank row parts from its list. */
const isInsertedBelowGap = (sheet: Sheet, rows: Rect): boolean =>
  rows.r1 > 1 &&
  sheet.insertedRows.has(rows.r1) &&
  !isFilled(sheet, { ...rows, r1: rows.r1 - 1, r2: rows.r1 - 1 }) &&
  isTotalRow(sheet, sheet.insertedRows.nextOutside(rows.r2 + 1), rows)

/** The records that were inserted right above the total of a list, below the blank row that parts the two. */
function belowGap(readers: ListReaders, rows: Rect): LeftOut | null {
  const { sheet } = readers
  const region = sheet.insertedRows.has(rows.r1) ? currentRegion(sheet, rows.r1, rows.c1) : null
  if (!region || !isInsertedBelowGap(sheet, { ...rows, c1: region.c1, c2: region.c2 })) return null
  const found = beside(readers, { ...rows, r1: rows.r1 - 1 }, true, rows.r1)
  return found?.by === 'totalsBelow' || found?.by === 'totals' ? found : null
}

/** The records above a list that its readers leave out; rows below them that were inserted, too, may still be blank. */
function aboveList(readers: ListReaders, rows: Rect): LeftOut | null {
  const { sheet } = readers
  const edge = sheet.insertedRows.has(rows.r2) ? beyondBlank(sheet, rows.r2, rows.c1, 1) : rows.r2 + 1
  const found = beside(readers, { ...rows, r2: edge - 1 }, false)
  // A result that spills down beside the records begins in the row of their headings.
  const isOfHeadings =
    found && [...sheet.spills.values()].some(area => area.r2 >= edge && overlaps(area, found.records))
  return found && !isOfHeadings ? { ...found, records: { ...found.records, r2: rows.r2 } } : null
}

/** What kind of readers leave records out; `below` is the row that follows the list with them. */
function whoLeavesOut(sheet: Sheet, records: Rect, below: number, readers: readonly Reading[]): LeftOut['by'] {
  if (!readers.some(({ isFormula }) => isFormula)) return 'others'
  // Below a chapter may as well stand the total of the next one.
  if (isTotalRow(sheet, below, records) && readers.some(({ reader }) => reader === below)) return 'totalsBelow'
  return readers.some(({ isTotal }) => isTotal) ? 'totals' : 'lookups'
}

/** A record right below a subtotal, when it names a group that ends above. */
function besideGroup(sheet: Sheet, rows: Rect): LeftOut | null {
  const { r1: r, r2, c1 } = rows
  const columns = r === r2 && r > 1 ? columnsOf(sheet, r - 1, r - 2, rows) : null
  if (!columns || !isSubtotalRow(sheet, r - 1, columns)) return null
  const region = currentRegion(sheet, r, c1)
  const isElsewhere = region !== null && subtotalElsewhere(sheet, region, r) !== null
  return isElsewhere ? { sheet, records: { ...rows, ...columns }, growth: null, by: 'group', end: r } : null
}

/** Rows below the totals of a table in which the tax on them and what is due may follow. */
const AFTER_TOTALS = 5

/** Whether formulas go on with the totals of a table right below these, as in an invoice: no records stand there. */
const calculatesOn = (sheet: Sheet, { c1, r2, c2 }: Table): boolean =>
  cellsIn(sheet, { r1: r2 + 1, c1, r2: r2 + AFTER_TOTALS, c2 }).some(
    cell => cell.isFormula && rectsRead(cell).some(rect => rect.sheet === sheet && rect.r1 <= r2 && rect.r2 >= r2),
  )
