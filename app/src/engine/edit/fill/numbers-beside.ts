// The numbers beside a cell that a total there is about: those of its list or group, also where some of them aren't
// known yet, and no years, dates or numbers of records that only say what they are.
import { lowerBound } from '../../core/filled-rows.ts'
import { foldCase, isYear } from '../../core/index.ts'
import { rectAround, WHOLE_SHEET } from '../../core/rects.ts'
import { isDateFormat, isPercentFormat, showsDays, showsTimes } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { headingsIn, isOfScale } from '../lists/headings.ts'
import { isTotalRow, saysOnlyTotal, TOTALS } from '../lists/totals.ts'
import { type Addends, cellAt, formulaAt, isAmount, type Line, numberAt, part, readIn, Totals } from './adding-up.ts'

/** Years from today in which a number is rather one of them than an amount, where nothing else tells. */
const NEAR = 10

/**
 * Whether a cell of a column holds a year, and all other numbers of the row below it have a text above them. Without
 * others it is one of these years: as the first amount of a list these are rare, 2000 isn't.
 */
function isYearAmongTexts(line: Line, { r, c }: CellPos): boolean {
  const { sheet, isColumn } = line
  const year = sheet.getValue(r, c)
  if (!isColumn || !isYear(year)) return false
  const list = listAround(line, r)
  const numbers = sheet
    .iterValues({ ...list, r1: r + 1, r2: r + 1 })
    .filter(([, column, value]) => column !== c && typeof value === 'number')
  const isFirst = r === 0 || sheet.getValue(r - 1, c) === null
  if (numbers.length === 0) return isFirst && Math.abs(year - new Date().getFullYear()) <= NEAR
  return numbers.every(([, column]) => typeof sheet.getValue(r, column) === 'string')
}

/** Whether a cell holds a year, and the next one in its row (or column) the year before or after. */
function isYearInSeries({ sheet, isColumn }: Line, { r, c }: CellPos): boolean {
  const year = sheet.getValue(r, c)
  if (!isYear(year)) return false
  return [-1, 1].some(step => {
    const [r2, c2] = isColumn ? [r, c + step] : [r + step, c]
    const next = r2 < 0 || c2 < 0 ? null : sheet.getValue(r2, c2)
    return typeof next === 'number' && Math.abs(next - year) === 1
  })
}

/** Numbers above and below one that tell whether their column numbers the rows, and the least that do. */
const NUMBERED = { most: 20, least: 3 }

/** Whether the first number of a row is that of a record, a flat or a month: such go up, mostly by one. */
function isNumbered(sheet: Sheet, r: number, c: number): boolean {
  const rows = sheet.filled().column(c)
  const wholeAt = (at: number): number | null => {
    const value = at < 0 || at >= rows.length ? null : sheet.getValue(rows[at]!, c)
    return typeof value === 'number' && Number.isInteger(value) && !sheet.getCell(rows[at]!, c)?.isFormula
      ? value
      : null
  }
  const own = lowerBound(rows, r)
  let [top, bottom] = [own, own]
  while (own - top < NUMBERED.most && wholeAt(top - 1) !== null) top--
  while (bottom - own < NUMBERED.most && wholeAt(bottom + 1) !== null) bottom++
  if (rows[own] !== r || wholeAt(own) === null || bottom - top + 1 < NUMBERED.least) return false
  const steps = Array.from({ length: bottom - top }, (_, i) => wholeAt(top + i + 1)! - wholeAt(top + i)!)
  return steps.every(step => step > 0) && steps.filter(step => step === 1).length * 2 >= steps.length
}

/**
 * The position of the next number after one: the first record needn't have an amount, and there may be more headings.
 */
function nextNumber(line: Line, i: number): number {
  const { r2, c2 } = listAround(line, i)
  const last = line.isColumn ? r2 : c2
  let next = i + 1
  while (next < last && numberAt(line, next) === null) next++
  return next
}

/**
 * Whether a number only says what those after it are: a date or a percentage above or before amounts, a
 * month, or one of several years.
 */
function isHeading(line: Line, i: number): boolean {
  if (numberAt(line, i) === null) return false
  const { sheet, isColumn } = line
  const after = nextNumber(line, i)
  const [here, next] = [cellAt(line, i), numberAt(line, after) === null ? null : cellAt(line, after)]
  const formatOf = ({ r, c }: CellPos): string | undefined => sheet.getStyle(r, c).numFmt
  if (showsDays(formatOf(here))) return !next || !showsDays(formatOf(next))
  if (next && showsTimes(formatOf(here))) return !isDateFormat(formatOf(next))
  if (next && isPercentFormat(formatOf(here)) && !isPercentFormat(formatOf(next))) return true
  if (isColumn && isOfScale(sheet, here.r, here.c, listAround(line, here.r))) return true
  const isFirst = !isColumn && (i === 0 || sheet.getValue(here.r, i - 1) === null)
  if (isFirst && isNumbered(sheet, here.r, i) && !isNumbered(sheet, here.r, i + 1)) return true
  return isYearAmongTexts(line, here) || (isYearInSeries(line, here) && !(next && isYearInSeries(line, next)))
}

/** Some cells without the rows and columns before the numbers that only say what these are: texts, dates and years. */
export function withoutHeadings(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect {
  const isOfHeadings = (isColumn: boolean, cells: Rect): boolean => {
    const values = sheet.iterValues(cells)
    const isName = ([r, c, value]: (typeof values)[0]): boolean => {
      if (typeof value === 'string') return !sheet.getCell(r, c)?.isFormula
      return isHeading({ sheet, isColumn, own: isColumn ? c : r }, isColumn ? r : c)
    }
    return values.length > 0 && values.every(isName)
  }
  let [top, left] = [r1, c1]
  while (top < r2 && isOfHeadings(true, { r1: top, c1, r2: top, c2 })) top++
  while (left < c2 && isOfHeadings(false, { r1: top, c1: left, r2, c2: left })) left++
  return { r1: top, c1: left, r2, c2 }
}

/**
 * The list around a place. It is as wide as the headings of its column: a cash book with one for each kind of cost has
 * hardly two numbers side by side.
 */
function listAround(line: Line, i: number): Rect {
  const { sheet, list } = line
  if (list) return list
  const { r, c } = cellAt(line, i)
  const own = { r1: r, c1: c, r2: r, c2: c }
  const [top = r] = sheet.filled().column(c)
  const { c1, c2 } = rectAround([r, top].map(row => currentRegion(sheet, row, c) ?? own))
  const [first] = sheet.iterValues({ r1: r, c1, r2: r, c2 })
  const { r1, r2 } = currentRegion(sheet, r, first?.[1] ?? c) ?? own
  return (line.list = { r1, c1, r2, c2 })
}
/** How many cells of its list are filled in a row. */
function filledIn(line: Line, r: number): number {
  const { c1, c2 } = listAround(line, r)
  return line.sheet.iterValues({ r1: r, c1, r2: r, c2 }).length
}

/** The last row with headings of the list around a place; null without any. */
function headingsEnd(line: Line, r: number): number | null {
  if (line.headings === undefined) {
    const { hasHeader, first } = headingsIn(line.sheet, listAround(line, r))
    line.headings = hasHeader ? first - 1 : null
  }
  return line.headings
}

/**
 * Whether a record has a word where others have their number, such as "free". The heading of a new list repeats the
 * first one; where none is above them, the word is one.
 */
function isWordAmong(line: Line, r: number): boolean {
  const { sheet, isColumn, own: c } = line
  const word = sheet.getValue(r, c)
  if (!isColumn || r === 0 || typeof word !== 'string') return false
  const headings = headingsEnd(line, r)
  return headings !== null && r > headings && filledIn(line, r) > 1 && sheet.getValue(headings, c) !== word
}

/** More words than this, one below the other, aren't among numbers. */
const MOST_WORDS = 20

/** The text before a cell, which says what its number is about; blank without one. */
function labelOf(sheet: Sheet, r: number, c: number): string {
  const texts = c > 0 ? sheet.iterValues({ r1: r, c1: 0, r2: r, c2: c - 1 }) : []
  return texts.reduce((label, [, , value]) => (typeof value === 'string' ? value : label), '')
}

/** Whether a total names a chapter, as "Total costs" does the one below "Costs", or has the name of another total. */
function isTotalOf(total: string, chapter: CellValue): boolean {
  const wordsOf = (text: string): string[] => foldCase(text).match(/[\p{L}\p{N}]+/gu) ?? []
  const [own, words] = [wordsOf(total), typeof chapter === 'string' ? wordsOf(chapter) : []]
  return words.length > 0 && words.every(word => own.includes(word))
}

/** Whether a record has nothing where others have their number: it isn't known, or stands in another column. */
function isGap(line: Line, i: number): boolean {
  const { sheet, isColumn, own: c, label = '' } = line
  const list = listAround(line, i)
  if (!isColumn) {
    const [heading = Infinity] = i < 0 ? [] : sheet.filled().column(i)
    return heading <= list.r2 && sheet.getValue(c, i) === null
  }
  const r = i
  if (r < 0 || sheet.getValue(r, c) !== null) return false
  const [first, ...others] = sheet.iterValues({ ...list, r1: r, r2: r })
  const isChapter = others.length === 0 && isTotalOf(label, first?.[2] ?? null)
  return first !== undefined && !isChapter && !isTotalRow(sheet, r, list)
}

/**
 * The last number up to a position, past records that have a word there, or nothing: money that came in stands in
 * another column than what was spent.
 */
function numberUpTo(line: Line, from: number): number | null {
  let words = 0
  for (let i = from; ; i--) {
    if (isAmount(line, i)) return i
    if (!isGap(line, i) && (words++ === MOST_WORDS || !isWordAmong(line, i))) return null
  }
}

/** Whether a number is what is left of others of its line, as a result is of income and costs: these count in it. */
function isDifference(line: Line, i: number): boolean {
  const tree = formulaAt(line, i)
  return !!tree && someNode(tree, node => node.t === 'bin' && node.op === '-') && readIn(line, i).length > 1
}

/** The first of the numbers that stand together with the one at a position, as long as they pass a test. */
function runStart(line: Line, end: number, isMeant: (i: number) => boolean = () => true): number {
  let first = end
  while (!isDifference(line, first)) {
    const next = numberUpTo(line, first - 1)
    if (next === null || !isMeant(next)) break
    first = next
  }
  return first < end && isHeading(line, first) ? first + 1 : first
}

/**
 * Whether numbers below a total go on from it, as tax and shipping do below "Subtotal", and are no new chapter: a
 * formula that reads it, or what it adds up, says so, or the total has no name of its own, nor that of the next one,
 * and they aren't records as above it.
 */
function goOnFrom(line: Line, total: number, first: number, last: number): boolean {
  const { sheet, isColumn } = line
  const { r, c } = cellAt(line, total)
  const top = Math.min(total, ...readIn(line, total).map(([from]) => from))
  for (let i = first; i <= last; i++) {
    if (readIn(line, i).some(([from, to]) => from <= total && to >= top)) return true
  }
  if (!isColumn) return false
  const columnsAt = (row: number): string =>
    sheet
      .iterValues({ ...listAround(line, r), r1: row, r2: row })
      .map(([, column]) => column)
      .join()
  const areRecords = filledIn(line, first) > 2 && columnsAt(first) === columnsAt(top)
  const label = labelOf(sheet, r, c)
  return !areRecords && saysOnlyTotal(label) && label !== line.label
}

/** The first number above a cell that belongs to the same chapters as the last one. Blank rows don't part them. */
function chaptersStart(line: Line, end: number, totals: Totals): number {
  const { sheet, own } = line
  const rows = sheet.filled().column(own)
  let first = end
  let isBeyondText = false
  for (let at = lowerBound(rows, end); at >= 0; at--) {
    const r = rows[at]!
    const isPart = !totals.isLoose(r)
    if (!isPart && (isBeyondText || !isAmount(line, r) || isHeading(line, r))) break
    // A total may read its heading, too.
    isBeyondText = !isAmount(line, r)
    if (!isBeyondText) first = r
  }
  return first
}

/**
 * The first of the numbers up to a position that a total is about: those of a new chapter, or all chapters
 * when they are summed up already.
 */
function startOf(line: Line, end: number, target: number): number {
  // The items of the last chapter may stand below its total, and be blank.
  const totals = new Totals(line, 0, target - 1, target)
  if (totals.isLoose(end)) {
    const first = runStart(line, end, i => totals.isLoose(i))
    const mayGoOn = totals.at.has(first - 1) && !isDifference(line, first)
    return mayGoOn && goOnFrom(line, first - 1, first, end) ? first - 1 : first
  }
  return line.isColumn ? chaptersStart(line, end, totals) : runStart(line, end)
}

/**
 * The places of the records around some numbers, also of those at both ends that have nothing there yet: they may get
 * an amount later, as the days of a month do. The last ones end before the place `to`.
 */
function recordsAround(line: Line, from: number, end: number, to: number): [first: number, last: number] {
  let [first, last] = [from, end]
  while (last + 1 < to && isGap(line, last + 1)) last++
  while (isGap(line, first - 1)) first--
  return [first < from && isNameOfGroup(line, first) ? first + 1 : first, last]
}

/** Whether the first of some rows without an amount is rather the heading of those below it. */
function isNameOfGroup(line: Line, first: number): boolean {
  const { sheet, isColumn, own: c } = line
  if (!isColumn || filledIn(line, first) > 1) return false
  const above = first > 0 ? sheet.getValue(first - 1, c) : null
  const isBelowHeading = typeof above === 'string' || (above === null && first > 0 && filledIn(line, first - 1) > 0)
  return !isBelowHeading
}

/** The last filled row of a column above a cell; -1 without any. */
function lastFilled(sheet: Sheet, r: number, c: number): number {
  const rows = sheet.filled().column(c)
  return rows[lowerBound(rows, r) - 1] ?? -1
}

/** The records below a filled place of a column that have nothing there yet; null without any. */
function blankBelow(line: Line, end: number, to: number): Rect | null {
  const { sheet } = line
  const columns = sheet.filled().columnsIn({ ...listAround(line, end), r1: end + 1, r2: to - 1 })
  const last = Math.max(end, ...columns.map(c => lastFilled(sheet, to, c)))
  let first = last + 1
  while (first - 1 > end && isGap(line, first - 1)) first--
  if (first > last) return null
  return part(line, first < last && isNameOfGroup(line, first) ? first + 1 : first, last)
}

/** Whether the last number above a total is none of its own: that of another group, or the year that heads a column. */
function isOfOthers(line: Line, end: number): boolean {
  const isTotal = isTotalRow(line.sheet, end, listAround(line, end))
  return isTotal ? readIn(line, end).every(([from]) => from <= end) : isHeading(line, end)
}

/** The numbers above a cell that a total there is about; null when the nearest filled cell is none. */
export function numbersAbove(sheet: Sheet, r: number, c: number): Rect | null {
  const line: Line = { sheet, isColumn: true, own: c, label: labelOf(sheet, r, c) }
  const end = lastFilled(sheet, r, c)
  const last = numberUpTo(line, end)
  if (last === null) return null
  const blank = isOfOthers(line, end) ? blankBelow(line, end, r) : null
  if (!blank) return part(line, ...recordsAround(line, startOf(line, last, r), end, r))
  return blank.r1 === end + 1 && goOnFrom(line, end, blank.r1, blank.r2) ? { ...blank, r1: end } : blank
}

/** The records above a cell that have nothing in its column yet, below the heading of that; null without any. */
export function blankAbove(sheet: Sheet, r: number, c: number): Rect | null {
  const end = lastFilled(sheet, r, c)
  if (end < 0) return null
  const line: Line = { sheet, isColumn: true, own: c, label: labelOf(sheet, r, c) }
  const isHeaded = typeof sheet.getValue(end, c) === 'string' && end <= (headingsEnd(line, end) ?? -1)
  return isHeaded ? blankBelow(line, end, r) : null
}

/** The numbers to the left of a cell that a total there is about; null when the nearest filled cell is none. */
export function numbersLeft(sheet: Sheet, r: number, c: number): Rect | null {
  const line: Line = { sheet, isColumn: false, own: r }
  if (c === 0) return null
  const last = numberUpTo(line, c - 1)
  if (last === null) return null
  // Of months to come there are as many as the total before them adds up.
  const size = readIn(line, last).reduce((cells, [from, to]) => cells + to - from + 1, 0)
  if (size > 1 && last + size === c - 1) return part(line, last + 1, c - 1)
  return part(line, ...recordsAround(line, startOf(line, last, c), last, c))
}

/** The cells before one that are yet to be filled, under headings of their own; null without any. */
function blankLeft(sheet: Sheet, r: number, c: number): Rect | null {
  const line: Line = { sheet, isColumn: false, own: r }
  let first = c
  while (isGap(line, first - 1)) first--
  return first < c ? part(line, first, c - 1) : null
}

/** Whether somebody typed a number into a row: it is no heading, and no row of totals. */
export function hasTypedNumber(sheet: Sheet, r: number): boolean {
  const values = sheet.iterValues({ ...WHOLE_SHEET, r1: r, r2: r })
  return values.some(([, c, value]) => typeof value === 'number' && !sheet.getCell(r, c)?.isFormula)
}

/** Whether a row is that of a record, and not of totals. One that is still blank has a name, as the next one has. */
function isRecord(sheet: Sheet, r: number, c: number): boolean {
  if (isTotalRow(sheet, r, { c1: 0, c2: c - 1 })) return false
  return hasTypedNumber(sheet, r) || [r, r + 1].every(row => labelOf(sheet, row, c) !== '')
}

/** The numbers next to a cell that a total there is about, or cells that are yet to be filled; null without any. */
export function numbersBeside(sheet: Sheet, r: number, c: number): Rect | null {
  const above = numbersAbove(sheet, r, c)
  if (above) return above
  const blank = blankAbove(sheet, r, c)
  if (hasTypedNumber(sheet, r)) return numbersLeft(sheet, r, c) ?? blankLeft(sheet, r, c) ?? blank
  const heading = blank && sheet.getValue(lastFilled(sheet, r, c), c)
  const isOfTotals = saysOnlyTotal(heading) || /^\s*all\s*$/i.test(String(heading))
  return (isOfTotals ? null : blank) ?? numbersLeft(sheet, r, c) ?? blank ?? blankLeft(sheet, r, c)
}

/** Totals of groups that may stand between the total of a record and that of the one before. */
const MOST_BETWEEN = 20

/**
 * The cells of a record, where the totals above add up their own rows: who gives each record its total goes on like
 * that, also in the next group. Null for all others, and for the totals of records.
 */
export function recordAsAbove(sheet: Sheet, r: number, c: number): Addends | null {
  const filled = sheet.filled().column(c)
  const last = lowerBound(filled, r) - 1
  for (let at = last; at >= 0 && at > last - MOST_BETWEEN; at--) {
    const above = sheet.getCell(filled[at]!, c)!
    const read = above.f?.t === 'fn' && TOTALS.has(above.f.name) ? rectsRead(above) : []
    if (read.length === 0 || read.some(area => area.sheet !== sheet)) return null
    if (read.every(({ c1, c2 }) => c1 === c && c2 === c)) continue
    const { r1, c1, r2, c2 } = rectAround(read)
    const isOfRow = r1 === above.r && r2 === above.r && c1 < c2 && c2 < c
    if (!isOfRow || !isRecord(sheet, r, c)) return null
    return { areas: read.map(area => ({ r1: r, c1: area.c1, r2: r, c2: area.c2 })), bySubtotal: false }
  }
  return null
}
