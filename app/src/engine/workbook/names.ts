// Defined names: a name for a formula, for the whole workbook or for one sheet.
import { quoteSheet, remembering } from '../core/index.ts'
import { FUNCS } from '../evaluate/registry.ts'
import { moveNameAst, parse, print, someNode } from '../parser/index.ts'
import { bindTableNames } from '../tables/index.ts'
import type { Node } from '../types.ts'
import { type Cell, formulasOf } from './cell.ts'
import type { Formula } from './formula.ts'
import { reindexCells } from './indexing.ts'
import type { Sheet } from './sheet.ts'
import type { Workbook } from './workbook.ts'

export interface DefinedName {
  /** As first written. */
  name: string
  /** Printed formula without "=", as cell A1 sees it: relative references move with the cell that uses the name. */
  formula: string
  ast: Node
  /** The sheet it belongs to; null for the whole workbook. */
  sheet: Sheet | null
  comment: string
  /** Formulas may use it, but no list shows it: other programs keep data of theirs in such names. */
  hidden?: boolean
}

/** The names that people see. */
export const shownNames = (wb: Workbook): DefinedName[] => [...wb.names.values()].filter(({ hidden }) => !hidden)

/** Key of a name in the workbook's table: a sheet's own name stands behind the sheet's. */
export const nameKey = (name: string, sheet: Sheet | null): string =>
  sheet ? `${sheet.name.toLowerCase()}!${name.toLowerCase()}` : name.toLowerCase()

/**
 * Whether a text may name a formula. Letters of every script count, except the few before À that formulas can't hold.
 */
export const validName = (name: string): boolean =>
  name.length <= 255 &&
  /^[\p{L}_\\][\p{L}\p{M}\p{N}_.]*$/u.test(name) &&
  !/[\x80-\xbf]/.test(name) &&
  !/^[A-Za-z]{1,3}\d+$/.test(name) &&
  // Cells in the other notation, such as R2C or R1C1.
  !/^(?:R\d*C\d*|R|C|TRUE|FALSE)$/i.test(name)

/** The name as a sheet sees it: its own first, then the workbook's. */
export function getName(wb: Workbook, name: string, sheet: Sheet | null | undefined): DefinedName | null {
  if (wb.names.size === 0) return null
  return (sheet && wb.names.get(nameKey(name, sheet))) ?? wb.names.get(nameKey(name, null)) ?? null
}

export function defineName(wb: Workbook, name: string, formula: string, sheet: Sheet | null, comment: string): void {
  if (defineNames(wb, [{ name, formula, sheet, comment }]) === 0) {
    throw new Error('The name that you entered is not valid.')
  }
}

/** A name as formulas of a sheet have to call it. */
export const nameSeenFrom = (sheet: Sheet, defined: DefinedName): string =>
  defined.sheet && defined.sheet !== sheet ? `${quoteSheet(defined.sheet.name)}!${defined.name}` : defined.name

/**
 * A name's formula, without "=", as it is shown to someone in a cell: its relative references as that cell sees them.
 */
export const nameFormulaAt = ({ ast }: DefinedName, r: number, c: number): string => print(moveNameAst(ast, r, c))

/** A formula that was written for a name in a cell, as `defineName` takes it. Throws ParseError. */
export const nameFormulaFrom = (formula: string, r: number, c: number): string =>
  print(moveNameAst(parse(formula), -r, -c))

export interface NameEntry {
  name: string
  /** With or without "=". */
  formula: string
  sheet?: Sheet | null
  comment?: string
}

/** Defines many names at once, leaving out those that no formula could use; returns how many were defined. */
export function defineNames(wb: Workbook, entries: readonly NameEntry[]): number {
  const usable = entries.filter(({ name }) => validName(name))
  for (const { name, formula, sheet = null, comment = '' } of usable) {
    const ast = bindTableNames(parse(formula), wb, sheet)
    wb.names.set(nameKey(name, sheet), { name, formula: print(ast), ast, sheet, comment })
  }
  if (usable.length > 0) namesChanged(wb)
  return usable.length
}

export function deleteName(wb: Workbook, name: string, sheet: Sheet | null): void {
  wb.names.delete(nameKey(name, sheet))
  namesChanged(wb)
}

/** Files a sheet's own names under the name that the sheet has now. */
export function refileNames(wb: Workbook, sheet: Sheet): void {
  for (const [key, defined] of [...wb.names]) {
    const now = nameKey(defined.name, defined.sheet)
    if (defined.sheet !== sheet || key === now) continue
    wb.names.delete(key)
    wb.names.set(now, defined)
  }
}

/** Passes the formula of every defined name through `rewrite`; true when any is another one now. */
export function rewriteNames(wb: Workbook, rewrite: (tree: Node, defined: DefinedName) => Node): boolean {
  let isChanged = false
  for (const defined of wb.names.values()) {
    const { name, sheet, ast, formula } = defined
    const tree = rewrite(ast, defined)
    if (tree === ast) continue
    wb.journal?.push({ name, scope: sheet?.uid ?? null, tree: ast, formula })
    defined.ast = tree
    defined.formula = print(tree)
    isChanged = true
  }
  return isChanged
}

/**
 * Formulas that find something by a name: a defined name, a function that the library lacks, a sheet with one of
 * these names, or their place among the sheets.
 */
export function formulasByName(wb: Workbook, sheetNames: readonly string[] = []): Cell[] {
  const wanted = new Set(sheetNames.map(name => name.toLowerCase()))
  const goesByName = (node: Node): boolean => {
    if (node.t === 'name') return true
    if (node.t === 'fn') return !FUNCS.has(node.name) || node.name === 'SHEET' || node.name === 'SHEETS'
    return node.t === 'ref' && node.sheet !== undefined && wanted.has(node.sheet.toLowerCase())
  }
  // Asked once of a formula that many cells share.
  const isFound = remembering((formula: Formula) => someNode(formula.tree, goesByName))
  return formulasOf(wb.sheets).filter(cell => cell.formula && isFound(cell.formula))
}

/**
 * Brings the workbook up to date after a defined name, or sheets with these names, came, went or were renamed.
 * Only formulas that go by names can read anything else than before.
 */
export function namesChanged(wb: Workbook, sheetNames: readonly string[] = []): void {
  // Circles take a step with every complete calculation.
  if (wb.calcMode === 'manual' || wb.circular || wb.iterative.enabled) {
    wb.fullRecalc()
    return
  }
  const formulas = formulasByName(wb, sheetNames)
  reindexCells(wb, formulas)
  for (const cell of formulas) {
    cell.dirty = true
    wb.pendingDirty(cell)
  }
  wb.recalc()
}
