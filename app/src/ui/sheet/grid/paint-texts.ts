// Drawing laid-out texts. There can be tens of thousands on a sheet that is zoomed out, and a canvas takes
// its time for every single text and every area that drawing is cut off at.
import type { Box } from './drag.ts'
import type { Painter } from './painter.ts'
import type { LaidText } from './text-layout.ts'

/** Letters lower than this many display pixels are only a smudge; a faint line stands for them. */
const READABLE = 3
const FAINT = 0.35

export interface ColoredText {
  laid: LaidText
  color: string
}

function drawText(painter: Painter, { laid, color }: ColoredText): void {
  for (const { text, x, y, align, most, font = laid.font, color: own = color, isFromRight = false } of laid.lines) {
    painter.text(text, x, y, font, own, align, most, isFromRight)
  }
  for (const { x, y, w, h } of laid.bars) painter.bar(x, y, w, h, color)
}

/** Draws a text turned about the middle of its cell. */
function drawTurned(painter: Painter, { laid, color }: ColoredText): void {
  const { text, x, y, isFromRight = false } = laid.lines[0]!
  const { clip, angle, font } = laid
  const middle = clip!.y + clip!.h / 2
  painter.ctx.translate(x, middle)
  painter.ctx.rotate((-angle * Math.PI) / 180)
  painter.text(text, 0, y - middle, font, color, 'center', undefined, isFromRight)
}

/** Draws texts as lines of about their length, those of one colour at once. */
function drawFaint(painter: Painter, texts: readonly ColoredText[]): void {
  const colors = new Map<string, Box[]>()
  for (const { laid, color } of texts) {
    let lines = colors.get(color)
    if (!lines) colors.set(color, (lines = []))
    for (const { text, x, y, align } of laid.lines) {
      const w = (text.length * laid.px) / 2
      lines.push({ x: align === 'left' ? x : align === 'right' ? x - w : x - w / 2, y: y - laid.px / 2, w, h: 0 })
    }
  }
  painter.ctx.globalAlpha = FAINT
  for (const [color, lines] of colors) painter.bars(lines, color)
  painter.ctx.globalAlpha = 1
}

function drawAll(painter: Painter, texts: readonly ColoredText[]): void {
  const faint: ColoredText[] = []
  for (const one of texts) {
    if (one.laid.px * painter.scale < READABLE) faint.push(one)
    else drawText(painter, one)
  }
  if (faint.length > 0) drawFaint(painter, faint)
}

/** Draws texts into a pane. Those that would leave their cells are cut off, those of a column together. */
export function paintTexts(painter: Painter, pane: Box, texts: readonly ColoredText[]): void {
  const free: ColoredText[] = []
  /** By the left edge and the width of where they may show. */
  const columns = new Map<number, Map<number, ColoredText[]>>()
  for (const one of texts) {
    const { clip, isLow, angle } = one.laid
    if (!clip) free.push(one)
    else if (clip.w <= 0 || clip.h <= 0) continue
    else if (isLow) {
      let widths = columns.get(clip.x)
      if (!widths) columns.set(clip.x, (widths = new Map()))
      const column = widths.get(clip.w)
      if (column) column.push(one)
      else widths.set(clip.w, [one])
    } else painter.within(clip.x, clip.y, clip.w, clip.h, () => (angle === 0 ? drawText : drawTurned)(painter, one))
  }
  drawAll(painter, free)
  for (const [x, widths] of columns) {
    for (const [w, column] of widths) painter.within(x, pane.y, w, pane.h, () => drawAll(painter, column))
  }
}
