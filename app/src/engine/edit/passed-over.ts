// A row that is inserted into a list that is no table comes blank, and the row below it goes on reading the one above it:
// a balance, the days since the last payment, the time of the next stop. Once the new row has got its own formulas the row
// below goes on from it. Without that its amounts would be missing in all that follows.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { isSameDown, mapRefs, shiftAst, someNode } from '../parser/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { tableAt } from '../tables/index.ts'
import type { Node, Rect, RefNode } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** Rows that may have been inserted together. */
const MOST_ROWS = 100

/** The last row that a reference names by its distance on the formula's own sheet; null for all others. */
const rowRead = ({ sheet, kind, deleted, ar2, r2 }: RefNode): number | null =>
  sheet === undefined && (kind === 'cell' || kind === 'range') && !deleted && !ar2 ? r2 : null

/** How many rows above the one at `r` a formula below it may pass over. */
function distances(tree: Node, r: number): Set<number> {
  const found = new Set<number>()
  someNode(tree, node => {
    const row = node.t === 'ref' ? rowRead(node) : null
    if (row !== null && row < r && r - row <= MOST_ROWS) found.add(r - row)
    return false
  })
  return found
}

/**
 * The formulas right below some cells, the last of which are still blank, that may pass over their row. Ask before
 * something is written there.
 */
export function formulasPassing(sheet: Sheet, { r2: r, c1, c2 }: Rect): Cell[] {
  if (sheet.protection || r === 0 || r + 1 >= MAX_ROWS) return []
  const filled = cellsIn(sheet, { r1: r, c1, r2: r, c2 }).filter(({ hasInput }) => hasInput)
  if (filled.length > c2 - c1) return []
  const below = cellsIn(sheet, { r1: r + 1, c1: 0, r2: r + 1, c2: MAX_COLS - 1 })
  return below.filter(({ f, c }) => f && distances(f, r).size > 0 && !tableAt(sheet, r + 1, c))
}

/** A formula that reads the row at `r` by its distance as it reads when it passes over that row and others above it. */
const passing = (tree: Node, r: number, count: number): Node =>
  mapRefs(tree, ref => {
    const moved = (row: number, isFixed: boolean): number =>
      !isFixed && row <= r && row > r - count ? row - count : row
    return rowRead(ref) === null ? ref : { ...ref, r1: moved(ref.r1, ref.ar1), r2: moved(ref.r2, ref.ar2) }
  })

/** Whether something stands in all cells of the row at `r` that a formula reads by their distance. */
const readsFilled = (sheet: Sheet, tree: Node, r: number): boolean =>
  !someNode(tree, node => node.t === 'ref' && rowRead(node) === r && !sheet.getCell(r, node.c2)?.hasInput)

/**
 * Has formulas that passed over the row above them go on from it, where that has the same formula now and what this reads.
 * The caller recalculates.
 */
export function goOnFromAbove(sheet: Sheet, cells: readonly Cell[]): void {
  for (const { r, c } of cells) {
    const own = sheet.getCell(r, c)?.f
    const above = sheet.getCell(r - 1, c)?.f
    if (!own || !above || isSameDown(above, own, 1)) continue
    const usual = shiftAst(above, 1, 0)
    const passes = [...distances(own, r - 1)].some(count => isSameDown(passing(usual, r - 1, count), own, 0))
    if (passes && readsFilled(sheet, usual, r - 1))
      sheet.wb.setFormulaAst(sheet, r, c, usual, { recalc: false, keepFormat: true })
  }
}
