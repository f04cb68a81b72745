// A row that is inserted into a list that is no table comes blank, and the row below it goes on reading the one above
// it: a balance, the days since the last payment, the time of the next stop. Once the new row has got its own formulas
// the row below goes on from it. Without that its amounts would be missing in all that follows. Only inserted rows
// count: who passes over any other row, or over a column, such as a budget between two years, means it.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { isWholeCol, joined } from '../core/rects.ts'
import { isSameDown, mapRefs, shiftAst, someNode } from '../parser/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { tableAt } from '../tables/index.ts'
import type { Node, Rect, RefNode } from '../types.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** A formula that passes over inserted rows right above it. */
interface Passing extends CellPos {
  /** How many rows it may pass over. */
  readonly counts: readonly number[]
  /** Whether the row above lacks its formula so far, or something that this or the passing one reads there. */
  readonly isOpen: boolean
}

/** The formulas of a record that pass over inserted rows right above it. */
export interface PassingRecord {
  readonly formulas: readonly Passing[]
  /** The first row that is written: those above it stay as they are. */
  readonly from: number
}

/** Rows that may have been inserted together. */
const MOST_ROWS = 100

/** The last row that a reference names by its distance on the formula's own sheet; null for all others. */
const rowRead = ({ sheet, kind, deleted, ar2, r2 }: RefNode): number | null =>
  sheet !== undefined || (kind !== 'cell' && kind !== 'range') || deleted || ar2 ? null : r2

/** How many rows up to one a formula below it may pass over, of this many at most: none when it reads that one. */
function distances(tree: Node, line: number, most: number): number[] {
  const found = new Set<number>()
  const readsIt = someNode(tree, node => {
    const read = node.t === 'ref' ? rowRead(node) : null
    if (read !== null && read < line && line - read <= most) found.add(line - read)
    return read === line
  })
  return readsIt ? [] : [...found]
}

/** A formula that reads a row by its distance as it reads when it passes over that row and others before it. */
const passing = (tree: Node, line: number, count: number): Node =>
  mapRefs(tree, ref => {
    if (rowRead(ref) === null) return ref
    const moved = (at: number, isFixed: boolean): number =>
      !isFixed && at <= line && at > line - count ? at - count : at
    return { ...ref, r1: moved(ref.r1, ref.ar1), r2: moved(ref.r2, ref.ar2) }
  })

/** The formula of a cell as one `by` rows above it would have it; null without any. */
function seenAbove(sheet: Sheet, r: number, c: number, by: number): Node | null {
  const tree = r < 0 || r >= MAX_ROWS ? null : sheet.getCell(r, c)?.f
  return tree ? shiftAst(tree, -by, 0) : null
}

const isSame = (a: Node | null, b: Node | null): boolean => a !== null && b !== null && isSameDown(a, b, 0)

/** Whether something stands in all cells of a row that a formula reads by their distance. */
const readsFilled = (sheet: Sheet, tree: Node, line: number): boolean =>
  !someNode(tree, node => node.t === 'ref' && rowRead(node) === line && !sheet.getCell(node.r2, node.c2)?.hasInput)

/** Whether the formula of a cell is still to come, or something that it reads in its row. */
function isOpen(sheet: Sheet, r: number, c: number): boolean {
  const cell = sheet.getCell(r, c)
  return !cell?.hasInput || (cell.f !== null && !readsFilled(sheet, cell.f, r))
}

/**
 * Whether a formula that passes over rows up to one is still to find there what it reads: what a van had on the clock
 * at the end of a trip is typed after what it had at the beginning.
 */
const awaits = (sheet: Sheet, tree: Node, line: number, counts: readonly number[]): boolean =>
  someNode(tree, node => {
    const read = node.t === 'ref' ? rowRead(node) : null
    return node.t === 'ref' && read !== null && counts.includes(line - read) && !sheet.getCell(line, node.c2)?.hasInput
  })

/** Whether a formula reads what its list has it read, except for the rows that came between. */
function isOfList(sheet: Sheet, { r, c, counts }: Passing): boolean {
  const own = seenAbove(sheet, r, c, 0)
  return counts.some(count =>
    [1, -1 - count].some(by => {
      const other = seenAbove(sheet, r + by, c, by)
      return other !== null && isSame(passing(other, r - 1, count), own)
    }),
  )
}

/**
 * The records right below some cells that may pass over the last row of these, as long as something is blank there:
 * they can go on from it when it is complete. A record of which one formula was changed by hand stays as it is: its
 * formulas would read different rows. Ask before the cells are written.
 */
export function recordsPassing(sheet: Sheet, area: Rect): PassingRecord[] {
  // Whole columns end with what is filled.
  const line = isWholeCol(area) ? sheet.usedBounds().r2 : area.r2
  const r = line + 1
  const most = Math.min(MOST_ROWS, line - sheet.insertedRows.previousOutside(line))
  if (most <= 0 || r >= MAX_ROWS || sheet.protection) return []
  const filled = cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).filter(({ hasInput }) => hasInput)
  const records: Passing[][] = []
  let last = -2
  for (const { c, f } of filled.sort((a, b) => a.c - b.c)) {
    if (c > last + 1) records.push([])
    last = c
    if (!f || tableAt(sheet, r, c)) continue
    const counts = distances(f, line, most)
    const isAwaited = isOpen(sheet, line, c) || awaits(sheet, f, line, counts)
    if (counts.length > 0) records.at(-1)!.push({ r, c, counts, isOpen: isAwaited })
  }
  return records
    .filter(record => record.some(one => one.isOpen) && record.every(one => isOfList(sheet, one)))
    .map(formulas => ({ formulas, from: area.r1 }))
}

/** The cells whose formulas may change, for undo. */
export const areasOfPassing = (records: readonly PassingRecord[]): Rect[] =>
  joined(
    records.flatMap(({ formulas, from }) =>
      formulas.map(({ r, c, counts }) => ({ r1: Math.max(from, r - Math.max(...counts)), c1: c, r2: r, c2: c })),
    ),
  )

/**
 * The formula that a list has in a column where one passes over new rows, and over how many; null when it isn't clear.
 */
function usualFor(sheet: Sheet, { r, c, counts }: Passing): { tree: Node; count: number } | null {
  const likeThat = (by: number): Node | null => seenAbove(sheet, r + by, c, by)
  const [own, before, below] = [likeThat(0), likeThat(-1), likeThat(1)]
  // A copy of the record in the new row passes over one, too.
  const isCopied = isSame(before, own)
  for (const count of counts) {
    const above = likeThat(-1 - count)
    const tree = isCopied ? above : before
    const isListed = isSame(tree, below) || (!isCopied && isSame(tree, above))
    if (own && tree && isListed && !isSame(tree, own) && isSame(passing(tree, r - 1, count), own))
      return { tree, count }
  }
  return null
}

/**
 * Has records that pass over the rows before theirs go on from the last one, where that has the formulas now that the
 * list has, and what these read. All formulas of a record do, or none. The caller recalculates.
 */
export function goOnFromNew(sheet: Sheet, records: readonly PassingRecord[]): void {
  for (const { formulas, from } of records) {
    const found = formulas.flatMap(one => {
      const isCalculated = sheet.getCell(one.r - 1, one.c)?.isFormula === true
      return isCalculated ? [{ ...one, usual: usualFor(sheet, one) }] : []
    })
    if (found.some(({ usual }) => usual === null)) continue
    for (const { r, c, isOpen, usual } of found) {
      const { tree, count } = usual!
      const write = (row: number): void =>
        void sheet.wb.setFormulaAst(sheet, row, c, shiftAst(tree, row - r, 0), { recalc: false, keepFormat: true })
      const own = seenAbove(sheet, r, c, 0)
      if (!isOpen) continue
      for (let row = Math.max(r - count, from); row < r; row++) {
        if (isSame(seenAbove(sheet, row, c, row - r), own)) write(row)
      }
      if (readsFilled(sheet, tree, r - 1)) write(r)
    }
  }
}

/** Writes into some cells, and has the formulas below them go on from what came there. */
export function writeBetween<T>(sheet: Sheet, area: Rect, write: () => T): T {
  const records = recordsPassing(sheet, area)
  const result = write()
  goOnFromNew(sheet, records)
  return result
}
