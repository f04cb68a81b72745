// Numbers that are typed between a list and its totals, in a row or column inserted there: the totals go on reading
// what they read before, and whoever typed thinks that they are complete.
import { colToName } from '../../../engine/core/index.ts'
import type { RefNode } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

const TOTALS: ReadonlySet<string> = new Set(['SUM', 'SUBTOTAL', 'AVERAGE', 'COUNT', 'COUNTA', 'MAX', 'MIN'])

/** Says which totals right below or beside a number end just before it; null when none does. */
export function leftOut(sheet: Sheet, r: number, c: number): string | null {
  if (typeof sheet.getValue(r, c) !== 'number') return null
  const reads = (row: number, col: number, isMissed: (ref: RefNode) => boolean): boolean => {
    const formula = sheet.getCell(row, col)?.f
    if (formula?.t !== 'fn' || !TOTALS.has(formula.name)) return false
    const refs = formula.args.filter(arg => arg.t === 'ref')
    return refs.some(ref => !ref.deleted && ref.kind === 'range' && ref.sheet === undefined && isMissed(ref))
  }
  if (reads(r + 1, c, ref => ref.r2 === r - 1 && ref.c1 === c && ref.c2 === c)) {
    return `The totals in row ${r + 2} don't include row ${r + 1}.`
  }
  if (reads(r, c + 1, ref => ref.c2 === c - 1 && ref.r1 === r && ref.r2 === r)) {
    return `The totals in column ${colToName(c + 1)} don't include column ${colToName(c)}.`
  }
  return null
}
