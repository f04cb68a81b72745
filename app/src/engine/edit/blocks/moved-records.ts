// Records that go to another place in their list. A balance, or times that follow one another, read the record above:
// that is another one now, for those that were moved and for those that they left or came to.
import { numbersFrom } from '../../core/index.ts'
import { contains, overlaps } from '../../core/rects.ts'
import { isSameDown, mapRefs, shiftAst, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Rect, RefNode, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { recordsOf } from '../../workbook/table-size.ts'
import {
  asIn,
  goingOnFrom,
  inRow,
  isAlike,
  isRepeated,
  type Known,
  knownAt,
  readsOthers,
  refsOf,
} from '../lists/shared-formulas.ts'
import { isFilled } from '../room.ts'
import { columnFormula } from '../tables/calculated.ts'
import { WITHOUT_RECALC } from './contents.ts'

/** Has formulas that followed moved cells read again what they read before. */
export function readAgain(readers: readonly { cell: Pick<Cell, 'sheet' | 'r' | 'c'>; tree: Node }[]): void {
  for (const { cell, tree } of readers) {
    const { sheet, r, c } = cell
    const own = sheet.getCell(r, c)
    if (!own?.f || isSameDown(own.f, tree, 0)) continue
    sheet.wb.rewriteFormula(own, tree)
    sheet.wb.pendingDirty(own)
  }
}

/**
 * The other rows that a formula reads by their distance on its own sheet: the first and the last one of each reference.
 */
function otherRows(tree: Node, r: number): number[] {
  const rows: number[] = []
  someNode(tree, node => {
    if (node.t !== 'ref' || node.kind === 'cols' || node.deleted || node.sheet !== undefined) return false
    rows.push(...(node.ar1 ? [] : [node.r1]), ...(node.ar2 ? [] : [node.r2]))
    return false
  })
  return rows.filter(row => row !== r)
}

// ---- in plain lists ----

/** A formula and the cell that it is for. */
export interface Written {
  r: number
  c: number
  tree: Node
}

/** Whether a formula reads the row above its own, and otherwise none by its distance. */
export function readsAbove(tree: Node, r: number): boolean {
  const rows = otherRows(tree, r)
  return rows.length > 0 && rows.every(row => row === r - 1)
}

/** The fixed end of what a record adds up: the first one of a running total, the last one of what is still to come. */
interface FixedEnd {
  readonly row: number
  readonly isFirst: boolean
}

/** The fixed end of a formula that reads from there to its own row, or the other way round; null for others. */
function fixedEnd(tree: Node, r: number): FixedEnd | null {
  const isRunning = ({ kind, deleted, sheet, ar1, ar2, r1, r2 }: RefNode): boolean =>
    kind === 'range' && !deleted && sheet === undefined && ar1 !== ar2 && (ar1 ? r2 : r1) === r
  const running = refsOf(tree).find(isRunning)
  return running ? { row: running.ar1 ? running.r1 : running.r2, isFirst: running.ar1 } : null
}

/** Rows above a record in which a list may have begun, or below it in which it may go on. */
const MOST_HEADINGS = 20

/** Whether a column of a list begins with a row: nothing is calculated above it. */
function beginsWith(sheet: Sheet, r: number, c: number): boolean {
  const top = { r1: Math.max(0, r - MOST_HEADINGS), c1: c, r2: r - 1, c2: c }
  return r === 0 || cellsIn(sheet, top).every(({ isFormula }) => !isFormula)
}

/** Whether a column of a list ends with a row: nothing is calculated below it. */
const endsWith = (sheet: Sheet, r: number, c: number): boolean =>
  cellsIn(sheet, { r1: r + 1, c1: c, r2: r + MOST_HEADINGS, c2: c }).every(({ isFormula }) => !isFormula)

/** Whether all cells of a column from one row to another go on from the one above them. */
function goOn(sheet: Sheet, r1: number, r2: number, c: number): boolean {
  let known: Formula | null = null
  for (let r = r1; r <= r2; r++) {
    const cell = sheet.getCell(r, c)
    if (!cell?.formula) return false
    // The cells of a column mostly share theirs.
    if (cell.formula !== known && !otherRows(cell.f!, r).includes(r - 1)) return false
    known = cell.formula
  }
  return true
}

/**
 * The formulas of a column that read the record above, when some records go into blank rows between others: as in a
 * chain, they close up where these were and open where they come to. Rows that are left blank are passed over. What is
 * first then begins as the first record did. Null when it isn't sure that all of this is one chain.
 */
function chained({ sheet, block, target }: BlockMove, c: number): Written[] | null {
  const treeAt = (r: number): Node | null => knownAt(sheet, r, c)?.tree ?? null
  const [first, next] = [block.r1, block.r2 + 1]
  const [above, below] = [target.r1 - 1, target.r2 + 1]
  const opening = treeAt(first)!
  const from = [first, next].find(r => {
    const tree = treeAt(r)
    return tree !== null && readsAbove(tree, r)
  })
  if (from === undefined) {
    // Other formulas go along as they are, if they read their own row, or stand alone as a sum beside the list does.
    const isOfList = [first - 1, next].some(r => isRepeated(sheet, { r: first, tree: opening }, r, c))
    return isOfList && otherRows(opening, first).length > 0 ? null : []
  }
  if (from === next && !beginsWith(sheet, first, c)) return null
  const known = knownAt(sheet, from, c)!
  const like = (r: number): Node => asIn(known, r)
  const isLike = (r: number): boolean => isRepeated(sheet, known, r, c)
  const reads = (r: number, read: number): boolean => {
    const tree = treeAt(r)
    return tree !== null && otherRows(tree, r).includes(read)
  }
  const hasNext = isLike(next)
  // It passes over the blank rows.
  const passing = { r: below, tree: goingOnFrom(like(below), below - 1, above) }
  const hasBelow = isRepeated(sheet, passing, below, c)
  const isShared = hasBelow || [from - 1, from + 1, above, below + 1].some(r => r !== from && isLike(r))
  if (!isShared) return null
  if ((!hasNext && reads(next, next - 1)) || (!hasBelow && reads(below, above))) return null
  const goesDown = first < above
  if (!(goesDown ? goOn(sheet, next, above, c) : goOn(sheet, below + 1, first - 1, c))) return null

  const closed = from === first ? goingOnFrom(like(next), next - 1, first - 1) : inRow(opening, first, next, block)
  const now: Written[] = hasNext ? [{ r: next, c, tree: closed }] : []
  if (hasBelow || (goesDown && isLike(above))) {
    now.push({ r: target.r1, c, tree: like(target.r1) })
    if (hasBelow) now.push({ r: below, c, tree: like(below) })
    return now
  }
  const begins = from === first && isLike(below + 1) && beginsWith(sheet, below, c) ? treeAt(below) : null
  if (!begins) return null
  return [...now, { r: target.r1, c, tree: inRow(begins, below, target.r1, block) }, { r: below, c, tree: like(below) }]
}

/**
 * Whether other formulas go on from the moved records, or from the one that they come below: a closing balance, or a
 * row that passes over some. They would leave records out then.
 */
function areReadElsewhere({ sheet, block, target }: BlockMove, written: readonly Written[]): boolean {
  const columns = new Set(written.map(({ c }) => c))
  const above = { ...block, r1: target.r1 - 1, r2: target.r1 - 1 }
  return [block, above].some(({ r1, r2, c1, c2 }) => {
    const readsOne = (node: Node): boolean =>
      node.t === 'ref' && !node.deleted && node.r1 === node.r2 && node.r1 >= r1 && node.r2 <= r2 && columns.has(node.c1)
    return [...formulasReading(sheet, { r1, c1, r2, c2 })].some(({ sheet: on, r, c, f }) => {
      const goesAlong = on === sheet && ((r >= r1 && r <= r2) || (r >= block.r1 && r <= block.r2))
      return !goesAlong && !written.some(one => one.r === r && one.c === c) && someNode(f!, readsOne)
    })
  })
}

/**
 * What the records of a column add up once some have come right above the first one, or below the last one: it begins or
 * ends with these.
 */
function withOutermost({ sheet, block, target, dr }: BlockMove, c: number, { row, isFirst }: FixedEnd): Written[] {
  const reach = (tree: Node): Node =>
    mapRefs(tree, ref => {
      if (ref.kind !== 'range' || !(isFirst ? ref.ar1 && ref.r1 === row : ref.ar2 && ref.r2 === row)) return ref
      return isFirst ? { ...ref, r1: target.r1 } : { ...ref, r2: target.r2 }
    })
  const isReader = (cell: Cell): boolean => {
    const end = cell.sheet === sheet && cell.c === c ? fixedEnd(cell.f!, cell.r) : null
    return end?.row === row && end.isFirst === isFirst
  }
  return [...formulasReading(sheet, { ...block, r1: row, r2: row })].filter(isReader).map(({ r, f }) => {
    const by = holdsRow(block, r) ? dr : 0
    return { r: r + by, c, tree: shiftAst(reach(f!), by, 0) }
  })
}

/** What formulas read in a list without a frame when some of its rows go into blank ones. */
function inNewOrder(movement: BlockMove): Written[] {
  const { sheet, to, block, target, dr, dc } = movement
  const { r1, c1, r2, c2 } = block
  const isList =
    sheet === to && dc === 0 && !sheet.tables.some(table => overlaps(table, block) || overlaps(table, target))
  if (!isList || isFilled(sheet, target)) return []
  // Next to each other, with a blank row between them at most, they read what they should by following.
  const areApart = target.r1 > r2 + 1 || target.r2 < r1 - 1
  const formulas = cellsIn(sheet, block).filter(({ isFormula }) => isFormula)
  const running = formulas.flatMap(({ r, c, f }) => {
    const isLike = (row: number): boolean => isRepeated(sheet, { r, tree: f! }, row, c)
    const isShared = [r - 1, r + 1].some(isLike) && [target.r1 - 1, target.r2 + 1].some(isLike)
    const end = isShared ? fixedEnd(f!, r) : null
    if (!end) return []
    const { row, isFirst } = end
    if (isFirst ? row <= Math.min(r1, target.r1) : row >= Math.max(r2, target.r2)) {
      return [{ r: r + dr, c, tree: shiftAst(f!, dr, 0) }]
    }
    const isBeside = isFirst ? row === target.r2 + 1 : row === target.r1 - 1
    const isOutermost = isBeside && (isFirst ? beginsWith(sheet, row, c) : endsWith(sheet, row, c))
    return areApart && r === r1 && isOutermost ? withOutermost(movement, c, end) : []
  })
  const columns = areApart ? formulas.filter(({ r }) => r === r1).map(({ c }) => chained(movement, c)) : []
  // Half a record in the new order would be worse than none.
  const chains = columns.every(one => one !== null) ? columns.flat() : []
  if (running.length + chains.length === 0) return []
  // Only whole records have another order: a formula that goes by itself reads what it read. The list around them is
  // looked for last: when thousands of filtered rows move one by one, each changes it.
  const list = currentRegion(sheet, r1, c1)
  if (list && (list.c1 < c1 || list.c2 > c2)) return []
  return [...running, ...(areReadElsewhere(movement, chains) ? [] : chains)]
}

// ---- in tables ----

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

const holdsRow = ({ r1, r2 }: Pick<Rect, 'r1' | 'r2'>, r: number): boolean => r >= r1 && r <= r2

/** A column of a table in which records move: how it goes on, and how it begins and ends otherwise. */
interface Column {
  readonly c: number
  readonly known: Known
  /** What the first record calculates, or the last one, which have nothing to go on from. */
  readonly opening: Node | null
  readonly ending: Node | null
  /** The first record has nothing: there is no change since the one before it. */
  readonly beginsBlank: boolean
}

/** Whether records beside those that move, or these, go on from others. The first one or the last one may not. */
const goOnAround = (table: Table, { sheet, block, target }: BlockMove): boolean =>
  [block.r1 - 1, block.r1, block.r2 + 1, target.r1 - 1, target.r2 + 1].some(r =>
    cellsIn(sheet, { ...recordsOf(table), r1: r, r2: r }).some(({ f }) => f && readsOthers({ r, tree: f }, table)),
  )

/**
 * What the records of a table calculate in a column. Null where people type, and where it begins with a typed amount: it
 * goes on reading that one, wherever it is.
 */
function calculatedBy(table: Table, i: number, { sheet, block, target }: BlockMove): Known | null {
  const known = columnFormula(sheet, table, i)
  const first = dataR1(table)
  if (!known || !(holdsRow(block, first) || holdsRow(target, first)) || !readsOthers(known, table)) return known
  const beginning = sheet.getCell(holdsRow(target, first) ? target.r2 + 1 : first, table.c1 + i)
  return beginning?.hasInput && !beginning.formula ? null : known
}

/** How a column begins and ends; null when that isn't sure. */
function columnOf(table: Table, c: number, known: Known, { sheet, block, target }: BlockMove): Column | null {
  const [first, last] = [dataR1(table), dataR2(table)]
  const isTouched = (r: number): boolean => holdsRow(block, r) || holdsRow(target, r)
  const isBeyond = (r: number): boolean => r < first || r > last
  /** Nothing goes on from headings. */
  const hasNothingBefore = (r: number): boolean => otherRows(asIn(known, r), r).some(isBeyond)
  const edgeAt = (r: number): Node | null => (hasNothingBefore(r) && sheet.getCell(r, c)?.f) || null
  const [opening, lastOne] = [edgeAt(first), edgeAt(last)]
  const ending = lastOne && !otherRows(lastOne, last).includes(last + 1) ? lastOne : null
  const beginsBlank = isTouched(first) && !opening && hasNothingBefore(first)
  if (beginsBlank) {
    let second = first
    while (isTouched(second)) second++
    const follows = sheet.getCell(second, c)?.f
    if (!follows || !isAlike(known, { r: second, tree: follows })) return null
  }
  return { c, known, opening, ending, beginsBlank }
}

/** Whether a formula goes on from the records that those of its column do. A task may begin after another one. */
function goesOnAsOthers(tree: Node, r: number, { known }: Column): boolean {
  const read = otherRows(known.tree, known.r).map(row => row - known.r)
  const columns = refsOf(known.tree).map(({ c1 }) => c1)
  // A record that was put aside may stand in the same row.
  const isAside = refsOf(tree).some(ref => !ref.ar1 && ref.r1 !== r && !columns.includes(ref.c1))
  return !isAside && otherRows(tree, r).every(row => read.includes(row - r))
}

/** What a column calculates in the places that records leave and come to; without a formula, nothing. */
function inNewPlaces(
  table: Table,
  column: Column,
  { sheet, block, target, dr }: BlockMove,
): (Omit<Written, 'tree'> & { tree: Node | null })[] {
  const { c, known, opening, ending, beginsBlank } = column
  const [first, last] = [dataR1(table), dataR2(table)]
  const isEdge = (r: number): boolean => (r === first && (opening !== null || beginsBlank)) || (r === last && !!ending)
  const at = (r: number): Node | null => {
    if (r === first && beginsBlank) return null
    return (r === first ? opening : r === last ? ending : null) ?? asIn(known, r)
  }
  const now: ReturnType<typeof inNewPlaces> = []
  for (const r of numbersFrom(block.r1, block.r2)) {
    const own = sheet.getCell(r, c)?.f
    if (own ? goesOnAsOthers(own, r, column) : r === first && beginsBlank) {
      now.push({ r: r + dr, c, tree: own && !isEdge(r) && !isEdge(r + dr) ? shiftAst(own, dr, 0) : at(r + dr) })
    }
    if (!holdsRow(target, r)) now.push({ r, c, tree: at(r) })
  }
  return now
}

function keepOrderInTable(table: Table, movement: BlockMove): () => void {
  const { sheet, block, target } = movement
  // Mostly no record goes on from another one.
  const known = goOnAround(table, movement) ? table.columns.map((_, i) => calculatedBy(table, i, movement)) : []
  if (!known.some(one => one && readsOthers(one, table))) return () => {}
  const columns = known.flatMap((one, i) => (one && columnOf(table, table.c1 + i, one, movement)) ?? [])
  const now = columns.flatMap(column => inNewPlaces(table, column, movement))
  const isReader = ({ sheet: on, r, c, f }: Cell): boolean => {
    const isOther = on === sheet && holdsRow(recordsOf(table), r) && !holdsRow(block, r) && !holdsRow(target, r)
    const column = isOther && columns.find(one => one.c === c)
    return !!column && goesOnAsOthers(f!, r, column) && !meansThem(f!, block)
  }
  const readers = [...formulasReading(sheet, block)].filter(isReader).map(cell => ({ cell, tree: cell.f! }))
  return () => {
    for (const { r, c, tree } of now) {
      if (tree) sheet.wb.setFormulaAst(sheet, r, c, tree, WITHOUT_RECALC)
      else sheet.wb.setInput(sheet, r, c, null, WITHOUT_RECALC)
    }
    readAgain(readers)
  }
}

/**
 * Call it before a block moves, and what it returns when all that refers to it has followed: in a list whose records go
 * on from one another, they do so in the new order. A place that was left in a table is a blank record.
 */
export function keepOrder(movement: BlockMove): () => void {
  const table = tableOfMoved(movement)
  if (table) return keepOrderInTable(table, movement)
  const now = inNewOrder(movement)
  return () => readAgain(now.map(({ r, c, tree }) => ({ cell: { sheet: movement.sheet, r, c }, tree })))
}
