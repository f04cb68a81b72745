// Formulas of files that call functions of their workbook's own macros: they show their saved values until the macros
// may run. The bar about macros says enough of them.
import { FUNCS } from '../../evaluate/index.ts'
import { isElsewhere, isKept, keptFormula, someNode } from '../../parser/index.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { proceduresOf } from '../code/index.ts'

/** Whether all formulas that keep their values would be computed if the workbook's macros ran. */
export function waitOnlyForMacros(wb: Workbook): boolean {
  const modules = wb.vba?.modules.filter(({ kind }) => kind === 'std') ?? []
  const own = new Set(modules.flatMap(({ code }) => proceduresOf(code).map(({ name }) => name.toUpperCase())))
  if (own.size === 0) return false
  let isOnly = true
  wb.forEachFormula(({ f }) => {
    if (!isOnly || !f || !isKept(f)) return
    const formula = keptFormula(f)
    isOnly =
      formula.t !== 'str' &&
      !someNode(formula, node => {
        if (node.t === 'fn') return !FUNCS.has(node.name) && !own.has(node.name) && !wb.getName(node.name)
        return (node.t === 'ref' || node.t === 'name') && isElsewhere(node.sheet)
      })
  })
  return isOnly
}
