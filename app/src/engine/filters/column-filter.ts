// What a filter shows of one column: the one test behind AutoFilters, the filter buttons of tables
// and slicers.
import {
  compareNumbers,
  compareTexts,
  decimalNumber,
  foldCase,
  isSameNumber,
  ORDER_TESTS,
  parseInput,
  toNum,
  withPlainBlanks,
} from '../core/index.ts'
import { formatValue, showsDays } from '../format/index.ts'
import { colorsShown } from '../rules/shown-color.ts'
import type { CellValue, CustomCriterion, FilterCriterion } from '../types.ts'
import { withWholeYear } from '../workbook/input.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { wildcardRegex } from './wildcard.ts'

/** The rows of a filter: r1 holds the headers, r2 is the last row tested. */
export interface FilterRows {
  r1: number
  r2: number
}

/** Whether a cell of the filtered column passes, by its value and row. */
export type ColumnTest = (value: CellValue, r: number) => boolean

interface ColumnNumbers {
  /** Ascending. */
  sorted: Float64Array
  mean: number
}

/** Numbers of filtered columns, as long as nothing on their sheet changes: every row is measured by them. */
const known = new WeakMap<Sheet, { stamp: number; columns: Map<string, ColumnNumbers> }>()

function columnNumbers(sheet: Sheet, c: number, rows: FilterRows): ColumnNumbers {
  const key = `${c}:${rows.r1}:${rows.r2}`
  const remembered = known.get(sheet)
  const found = remembered?.stamp === sheet.stamp ? remembered.columns.get(key) : undefined
  if (found) return found
  const numbers: number[] = []
  let sum = 0
  for (const [, , v] of sheet.iterValues({ r1: rows.r1 + 1, c1: c, r2: rows.r2, c2: c })) {
    if (typeof v !== 'number') continue
    numbers.push(v)
    sum += v
  }
  const column = { sorted: Float64Array.from(numbers).sort(), mean: numbers.length > 0 ? sum / numbers.length : 0 }
  // Reading may have computed formulas, so the stamp is taken afterwards.
  const columns = remembered?.stamp === sheet.stamp ? remembered.columns : new Map<string, ColumnNumbers>()
  known.set(sheet, { stamp: sheet.stamp, columns: columns.set(key, column) })
  return column
}

function topTest({ sorted }: ColumnNumbers, top: NonNullable<FilterCriterion['top']>): ColumnTest {
  const { length } = sorted
  const wanted = Math.floor(top.percent ? Math.max(1, (length * top.n) / 100) : top.n)
  const n = Math.min(wanted, length)
  if (!(n > 0)) return () => false
  const limit = sorted[top.bottom ? n - 1 : length - n]!
  return top.bottom ? v => typeof v === 'number' && v <= limit : v => typeof v === 'number' && v >= limit
}

/** Texts as custom comparisons see them: they are typed, in any letter case and with plain blanks. */
const asCompared = (text: string): string => withPlainBlanks(foldCase(text))

/** A cell as custom comparisons see it. */
type Comparison = (value: CellValue, text: string) => boolean

/** Comparisons by text; the operators that begin with "not" are their opposites. */
const TEXT = new Map<string, (text: string, part: string) => boolean>([
  ['begins', (text, part) => text.startsWith(part)],
  ['ends', (text, part) => text.endsWith(part)],
  ['contains', (text, part) => text.includes(part)],
])

/** Numbers may be written as in a cell: dates, percentages and amounts of money, too. A date means its whole day. */
function equals(written: string): Comparison {
  const number = decimalNumber(written.trim())
  if (number !== null) return (value, text) => isSame(value, number) || (typeof value !== 'number' && text === written)
  const lower = asCompared(written)
  const pattern = /[*?]/.test(written) ? wildcardRegex(withPlainBlanks(written)) : null
  const typed = parseInput(written)
  const isDay = Number.isInteger(typed.value) && showsDays(typed.fmt ?? null)
  return (value, text) => {
    if (text === lower || (pattern?.test(text) ?? false)) return true
    return isSame(value, typed.value) || (isDay && typeof value === 'number' && Math.floor(value) === typed.value)
  }
}

const isSame = (value: CellValue, other: CellValue): boolean =>
  typeof value === 'number' && typeof other === 'number' && isSameNumber(value, other)

function comparison(operator: string | null | undefined, written: string): Comparison {
  const lower = asCompared(written)
  const holds = ORDER_TESTS.get(operator)
  if (holds) {
    // Beside a number or a date, texts such as "free" are neither more nor less.
    const limit = written.trim() === '' ? null : toNum(written)
    if (typeof limit === 'number') return value => typeof value === 'number' && holds(compareNumbers(value, limit))
    return (value, text) => {
      if (typeof value === 'number') return limit === null && holds(compareNumbers(value, 0))
      return text !== '' && holds(compareTexts(text, lower))
    }
  }
  if (operator === 'eq') return equals(written)
  if (operator === 'ne') {
    const same = equals(written)
    return (value, text) => !same(value, text)
  }
  const part = TEXT.get(operator ?? '')
  if (part) return (_, text) => part(text, lower)
  const opposite = operator?.startsWith('not') ? TEXT.get(operator.slice(3).toLowerCase()) : undefined
  return opposite ? (_, text) => !opposite(text, lower) : () => true
}

/** The test of a custom criterion in a column that shows its numbers under a format. */
function customTest(custom: CustomCriterion, numFmt: string | undefined): Comparison {
  const compared = (operator: string | null | undefined, limit: unknown): Comparison => {
    const written = String(limit ?? '')
    return comparison(operator, ORDER_TESTS.has(operator) ? withWholeYear(written, numFmt) : written)
  }
  const first = compared(custom.op1, custom.v1)
  if (!custom.op2) return first
  const second = compared(custom.op2, custom.v2)
  return custom.join === 'or'
    ? (value, text) => first(value, text) || second(value, text)
    : (value, text) => first(value, text) && second(value, text)
}

/** The test of a filter's column `c`, for a pass over its rows. It holds until the sheet changes. */
export function columnFilter(sheet: Sheet, criterion: FilterCriterion, c: number, rows: FilterRows): ColumnTest {
  const shown = (value: CellValue, r: number) =>
    value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
  const { values, blanks = false, fill, top, avg, custom } = criterion
  if (values) {
    const texts = new Set(values)
    return (value, r) => {
      const text = shown(value, r)
      return text === '' ? blanks : texts.has(text)
    }
  }
  if (fill !== undefined) {
    const wanted = fill?.toLowerCase() ?? null
    const shownColor = colorsShown(sheet)
    return (_, r) => shownColor(r, c, 'fill') === wanted
  }
  if (top) return topTest(columnNumbers(sheet, c, rows), top)
  if (avg) {
    const { mean } = columnNumbers(sheet, c, rows)
    return value => typeof value === 'number' && (avg === 'above' ? value > mean : value < mean)
  }
  if (!custom) return () => true
  const test = customTest(custom, sheet.getStyle(rows.r1 + 1, c).numFmt)
  return (value, r) => test(value, asCompared(shown(value, r)))
}

/** Whether one cell passes a filter criterion. A pass over many rows makes its test once, with `columnFilter`. */
export const passFilter = (
  sheet: Sheet,
  criterion: FilterCriterion,
  value: CellValue,
  r: number,
  c: number,
  rows: FilterRows,
): boolean => columnFilter(sheet, criterion, c, rows)(value, r)
