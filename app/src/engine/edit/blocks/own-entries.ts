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

/**
 * Whether cells are a part of their records: something stands beside them. For records in columns, something stands above
 * or below them.
 */
function isPart(sheet: Sheet, { r1, c1, r2, c2 }: Rect, byRows: boolean): boolean {
  const others: Rect[] = byRows
    ? [
        { r1, c1: c1 - 1, r2, c2: c1 - 1 },
        { r1, c1: c2 + 1, r2, c2: c2 + 1 },
      ]
    : [
        { r1: 0, c1, r2: r1 - 1, c2 },
        { r1: r2 + 1, c1, r2: MAX_ROWS - 1, c2 },
      ]
  return others.some(area => area.r2 >= area.r1 && area.r1 < MAX_ROWS && area.c1 >= 0 && isFilled(sheet, area))
}

/** Moved cells that a formula reads by its references, and whether one of these means them in whatever row or column. */
interface Moved {
  cells: Rect[]
  isRowFixed: boolean
  isColFixed: boolean
}

function movedIn(tree: Node, host: Sheet, { sheet, block }: BlockMove): Moved {
  const moved: Moved = { cells: [], isRowFixed: false, isColFixed: false }
  someNode(tree, node => {
    if (node.t !== 'ref' || sheetOf(node, host) !== sheet || !contains(block, inOrder(node))) return false
    moved.cells.push(inOrder(node))
    moved.isRowFixed ||= node.ar1 || node.ar2
    moved.isColFixed ||= node.ac1 || node.ac2
    return false
  })
  return moved
}

/** Whether a formula refers to some cells of a sheet as such. */
const refersTo = (tree: Node, host: Sheet, sheet: Sheet, cells: Rect): boolean =>
  someNode(tree, node => node.t === 'ref' && sheetOf(node, host) === sheet && sameRect(inOrder(node), cells))

/**
 * Whether the new place of what a formula reads is read already: by itself, as a balance reads money in and out, or by the
 * one that stands as far from it as the cells move.
 */
function readsNewPlace({ sheet: host, r, c, f }: Cell, movement: BlockMove): boolean {
  const { sheet, dr, dc } = movement
  const { cells, isRowFixed, isColFixed } = movedIn(f!, host, movement)
  const isReadAt = (row: number, col: number): boolean => {
    const other = row < 0 || col < 0 ? null : host.getCell(row, col)?.f
    return !!other && cells.every(area => refersTo(other, host, sheet, movedBy(area, dr, dc)))
  }
  if (isReadAt(r, c)) return true
  if (dr !== 0 && isRowFixed) return false
  return (dr !== 0 && isReadAt(r + dr, c)) || (dc !== 0 && !isColFixed && isReadAt(r + dr, c + dc))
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
  const isWithin = sheet === to && isPart(sheet, block, dr !== 0)
  const comesIn = isPart(to, target, true)
  if (!isWithin && !comesIn) return []
  const isElsewhere = ({ sheet: on, r, c }: Cell): boolean =>
    !(on === sheet && holdsCell(block, r, c)) && !(on === to && holdsCell(target, r, c))
  const beside = isWithin ? readersBeside(movement) : null
  /** The records to which the entries of a formula go: rows, or columns of a list that is turned on its side. */
  const recordsOf = ({ cell, tree }: Reader): number[] =>
    movedIn(tree, cell.sheet, movement).cells.map(({ r1, c1 }) => (dr === 0 ? c1 + dc : r1 + dr))
  const isFixed = (cell: Cell): boolean =>
    movedIn(cell.f!, cell.sheet, movement)[dr === 0 ? 'isColFixed' : 'isRowFixed']
  const isReadBeside = (cell: Cell, followed: Node): boolean =>
    cell.sheet === sheet && !!beside?.get(cell.r)?.some(({ f }) => f && isSameDown(followed, f, 0))
  const [stay, unsure]: [Reader[], Reader[]] = [[], []]
  for (const cell of formulasReading(sheet, block)) {
    const tree = cell.f
    const followed = tree && isElsewhere(cell) ? movement.formula(tree, cell.sheet) : tree
    if (!tree || !followed || followed === tree) continue
    const isRead = isWithin && (readsNewPlace(cell, movement) || isReadBeside(cell, followed))
    const isAlike = isShared(cell, movement)
    const own = comesIn && !(isRead && isAlike) ? ownFormula(cell, followed) : null
    if (own) stay.push({ cell, tree: own })
    else if (isRead) stay.push({ cell, tree })
    else if (isWithin && isAlike && !isFixed(cell)) unsure.push({ cell, tree })
  }
  // The first record has no change since the one before it, and is a record all the same.
  const records = new Set(stay.flatMap(recordsOf))
  const isSure = (reader: Reader): boolean => recordsOf(reader).every(line => records.has(line))
  // Of a column that moves by a row, beyond the end of its list, no formula would read the last entry.
  if (sheet === to && overlaps(block, target) && !unsure.every(isSure)) return []
  return [...stay, ...unsure.filter(isSure)]
}
