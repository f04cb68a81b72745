// Texts that are too long for the highest row there is: paper shows their beginning, and can't be scrolled.
import type { PageLayout } from '../../../engine/pages/layout.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { HIGHEST, RowMeter } from '../../sheet/fitting/row-meter.ts'

/** Rows that are named one by one. */
const MOST_NAMED = 3

/** The rows of some pages whose texts go on below them. Those that users gave a height are as they want them. */
function cutRows(app: App, sheet: Sheet, { list }: PageLayout): number[] {
  const isPrinted = (r: number): boolean => list.some(({ r1, r2 }) => r >= r1 && r <= r2)
  const isFull = (r: number): boolean => sheet.autoRows.has(r) && sheet.rowHeight(r) >= HIGHEST && isPrinted(r)
  const rows = [...sheet.rowHeights.keys()].filter(isFull).sort((a, b) => a - b)
  if (rows.length === 0) return rows
  const meter = new RowMeter(app, sheet, rows[0]!, rows.at(-1)!)
  return rows.filter(r => meter.needed(r) > HIGHEST)
}

/** Says which texts paper doesn't hold whole; null when it holds all. */
export function cutTexts(app: App, sheet: Sheet, layout: PageLayout): string | null {
  const rows = cutRows(app, sheet, layout)
  if (rows.length === 0) return null
  const names = rows.slice(0, MOST_NAMED).map(r => String(r + 1))
  if (rows.length > MOST_NAMED) names.push(`${rows.length - MOST_NAMED} more`)
  const where = names.length > 1 ? `rows ${names.slice(0, -1).join(', ')} and ${names.at(-1)}` : `row ${names[0]}`
  return `Long texts in ${where} aren't printed to their end: no row can be that high. Make their columns wider.`
}
