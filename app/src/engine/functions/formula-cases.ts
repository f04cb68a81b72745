// Tables of formulas and what they show, for tests: a small sheet is filled in once, every formula is
// typed into one cell of it, and whatever comes out differently is listed.
import { isErr, Matrix, XLError } from '../core/index.ts'
import { Workbook } from '../index.ts'
import type { CellValue, Value } from '../types.ts'

/** What a cell is typed or shows: errors as their codes, blanks as null. */
type Shown = number | string | boolean | null
/** A formula and its value; an array that spills row by row. */
export type FormulaCase = readonly [formula: string, expected: Shown | readonly (readonly Shown[])[]]

/** Where the formulas stand: K20. The cells of a table end above it and to its left. */
const AT = { r: 19, c: 10 }

/** A workbook whose first sheet holds rows of typed texts and values from A1 on. */
export function filledWorkbook(rows: readonly (readonly Shown[])[]): Workbook {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.batch(() => {
    for (const [r, row] of rows.entries()) {
      for (const [c, typed] of row.entries()) if (typed !== null) wb.setInput(sheet, r, c, typed)
    }
  })
  return wb
}

const shown = (v: Value | CellValue): string =>
  v instanceof XLError ? v.code : typeof v === 'string' && !v.startsWith('#') ? JSON.stringify(v) : String(v)

function same(actual: Value, expected: Shown, digits: number): boolean {
  if (isErr(actual)) return actual.code === expected
  if (typeof actual !== 'number' || typeof expected !== 'number') return actual === expected
  return actual === expected || (digits < 17 && actual.toPrecision(digits) === expected.toPrecision(digits))
}

/** What the formulas of a table show differently from what it says, one line for each. */
export function mismatches(rows: readonly (readonly Shown[])[] | Workbook, cases: readonly FormulaCase[], digits = 17) {
  const wb = rows instanceof Workbook ? rows : filledWorkbook(rows)
  const sheet = wb.sheets[0]!
  const out: string[] = []
  for (const [formula, expected] of cases) {
    const { result } = wb.setInput(sheet, AT.r, AT.c, formula)
    const actual = result instanceof Matrix ? result.data : [[result]]
    const wanted = typeof expected === 'object' && expected !== null ? expected : [[expected]]
    const equal =
      actual.length === wanted.length &&
      wanted.every((row, r) => {
        const line = actual[r]!
        return line.length === row.length && row.every((v, c) => same(line[c], v, digits))
      })
    const text = (data: readonly (readonly Value[])[]) => data.map(row => row.map(shown).join(', ')).join('; ')
    if (!equal) out.push(`${formula} is ${text(actual)}, not ${text(wanted)}`)
  }
  wb.setInput(sheet, AT.r, AT.c, null)
  return out
}
