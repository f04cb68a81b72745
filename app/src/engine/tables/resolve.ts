// Finds the cells that a structured reference means, seen from the cell whose formula holds it.
import { ERR, type XLError } from '../core/index.ts'
import { isWorksheetFunction } from '../parser/tokenizer.ts'
import { mapAst, mapSrefs, someNode } from '../parser/walk.ts'
import type { Node, SheetRect, SrefItem, SrefNode, Table } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'
import type { Workbook } from '../workbook/workbook.ts'
import { colIndex, dataR1, dataR2, tableAt } from './table.ts'

/** First and last row of the named parts of a table, null when it lacks one of them. */
function partRows(t: Table, items: readonly SrefItem[]): [number, number] | null {
  if (items.includes('#All')) return [t.r1, t.r2]
  const headers = items.includes('#Headers')
  const totals = items.includes('#Totals')
  const data = items.includes('#Data') || items.length === 0
  if ((headers && !t.header) || (totals && !t.totals)) return null
  return [headers ? t.r1 : data ? dataR1(t) : t.r2, totals ? t.r2 : data ? dataR2(t) : t.r1]
}

/**
 * The rectangle a structured reference means to a formula in the given cell; row and column are -1
 * where there is no cell. #REF! when the table or a part is missing, #VALUE! for "this row" outside
 * the data rows.
 */
export function resolveSref(
  wb: Workbook,
  node: SrefNode,
  hostSheet: Sheet,
  hostRow: number,
  hostCol: number,
): SheetRect | XLError {
  if (node.deleted) return ERR.REF
  const found = node.table === undefined ? null : wb.getTable(node.table)
  const sheet = found ? found.sheet : hostSheet
  const t = node.table === undefined ? tableAt(hostSheet, hostRow, hostCol) : found?.t
  if (!t) return ERR.REF
  let c1 = t.c1
  let c2 = t.c2
  if (node.c1 !== undefined) {
    const first = colIndex(t, node.c1)
    const last = node.c2 === undefined ? first : colIndex(t, node.c2)
    if (first < 0 || last < 0) return ERR.REF
    c1 = t.c1 + Math.min(first, last)
    c2 = t.c1 + Math.max(first, last)
  }
  if (node.items.includes('#This Row')) {
    if (sheet !== hostSheet || hostRow < dataR1(t) || hostRow > dataR2(t)) return ERR.VALUE
    return { sheet, r1: hostRow, c1, r2: hostRow, c2 }
  }
  const rows = partRows(t, node.items)
  return rows ? { sheet, r1: rows[0], c1, r2: rows[1], c2 } : ERR.REF
}

/** Whether a formula refers to parts of tables. */
export const hasSref = (tree: Node): boolean => someNode(tree, node => node.t === 'sref')

/**
 * The tree with the references written without a table name bound to the table around the cell (r, c), or to none.
 * Outside of tables, those that meant one name it from now on: a total that is moved or copied out of its table is
 * still its total. Trees without such references come back as they are.
 */
export function bindImplicit(tree: Node, sheet: Sheet, r: number, c: number): Node {
  return mapSrefs(tree, sref => {
    if (!sref.implicit) return sref
    const table = tableAt(sheet, r, c)?.name
    if (table === undefined && sref.table !== undefined) return { ...sref, implicit: false }
    return sref.table === table ? sref : { ...sref, table }
  })
}

/** The names that LET and LAMBDA give to values in a formula, in small letters. */
export function variablesIn(tree: Node): ReadonlySet<string> {
  const found = new Set<string>()
  someNode(tree, node => {
    if (node.t !== 'fn' || (node.name !== 'LET' && node.name !== 'LAMBDA')) return false
    const named = node.args.slice(0, -1).filter((_, i) => node.name === 'LAMBDA' || i % 2 === 0)
    for (const arg of named) if (arg.t === 'name') found.add(arg.name.toLowerCase())
    return false
  })
  return found
}

/**
 * The tree with a table's name standing for its data, as people type it: VLOOKUP(A1,Sales,2). Functions that are
 * defined names get the letters of these.
 */
export function bindTableNames(tree: Node, wb: Workbook, sheet: Sheet | null): Node {
  let variables: ReadonlySet<string> | undefined
  const replace = (node: Node): Node | null => {
    if (node.t === 'fn' && !isWorksheetFunction(node.name)) {
      const label = wb.getName(node.name, sheet)?.name
      return label === undefined || label === (node.label ?? node.name) ? null : mapAst({ ...node, label }, replace)
    }
    if (node.t !== 'name' || node.sheet !== undefined || wb.getName(node.name, sheet)) return null
    const found = wb.getTable(node.name)
    if (!found) return null
    variables ??= variablesIn(tree)
    if (variables.has(node.name.toLowerCase())) return null
    return { t: 'sref', table: found.t.name, items: [], isBare: true, ...(node.gaps && { gaps: node.gaps }) }
  }
  return mapAst(tree, replace)
}
