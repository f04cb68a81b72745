// The cells that a sheet prints: the areas that were chosen, or from A1 to the last cell that shows something, and
// on to the end of long texts, charts and objects.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { holdsCell, overlaps, sharedPart } from '../core/rects.ts'
import { around } from '../drawing/shape/boxes.ts'
import { objectsOf } from '../drawing/shape/order.ts'
import { cellsIn } from '../snapshot/cells.ts'
import type { Anchor, Rect, Style } from '../types.ts'
import { chosenAreas } from '../workbook/kept.ts'
import { areaNamed } from '../workbook/named-references.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { nextShownCol, nextShownRow } from '../workbook/shown.ts'

/** The last column that the text of a cell shows in: further right than its own when it runs on over blank cells. */
export type TextEnd = (r: number, c: number) => number
/** For those who have no fonts to measure with. */
export const inItsCell: TextEnd = (_r, c) => c

/** Whether a blank cell with a style is seen on paper. */
const isVisible = ({ fill, pattern, gradient, borders }: Style): boolean =>
  Boolean((fill && fill.toLowerCase() !== '#ffffff') || pattern || gradient || borders)

/** The last line that something of a size reaches, from a line and an offset in it. */
function lastLine(
  first: number,
  size: number,
  count: number,
  sizeOf: (i: number) => number,
  next: (i: number) => number,
): number {
  let last = first
  let left = size
  for (let i = next(first); i < count && left > 0.01; i = next(i + 1)) {
    last = i
    left -= sizeOf(i)
  }
  return last
}

/** The last row and column under a chart or an object, as it is turned. */
function endOf(
  sheet: Sheet,
  { anchor, w, h, rot }: { anchor: Anchor; w: number; h: number; rot?: number },
): { r: number; c: number } {
  const rowHeight = (r: number): number => sheet.rowHeight(r)
  const colWidth = (c: number): number => sheet.colWidth(c)
  const shown = around({ x: anchor.dx, y: anchor.dy, w, h }, rot)
  return {
    r: lastLine(anchor.r, shown.y + shown.h, MAX_ROWS, rowHeight, r => nextShownRow(sheet, r)),
    c: lastLine(anchor.c, shown.x + shown.w, MAX_COLS, colWidth, c => nextShownCol(sheet, c)),
  }
}

/** The last row and column with a value that is seen; -1 when there is none. */
function endOfValues(sheet: Sheet, used: Rect): { r: number; c: number } {
  const filled = used.r2 < 0 ? null : sheet.filledEnd(used)
  if (!filled) return { r: -1, c: -1 }
  // Formulas often give an empty text until there is something to show.
  const isBlankFrom = (start: { r1: number } | { c1: number }): boolean => {
    let isBlank = true
    const rest = { r1: 0, c1: 0, r2: filled.r, c2: filled.c, ...start }
    sheet.eachValue(rest, value => !(isBlank = value === ''))
    return isBlank
  }
  if (!isBlankFrom({ r1: filled.r }) && !isBlankFrom({ c1: filled.c })) return filled
  let [r, c] = [-1, -1]
  sheet.eachValue(used, (value, row, col) => {
    if (value !== '') {
      r = Math.max(r, row)
      c = Math.max(c, col)
    }
    return undefined
  })
  return { r, c }
}

/** The last row and column of the cells that show something; -1 on a blank sheet. */
function endOfCells(sheet: Sheet): { r: number; c: number } {
  const used = sheet.usedBounds()
  let { r, c } = endOfValues(sheet, used)
  // Only blank cells with a format can lie beyond the last value.
  if (used.r2 <= r && used.c2 <= c) return { r, c }
  for (const cell of sheet.cells.values()) {
    if ((cell.r <= r && cell.c <= c) || !cell.style || !isVisible(cell.style)) continue
    r = Math.max(r, cell.r)
    c = Math.max(c, cell.c)
  }
  return { r, c }
}

/** What a file calls the cells that a sheet prints; a name here only where a formula tells them. */
const PRINT_AREA = '_xlnm.Print_Area'

/** Whether a formula of its file tells what a sheet prints. */
export const hasAreaFormula = (sheet: Sheet): boolean => sheet.wb.getName(PRINT_AREA, sheet) !== null

/** The area that such a formula tells, as one that ends with the list; null without any. */
function areaByFormula(sheet: Sheet): Rect | null {
  const found = hasAreaFormula(sheet) ? areaNamed(sheet, PRINT_AREA, sheet) : null
  return found && { r1: found.r1, c1: found.c1, r2: found.r2, c2: found.c2 }
}

/** Has a sheet print only an area, or all that it shows. */
export function choosePrintArea(sheet: Sheet, area: Rect | null): void {
  sheet.printArea = area
  if (hasAreaFormula(sheet)) sheet.wb.deleteName(PRINT_AREA, sheet)
}

/** The rectangles that go on paper, each on pages of its own. */
export function printedAreas(sheet: Sheet, textEnd: TextEnd = inItsCell): Rect[] {
  if (sheet.printArea) return chosenAreas(sheet).flatMap(area => filledPart(sheet, area) ?? [])
  const told = areaByFormula(sheet)
  const area = told ? filledPart(sheet, told) : contentArea(sheet, textEnd)
  return area ? [area] : []
}

/** The first rectangle that goes on paper; null when there is nothing to print. */
export function printedArea(sheet: Sheet): Rect | null {
  const area = sheet.printArea ?? areaByFormula(sheet)
  return area ? filledPart(sheet, area) : contentArea(sheet, inItsCell)
}

/** Whole columns or rows are printed as far as there is something on the sheet. */
function filledPart(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect | null {
  if (r2 < MAX_ROWS - 1 && c2 < MAX_COLS - 1) return { r1, c1, r2, c2 }
  const end = contentArea(sheet, inItsCell)
  if (!end || end.r2 < r1 || end.c2 < c1) return null
  return { r1, c1, r2: r2 < MAX_ROWS - 1 ? r2 : end.r2, c2: c2 < MAX_COLS - 1 ? c2 : end.c2 }
}

/** The texts behind which nothing else stands in their rows of a rectangle: only those can run on beyond it. */
function lastTexts(sheet: Sheet, rect: Rect): Map<number, number> {
  const last = new Map<number, number>()
  sheet.eachValue(rect, (value, r, c) => {
    if (typeof value === 'string' && value !== '') last.set(r, c)
    else if (value !== '') last.delete(r)
    return undefined
  })
  return last
}

/** From A1 to the end of all that shows something. */
function contentArea(sheet: Sheet, textEnd: TextEnd): Rect | null {
  let { r, c } = endOfCells(sheet)
  if (textEnd !== inItsCell && r >= 0) {
    for (const [row, col] of lastTexts(sheet, { r1: 0, c1: 0, r2: r, c2: c })) {
      if (!sheet.isRowHidden(row)) c = Math.max(c, textEnd(row, col))
    }
  }
  const drawings = [...sheet.charts, ...objectsOf(sheet).filter(({ print }) => print !== false)]
  const ends = [...drawings.filter(({ hidden }) => !hidden).map(drawing => endOf(sheet, drawing))]
  for (const spark of sheet.sparklines) ends.push({ r: spark.r, c: spark.c })
  // A merged area is printed whole.
  for (const { r1, c1, r2, c2 } of sheet.merges) if (r1 <= r && c1 <= c) ends.push({ r: r2, c: c2 })
  for (const end of ends) {
    r = Math.max(r, end.r)
    c = Math.max(c, end.c)
  }
  return r < 0 ? null : { r1: 0, c1: 0, r2: r, c2: c }
}

/** Whether a text that begins further left runs on over some columns of its row. */
function runsInto(sheet: Sheet, { r1, c1, r2 }: Rect, textEnd: TextEnd): boolean {
  if (c1 === 0) return false
  const texts = lastTexts(sheet, { r1, c1: 0, r2, c2: c1 - 1 })
  return [...texts].some(([r, c]) => !sheet.isRowHidden(r) && textEnd(r, c) >= c1)
}

/** Whether some rows and columns of a rectangle aren't hidden. */
const hasShown = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean =>
  nextShownRow(sheet, r1) <= r2 && nextShownCol(sheet, c1) <= c2

/** Whether nothing would be seen on a page with these cells. */
export function isBlankPage(sheet: Sheet, page: Rect, textEnd: TextEnd): boolean {
  const isSeen = (r: number, c: number): boolean => !sheet.isRowHidden(r) && sheet.colWidth(c) > 0
  let isBlank = true
  sheet.eachValue(page, (value, r, c) => !(isBlank = value === '' || !isSeen(r, c)))
  if (!isBlank) return false
  const drawings = [...sheet.charts, ...objectsOf(sheet).filter(({ print }) => print !== false)]
  const covered = drawings
    .filter(({ hidden }) => !hidden)
    .map(drawing => ({ r1: drawing.anchor.r, c1: drawing.anchor.c, end: endOf(sheet, drawing) }))
    .map(({ r1, c1, end }) => ({ r1, c1, r2: end.r, c2: end.c }))
  return (
    !covered.some(area => overlaps(area, page)) &&
    !sheet.merges.flatMap(area => sharedPart(area, page)).some(part => hasShown(sheet, part)) &&
    !sheet.sparklines.some(({ r, c }) => holdsCell(page, r, c) && isSeen(r, c)) &&
    !cellsIn(sheet, page).some(({ r, c, style }) => style && isVisible(style) && isSeen(r, c)) &&
    !runsInto(sheet, page, textEnd)
  )
}
