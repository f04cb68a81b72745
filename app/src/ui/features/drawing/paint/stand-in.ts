// What records of unknown kinds look like: a frame with their caption, so that clicks don't meet something invisible.
import type { Drawn } from '../../../../engine/drawing/records.ts'
import type { Box } from '../../../../engine/drawing/shape/boxes.ts'
import { FONT_FALLBACK } from '../../../sheet/grid/fonts.ts'

function captionOf(o: Drawn): string {
  const { caption, text, name } = o as { caption?: unknown; text?: unknown; name?: unknown }
  return String(caption || text || name || '')
}

/** Pixels of the line that holds the caption. */
const HEADER = 30

export function paintStandIn(ctx: CanvasRenderingContext2D, o: Drawn, box: Box, scale: number): void {
  const { x, y, w, h } = box
  const header = Math.min(h, HEADER * scale)
  ctx.beginPath()
  ctx.rect(x, y, w, h)
  ctx.fillStyle = '#ffffff'
  ctx.fill()
  ctx.clip()
  ctx.fillStyle = '#f2f2f2'
  ctx.fillRect(x, y, w, header)
  ctx.strokeStyle = '#a6a6a6'
  ctx.lineWidth = 2 * scale
  ctx.strokeRect(x, y, w, h)
  ctx.fillStyle = '#404040'
  ctx.font = `600 ${14 * scale}px ${FONT_FALLBACK}`
  ctx.textBaseline = 'middle'
  ctx.fillText(captionOf(o), x + 8 * scale, y + header / 2)
}
