// What rows beside a list hold: records like its own, of which something is to be counted, or titles, headings, remarks
// and totals.
import { isErr, MAX_COLS, numbersFrom } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { isPercentFormat, showsDays } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRows, rectsRead } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { goesOnAbove } from '../lists/header-row.ts'
import { detectHeader } from '../lists/list.ts'
import { isFilled } from '../room.ts'
import { readInRow } from './in-row.ts'

type Kind = 'number' | 'string' | 'boolean' | null
const kindOf = (value: CellValue): Kind => (value === null || isErr(value) ? null : (typeof value as Kind))

/** Whether numbers stand in two rows below each other in some columns, so that a range between them is only a part. */
export function goesOn(sheet: Sheet, a: number, b: number, { c1, c2 }: Rect): boolean {
  for (let c = c1; c <= c2; c++) {
    if (kindOf(sheet.getValue(a, c)) === 'number' && kindOf(sheet.getValue(b, c)) === 'number') return true
  }
  return false
}

/** Whether a row holds a text that some others have in the same column, as crosses are. */
export function repeatsText(sheet: Sheet, r: number, others: readonly number[], { c1, c2 }: Rect): boolean {
  return sheet
    .iterValues({ r1: r, c1, r2: r, c2 })
    .some(([, c, value]) => typeof value === 'string' && others.some(other => sheet.getValue(other, c) === value))
}

/** Whether what stands in some rows are records like the one in another row, and no title, headings or remark. */
export function isLike(sheet: Sheet, rows: Rect, edge: number): boolean {
  const isBelow = edge < rows.r1
  // Right below headings, 1, 2 and 3 are amounts.
  if (!isBelow && !goesOnAbove(sheet, rows) && detectHeader(sheet, { ...rows, r2: edge })) return false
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
    // Texts above a list may as well be its headings.
    if ((isBelow || kind === 'number') && kind === known) alike++
  }
  // "Tax rate" below the prices says what the number beside it is; behind a name, "absent" is an entry. More numbers
  // make a record of what begins with A-77 below article 1024.
  if (isNamed && alike < 2) return false
  // "Source" and the name of it are a remark.
  return hasText ? hasNumber : alike > 0
}

/** Whether some rows hold something in the columns of some rectangles. */
export const holdsSome = (sheet: Sheet, rows: Rect, read: readonly Rect[]): boolean =>
  read.some(({ c1, c2 }) => isFilled(sheet, { ...rows, c1, c2 }))

/**
 * Whether some rows hold what records are calculated with, such as the price of each thing that people order: formulas
 * around them read it by a fixed reference.
 */
export const holdsRates = (sheet: Sheet, rows: Rect): boolean =>
  readersOfRows(sheet, rows).some(
    ([{ sheet: home, r, c, f }, row]) =>
      home === sheet &&
      (r < rows.r1 || r > rows.r2) &&
      c >= rows.c1 &&
      c <= rows.c2 &&
      f !== null &&
      someNode(f, node => node.t === 'ref' && !node.deleted && node.ar1 && node.r1 === row && node.r2 === row),
  )

/** Whether a cell isn't calculated from what stands above some new rows, as totals are. */
const isEntry = (cell: Cell, { r1 }: Rect): boolean =>
  cell.hasInput && !(cell.isFormula && rectsRead(cell).some(rect => rect.sheet === cell.sheet && rect.r1 < r1))

/** Whether a cell has a day or a percentage where that of a record has an amount: who signed when, or the tax. */
const isNoAmount = ({ sheet, r, c }: Cell, edge: number): boolean => {
  const [own, known] = [r, edge].map(row => sheet.getStyle(row, c).numFmt)
  return [showsDays, isPercentFormat].some(shows => shows(own) && !shows(known))
}

/** Whether a formula begins below some rows because it reads them, as the growth since the year before does. */
const beginsBelow = (formula: Cell, { r2 }: Rect): boolean =>
  formula.r === r2 + 1 && rectsRead(formula).some(rect => rect.sheet === formula.sheet && rect.r2 === r2)

/**
 * Whether new rows hold something to be counted in some columns: numbers or what gives some,
 * where the record beside them does.
 */
function isCounted(sheet: Sheet, rows: Rect, edge: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  const numbers = numbersFrom(c1, c2).filter(c => typeof sheet.getValue(edge, c) === 'number')
  if (numbers.length === 0) return cellsIn(sheet, { ...rows, c1, c2 }).some(cell => isEntry(cell, rows))
  return numbers.some(c => {
    const cells = cellsIn(sheet, { ...rows, c1: c, c2: c })
    if (cells.some(cell => isEntry(cell, rows) && !isNoAmount(cell, edge))) return true
    const beside = sheet.getCell(edge, c)
    return !!beside && !beginsBelow(beside, rows) && holdsSome(sheet, rows, readInRow(beside))
  })
}

/** The last of some new rows that holds something to be counted in one of some ranges; null without any. */
export function endOfCounted(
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
export function columnsOf(sheet: Sheet, edge: number, inner: number, { c1, c2 }: Rect): Pick<Rect, 'c1' | 'c2'> | null {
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

/**
 * Whether what was written in some columns makes a record that a chart's range is to show: it stands there, or is what
 * such cells are calculated from. The figure of another month, in a row that the chart never showed, is no news.
 */
export function beginsShown(sheet: Sheet, { r2, c1, c2 }: Rect, edge: number, range: Pick<Rect, 'c1' | 'c2'>): boolean {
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
 * Whether a row above the records of a list holds its headings, whatever else was written there, such as a rate beside
 * them: it names all that some ranges add up, or something that the records calculate. Others may be numbers, as hours
 * and sizes are.
 */
export function namesCounted(
  sheet: Sheet,
  { r2: r, c1, c2 }: Rect,
  edge: number,
  ranges: readonly Pick<Rect, 'c1' | 'c2'>[],
): boolean {
  const isNumber = (c: number): boolean => typeof sheet.getValue(edge, c) === 'number'
  const isNamed = (c: number): boolean => typeof sheet.getValue(r, c) === 'string'
  const counted = ranges.flatMap(range => numbersFrom(range.c1, range.c2)).filter(isNumber)
  if (counted.length > 0 && counted.every(isNamed)) return true
  const calculated = cellsIn(sheet, { r1: edge, c1, r2: edge, c2 }).filter(({ isFormula }) => isFormula)
  return calculated.some(({ c }) => isNumber(c) && isNamed(c))
}
