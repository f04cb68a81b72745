// What a macro writes as text and means as cells: "A1:B2,D4", "Sheet2!A:A", a defined name, a table's name.
import { isErr, parseArea, RangeRef } from '../core/index.ts'
import { rectAround } from '../core/rects.ts'
import { CellContext, evaluate } from '../evaluate/index.ts'
import { parse } from '../parser/index.ts'
import { dataR1, dataR2, resolveSref } from '../tables/index.ts'
import type { Node, Rect } from '../types.ts'
import { cellsMeant } from './formula-references.ts'
import type { Sheet } from './sheet.ts'

/** Rectangles of one sheet. */
export interface Reference {
  readonly sheet: Sheet
  readonly areas: readonly Readonly<Rect>[]
}

/** The parts of a text between commas; those in quoted sheet names and brackets separate nothing. */
function piecesOf(text: string): string[] {
  const pieces = ['']
  let quoted = false
  let depth = 0
  for (const ch of text) {
    if (ch === "'") quoted = !quoted
    else if (!quoted && (ch === '[' || ch === '(')) depth++
    else if (!quoted && (ch === ']' || ch === ')')) depth--
    if (ch === ',' && !quoted && depth === 0) pieces.push('')
    else pieces[pieces.length - 1] += ch
  }
  return pieces.map(piece => piece.trim())
}

/** The cells that a text stands for, as a sheet sees it; null when it is no reference. */
export function resolveText(text: string, sheet: Sheet): Reference | null {
  // Loops ask for thousands of plain addresses.
  const plain = parseArea(text)
  if (plain) return { sheet, areas: [plain] }
  const areas: Readonly<Rect>[] = []
  let home: Sheet | null = null
  for (const piece of piecesOf(text)) {
    const found = piece === '' ? null : resolveNode(treeOf(piece), sheet)
    if (!found || (home && home !== found.sheet)) return null
    home = found.sheet
    areas.push(...found.areas)
  }
  return home && { sheet: home, areas }
}

/** Texts, which stay as they are, and names of workbooks in front of sheets. */
const BOOKS = /"(?:[^"]|"")*"|(?<![\w\]])\[([^[\]]+)\](?=[^[\]"!]+!)/g

/** A reference or formula without the name of its own workbook: [Budget.xlsx]Sheet1!A1 is Sheet1!A1 there. */
export function withoutBook(text: string, book: string): string {
  const own = book.toLowerCase()
  return text.replace(BOOKS, (all, name?: string) => (name?.toLowerCase() === own ? '' : all))
}

function treeOf(text: string): Node | null {
  try {
    return parse(`=${text}`)
  } catch {
    return null
  }
}

/** Names that are being looked up: one that leads back to itself stands for nothing. */
const open = new Set<Node>()

/** The cells that a formula tree refers to, as a sheet sees it; null for anything but a reference. */
export function resolveNode(node: Node | null, sheet: Sheet): Reference | null {
  const { wb } = sheet
  if (!node) return null
  if (node.t === 'paren') return resolveNode(node.a, sheet)
  if (node.t === 'ref') {
    const cells = cellsMeant(node, sheet)
    if (!cells) return null
    const { sheet: own, ...area } = cells
    return { sheet: own, areas: [area] }
  }
  if (node.t === 'spill') {
    const cell = resolveNode(node.a, sheet)
    const range = cell?.sheet.spillRange(cell.areas[0]!.r1, cell.areas[0]!.c1)
    return cell && range
      ? { sheet: cell.sheet, areas: [{ r1: range.r1, c1: range.c1, r2: range.r2, c2: range.c2 }] }
      : null
  }
  if (node.t === 'bin' && node.op === ':') {
    const first = resolveNode(node.a, sheet)
    const last = resolveNode(node.b, first?.sheet ?? sheet)
    if (!first || first.sheet !== last?.sheet) return null
    return { sheet: first.sheet, areas: [rectAround([...first.areas, ...last.areas])] }
  }
  if (node.t === 'sref') {
    const rect = resolveSref(wb, node, sheet, -1, -1)
    if (isErr(rect)) return null
    const { r1, c1, r2, c2 } = rect
    return { sheet: rect.sheet, areas: [{ r1, c1, r2, c2 }] }
  }
  if (node.t === 'fn') return GIVE_CELLS.has(node.name) ? resultOf(node, sheet) : null
  return node.t === 'name' ? resolveName(node.name, node.sheet, sheet) : null
}

/** Functions that give cells: lists that grow are often named through OFFSET. */
const GIVE_CELLS: ReadonlySet<string> = new Set(['OFFSET', 'INDEX', 'INDIRECT', 'CHOOSE', 'IF'])

function resultOf(formula: Node, sheet: Sheet): Reference | null {
  const found = evaluate(formula, new CellContext(sheet.wb, sheet, 0, 0))
  if (!(found instanceof RangeRef)) return null
  const { r1, c1, r2, c2 } = found
  return { sheet: found.sheet, areas: [{ r1, c1, r2, c2 }] }
}

function resolveName(name: string, scope: string | undefined, sheet: Sheet): Reference | null {
  const { wb } = sheet
  const defined = wb.getName(name, scope === undefined ? sheet : wb.getSheet(scope))
  if (defined) {
    if (open.has(defined.ast)) return null
    open.add(defined.ast)
    try {
      return resolveNode(defined.ast, defined.sheet ?? sheet)
    } finally {
      open.delete(defined.ast)
    }
  }
  const table = wb.getTable(name)
  if (!table) return null
  const { t } = table
  return { sheet: table.sheet, areas: [{ r1: dataR1(t), c1: t.c1, r2: dataR2(t), c2: t.c2 }] }
}
