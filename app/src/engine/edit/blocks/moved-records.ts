// Records that go to another place in their table. A balance, or times that follow one another, read the record above:
// that is another one now, for those that were moved and for those that they left or came to.
import { MAX_COLS } from '../../core/index.ts'
import { contains, overlaps } from '../../core/rects.ts'
import { isSameDown, shiftAst, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Rect, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import { columnFormula, inRow, readsOthers } from '../continuing.ts'
import { isFilled } from '../room.ts'
import { WITHOUT_RECALC } from './contents.ts'

/** The table in which whole records move from one place to another; undefined for all other cells. */
function tableOfMoved({ sheet, to, dc, block, target }: BlockMove): Table | undefined {
  if (sheet !== to || dc !== 0) return undefined
  return sheet.tables.find(table => {
    const records = { ...block, r1: dataR1(table), r2: dataR2(table) }
    return block.c1 <= table.c1 && block.c2 >= table.c2 && contains(records, block) && contains(records, target)
  })
}

/** Whether a formula means some records wherever they are. */
const meansThem = (tree: Node, { r1, r2 }: Rect): boolean =>
  someNode(tree, node => node.t === 'ref' && node.kind !== 'cols' && node.ar1 && node.r1 >= r1 && node.r2 <= r2)

/** A formula and the cell that it is for. */
interface Written {
  r: number
  c: number
  tree: Node
}

/** Has formulas that followed moved cells read again what they read before. */
export function readAgain(readers: readonly { cell: Cell; tree: Node }[]): void {
  for (const { cell, tree } of readers) {
    const { sheet, r, c } = cell
    const own = sheet.getCell(r, c)
    if (!own?.f || isSameDown(own.f, tree, 0)) continue
    sheet.wb.rewriteFormula(own, tree)
    sheet.wb.pendingDirty(own)
  }
}

/** Whether a formula reads the row above its own, and otherwise none by its distance. */
function readsAbove(tree: Node, r: number): boolean {
  let reads = false
  const isFurther = someNode(tree, node => {
    if (node.t !== 'ref' || node.kind === 'cols' || node.deleted || node.sheet !== undefined) return false
    const rows = [...(node.ar1 ? [] : [node.r1]), ...(node.ar2 ? [] : [node.r2])]
    reads ||= rows.includes(r - 1)
    return rows.some(row => row !== r && row !== r - 1)
  })
  return reads && !isFurther
}

/** Whether a formula is a running total: it reads from a fixed row down to its own. */
const isRunning = (tree: Node, r: number, { block, target }: BlockMove): boolean =>
  someNode(tree, node => {
    if (node.t !== 'ref' || node.kind !== 'range' || node.deleted || node.sheet !== undefined) return false
    return node.ar1 && !node.ar2 && node.r2 === r && node.r1 <= Math.min(block.r1, target.r1)
  })

/**
 * The formulas of a column that read the record above, when some records go into blank rows between others: as in a chain,
 * they close up where these were and open where they come to. Rows that are left blank are passed over. What is first then
 * begins as the first record did.
 */
function chained({ sheet, block, target }: BlockMove, c: number): Written[] {
  const treeAt = (r: number): Node | null => (r < 0 ? null : (sheet.getCell(r, c)?.f ?? null))
  const isAt = (r: number, tree: Node): boolean => {
    const own = treeAt(r)
    return own !== null && isSameDown(tree, own, 0)
  }
  const [first, next] = [block.r1, block.r2 + 1]
  const [above, below] = [target.r1 - 1, target.r2 + 1]
  const from = [first, next].find(r => {
    const tree = treeAt(r)
    return tree !== null && readsAbove(tree, r)
  })
  if (from === undefined) return []
  const like = (r: number): Node => shiftAst(treeAt(from)!, r - from, 0)
  const hasNext = isAt(next, like(next))
  // It passes over the blank rows.
  const hasBelow = isAt(below, inRow(like(below), below - 1, above))
  const isShared = [from - 1, from + 1, below + 1].some(r => r !== from && isAt(r, like(r))) || hasBelow
  if (!isShared) return []

  const opening = treeAt(first)
  const closed = from === first ? inRow(like(next), next - 1, first - 1) : opening && inRow(opening, first, next)
  const now: Written[] = hasNext && closed ? [{ r: next, c, tree: closed }] : []
  // A balance may begin with a typed amount, but goes on from no heading.
  if (treeAt(above) || typeof sheet.getValue(above, c) === 'number') {
    now.push({ r: target.r1, c, tree: like(target.r1) })
    if (hasBelow) now.push({ r: below, c, tree: like(below) })
    return now
  }
  const begins = from === first && isAt(below + 1, like(below + 1)) ? treeAt(below) : null
  if (!begins) return []
  return [...now, { r: target.r1, c, tree: inRow(begins, below, target.r1) }, { r: below, c, tree: like(below) }]
}

/** What formulas read in a list without a frame when some of its rows go into blank ones. */
function inNewOrder(movement: BlockMove): Written[] {
  const { sheet, to, block, target, dr, dc } = movement
  const { r1, c1, r2, c2 } = block
  const isList =
    sheet === to && dc === 0 && !sheet.tables.some(table => overlaps(table, block) || overlaps(table, target))
  if (!isList || isFilled(sheet, target)) return []
  const beside = [c1 - 1, c2 + 1].filter(c => c >= 0 && c < MAX_COLS)
  if (beside.some(c => isFilled(sheet, { r1, c1: c, r2, c2: c }))) return []
  // Next to each other, with a blank row between them at most, they read what they should by following.
  const areApart = target.r1 > r2 + 1 || target.r2 < r1 - 1
  const formulas = cellsIn(sheet, block).filter(({ isFormula }) => isFormula)
  const running = formulas.flatMap(({ r, c, f }) => {
    const isAlike = [r - 1, r + 1].some(row => {
      const other = row < 0 ? null : sheet.getCell(row, c)?.f
      return other && isSameDown(f!, other, row - r)
    })
    return isAlike && isRunning(f!, r, movement) ? [{ r: r + dr, c, tree: shiftAst(f!, dr, 0) }] : []
  })
  const columns = areApart ? formulas.filter(({ r }) => r === r1).map(({ c }) => c) : []
  return [...running, ...columns.flatMap(c => chained(movement, c))]
}

/**
 * Call it before a block moves, and what it returns when all that refers to it has followed: in a list whose records go on
 * from one another, they do so in the new order. A place that was left in a table is a blank record.
 */
export function keepOrder(movement: BlockMove): () => void {
  const table = tableOfMoved(movement)
  if (!table) {
    const now = inNewOrder(movement)
    return () => {
      for (const { r, c, tree } of now) {
        const cell = movement.sheet.getCell(r, c)
        if (!cell?.f || isSameDown(cell.f, tree, 0)) continue
        movement.wb.rewriteFormula(cell, tree)
        movement.wb.pendingDirty(cell)
      }
    }
  }
  const { sheet, block, target, dr } = movement
  const first = dataR1(table)
  const isMoved = (r: number): boolean => r >= block.r1 && r <= block.r2
  const isTaken = (r: number): boolean => r >= target.r1 && r <= target.r2
  const known = table.columns.map((_, i) => {
    const one = columnFormula(sheet, table, i)
    // What begins with a typed amount goes on reading that one, wherever it is.
    const begins = isTaken(first) ? target.r2 + 1 : first
    const isTyped = (isMoved(first) || isTaken(first)) && !sheet.getCell(begins, table.c1 + i)?.formula
    return one && isTyped && readsOthers(one, table) ? null : one
  })
  if (!known.some(one => one && readsOthers(one, table))) return () => {}

  const now: Written[] = []
  for (const [i, one] of known.entries()) {
    if (!one) continue
    const c = table.c1 + i
    const opening = sheet.getCell(first, c)?.f
    const begins = opening && !isSameDown(one.tree, opening, first - one.r)
    /** What a record calculates at a place: the first one may begin otherwise than the others go on. */
    const at = (r: number): Node => (begins && r === first ? opening : shiftAst(one.tree, r - one.r, 0))
    for (let r = block.r1; r <= block.r2; r++) {
      const own = sheet.getCell(r, c)?.f
      const isFirst = r === first || r + dr === first
      if (own) now.push({ r: r + dr, c, tree: isFirst ? at(r + dr) : shiftAst(own, dr, 0) })
      if (!isTaken(r)) now.push({ r, c, tree: at(r) })
    }
  }
  const isReader = ({ sheet: on, r, c, f }: Cell): boolean =>
    on === sheet &&
    r >= first &&
    r <= dataR2(table) &&
    known[c - table.c1] != null &&
    !isMoved(r) &&
    !isTaken(r) &&
    !meansThem(f!, block)
  const readers = [...formulasReading(sheet, block)].filter(isReader).map(cell => ({ cell, tree: cell.f! }))

  return () => {
    for (const { r, c, tree } of now) sheet.wb.setFormulaAst(sheet, r, c, tree, WITHOUT_RECALC)
    readAgain(readers)
  }
}
