// How wide a column must be for numbers that were just typed into it or got another look.
import type { Rect, Style } from '../../engine/types.ts'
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

/** Rows of the smallest and the largest number of a column in one style. */
interface Extremes {
  low: number
  lowRow: number
  high: number
  highRow: number
}

/**
 * Makes columns wider whose numbers a new format would turn into "####". In a column of one format the largest
 * and the smallest number take the most room, so only those are measured.
 */
export function widenForNumbers(app: App, sheet: Sheet, range: Rect): void {
  const columns = new Map<number, Map<Style, Extremes>>()
  sheet.eachValue(app.clipRange(range), (value, r, c) => {
    if (typeof value !== 'number' || sheet.colWidth(c) < sheet.defaultColW) return undefined
    const style = sheet.getStyle(r, c)
    let styles = columns.get(c)
    if (!styles) columns.set(c, (styles = new Map()))
    const known = styles.get(style)
    if (!known) styles.set(style, { low: value, lowRow: r, high: value, highRow: r })
    else if (value > known.high) Object.assign(known, { high: value, highRow: r })
    else if (value < known.low) Object.assign(known, { low: value, lowRow: r })
    return undefined
  })
  for (const [c, styles] of columns) {
    for (const { lowRow, highRow } of styles.values()) {
      const needed = Math.max(widthFor(app, sheet, lowRow, c), widthFor(app, sheet, highRow, c))
      if (needed > sheet.colWidth(c)) sheet.colWidths.set(c, needed)
    }
  }
}
