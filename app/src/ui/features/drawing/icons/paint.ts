// Paints icons: line drawings on a grid of 24 units, in the colour of their Shape Fill.
import type { IconObject } from '../../../../engine/drawing/records.ts'
import { seen } from '../paint/theme.ts'
import { ICONS } from './icons.ts'

const GRID = 24
/** Thickness of an icon's lines on its grid. */
const THICKNESS = 1.6

interface Drawing {
  lines: Path2D
  solid: Path2D | null
}
const drawings = new Map<string, Drawing | null>()

function drawingOf(name: string): Drawing | null {
  let drawing = drawings.get(name)
  if (drawing === undefined) {
    const icon = ICONS.find(one => one.name === name)
    drawing = icon ? { lines: new Path2D(icon.lines), solid: icon.solid ? new Path2D(icon.solid) : null } : null
    drawings.set(name, drawing)
  }
  return drawing
}

export const ICON_COLOR = '#222222'

/** Paints an icon into a frame of a size; a name that no icon has shows an empty frame. */
export function paintIcon(ctx: CanvasRenderingContext2D, { icon, fill }: IconObject, w: number, h: number): void {
  const drawing = drawingOf(icon)
  ctx.scale(w / GRID, h / GRID)
  ctx.strokeStyle = ctx.fillStyle = seen(fill ?? ICON_COLOR)
  ctx.lineWidth = THICKNESS
  ctx.lineCap = 'round'
  ctx.lineJoin = 'round'
  ctx.setLineDash([])
  if (!drawing) {
    ctx.strokeRect(3, 3, 18, 18)
    return
  }
  ctx.stroke(drawing.lines)
  if (drawing.solid) ctx.fill(drawing.solid)
}
