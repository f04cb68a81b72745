// The numbers beside a cell that a total there is about: those of its list or group, also where some of them aren't
// known yet, and no years, dates or numbers of records that only say what they are.
import { lowerBound } from '../../core/filled-rows.ts'
import { foldCase, numbersFrom } from '../../core/index.ts'
import { rectAround } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import type { CellValue, Node, Rect } from '../../types.ts'
import { rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { hasTypedNumber, isTotalRow, saysOnlyTotal, TOTALS, tellsOfMany } from '../lists/totals.ts'
import { type Addends, Totals } from './adding-up.ts'
import { Line } from './line.ts'
import { isHeading } from './naming-numbers.ts'

/**
 * Whether a record has a word where others have their number, such as "free". The heading of a new list repeats the
 * first one; where none is above them, the word is one.
 */
function isWordAmong(line: Line, r: number): boolean {
  const { sheet, isColumn, own: c } = line
  const word = sheet.getValue(r, c)
  if (!isColumn || r === 0 || typeof word !== 'string') return false
  const headings = line.headingsEnd(r)
  return headings !== null && r > headings && line.filledIn(r).length > 1 && sheet.getValue(headings, c) !== word
}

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
  if (i < 0) return false
  const { sheet, isColumn, own: c, label } = line
  const list = line.listAround(i)
  if (!isColumn) {
    const [heading = Infinity] = sheet.filled().column(i)
    return heading <= list.r2 && sheet.getValue(c, i) === null
  }
  const r = i
  if (sheet.getValue(r, c) !== null) return false
  const [first, ...others] = sheet.iterValues({ ...list, r1: r, r2: r })
  const isChapter = others.length === 0 && isTotalOf(label, first?.[2] ?? null)
  return first !== undefined && !isChapter && !isTotalRow(sheet, r, list)
}

/** More words than this, one below the other, aren't among numbers. */
const MOST_WORDS = 20

/**
 * The last number up to a position, past records that have a word there, or nothing: money that came in stands in
 * another column than what was spent.
 */
function numberUpTo(line: Line, from: number): number | null {
  let words = 0
  for (let i = from; ; i--) {
    if (line.isAmount(i)) return i
    if (!isGap(line, i) && (words++ === MOST_WORDS || !isWordAmong(line, i))) return null
  }
}

/** Whether a number is what is left of others of its line, as a result is of income and costs: these count in it. */
function isDifference(line: Line, i: number): boolean {
  const tree = line.formulaAt(i)
  return !!tree && someNode(tree, node => node.t === 'bin' && node.op === '-') && line.readIn(i).length > 1
}

/** Whether a row has the same years or dates as one with headings: a new list begins with it. */
function repeatsHeadings(line: Line, r: number, headings: number): boolean {
  const { sheet, isColumn } = line
  if (!isColumn || line.numberAt(r) !== line.numberAt(headings) || !isHeading(line, r)) return false
  const numbers = sheet.iterValues({ ...line.listAround(r), r1: headings, r2: headings })
  return numbers.every(([, c, value]) => typeof value !== 'number' || sheet.getValue(r, c) === value)
}

/** The first of the numbers that stand together with the one at a position, as long as they pass a test. */
function runStart(line: Line, end: number, isMeant: (i: number) => boolean = () => true): number {
  let first = end
  while (!isDifference(line, first)) {
    const next = numberUpTo(line, first - 1)
    if (next === null || !isMeant(next)) break
    first = next
  }
  if (first === end || !isHeading(line, first)) return first
  let headings = end - 1
  while (headings > first && !repeatsHeadings(line, headings, first)) headings--
  return headings + 1
}

/**
 * Whether numbers below a total go on from it, as tax and shipping do below "Subtotal", and are no new chapter: a
 * formula that reads it, or what it adds up, says so, or the total has no name of its own, nor that of the next one,
 * and they aren't records as above it.
 */
function goOnFrom(line: Line, totals: Totals, total: number, first: number, last: number): boolean {
  const { sheet, isColumn } = line
  const { r, c } = line.cellAt(total)
  const top = Math.min(total, ...line.readIn(total).map(([from]) => from))
  for (let i = first; i <= last; i++) {
    if (line.readIn(i).some(([from, to]) => from <= total && to >= top)) return true
  }
  if (!isColumn) return false
  const [filled, ofTotal] = [line.filledIn(first), line.filledIn(total)]
  // Records also have entries that aren't added up.
  const areRecords = filled.join() === line.filledIn(top).join() && filled.some(at => !ofTotal.includes(at))
  const label = labelOf(sheet, r, c)
  if (saysOnlyTotal(label)) return !areRecords && label !== line.label
  // "Total" below a chapter with a name and one more cost is the whole: nobody adds up a single number. Nor has the
  // last of several chapters no name where the others have one.
  return saysOnlyTotal(line.label) && (first === last || firstChapter(line, totals, total, last) < total)
}

/**
 * The first of the chapters with which a total begins that counts the last one and what goes on from it: those that
 * formulas there read, such as a tax, or else all since the last total of this name.
 */
function firstChapter(line: Line, totals: Totals, last: number, end: number): number {
  const { sheet, isColumn, own } = line
  if (!isColumn) return last
  const read = numbersFrom(last + 1, end).flatMap(i => line.readIn(i).map(([from]) => from))
  const taken = read.filter(i => totals.at.has(i))
  if (taken.length > 0) return Math.min(last, ...taken)
  const rows = sheet.filled().column(own)
  const top = line.headingsEnd(last) ?? -1
  let first = last
  for (let at = lowerBound(rows, last) - 1; at >= 0 && rows[at]! > top; at--) {
    const r = rows[at]!
    if (totals.covered.has(r) || !line.isAmount(r)) continue
    if (!totals.at.has(r) || labelOf(sheet, r, own) === line.label) break
    first = r
  }
  return first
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
    if (!isPart && (isBeyondText || !line.isAmount(r) || isHeading(line, r))) break
    // A total may read its heading, too.
    isBeyondText = !line.isAmount(r)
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
    // The total of the chapter before them may stand above its items.
    let total = first - 1
    while (totals.covered.has(total) && !totals.at.has(total)) total--
    const mayGoOn = totals.at.has(total) && !isDifference(line, first)
    return mayGoOn && goOnFrom(line, totals, total, first, end) ? firstChapter(line, totals, total, end) : first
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
  if (!isColumn || line.filledIn(first).length > 1) return false
  const above = first > 0 ? sheet.getValue(first - 1, c) : null
  const isBelowHeading =
    typeof above === 'string' || (above === null && first > 0 && line.filledIn(first - 1).length > 0)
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
  const columns = sheet.filled().columnsIn({ ...line.listAround(end), r1: end + 1, r2: to - 1 })
  const last = Math.max(end, ...columns.map(c => lastFilled(sheet, to, c)))
  let first = last + 1
  while (first - 1 > end && isGap(line, first - 1)) first--
  if (first > last) return null
  return line.part(first < last && isNameOfGroup(line, first) ? first + 1 : first, last)
}

/** Whether the last number above a total is none of its own: that of another group, or the year that heads a column. */
function isOfOthers(line: Line, end: number): boolean {
  const isTotal = isTotalRow(line.sheet, end, line.listAround(end))
  return isTotal ? line.readIn(end).every(([from]) => from <= end) : isHeading(line, end)
}

/** The numbers above a cell that a total there is about; null when the nearest filled cell is none. */
export function numbersAbove(sheet: Sheet, r: number, c: number): Rect | null {
  const line = new Line(sheet, true, c, labelOf(sheet, r, c))
  const end = lastFilled(sheet, r, c)
  const last = numberUpTo(line, end)
  if (last === null) return null
  const blank = isOfOthers(line, end) ? blankBelow(line, end, r) : null
  if (!blank) return line.part(...recordsAround(line, startOf(line, last, r), end, r))
  const goesOn = blank.r1 === end + 1 && goOnFrom(line, new Totals(line, 0, r - 1, r), end, blank.r1, blank.r2)
  return goesOn ? { ...blank, r1: end } : blank
}

/** The records above a cell that have nothing in its column yet, below the heading of that; null without any. */
export function blankAbove(sheet: Sheet, r: number, c: number): Rect | null {
  const end = lastFilled(sheet, r, c)
  if (end < 0) return null
  const line = new Line(sheet, true, c, labelOf(sheet, r, c))
  const isHeaded = typeof sheet.getValue(end, c) === 'string' && end <= (line.headingsEnd(end) ?? -1)
  return isHeaded ? blankBelow(line, end, r) : null
}

/** The numbers to the left of a cell that a total there is about; null when the nearest filled cell is none. */
export function numbersLeft(sheet: Sheet, r: number, c: number): Rect | null {
  const line = new Line(sheet, false, r)
  if (c === 0) return null
  const last = numberUpTo(line, c - 1)
  if (last === null) return null
  // A day without entries has only its date.
  if (last < c - 1 && isHeading(line, last)) return line.part(last + 1, c - 1)
  // Of months to come there are as many as the total before them adds up.
  const size = line.readIn(last).reduce((cells, [from, to]) => cells + to - from + 1, 0)
  if (size > 1 && last + size === c - 1) return line.part(last + 1, c - 1)
  return line.part(...recordsAround(line, startOf(line, last, c), last, c))
}

/** The cells before one that are yet to be filled, under headings of their own; null without any. */
function blankLeft(sheet: Sheet, r: number, c: number): Rect | null {
  const line = new Line(sheet, false, r)
  let first = c
  while (isGap(line, first - 1)) first--
  return first < c ? line.part(first, c - 1) : null
}

/** Whether a row is that of a record, and not of totals. One that is still blank has a name, as the next one has. */
function isRecord(sheet: Sheet, r: number, c: number): boolean {
  if (isTotalRow(sheet, r, { c1: 0, c2: c - 1 })) return false
  return hasTypedNumber(sheet, r) || [r, r + 1].every(row => labelOf(sheet, row, c) !== '')
}

/** Whether some cells of a row make more than totals of others, as income is made of weights and prices. */
function makeMore(sheet: Sheet, cells: Rect): boolean {
  const values = sheet.iterValues(cells)
  const isMore = (f: Node | null | undefined): boolean => !!f && !tellsOfMany(f)
  return values.length > 0 && values.every(([r, c]) => isMore(sheet.getCell(r, c)?.f))
}

/** The numbers next to a cell that a total there is about, or cells that are yet to be filled; null without any. */
export function numbersBeside(sheet: Sheet, r: number, c: number): Rect | null {
  const above = numbersAbove(sheet, r, c)
  if (above) return above
  const blank = blankAbove(sheet, r, c)
  const left = numbersLeft(sheet, r, c)
  if (hasTypedNumber(sheet, r) || (left && makeMore(sheet, left))) return left ?? blankLeft(sheet, r, c) ?? blank
  const heading = blank && sheet.getValue(lastFilled(sheet, r, c), c)
  const isOfTotals = saysOnlyTotal(heading) || /^\s*all\s*$/i.test(String(heading))
  return (isOfTotals ? null : blank) ?? left ?? blank ?? blankLeft(sheet, r, c)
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
    if (!isOfRow) return null
    const areas = read.map(area => ({ r1: r, c1: area.c1, r2: r, c2: area.c2 }))
    const isOwn = areas.some(area => makeMore(sheet, area)) || isRecord(sheet, r, c)
    return isOwn ? { areas, bySubtotal: false } : null
  }
  return null
}
