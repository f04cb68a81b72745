// Records that stand right below or above a list without being part of it for those that read it: its totals, charts
// and PivotTables end just before them. Tables take such records in by themselves; for other lists people are asked.
import { isErr, MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { holdsCell, overlaps, sameRect } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR2 } from '../../tables/index.ts'
import type { CellValue, Rect, RefNode, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { Growth } from '../../workbook/growing.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { goesOnAbove } from '../lists/headings.ts'
import { detectHeader, isSubtotalRow, isTotalRow } from '../lists/list.ts'
import {
  beyondBlank,
  type Known,
  type ListRows,
  MOST_PASSED,
  missingFormula,
  refsOf,
  rowRead,
} from '../lists/shared-formulas.ts'
import { subtotalElsewhere } from '../lists/subtotals.ts'
import { isSum, repeats } from '../lists/totals.ts'
import { isFilled } from '../room.ts'
import { tableAboveTotals } from '../tables/growing.ts'
import { readInRow } from './in-row.ts'
import { firstBeyond, isReadAmongOthers, type Reading, readingsAt } from './of-lists.ts'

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
  const found = besideGroup(sheet, { ...cells }) ?? beside(sheet, { ...cells }, true) ?? aboveList(sheet, { ...cells })
  // What came in is missing from no total of what was paid, but the balance may be missing beside it.
  if (found) return found.end === null ? (withoutFormulas(sheet, { ...cells }) ?? found) : found
  const r1 = cells.r1 === cells.r2 ? null : firstBeyond(sheet, cells)
  if (r1 !== null) return beside(sheet, { ...cells, r1 }, true)
  const all = withThoseInserted(sheet, cells)
  return (
    (sameRect(all, cells) ? null : withoutFormulas(sheet, all)) ??
    withoutFormulas(sheet, { ...cells }) ??
    someWithoutFormulas(sheet, cells)
  )
}

/** Records above a new one that are looked at: a month of days, and some more. */
const MOST_EARLIER = 50

/**
 * Whether a row right below a list counts nothing, but calculates from what stands above it, as half of a total does.
 * The formulas of a record that is only begun are those of the others.
 */
const isWorkedOut = (sheet: Sheet, row: Rect): boolean => {
  const found = beside(sheet, row, true)
  return found?.end === null && cellsIn(sheet, found.records).some(cell => cell.isFormula && !repeats(cell, -1))
}

/**
 * A record that was just written at the end of a list, with those above it that its readers have left out since before:
 * they were not taken in then. Null without any.
 */
export function leftOutSince(sheet: Sheet, cells: Readonly<Rect>): LeftOut | null {
  if (sheet.wb.indexStale || areNoRecords(sheet, cells)) return null
  const region = currentRegion(sheet, cells.r1, cells.c1)
  const isLast = region?.r2 === cells.r2 || (region && isTotalRow(sheet, cells.r2 + 1, region))
  if (!isLast || isReadAmongOthers(sheet, cells.r1, region)) return null
  for (let r1 = cells.r1 - 1; r1 > region.r1 && r1 >= cells.r1 - MOST_EARLIER; r1--) {
    // Below its totals nothing belongs to the list.
    if (isReadAmongOthers(sheet, r1, region) || isTotalRow(sheet, r1, region)) return null
    const found = beside(sheet, { ...cells, r1 }, true)
    if (!found) continue
    if (isWorkedOut(sheet, { ...cells, r1, r2: r1 })) return null
    const { by, growth, end } = found
    const isList = growth !== null && growth.before.r1 < growth.before.r2
    // What was written may as well be a formula or a remark below the list.
    const isCountedNow = end !== null && end >= cells.r1
    return isList && isCountedNow && by !== 'others' ? found : null
  }
  return null
}

// ---- lists and their records ----

type Kind = 'number' | 'string' | 'boolean' | null
const kindOf = (value: CellValue): Kind => (value === null || isErr(value) ? null : (typeof value as Kind))

/** Whether numbers stand in two rows below each other in some columns, so that a range between them is only a part. */
function goesOn(sheet: Sheet, a: number, b: number, { c1, c2 }: Rect): boolean {
  for (let c = c1; c <= c2; c++) {
    if (kindOf(sheet.getValue(a, c)) === 'number' && kindOf(sheet.getValue(b, c)) === 'number') return true
  }
  return false
}

/** Whether a row holds a text that some others have in the same column, as crosses are. */
function repeatsText(sheet: Sheet, r: number, others: readonly number[], { c1, c2 }: Rect): boolean {
  return sheet
    .iterValues({ r1: r, c1, r2: r, c2 })
    .some(([, c, value]) => typeof value === 'string' && others.some(other => sheet.getValue(other, c) === value))
}

/** Whether what stands in some rows are records like the one in another row, and no title, headings or remark. */
function isLike(sheet: Sheet, rows: Rect, edge: number): boolean {
  const isBelow = edge < rows.r1
  // Right below headings, 1, 2 and 3 are amounts.
  if (!isBelow && !goesOnAbove(sheet, rows) && detectHeader(sheet, { ...rows, r2: edge })) return false
  let filled = 0
  let alike = 0
  let isNamed = false
  let hasNumber = false
  let hasText = false
  for (let c = rows.c1; c <= rows.c2; c++) {
    const kind = kindOf(sheet.getValue(rows.r1, c))
    if (kind === null) continue
    const known = kindOf(sheet.getValue(edge, c))
    const isTextBelow = isBelow && kind === 'string' && known === 'number'
    isNamed ||= isTextBelow && alike === 0
    hasText ||= isTextBelow
    hasNumber ||= kind === 'number' && known === 'number'
    filled++
    // Texts above a list may as well be its headings.
    if ((isBelow || kind === 'number') && kind === known) alike++
  }
  // "Tax rate" below the prices says what the number beside it is; behind a name, "absent" is an entry. More numbers
  // make a record of what begins with A-77 below article 1024.
  if (isNamed && alike < 2) return false
  // "Source" and the name of it are a remark.
  return hasText ? hasNumber : alike > 0 || (isBelow && filled > 1)
}

/** Whether some rows hold something in the columns of some rectangles. */
const holdsSome = (sheet: Sheet, rows: Rect, read: readonly Rect[]): boolean =>
  read.some(({ c1, c2 }) => isFilled(sheet, { ...rows, c1, c2 }))

/** Whether something stands in new rows that isn't calculated from what stands above them, as totals are. */
const holdsEntry = (sheet: Sheet, rows: Rect): boolean =>
  cellsIn(sheet, rows).some(
    cell =>
      cell.hasInput && !(cell.isFormula && rectsRead(cell).some(rect => rect.sheet === sheet && rect.r1 < rows.r1)),
  )

/** Whether a formula begins below some rows because it reads them, as the growth since the year before does. */
const beginsBelow = (formula: Cell, { r2 }: Rect): boolean =>
  formula.r === r2 + 1 && rectsRead(formula).some(rect => rect.sheet === formula.sheet && rect.r2 === r2)

/**
 * Whether new rows hold something to be counted in some columns: numbers or what gives some,
 * where the record beside them does.
 */
function isCounted(sheet: Sheet, rows: Rect, edge: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  const numbers = numbersFrom(c1, c2).filter(c => typeof sheet.getValue(edge, c) === 'number')
  if (numbers.length === 0) return holdsEntry(sheet, { ...rows, c1, c2 })
  return numbers.some(c => {
    if (holdsEntry(sheet, { ...rows, c1: c, c2: c })) return true
    const beside = sheet.getCell(edge, c)
    return !!beside && !beginsBelow(beside, rows) && holdsSome(sheet, rows, readInRow(beside))
  })
}

/** The last of some new rows that holds something to be counted in one of some ranges; null without any. */
function endOfCounted(
  sheet: Sheet,
  rows: Rect,
  edge: number,
  ranges: readonly Pick<Rect, 'c1' | 'c2'>[],
): number | null {
  const isAny = (r1: number): boolean => ranges.some(range => isCounted(sheet, { ...rows, r1 }, edge, range))
  if (!isAny(rows.r1)) return null
  // What the last rows hold, more of them hold, too: the range is halved until one row is left.
  let [end, last] = [rows.r1, rows.r2]
  while (end < last) {
    const middle = Math.ceil((end + last) / 2)
    if (isAny(middle)) end = middle
    else last = middle - 1
  }
  return end
}

/**
 * The columns of a list around some of them, also those that few records fill. Null when neither of its last two
 * records, or of its first two, holds anything there.
 */
function columnsOf(sheet: Sheet, edge: number, inner: number, { c1, c2 }: Rect): Pick<Rect, 'c1' | 'c2'> | null {
  const beside = numbersFrom(Math.max(0, c1 - 1), Math.min(c2 + 1, MAX_COLS - 1))
  const regions: Rect[] = []
  for (const r of [edge, inner]) {
    const c = beside.find(col => sheet.getValue(r, col) !== null)
    // Blank rows may part the two.
    const isKnown = c === undefined || regions.some(region => holdsCell(region, r, c))
    const region = isKnown ? null : currentRegion(sheet, r, c)
    if (region) regions.push(region)
  }
  if (regions.length === 0) return null
  return {
    c1: Math.min(c1, ...regions.map(region => region.c1)),
    c2: Math.max(c2, ...regions.map(region => region.c2)),
  }
}

/** The level of a position: 1 for 2, and 3 for 2.1.12; null for all other values. */
const levelOf = (value: CellValue): number | null =>
  /^\d+(?:\.\d+)*\.?$/.test(String(value)) ? String(value).split('.').filter(Boolean).length : null

/** Whether a formula reads only what stands below its cell, as the total beside the name of a chapter does. */
const readsBelow = (cell: Cell): boolean =>
  rectsRead(cell).every(({ sheet, r1 }) => sheet === cell.sheet && r1 > cell.r)

/** Whether a row sums up what stands below it, and nothing else. */
function sumsUpBelow(sheet: Sheet, r: number, { c1, c2 }: Rect): boolean {
  const sums = cellsIn(sheet, { r1: r, c1, r2: r, c2 }).filter(({ f }) => f !== null && isSum(f))
  return sums.length > 0 && sums.every(readsBelow)
}

/** Whether two rows have typed entries in the same columns, as headings of chapters do. */
export function isNamedLike(sheet: Sheet, r: number, other: number, { c1, c2 }: Rect): boolean {
  const isNamed = (row: number, c: number): boolean => {
    const cell = sheet.getCell(row, c)
    return Boolean(cell?.hasInput && !cell.isFormula)
  }
  for (let c = c1; c <= c2; c++) if (isNamed(r, c) !== isNamed(other, c)) return false
  return true
}

/** Whether a row has a name as the heading of a group, and nothing to be summed up but what stands below it. */
function isHeadingLike(sheet: Sheet, r: number, columns: Rect, heading: number, group: Reading): boolean {
  if (!isNamedLike(sheet, r, heading, columns)) return false
  const summed = cellsIn(sheet, { r1: r, c1: group.c1, r2: r, c2: group.c2 })
  return summed.every(cell => !cell.hasInput || (cell.isFormula && readsBelow(cell)))
}

/**
 * Whether a row below the last group of a list begins another one. Of groups in each other, which end together,
 * positions such as 1.4 tell which one it follows; without them it is the innermost.
 */
function opensGroup(sheet: Sheet, r: number, columns: Rect, group: Reading, readers: readonly Reading[]): boolean {
  const heading = group.r1 - 1
  // The total of a group stands beside its name, or beside its first record.
  if (group.reader !== heading && group.reader !== group.r1) return false
  if (heading < 0 || !isHeadingLike(sheet, r, columns, heading, group)) return false
  const level = (row: number): number | null => {
    const [first] = sheet.iterValues({ ...columns, r1: row, r2: row })
    return first ? levelOf(first[2]) : null
  }
  const [own, other] = [level(r), level(heading)]
  // One more like the last record of the group.
  if (own === level(group.r2) && isNamedLike(sheet, r, group.r2, columns)) return false
  if (own !== null && other !== null) return own <= other
  return readers.every(({ r1 }) => r1 <= group.r1)
}

/**
 * Whether what was written in some columns makes a record that a chart's range is to show: it stands there, or is what
 * such cells are calculated from. The figure of another month, in a row that the chart never showed, is no news.
 */
function beginsShown(sheet: Sheet, { r2, c1, c2 }: Rect, edge: number, range: Pick<Rect, 'c1' | 'c2'>): boolean {
  const isWritten = (rect: Pick<Rect, 'c1' | 'c2'>): boolean => rect.c1 <= c2 && rect.c2 >= c1
  // Records above the one that was written last may be complete.
  const hasOthers = sheet
    .iterValues({ ...range, r1: r2, r2 })
    .some(([, c, value]) => typeof value === 'number' && (c < c1 || c > c2))
  if (hasOthers) return false
  const calculated = cellsIn(sheet, { ...range, r1: edge, r2: edge }).filter(({ isFormula }) => isFormula)
  return isWritten(range) || calculated.some(cell => readInRow(cell).some(isWritten))
}

/**
 * Whether a row above a list names all that some ranges add up: it holds the headings, whatever else was written there,
 * such as a rate beside them.
 */
function namesCounted(sheet: Sheet, r: number, edge: number, ranges: readonly Pick<Rect, 'c1' | 'c2'>[]): boolean {
  const counted = ranges.flatMap(({ c1, c2 }) => [...numbersFrom(c1, c2)])
  const numbers = counted.filter(c => typeof sheet.getValue(edge, c) === 'number')
  return numbers.length > 0 && numbers.every(c => typeof sheet.getValue(r, c) === 'string')
}

/** The records beside a row of a list that its readers leave out, on one side of it. */
function beside(sheet: Sheet, rows: Rect, isBelow: boolean): LeftOut | null {
  const [edge, inner] = isBelow ? [rows.r1 - 1, rows.r1 - 2] : [rows.r2 + 1, rows.r2 + 2]
  const columns = edge < 0 || edge >= MAX_ROWS ? null : columnsOf(sheet, edge, Math.max(0, inner), rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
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
  const [near, beyond] = isBelow ? [rows.r2, rows.r2 + 1] : [rows.r1, rows.r1 - 1]
  // What comes after the new records may have been left out, too.
  const isReadBeyond = beyond >= 0 && beyond < MAX_ROWS && isReadAmongOthers(sheet, beyond, records)
  const ending = readingsAt(sheet, edge, records, isBelow)
  // Where another range goes on from the new records, each reads its part, such as a quarter.
  const next = ending.length > 0 ? readingsAt(sheet, isBelow ? rows.r1 : rows.r2, records, !isBelow) : []
  // Before rows were inserted above a total, it stood right below all that it adds up.
  const total = isBelow && sheet.insertedRows.has(rows.r1) ? beyondBlank(sheet, rows.r2, rows.c1, 1) : null
  // The name of a list's best, looked up right below it, is no record that this formula leaves out.
  const isLookedUpHere = ({ reader, readerColumn, isTotal }: Reading): boolean =>
    !isTotal && reader !== null && holdsCell(records, reader, readerColumn!)
  const readers = ending.filter(range => {
    if (isLookedUpHere(range)) return false
    if (next.some(({ c1, c2 }) => c1 === range.c1 && c2 === range.c2)) return false
    // A subtotal means all of its group, also while another record is missing at the other end.
    if (range.reader !== null && isSubtotalRow(sheet, range.reader, records)) return true
    if (range.isTotal && range.reader === total) return true
    return !isPart(range) && !(isReadBeyond && isInside(range, near, beyond))
  })
  // A new chapter belongs to the whole, and not to the chapter above it.
  const groups = isBelow ? readers.filter(range => opensGroup(sheet, rows.r1, records, range, readers)) : []
  // The conditions of a heading's SUMIFS end with what it adds up.
  const ended = readers.filter(({ reader, r1 }) => groups.some(group => group.reader === reader && group.r1 === r1))
  const ranges = readers.filter(range => !ended.includes(range))
  if (ranges.length === 0 || !isLike(sheet, records, edge)) return null
  if (!isBelow && namesCounted(sheet, rows.r2, edge, ranges)) return null
  const isGroup = ended.length > 0 || (isBelow && sumsUpBelow(sheet, rows.r1, records))
  if ((!isGroup && isTotalRow(sheet, rows.r1, records)) || isTotalRow(sheet, edge, records)) return null
  // A chapter that comes above another one brings its own total.
  if (!isBelow && isTotalRow(sheet, rows.r2, records)) return null

  const firsts = ranges.map(({ r1 }) => r1)
  const before = { ...records, r1: Math.max(...firsts), r2: Math.min(...ranges.map(({ r2 }) => r2)) }
  const now = isBelow ? { r1: before.r1, r2: rows.r2 } : { r1: rows.r1, r2: before.r2 }
  const headings = new Set(ended.map(({ r1 }) => r1 - 1))
  const growth = new Growth(sheet, before, now, { top: Math.min(...firsts), hasTotals: false, ended: headings })
  const by = whoLeavesOut(sheet, records, now.r2 + 1, ranges)
  if (by === 'others' && !ranges.some(range => beginsShown(sheet, rows, edge, range))) return null
  return { sheet, records, growth, by, opensGroup: isGroup, end: endOfCounted(sheet, rows, edge, ranges) }
}

/** The records above a list that its readers leave out; rows below them that were inserted, too, may still be blank. */
function aboveList(sheet: Sheet, rows: Rect): LeftOut | null {
  const edge = sheet.insertedRows.has(rows.r2) ? beyondBlank(sheet, rows.r2, rows.c1, 1) : rows.r2 + 1
  const found = beside(sheet, { ...rows, r2: edge - 1 }, false)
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

/** New rows as they are when their list reaches a few rows further at most. */
export const newRows = ({ insertedRows }: Sheet, { r1, r2 }: Rect): ListRows => ({
  at: r1,
  count: r2 - r1 + 1,
  first: Math.max(0, r1 - 3),
  last: Math.min(MAX_ROWS - 1, r2 + 3),
  isInserted: insertedRows.has(r1),
  passesOthers: true,
})

/**
 * Some rows with the records right above and below them that were inserted, too, and calculate nothing yet: the
 * formulas around them show only what all of them lack.
 */
function withThoseInserted(sheet: Sheet, rows: Readonly<Rect>): Rect {
  const isOneMore = (r: number): boolean => {
    if (!sheet.insertedRows.has(r)) return false
    const filled = cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).filter(({ hasInput }) => hasInput)
    return filled.length > 0 && filled.every(({ isFormula }) => !isFormula)
  }
  let { r1, r2 } = rows
  if (!sheet.insertedRows.has(r1) || !sheet.insertedRows.has(r2)) return rows
  while (rows.r1 - r1 < MOST_PASSED && isOneMore(r1 - 1)) r1--
  while (r2 - rows.r2 < MOST_PASSED && isOneMore(r2 + 1)) r2++
  return { ...rows, r1, r2 }
}

/**
 * What a shared formula of some column reads of each record. When a song starts depends on nothing but the one before:
 * then it is what the next record reads of this one.
 */
function readOfRecord({ tree, r }: Known, c: number): RefNode[] {
  const refs = refsOf(tree).filter(({ sheet, deleted }) => sheet === undefined && !deleted)
  const own = refs.filter(({ r1, r2 }) => r1 <= r && r2 >= r)
  if (own.length > 0) return own
  return refs.filter(ref => rowRead(ref) === r - 1 && (ref.c1 > c || ref.c2 < c))
}

/** Records between or beside others that lack formulas which those share. */
function withoutFormulas(sheet: Sheet, rows: Rect): LeftOut | null {
  // Inserted rows may still be blank.
  const above = sheet.insertedRows.previousOutside(rows.r1 - 1)
  const sides = [above, beyondBlank(sheet, rows.r2, rows.c1, 1)].filter(r => r >= 0 && r < MAX_ROWS)
  const columns = columnsOf(sheet, sides[0]!, sides.at(-1)!, rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
  // Totals have formulas of their own.
  const others = sides.filter(r => isFilled(sheet, { ...records, r1: r, r2: r }) && !isTotalRow(sheet, r, records))
  if (others.length === 0 || isTotalRow(sheet, rows.r1, records)) return null
  const isLikeOthers = others.some(r => goesOn(sheet, r, rows.r1, records))
  for (let c = columns.c1; c <= columns.c2; c++) {
    const known = missingFormula(sheet, newRows(sheet, rows), c)
    const read = known ? readOfRecord(known, c) : []
    // Remarks may stand below records that lack some, and older records without them may get other entries.
    const isGiven = [rows.r1, rows.r2].every(r => holdsSome(sheet, { ...rows, r1: r, r2: r }, read))
    // A text of its own may as well be a heading. What came in stands in another column than what the others paid.
    const isRecord =
      isLikeOthers ||
      read.some(range => goesOn(sheet, rows.r1, rows.r1, range) || repeatsText(sheet, rows.r1, others, range))
    const isMissing = isGiven && isRecord && read.some(({ c1, c2 }) => c1 <= rows.c2 && c2 >= rows.c1)
    if (isMissing) return { sheet, records, growth: null, by: 'formulas', end: rows.r2 }
  }
  return null
}

/** Groups of rows without any formula that are looked at. */
const MOST_GROUPS = 20

/**
 * The same for some of many records that were written at once: those beside which nothing stands, because their rows
 * were inserted before a longer edition came, or emptied.
 */
function someWithoutFormulas(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): LeftOut | null {
  const region = r1 === r2 ? null : currentRegion(sheet, r1, c1)
  if (!region) return null
  const beside = [
    { r1, c1: region.c1, r2, c2: c1 - 1 },
    { r1, c1: c2 + 1, r2, c2: region.c2 },
  ]
  const filled = new Set(beside.flatMap(part => sheet.filled().within(part)).flatMap(({ rows }) => rows))
  let groups = 0
  for (let r = r1; r <= r2 && filled.size > 0 && groups < MOST_GROUPS; r++) {
    if (filled.has(r)) continue
    const first = r
    while (r < r2 && !filled.has(r + 1)) r++
    const found = withoutFormulas(sheet, { r1: first, c1, r2: r, c2 })
    if (found) return found
    groups++
  }
  return null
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
