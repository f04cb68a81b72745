// Which values pass a filter: those whose shown text is listed or isn't, or those that meet a condition.

import { decimalNumber, isErr, numToText } from '../../../core/index.ts'
import type { CellValue } from '../../../types.ts'
import type { ColumnType, FilterOp, FilterParameters } from '../../../workbook/query-records.ts'
import { convert, isBlank, shower, shown } from '../query-values.ts'

type Passes = (value: CellValue) => boolean

/** Two numbers whose difference is beyond the digits that cells show are equal. */
const difference = (a: number, b: number): number => (Math.abs(a - b) <= 1e-14 * Math.abs(a) ? 0 : a - b)

const ORDERS: { readonly [op in FilterOp]?: (difference: number) => boolean } = {
  eq: d => d === 0,
  ne: d => d !== 0,
  gt: d => d > 0,
  ge: d => d >= 0,
  lt: d => d < 0,
  le: d => d <= 0,
}

const TEXTS: { readonly [op in FilterOp]?: (text: string, wanted: string) => boolean } = {
  begins: (text, wanted) => text.startsWith(wanted),
  notBegins: (text, wanted) => !text.startsWith(wanted),
  ends: (text, wanted) => text.endsWith(wanted),
  notEnds: (text, wanted) => !text.endsWith(wanted),
  contains: (text, wanted) => text.includes(wanted),
  notContains: (text, wanted) => !text.includes(wanted),
}

const plainText = (value: CellValue | undefined): string =>
  typeof value === 'number' ? numToText(value) : shown(value, 'any')

/** Types that leave nothing of a text away: 2 is less than 2.5, also in a column of whole numbers. */
const READ_AS: { readonly [type in ColumnType]?: ColumnType } = {
  any: 'number',
  text: 'number',
  whole: 'number',
  date: 'datetime',
}

/** What numbers of a column are compared with: the number that the text stands for there, or null. */
function numberOf(arg: CellValue | undefined, type: ColumnType): number | null {
  if (typeof arg !== 'string') return typeof arg === 'number' ? arg : null
  const number = arg.trim() === '' ? null : convert(arg, READ_AS[type] ?? type)
  return typeof number === 'number' ? number : null
}

/** The test that an operator with its argument makes of the values of a column. Texts compare in any letter case. */
function filterTest(type: ColumnType, op: FilterOp, arg?: CellValue): Passes {
  if (op === 'null') return value => isBlank(value)
  if (op === 'notNull') return value => !isBlank(value)
  const number = numberOf(arg, type)
  const wanted = plainText(arg).toLowerCase()
  const show = shower(type)

  const compare = ORDERS[op]
  if (compare) {
    const isEquality = op === 'eq' || op === 'ne'
    return value => {
      if (isErr(value)) return false
      if (typeof value === 'number') {
        if (number !== null) return compare(difference(value, number))
        return isEquality && compare(show(value).toLowerCase() === wanted ? 0 : 1)
      }
      const text = show(value).toLowerCase()
      if (isEquality) return compare(text === wanted ? 0 : 1)
      if (text === '') return false
      if (number !== null && type !== 'text') {
        // Beside a number or a date, a text counts as the one that it says; other texts are neither more nor less.
        const own = numberOf(value, type)
        return own !== null && compare(difference(own, number))
      }
      return compare(text < wanted ? -1 : text > wanted ? 1 : 0)
    }
  }
  const test = TEXTS[op]
  if (!test) return value => !isErr(value)
  /** A number may be written in another way than the column shows it: 1,250 or 2024-01-31. */
  const asShown = number === null || decimalNumber(wanted) !== null ? wanted : show(number).toLowerCase()
  return value => {
    if (isErr(value)) return false
    const text = show(value).toLowerCase()
    if (typeof value !== 'number' || asShown === wanted) return test(text, wanted)
    return op.startsWith('not') ? test(text, wanted) && test(text, asShown) : test(text, wanted) || test(text, asShown)
  }
}

export const testFilter = (value: CellValue, type: ColumnType, op: FilterOp, arg?: CellValue): boolean =>
  filterTest(type, op, arg)(value)

/** The whole test of a filter step on the values of its column. */
export function passesFilter(type: ColumnType, filter: FilterParameters): Passes {
  const { values, except, blanks, op, value, op2, value2, join } = filter
  if (values || except || op === undefined) {
    const listed = new Set(values ?? except)
    const stays = values !== undefined || except === undefined
    const show = shower(type)
    return value => (isBlank(value) ? blanks === true : listed.has(show(value)) === stays)
  }
  const first = filterTest(type, op, value)
  if (op2 === undefined) return first
  const second = filterTest(type, op2, value2)
  return join === 'or' ? value => first(value) || second(value) : value => first(value) && second(value)
}
