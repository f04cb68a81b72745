// The calls in a formula as they were typed, for dialogs that change one of them.
import { CATALOG } from '../../../engine/functions/catalog/index.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'

/** A call within a formula. */
export interface TypedCall {
  name: string
  args: readonly string[]
  /** What stands before the function's name, with the "=", and behind its last parenthesis. */
  before: string
  after: string
}

const OPEN = '([{'
const CLOSED = ')]}'

/** Calls `see` with each character that is neither in a text nor in the name of a sheet, until it returns true. */
function walk(formula: string, from: number, see: (char: string, i: number) => boolean): void {
  let quote = ''
  for (let i = from; i < formula.length; i++) {
    const char = formula[i]!
    if (quote) {
      if (char === quote) quote = ''
    } else if (char === '"' || char === "'") quote = char
    else if (see(char, i)) return
  }
}

/** Reads the arguments behind an opening parenthesis, and the place of the closing one. */
function argumentsFrom(formula: string, from: number): { args: string[]; end: number } | null {
  const args: string[] = []
  let depth = 0
  let start = from
  let end = -1
  walk(formula, from, (char, i) => {
    if (depth === 0 && (char === ',' || char === ')')) {
      args.push(formula.slice(start, i).trim())
      start = i + 1
      if (char === ')') end = i
    } else if (OPEN.includes(char)) depth++
    else if (CLOSED.includes(char)) depth--
    return end >= 0
  })
  return end < 0 ? null : { args: args.length === 1 && args[0] === '' ? [] : args, end }
}

/** The first call of a worksheet function in a cell's formula; null without one. */
export function firstCall(cell: Pick<Cell, 'input' | 'isFormula'> | undefined): TypedCall | null {
  const formula = cell?.isFormula ? String(cell.input) : ''
  let found: TypedCall | null = null
  walk(formula, 0, (char, i) => {
    const name = char === '(' ? /[\p{L}_][\p{L}\p{N}_.]*$/u.exec(formula.slice(0, i))?.[0] : undefined
    const read = name && CATALOG.has(name.toUpperCase()) ? argumentsFrom(formula, i + 1) : null
    if (name && read) {
      const before = formula.slice(0, i - name.length)
      found = { name: name.toUpperCase(), args: read.args, before, after: formula.slice(read.end + 1) }
    }
    return found !== null
  })
  return found
}
