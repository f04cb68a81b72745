// Entries that go to another record, or another column, of their list: an amount that was typed a row too high, the
// shifts that two people swap. The formulas there read them already. Those that read them before go on reading their
// own places: if they followed, the entries would count twice.
import { MAX_ROWS } from '../../core/index.ts'
import { contains, holdsCell, movedBy, overlaps, sameRect } from '../../core/rects.ts'
import { inOrder, isSameDown, print, shiftAst, someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { shapeOf, sharedAround } from '../continuing.ts'
import { isFilled } from '../room.ts'

/**
 * Whether cells are a part of their records: something stands beside them. For records in columns,
 * something stands above or below them.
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

/**
 * Moved cells that a formula reads by its references, and whether one of these means them in whatever row or column.
 */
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

/** Whether the records of a list that cells move in are its rows; those of other sheets are. */
const areRows = ({ sheet, to, dr }: BlockMove): boolean => dr !== 0 || sheet !== to

/**
 * Whether the new place of what a formula reads is read already: by itself, as a balance reads money in and out and a
 * year its months, or by the one that stands as far from it as the cells move.
 */
function readsNewPlace({ sheet: host, r, c, f }: Cell, movement: BlockMove): boolean {
  const { sheet, to, dr, dc } = movement
  const { cells, isRowFixed, isColFixed } = movedIn(f!, host, movement)
  const isReadAt = (own: Sheet, row: number, col: number): boolean => {
    const other = row < 0 || col < 0 ? null : own.getCell(row, col)?.f
    return !!other && cells.every(area => refersTo(other, own, to, movedBy(area, dr, dc)))
  }
  if (isReadAt(host, r, c)) return true
  // A rate that all records use is none of their entries.
  if (isRowFixed && (dr !== 0 || sheet !== to)) return false
  if (sheet !== to) return host === sheet && isReadAt(to, r + dr, c + dc)
  return (dr !== 0 && isReadAt(host, r + dr, c)) || (dc !== 0 && !isColFixed && isReadAt(host, r + dr, c + dc))
}

/**
 * Whether the formula before or behind this one, in the direction in which records follow each other, calculates alike.
 */
function isShared({ sheet, r, c, f }: Cell, movement: BlockMove): boolean {
  return [-1, 1].some(step => {
    const [down, right] = areRows(movement) ? [step, 0] : [0, step]
    const other = r + down < 0 || c + right < 0 ? null : sheet.getCell(r + down, c + right)?.f
    return !!other && isSameDown(right === 0 ? f! : shiftAst(f!, 0, right), other, down)
  })
}

/** What tells formulas apart that stand in a row, or a column. */
const lineKeys = ({ sheet, r, c }: Cell, tree: Node): string[] => {
  const text = print(tree)
  return [`${sheet.uid} row ${r} ${text}`, `${sheet.uid} column ${c} ${text}`]
}

/**
 * Formulas that read the new place of cells which move sideways, or to another sheet; those of a year read its months.
 */
function readersThere({ sheet, to, dr, target }: BlockMove): ReadonlySet<string> {
  const found = sheet !== to || dr === 0 ? [...formulasReading(to, target)] : []
  return new Set(found.flatMap(cell => (cell.f ? lineKeys(cell, cell.f) : [])))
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
  const byRows = areRows(movement)
  const isWithin = isPart(sheet, block, byRows)
  const comesIn = isPart(to, target, true)
  if (!isWithin && !comesIn) return []
  const isElsewhere = ({ sheet: on, r, c }: Cell): boolean =>
    !(on === sheet && holdsCell(block, r, c)) && !(on === to && holdsCell(target, r, c))
  const there = isWithin ? readersThere(movement) : new Set<string>()
  /** The records to which the entries of a formula go: rows, or columns of a list that is turned on its side. */
  const recordsOf = ({ cell, tree }: Reader): number[] =>
    movedIn(tree, cell.sheet, movement).cells.map(({ r1, c1 }) => (byRows ? r1 + dr : c1 + dc))
  const isFixed = (cell: Cell): boolean => movedIn(cell.f!, cell.sheet, movement)[byRows ? 'isRowFixed' : 'isColFixed']
  const [stay, unsure]: [Reader[], Reader[]] = [[], []]
  for (const cell of formulasReading(sheet, block)) {
    const tree = cell.f
    const followed = tree && isElsewhere(cell) ? movement.formula(tree, cell.sheet) : tree
    if (!tree || !followed || followed === tree) continue
    const isReadThere = (): boolean => there.size > 0 && lineKeys(cell, followed).some(key => there.has(key))
    const isRead = isWithin && (readsNewPlace(cell, movement) || isReadThere())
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
