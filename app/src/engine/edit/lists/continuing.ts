// New records of a list get the formula that the others share in a column, and those beside them go on from them: a
// balance that read the record above an inserted one reads the new one.
import { numbersFrom } from '../../core/index.ts'
import { mapRefs } from '../../parser/index.ts'
import type { Node, Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isOwnDay, isOwnNumber, isPlace } from './own-values.ts'
import { continueSeries } from './series.ts'
import {
  asIn,
  asListed,
  beyondBlank,
  calculatedIn,
  columnsOf,
  formulaIn,
  goesOnFrom,
  goingOnFrom,
  hasNothingBefore,
  inRow,
  isAlike,
  type Known,
  type ListRows,
  readsInRow,
  readsSomeoneElse,
  refsOf,
  rowRead,
  sharedFormula,
  writeFormula,
} from './shared-formulas.ts'

/** New rows of a list, and its other rows around them. */
export interface NewRows extends ListRows, Pick<Rect, 'c1' | 'c2'> {
  /** This many of the new rows, at their beginning, are headings of chapters and get no formulas. */
  headings?: number
}

/**
 * Whether a record keeps what it counts on from another one when new ones come between: its date, or the number of an
 * invoice. Numbers of the places change, which only tables tell apart.
 */
const stays = (sheet: Sheet, { r, tree }: Known, { first, last, isTable }: NewRows, c: number): boolean =>
  isOwnDay(sheet, { tree, r, c }) || (isTable === true && isOwnNumber(sheet, { tree, r, c }, { r1: first, r2: last }))

/**
 * Where a list ends there is nothing that a formula could go on from, as a balance does. So the outermost row that was
 * inserted above the first record begins as that record did, which goes on from the new ones now. The same below the
 * last record, where the newest is on top. True when the column is done, also where it began with a typed amount.
 */
function beginAnew(sheet: Sheet, known: Known, rows: NewRows, c: number): boolean {
  const { at, count, headings = 0, first, last, c1, c2, isInserted, isTable } = rows
  const behind = at + count
  const isAbove = at === first && behind <= last
  if (headings > 0 || (isAbove ? !isInserted : behind <= last || at <= first)) return false
  if (!goesOnFrom(known.tree, isAbove ? known.r - 1 : known.r + 1)) return false
  if (stays(sheet, known, rows, c)) return true
  // Of several rows inserted on top some may still be blank.
  const below = (isTable ? null : sheet.filled().span({ r1: behind, c1, r2: last, c2 }))?.r1 ?? behind
  const [edge, next] = isAbove ? [at, below] : [last, at - 1]
  const opening = sheet.getCell(next, c)
  // A balance that reads nothing beside it is like a typed one. The first number of the places goes to the new record.
  const isNumber = isPlace(sheet, { ...known, c }, { r1: next, r2: last })
  const isTyped = (cell: Cell | undefined): boolean =>
    cell?.hasInput === true && (!cell.f || (!isNumber && !readsInRow(cell.f, cell.r, columnsOf(known, rows))))
  if (opening?.f && !isTyped(opening)) {
    if (isAlike(known, asListed({ r: next, tree: opening.f }, rows))) return false
    // With the newest on top the last one may have a fee and go on from the next all the same.
    if (!isAbove && goesOnFrom(opening.f, next + 1)) return false
    if (!sheet.getCell(edge, c)?.hasInput) writeFormula(sheet, edge, c, inRow(opening.f, next, edge, rows))
  } else {
    // Records that came above a typed amount since have none.
    const begun = sheet.getCell(isAbove ? beyondBlank(sheet, next - 1, c, 1) : next, c)
    if (isTyped(begun)) return true
  }
  for (const r of numbersFrom(Math.min(edge, next), Math.max(edge, next))) {
    if (isAbove && r >= behind && r < next) continue
    if (r !== next && (r === edge || sheet.getCell(r, c)?.hasInput)) continue
    const tree = asIn(known, r)
    writeFormula(sheet, r, c, isAbove && r === next ? goingOnFrom(tree, r - 1, behind - 1) : tree)
  }
  return true
}

/**
 * Whether a new record goes on from one behind its neighbour `r`, as one that was moved to the top may still do: the
 * neighbour can't go on from it then.
 */
function goesOnBehind(sheet: Sheet, at: number, r: number, c: number): boolean {
  const tree = sheet.getCell(at, c)?.f
  const isBehind = (ref: RefNode): boolean => {
    const row = ref.c1 <= c && ref.c2 >= c ? rowRead(ref) : null
    return row !== null && (row - at) * (r - at) > 0
  }
  return !!tree && refsOf(tree).some(isBehind)
}

/** Has the record above new ones, and the one below them, go on from these, if the others go on from the next one. */
function linkNeighbours(sheet: Sheet, known: Known, rows: NewRows, c: number): void {
  const { at, count, first, last, isInserted } = rows
  const behind = at + count
  for (const [r, before, now] of [
    [at - 1, behind, at],
    [behind, at - 1, behind - 1],
  ] as const) {
    const tree = formulaIn(sheet, r, c)
    if (!tree || !goesOnFrom(tree, before) || !goesOnFrom(known.tree, known.r + now - r)) continue
    if (goesOnBehind(sheet, now, r, c) || stays(sheet, { r, tree }, rows, c)) continue
    const linked = goingOnFrom(tree, before, now)
    // One that was changed by hand, such as a balance with a fee, may pass over older rows on purpose.
    const isPassing = isInserted && r >= first && r <= last
    if (isPassing || isAlike(known, { r, tree: linked })) writeFormula(sheet, r, c, linked)
  }
}

/**
 * Has the running totals of a list, and other formulas that read from its first record on or up to its last one, begin
 * or end with new rows beside that. What its records share is given as it reads then.
 */
function runOverNew(sheet: Sheet, known: Known, { at, count, c1, c2 }: NewRows, c: number): Known {
  const behind = at + count
  const endsBeside = ({ kind, deleted, sheet: other, ar1, ar2, r1, r2 }: RefNode): boolean =>
    kind === 'range' && !deleted && !other && ar1 !== ar2 && (ar1 ? r1 === behind : r2 === at - 1)
  if (!refsOf(known.tree).some(endsBeside)) return known
  const now = (tree: Node): Node =>
    mapRefs(tree, ref => (endsBeside(ref) ? { ...ref, ...(ref.ar1 ? { r1: at } : { r2: behind - 1 }) } : ref))
  for (const cell of [...formulasReading(sheet, { r1: Math.max(0, at - 1), c1, r2: behind, c2 })]) {
    const isOfColumn = cell.sheet === sheet && cell.c === c
    if (isOfColumn && refsOf(cell.f!).some(endsBeside)) writeFormula(sheet, cell.r, c, now(cell.f!))
  }
  return { ...known, tree: now(known.tree) }
}

/**
 * The first record of a table that has what its column shares, as far as that reads others: the average of three days
 * begins with the third one, and a growth with the second year.
 */
function firstWith(sheet: Sheet, known: Known, rows: NewRows, c: number): number {
  const { at, count, first, isTable } = rows
  const opening = at === first ? at + count : first
  const tree = formulaIn(sheet, opening, c)
  if (!isTable || (tree && isAlike(known, asListed({ r: opening, tree }, rows)))) return first
  const above = refsOf(known.tree).map(ref => (ref.kind === 'cols' || ref.deleted || ref.ar1 ? 0 : known.r - ref.r1))
  return first + Math.max(0, ...above)
}

/**
 * Gives the blank cells of new rows in one column the formula that the rows around them share. With `isCalculated` the
 * column is known to have one, though some rows may have been typed over. The caller recalculates.
 */
export function continueFormula(sheet: Sheet, rows: NewRows, c: number, isCalculated = false): void {
  const { at, count, headings = 0 } = rows
  const shared = (isCalculated ? calculatedIn : sharedFormula)(sheet, rows, c)
  if (continueSeries(sheet, shared, rows, c) || !shared || beginAnew(sheet, shared, rows, c)) return
  const known = runOverNew(sheet, shared, rows, c)
  const begins = firstWith(sheet, known, rows, c)
  const isOut = (r: number): boolean => r === rows.first && hasNothingBefore(sheet, known, r, c, r)
  for (const r of numbersFrom(at + headings, at + count - 1)) {
    if (r < begins || sheet.getCell(r, c)?.hasInput || isOut(r) || readsSomeoneElse(sheet, known, rows, r, c)) continue
    writeFormula(sheet, r, c, asIn(known, r))
  }
  linkNeighbours(sheet, known, rows, c)
}
