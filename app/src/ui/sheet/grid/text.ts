// What cells show, and how much room it takes: for the grid, and for those who fit columns and rows to it.
import type { Style } from '../../../engine/types.ts'
import { type CellDisplay, displayOf } from './display.ts'
import type { Grid } from './grid.ts'
import { wrapText } from './wrap.ts'

const operations = {
  /** What a cell of the active sheet shows with a style, or null when it shows nothing. */
  cellDisplay(this: Grid, r: number, c: number, style: Style): CellDisplay | null {
    return displayOf(this.sheet, r, c, style, this.app.showFormulas)
  },
  /** The lines of a text that are no wider than a width; in the canvas's font unless one is given. */
  wrapLines(this: Grid, text: string, width: number, font?: string): readonly string[] {
    if (font) return this.painter.lines(text, font, width)
    return wrapText(text, part => this.ctx.measureText(part).width <= width)
  },
  /** Width of a text in pixels. */
  textWidth(this: Grid, text: string, font: string): number {
    return this.painter.width(text, font)
  },
}
export type TextOperations = typeof operations
export const texts: TextOperations = operations
