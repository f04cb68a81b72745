// How wide a column must be for what was just typed into it.
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { displayOf } from '../grid/display.ts'

/** Free pixels beside a text. */
const MARGIN = 6

function widthFor(app: App, sheet: Sheet, r: number, c: number): number {
  const style = sheet.getStyle(r, c)
  if (style.wrap || style.shrink || style.rotate || sheet.mergeAt(r, c)) return 0
  const shown = displayOf(sheet, r, c, style)
  // Texts run on beside their cell, and numbers without a format lose decimals.
  if (!shown?.isNum || shown.fmt === 'General') return 0
  return Math.ceil(app.grid.textWidth(shown.text, app.cssFont(style))) + MARGIN
}

/**
 * Makes columns wider whose typed date or amount would show as "####", as far as the first row of a range
 * tells. Columns that the user has made narrower than usual stay as they are.
 */
export function widenColumns(app: App, sheet: Sheet, { r1, c1, c2 }: Rect): void {
  for (let c = c1; c <= c2; c++) {
    const width = sheet.colWidth(c)
    const needed = width < sheet.defaultColW ? 0 : widthFor(app, sheet, r1, c)
    if (needed > width) sheet.colWidths.set(c, needed)
  }
}
