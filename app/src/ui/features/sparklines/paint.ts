// Paints sparklines into their cells.

import type { Sparkline } from '../../../engine/drawing/records.ts'
import { sparkShape, sparkValues } from '../../../engine/drawing/sparkline/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Box, Grid } from '../../sheet/grid/index.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'

/** Pixels between the sparkline and the edges of its cell. */
const INSET = 4
/** Nothing is seen in cells smaller than this. */
const SMALLEST = 2

/** Paints a sparkline into the place of its cell on any canvas; `scale` is 1 at 100% zoom. */
export function paintSparkline(
  context: PaintContext,
  sparkline: Sparkline,
  sheet: Sheet,
  cell: Box,
  scale: number,
): void {
  const inset = INSET * scale
  const w = cell.w - 2 * inset
  const h = cell.h - 2 * inset
  if (w < SMALLEST || h < SMALLEST) return
  const values = sparkValues(sheet, sparkline.src)
  if (!values) return
  const { color, negative, lines, bars, dots } = sparkShape(sparkline, values, w, h)
  const x = cell.x + inset
  const y = cell.y + inset
  const density = context.getTransform().a || 1
  const snap = (at: number): number => Math.round(at * density) / density
  for (const bar of bars) {
    const left = snap(x + bar.x)
    const top = snap(y + bar.y)
    context.fillStyle = bar.isNegative ? negative : color
    const width = Math.max(1 / density, snap(x + bar.x + bar.w) - left)
    context.fillRect(left, top, width, Math.max(1 / density, snap(y + bar.y + bar.h) - top))
  }
  context.strokeStyle = color
  context.lineWidth = 1.5 * scale
  context.lineJoin = 'round'
  context.lineCap = 'round'
  for (const line of lines) {
    context.beginPath()
    for (let i = 0; i < line.length; i += 2) context.lineTo(x + line[i]!, y + line[i + 1]!)
    context.stroke()
  }
  for (const dot of dots) {
    context.fillStyle = dot.color
    context.beginPath()
    context.arc(x + dot.x, y + dot.y, 2 * scale, 0, 2 * Math.PI)
    context.fill()
  }
}

/** A PNG of a sparkline as large as its cell, in pixels at 100% zoom; null where there is nothing to see. */
export function sparklinePicture(sheet: Sheet, sparkline: Sparkline, w: number, h: number): string | null {
  if (w < SMALLEST || h < SMALLEST || typeof document === 'undefined') return null
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(w * 2)
  canvas.height = Math.ceil(h * 2)
  const context = canvas.getContext('2d')!
  context.scale(2, 2)
  paintSparkline(context, sparkline, sheet, { x: 0, y: 0, w, h }, 1)
  return canvas.toDataURL('image/png')
}

/** Paints the sparklines of the active sheet that are in sight. */
export function paintSparklines(grid: Grid): void {
  const { ctx, sheet, z, pane } = grid
  const layout = grid.layout ?? grid.computeLayout()
  const { rowMap, colMap } = pane ?? layout
  const { sparklines } = sheet
  if (sparklines.length === 0) return
  ctx.save()
  ctx.beginPath()
  ctx.rect(layout.hdrW, layout.hdrH, layout.W - layout.hdrW, layout.H - layout.hdrH)
  ctx.clip()
  for (const sparkline of sparklines as Sparkline[]) {
    const { r, c } = sparkline
    const merged = sheet.merges.length > 0 ? sheet.mergeAt(r, c) : null
    if (!merged && !(rowMap.has(r) && colMap.has(c))) continue
    const { r1, c1, r2, c2 } = merged ?? { r1: r, c1: c, r2: r, c2: c }
    paintSparkline(ctx, sparkline, sheet, grid.rectOf(r1, c1, r2, c2), z)
  }
  ctx.restore()
}
