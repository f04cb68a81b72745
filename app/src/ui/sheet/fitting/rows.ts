// How high rows must be to show what stands in them.
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { displayOf } from '../grid/display.ts'
import { fontPixels, LINE_HEIGHT } from '../grid/fonts.ts'
import { INDENT } from '../grid/text-layout.ts'

/** 409 points in pixels. */
const HIGHEST = (409 * 4) / 3

/** Free pixels beside a text. */
const MARGIN = 6

/** Pixels that lines of text need, with 2 around them. */
const heightOfLines = (lines: number, size?: number): number =>
  Math.ceil(lines * fontPixels({ size }, 1) * LINE_HEIGHT + 2)

const widthOf = (sheet: Sheet, { c1, c2 }: Rect): number => {
  let width = 0
  for (let c = c1; c <= c2; c++) width += sheet.colWidth(c)
  return width
}

function heightOfCell(app: App, sheet: Sheet, r: number, area: Rect): number {
  const cell = sheet.getCell(r, area.c1)
  const style = sheet.getStyle(r, area.c1)
  const { size, wrap, indent = 0, rotate = 0 } = style
  if (!cell?.hasInput) return size === undefined ? 0 : heightOfLines(1, size)
  if (!wrap && !rotate) {
    const text = cell.isFormula ? sheet.getValue(r, area.c1) : cell.input
    return heightOfLines(typeof text === 'string' ? text.split('\n').length : 1, size)
  }

  const shown = displayOf(sheet, r, area.c1, style, app.showFormulas)
  if (!shown) return heightOfLines(1, size)
  const font = app.cssFont(style)
  const width = widthOf(sheet, area) - MARGIN - INDENT * indent
  // Numbers never break.
  const lines = wrap && !shown.isNum ? app.grid.wrapLines(shown.text, width, font).length : 1
  const angle = ((rotate === 255 ? 90 : rotate) * Math.PI) / 180
  const turned = rotate ? Math.ceil(Math.abs(Math.sin(angle)) * app.grid.textWidth(shown.text, font) + 8) : 0
  return Math.max(turned, heightOfLines(lines, size))
}

/**
 * Columns that can differ in how high they make rows: those with a cell or a format of their own, and one for
 * all others. Worth finding before many rows of a wide sheet are measured.
 */
export function columnsToMeasure(sheet: Sheet): number[] {
  const used = sheet.usedBounds()
  const own = new Set([...sheet.cells.columns(), ...sheet.colStyles.keys()])
  const columns: number[] = []
  let hasOther = false
  for (let c = used.c1; c <= used.c2; c++) {
    const isOther = !own.has(c) && !sheet.hiddenCols.has(c)
    if (own.has(c) || (isOther && !hasOther)) columns.push(c)
    hasOther ||= isOther
  }
  return columns
}

function* usedColumns(sheet: Sheet): Generator<number> {
  const { c1, c2 } = sheet.usedBounds()
  for (let c = c1; c <= c2; c++) yield c
}

/** Pixels at 100% zoom that a row's contents need in some columns; at least the sheet's default height. */
export function measureRow(app: App, sheet: Sheet, r: number, columns: Iterable<number> = usedColumns(sheet)): number {
  const merges = sheet.merges.filter(({ r1, r2 }) => r >= r1 && r <= r2)
  let height = sheet.defaultRowH
  for (const c of columns) {
    if (sheet.hiddenCols.has(c)) continue
    const merged = merges.find(({ c1, c2 }) => c >= c1 && c <= c2)
    // A merged area of several rows has its room elsewhere too; the covered cells show nothing.
    if (merged && (merged.r1 !== merged.r2 || merged.c1 !== c)) continue
    const area = merged ?? { r1: r, c1: c, r2: r, c2: c }
    height = Math.max(height, heightOfCell(app, sheet, r, area))
  }
  return Math.min(height, HIGHEST)
}

/** At most this many rows of a changed range are fitted to their contents. */
export const MOST_FITTED = 501

/** Makes a row as high as its contents need, unless its height was set. */
export function fitRow(app: App, sheet: Sheet, r: number, columns?: readonly number[]): void {
  const isAutomatic = sheet.autoRows.has(r)
  if (sheet.rowHeights.has(r) && !isAutomatic) return
  const needed = measureRow(app, sheet, r, columns)
  if (needed !== sheet.defaultRowH) {
    sheet.rowHeights.set(r, needed)
    sheet.autoRows.add(r)
  } else if (isAutomatic) {
    sheet.rowHeights.delete(r)
    sheet.autoRows.delete(r)
  }
}

/** Makes the automatic rows of a range as high as their contents need. */
export function fitRows(app: App, sheet: Sheet, range: Rect): void {
  const { r1, r2 } = app.clipRange(range)
  const columns = r2 > r1 ? columnsToMeasure(sheet) : undefined
  for (let r = r1; r <= Math.min(r2, r1 + MOST_FITTED - 1); r++) fitRow(app, sheet, r, columns)
}

/** Has rows that were higher for what stood in them get lower, after cells of some ranges were cleared. */
export function lowerRows(app: App, sheet: Sheet, ranges: readonly Rect[]): void {
  const rows = [...sheet.autoRows].filter(r => ranges.some(({ r1, r2 }) => r >= r1 && r <= r2)).slice(0, MOST_FITTED)
  const columns = rows.length > 1 ? columnsToMeasure(sheet) : undefined
  for (const r of rows) fitRow(app, sheet, r, columns)
}

/** In a new workbook, at most this many stored cells are looked at and this many rows measured per sheet. */
const MOST_SEEN = 200_000
const MOST_MEASURED = 5000
/** Text of one line may lack this many pixels of the room that it would get. */
const SPARE = 2

/** Gives rows with large or wrapped text the height that it needs, where they have none of their own. */
export function fitTallRows(app: App, sheet: Sheet): void {
  const rows = new Set<number>()
  let seen = 0
  for (const { r, style, hasInput } of sheet.cells.values()) {
    if (++seen > MOST_SEEN || rows.size === MOST_MEASURED) break
    if (!style || !hasInput || sheet.rowHeights.has(r)) continue
    const { wrap, size } = style
    if (wrap || (size !== undefined && heightOfLines(1, size) > sheet.defaultRowH + SPARE)) rows.add(r)
  }
  const columns = columnsToMeasure(sheet)
  for (const r of rows) {
    const height = measureRow(app, sheet, r, columns)
    if (height <= sheet.defaultRowH) continue
    sheet.rowHeights.set(r, height)
    sheet.autoRows.add(r)
  }
}
