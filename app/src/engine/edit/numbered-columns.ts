// Formulas that take a column of a range by its number, such as VLOOKUP(A2,Prices!A:D,3). References follow when
// columns come or go; numbers don't.
import { isErr } from '../core/index.ts'
import { someNode } from '../parser/index.ts'
import { resolveSref } from '../tables/resolve.ts'
import type { Node } from '../types.ts'
import { type Cell, formulasOf } from '../workbook/cell.ts'
import type { Formula } from '../workbook/formula.ts'
import { cellsMeant, sheetOf } from '../workbook/formula-references.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** Where functions have the range and the number; CHOOSECOLS may have further numbers behind it. */
const ARGUMENTS = new Map([
  ['VLOOKUP', { range: 1, number: 2 }],
  ['INDEX', { range: 0, number: 2 }],
  ['SORT', { range: 0, number: 1 }],
  ['CHOOSECOLS', { range: 0, number: 1 }],
])
/** Functions whose result has the columns of their first argument. */
const KEEP_COLUMNS: ReadonlySet<string> = new Set(['FILTER', 'SORT', 'SORTBY', 'UNIQUE'])

interface Columns {
  readonly sheet: Sheet | null
  readonly c1: number
  readonly c2: number
}

/** The columns that an argument means; null when only a calculation tells. */
function columnsOf(cell: Cell, node: Node | undefined): Columns | null {
  const { wb } = cell.sheet
  if (node?.t === 'fn') return KEEP_COLUMNS.has(node.name) ? columnsOf(cell, node.args[0]) : null
  if (node?.t === 'name') {
    const named = wb.getName(node.name, sheetOf(node, cell.sheet))?.ast
    return named?.t === 'ref' ? columnsOf(cell, named) : null
  }
  if (node?.t === 'sref') {
    const area = resolveSref(wb, node, cell.sheet, cell.r, cell.c)
    return isErr(area) ? null : area
  }
  return node?.t === 'ref' ? cellsMeant(node, cell.sheet) : null
}

/**
 * The formulas that read another column than before because some came or went at a place of a sheet,
 * inside their range. Ask afterwards.
 */
export function misledByNumber(sheet: Sheet, at: number): Cell[] {
  const isMisled = (cell: Cell, node: Node): boolean => {
    const places = node.t === 'fn' ? ARGUMENTS.get(node.name) : undefined
    if (node.t !== 'fn' || !places) return false
    const end = node.name === 'CHOOSECOLS' ? node.args.length : places.number + 1
    const most = node.args
      .slice(places.number, end)
      .reduce((max, arg) => (arg.t === 'num' ? Math.max(max, arg.v) : max), 0)
    const range = most > 0 ? columnsOf(cell, node.args[places.range]) : null
    return range?.sheet === sheet && range.c1 < at && range.c2 >= at && range.c1 + most - 1 >= at
  }
  // The cells of a column share their formula.
  const known = new Map<Formula, boolean>()
  return formulasOf(sheet.wb.sheets).filter(cell => {
    const formula = cell.formula!
    let answer = known.get(formula)
    if (answer === undefined) {
      answer = someNode(formula.tree, node => isMisled(cell, node))
      known.set(formula, answer)
    }
    return answer
  })
}
