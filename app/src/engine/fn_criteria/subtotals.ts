// SUBTOTAL and AGGREGATE: another function's result over the rows that show, without counting twice
// what other subtotals have already added up.
import { ERR, isErr, Matrix, RangeRef } from '../core/index.ts'
import { def, num, toMatrix } from '../evaluate/services.ts'
import type { Value } from '../types.ts'

/** What is left out of the cells that a total reads. */
interface LeftOut {
  /** Rows hidden by a filter. */
  filtered: boolean
  /** Rows hidden by hand. */
  hidden: boolean
  /** Cells that are subtotals themselves. */
  subtotals: boolean
}

/** The values of a reference without what is left out; null when no row is left. */
function remaining(ref: RangeRef, { filtered, hidden, subtotals }: LeftOut): Matrix | null {
  const part = ref.clipped()
  if (!part) return null
  const { sheet, r1, r2, c1, cols } = part
  const rows: Value[][] = []
  for (let r = r1; r <= r2; r++) {
    if ((filtered && sheet.isRowFiltered(r)) || (hidden && sheet.isRowHidden(r))) continue
    rows.push(
      Array.from({ length: cols }, (_, c) =>
        subtotals && sheet.isSubtotalCell(r, c1 + c) ? null : sheet.getValue(r, c1 + c),
      ),
    )
  }
  return rows.length > 0 ? new Matrix(rows) : null
}

/** Functions of SUBTOTAL, by their number from 1 on. */
const SUBTOTAL = ['AVERAGE', 'COUNT', 'COUNTA', 'MAX', 'MIN', 'PRODUCT', 'STDEV', 'STDEVP', 'SUM', 'VAR', 'VARP']

def(
  'SUBTOTAL',
  ([code, ...data], ctx) => {
    const number = num(code)
    if (isErr(number)) return number
    const name = SUBTOTAL[(number % 100) - 1]
    if (name === undefined) return ERR.VALUE
    const leftOut = { filtered: true, hidden: number > 100, subtotals: true }
    const args = data.flatMap(v => (v instanceof RangeRef ? (remaining(v, leftOut) ?? []) : v))
    return ctx.callByName(name, args)
  },
  { min: 2 },
)

/** Functions of AGGREGATE, by their number from 1 on. */
const AGGREGATE = [
  'AVERAGE',
  'COUNT',
  'COUNTA',
  'MAX',
  'MIN',
  'PRODUCT',
  'STDEV.S',
  'STDEV.P',
  'SUM',
  'VAR.S',
  'VAR.P',
  'MEDIAN',
  'MODE.SNGL',
  'LARGE',
  'SMALL',
  'PERCENTILE.INC',
  'QUARTILE.INC',
  'PERCENTILE.EXC',
  'QUARTILE.EXC',
]
/** The first function that takes one array and a number k. */
const FIRST_WITH_K = 14

/** What each option of AGGREGATE leaves out: hidden rows, errors, other subtotals. */
const OPTIONS: readonly { hidden: boolean; errors: boolean; subtotals: boolean }[] = Array.from(
  { length: 8 },
  (_, option) => ({ hidden: option % 2 === 1, errors: (option & 2) !== 0, subtotals: option < 4 }),
)
const NOTHING = OPTIONS[4]!

def(
  'AGGREGATE',
  ([code, option, ...data], ctx) => {
    const number = num(code)
    const name = typeof number === 'number' ? AGGREGATE[number - 1] : undefined
    if (name === undefined) return ERR.VALUE
    const chosen = num(option)
    const { hidden, errors, subtotals } = (typeof chosen === 'number' && OPTIONS[chosen]) || NOTHING
    const read = (v: Value): Matrix => {
      const m =
        v instanceof RangeRef
          ? (remaining(v, { filtered: hidden, hidden, subtotals }) ?? new Matrix([[null]]))
          : toMatrix(v)
      return errors ? m.map(element => (isErr(element) ? null : element)) : m
    }
    const args = typeof number === 'number' && number >= FIRST_WITH_K ? [read(data[0]), data[1]] : data.map(read)
    return ctx.callByName(name, args)
  },
  { min: 3 },
)
