// Changing a defined name: the formulas that use it go on meaning the same.
import { inCapitals } from '../core/index.ts'
import { FUNCS } from '../evaluate/registry.ts'
import { mapAst } from '../parser/index.ts'
import type { Node } from '../types.ts'
import { type DefinedName, defineName, deleteName, type NameEntry, nameKey, rewriteNames } from './names.ts'
import { mapRuleFormulas } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

type Call = Extract<Node, { t: 'fn' }>

const isNamed = (node: Node | undefined, key: string): boolean =>
  node?.t === 'name' && node.sheet === undefined && node.name.toLowerCase() === key

/** Whether an argument of a LET or LAMBDA sees a variable of that name, or declares it. */
function seesVariable({ name: fn, args }: Call, place: number, key: string): boolean {
  if (fn === 'LAMBDA') return args.slice(0, -1).some(arg => isNamed(arg, key))
  if (fn !== 'LET') return false
  const declared = args.findIndex((arg, i) => i % 2 === 0 && i < args.length - 1 && isNamed(arg, key))
  // The value of a variable is computed before its name counts.
  return declared >= 0 && place >= declared && place !== declared + 1
}

/** Gives a defined name other words, another scope, formula or comment. Throws, as defining one does. */
export function changeName(wb: Workbook, old: DefinedName, entry: NameEntry): void {
  const { name, formula, sheet = null, comment = '' } = entry
  defineName(wb, name, formula, sheet, comment)
  if (nameKey(name, sheet) === nameKey(old.name, old.sheet)) return

  const key = old.name.toLowerCase()
  /** A formula of a sheet, or of none. */
  const rewrite = (tree: Node, host: Sheet | null): Node =>
    mapAst(tree, node => {
      if (node.t === 'name' && node.name.toLowerCase() === key) {
        const on = node.sheet === undefined ? host : wb.getSheet(node.sheet)
        if (wb.getName(key, on) !== old) return node
        const { gaps } = node
        return { t: 'name', name, ...(sheet && sheet !== host && { sheet: sheet.name }), ...(gaps && { gaps }) }
      }
      if (node.t !== 'fn') return null
      const isCall = node.name.toLowerCase() === key && !FUNCS.has(node.name) && wb.getName(key, host) === old
      const args = node.args.map((arg, i) => (seesVariable(node, i, key) ? arg : rewrite(arg, host)))
      if (!isCall && args.every((arg, i) => arg === node.args[i])) return node
      return isCall ? { ...node, name: inCapitals(name), label: name, args } : { ...node, args }
    })
  wb.forEachFormula(cell => {
    const tree = rewrite(cell.f!, cell.sheet)
    if (tree !== cell.f) wb.rewriteFormula(cell, tree)
  })
  rewriteNames(wb, (tree, own) => rewrite(tree, own.sheet))
  for (const own of wb.sheets) mapRuleFormulas(own, tree => rewrite(tree, own))
  deleteName(wb, old.name, old.sheet)
}
