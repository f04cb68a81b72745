// Painting the texts of cells, and measuring them for those who fit columns and rows to them.
import type { Style } from '../../engine/types.ts'
import type { CellDisplay } from './display.ts'
import { displayOf } from './display.ts'
import type { Grid } from './grid.ts'
import type { LaidText } from './text-layout.ts'
import { wrapText } from './wrap.ts'

const operations = {
  /** What a cell of the active sheet shows with a style, or null when it shows nothing. */
  cellDisplay(this: Grid, r: number, c: number, style: Style): CellDisplay | null {
    return displayOf(this.sheet, r, c, style, this.app.showFormulas)
  },
  /** The lines of a text that are no wider than a width; in the canvas's font unless one is given. */
  wrapLines(this: Grid, text: string, width: number, font?: string): readonly string[] {
    if (font) return this.pen.lines(text, font, width)
    return wrapText(text, part => this.ctx.measureText(part).width <= width)
  },
  /** Width of a text in pixels. */
  textWidth(this: Grid, text: string, font: string): number {
    return this.pen.width(text, font)
  },
}
export type TextOperations = typeof operations
export const texts: TextOperations = operations

/** Draws a laid-out text in a colour. */
export function paintText({ pen }: Grid, laid: LaidText, color: string): void {
  const { font, clip } = laid
  const draw = (): void => {
    for (const { text, x, y, align, most } of laid.lines) pen.text(text, x, y, font, color, align, most)
    for (const { x, y, w, h } of laid.bars) pen.bar(x, y, w, h, color)
  }
  const drawTurned = (): void => {
    const { text, x, y } = laid.lines[0]!
    const { ctx } = pen
    const middle = clip!.y + clip!.h / 2
    ctx.translate(x, middle)
    ctx.rotate((-laid.angle * Math.PI) / 180)
    pen.text(text, 0, y - middle, font, color, 'center')
  }
  if (!clip) draw()
  else if (clip.w > 0 && clip.h > 0) pen.within(clip.x, clip.y, clip.w, clip.h, laid.angle === 0 ? draw : drawTurned)
}
