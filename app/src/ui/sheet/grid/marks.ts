// Small signs on cells: the corner of a cell with a note, and the buttons that open filters and lists.
import { KC, KEY, KR } from '../../../engine/core/index.ts'
import { shownCell } from '../../../engine/core/rects.ts'
import { showsButton } from '../../../engine/edit/filter/rows.ts'
import type { Box } from './drag.ts'
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'
import type { Painter } from './painter.ts'

const NOTE = '#d64545'
const SORTED = '#e8772e'
/** Side of a button at 100% zoom. */
export const BUTTON = 16

/** Cells of a pane that have a note, found the cheaper way. */
function notedCells({ sheet }: Grid, pane: Pane): number[] {
  const { comments } = sheet
  if (comments.size <= pane.rows.length * pane.cols.length) return [...comments.keys()]
  return pane.rows.flatMap(({ r }) => pane.cols.map(({ c }) => KEY(r, c)).filter(key => comments.has(key)))
}

/** A corner on every cell of a pane that has a note. */
export function drawNoteMarks(grid: Grid, pane: Pane): void {
  const { sheet, painter, z } = grid
  if (sheet.comments.size === 0) return
  const size = 6 * z
  for (const key of notedCells(grid, pane)) {
    const row = pane.rowMap.get(KR(key))
    const col = pane.colMap.get(KC(key))
    if (!row || !col || row.h <= 0 || col.w <= 0) continue
    const merged = sheet.mergeAt(row.r, col.c)
    const edge = merged ? grid.xOf(merged.c2) + sheet.colWidth(merged.c2) * z : col.x + col.w
    const right = painter.edge(edge) - 1
    const top = painter.edge(row.y) + 1
    painter.polygon([right - size, top, right, top, right, top + size], NOTE)
  }
}

interface ButtonLook {
  fill: string
  line: string
  glyph: string
}
const FILTER: ButtonLook = { fill: '#f2f2f2', line: '#a0a0a0', glyph: '#444' }
const LIST: ButtonLook = { fill: '#f0f0f0', line: '#999', glyph: '#333' }

function drawButton(
  painter: Painter,
  x: number,
  y: number,
  z: number,
  look: ButtonLook,
  glyph: readonly number[],
): void {
  const side = BUTTON * z
  painter.fill(x, y, side, side, look.fill)
  painter.frame(x + 0.5, y + 0.5, side - 1, side - 1, 1, look.line)
  painter.polygon(
    glyph.map((value, i) => value + (i % 2 === 0 ? x : y)),
    look.glyph,
  )
}

/** The triangle that points down in a button. */
const arrowIn = (z: number): number[] => [4, 6, BUTTON - 4, 6, BUTTON / 2, BUTTON - 5].map(value => value * z)

/** A button on the header cells of the filters that lie in a pane. */
export function drawFilterButtons({ app, sheet, painter, z }: Grid, pane: Pane): void {
  const side = BUTTON * z
  const middle = side / 2
  const funnel = [
    [3 * z, 4 * z],
    [side - 3 * z, 4 * z],
    [middle + 1.5 * z, 9 * z],
    [middle + 1.5 * z, 13 * z],
    [middle - 1.5 * z, 12 * z],
    [middle - 1.5 * z, 9 * z],
  ].flat()
  for (const target of app.filterTargets(sheet)) {
    const row = pane.rowMap.get(target.r1)
    if (!row || row.h <= 0) continue
    for (const { c, x, w } of pane.cols) {
      if (w <= 0 || !showsButton(target, target.r1, c)) continue
      const left = Math.round(x + w - 2 - side)
      const top = Math.round(row.y + row.h - 2 - side)
      drawButton(painter, left, top, z, FILTER, target.criteria[c] ? funnel : arrowIn(z))
      if (target.sort?.col === c) painter.fill(left, top + side - 2, side, 2, SORTED)
    }
  }
}

/**
 * Where the active cell's list is opened: right beside the cell, also over a frozen or split line, and as high
 * as the cell. Null when the cell has no list or does not show.
 */
export function listStrip(grid: Grid): Box | null {
  const { app, sheet, layout, z } = grid
  const { r, c } = app.sel.active
  if (!layout?.rowMap.has(r) || !layout.colMap.has(c)) return null
  const rule = app.validationFor(r, c)
  if (rule?.type !== 'list' || rule.inCellDropdown === false) return null
  const { r1, c1, r2, c2 } = shownCell(sheet, r, c)
  const { x, y, w, h } = grid.withPane(null, () => grid.rectOf(r1, c1, r2, c2))
  return w > 0 && h > 0 ? { x: x + w, y, w: (BUTTON + 2) * z, h } : null
}

/** The button that opens the list of the active cell. */
export function drawListButton(grid: Grid): void {
  const { painter, z } = grid
  const strip = listStrip(grid)
  if (!strip) return
  const left = Math.round(strip.x) + 1
  const top = Math.round(strip.y + strip.h - BUTTON * z)
  drawButton(painter, left, top, z, LIST, arrowIn(z))
}
