// What happens while the mouse is dragged over the grid, and when it is released. A drag only previews; at
// the release one command makes the change, so that it is one step to undo.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { clamp } from '../../../engine/core/numbers.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { CellTarget } from '../../widgets/dialogs.ts'
import type { FillDrag, GridDrag, MoveDrag, Point, SplitBarDrag } from './drag.ts'
import type { Grid } from './grid.ts'
import { hitLayout } from './hit.ts'
import { SPLIT_BAR } from './layout.ts'
import { intoFirst } from './scrolled.ts'

/** A pane smaller than this, in pixels at 100% zoom, closes. */
const SMALLEST_PANE = 12
/** Milliseconds between two scroll steps while the mouse is at the edge. */
const SCROLL_PACE = 100
/** Pixels further out at which the sheet scrolls twice as fast as at the edge; at double the distance three times. */
const FASTER = 30
/** Pixels from the canvas's edge that count as beyond it. */
const SCROLL_EDGE = 4
/** Pixels that the fill handle is pulled at least: a click on a cell beside it moves the mouse a little, too. */
const LEAST_PULL = 5

/** What dragging the fill handle to a cell would fill; rows win over columns, and inside the source it shrinks. */
export function fillTarget(src: Rect, r: number, c: number): FillDrag['target'] {
  const rows = r > src.r2 ? r - src.r2 : Math.min(0, r - src.r1)
  const cols = c > src.c2 ? c - src.c2 : Math.min(0, c - src.c1)
  if (rows !== 0 && Math.abs(rows) >= Math.abs(cols)) {
    return { ...src, r1: Math.min(src.r1, r), r2: Math.max(src.r2, r) }
  }
  if (cols !== 0) return { ...src, c1: Math.min(src.c1, c), c2: Math.max(src.c2, c) }
  return r < src.r2 ? { ...src, r2: r, shrink: true } : null
}

/** Where a block goes when the cell it was taken by is dragged to another; it stays on the sheet. */
export function moveTarget({ src, r0, c0 }: Pick<MoveDrag, 'src' | 'r0' | 'c0'>, r: number, c: number): Rect {
  const down = clamp(r - r0, -src.r1, MAX_ROWS - 1 - src.r2)
  const right = clamp(c - c0, -src.c1, MAX_COLS - 1 - src.c2)
  return { r1: src.r1 + down, c1: src.c1 + right, r2: src.r2 + down, c2: src.c2 + right }
}

/** Extends the reference being pointed at to a cell, or to its whole column or row. */
export function pointTo(target: CellTarget, whole: 'row' | 'col' | undefined, r: number, c: number): void {
  target.pointExtend(whole === 'col' ? MAX_ROWS - 1 : r, whole === 'row' ? MAX_COLS - 1 : c)
}

function moveSplit(grid: Grid, { axis }: SplitBarDrag, { x, y }: Point): void {
  const { split } = grid.sheet
  const { layout, z } = grid
  if (!split || !layout) return
  // The middle of the bar follows the mouse.
  const [w, h] = [x - layout.hdrW - SPLIT_BAR / 2, y - layout.hdrH - SPLIT_BAR / 2]
  if (axis !== 'x') split.h = Math.max(0, Math.min(h, layout.H - layout.hdrH - 20)) / z
  if (axis !== 'y') split.w = Math.max(0, Math.min(w, layout.W - layout.hdrW - 40)) / z
  grid.invalidate()
}

/** Drags that follow the cells under the mouse, and scroll when it leaves them. */
function dragOverCells(grid: Grid, drag: GridDrag, r: number, c: number): void {
  const { app } = grid
  switch (drag.type) {
    case 'cells':
      app.extendTo(r, c)
      break
    case 'cols':
      app.extendCols(c)
      break
    case 'rows':
      app.extendRows(r)
      break
    case 'point':
      pointTo(drag.target, drag.whole, r, c)
      break
    case 'fill':
      drag.target = fillTarget(drag.src, r, c)
      grid.invalidate()
      break
    case 'move':
      drag.target = moveTarget(drag, r, c)
      app.sel.ranges = [drag.target]
      grid.invalidate()
      break
  }
}

/** How far a point lies beyond the cells that scroll, in pixels with a sign; 0 where nothing is to scroll. */
function beyondEdge(grid: Grid, { x, y }: Point): { down: number; right: number } {
  const layout = grid.layout ?? grid.computeLayout()
  const { view, frozen, drag } = grid
  const top = layout.hdrH + layout.frozenH
  const left = layout.hdrW + layout.frozenW
  const [bottom, end] = [layout.H - SCROLL_EDGE, layout.W - SCROLL_EDGE]
  // A drag that began beside the main pane is at home there and scrolls nothing back.
  const canGoUp = (view.top > frozen.rows || intoFirst(grid, 'row') > 0) && !(drag?.pane && drag.pane.y < top)
  const canGoLeft = (view.left > frozen.cols || intoFirst(grid, 'col') > 0) && !(drag?.pane && drag.pane.x < left)
  return {
    down: y > bottom ? y - bottom : y < top && canGoUp ? y - top : 0,
    right: x > end ? x - end : x < left && canGoLeft ? x - left : 0,
  }
}

/** The cell that a drag is over: beyond the edge the last one that shows whole. */
function cellUnder(grid: Grid, { x, y }: Point): CellPos {
  const layout = grid.computeLayout()
  const { rows, cols, hdrW, hdrH, W, H } = layout
  // Over a page's header or footer the nearest cell counts.
  const { r, c } = hitLayout(layout, clamp(x, hdrW + 1, W - 1), clamp(y, hdrH + 1, H - 1))
  const { down, right } = beyondEdge(grid, { x, y })
  const lastRow = down > 0 ? rows.findLast(row => !row.frozen && row.h > 0 && row.y + row.h <= H) : undefined
  const lastCol = right > 0 ? cols.findLast(col => !col.frozen && col.w > 0 && col.x + col.w <= W) : undefined
  return { r: Math.min(r, lastRow?.r ?? r), c: Math.min(c, lastCol?.c ?? c) }
}

/** The next step of scrolling at the edge, and where the mouse is meanwhile. */
let scrolling: { timer?: ReturnType<typeof setTimeout>; point: Point; follow: () => void } | undefined

function stopScrolling(): void {
  clearTimeout(scrolling?.timer)
  scrolling = undefined
}

const operations = {
  /**
   * Has the sheet scroll as long as a drag is at or beyond an edge of the cells, at a pace that doesn't depend on how
   * often this is called. After each step `follow` shows the drag there, which calls this again.
   */
  scrollAtEdge(this: Grid, point: Point, follow: () => void): void {
    const { down, right } = beyondEdge(this, point)
    if (down === 0 && right === 0) {
      stopScrolling()
      return
    }
    if (scrolling) {
      Object.assign(scrolling, { point, follow })
      return
    }
    const { drag } = this
    const step = (): void => {
      const { point, follow } = scrolling!
      scrolling = undefined
      if (!drag || this.drag !== drag) return
      this.withPane(this.paneOfDrag(), () => {
        const { down, right } = beyondEdge(this, point)
        if (down !== 0) this.step('row', Math.sign(down))
        if (right !== 0) this.step('col', Math.sign(right))
        follow()
      })
    }
    const pace = SCROLL_PACE / (1 + Math.max(Math.abs(down), Math.abs(right)) / FASTER)
    scrolling = { point, follow, timer: setTimeout(step, pace) }
  },

  /** Shows what letting go here would do. */
  onDragMove(this: Grid, event: MouseEvent): void {
    const { drag, app, z } = this
    if (!drag) return
    const p = this.pos(event)
    switch (drag.type) {
      case 'splitBar':
        moveSplit(this, drag, p)
        return
      case 'resizeCol':
        drag.w = Math.max(0, Math.round(drag.w0 + (p.x - drag.x0) / z / app.wb.widening))
        app.previewColWidth(drag.c, drag.w)
        return
      case 'resizeRow':
        drag.h = Math.max(0, Math.round(drag.h0 + (p.y - drag.y0) / z))
        app.previewRowHeight(drag.r, drag.h)
        return
      case 'cells':
      case 'cols':
      case 'rows':
      case 'point':
      case 'fill':
      case 'move':
        break
      default:
        app.objDragMove(drag, p, event)
        return
    }
    if (drag.type === 'fill' && drag.from) {
      if (Math.hypot(p.x - drag.from.x, p.y - drag.from.y) < LEAST_PULL) return
      drag.from = null
    }
    this.scrollAtEdge(p, () => this.onDragMove(event))
    const { r, c } = cellUnder(this, p)
    dragOverCells(this, drag, r, c)
  },

  /**
   * Gives up filling or moving cells, or sizing columns or rows, before the mouse lets go. False when none of it is
   * going on.
   */
  giveUpDrag(this: Grid): boolean {
    const { drag, app } = this
    if (drag?.type === 'fill' || drag?.type === 'move') app.sel.ranges = [drag.src]
    else if (drag?.type === 'resizeCol' || drag?.type === 'resizeRow') app.endSizePreview()
    else return false
    this.drag = null
    stopScrolling()
    this.invalidate()
    app.refreshUI()
    return true
  },

  /** Lets go: the command that the drag stands for makes its change. */
  onUp(this: Grid, event: MouseEvent): void {
    const { drag, app, sheet } = this
    if (!drag) return
    this.drag = null
    stopScrolling()
    const ctrl = event.ctrlKey || event.metaKey
    switch (drag.type) {
      case 'splitBar': {
        const { split } = sheet
        if (split) {
          if (split.h < SMALLEST_PANE) split.h = 0
          if (split.w < SMALLEST_PANE) split.w = 0
          if (split.h === 0 && split.w === 0) sheet.split = undefined
        }
        break
      }
      case 'resizeCol':
        if (drag.w !== undefined) app.setColWidths(drag.c, drag.w)
        break
      case 'resizeRow':
        if (drag.h !== undefined) app.setRowHeights(drag.r, drag.h)
        break
      case 'fill':
        if (drag.target) app.fillDrag(drag.src, drag.target, ctrl)
        break
      case 'move': {
        const { src, target, copy } = drag
        // The target was only shown. Undo comes back to the selection from which the move began.
        app.sel.ranges = [src]
        if (target && (target.r1 !== src.r1 || target.c1 !== src.c1)) void app.moveRange(src, target, copy || ctrl)
        break
      }
      case 'point':
        drag.target.pointEnd()
        break
      case 'cells':
      case 'cols':
      case 'rows':
        if (app.painter) app.applyPainter()
        break
      default:
        app.objDragUp(drag, event)
        return
    }
    this.invalidate()
    app.refreshUI()
  },
}
export type DragOperations = typeof operations
export const dragging: DragOperations = operations
