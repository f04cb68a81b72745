// Splitting the window's view of a sheet into panes that scroll by themselves. A split is a way of looking at
// the sheet: it is no undo step and leaves the workbook unchanged.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { SplitPanes } from '../../../engine/workbook/records.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownCol, nextShownRow } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { GridLayout } from '../../sheet/grid/index.ts'
import { toast } from '../../widgets/index.ts'
import { fitLook } from '../../window/undo/index.ts'

/** Pixels that a split must leave for the main pane, below the headers and from the left edge of the grid. */
const LEAST_BELOW = 12
const LEAST_BESIDE = 40

/** One axis of the sheet as it is shown. */
interface AxisView {
  /** First row or column shown, and how many of the sheet there are. */
  first: number
  count: number
  /**
   * Pixels at 100% zoom that the cells have, and from their start to the active cell; null when no pane can begin
   * there.
   */
  room: number
  toActive: number | null
  active: number
  sizeOf(index: number): number
  nextShown(index: number): number
}

/** Size of the first pane at 100% zoom, and the first row or column of the other one. */
interface Cut {
  size: number
  next: number
}

/** Through the middle, along whole rows or columns. */
function middleCut({ first, count, room, sizeOf, nextShown }: AxisView): Cut {
  let size = 0
  let next = first
  while (next < count - 1 && size + sizeOf(next) <= room / 2) {
    size += sizeOf(next)
    next = Math.min(nextShown(next + 1), count - 1)
  }
  return { size, next }
}

/** Along the active cell, where that leaves two panes. */
const activeCut = ({ first, toActive, active }: AxisView): Cut =>
  toActive ? { size: toActive, next: active } : { size: 0, next: first }

/** How a sheet is split at the active cell, or through the middle when that stands at the top left. */
function splitAt(
  sheet: Sheet,
  layout: GridLayout,
  { r, c }: CellPos,
): { split: SplitPanes; view: { top: number; left: number } } {
  const { z, W, H, hdrW, hdrH, rowMap, colMap } = layout
  const { top, left } = sheet.view ?? { top: 0, left: 0 }
  const y = rowMap.get(r)?.y
  const x = colMap.get(c)?.x
  const rows: AxisView = {
    first: top,
    count: MAX_ROWS,
    room: (H - hdrH) / z,
    toActive: y !== undefined && y < H - LEAST_BELOW ? (y - hdrH) / z : null,
    active: r,
    sizeOf: row => sheet.rowHeight(row),
    nextShown: row => nextShownRow(sheet, row),
  }
  const cols: AxisView = {
    first: left,
    count: MAX_COLS,
    room: (W - hdrW) / z,
    toActive: x !== undefined && x - hdrW < W - LEAST_BESIDE ? (x - hdrW) / z : null,
    active: c,
    sizeOf: col => sheet.colWidth(col),
    nextShown: col => nextShownCol(sheet, col),
  }
  const cutOf = rows.toActive || cols.toActive ? activeCut : middleCut
  let down = cutOf(rows)
  const across = cutOf(cols)
  if (Math.round(down.size) === 0 && Math.round(across.size) === 0) {
    // Rows higher than half the window.
    const shown = layout.rows.filter(({ h }) => h > 0).length
    down = { size: rows.room / 2, next: Math.min(MAX_ROWS - 1, top + Math.max(1, Math.floor(shown / 2))) }
  }
  return {
    split: { h: Math.round(down.size), w: Math.round(across.size), top, left },
    view: { top: down.next, left: across.next },
  }
}

const operations = {
  /** Splits the active sheet's view, or makes it one again. */
  toggleSplit(this: App): void {
    const { sheet, grid, sel } = this
    if (sheet.split) {
      this.removeSplit()
      return
    }
    if (this.viewMode === 'pagelayout') {
      toast('Pages are not split into panes. Switch to Normal view first (View > Normal).')
      return
    }
    const before = sheet.freeze
    sheet.freeze = { rows: 0, cols: 0 }
    fitLook(sheet, before)
    const { split, view } = splitAt(sheet, grid.computeLayout(), sel.active)
    sheet.split = split
    sheet.view = view
    grid.invalidate()
    this.refreshUI()
  },
  /** Closes the upper panes ("y"), the left ones ("x"), or both; what they show stays in sight. */
  removeSplit(this: App, axis: 'x' | 'y' | 'xy' = 'xy'): void {
    const { sheet, grid } = this
    const { split } = sheet
    if (!split) return
    const { rows, cols } = sheet.freeze
    if (axis !== 'x' && split.h > 0) {
      grid.view.top = Math.max(rows, split.top)
      split.h = 0
    }
    if (axis !== 'y' && split.w > 0) {
      grid.view.left = Math.max(cols, split.left)
      split.w = 0
    }
    if (split.h === 0 && split.w === 0) sheet.split = undefined
    grid.invalidate()
    this.refreshUI()
  },
}
type Splitting = typeof operations
declare module '../../app.ts' {
  interface App extends Splitting {}
}

export function installSplitting(app: typeof App): void {
  extend(app, operations)
}
