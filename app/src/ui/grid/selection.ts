// What lies over the cells of a pane while somebody works in them: the selection with its fill handle,
// the border around copied cells, and the references of a formula that is being edited.
import type { Rect } from '../../engine/types.ts'
import { drawArrows, drawCircles, drawNotes } from './auditing.ts'
import { REF_COLORS } from './colors.ts'
import type { Box } from './drag.ts'
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'
import { drawListButton } from './marks.ts'
import { onSheet } from './positions.ts'

const POINTED = '#3d7bd9'
const PREVIEW = '#7a7f8a'

const sameRect = (a: Rect, b: Rect): boolean => a.r1 === b.r1 && a.c1 === b.c1 && a.r2 === b.r2 && a.c2 === b.c2

/** The place of a range, cut to the sheet. */
function boxOf(grid: Grid, range: Rect): Box {
  const { r1, c1, r2, c2 } = onSheet(range)
  return grid.rectOf(r1, c1, r2, c2)
}

function drawCopied(grid: Grid): void {
  const { app, sheet, pen, theme, marchOffset } = grid
  const { clip } = app
  if (!clip?.active || clip.uid !== sheet.uid) return
  const { x, y, w, h } = boxOf(grid, clip.range)
  pen.frame(x, y, w - 1, h - 1, 2, theme.selLine, [5, 3], marchOffset)
}

function drawReferences(grid: Grid): void {
  const { app, sheet, pen } = grid
  const { editor } = app
  if (!editor.active) return
  for (const [i, ref] of (editor.refs ?? []).entries()) {
    if (ref.sheet.uid !== sheet.uid) continue
    const color = REF_COLORS[i % REF_COLORS.length]!
    const { x, y, w, h } = boxOf(grid, ref)
    pen.fill(x, y, w, h, `${color}22`)
    pen.frame(x, y, w - 1, h - 1, 2, color)
    for (const cx of [x, x + w]) for (const cy of [y, y + h]) pen.fill(cx - 3, cy - 3, 5, 5, color)
  }
  const { pointRange } = editor
  if (pointRange?.sheet.uid !== sheet.uid) return
  const { x, y, w, h } = boxOf(grid, pointRange)
  pen.frame(x, y, w - 1, h - 1, 2, POINTED, [4, 3])
}

/** Fills a box but for a part of it. */
function fillAround({ pen, theme }: Grid, { x, y, w, h }: Box, hole: Box): void {
  const { selFill } = theme
  const top = Math.max(y, hole.y)
  const bottom = Math.min(y + h, hole.y + hole.h)
  pen.fill(x, y, w, top - y, selFill)
  pen.fill(x, bottom, w, y + h - bottom, selFill)
  pen.fill(x, top, hole.x - x, bottom - top, selFill)
  pen.fill(hole.x + hole.w, top, x + w - hole.x - hole.w, bottom - top, selFill)
}

function drawRanges(grid: Grid): void {
  const { app, sheet, pen, theme } = grid
  const { ranges, active } = app.sel
  const { r, c } = active
  const activeArea = sheet.mergeAt(r, c) ?? { r1: r, c1: c, r2: r, c2: c }
  const activeBox = boxOf(grid, activeArea)
  const current = boxOf(grid, ranges.at(-1)!)

  if (ranges.length > 1) {
    for (const range of ranges) {
      const { x, y, w, h } = boxOf(grid, range)
      pen.fill(x, y, w, h, theme.selFill)
    }
  } else if (!sameRect(ranges[0]!, activeArea)) fillAround(grid, current, activeBox)

  pen.frame(current.x - 0.5, current.y - 0.5, current.w, current.h, 2, theme.selLine)
  if (ranges.length > 1) {
    pen.frame(activeBox.x + 0.5, activeBox.y + 0.5, activeBox.w - 2, activeBox.h - 2, 1, theme.selLine)
  } else if (!app.editor.active) drawFillHandle(grid, current)
}

function drawFillHandle({ pen, theme }: Grid, { x, y, w, h }: Box): void {
  const right = Math.round(x + w)
  const bottom = Math.round(y + h)
  pen.fill(right - 5, bottom - 5, 1, 9, theme.bg)
  pen.fill(right - 5, bottom - 5, 9, 1, theme.bg)
  pen.fill(right - 4, bottom - 4, 7, 7, theme.selLine)
}

function drawFillTarget(grid: Grid): void {
  const { drag, pen } = grid
  if (drag?.type !== 'fill' || !drag.target) return
  const { x, y, w, h } = boxOf(grid, drag.target)
  pen.frame(x + 0.5, y + 0.5, w - 2, h - 2, 1, PREVIEW, [3, 3])
}

/** Draws all of it in the current pane. */
function drawOverCells(grid: Grid): void {
  drawCopied(grid)
  drawReferences(grid)
  drawRanges(grid)
  drawFillTarget(grid)
  drawCircles(grid)
  drawArrows(grid)
  if (grid.app.showNotes) drawNotes(grid)
  drawListButton(grid)
}

/** Draws the selection and everything that goes with it into each of the panes, clipped to it. */
export function drawSelection(grid: Grid, panes: readonly Pane[]): void {
  for (const pane of panes) {
    if (pane.w <= 0 || pane.h <= 0) continue
    grid.withPane(panes.length > 1 ? pane : null, () =>
      grid.pen.within(pane.x, pane.y, pane.w, pane.h, () => drawOverCells(grid)),
    )
  }
}
