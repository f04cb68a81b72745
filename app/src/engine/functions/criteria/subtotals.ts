// SUBTOTAL and AGGREGATE: another function's result over the rows that show, without counting twice
// what other subtotals have already added up.
import { ERR, isErr, RangeRef } from '../../core/index.ts'
import { FIRST_WITH_K, MOST_OF_SUBTOTAL, NUMBERED_FUNCTIONS } from '../../core/numbered-functions.ts'
import { def, num, PartialRef, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** What is left out of the cells that a total reads. */
interface LeftOut {
  /** Rows hidden by a filter. */
  filtered: boolean
  /** Rows hidden by hand or by a filter. */
  hidden: boolean
  /** Cells that are subtotals themselves. */
  subtotals: boolean
  errors: boolean
}

/** A reference as the function behind a total gets it. */
function seen(ref: RangeRef, leftOut: LeftOut): PartialRef {
  const { filtered, hidden, subtotals, errors } = leftOut
  const { sheet } = ref
  const cells = {
    getValue: (r: number, c: number) => {
      if ((filtered && sheet.isRowFiltered(r)) || (hidden && sheet.isRowHidden(r))) return null
      if (subtotals && sheet.isSubtotalCell(r, c)) return null
      const value = sheet.getValue(r, c)
      return errors && isErr(value) ? null : value
    },
    eachPosition: sheet.eachPosition.bind(sheet),
  }
  return new PartialRef(ref, cells, JSON.stringify(leftOut))
}

def(
  'SUBTOTAL',
  ([code, ...data], ctx) => {
    const number = num(code)
    if (isErr(number)) return number
    const name = NUMBERED_FUNCTIONS[(number % 100) - 1]
    if (name === undefined || number % 100 > MOST_OF_SUBTOTAL) return ERR.VALUE
    const leftOut = { filtered: true, hidden: number > 100, subtotals: true, errors: false }
    return ctx.callByName(
      name,
      data.map(v => (v instanceof RangeRef ? seen(v, leftOut) : v)),
    )
  },
  { min: 2, lift: [0], eachReference: true },
)

/** What each option of AGGREGATE leaves out. */
const OPTIONS: readonly LeftOut[] = Array.from({ length: 8 }, (_, option) => ({
  filtered: false,
  hidden: option % 2 === 1,
  subtotals: option < 4,
  errors: (option & 2) !== 0,
}))
const NOTHING = OPTIONS[4]!

def(
  'AGGREGATE',
  ([code, option, ...data], ctx) => {
    const number = num(code)
    const name = typeof number === 'number' ? NUMBERED_FUNCTIONS[number - 1] : undefined
    if (name === undefined) return ERR.VALUE
    const chosen = num(option)
    const leftOut = (typeof chosen === 'number' && OPTIONS[chosen]) || NOTHING
    const read = (v: Value): Value => {
      if (v instanceof RangeRef) return seen(v, leftOut)
      return leftOut.errors ? toMatrix(v).map(element => (isErr(element) ? null : element)) : toMatrix(v)
    }
    const withK = typeof number === 'number' && number >= FIRST_WITH_K
    return ctx.callByName(name, withK ? [read(data[0]), data[1]] : data.map(read))
  },
  { min: 3, lift: [0], eachReference: true },
)
