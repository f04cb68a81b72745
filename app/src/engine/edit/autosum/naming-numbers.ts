// Numbers that only say what others are: the years, dates and rates that head columns, and the numbers of records.
import { lowerBound } from '../../core/filled-rows.ts'
import { isYear } from '../../core/index.ts'
import { isDateFormat, isPercentFormat, showsDays, showsTimes } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isOfScale } from '../lists/header-row.ts'
import { Line } from './line.ts'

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
  const numbers = sheet
    .iterValues({ ...line.listAround(r), r1: r + 1, r2: r + 1 })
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
  const { r2, c2 } = line.listAround(i)
  const last = line.isColumn ? r2 : c2
  let next = i + 1
  while (next < last && line.numberAt(next) === null) next++
  return next
}

/** The first row below one with a number: a name may stand between headings and their records, as that of a chapter. */
function recordBelow(line: Line, r: number): number {
  const list = line.listAround(r)
  const hasNumber = (row: number): boolean =>
    line.sheet.iterValues({ ...list, r1: row, r2: row }).some(([, , value]) => typeof value === 'number')
  let record = r + 1
  while (record < list.r2 && !hasNumber(record)) record++
  return record
}

/** Whether another percentage of a row stands over an amount, as the rate of a tax does. */
function isRateAmongRates(line: Line, { r, c }: CellPos, record: number): boolean {
  const { sheet } = line
  const isRate = (row: number, column: number): boolean => isPercentFormat(sheet.getStyle(row, column).numFmt)
  const isOverAmount = (column: number): boolean =>
    isRate(r, column) && typeof sheet.getValue(record, column) === 'number' && !isRate(record, column)
  return isRate(r, c) && line.filledIn(r).some(column => column !== c && isOverAmount(column))
}

/** Whether all that was typed into a row has something typed right above it, headings or another record: it is one, too. */
function isHeaded(line: Line, r: number): boolean {
  const { sheet } = line
  const isTyped = (row: number, c: number): boolean => sheet.getCell(row, c)?.isFormula === false
  const typed = line.filledIn(r).filter(c => isTyped(r, c))
  return r > 0 && typed[0] === line.listAround(r).c1 && typed.every(c => isTyped(r - 1, c))
}

/**
 * Whether the numbers of the record below are multiplied by one, as those of coins are by their value, or whether its
 * column holds the products. A record may as well be calculated from the one before, or from the first.
 */
function isFactor(line: Line, { r, c }: CellPos, record: number): boolean {
  const { sheet } = line
  return line.filledIn(record).some(column => {
    const tree = sheet.getCell(record, column)?.f
    const holdsProducts = column === c
    if (!tree || (holdsProducts && isHeaded(line, r))) return false
    const isIn = (node: Node, row: number): node is RefNode => node.t === 'ref' && node.r1 === row && node.r2 === row
    const isOver = ({ c1, c2 }: RefNode): boolean => c1 <= c && c <= c2
    const isHere = (node: Node): boolean => isIn(node, r) && isOver(node) && (node.ar1 || !holdsProducts)
    const isOfRecord = (node: Node): boolean => isIn(node, record) && (holdsProducts || isOver(node))
    return someNode(tree, node => {
      const isProduct = node.t === 'fn' && node.name === 'SUMPRODUCT'
      const factors = node.t === 'bin' && node.op === '*' ? [node.a, node.b] : isProduct ? node.args : []
      return factors.some(isHere) && factors.some(factor => someNode(factor, isOfRecord))
    })
  })
}

/**
 * Whether a number only says what those after it are: a date or a percentage above or before amounts, a
 * month, or one of several years.
 */
export function isHeading(line: Line, i: number): boolean {
  if (line.numberAt(i) === null) return false
  const { sheet, isColumn } = line
  const after = nextNumber(line, i)
  const [here, next] = [line.cellAt(i), line.numberAt(after) === null ? null : line.cellAt(after)]
  const formatOf = ({ r, c }: CellPos): string | undefined => sheet.getStyle(r, c).numFmt
  if (showsDays(formatOf(here))) return !next || !showsDays(formatOf(next))
  if (next && showsTimes(formatOf(here))) return !isDateFormat(formatOf(next))
  const record = isColumn ? recordBelow(line, here.r) : here.r
  if (isColumn && isFactor(line, here, record)) return true
  const isRate = (at: number): boolean => isPercentFormat(formatOf(line.cellAt(at)))
  // Zeros among percentages may be typed without %: what follows them tells.
  let telling = after
  while (line.numberAt(telling) === 0 && !isRate(telling)) telling++
  if (next && isRate(i) && !isRate(telling)) return true
  if (isColumn && !next && isRateAmongRates(line, here, record)) return true
  if (isColumn && isOfScale(sheet, here, record, line.listAround(here.r), isHeaded(line, here.r))) return true
  const row = { ...line.listAround(i), r1: here.r, r2: here.r, c2: here.c }
  const isFirst = !isColumn && sheet.iterValues(row)[0]?.[1] === i
  if (isFirst && isNumbered(sheet, here.r, i) && !isNumbered(sheet, here.r, i + 1)) return true
  return isYearAmongTexts(line, here) || (isYearInSeries(line, here) && !(next && isYearInSeries(line, next)))
}

/** Some cells without the rows and columns before the numbers that only say what these are: texts, dates and years. */
export function withoutHeadings(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect {
  const isOfHeadings = (isColumn: boolean, cells: Rect): boolean => {
    const values = sheet.iterValues(cells)
    const isName = ([r, c, value]: (typeof values)[0]): boolean => {
      if (typeof value === 'string') return !sheet.getCell(r, c)?.isFormula
      return isHeading(new Line(sheet, isColumn, isColumn ? c : r), isColumn ? r : c)
    }
    return values.length > 0 && values.every(isName)
  }
  let [top, left] = [r1, c1]
  while (top < r2 && isOfHeadings(true, { r1: top, c1, r2: top, c2 })) top++
  while (left < c2 && isOfHeadings(false, { r1: top, c1: left, r2, c2: left })) left++
  return { r1: top, c1: left, r2, c2 }
}
