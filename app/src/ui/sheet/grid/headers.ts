// The row and column headers with what the selection does to them, the corner, and the bands that
// show outline groups. They belong to the whole canvas, not to a pane.
import { colToName, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { OutlineGroup } from '../../../engine/workbook/outline.ts'
import { THEMES, textOn } from './colors.ts'
import { labelFont } from './fonts.ts'
import type { Grid } from './grid.ts'
import type { GridLayout } from './layout.ts'

const HIDDEN = '#7d8290'
const SELECT_ALL = '#6b707c'
const BRACKET = '#8a8f9a'
const SIGN = '#3b3f47'

type Marked = 'no' | 'partly' | 'wholly'

/** How far the selection takes in each row or column of an axis. */
function marker(ranges: readonly Rect[], axis: 'row' | 'col'): (index: number) => Marked {
  const spans = ranges.map(({ r1, r2, c1, c2 }) =>
    axis === 'row'
      ? { from: r1, to: r2, whole: c1 === 0 && c2 >= MAX_COLS - 1 }
      : { from: c1, to: c2, whole: r1 === 0 && r2 >= MAX_ROWS - 1 },
  )
  return index => {
    let marked: Marked = 'no'
    for (const { from, to, whole } of spans) {
      if (index < from || index > to) continue
      if (whole) return 'wholly'
      marked = 'partly'
    }
    return marked
  }
}

/** Draws headers, corner and outline bands over a painted canvas. */
export function drawHeaders(grid: Grid, layout: GridLayout): void {
  const { W, H, hdrW, hdrH, olW, olH } = layout
  if (grid.sheet.showHeadings) drawLabels(grid, layout)
  if (olW > 0 || olH > 0) drawOutline(grid, layout)
  if (!grid.sheet.showHeadings || (hdrW === 0 && hdrH === 0)) return
  const { painter, theme } = grid
  painter.across(0, W, hdrH - 0.5, 1, theme.hdrLine)
  painter.down(0, H, hdrW - 0.5, 1, theme.hdrLine)
}

interface Strip {
  /** Where the cells begin, where the frozen or split-off ones end, and where the canvas does. */
  from: number
  middle: number
  to: number
}

/** The part of a header that shows, and the middle of its label. */
function seen(
  { at, size, isBeside }: { at: number; size: number; isBeside: boolean },
  { from, middle, to }: Strip,
): { at: number; size: number; label: number } {
  const start = Math.max(at, isBeside ? from : middle)
  // The last one of a split-off pane runs on under the split line.
  const end = isBeside ? Math.min(at + size, middle) : at + size
  const isLarger = size > to - middle
  return { at: start, size: end - start, label: isLarger ? (start + Math.min(end, to)) / 2 : at + size / 2 }
}

function drawLabels(grid: Grid, layout: GridLayout): void {
  const { app, painter, theme, z } = grid
  const { W, H, hdrW, hdrH, olW, olH, rul } = layout
  /** Where the strips of letters and of numbers begin. */
  const top = olH + rul
  const left = olW + rul
  const font = labelFont(11, z)
  const baseline = 0.35 * Math.round(11 * z)
  const ranges = app.hasSelectedDrawing() ? [] : app.sel.ranges
  const numbered = app.r1c1()
  const labelColor = (marked: Marked): string =>
    marked === 'wholly' ? '#fff' : marked === 'partly' ? theme.hdrSelText : theme.hdrText
  const backColor = (marked: Marked): string => (marked === 'wholly' ? theme.hdrAllSel : theme.hdrSelBg)

  painter.fill(0, 0, W, hdrH, theme.hdrBg)
  painter.fill(0, 0, hdrW, H, theme.hdrBg)

  const colMarked = marker(ranges, 'col')
  const across = { from: hdrW, middle: hdrW + layout.frozenW, to: W }
  for (const { c, x: at, w: whole, frozen: isBeside = false } of layout.cols) {
    const { at: x, size: w, label: middle } = seen({ at, size: whole, isBeside }, across)
    if (w <= 0) continue
    const marked = colMarked(c)
    if (marked !== 'no') {
      painter.fill(x, top, w, hdrH - top, backColor(marked))
      painter.fill(x, hdrH - 2, w, 2, theme.selLine)
    }
    const label = numbered ? String(c + 1) : colToName(c)
    const write = (): void =>
      painter.text(label, middle, (top + hdrH) / 2 + baseline, font, labelColor(marked), 'center')
    if (w === whole && painter.width(label, font) <= w) write()
    else painter.within(x, top, w, hdrH - top, write)
    painter.down(top, hdrH, Math.round(x + w) - 0.5, 1, theme.hdrLine)
  }

  const rowMarked = marker(ranges, 'row')
  const down = { from: hdrH, middle: hdrH + layout.frozenH, to: H }
  for (const { r, y: at, h: whole, frozen: isBeside = false } of layout.rows) {
    const { at: y, size: h, label: middle } = seen({ at, size: whole, isBeside }, down)
    if (h <= 0) continue
    const marked = rowMarked(r)
    if (marked !== 'no') {
      painter.fill(left, y, hdrW - left, h, backColor(marked))
      painter.fill(hdrW - 2, y, 2, h, theme.selLine)
    }
    const write = (): void =>
      painter.text(String(r + 1), (left + hdrW) / 2, middle + baseline, font, labelColor(marked), 'center')
    if (h < whole || (whole > 6 && whole < 12 * z)) painter.within(left, y, hdrW - left, h, write)
    else if (whole > 6) write()
    painter.across(left, hdrW, Math.round(y + h) - 0.5, 1, theme.hdrLine)
  }

  for (const { x, w } of layout.cols) if (w === 0) painter.fill(x - 2, top + 2, 3, hdrH - top - 4, HIDDEN)
  for (const { y, h } of layout.rows) if (h === 0) painter.fill(left + 2, y - 2, hdrW - left - 4, 3, HIDDEN)

  painter.fill(0, 0, hdrW, hdrH, theme.hdrBg)
  if (hdrW - left > 8 && hdrH - top > 8) {
    const inner = Math.max(left + 4, hdrW - (hdrH - top) + 4)
    painter.polygon([hdrW - 4, top + 4, hdrW - 4, hdrH - 4, inner, hdrH - 4], SELECT_ALL)
  }
}

/** A small square button with a sign. */
function drawButton({ painter, theme, z }: Grid, x: number, y: number, text: string): void {
  const side = Math.round(11 * z)
  painter.fill(x, y, side, side, theme.bg)
  painter.frame(x + 0.5, y + 0.5, side - 1, side - 1, 1, BRACKET)
  painter.text(
    text,
    x + side / 2,
    y + side / 2 + 0.35 * Math.round(10 * z),
    labelFont(10, z),
    textOn(theme, undefined) === THEMES.light.text ? SIGN : theme.hdrText,
    'center',
  )
}

/** Rows or columns as the bands see them. */
interface Band {
  groups: readonly OutlineGroup[]
  lines: readonly { i: number; at: number; size: number }[]
  /** Where the cells begin and end. */
  start: number
  end: number
  bracket(across: number, from: number, to: number): void
  button(across: number, along: number, sign: string): void
}

function drawGroups({ groups, lines, start, end, bracket, button }: Band, z: number): void {
  if (lines.length === 0) return
  const first = lines[0]!.i
  const last = lines.at(-1)!.i
  const places = new Map(lines.map(line => [line.i, line]))
  const side = Math.round(11 * z)
  for (const { level, a, b, summary: sign, collapsed } of groups) {
    if (b < first - 1 || a > last + 1) continue
    const across = Math.round(2 + (level - 1) * 14 * z + 5 * z)
    const from = a < first ? start : places.get(a)?.at
    const lastLine = places.get(b)
    const to = b > last ? end : lastLine && lastLine.at + lastLine.size
    if (!collapsed && from !== undefined && to !== undefined && to > from) bracket(across, from + 3, to - 1)
    const summary = places.get(sign)
    if (!summary || summary.size <= 0) continue
    button(Math.round(across - 5 * z), Math.round(summary.at + (summary.size - side) / 2), collapsed ? '+' : '−')
  }
}

function drawOutline(grid: Grid, layout: GridLayout): void {
  const { painter, theme, z } = grid
  const { W, H, hdrW, hdrH, olW, olH, maxRowLevel, maxColLevel } = layout
  const step = 14 * z
  const levelAt = (k: number): number => Math.round(2 + (k - 1) * step)
  painter.fill(0, 0, olW, H, theme.hdrBg)
  painter.fill(0, 0, W, olH, theme.hdrBg)
  if (olW > 0) {
    drawGroups(
      {
        groups: grid.outline('row'),
        lines: layout.rows.map(({ r, y, h }) => ({ i: r, at: y, size: h })),
        start: hdrH,
        end: H,
        bracket: (x, from, to) => painter.down(from, to, x + 0.5, 1, BRACKET),
        button: (x, y, sign) => drawButton(grid, x, y, sign),
      },
      z,
    )
  }
  if (olH > 0) {
    drawGroups(
      {
        groups: grid.outline('col'),
        lines: layout.cols.map(({ c, x, w }) => ({ i: c, at: x, size: w })),
        start: hdrW,
        end: W,
        bracket: (y, from, to) => painter.across(from, to, y + 0.5, 1, BRACKET),
        button: (y, x, sign) => drawButton(grid, x, y, sign),
      },
      z,
    )
  }
  const rowLevels = olW > 0 ? maxRowLevel + 1 : 0
  for (let k = 1; k <= rowLevels; k++) drawButton(grid, levelAt(k), Math.round(hdrH - 13 * z), String(k))
  const colLevels = olH > 0 ? maxColLevel + 1 : 0
  for (let k = 1; k <= colLevels; k++) drawButton(grid, Math.round(hdrW - 13 * z), levelAt(k), String(k))
}
