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

/** Whether a formula is a running total: it reads from a fixed row above those that move down to its own. */
const isRunning = (tree: Node, r: number, { block, target }: BlockMove): boolean =>
  someNode(tree, node => {
    if (node.t !== 'ref' || node.kind !== 'range' || node.deleted || node.sheet !== undefined) return false
    return node.ar1 && !node.ar2 && node.r2 === r && node.r1 < block.r1 && node.r1 <= target.r1
  })

/**
 * The formulas of a list without a frame that read the record above, when some records go into blank rows between others:
 * as in a chain, they close up where these were and open where they come to. Rows that are left blank are passed over.
 */
function chained(movement: BlockMove): Written[] {
  const { sheet, to, block, target, dr, dc } = movement
  const { r1, c1, r2, c2 } = block
  const isList =
    sheet === to && dc === 0 && !sheet.tables.some(table => overlaps(table, block) || overlaps(table, target))
  // Next to each other, with a blank row between them at most, they read what they should by following.
  const areApart = target.r1 > r2 + 1 || target.r2 < r1 - 1
  if (!isList || r1 < 2 || target.r1 < 2 || isFilled(sheet, target)) return []
  const beside = [c1 - 1, c2 + 1].filter(c => c >= 0 && c < MAX_COLS)
  if (beside.some(c => isFilled(sheet, { r1, c1: c, r2, c2: c }))) return []
  const now: Written[] = []
  for (const { r, c, f: own } of cellsIn(sheet, block)) {
    if (!own) continue
    const like = (row: number): Node => shiftAst(own, row - r, 0)
    const isLike = (row: number, tree = like(row)): boolean => {
      const there = sheet.getCell(row, c)?.f
      return there != null && isSameDown(tree, there, 0)
    }
    if (isRunning(own, r, movement) && (isLike(r - 1) || isLike(r + 1))) now.push({ r: r + dr, c, tree: like(r + dr) })
    if (!areApart || r > r1 || !readsAbove(own, r)) continue
    const [next, above, below] = [r2 + 1, target.r1 - 1, target.r2 + 1]
    const hasNext = isLike(next)
    // It passes over the blank rows.
    const hasBelow = isLike(below, inRow(like(below), below - 1, above))
    const isShared = hasNext || hasBelow || isLike(r1 - 1)
    if (!isShared || !sheet.getCell(above, c)?.formula) continue
    now.push({ r: r1 + dr, c, tree: like(r1 + dr) })
    if (hasNext) now.push({ r: next, c, tree: inRow(like(next), r2, r1 - 1) })
    if (hasBelow) now.push({ r: below, c, tree: like(below) })
  }
  return now
}

/**
 * Call it before a block moves, and what it returns when all that refers to it has followed: in a list whose records go on
 * from one another, they do so in the new order. A place that was left in a table is a blank record.
 */
export function keepOrder(movement: BlockMove): () => void {
  const table = tableOfMoved(movement)
  if (!table) {
    const now = chained(movement)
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
  const known = table.columns.map((_, i) => columnFormula(sheet, table, i))
  if (!known.some(one => one && readsOthers(one, table))) return () => {}

  const first = dataR1(table)
  const isMoved = (r: number): boolean => r >= block.r1 && r <= block.r2
  const isTaken = (r: number): boolean => r >= target.r1 && r <= target.r2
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
    for (const { cell, tree } of readers) {
      const own = sheet.getCell(cell.r, cell.c)
      if (!own?.f || isSameDown(own.f, tree, 0)) continue
      sheet.wb.rewriteFormula(own, tree)
      sheet.wb.pendingDirty(own)
    }
  }
}
