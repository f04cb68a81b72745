// Rows and columns that people insert look like their neighbours, and the rules of a list go on over them. New rows
// below headings, or below the subtotal of another group, are like the record under them. They get formulas in tables
// and in protected forms alone: elsewhere they are blank, and `passed-over.ts` has the list go on once they are filled.
import { MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2, inTable } from '../../tables/index.ts'
import type { Rect } from '../../types.ts'
import { Growth, growAreas, growReaders } from '../../workbook/growing.ts'
import { setLevel } from '../../workbook/outline.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { fillRecords } from '../tables/calculated.ts'
import { continueFormula, type NewRows } from './continuing.ts'
import { firstRecord, isSubtotalRow, isTotalRow, type List, listAt } from './list.ts'
import { ALL_COLUMNS, asListed, type Columns, formulaIn, isAlike, sharedFormula } from './shared-formulas.ts'

const isAmong = (columns: readonly Columns[], c: number): boolean => columns.some(({ c1, c2 }) => c >= c1 && c <= c2)

// ---- formats ----

/** Gives blank rows the format that another row has as a whole, and its height where a person has set it. */
function formatLines(sheet: Sheet, rows: readonly number[], like: number): void {
  const { rowStyles, rowHeights, autoRows } = sheet
  const rowStyle = rowStyles.get(like)
  const height = autoRows.has(like) ? undefined : rowHeights.get(like)
  for (const r of rows) {
    if (rowStyle) rowStyles.set(r, rowStyle)
    if (rowStyle?.size !== undefined) sheet.unfit(r)
    if (height !== undefined) rowHeights.set(r, height)
  }
}

/** Gives cells of blank rows the formats that those of another row have. */
function formatCells(sheet: Sheet, rows: readonly number[], like: number, isMeant: (c: number) => boolean): void {
  for (const { c, style } of cellsIn(sheet, { r1: like, r2: like, ...ALL_COLUMNS })) {
    if (style && isMeant(c)) for (const r of rows) sheet.wb.setStyleObj(sheet, r, c, style)
  }
}

/** Gives blank rows the formats of another row, and its height where a person has set it. */
export function formatRowsLike(sheet: Sheet, first: number, count: number, like: number): void {
  if (like < 0 || like >= MAX_ROWS) return
  const rows = numbersFrom(first, first + count - 1)
  formatLines(sheet, rows, like)
  formatCells(sheet, rows, like, () => true)
}

/** Columns that a rule covers at least to go on over new ones: those of fewer are about a date or a status. */
const LEAST_ALIKE = 3

/** Has conditional formats and validation of columns that are alike, such as days, go on over new ones behind them. */
function continueAcross(sheet: Sheet, first: number, count: number): void {
  const across = (range: Rect): Rect =>
    range.c2 === first - 1 && range.c2 - range.c1 + 1 >= LEAST_ALIKE ? { ...range, c2: range.c2 + count } : range
  for (const rule of sheet.condFormats) rule.ranges = rule.ranges.map(across)
  for (const rule of sheet.validations) rule.range = across(rule.range)
}

/** Gives blank columns the formats and the width of another column; from the one before them rules go on, too. */
export function formatColsLike(sheet: Sheet, first: number, count: number, like: number): void {
  if (like < 0 || like >= MAX_COLS) return
  const { colStyles, colWidths, wb } = sheet
  const formatted = cellsIn(sheet, { r1: 0, c1: like, r2: MAX_ROWS - 1, c2: like }).filter(({ style }) => style)
  const colStyle = colStyles.get(like)
  const width = colWidths.get(like)
  for (const c of numbersFrom(first, first + count - 1)) {
    if (colStyle) colStyles.set(c, colStyle)
    if (width !== undefined) colWidths.set(c, width)
    for (const { r, style } of formatted) wb.setStyleObj(sheet, r, c, style)
  }
  if (like === first - 1) continueAcross(sheet, first, count)
}

// ---- lists around new rows ----

/** The lists that reach from the row above a place to the row at it, each with its headings. */
function listsAcross(sheet: Sheet, at: number): List[] {
  const lists: List[] = []
  if (at === 0) return lists
  for (const c of sheet.filled().filledColumns()) {
    if (isAmong(lists, c) || sheet.getValue(at - 1, c) === null) continue
    const list = listAt(sheet, at - 1, c)
    if (list && list.r1 < at) lists.push(list)
  }
  return lists
}

/** Whether the first row of a list looks like headings, though its texts might as well be a record. */
function looksApart(sheet: Sheet, { r1, c1, c2 }: Rect): boolean {
  for (let c = c1; c <= c2; c++) {
    const [top, next] = [sheet.getStyle(r1, c), sheet.getStyle(r1 + 1, c)]
    if (top.fill === next.fill && top.color === next.color) return false
  }
  return true
}

/**
 * Whether the row above a place is no record like the one at it: headings, or the subtotal of a group that ends there.
 */
function beginsAt(sheet: Sheet, at: number, list: List): boolean {
  if (at > list.r2) return false
  const table = sheet.tables.find(own => inTable(own, at, list.c1))
  if (table) return table.header && at === dataR1(table)
  if (list.r1 === at - 1) return list.hasHeader || looksApart(sheet, list)
  return isSubtotalRow(sheet, at - 1, list) && !isTotalRow(sheet, at, list)
}

/** Whether a row is the subtotal of the group that ends above it. */
const endsGroup = (sheet: Sheet, at: number, list: List): boolean =>
  isSubtotalRow(sheet, at, list) && !isSubtotalRow(sheet, at - 1, list)

/**
 * What the records of a list became when rows were inserted above the first one or below the last; null elsewhere.
 * Subtotals part the records, and the rules with them: of a group, the two records beside the new rows stand for all.
 */
function growthOf(sheet: Sheet, list: List, at: number, count: number): Growth | null {
  const first = firstRecord(list)
  const frame = { top: list.r1, hasTotals: false, isInserted: true }
  const isRecord = (r: number): boolean => r >= first && r <= list.r2 && !isTotalRow(sheet, r, list)
  if (endsGroup(sheet, at, list)) {
    const r1 = isRecord(at - 2) ? at - 2 : at - 1
    return new Growth(sheet, { ...list, r1, r2: at - 1 }, { r1, r2: at + count - 1 }, frame)
  }
  // The records of groups are in the outline.
  if (at === first ? sheet.rowLevels.has(at) : at <= list.r2 && beginsAt(sheet, at, list)) {
    const r2 = (isRecord(at + 1) ? at + 1 : at) + count
    return new Growth(sheet, { ...list, r1: at + count, r2 }, { r1: at, r2 }, frame)
  }
  if (at !== first && at !== list.r2 + 1) return null
  const now = { r1: first, r2: list.r2 + count }
  const before = at === first ? { ...list, r1: first + count, r2: now.r2 } : { ...list, r1: first }
  return new Growth(sheet, before, now, frame)
}

/**
 * Whether the records on both sides of inserted rows calculate a column as most do, so that the new ones do, too: in a
 * model some neighbouring rows may do so by chance. The first record and the last one may have another formula.
 */
function isCalculated(sheet: Sheet, rows: NewRows, c: number): boolean {
  const { at, count, first, last } = rows
  const [above, below] = [at - 1, at + count]
  const known = sharedFormula(sheet, rows, c)
  return [above, below].every(r => {
    if (r <= (above < first ? below : first) || r >= (below > last ? above : last)) return known !== null
    const tree = formulaIn(sheet, r, c)
    return known && tree && isAlike(known, asListed({ r, tree }, rows))
  })
}

/**
 * Has rules go on over rows that were inserted at the edge of a list. In a protected form formulas do, too, and so do
 * the totals: they can't be written or changed there.
 */
function continueList(sheet: Sheet, list: List, at: number, count: number, growth: Growth | null): void {
  if (!sheet.protection) {
    if (growth) growAreas(growth)
    return
  }
  const { c1, c2 } = list
  const rows = { at, count, first: firstRecord(list), last: list.r2 + count, c1, c2, isInserted: true }
  // Below the totals stand no records.
  const columns = isTotalRow(sheet, at - 1, rows) ? [] : numbersFrom(c1, c2)
  for (const c of columns) if (isCalculated(sheet, rows, c)) continueFormula(sheet, rows, c)
  if (growth) growReaders(growth)
}

/** Gives rows that were inserted in tables the formulas of their calculated columns. */
export function continueTables(sheet: Sheet, at: number, count: number): void {
  for (const table of sheet.tables) {
    if (at >= dataR1(table) && at <= dataR2(table)) fillRecords(sheet, table, at, count, true)
  }
}

/**
 * Has the rules of lists go on over rows that are about to be inserted among their records: call what it returns once
 * the rows are there.
 */
export function continuingLists(sheet: Sheet, at: number, count: number, lists = listsAcross(sheet, at)): () => void {
  const plain = lists.filter(list => !sheet.tables.some(table => overlaps(table, list)))
  const grown = plain.map(list => ({ list, growth: growthOf(sheet, list, at, count) }))
  return () => {
    for (const { list, growth } of grown) continueList(sheet, list, at, count, growth)
  }
}

/** Gives new cells the formats of those above them, and those of the next record in lists that begin there. */
function formatLikeOthers(sheet: Sheet, { r1, r2, c1, c2 }: Rect, likeBelow: readonly Columns[]): void {
  const rows = numbersFrom(r1, r2)
  const isNew = (c: number): boolean => c >= c1 && c <= c2
  if (r1 > 0) formatCells(sheet, rows, r1 - 1, c => isNew(c) && !isAmong(likeBelow, c))
  if (likeBelow.length > 0) formatCells(sheet, rows, r2 + 1, c => isNew(c) && isAmong(likeBelow, c))
}

/**
 * Has cells for which those below them are about to move down look like their neighbours, and the rules of lists go on
 * over whole records among them: call what it returns once the cells are there.
 */
export function continuingCells(sheet: Sheet, area: Rect): () => void {
  const { r1, r2, c1, c2 } = area
  const lists = listsAcross(sheet, r1)
  const likeBelow = lists.filter(list => beginsAt(sheet, r1, list))
  const whole = lists.filter(list => list.c1 >= c1 && list.c2 <= c2)
  const continueLists = continuingLists(sheet, r1, r2 - r1 + 1, whole)
  return () => {
    formatLikeOthers(sheet, area, likeBelow)
    continueLists()
  }
}

/** Inserts rows that look like those around them and take over what lists share. The caller makes it a step. */
export function insertLikeOthers(sheet: Sheet, at: number, count: number): void {
  const lists = listsAcross(sheet, at)
  const likeBelow = lists.filter(list => beginsAt(sheet, at, list))
  const isLast = lists.some(list => endsGroup(sheet, at, list))
  const continueLists = continuingLists(sheet, at, count, lists)
  sheet.wb.insertRows(sheet, at, count)
  const rows = numbersFrom(at, at + count - 1)
  if (at > 0) formatLines(sheet, rows, likeBelow.length > 0 ? at + count : at - 1)
  formatLikeOthers(sheet, { r1: at, r2: at + count - 1, ...ALL_COLUMNS }, likeBelow)
  // Records belong to their group, and not to the row that sums it up.
  const level = likeBelow.length > 0 ? sheet.rowLevels.get(at + count) : isLast ? sheet.rowLevels.get(at - 1) : 0
  if (level) for (const r of rows) setLevel(sheet, 'row', r, level)
  continueTables(sheet, at, count)
  continueLists()
}
