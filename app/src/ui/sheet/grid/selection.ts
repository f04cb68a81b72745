// What lies over the cells of a pane: the selection with its fill handle,
// the border around copied cells, and the references of a formula that is being edited.

import { contains, sameRect, shownCell } from '../../../engine/core/rects.ts'
import type { Rect, SheetRect } from '../../../engine/types.ts'
import { drawArrows, drawCircles, drawNotes } from './auditing.ts'
import { REF_COLORS } from './colors.ts'
import type { Box } from './drag.ts'
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'
import { drawListButton } from './marks.ts'
import { onSheet } from './positions.ts'

const POINTED = '#3d7bd9'
const PREVIEW = '#7a7f8a'

/** The place of a range in a pane, or null when none of it shows: its lines would still reach into the pane. */
function boxIn(grid: Grid, { rows, cols }: Pane, range: Rect): Box | null {
  const { r1, c1, r2, c2 } = onSheet(range)
  const [row] = rows
  const [col] = cols
  if (!row || !col || r2 < row.r || c2 < col.c || r1 > rows.at(-1)!.r || c1 > cols.at(-1)!.c) return null
  return grid.rectOf(r1, c1, r2, c2)
}

function drawCopied(grid: Grid, pane: Pane): void {
  const { app, sheet, painter, theme, marchOffset } = grid
  const { clip } = app
  const box = clip?.active && clip.uid === sheet.uid ? boxIn(grid, pane, clip.range) : null
  if (box) painter.frame(box.x, box.y, box.w - 1, box.h - 1, 2, theme.selLine, [5, 3], marchOffset)
}

function drawReferences(grid: Grid, pane: Pane): void {
  const { app, sheet, painter } = grid
  const { refs, pointRange } = app.editor
  for (const [i, ref] of (refs ?? []).entries()) {
    const box = ref.sheet.uid === sheet.uid ? boxIn(grid, pane, ref) : null
    if (!box) continue
    const color = REF_COLORS[i % REF_COLORS.length]!
    const { x, y, w, h } = box
    painter.fill(x, y, w, h, `${color}22`)
    painter.frame(x, y, w - 1, h - 1, 2, color)
    for (const cx of [x, x + w]) for (const cy of [y, y + h]) painter.fill(cx - 3, cy - 3, 5, 5, color)
  }
  drawPointed(grid, pane, pointRange)
}

/** The cells that are being pointed at for a formula or a dialog. */
function drawPointed(grid: Grid, pane: Pane, range: SheetRect | null): void {
  const box = range?.sheet.uid === grid.sheet.uid ? boxIn(grid, pane, range) : null
  if (box) grid.painter.frame(box.x, box.y, box.w - 1, box.h - 1, 2, POINTED, [4, 3])
}

/** Fills a box except for a part of it. */
function fillAround({ painter, theme }: Grid, { x, y, w, h }: Box, hole: Box): void {
  const { selFill } = theme
  painter.fill(x, y, w, hole.y - y, selFill)
  painter.fill(x, hole.y + hole.h, w, y + h - hole.y - hole.h, selFill)
  painter.fill(x, hole.y, hole.x - x, hole.h, selFill)
  painter.fill(hole.x + hole.w, hole.y, x + w - hole.x - hole.w, hole.h, selFill)
}

/** A single range: its frame, and its colour everywhere but on the active cell. */
function drawRange(grid: Grid, pane: Pane, range: Rect, active: Rect): void {
  const box = boxIn(grid, pane, range)
  if (!box) return
  const { x, y, w, h } = box
  const { painter, theme } = grid
  if (!contains(range, active)) painter.fill(x, y, w, h, theme.selFill)
  else if (!sameRect(range, active)) fillAround(grid, box, grid.rectOf(active.r1, active.c1, active.r2, active.c2))
  painter.frame(x - 0.5, y - 0.5, w, h, 2, theme.selLine)
  if (!grid.app.editor.active) drawFillHandle(grid, box)
}

/** Several ranges: each has the colour, the last one the frame, and the active cell a thin one. */
function drawSeveral(grid: Grid, pane: Pane, ranges: readonly Rect[], active: Rect): void {
  const { painter, theme } = grid
  for (const range of ranges) {
    const box = boxIn(grid, pane, range)
    if (box) painter.fill(box.x, box.y, box.w, box.h, theme.selFill)
  }
  const current = boxIn(grid, pane, ranges.at(-1)!)
  if (current) painter.frame(current.x - 0.5, current.y - 0.5, current.w, current.h, 2, theme.selLine)
  const box = boxIn(grid, pane, active)
  if (box) painter.frame(box.x + 0.5, box.y + 0.5, box.w - 2, box.h - 2, 1, theme.selLine)
}

function drawRanges(grid: Grid, pane: Pane): void {
  // The frame is where the keys go.
  if (grid.app.hasSelectedDrawing()) return
  const { ranges, active } = grid.app.sel
  const { r, c } = active
  const area = shownCell(grid.sheet, r, c)
  if (ranges.length === 1) drawRange(grid, pane, ranges[0]!, area)
  else drawSeveral(grid, pane, ranges, area)
}

function drawFillHandle({ painter, theme }: Grid, { x, y, w, h }: Box): void {
  const right = Math.round(x + w)
  const bottom = Math.round(y + h)
  painter.fill(right - 5, bottom - 5, 1, 9, theme.bg)
  painter.fill(right - 5, bottom - 5, 9, 1, theme.bg)
  painter.fill(right - 4, bottom - 4, 7, 7, theme.selLine)
}

function drawFillTarget(grid: Grid, pane: Pane): void {
  const { drag, painter } = grid
  const box = drag?.type === 'fill' && drag.target ? boxIn(grid, pane, drag.target) : null
  if (box) painter.frame(box.x + 0.5, box.y + 0.5, box.w - 2, box.h - 2, 1, PREVIEW, [3, 3])
}

/** Draws all of it into one pane. */
function drawOverCells(grid: Grid, pane: Pane): void {
  drawCopied(grid, pane)
  if (grid.app.editor.active) drawReferences(grid, pane)
  drawPointed(grid, pane, grid.app.dialogs.picker?.range ?? null)
  drawRanges(grid, pane)
  drawFillTarget(grid, pane)
  drawCircles(grid, pane)
  drawArrows(grid)
}

/** Draws into each of the panes, clipped to it. */
function inEach(grid: Grid, panes: readonly Pane[], draw: (grid: Grid, pane: Pane) => void): void {
  for (const pane of panes) {
    if (pane.w <= 0 || pane.h <= 0) continue
    grid.withPane(panes.length > 1 ? pane : null, () =>
      grid.painter.within(pane.x, pane.y, pane.w, pane.h, () => draw(grid, pane)),
    )
  }
}

/** Draws the selection and everything that goes with it. */
export function drawSelection(grid: Grid, panes: readonly Pane[]): void {
  inEach(grid, panes, drawOverCells)
  drawListButton(grid)
}

/** Draws the notes that are shown all the time; charts must not hide them. */
export function drawShownNotes(grid: Grid, panes: readonly Pane[]): void {
  if (grid.app.showNotes) inEach(grid, panes, drawNotes)
}
