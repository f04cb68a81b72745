// What a sheet's scroll position, its first row and column, doesn't say: how much of a first row that is higher than
// the window is scrolled out, and which frozen rows show where not all of them do. The same for columns.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { Axis } from '../../../engine/parser/index.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { Grid } from './grid.ts'
import type { Scrolled } from './layout.ts'

interface State {
  /** The sheet that it is for. */
  uid: number
  /** The line that is scrolled by a part, and by how many pixels at 100% zoom. */
  into: { [axis in Axis]: { line: number; pixels: number } }
  frozenFrom: { [axis in Axis]: number | undefined }
}
const states = new WeakMap<Grid, State>()

function stateOf(grid: Grid): State {
  const { uid } = grid.sheet
  const known = states.get(grid)
  if (known?.uid === uid) return known
  const none = { line: -1, pixels: 0 }
  const state = { uid, into: { row: none, col: none }, frozenFrom: { row: undefined, col: undefined } }
  states.set(grid, state)
  return state
}

const firstOf = ({ view }: Grid, axis: Axis): number => (axis === 'row' ? view.top : view.left)

/** Pixels at 100% zoom of the first row or column that are scrolled out. */
export function intoFirst(grid: Grid, axis: Axis): number {
  const { line, pixels } = stateOf(grid).into[axis]
  return line === firstOf(grid, axis) ? pixels : 0
}

/** Has the main pane begin with a row or column, or in the middle of one. */
export function scrollTo(grid: Grid, axis: Axis, line: number, pixels = 0): void {
  const { view } = grid
  if (line === firstOf(grid, axis) && pixels === intoFirst(grid, axis)) return
  if (axis === 'row') view.top = line
  else view.left = line
  stateOf(grid).into[axis] = { line, pixels }
  grid.invalidate()
}

/**
 * Has the frozen part begin with one of its rows or columns, where not all of them show;
 * without one, it shows the last.
 */
export function scrollFrozen(grid: Grid, axis: Axis, line?: number): void {
  stateOf(grid).frozenFrom[axis] = line === undefined ? undefined : Math.max(0, line)
  grid.invalidate()
}

/** What the layout must know of it. */
export function scrolledNow(grid: Grid): { [axis in Axis]: Scrolled } {
  const { into, frozenFrom } = stateOf(grid)
  const of = (axis: Axis): Scrolled => {
    const pixels = intoFirst(grid, axis)
    // Who comes back to the line later begins with it.
    if (pixels === 0) into[axis] = { line: -1, pixels: 0 }
    return { into: pixels, frozenFrom: frozenFrom[axis] }
  }
  return { row: of('row'), col: of('col') }
}

/** The rows or columns of a grid's main pane as scrolling sees them. Sizes are pixels at 100% zoom. */
export interface ScrollLines {
  first: number
  /** Those before this one are frozen. */
  frozen: number
  last: number
  /** Size of the pane. */
  room: number
  /** A step through a line that is larger than that. */
  part: number
  sizeOf(line: number): number
  /** The first line that shows, from one on or back to the frozen ones. */
  next(line: number): number
  previous(line: number): number
}

export function linesOf(grid: Grid, axis: Axis): ScrollLines {
  const { sheet, view, frozen, z } = grid
  const { H, W, hdrH, hdrW, frozenH, frozenW } = grid.layout ?? grid.computeLayout()
  if (axis === 'row') {
    return {
      first: view.top,
      frozen: frozen.rows,
      last: MAX_ROWS - 1,
      room: (H - hdrH - frozenH) / z,
      part: sheet.defaultRowH,
      sizeOf: r => {
        grid.app.fitRows(sheet, r, r)
        return sheet.rowHeight(r)
      },
      next: r => Math.min(nextShownRow(sheet, r), MAX_ROWS - 1),
      previous: r => Math.max(previousShownRow(sheet, r), frozen.rows),
    }
  }
  return {
    first: view.left,
    frozen: frozen.cols,
    last: MAX_COLS - 1,
    room: (W - hdrW - frozenW) / z,
    part: sheet.defaultColW,
    sizeOf: c => sheet.colWidth(c),
    next: c => Math.min(nextShownCol(sheet, c), MAX_COLS - 1),
    previous: c => Math.max(previousShownCol(sheet, c), frozen.cols),
  }
}
