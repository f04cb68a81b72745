// Records that go to another place in their table. A balance, or times that follow one another, read the record above:
// that is another one now, for those that were moved and for those that they left or came to.
import { contains } from '../../core/rects.ts'
import { isSameDown, shiftAst, someNode } from '../../parser/index.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Rect, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import { columnFormula, readsOthers } from '../continuing.ts'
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

/**
 * Call it before a block moves, and what it returns when all that refers to it has followed: in a table whose records go
 * on from one another, the calculated columns go on in the new order. A place that was left is a blank record.
 */
export function keepOrder(movement: BlockMove): () => void {
  const table = tableOfMoved(movement)
  if (!table) return () => {}
  const { sheet, block, target, dr } = movement
  const known = table.columns.map((_, i) => columnFormula(sheet, table, i))
  if (!known.some(one => one && readsOthers(one, table))) return () => {}

  const first = dataR1(table)
  const isMoved = (r: number): boolean => r >= block.r1 && r <= block.r2
  const isTaken = (r: number): boolean => r >= target.r1 && r <= target.r2
  const now: { r: number; c: number; tree: Node }[] = []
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
