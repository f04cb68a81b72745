// Entries that go to another record, or another column, of their list: an amount that was typed a row too high, the shifts
// that two people swap. The formulas there read them already. Those that read them before go on reading their own places:
// if they followed, the entries would count twice.
import { MAX_ROWS } from '../../core/index.ts'
import { contains, holdsCell, movedBy, overlaps, sameRect } from '../../core/rects.ts'
import { inOrder, isSameDown, shiftAst, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { shapeOf, sharedAround } from '../continuing.ts'
import { isFilled } from '../room.ts'

/** Whether something stands beside some cells, in their rows or in their columns: then they are no whole records. */
function isPart(sheet: Sheet, { r1, c1, r2, c2 }: Rect, byRows: boolean): boolean {
  const beside: Rect[] = byRows
    ? [
        { r1, c1: c1 - 1, r2, c2: c1 - 1 },
        { r1, c1: c2 + 1, r2, c2: c2 + 1 },
      ]
    : [
        { r1: r1 - 1, c1, r2: r1 - 1, c2 },
        { r1: r2 + 1, c1, r2: r2 + 1, c2 },
      ]
  return beside.some(area => area.r1 >= 0 && area.c1 >= 0 && isFilled(sheet, area))
}

/** The moved cells that a formula reads, by each of its references; null when it means some of them wherever they are. */
function movedIn(tree: Node, host: Sheet, { sheet, block, dr }: BlockMove): Rect[] | null {
  const found: Rect[] = []
  const isFixed = someNode(tree, node => {
    if (node.t !== 'ref' || sheetOf(node, host) !== sheet || !contains(block, inOrder(node))) return false
    found.push(inOrder(node))
    return dr === 0 ? node.ac1 || node.ac2 : node.ar1 || node.ar2
  })
  return isFixed ? null : found
}

/** Whether a formula refers to some cells of a sheet as such. */
const refersTo = (tree: Node, host: Sheet, sheet: Sheet, cells: Rect): boolean =>
  someNode(tree, node => node.t === 'ref' && sheetOf(node, host) === sheet && sameRect(inOrder(node), cells))

/** Whether the formula as far from this one as the cells move reads them at their new place. */
function hasTwin({ sheet: host, r, c, f }: Cell, movement: BlockMove): boolean {
  const { sheet, dr, dc } = movement
  const other = r + dr < 0 || c + dc < 0 ? null : host.getCell(r + dr, c + dc)?.f
  const moved = other && movedIn(f!, host, movement)
  return !!moved && moved.every(cells => refersTo(other, host, sheet, movedBy(cells, dr, dc)))
}

/** Whether the formula before or behind this one, in the direction in which cells move, calculates alike. */
function isShared({ sheet, r, c, f }: Cell, { dr }: BlockMove): boolean {
  return [-1, 1].some(step => {
    const [down, right] = dr === 0 ? [0, step] : [step, 0]
    const other = r + down < 0 || c + right < 0 ? null : sheet.getCell(r + down, c + right)?.f
    return !!other && isSameDown(right === 0 ? f! : shiftAst(f!, 0, right), other, down)
  })
}

/** Formulas in the rows of cells that move sideways, and read all of their new place. */
function readersBeside({ sheet, dr, target }: BlockMove): Map<number, Cell[]> {
  const found = dr === 0 ? [...formulasReading(sheet, target)] : []
  return Map.groupBy(
    found.filter(cell => cell.sheet === sheet),
    ({ r }) => r,
  )
}

/** The row of the first reference of a formula that goes along when it is copied down; null when none does. */
function firstRow(tree: Node): number | null {
  let row: number | null = null
  someNode(tree, node => {
    if (node.t === 'ref' && node.kind !== 'cols' && !node.ar1) row = node.r1
    return row !== null
  })
  return row
}

/**
 * The formula that the column of a cell has in its row, when the cell would come to read another record instead, as the
 * formula of that one should: two entries that changed places over a free cell. Null for all others.
 */
function ownFormula({ sheet, r, c }: Cell, followed: Node): Node | null {
  const known = sharedAround(sheet, { at: r, count: 1, first: 0, last: MAX_ROWS - 1 }, c)
  const [from, to] = [known && firstRow(known.tree), firstRow(followed)]
  if (!known || from === null || to === null) return null
  const other = known.r + to - from
  if (other === r || !isSameDown(known.tree, followed, to - from)) return null
  // Below a list may stand another one, which does something else with what comes there.
  const there = sheet.getCell(other, c)?.f
  return there && shapeOf(there) === shapeOf(followed) ? shiftAst(known.tree, r - known.r, 0) : null
}

/** A formula that refers to moved cells. */
interface Reader {
  cell: Cell
  tree: Node
}

/** Call it before a block moves: formulas that don't follow it, as they are afterwards. */
export function readersThatStay(movement: BlockMove): Reader[] {
  const { sheet, to, block, target, dr, dc } = movement
  const isWithin = sheet === to && (dr === 0 || dc === 0) && isPart(sheet, block, dc === 0)
  const comesIn = isPart(to, target, true)
  if (!isWithin && !comesIn) return []
  const isElsewhere = ({ sheet: on, r, c }: Cell): boolean =>
    !(on === sheet && holdsCell(block, r, c)) && !(on === to && holdsCell(target, r, c))
  const beside = isWithin ? readersBeside(movement) : null
  /** The records to which the entries of a formula go: rows, or columns of a list that is turned on its side. */
  const recordsOf = ({ cell, tree }: Reader): number[] =>
    movedIn(tree, cell.sheet, movement)?.map(({ r1, c1 }) => (dr === 0 ? c1 + dc : r1 + dr)) ?? []
  const [stay, unsure]: [Reader[], Reader[]] = [[], []]
  for (const cell of formulasReading(sheet, block)) {
    const tree = cell.f
    const followed = tree && isElsewhere(cell) ? movement.formula(tree, cell.sheet) : tree
    if (!tree || !followed || followed === tree) continue
    const isRead = (): boolean =>
      cell.sheet === sheet && !!beside?.get(cell.r)?.some(({ f }) => f && isSameDown(followed, f, 0))
    const own = comesIn ? ownFormula(cell, followed) : null
    if (own) stay.push({ cell, tree: own })
    else if (!isWithin) continue
    else if (hasTwin(cell, movement) || isRead()) stay.push({ cell, tree })
    else if (movedIn(tree, cell.sheet, movement) && isShared(cell, movement)) unsure.push({ cell, tree })
  }
  // The first record has no change since the one before it, and is a record all the same.
  const records = new Set(stay.flatMap(recordsOf))
  const isSure = (reader: Reader): boolean => recordsOf(reader).every(line => records.has(line))
  // Of a column that moves by a row, beyond the end of its list, no formula would read the last entry.
  if (sheet === to && overlaps(block, target) && !unsure.every(isSure)) return []
  return [...stay, ...unsure.filter(isSure)]
}
