// What a single row says about a list: whether it names the columns. Words over numbers do, and so do numbers that only
// count or say when, such as years, sizes and the points of a scale.
import { foldCase, isYear, isYearInRow } from '../../core/index.ts'
import { isDateFormat, isPercentFormat, showsDays } from '../../format/index.ts'
import type { Rect } from '../../types.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'

const YEAR = 2
const DAY = 3

/**
 * How well a number names others: days do, also what may be a year or an amount such as 2000, times name amounts only,
 * and amounts none.
 */
function rankOf(sheet: Sheet, r: number, c: number): number {
  const value = sheet.getValue(r, c)
  if (typeof value !== 'number') return 0
  const { numFmt } = sheet.getStyle(r, c)
  if (showsDays(numFmt)) return DAY
  return isYear(value) ? YEAR : Number(isDateFormat(numFmt))
}
/** Whether a cell says a year, a date or a time: what headers of months, years and hours hold. */
export const isPeriod = (sheet: Sheet, r: number, c: number): boolean => rankOf(sheet, r, c) > 0
/** Whether it names the number below it. */
export const isOverNamed = (sheet: Sheet, r: number, c: number): boolean =>
  rankOf(sheet, r, c) > rankOf(sheet, r + 1, c)

/** Whole numbers side by side that go on in small equal steps, as years, the points of a scale and sizes do. */
interface Counted {
  readonly columns: readonly number[]
  readonly step: number
}

/** Least numbers that count; two years are enough, one after the other. */
const LEAST_COUNTED = 3
/** Tables of years have each one, or at least one in this many. */
const WIDEST_STEP = 10
/** Clothes are 38, 40 and 42. Amounts go on in wider steps, such as 25, 50 and 75. */
const STEP_OF_SIZES = 2

function countedIn(sheet: Sheet, r: number, columns: readonly number[]): Counted[] {
  const found: { columns: number[]; step: number }[] = []
  let last: { columns: number[]; step: number } | undefined
  for (const c of columns) {
    const value = sheet.getValue(r, c)
    const before = sheet.getValue(r, c - 1)
    const step = typeof value === 'number' && typeof before === 'number' ? value - before : 0
    const areYears = isYearInRow(Number(value)) && isYearInRow(Number(before))
    const isStep = step !== 0 && Math.abs(step) <= (areYears ? WIDEST_STEP : STEP_OF_SIZES)
    if (!Number.isInteger(value) || !Number.isInteger(step) || !isStep) last = undefined
    else if (last?.step === step && last.columns.at(-1) === c - 1) last.columns.push(c)
    else found.push((last = { columns: [c - 1, c], step }))
  }
  return found
}

/** A record hardly has this many amounts that go on in equal steps. */
const CERTAINLY_COUNTED = 4

/** The columns that years, sizes or the points of a scale name: numbers in equal steps over others that aren't. */
function countedColumns(sheet: Sheet, r: number, columns: readonly number[], record = r + 1): ReadonlySet<number> {
  const below = countedIn(sheet, record, columns)
  const named = countedIn(sheet, r, columns).filter(({ columns: own, step }) => {
    const [first] = own
    const isOfYears = own.every(c => isYearInRow(Number(sheet.getValue(r, c))))
    const isOverYears = own.every(c => isYearInRow(Number(sheet.getValue(record, c))))
    if ((!isOfYears || isOverYears || Math.abs(step) > 1) && own.length < LEAST_COUNTED) return false
    if (!isOfYears && Math.abs(step) > 1 && own.length < CERTAINLY_COUNTED) return false
    if (below.some(other => other.step === step && other.columns.length >= own.length)) return false
    // A column of names stands before them, and years alone are known anyway.
    const label = columns.findLast(c => c < first!)
    if (label === undefined) return isOfYears
    return typeof sheet.getValue(r, label) !== 'number' && sheet.getValue(record, label) !== null
  })
  return new Set(named.flatMap(counted => counted.columns))
}

/**
 * Whether a number belongs to a scale over those of a record, as months from 1 to 12 do. A short one may as well be a
 * record, unless what stands before it is no name like those below, or a word behind it heads numbers, too. Below
 * others it is most likely one, but for the days of a month below those of the week.
 */
export function isOfScale(
  sheet: Sheet,
  { r, c }: CellPos,
  record: number,
  { c1, c2 }: Pick<Rect, 'c1' | 'c2'>,
  isHeaded: boolean,
): boolean {
  const columns = filledColumns(sheet, { r1: r, c1, r2: record, c2 })
  const counted = countedColumns(sheet, r, columns, record)
  if (!counted.has(c)) return false
  if (isHeaded) return counted.size > CERTAINLY_COUNTED && typeof sheet.getValue(r - 1, c) === 'string'
  if (counted.size >= CERTAINLY_COUNTED) return true
  const isNamedAlike = typeof sheet.getValue(r, c1) === typeof sheet.getValue(record, c1)
  const isWordOver = (column: number): boolean =>
    typeof sheet.getValue(r, column) === 'string' && typeof sheet.getValue(record, column) === 'number'
  return !isNamedAlike || columns.some(isWordOver)
}

/** Whether a percentage names a column, such as the rate of a tax: it stands over a number that is none. */
function isRateOver(sheet: Sheet, r: number, c: number): boolean {
  const isRate = (row: number): boolean =>
    typeof sheet.getValue(row, c) === 'number' && isPercentFormat(sheet.getStyle(row, c).numFmt)
  return isRate(r) && !isRate(r + 1)
}

/** Records that are looked at below numbers which may name their columns. */
const MOST_NAMED = 100

/** Whether a number names a column of nothing but texts, as a room does over who uses it. */
function isCodeOver(sheet: Sheet, { r1, r2 }: Rect, c: number): boolean {
  if (typeof sheet.getValue(r1, c) !== 'number') return false
  const named = { r1: r1 + 1, c1: c, r2: Math.min(r2, r1 + MOST_NAMED), c2: c }
  const values = Array.from(sheet.iterValues(named), ([, , value]) => value)
  return values.length > 1 && values.every(value => typeof value === 'string')
}

/** Single numbers name nothing: headings of that kind come several at a time. */
const several = (columns: readonly number[]): readonly number[] => (columns.length > 1 ? columns : [])

/** What a column says about the first row of a list: 1 for headers, -1 against them, 0 for neither. */
function voteFor(sheet: Sheet, r: number, c: number): number {
  const top = sheet.getValue(r, c)
  if (top === null) return 0
  if (sheet.getStyle(r, c).bold && !sheet.getStyle(r + 1, c).bold) return 1
  if (typeof top === 'string') return Number(typeof sheet.getValue(r + 1, c) !== 'string')
  if (typeof top !== 'number') return 0
  return isOverNamed(sheet, r, c) ? 1 : -1
}

/** The columns of some cells that hold something. */
export const filledColumns = (sheet: Sheet, area: Rect): number[] => sheet.filled().columnsIn(area)

/** Whether the row above some cells holds something in several of their columns: they are only a part of a list. */
export const goesOnAbove = (sheet: Sheet, { r1, c1, c2 }: Rect): boolean =>
  r1 > 0 && filledColumns(sheet, { r1: r1 - 1, c1, r2: r1 - 1, c2 }).length > 1

/** Whether the first row of an area leaves its corner blank, beside others that all have a name there. */
function hasBlankCorner(sheet: Sheet, { r1, r2 }: Rect, c: number): boolean {
  if (sheet.getValue(r1, c) !== null || r2 - r1 < 2) return false
  let named = 0
  sheet.eachValue({ r1, c1: c, r2, c2: c }, value => {
    const isName = typeof value === 'string'
    if (isName) named++
    return !isName
  })
  return named === r2 - r1
}

/**
 * Whether a row holds different typed texts in all columns of a list, and none of them comes again below it. The names
 * of the records may have no heading.
 */
export function isTextHeader(sheet: Sheet, area: Rect): boolean {
  const { r1: r, r2 } = area
  const filled = filledColumns(sheet, area)
  const columns = hasBlankCorner(sheet, area, filled[0] ?? area.c1) ? filled.slice(1) : filled
  const texts = columns.map(c => (sheet.getCell(r, c)?.isFormula ? null : sheet.getValue(r, c)))
  const different = new Set(texts.map(text => (typeof text === 'string' ? foldCase(text) : null)))
  if (columns.length < 2 || different.size < columns.length || different.has(null)) return false
  return columns.every((c, i) => !comesAgain(sheet, String(texts[i]), { r1: r + 1, c1: c, r2, c2: c }))
}

/** Whether some cells hold a text, in any letter case. */
export function comesAgain(sheet: Sheet, text: string, area: Rect): boolean {
  const folded = foldCase(text)
  let isFound = false
  sheet.eachValue(area, value => {
    isFound = typeof value === 'string' && value.length === text.length && foldCase(value) === folded
    return isFound
  })
  return isFound
}

/** Whether the columns say that the first row of an area holds headers; null when they say nothing. */
export function verdict(sheet: Sheet, area: Rect): boolean | null {
  const columns = filledColumns(sheet, area)
  const named = new Set([
    ...countedColumns(sheet, area.r1, columns),
    ...several(columns.filter(c => isRateOver(sheet, area.r1, c))),
    ...several(columns.filter(c => isCodeOver(sheet, area, c))),
  ])
  const votes = columns.map(c => (named.has(c) ? 1 : voteFor(sheet, area.r1, c)))
  return votes.includes(-1) ? false : votes.includes(1) || null
}

/**
 * Whether the first row of a rectangle looks like headers: some column says so, and none says otherwise.
 * Where texts stand over texts, it is one when it is full of different ones that never come again; records
 * selected below others have none.
 */
export function detectHeader(sheet: Sheet, area: Rect): boolean {
  if (area.r1 >= area.r2) return false
  return verdict(sheet, area) ?? (!goesOnAbove(sheet, area) && isTextHeader(sheet, area))
}

/** Whether some cells are a single row of typed texts: the headings of a list that has no records yet. */
export function areOnlyHeadings(sheet: Sheet, area: Rect): boolean {
  const values = area.r1 === area.r2 ? sheet.iterValues(area) : []
  return (
    values.length > 0 && values.every(([r, c, value]) => typeof value === 'string' && !sheet.getCell(r, c)?.isFormula)
  )
}

/**
 * Whether the first column of some cells names their rows: it holds texts, beside something else in at least one row.
 */
export function hasLabels(sheet: Sheet, area: Rect): boolean {
  const { r1, c1, r2, c2 } = area
  let isNamed = false
  for (const [r, , label] of sheet.iterValues({ r1, c1, r2, c2: c1 })) {
    const rank = typeof label === 'string' ? YEAR : rankOf(sheet, r, c1)
    if (rank === 0) return false
    const [next] = sheet.iterValues({ r1: r, c1: c1 + 1, r2: r, c2 })
    if (typeof next?.[2] !== 'string' && typeof next?.[2] !== 'undefined') isNamed ||= rankOf(sheet, r, next[1]) < rank
  }
  return isNamed
}
