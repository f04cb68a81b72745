// What the records of a list calculate in a column: the formula that those next to a place share there. What a record
// has for itself is left alone. Who changes formulas because records come, move or go asks here:
//
//   continuing.ts                  new records get the formula, and those beside them go on from them
//   passed-over.ts                 rows inserted into a plain list: the next record goes on from them once they have it
//   gone-records.ts                records beside those that go read the next ones that are left
//   taking-in.ts                   records that stand beside their list become part of it when people ask for that
//   closing.ts                     what closes a list with its last balance, once that is another one
//   ../blocks/moved-records.ts     records that move are read in the new order
//   ../blocks/own-entries.ts       entries that move from record to record are read where they are
//   ../blocks/arrived-formulas.ts  values that come from another window become the formulas of the list there
//   ../readers/strayed.ts          records that come from another sheet read the list where they are now
//   ../readers/missing-formulas.ts  records that lack it are told to people
//   ../tables/calculated.ts        the calculated columns of tables
//   ../tables/copied-records.ts    copies of records read what the others of their table do
import { isErr, MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { CellContext, evaluate, finalize } from '../../evaluate/index.ts'
import { canGoOn, isComparison, isSameDown, mapRefs, print, shiftAst, someNode } from '../../parser/index.ts'
import type { CellValue, Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { sheetOf } from '../../workbook/formula-references.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isSame, namesAround } from '../readers/by-place.ts'
import { isFilled } from '../room.ts'

/** A formula as it stands in a row. */
export interface Known {
  r: number
  tree: Node
}

/** Some rows of a list, and the first and last row of all its records. */
export interface ListRows {
  /** Without a count all records are asked, also the one at this place. */
  at: number
  count: number
  first: number
  last: number
  /** They were inserted blank: formulas around them may pass over them so far. */
  isInserted?: boolean
  /** The list is a table: its first and last row are known for sure. */
  isTable?: boolean
}

/** Some columns that stand side by side. */
export type Columns = Pick<Rect, 'c1' | 'c2'>
export const ALL_COLUMNS: Columns = { c1: 0, c2: MAX_COLS - 1 }

// ---- formulas and their rows ----

/** The references of a formula, in order. */
export function refsOf(tree: Node): RefNode[] {
  const refs: RefNode[] = []
  mapRefs(tree, ref => {
    refs.push(ref)
    return ref
  })
  return refs
}

/** What a formula does, whatever it reads. */
export const shapeOf = (tree: Node): string =>
  print(mapRefs(tree, ref => (ref.kind === 'cols' ? ref : { ...ref, r1: 0, c1: 0, r2: 0, c2: 0, sheet: undefined })))

/** A formula with other rows for those that it reads by their distance in some columns of its own sheet. */
const withRows = (tree: Node, rowFor: (r: number, ref: RefNode) => number, { c1, c2 }: Columns = ALL_COLUMNS): Node =>
  mapRefs(tree, ref => {
    if (ref.deleted || ref.kind === 'cols' || ref.sheet !== undefined || ref.c1 < c1 || ref.c2 > c2) return ref
    const [r1, r2] = [ref.ar1 ? ref.r1 : rowFor(ref.r1, ref), ref.ar2 ? ref.r2 : rowFor(ref.r2, ref)]
    return r1 === ref.r1 && r2 === ref.r2 ? ref : { ...ref, r1, r2 }
  })

/**
 * A formula of one record as it reads the cells of another one, in the columns of their list: what was left of the last
 * year stands beside the first one.
 */
export const inRow = (tree: Node, from: number, to: number, columns: Columns): Node =>
  withRows(tree, r => (r === from ? to : r), columns)

/**
 * The row that a reference names by its distance, on the sheet of its formula: of a running total, which reads from a
 * fixed row on, the last one. Null when it names none, or several.
 */
export function rowRead({ kind, deleted, sheet, ar1, ar2, r1, r2 }: RefNode): number | null {
  if (kind === 'cols' || deleted || sheet !== undefined || (ar1 && ar2)) return null
  const [from, to] = [ar1 ? r2 : r1, ar2 ? r1 : r2]
  return from === to ? from : null
}

/** Whether a formula goes on from a row, as a balance does from the one before. */
export const goesOnFrom = (tree: Node, r: number): boolean =>
  someNode(tree, node => node.t === 'ref' && rowRead(node) === r)

/** The columns of the cells in a row that a formula goes on from. */
export const columnsRead = (tree: Node, r: number): number[] =>
  refsOf(tree).flatMap(ref => (rowRead(ref) === r ? ref.c1 : []))

/** The columns of a list with those that a record reads in its own row: these are of it, too, also beyond a blank one. */
export function columnsOf({ r, tree }: Known, { c1, c2 }: Columns): Columns {
  const read = [c1, c2, ...columnsRead(tree, r)]
  return { c1: Math.min(...read), c2: Math.max(...read) }
}

/** Whether a formula reads cells of a row, its own one, in some columns: by address or as [@Amount]. */
export const readsInRow = (tree: Node, r: number, { c1, c2 }: Columns): boolean =>
  someNode(
    tree,
    node => node.t === 'sref' || (node.t === 'ref' && rowRead(node) === r && node.c1 >= c1 && node.c2 <= c2),
  )

/** Whether a formula takes a share of what it reads in a row, or a multiple, as the tax on an amount does. */
const takesShare = (tree: Node, r: number): boolean =>
  someNode(tree, node => {
    const isOperand = (part: Node): boolean => part.t === 'ref' && rowRead(part) === r
    return node.t === 'bin' && '*/^'.includes(node.op) && (isOperand(node.a) || isOperand(node.b))
  })

/**
 * Whether a record in some column adds its own amount to the balance of another one, or tells how far it is from that
 * one. Lines of a model read each other in other ways.
 */
export function addsToOther({ r, tree }: Known, other: number, c: number): boolean {
  const [beside, read] = [r, other].map(row => columnsRead(tree, row).join())
  return !!beside && (read === String(c) || read === beside) && !takesShare(tree, other)
}

/**
 * The same where only two records say so, of which the other one begins their list: that one has a typed balance, or
 * makes it of the same cells beside it. What was used between two readings of a meter has nothing to begin with.
 */
export function goesOnSurely(sheet: Sheet, own: Known, other: number, c: number): boolean {
  if (!addsToOther(own, other, c)) return false
  const opening = sheet.getCell(other, c)
  const readsBalance = columnsRead(own.tree, other).join() === String(c)
  if (!opening?.hasInput) return !readsBalance
  if (!readsBalance) return false
  const beside = columnsRead(own.tree, own.r).join()
  return opening.f ? columnsRead(opening.f, other).join() === beside : typeof opening.value === 'number'
}

/**
 * Whether a record in some column shows what another one closes with, and closes with its own amounts added to that: a
 * balance over two columns.
 */
export function opensWithClosing(sheet: Sheet, { r, tree }: Known, other: number, c: number): boolean {
  const closing = tree.t === 'ref' && rowRead(tree) === other ? sheet.getCell(r, tree.c1)?.f : null
  const read = closing ? columnsRead(closing, r) : []
  return read.length > 1 && read.includes(c) && !takesShare(closing!, r)
}

/** A formula that goes on from one row as it does from another. */
export const goingOnFrom = (tree: Node, from: number, to: number): Node =>
  mapRefs(tree, ref => {
    if (rowRead(ref) !== from) return ref
    return { ...ref, r1: ref.ar1 ? ref.r1 : to, r2: ref.ar2 ? ref.r2 : to }
  })

/** Whether a formula in some row reads other records by their distance, or all up to its own or from it on. */
export const readsOthers = ({ r, tree }: Known, { c1, c2 }: Columns): boolean =>
  someNode(tree, node => {
    if (node.t !== 'ref' || node.deleted || node.kind === 'cols' || node.sheet !== undefined) return false
    const { ar1, ar2, r1, r2 } = node
    const isElsewhere = (!ar1 && r1 !== r) || (!ar2 && r2 !== r) || ar1 !== ar2
    return isElsewhere && node.c1 >= c1 && node.c2 <= c2
  })

/** Whether two formulas say the same of their rows. */
export const isAlike = (a: Known, b: Known): boolean => isSameDown(a.tree, b.tree, b.r - a.r)

/** The formula of a cell with its row; null without any. */
export function knownAt(sheet: Sheet, r: number, c: number): Known | null {
  const tree = r < 0 || r >= MAX_ROWS ? null : sheet.getCell(r, c)?.f
  return tree ? { r, tree } : null
}

/** Whether another row has the same formula in a column, filled down or up to it. */
export function isRepeated(sheet: Sheet, known: Known, r: number, c: number): boolean {
  const other = knownAt(sheet, r, c)
  return other !== null && isAlike(known, other)
}

/** A formula as another row has it, filled down or up to it. */
export const asIn = ({ r, tree }: Known, row: number): Node => shiftAst(tree, row - r, 0)

/** Has a cell calculate something; its format stays. The caller recalculates. */
export const writeFormula = (sheet: Sheet, r: number, c: number, tree: Node): void =>
  void sheet.wb.setFormulaAst(sheet, r, c, tree, { recalc: false, keepFormat: true })

/** The formula of a cell, if other rows can have it. */
export function formulaIn(sheet: Sheet, r: number, c: number): Node | null {
  const tree = sheet.getCell(r, c)?.f
  return tree && canGoOn(tree) ? tree : null
}

// ---- columns ----

/** Rows that may have been inserted together. */
export const MOST_PASSED = 100

/**
 * A formula beside some rows as it says what its list does: if these were inserted, as it read before they came.
 * Windows over records of a table, such as the average of three days, go on over as many by themselves.
 */
export function asListed(known: Known, { at, count, isInserted, isTable }: ListRows): Known {
  if (!isInserted) return known
  const { r, tree } = known
  const rowFor = (row: number): number => (row >= (r < at ? at + count : at) ? row - count : row)
  const moved = rowFor(r) - r
  const isWindow = ({ ar1, ar2, r1, r2 }: RefNode): boolean => isTable === true && !ar1 && !ar2 && r1 !== r2
  return { r: r + moved, tree: withRows(tree, (row, ref) => (isWindow(ref) ? row + moved : rowFor(row))) }
}

/**
 * The next row above another one (-1), or below it (1), past those that were inserted and have nothing in a column, or
 * in several.
 */
export function beyondBlank(sheet: Sheet, r: number, c: number, by: 1 | -1, { c1, c2 } = { c1: c, c2: c }): number {
  let row = r + by
  const isBlank = (): boolean => sheet.insertedRows.has(row) && !isFilled(sheet, { r1: row, c1, r2: row, c2 })
  while (Math.abs(row - r) <= MOST_PASSED && isBlank()) row += by
  return row
}

/** What a formula says once all rows right above it that were inserted blank calculate as well, new ones apart. */
function goingOnFromAll(sheet: Sheet, { r, tree }: Known, c: number, { at, count }: ListRows): Known {
  const isNew = r - 1 >= at && r - 1 < at + count
  const source = beyondBlank(sheet, r, c, -1)
  return { r, tree: source < r - 1 ? goingOnFrom(tree, source, isNew ? at - 1 : r - 1) : tree }
}

/** Records above new rows, or below them, that are asked: more where all but one of the nearest calculate. */
const ASKED = { near: 3, most: 5 }

/**
 * What the records above some rows calculate, and those below them, the nearest first: null for a blank cell. Those
 * with an entry are passed over, except where formulas were not asked for: lines of a model have each their own.
 */
function around(sheet: Sheet, rows: ListRows, c: number): [above: (Known | null)[], below: (Known | null)[]] {
  const { at, count, first, last, isInserted, isTable } = rows
  const cellsFrom = (from: number, by: 1 | -1, most: number): (Cell | undefined)[] => {
    const cells: (Cell | undefined)[] = []
    let r = from - by
    let passed = 0
    while (cells.length < most) {
      // Records between others that calculate were left without a formula, as trips are that nobody has refunded yet.
      const next = isTable ? r + by : beyondBlank(sheet, r, c, by, cells.length > 0 ? ALL_COLUMNS : undefined)
      passed += Math.abs(next - r) - 1
      r = next
      if (r < Math.max(0, first - passed) || r > last + passed) break
      cells.push(sheet.getCell(r, c))
    }
    return cells
  }
  const near = [...cellsFrom(at - 1, -1, ASKED.near), ...cellsFrom(at + count, 1, ASKED.near)]
  // Where people type, or leave most cells blank, they go on doing so.
  const others = near.filter(cell => !cell?.isFormula)
  const most = others.length > 1 || others[0]?.hasInput ? ASKED.near : ASKED.most
  const known = (cell: Cell | undefined): (Known | null)[] => {
    if (cell?.hasInput && !cell.isFormula) return isInserted && !isTable ? [null] : []
    const tree = cell && formulaIn(sheet, cell.r, c)
    if (!tree) return [null]
    const own = { r: cell.r, tree }
    return [asListed(isTable ? own : goingOnFromAll(sheet, own, c, rows), rows)]
  }
  return [cellsFrom(at - 1, -1, most).flatMap(known), cellsFrom(at + count, 1, most).flatMap(known)]
}

/** A formula that another record has, too; null for others. */
const inBoth = (one: Known | null = null, other: Known | null = null): Known | null =>
  one && other && isAlike(one, other) ? one : null

/**
 * The formula that the records around some rows share in a column, as one of them has it; null without any.
 * Those right above and below them say it, or the two above; on top of a list the two below. Where these
 * differ, as beside a balance with a fee, it is what most others have, two of them next to each other. The
 * first record may begin otherwise.
 */
export function sharedFormula(sheet: Sheet, rows: ListRows, c: number): Known | null {
  const [above, below] = around(sheet, rows, c)
  const [next, second] = above.length > 0 ? above : below
  const beside = inBoth(above[0], below[0]) ?? inBoth(next, second)
  if (beside) return beside
  const all = [...above, ...below].filter(known => known !== null)
  const isCommon = (known: Known | null): boolean => {
    const alike = all.filter(other => inBoth(known, other))
    return alike.length > all.filter(other => !alike.includes(other) && other.r !== rows.first).length
  }
  const common = [above, below].flatMap(side => side.map((own, i) => inBoth(own, side[i + 1]))).find(isCommon)
  if (common || !rows.isTable) return common ?? null
  // Where the third of four records has a fee, no two that are alike stand next to each other.
  const isShared = (known: Known): boolean =>
    isCommon(known) && all.some(other => other !== known && inBoth(known, other))
  return (isChained(sheet, rows, c) && all.find(isShared)) || null
}

/**
 * Whether most records around some rows go on from the one above them (1), or from the one below (-1), whatever else
 * they calculate: a balance may have a fee here and a correction there.
 */
export function goOnInOrder(sheet: Sheet, rows: ListRows, c: number, by: 1 | -1): boolean {
  const begins = by > 0 ? rows.first : rows.last
  const all = around(sheet, rows, c)
    .flat()
    .filter(known => known !== null && known.r !== begins)
  return all.filter(known => known && goesOnFrom(known.tree, known.r - by)).length * 2 > all.length
}

/** Whether most records around some rows go on from each other, from above or from below. */
export const isChained = (sheet: Sheet, rows: ListRows, c: number): boolean =>
  goOnInOrder(sheet, rows, c, 1) || goOnInOrder(sheet, rows, c, -1)

/**
 * The formula of the one of two records beside new ones that goes on from the other, as a balance does; null without
 * any.
 */
export function goingOnOfTwo(sheet: Sheet, rows: ListRows, c: number): Known | null {
  const { at, count, first, last } = rows
  if (last - first + 1 - count !== 2) return null
  const [one = first, other = last] = numbersFrom(first, last).filter(r => r < at || r >= at + count)
  for (const [r, before] of [
    [other, one],
    [one, other],
  ] as const) {
    const tree = formulaIn(sheet, r, c)
    if (tree && goesOnFrom(tree, before)) return asListed({ r, tree }, rows)
  }
  return null
}

/** The shared formula of a column that is known to calculate, though many records may have another one or an entry. */
export function calculatedIn(sheet: Sheet, rows: ListRows, c: number): Known | null {
  const shared = sharedFormula(sheet, rows, c) ?? goingOnOfTwo(sheet, rows, c)
  if (shared) return shared
  const known = (r: number): Known | null => {
    const tree = formulaIn(sheet, r, c)
    return tree && asListed({ r, tree }, rows)
  }
  let single: Known | null = null
  for (let r = rows.at - 1; r >= rows.first; r--) {
    const own = known(r)
    if (!own) continue
    if (single && isAlike(own, single)) return single
    single ??= own
  }
  for (let r = rows.at + rows.count; !single && r <= rows.last; r++) single = known(r)
  return single
}

/** Whether a row stands in another list of the sheet than a record, above or below it. */
function isInOtherList(sheet: Sheet, r: number, row: number, c: number): boolean {
  const own = currentRegion(sheet, r, c)
  return !own || row < own.r1 || row > own.r2
}

/**
 * Whether a shared formula would read another person's record of another list from a new row, where the others read that
 * of the same name, as what each member had last month: who is new has none there.
 */
export function readsSomeoneElse(sheet: Sheet, known: Known, rows: ListRows, r: number, c: number): boolean {
  const { at, count, first, last, isInserted } = rows
  /** Where a row of this sheet is now that new ones were inserted. */
  const now = (row: number): number => (isInserted && row >= at ? row + count : row)
  const home = now(known.r)
  const isOthers = (name: CellValue | undefined, nameHere: (row: number) => CellValue | undefined): boolean => {
    if (name === undefined) return false
    const own = nameHere(r)
    // A row that was just inserted has no name yet: what belongs to a record beside it isn't its own.
    if (own === undefined) return [at - 1, at + count].some(row => isSame(name, nameHere(row)))
    return !isSame(name, own)
  }
  return refsOf(known.tree).some(ref => {
    const { r1: row, c1 } = ref
    if (ref.deleted || ref.kind === 'cols' || ref.ar1 || row !== ref.r2) return false
    const other = ref.sheet === undefined ? sheet : sheetOf(ref, sheet)
    if (!other || (other === sheet && (row === known.r || (row >= first && row <= last)))) return false
    const there = other === sheet ? now(row) : row
    const [nameThere, nameHere] = [namesAround(other, there, c1), namesAround(sheet, home, c)]
    return (
      isOthers(nameThere(row + r - known.r), nameHere) &&
      isSame(nameThere(there), nameHere(home)) &&
      (other !== sheet || isInOtherList(sheet, home, there, c1))
    )
  })
}

/**
 * Whether a shared formula would read the headings from a row, where the others go on from a number: before the first
 * reading of a meter nothing was used, and a mean of three days begins with the third.
 */
const readsHeadings = (sheet: Sheet, { r, tree }: Known, at: number): boolean =>
  refsOf(tree).some(({ kind, deleted, sheet: other, ar1, r1, c1 }) => {
    if (kind === 'cols' || deleted || other !== undefined || ar1 || r1 >= r) return false
    const above = r1 + at - r
    return typeof sheet.getValue(r1, c1) === 'number' && (above < 0 || typeof sheet.getValue(above, c1) === 'string')
  })

/**
 * Whether a formula that reads the record above has nothing to go on from in another row, as the change since the last
 * reading has none in the first record, whose row is given: there it would calculate with a heading.
 */
export function hasNothingBefore(sheet: Sheet, { r, tree }: Known, row: number, c: number, first: number): boolean {
  const isHeading = (node: Node): boolean => {
    if (node.t !== 'ref' || node.kind === 'cols' || node.deleted || node.sheet !== undefined) return false
    const above = node.r1 + row - r
    if (node.ar1 || above >= first || typeof sheet.getValue(node.r1, node.c1) === 'string') return false
    return above < 0 || typeof sheet.getValue(above, node.c1) === 'string'
  }
  if (!refsOf(tree).some(isHeading)) return false
  const result = finalize(evaluate(asIn({ r, tree }, row), new CellContext(sheet.wb, sheet, row, c)))
  // Beside a record that is only begun a growth may be divided by nothing so far.
  const beside = sheet.getValue(r, c)
  if (isErr(result)) return !isErr(beside) || beside.code !== result.code
  // A record that is only begun may show nothing yet, as =IF(B2="","",B2-B1) does.
  const calculates = (node: Node): boolean =>
    node.t === 'bin' && !isComparison(node) && [node.a, node.b].some(part => isHeading(part))
  return typeof result !== 'number' && someNode(tree, calculates)
}

/** The formula that the rows beside new ones share in a column, and that these lack; null without any. */
export function missingFormula(sheet: Sheet, rows: ListRows, c: number): Known | null {
  const beside = [beyondBlank(sheet, rows.at, c, -1), beyondBlank(sheet, rows.at + rows.count - 1, c, 1)]
  const isBeside = beside.some(r => formulaIn(sheet, r, c) !== null)
  const known = isBeside && !sheet.getCell(rows.at, c)?.hasInput ? sharedFormula(sheet, rows, c) : null
  if (!known || readsSomeoneElse(sheet, known, rows, rows.at, c)) return null
  return !rows.isInserted && readsHeadings(sheet, known, rows.at) ? null : known
}
