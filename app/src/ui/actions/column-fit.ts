// How wide columns must be to show everything that stands in them. All columns are measured in one walk over
// the sheet's cells, because a whole sheet may be fitted at once.
import { KC, KR } from '../../engine/core/index.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { displayOf } from '../grid/display.ts'

/** Pixels of each level of indenting, of a filter's button, and around the widest text. */
const INDENT = 9
const FILTER_BUTTON = 18
const MARGIN = 10

/** Pixels that the contents of columns need between two rows; columns without contents are left out. */
export function measureColumns(
  app: App,
  sheet: Sheet,
  cols: ReadonlySet<number>,
  r1: number,
  r2: number,
): Map<number, number> {
  const { filter } = sheet
  const widest = new Map<number, number>()

  const measure = (r: number, c: number): void => {
    const style = sheet.getStyle(r, c)
    const shown = displayOf(sheet, r, c, style, app.showFormulas)
    if (!shown) return
    const font = app.cssFont(style)
    let width = INDENT * (style.indent ?? 0)
    if (filter && r === filter.r1 && c >= filter.c1 && c <= filter.c2) width += FILTER_BUTTON
    width += Math.max(...shown.text.split('\n').map(line => app.grid.textWidth(line, font)))
    if (width <= (widest.get(c) ?? 0)) return
    // Merged areas have room beside the column. They are looked for last: few cells are wider than all before.
    if (!sheet.mergeAt(r, c)) widest.set(c, width)
  }

  // Lists made beforehand: showing a value may compute a formula whose array takes or leaves cells.
  for (const { r, c, hasInput } of [...sheet.cells.values()]) {
    if (hasInput && r >= r1 && r <= r2 && cols.has(c)) measure(r, c)
  }
  for (const key of [...sheet.spillCells.keys()]) {
    const r = KR(key)
    const c = KC(key)
    if (r >= r1 && r <= r2 && cols.has(c) && !sheet.getCell(r, c)?.hasInput) measure(r, c)
  }
  return new Map([...widest].map(([c, width]) => [c, Math.ceil(width + MARGIN)]))
}
