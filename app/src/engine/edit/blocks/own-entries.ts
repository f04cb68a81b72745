// Formulas follow cells that move. Only typed entries that go to another record of their own list, or of the same list
// on the sheet of another month, count there alone, as if they had been deleted here and typed there. All records
// calculate alike: if the formulas of the old one followed, the entries would count twice. A new row is a record, too,
// while it still lacks the formulas of its list.
import { MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { contains, holdsCell, movedBy, overlaps, rectAround, sameRect } from '../../core/rects.ts'
import { inOrder, isSameDown, mapRefs, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { hasSref } from '../../tables/index.ts'
import type { Node, Rect, RefNode, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { recordsOf } from '../../workbook/table-size.ts'
import { detectHeader } from '../lists/header-row.ts'
import {
  asIn,
  beyondBlank,
  goingOnFrom,
  isAlike,
  isRepeated,
  type Known,
  knownAt,
  refsOf,
  shapeOf,
  sharedFormula,
} from '../lists/shared-formulas.ts'
import { isSum, isTotalRow, sumsUpOne } from '../lists/totals.ts'

/** A formula that refers to moved cells. */
interface Reader {
  cell: Cell
  tree: Node
}

/** Moved cells that a formula refers to, and whether it means one of them wherever it stands itself. */
interface Moved {
  cells: Rect[]
  isRowFixed: boolean
  isColFixed: boolean
}

/** The cells that a reference means as such: of a running total, which reads from a fixed row on, the last one. */
function meantBy(ref: RefNode): Rect {
  const cells = inOrder(ref)
  if (ref.ar1 === ref.ar2) return cells
  return ref.ar1 ? { ...cells, r1: ref.r2, r2: ref.r2 } : { ...cells, r1: ref.r1, r2: ref.r1 }
}

function movedIn(tree: Node, host: Sheet, { sheet, block }: Pick<BlockMove, 'sheet' | 'block'>): Moved {
  const moved: Moved = { cells: [], isRowFixed: false, isColFixed: false }
  someNode(tree, node => {
    if (node.t !== 'ref' || sheetOf(node, host) !== sheet || !contains(block, meantBy(node))) return false
    moved.cells.push(meantBy(node))
    moved.isRowFixed ||= node.ar1 && node.ar2
    moved.isColFixed ||= node.ac1 || node.ac2
    return false
  })
  return moved
}

/** What a record calculates in some cell, and whether the records to which its entries go read them there. */
interface Calculated {
  tree: Node
  isReadThere: boolean
}

/** Whether a formula refers to some cells of a sheet as such. */
const refersTo = (tree: Node, host: Sheet, sheet: Sheet, cells: Rect): boolean =>
  someNode(tree, node => node.t === 'ref' && sheetOf(node, host) === sheet && sameRect(meantBy(node), cells))

/** The same for a reference to these cells alone, and not to all from a fixed row up to them. */
const namesAlone = (tree: Node, host: Sheet, sheet: Sheet, cells: Rect): boolean =>
  someNode(tree, node => node.t === 'ref' && sheetOf(node, host) === sheet && sameRect(inOrder(node), cells))

/** Whether a formula reads single cells of its own row. */
const readsOwnRow = (tree: Node, r: number): boolean =>
  someNode(tree, node => node.t === 'ref' && node.sheet === undefined && node.r1 === r && node.r2 === r)

/** What the records of a list calculate in a column. */
class ListColumn {
  readonly sheet: Sheet
  private readonly c: number
  private readonly known: Known

  constructor(sheet: Sheet, c: number, known: Known) {
    this.sheet = sheet
    this.c = c
    this.known = known
  }

  /** The formula that a row has, or would have. */
  in(r: number): Node {
    return asIn(this.known, r)
  }
  /** Whether a row has it, on this sheet or on that of another list. */
  isIn(r: number, sheet = this.sheet): boolean {
    return isRepeated(sheet, this.known, r, this.c)
  }
  /** Whether a formula does the same, whatever it reads. */
  isLike(tree: Node): boolean {
    return shapeOf(tree) === shapeOf(this.known.tree)
  }
  /** The record in whose row some cells stand and those beside it, as far as they calculate with these. */
  readersOf(cells: Rect): number[] {
    return [cells.r1, cells.r1 + 1, cells.r1 - 1].filter(r => refersTo(this.in(r), this.sheet, this.sheet, cells))
  }
  /** Whether a balance may begin in a row: the next one goes on from it, from above or from below. */
  mayBegin(r: number): boolean {
    return this.readersOf({ r1: r, c1: this.c, r2: r, c2: this.c }).some(row => row !== r)
  }
}

/** The balance of the second record in a list that has only two so far, asked for one of them. */
function balanceOfTwo(sheet: Sheet, r: number, c: number): Known | null {
  for (const row of [r, r + 1]) {
    const [first, second] = [knownAt(sheet, row - 1, c), knownAt(sheet, row, c)]
    const goesOn = first && second && refersTo(second.tree, sheet, sheet, { r1: first.r, c1: c, r2: first.r, c2: c })
    // A sum with something added to it below is none.
    if (goesOn && readsOwnRow(first.tree, first.r)) return second
  }
  return null
}

/** Rows above and below a record that are looked through for others that calculate as it should. */
const MOST_NEAR = 20

/**
 * The nearest two records of a list, one below the other, that calculate alike in a column without the moved cells:
 * those around an entry that was put aside read it there for now.
 */
function twoAlike(sheet: Sheet, r: number, c: number, { r1, r2 }: Rect, movement: BlockMove): Known | null {
  const readsMoved = (tree: Node): boolean => movedIn(tree, sheet, movement).cells.length > 0
  for (let away = 0; away <= MOST_NEAR; away++) {
    for (const at of [r + away, r - away - 1]) {
      const [one, next] = at < r1 || at >= r2 ? [] : [knownAt(sheet, at, c), knownAt(sheet, at + 1, c)]
      if (one && next && isAlike(one, next) && !readsMoved(one.tree) && !readsMoved(next.tree)) return one
    }
  }
  return null
}

/** What the list around a formula calculates in its column; null when the formula is none of its records'. */
function columnAround({ sheet, r, c, f }: Cell, movement: BlockMove, list: Rect): ListColumn | null {
  const { sheet: from, to, block, target, dr } = movement
  // Entries that were put aside and come back are read there for now: what is read otherwise, the other records say.
  const isAside = from !== sheet || !contains(list, block)
  const isInRow = from === to && dr === 0
  const isNear = (isAside || isInRow) && r >= target.r1 - 1 && r <= target.r2 + 1
  const [first, last] = isNear ? [Math.min(r, target.r1), Math.max(r, target.r2)] : [r, r]
  const rows = { at: first, count: last - first + 1, first: 0, last: MAX_ROWS - 1 }
  const own = { r, tree: f! }
  const shared = sharedFormula(sheet, rows, c) ?? twoAlike(sheet, r, c, list, movement)
  const isOneOfTwo = (): boolean => [r - 1, r + 1].some(row => isRepeated(sheet, own, row, c))
  const known = shared ?? (isAside ? null : isOneOfTwo() ? own : balanceOfTwo(sheet, r, c))
  return known && new ListColumn(sheet, c, known)
}

/** Whether moved entries make a new record, which lacks the formula of a column so far: those beside it have one. */
function makeNewRecord(column: ListColumn, c: number, { sheet, to, target, dr }: BlockMove, list: Rect): boolean {
  const { r1, r2 } = target
  if ((sheet === to && dr === 0) || to.getCell(r1, c)?.hasInput) return false
  const [above, below] = [beyondBlank(to, r1, c, -1), beyondBlank(to, r2, c, 1)]
  const calculates = (row: number): boolean => to.getCell(row, c)?.isFormula === true
  // Below a few lines without headings, such as rates, there may stand anything.
  const isRecord =
    [above, below].some(row => calculates(row) && !isTotalRow(to, row, list)) &&
    (calculates(below) || detectHeader(column.sheet, list))
  return isRecord && [1, 2, 3].some(away => column.isIn(r1 - away, to) || column.isIn(r2 + away, to))
}

/** A formula as one of a list's rows. Null when it calculates something else than the rows around it. */
function asRow(cell: Cell, { cells, isRowFixed }: Moved, movement: BlockMove, list: Rect): Calculated | null {
  const { sheet, r, c, f } = cell
  const { sheet: from, to, target, dr, dc } = movement
  // A rate that all records use is none of their entries.
  const column = isRowFixed ? null : columnAround(cell, movement, list)
  if (!column) return null
  /** Whether some cells belong to a record: this column reads them there, in the same row or in one beside it. */
  const isEntry = (area: Rect, on: Sheet): boolean => {
    const reading = column.readersOf(area)
    if (reading.length === 0) return false
    // The formula of the record itself may read cells that were put aside.
    if (on.getCell(area.r1, c)?.f) return [area.r1, area.r1 + 1, area.r1 - 1].some(row => column.isIn(row, on))
    const isNew = (): boolean => on === to && contains(target, area) && makeNewRecord(column, c, movement, list)
    return reading.some(row => column.isIn(row, on)) || isNew()
  }
  // It may pass over rows that were inserted blank.
  const usual = goingOnFrom(column.in(r), r - 1, beyondBlank(sheet, r, c, -1))
  /** A formula that reads a free cell while an entry is put aside, or two change places, as it reads its own record. */
  const withOwnEntry = (): Node | null => {
    if (column.isLike(f!)) return usual
    const read = refsOf(column.in(r)).filter(ref => ref.r1 === r && !refersTo(f!, sheet, sheet, inOrder(ref)))
    if (!column.mayBegin(r) || cells.length !== 1 || read.length !== 1) return null
    return mapRefs(f!, ref => (sheetOf(ref, sheet) === from && sameRect(inOrder(ref), cells[0]!) ? read[0]! : ref))
  }
  // The row above may also be a new record that has nothing in this column yet.
  const isUsual =
    [usual, column.in(r)].some(tree => isSameDown(f!, tree, 0)) ||
    (column.mayBegin(r) && cells.every(({ r1 }) => r1 === r))
  const areFree = from !== sheet || !cells.some(area => isEntry(area, sheet))
  const own = areFree ? withOwnEntry() : isUsual ? f! : null
  return own && { tree: own, isReadThere: cells.every(area => isEntry(movedBy(area, dr, dc), to)) }
}

/** The same for the months of a year, or the weeks of a plan: they stand side by side and calculate alike. */
function asColumn({ sheet, r, c, f }: Cell, { cells, isColFixed }: Moved, { dr, dc }: BlockMove): Calculated | null {
  if (isColFixed) return null
  const shape = shapeOf(f!)
  const others = [c - 1, c + 1, c + dc].flatMap(col => {
    const tree = col === c || col < 0 ? null : sheet.getCell(r, col)?.f
    return tree && shapeOf(tree) === shape ? [tree] : []
  })
  if (others.length === 0) return null
  const isRead = (other: Node): boolean => cells.every(area => refersTo(other, sheet, sheet, movedBy(area, dr, dc)))
  return { tree: f!, isReadThere: others.some(isRead) }
}

/**
 * For entries that go to another sheet: tells of a formula whether a like one reads them there already, in the same row
 * or column. That of a month stands on the other month's sheet, that of a year beside it.
 */
function readersThere({ sheet, to, target, dr, dc }: BlockMove): (cell: Cell, moved: Moved) => boolean {
  const keysOf = (host: Sheet, { r, c, f }: Cell, { r1, c1, r2, c2 }: Rect): string[] =>
    [`row ${r}`, `column ${c}`].map(line => `${host.uid} ${line} ${r1},${c1},${r2},${c2} ${shapeOf(f!)}`)
  const there = [...formulasReading(to, target)].flatMap(cell =>
    movedIn(cell.f!, cell.sheet, { sheet: to, block: target }).cells.flatMap(area => keysOf(cell.sheet, cell, area)),
  )
  const known = new Set(there)
  return (cell, { cells, isRowFixed, isColFixed }) => {
    // A rate that all records use is none of their entries.
    if (known.size === 0 || cell.sheet === to || isRowFixed || isColFixed) return false
    const host = cell.sheet === sheet ? to : cell.sheet
    return cells.every(area => keysOf(host, cell, movedBy(area, dr, dc)).some(key => known.has(key)))
  }
}

/** Whether cells were typed: what reads others is no entry. */
export const areTyped = (sheet: Sheet, block: Rect): boolean =>
  cellsIn(sheet, block).every(({ f }) => !f || !someNode(f, ({ t }) => t === 'ref' || t === 'sref' || t === 'name'))

/** Whether cells are several records of a list: what was typed, and what they calculate from that and fixed cells. */
function areRecords(sheet: Sheet, block: Rect): boolean {
  if (block.r1 === block.r2) return false
  // A balance goes on from the record before.
  const own = { ...block, r1: block.r1 - 1 }
  const isOther = (node: Node): boolean =>
    node.t === 'sref' ||
    node.t === 'name' ||
    (node.t === 'ref' && (node.sheet !== undefined || (!contains(own, inOrder(node)) && !(node.ar1 && node.ac1))))
  return cellsIn(sheet, block).every(({ f }) => !f || !someNode(f, isOther))
}

/** Whether a record of a table reads some of its cells by the names of their columns. */
const isNamed = (sheet: Sheet, cells: Rect, table: Table): boolean =>
  [...formulasReading(sheet, cells)].some(
    ({ sheet: on, r, c, f }) =>
      on === sheet && holdsCell({ ...table, r1: cells.r1, r2: cells.r2 }, r, c) && hasSref(f!),
  )

/** Whether the only record of a chapter goes to another one, whose total has it then. */
function countsElsewhere(total: Cell, cells: readonly Rect[], { sheet, to, dr, dc }: BlockMove): boolean {
  if (sheet !== to || total.sheet !== sheet || dc !== 0 || !sumsUpOne(total)) return false
  const isCounted = (here: Rect): boolean => {
    const there = movedBy(here, dr, dc)
    if (!areTyped(sheet, here)) return false
    const readsOnlyThere = (ref: Node): boolean =>
      ref.t === 'ref' && ref.kind === 'range' && contains(inOrder(ref), there) && !contains(inOrder(ref), here)
    const isTotal = ({ sheet: on, c, f }: Cell): boolean => on === sheet && c === total.c && isSum(f!)
    return [...formulasReading(sheet, there)].some(
      cell => cell !== total && isTotal(cell) && someNode(cell.f!, readsOnlyThere),
    )
  }
  return cells.every(isCounted)
}

/** The list that some cells stand in or beside; rows that were inserted into it may still be blank. */
function listAround(sheet: Sheet, { r1, c1, r2 }: Rect): Rect {
  const isInserted = sheet.insertedRows.has(r1)
  const rows = isInserted ? [beyondBlank(sheet, r1, c1, -1), beyondBlank(sheet, r2, c1, 1)] : [r1, r2]
  return rectAround(rows.flatMap(r => currentRegion(sheet, r, c1) ?? []))
}

/** The formulas outside of moving cells, and of those that they replace, that refer to them as such. */
function readersOutside(movement: BlockMove): { cell: Cell; moved: Moved }[] {
  const { sheet, to, block, target } = movement
  const isInside = ({ sheet: on, r, c }: Cell): boolean =>
    (on === sheet && holdsCell(block, r, c)) || (on === to && holdsCell(target, r, c))
  // Totals of whole columns don't count, which read more than what moves.
  return [...formulasReading(sheet, block)].flatMap(cell => {
    const moved = isInside(cell) ? null : movedIn(cell.f!, cell.sheet, movement)
    return moved && moved.cells.length > 0 ? [{ cell, moved }] : []
  })
}

/** Call it before a block moves: formulas that don't follow it, as they are afterwards. */
export function readersThatStay(movement: BlockMove): Reader[] {
  const { sheet, to, block, target, dr, dc } = movement
  const readers = readersOutside(movement)
  if (readers.length === 0) return []

  const areEntries = areTyped(sheet, block)
  const isIn = (table: Table): boolean => [block, target].every(area => contains(recordsOf(table), area))
  const table = sheet === to ? sheet.tables.find(isIn) : undefined
  const joined = areEntries ? (table ?? listAround(to, target)) : null
  // That of another month, which the entries leave.
  const left = areEntries && sheet !== to ? listAround(sheet, block) : null
  const isReadThere = sheet !== to && (areEntries || areRecords(sheet, block)) ? readersThere(movement) : () => false
  const isInRow = sheet === to && dr === 0
  const isAside = joined !== null && isInRow && contains(joined, block)
  /** The row, or the column, to which some of the cells come. */
  const lineOf = ({ r1, c1 }: Rect): number => (isInRow ? c1 + dc : r1 + dr)
  // A table calculates its columns for each record, also where formulas name these and no cells.
  const isOfTable = table !== undefined && (dc === 0 || isNamed(to, target, table))
  const lines = isInRow ? numbersFrom(target.c1, target.c2) : numbersFrom(target.r1, target.r2)
  /** The rows, or columns, where what comes is read already: these are records. */
  const records = new Set(isOfTable ? lines : [])
  // What was put aside is read there in the place of its own cell, which a count of all so far may read besides.
  const isMeant = sheet === to && joined !== null && contains(joined, block) ? refersTo : namesAlone
  const always: Reader[] = []
  const ofRecords: (Reader & { lines: readonly number[] })[] = []
  for (const { cell, moved } of readers) {
    const tree = cell.f!
    const own = cell.sheet === to ? joined : cell.sheet === sheet ? left : null
    const list = own && holdsCell(own, cell.r, cell.c) ? own : null
    const comeTo = moved.cells.map(lineOf)
    // A balance reads money in and out: one of them would count twice, the other not at all.
    const readsBoth = moved.cells.every(area => isMeant(tree, cell.sheet, to, movedBy(area, dr, dc)))
    if (readsBoth && list) for (const line of comeTo) records.add(line)
    if (readsBoth || isReadThere(cell, moved) || countsElsewhere(cell, moved.cells, movement)) {
      always.push({ cell, tree })
      continue
    }
    // Totals may stand below a blank row.
    const isBelow = isAside && cell.sheet === to && cell.c >= joined.c1 && cell.c <= joined.c2
    const record = (isBelow && asColumn(cell, moved, movement)) || (list && asRow(cell, moved, movement, list))
    if (!record) continue
    if (record.isReadThere) for (const line of comeTo) records.add(line)
    ofRecords.push({ cell, tree: record.tree, lines: comeTo })
  }
  // The first record has no change since the one before it, and is a record all the same.
  const staying = ofRecords.filter(reader => reader.lines.every(line => records.has(line)))
  // Of a column that moves by a row, beyond the end of its list, no formula would read the last entry.
  if (sheet === to && overlaps(block, target) && staying.length < ofRecords.length) return always
  return [...always, ...staying]
}
