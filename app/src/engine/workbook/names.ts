// Defined names: a name for a formula, for the whole workbook or for one sheet.
import { parse, print } from '../parser/index.ts'
import type { Node } from '../types.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

export interface DefinedName {
  /** As first written. */
  name: string
  /** Printed formula without "=". */
  formula: string
  ast: Node
  /** The sheet it belongs to; null for the whole workbook. */
  sheet: Sheet | null
  comment: string
}

/** Key of a name in the workbook's table: a sheet's own name stands behind the sheet's. */
export const nameKey = (name: string, sheet: Sheet | null): string =>
  sheet ? `${sheet.name.toLowerCase()}!${name.toLowerCase()}` : name.toLowerCase()

/** Whether a text may name a formula. */
export const validName = (name: string): boolean =>
  /^[A-Za-z_\\][A-Za-z0-9_.]*$/.test(name) && !/^[A-Za-z]{1,3}\d+$/.test(name) && !/^(?:R|C|RC|TRUE|FALSE)$/i.test(name)

/** The name as a sheet sees it: its own first, then the workbook's. */
export function getName(wb: Workbook, name: string, sheet: Sheet | null | undefined): DefinedName | null {
  if (wb.names.size === 0) return null
  return (sheet && wb.names.get(nameKey(name, sheet))) ?? wb.names.get(nameKey(name, null)) ?? null
}

export function defineName(wb: Workbook, name: string, formula: string, sheet: Sheet | null, comment: string): void {
  if (!validName(name)) throw new Error('The name that you entered is not valid.')
  const ast = parse(formula)
  wb.names.set(nameKey(name, sheet), { name, formula: print(ast), ast, sheet, comment })
  wb.fullRecalc()
}

export function deleteName(wb: Workbook, name: string, sheet: Sheet | null): void {
  wb.names.delete(nameKey(name, sheet))
  wb.fullRecalc()
}
