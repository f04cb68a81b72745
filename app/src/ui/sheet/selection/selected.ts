// What editing commands ask about the selection: how much of the workbook a change of it may touch, and
// its rows, columns and cells.
import { isWholeCol, isWholeRow } from '../../../engine/core/index.ts'
import { areaOf, contains } from '../../../engine/core/rects.ts'
import type { CellChange } from '../../../engine/edit/obstacles.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { cellsOf, type Scope } from '../../window/undo/scope.ts'

/** Larger ranges are remembered as a whole sheet. */
const MOST_CELLS = 200_000

const ONE_RANGE = 'This command works only on the range you selected last.'

/** Every number from the first to the last of some runs, once and ascending. */
function numbersIn(runs: readonly (readonly [first: number, last: number])[]): number[] {
  const numbers: number[] = []
  for (const [first, last] of runs.toSorted((a, b) => a[0] - b[0])) {
    for (let i = Math.max(first, (numbers.at(-1) ?? -1) + 1); i <= last; i++) numbers.push(i)
  }
  return numbers
}

const operations = {
  isWholeCol,
  isWholeRow,
  /** The active cell; of whole rows or columns that of their headers, wherever the sheet is scrolled. */
  startOfRange(this: App): CellPos {
    const { range, sel } = this
    return { r: this.isWholeCol(range) ? 0 : sel.active.r, c: this.isWholeRow(range) ? 0 : sel.active.c }
  },
  /**
   * Tells that a command worked on the current range only, when other selected ranges reach beyond what it did.
   * To be called before the command selects something else.
   */
  tellOthersLeft(this: App, done?: Rect): void {
    const { ranges } = this.sel
    if (!ranges.every(range => contains(done ?? this.range, range))) toast(ONE_RANGE, 6000)
  },
  /** The undo scope of a change to the selected cells: of their contents, unless it says otherwise. */
  selScope(this: App, type?: CellChange): Scope {
    const { sheet } = this
    const rects = this.sel.ranges.map(range => ({ ...range }))
    const isLarge = (g: Rect): boolean => this.isWholeCol(g) || this.isWholeRow(g) || areaOf(g) > MOST_CELLS
    const scope = cellsOf(sheet, rects, type)
    return rects.some(isLarge) ? { type: 'sheet', sheet, changes: scope.changes } : scope
  },
  /** Selected rows, ascending. Whole columns give the used rows and one more. */
  selectedRows(this: App): number[] {
    const lastRow = (range: Rect): number =>
      this.isWholeCol(range) ? Math.min(range.r2, this.clipRange(range).r2 + 1) : range.r2
    return numbersIn(this.sel.ranges.map(range => [range.r1, lastRow(range)]))
  },
  /** Selected columns, ascending. */
  selectedCols(this: App): number[] {
    return numbersIn(this.sel.ranges.map(({ c1, c2 }) => [c1, c2]))
  },
  /** Visits the selected cells, or only those that hold something; blank rows that a filter hides are left out. */
  forEachSelCell(this: App, visit: (r: number, c: number) => void, options: { includeEmpty?: boolean } = {}): void {
    const { sheet } = this
    for (const range of this.sel.ranges) {
      const { r1, c1, r2, c2 } = this.clipRange(range)
      if (options.includeEmpty === false) {
        for (const [r, c] of sheet.iterValues({ r1, c1, r2, c2 })) visit(r, c)
        continue
      }
      for (let r = r1; r <= r2; r++) {
        if (sheet.filter && sheet.isRowHidden(r)) continue
        for (let c = c1; c <= c2; c++) visit(r, c)
      }
    }
  },
}
type Selected = typeof operations
declare module '../../app.ts' {
  interface App extends Selected {}
}

export function installSelected(app: typeof App): void {
  extend(app, operations)
}
