// Records that stand right below or above a list without being part of it for those that read it: its totals, charts and
// PivotTables end just before them. Tables take such records in by themselves; for other lists people are asked.
import { isErr, MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { overlaps, WHOLE_SHEET } from '../core/rects.ts'
import { isDateFormat } from '../format/index.ts'
import { someNode } from '../parser/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { dataR2 } from '../tables/index.ts'
import type { CellValue, Rect, SheetRef, Table } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import { shownReferences } from '../workbook/chart-references.ts'
import { Growth, growReaders } from '../workbook/growing.ts'
import { rectsRead } from '../workbook/indexing.ts'
import { isRect } from '../workbook/plain-data.ts'
import { currentRegion } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { moveContents } from './blocks/index.ts'
import { continueFormula, lacksFormula, type NewRows, sharedAround } from './continuing.ts'
import { insertLikeOthers } from './inserted.ts'
import { detectHeader, isSubtotalRow, isTotalRow, listAt } from './lists.ts'
import { isFilled } from './room.ts'
import { subtotalElsewhere } from './subtotals.ts'
import { tableAboveTotals, takeAboveTotals } from './tables/growing.ts'
import { isSum, sumsUpOne, TOTALS } from './totals.ts'

/** Records beside a list, and what reads it. */
export interface LeftOut {
  readonly sheet: Sheet
  /** The rows of the records, over all columns of the list. */
  readonly records: Rect
  /** How everything would follow that reads the list; null for records between others, which it reads. */
  readonly growth: Growth | null
  /**
   * What leaves them out: totals right below the list or elsewhere, or only lookups and the like, or charts and the like; the
   * group that a record names, below whose subtotal it stands; a table, below whose totals they stand. "formulas" are those
   * of the list itself, which they lack.
   */
  readonly by: 'totalsBelow' | 'totals' | 'lookups' | 'others' | 'formulas' | 'group' | 'table'
  /** The first row is the heading of a new group: it has no formulas of records. */
  readonly opensGroup?: boolean
  /**
   * The last of the rows that holds something to be counted: those below it may be records that are only begun, or remarks.
   * Null while no row does, so that nothing is missing yet.
   */
  readonly end: number | null
}

// ---- who reads a list ----

interface Reading extends Rect {
  /** Row of the formula that reads it, when that stands on the same sheet; null for all others. */
  reader: number | null
  isFormula: boolean
  /** A formula that sums up or counts, not one that only looks for something. */
  isTotal: boolean
}

/** Ranges that formulas read up to a row or from it on, in some columns. A single row counts for the total of its group. */
function formulaRanges(sheet: Sheet, edge: number, { c1, c2 }: Rect, isLast: boolean): Reading[] {
  const found: Reading[] = []
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching({ r1: edge, c1, r2: edge, c2 }, read => {
      if (read.c1 < c1 || read.c2 > c2) return
      const { formula } = read
      const { from, to } = read.readersOf(edge, edge)
      if (from > to) return
      // Of readers whose rows move with them, one ends at the edge. Where its neighbours read as it does, that is by chance.
      const own = read.rowsOf(formula.r)
      const next = read.rowsOf(formula.r + 1)
      const isFixed = own.from === next.from && own.to === next.to
      const reader = isFixed ? formula.r : formula.r + edge - (isLast ? own.to : own.from)
      const rows = read.rowsOf(reader)
      if ((isLast ? rows.to : rows.from) !== edge) return
      if (rows.from === rows.to) {
        const total = formula.sheet === sheet ? sheet.getCell(reader, formula.c) : undefined
        if (!total || !sumsUpOne(total)) return
      }
      const has = (r: number): boolean =>
        sheet.wb.sheets.includes(formula.sheet) && formula.sheet.getCell(r, formula.c)?.formula === formula
      if (!isFixed && (!has(reader) || has(reader - 1) || has(reader + 1))) return
      const home = formula.sheet === sheet ? reader : null
      const isTotal = someNode(formula.treeAt(reader), node => node.t === 'fn' && TOTALS.has(node.name))
      found.push({ r1: rows.from, c1: read.c1, r2: rows.to, c2: read.c2, reader: home, isFormula: true, isTotal })
    })
  }
  return found
}

/** The same for charts, sparklines and PivotTables of all sheets. */
function otherRanges(sheet: Sheet, edge: number, { c1, c2 }: Rect, isLast: boolean): Reading[] {
  const refs = sheet.wb.sheets.flatMap(own => {
    const sources = own.pivots.map(({ src }) => (src.table === undefined ? src : null))
    const all = [...shownReferences(own), ...sources]
    return all.filter((ref): ref is SheetRef => isRect(ref) && ((ref as SheetRef).s ?? own.uid) === sheet.uid)
  })
  return refs
    .filter(ref => (isLast ? ref.r2 : ref.r1) === edge && ref.r1 < ref.r2 && ref.c1 >= c1 && ref.c2 <= c2)
    .map(({ r1, c1, r2, c2 }) => ({ r1, c1, r2, c2, reader: null, isFormula: false, isTotal: false }))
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

/** Whether what stands in some rows are records like the one in another row, and no title, headings or remark. */
function isLike(sheet: Sheet, rows: Rect, edge: number): boolean {
  const isBelow = edge < rows.r1
  if (!isBelow && detectHeader(sheet, { ...rows, r2: edge })) return false
  let filled = 0
  let alike = false
  for (let c = rows.c1; c <= rows.c2; c++) {
    const kind = kindOf(sheet.getValue(rows.r1, c))
    if (kind === null) continue
    const known = kindOf(sheet.getValue(edge, c))
    // "Tax rate" below the prices says what the number beside it is.
    if (isBelow && kind === 'string' && known === 'number') return false
    filled++
    // Texts above a list may as well be its headings.
    alike ||= (isBelow || kind === 'number') && kind === known
  }
  return alike || (isBelow && filled > 1)
}

/** What a formula reads in its own row, as that of a record does. */
const readInRow = (formula: Cell): Rect[] =>
  rectsRead(formula).filter(({ sheet, r1, r2 }) => sheet === formula.sheet && r1 <= formula.r && r2 >= formula.r)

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

/** Whether new rows hold something to be counted in some columns: numbers or what gives some, where the record beside them does. */
function isCounted(sheet: Sheet, rows: Rect, edge: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  const columns = Array.from({ length: c2 - c1 + 1 }, (_, i) => c1 + i)
  const numbers = columns.filter(c => typeof sheet.getValue(edge, c) === 'number')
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
  let end = rows.r2
  while (end > rows.r1 && !isAny(end)) end--
  return end
}

/**
 * The columns of a list around some of them, also those that few records fill. Null when neither of its last two records,
 * or of its first two, holds anything there.
 */
function columnsOf(sheet: Sheet, edge: number, inner: number, { c1, c2 }: Rect): Pick<Rect, 'c1' | 'c2'> | null {
  for (let c = Math.max(0, c1 - 1); c <= Math.min(c2 + 1, MAX_COLS - 1); c++) {
    const r = [edge, inner].find(row => sheet.getValue(row, c) !== null)
    const region = r === undefined ? null : currentRegion(sheet, r, c)
    if (region) return { c1: Math.min(c1, region.c1), c2: Math.max(c2, region.c2) }
  }
  return null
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

/** Whether two rows hold texts and numbers in the same columns, as headings of chapters do. */
function isNamedLike(sheet: Sheet, r: number, other: number, { c1, c2 }: Rect): boolean {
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
 * Whether a row below the last group of a list begins another one. Of groups in each other, which end together, positions
 * such as 1.4 tell which one it follows; without them it is the innermost.
 */
function opensGroup(sheet: Sheet, r: number, columns: Rect, group: Reading, readers: readonly Reading[]): boolean {
  const heading = group.r1 - 1
  if (group.reader !== heading || !isHeadingLike(sheet, r, columns, heading, group)) return false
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

/** The records beside a row of a list that its readers leave out, on one side of it. */
function beside(sheet: Sheet, rows: Rect, isBelow: boolean): LeftOut | null {
  const [edge, inner] = isBelow ? [rows.r1 - 1, rows.r1 - 2] : [rows.r2 + 1, rows.r2 + 2]
  const columns = edge < 0 || edge >= MAX_ROWS ? null : columnsOf(sheet, edge, Math.max(0, inner), rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
  const readers = [
    ...formulaRanges(sheet, edge, records, isBelow),
    ...otherRanges(sheet, edge, records, isBelow),
  ].filter(range => {
    const [last, next] = isBelow ? [range.r1, range.r1 - 1] : [range.r2, range.r2 + 1]
    return next < 0 || !goesOn(sheet, last, next, range) || isTotalRow(sheet, next, range)
  })
  // A new chapter belongs to the whole, and not to the chapter above it.
  const groups = isBelow ? readers.filter(range => opensGroup(sheet, rows.r1, records, range, readers)) : []
  // The conditions of a heading's SUMIFS end with what it adds up.
  const ended = readers.filter(({ reader, r1 }) => groups.some(group => group.reader === reader && group.r1 === r1))
  const ranges = readers.filter(range => !ended.includes(range))
  if (ranges.length === 0 || !isLike(sheet, records, edge)) return null
  const isGroup = ended.length > 0 || (isBelow && sumsUpBelow(sheet, rows.r1, records))
  if ((!isGroup && isTotalRow(sheet, rows.r1, records)) || isTotalRow(sheet, edge, records)) return null

  const firsts = ranges.map(({ r1 }) => r1)
  const before = { ...records, r1: Math.max(...firsts), r2: Math.min(...ranges.map(({ r2 }) => r2)) }
  const now = isBelow ? { r1: before.r1, r2: rows.r2 } : { r1: rows.r1, r2: before.r2 }
  const headings = new Set(ended.map(({ r1 }) => r1 - 1))
  const growth = new Growth(sheet, before, now, { top: Math.min(...firsts), hasTotals: false, ended: headings })
  const isFormula = ranges.some(range => range.isFormula)
  // Below a chapter may as well stand the total of the next one.
  const isReadBelow = isTotalRow(sheet, now.r2 + 1, records) && ranges.some(({ reader }) => reader === now.r2 + 1)
  const ofFormulas = ranges.some(range => range.isTotal) ? 'totals' : 'lookups'
  const by = !isFormula ? 'others' : isReadBelow ? 'totalsBelow' : ofFormulas
  return { sheet, records, growth, by, opensGroup: isGroup, end: endOfCounted(sheet, rows, edge, ranges) }
}

/** New rows as they are when their list reaches a few rows further at most. */
const newRows = ({ r1, r2 }: Rect): NewRows => ({
  at: r1,
  count: r2 - r1 + 1,
  first: Math.max(0, r1 - 3),
  last: Math.min(MAX_ROWS - 1, r2 + 3),
})

/** Records between or beside others that lack formulas which those share. */
function withoutFormulas(sheet: Sheet, rows: Rect): LeftOut | null {
  const sides = [rows.r1 - 1, rows.r2 + 1].filter(r => r >= 0 && r < MAX_ROWS)
  const columns = columnsOf(sheet, sides[0]!, sides.at(-1)!, rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
  // A text alone may as well be a heading, and totals have formulas of their own.
  const isRecord = sides.some(r => goesOn(sheet, r, rows.r1, records) && !isTotalRow(sheet, r, records))
  if (!isRecord || isTotalRow(sheet, rows.r1, records)) return null
  for (let c = columns.c1; c <= columns.c2; c++) {
    const known = lacksFormula(sheet, newRows(rows), c) ? sharedAround(sheet, newRows(rows), c) : null
    const read = known ? readInRow(sheet.getCell(known.r, c)!) : []
    // Remarks may stand below records that lack some, and older records without them may get other entries.
    const isGiven = [rows.r1, rows.r2].every(r => holdsSome(sheet, { ...rows, r1: r, r2: r }, read))
    const isMissing = isGiven && read.some(({ c1, c2 }) => c1 <= rows.c2 && c2 >= rows.c1)
    if (isMissing) return { sheet, records, growth: null, by: 'formulas', end: rows.r2 }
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

/** The first of some rows below the records that formulas read; null when they read none of the rows, or all. */
function firstBeyond(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): number | null {
  let last = -1
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching({ r1, c1, r2: r1, c2 }, ({ r1: first, r2: end }) => {
      if (first < r1 && end < r2) last = Math.max(last, end)
    })
  }
  return last < 0 ? null : last + 1
}

/** Rows below the totals of a table in which the tax on them and what is due may follow. */
const AFTER_TOTALS = 5

/** Whether formulas go on with the totals of a table right below these, as in an invoice: no records stand there. */
const calculatesOn = (sheet: Sheet, { c1, r2, c2 }: Table): boolean =>
  cellsIn(sheet, { r1: r2 + 1, c1, r2: r2 + AFTER_TOTALS, c2 }).some(
    cell => cell.isFormula && rectsRead(cell).some(rect => rect.sheet === sheet && rect.r1 <= r2 && rect.r2 >= r2),
  )

/**
 * Records among some cells that were just written, which those that read the list beside them leave out; null without
 * any. They may begin inside the list and end beyond it.
 */
export function leftOut(sheet: Sheet, cells: Readonly<Rect>): LeftOut | null {
  if (sheet.wb.indexStale || sheet.tables.some(table => overlaps(table, cells))) return null
  const table = tableAboveTotals(sheet, cells)
  if (table && calculatesOn(sheet, table)) return null
  if (table) {
    const records = { ...cells, c1: table.c1, c2: table.c2 }
    const last = dataR2(table)
    const end = endOfCounted(sheet, cells, last, [table])
    return isLike(sheet, records, last) ? { sheet, records, growth: null, by: 'table', end } : null
  }
  const found =
    besideGroup(sheet, { ...cells }) ?? beside(sheet, { ...cells }, true) ?? beside(sheet, { ...cells }, false)
  if (found) return found
  const r1 = cells.r1 === cells.r2 ? null : firstBeyond(sheet, cells)
  return r1 === null ? withoutFormulas(sheet, { ...cells }) : beside(sheet, { ...cells, r1 }, true)
}

/** Records above a new one that are looked at: a month of days, and some more. */
const MOST_EARLIER = 50

/** Whether a formula reads a row in some columns together with others. */
function isReadAmongOthers(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  let isRead = false
  for (const index of [sheet.depCells, sheet.bigDeps]) {
    index.eachTouching({ r1: r, c1, r2: r, c2 }, read => {
      const { from, to } = read.readersOf(r, r)
      isRead ||= !read.isOneRow && from <= to
    })
  }
  return isRead
}

/**
 * A record that was just written at the end of a list, with those above it that its readers have left out since before:
 * nobody took them in then. Null without any.
 */
export function leftOutSince(sheet: Sheet, cells: Readonly<Rect>): LeftOut | null {
  if (sheet.wb.indexStale || sheet.tables.some(table => overlaps(table, cells))) return null
  const region = currentRegion(sheet, cells.r1, cells.c1)
  if (region?.r2 !== cells.r2 || isReadAmongOthers(sheet, cells.r1, region)) return null
  for (let r1 = cells.r1 - 1; r1 > region.r1 && r1 >= cells.r1 - MOST_EARLIER; r1--) {
    // Below its totals nothing belongs to the list.
    if (isReadAmongOthers(sheet, r1, region) || isTotalRow(sheet, r1, region)) return null
    const found = beside(sheet, { ...cells, r1 }, true)
    if (!found) continue
    const { by, growth, end } = found
    const isList = growth !== null && growth.before.r1 < growth.before.r2
    // What was written may as well be a formula or a remark below the list.
    const isCountedNow = end !== null && end >= cells.r1
    return isList && isCountedNow && (by === 'totals' || by === 'lookups') ? found : null
  }
  return null
}

/** Whether a formula calculates with other cells of its row. */
const readsOwnRow = (cell: Cell | undefined): boolean =>
  !!cell?.f &&
  someNode(
    cell.f,
    node => node.t === 'ref' && node.sheet === undefined && !node.ar1 && node.r1 === cell.r && node.r2 === cell.r,
  )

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

/**
 * Makes left out records part of their list: all that reads it reads them, and they get the formats, rules and formulas
 * that its records share. In a list with subtotals a record goes to the group that it names. The caller makes it a step
 * of the whole workbook and recalculates.
 */
export function takeInRecords({ sheet, records, growth, by, opensGroup: isGroup }: LeftOut): void {
  if (by === 'table') {
    takeAboveTotals(sheet, tableAboveTotals(sheet, records)!, records)
    return
  }
  const region = currentRegion(sheet, records.r1, records.c1) ?? records
  const subtotal = records.r1 === records.r2 ? subtotalElsewhere(sheet, region, records.r1) : null
  if (subtotal !== null) {
    const r = moveToGroup(sheet, records, subtotal)
    // Who reads the group is known again once everything has its place.
    sheet.wb.finishResults()
    const there = leftOut(sheet, { ...records, r1: r, r2: r })
    if (there) takeInRecords(there)
    return
  }
  const { r1, c1, r2, c2 } = records
  // Chapters may begin with several headings.
  let headings = 0
  while (isGroup && r1 + headings <= r2 && isNamedLike(sheet, r1 + headings, r1, records)) headings++
  if (growth) growReaders(growth)
  const [like, next] = !growth || growth.before.r2 < r1 ? [r1 - 1, r1 - 2] : [r2 + 1, r2 + 2]
  const isSingle = growth !== null && growth.before.r1 === growth.before.r2
  const list = headings === 0 ? listAt(sheet, r1, c1) : null
  const isAbove = list !== null && list.r1 + Number(list.hasHeader) === r1
  const rows: NewRows = {
    ...newRows(records),
    ...(growth && { first: growth.now.r1, last: growth.now.r2 }),
    ...(isAbove && { first: r1, isInserted: true }),
    headings,
  }
  for (let c = c1; c <= c2; c++) {
    const style = sheet.getCell(like, c)?.style
    const isShared = isSingle || sheet.getCell(next, c)?.style === style
    for (let r = r1; isShared && style && r <= r2; r++) {
      if (sheet.getCell(r, c)?.style) continue
      sheet.wb.setStyleObj(sheet, r, c, style)
      // A year among days was typed as a number: it would show as a day of 1905.
      if (isDateFormat(style.numFmt) && typeof sheet.getValue(r, c) === 'number') {
        sheet.wb.setStyle(sheet, r, c, { numFmt: null })
      }
    }
    // The only record of a chapter may hold a sum of its own, such as 2.4*3.5: only what it calculates goes on.
    const isCalculated = isSingle && readsOwnRow(sheet.getCell(like, c))
    continueFormula(sheet, rows, c, isCalculated)
  }
}
