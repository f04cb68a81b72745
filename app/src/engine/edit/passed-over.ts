// A row that is inserted into a list that is no table comes blank, and the row below it goes on reading the one above it:
// a balance, the days since the last payment, the time of the next stop. Once the new row has got its own formulas the row
// below goes on from it. Without that its amounts would be missing in all that follows. The same for columns, such as the
// months of a budget, each of which begins with what the last one left.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { isWholeCol, joined } from '../core/rects.ts'
import { isSameDown, mapRefs, shiftAst, someNode } from '../parser/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { tableAt } from '../tables/index.ts'
import type { Node, Rect, RefNode } from '../types.ts'
import type { CellPos } from '../workbook/selection.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** A formula that may pass over the row above it, or over the column before it. */
export interface Passing extends CellPos {
  isDown: boolean
}

/** Rows or columns that may have been inserted together. */
const MOST_LINES = 100
/** Rows above and below new cells in which the next column may go on from them, and rows of new cells for which it is asked. */
const NEAR = 100
const MOST_ROWS = 1000

/** The last row, or column, that a reference names by its distance on the formula's own sheet; null for all others. */
function lineRead({ sheet, kind, deleted, ar2, ac2, r2, c2 }: RefNode, isDown: boolean): number | null {
  if (sheet !== undefined || (kind !== 'cell' && kind !== 'range') || deleted || (isDown ? ar2 : ac2)) return null
  return isDown ? r2 : c2
}

/** How many lines up to one a formula behind it may pass over: none when it reads that one. */
function distances(tree: Node, line: number, isDown: boolean): Set<number> {
  const found = new Set<number>()
  const readsIt = someNode(tree, node => {
    const read = node.t === 'ref' ? lineRead(node, isDown) : null
    if (read !== null && read < line && line - read <= MOST_LINES) found.add(line - read)
    return read === line
  })
  return readsIt ? new Set() : found
}

/** The formulas among some cells that may pass over the line before theirs. */
const passingIn = (sheet: Sheet, cells: Rect, isDown: boolean): Passing[] =>
  cellsIn(sheet, cells).flatMap(({ f, r, c }) =>
    f && distances(f, (isDown ? r : c) - 1, isDown).size > 0 && !tableAt(sheet, r, c) ? [{ r, c, isDown }] : [],
  )

/**
 * The formulas right below and beside some cells that may pass over the last of these, as long as something is blank there.
 * Ask before it is written.
 */
export function formulasPassing(sheet: Sheet, area: Rect): Passing[] {
  const { r1, c1, c2 } = area
  // Whole columns end with what is filled.
  const r2 = isWholeCol(area) ? sheet.usedBounds().r2 : area.r2
  const hasBlank = (line: Rect): boolean =>
    cellsIn(sheet, line).filter(({ hasInput }) => hasInput).length <= line.r2 - line.r1 + line.c2 - line.c1
  if (sheet.protection) return []
  const goesDown = r2 > 0 && r2 + 1 < MAX_ROWS && hasBlank({ r1: r2, c1, r2, c2 })
  const goesAcross = r2 - r1 < MOST_ROWS && c2 > 0 && c2 + 1 < MAX_COLS && hasBlank({ r1, c1: c2, r2, c2 })
  const below = { r1: r2 + 1, c1: 0, r2: r2 + 1, c2: MAX_COLS - 1 }
  const beside = { r1: Math.max(0, r1 - NEAR), c1: c2 + 1, r2: Math.min(MAX_ROWS - 1, r2 + NEAR), c2: c2 + 1 }
  return [...(goesDown ? passingIn(sheet, below, true) : []), ...(goesAcross ? passingIn(sheet, beside, false) : [])]
}

/** The cells of some of these formulas, for undo. */
export const areasOfPassing = (formulas: readonly Passing[]): Rect[] =>
  joined(formulas.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c })))

/** A formula that reads a line by its distance as it reads when it passes over that line and others before it. */
const passing = (tree: Node, line: number, count: number, isDown: boolean): Node =>
  mapRefs(tree, ref => {
    if (lineRead(ref, isDown) === null) return ref
    const moved = (at: number, isFixed: boolean): number =>
      !isFixed && at <= line && at > line - count ? at - count : at
    return isDown
      ? { ...ref, r1: moved(ref.r1, ref.ar1), r2: moved(ref.r2, ref.ar2) }
      : { ...ref, c1: moved(ref.c1, ref.ac1), c2: moved(ref.c2, ref.ac2) }
  })

/** Whether something stands in all cells of a line that a formula reads by their distance. */
const readsFilled = (sheet: Sheet, tree: Node, line: number, isDown: boolean): boolean =>
  !someNode(
    tree,
    node => node.t === 'ref' && lineRead(node, isDown) === line && !sheet.getCell(node.r2, node.c2)?.hasInput,
  )

/**
 * Has formulas that pass over the line before theirs go on from it, where that has the formula now that the list has, and
 * what this reads. A copy of such a formula in the new line passes over one, too, and gets that of the list. The caller
 * recalculates.
 */
export function goOnFromNew(sheet: Sheet, formulas: readonly Passing[]): void {
  for (const { r, c, isDown } of formulas) {
    const [dr, dc, line] = isDown ? [1, 0, r - 1] : [0, 1, c - 1]
    /** The formula of a cell of the list, counted from this one, as this one would have it. */
    const likeThat = (by: number): Node | null => {
      const at = { r: r + by * dr, c: c + by * dc }
      const tree = at.r < 0 || at.c < 0 ? null : sheet.getCell(at.r, at.c)?.f
      return tree ? shiftAst(tree, -by * dr, -by * dc) : null
    }
    const write = (by: number, tree: Node): void =>
      void sheet.wb.setFormulaAst(sheet, r + by * dr, c + by * dc, shiftAst(tree, by * dr, by * dc), {
        recalc: false,
        keepFormat: true,
      })
    const own = likeThat(0)
    const before = likeThat(-1)
    if (!own || !before) continue
    const isSame = (a: Node | null, b: Node | null): boolean => a !== null && b !== null && isSameDown(a, b, 0)
    const isCopied = isSame(before, own)
    for (const count of distances(own, line, isDown)) {
      const [above, below] = [likeThat(-1 - count), likeThat(1)]
      const usual = isCopied ? above : before
      const isListed = isSame(usual, below) || (!isCopied && isSame(usual, above))
      if (!usual || !isListed || isSame(usual, own) || !isSame(passing(usual, line, count, isDown), own)) continue
      for (let by = -count; by < 0; by++) if (isSame(likeThat(by), own)) write(by, usual)
      if (readsFilled(sheet, usual, line, isDown)) write(0, usual)
      break
    }
  }
}

/** Writes into some cells, and has the formulas behind them go on from what came there. */
export function writeBetween<T>(sheet: Sheet, area: Rect, write: () => T): T {
  const formulas = formulasPassing(sheet, area)
  const result = write()
  goOnFromNew(sheet, formulas)
  return result
}
