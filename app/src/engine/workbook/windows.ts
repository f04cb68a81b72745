// Windows over the records of a table, such as the average of the last three days. When records come or go, each goes
// on over as many as before: a range by itself would grow or shrink with the rows in it.
import { numbersFrom } from '../core/numbers.ts'
import { isSameDown, mapRefs, someNode } from '../parser/index.ts'
import { dataR1, dataR2 } from '../tables/index.ts'
import type { Node, RefNode, Table } from '../types.ts'
import type { Formula } from './formula.ts'
import { RowSet } from './row-set.ts'
import type { Sheet } from './sheet.ts'
import type { Shift } from './shift.ts'

/** A formula with a window, as its cell has it before anything moves. */
interface Sliding {
  table: Table
  r: number
  c: number
  tree: Node
  /** The first record has the same formula, which reads what stands above it; and the last one what stands below. */
  isOpen: readonly [above: boolean, below: boolean]
}

/** How far away from its row a formula reads in windows; 0 without any. */
function reachOf({ tree, r }: Formula, { c1, c2 }: Table): number {
  let reach = 0
  someNode(tree, node => {
    if (node.t !== 'ref' || node.kind !== 'range' || node.deleted || node.sheet !== undefined) return false
    const isSliding = !node.ar1 && !node.ar2 && node.r1 !== node.r2 && node.c1 >= c1 && node.c2 <= c2
    if (isSliding) reach = Math.max(reach, Math.abs(node.r1 - r), Math.abs(node.r2 - r))
    return false
  })
  return reach
}

/** The formulas of a table's column whose windows some rows may come into, or go from. */
function slidingIn({ sheet, places }: Shift, table: Table, c: number): Sliding[] {
  const [first, last] = [dataR1(table), dataR2(table)]
  const treeAt = (r: number): Node | null => (r >= first && r <= last ? (sheet.getCell(r, c)?.f ?? null) : null)
  // The cells of a column mostly share theirs: it is looked at once.
  const reaches = new Map<Formula, number>()
  const reachAt = (r: number): number => {
    const formula = r >= first && r <= last ? sheet.getCell(r, c)?.formula : null
    return formula ? reaches.getOrInsertComputed(formula, () => reachOf(formula, table)) : 0
  }
  const near = new RowSet()
  for (const { at, count } of places) {
    const behind = count < 0 ? at - count : at
    if (behind < first || at > last + 1) continue
    const reach = Math.max(...[at - 2, at - 1, behind, behind + 1].map(reachAt))
    if (reach > 0) near.add(Math.max(first, at - reach), Math.min(last, behind + reach))
  }
  return [...near].flatMap(r => {
    const tree = reachAt(r) > 0 ? treeAt(r) : null
    if (!tree) return []
    const isAlike = (other: number): boolean => {
      const own = treeAt(other)
      return own !== null && isSameDown(tree, own, other - r)
    }
    return isAlike(r - 1) || isAlike(r + 1) ? [{ table, r, c, tree, isOpen: [isAlike(first), isAlike(last)] }] : []
  })
}

/** A formula as it reads now, except for its distances to other records: these are what they were. */
function straightened(now: Node, { table, r, tree }: Sliding, row: number): Node {
  const before: RefNode[] = []
  mapRefs(tree, ref => {
    before.push(ref)
    return ref
  })
  let i = 0
  return mapRefs(now, ref => {
    const was = before[i++]
    if (!was || was.deleted || was.kind === 'cols' || was.sheet !== undefined) return ref
    if (was.c1 < table.c1 || was.c2 > table.c2 || (ref.deleted && (was.ar1 || was.ar2))) return ref
    const own = ref.deleted ? was : ref
    return { ...own, r1: was.ar1 ? own.r1 : was.r1 + row - r, r2: was.ar2 ? own.r2 : was.r2 + row - r }
  })
}

/** Whether a formula reads nothing beyond the ends of the records but where others did so before. */
function staysWithin(tree: Node, sheet: Sheet, { table, isOpen: [above, below] }: Sliding): boolean {
  const own = sheet.tables.find(({ name }) => name === table.name)
  if (!own) return false
  const [first, last] = [above ? 0 : dataR1(own), below ? Infinity : dataR2(own)]
  return !someNode(
    tree,
    node =>
      node.t === 'ref' &&
      node.kind === 'range' &&
      ((!node.ar1 && node.r1 < first) || (!node.ar2 && node.r2 > last) || node.r1 < 0),
  )
}

/** Call it before rows come or go, and what it returns when everything has followed. */
export function keepWindows(shift: Shift): () => void {
  const { wb, sheet, axis } = shift
  if (axis !== 'row') return () => {}
  const tables = sheet.tables.filter(table => shift.takes(table))
  const sliding = tables.flatMap(table => numbersFrom(table.c1, table.c2).flatMap(c => slidingIn(shift, table, c)))
  return () => {
    for (const one of sliding) {
      const place = shift.cell(one.r, one.c)
      const cell = place && sheet.getCell(place.r, place.c)
      if (!cell?.f) continue
      const tree = straightened(cell.f, one, cell.r)
      if (isSameDown(tree, cell.f, 0) || !staysWithin(tree, sheet, one)) continue
      wb.rewriteFormula(cell, tree)
      wb.pendingDirty(cell)
    }
  }
}
