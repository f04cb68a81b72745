// How high rows must be to show what stands in them.
import type { Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { displayOf } from '../grid/display.ts'
import { fontPixels, LINE_HEIGHT } from '../grid/fonts.ts'
import { INDENT, INSET } from '../grid/text-layout.ts'
import { largestSize, linesOfWords } from '../grid/words.ts'

/** No row is higher: 409 points in pixels. */
export const HIGHEST = (409 * 4) / 3

/** Up to this many rows, looking at each column is quicker than finding out which of them differ. */
const FEW = 8

/** Pixels that lines of text need, with 2 around them. */
export const heightOfLines = (lines: number, size?: number): number =>
  Math.ceil(lines * fontPixels({ size }, 1) * LINE_HEIGHT + 2)

/** Whether a style has texts break into lines. */
export const breaksTexts = ({ wrap, hAlign }: Style): boolean => wrap === true || hAlign === 'justify'

/**
 * The columns in which a cell can make its row higher: those with cells or a format of their own, and one of the
 * others.
 */
function columnsOf(sheet: Sheet): number[] {
  const used = sheet.usedBounds()
  const own = new Set([...sheet.cells.columns(), ...sheet.colStyles.keys()])
  for (const { c1, c2 } of sheet.spills.values()) for (let c = c1; c <= c2; c++) own.add(c)
  const columns: number[] = []
  let hasOther = false
  for (let c = used.c1; c <= used.c2; c++) {
    if (sheet.hiddenCols.has(c)) continue
    const isOther = !own.has(c)
    if (!isOther || !hasOther) columns.push(c)
    hasOther ||= isOther
  }
  return columns
}

/** Measures rows of a sheet that doesn't change meanwhile. */
export class RowMeter {
  private readonly app: App
  private readonly sheet: Sheet
  private readonly columns: readonly number[]
  /** Merged areas of a single row by that row, and the others that reach into the rows. */
  private readonly wide = new Map<number, Rect[]>()
  private readonly tall: Rect[] = []

  /** For the rows from one to another. */
  constructor(app: App, sheet: Sheet, r1: number, r2: number) {
    this.app = app
    this.sheet = sheet
    const { c1, c2 } = sheet.usedBounds()
    this.columns = r2 - r1 < FEW ? Array.from({ length: Math.max(0, c2 - c1 + 1) }, (_, i) => c1 + i) : columnsOf(sheet)
    for (const area of sheet.merges) {
      if (area.r1 > r2 || area.r2 < r1) continue
      if (area.r1 < area.r2) this.tall.push(area)
      else this.wide.set(area.r1, [...(this.wide.get(area.r1) ?? []), area])
    }
  }

  private mergeAt(r: number, c: number): Rect | undefined {
    const isHere = ({ r1, r2, c1, c2 }: Rect): boolean => r >= r1 && r <= r2 && c >= c1 && c <= c2
    return this.wide.get(r)?.find(isHere) ?? this.tall.find(isHere)
  }

  /** The height of a row that shows its contents, as far as rows can be that high. */
  height(r: number): number {
    return Math.min(this.needed(r), HIGHEST)
  }
  /** Pixels at 100% zoom that the contents of a row need; at least the sheet's usual height. */
  needed(r: number): number {
    const { sheet, columns } = this
    const hasMerges = this.tall.length > 0 || this.wide.has(r)
    let height = sheet.defaultRowH
    for (const c of columns) {
      if (sheet.hiddenCols.has(c)) continue
      const merged = hasMerges ? this.mergeAt(r, c) : undefined
      // A merged area of several rows has its room elsewhere too; the covered cells show nothing.
      if (merged && (merged.r1 !== merged.r2 || merged.c1 !== c)) continue
      height = Math.max(height, this.cell(r, c, merged?.c2 ?? c))
    }
    return height
  }

  private cell(r: number, c: number, last: number): number {
    const { app, sheet } = this
    const style = sheet.getStyle(r, c)
    const { indent = 0, rotate = 0 } = style
    const size = largestSize(style)
    const isFilled = sheet.getCell(r, c)?.hasInput || (sheet.spillCells.size > 0 && sheet.spillOwnerAt(r, c) !== null)
    if (!isFilled) return size === undefined ? 0 : heightOfLines(1, size)
    const breaks = breaksTexts(style)
    if (!breaks && !rotate) {
      const text = sheet.getValue(r, c)
      return heightOfLines(typeof text === 'string' && text.includes('\n') ? text.split('\n').length : 1, size)
    }

    const shown = displayOf(sheet, r, c, style, app.showFormulas)
    if (!shown) return heightOfLines(1, size)
    const font = app.cssFont(sheet.tables.length > 0 ? app.tableStyled(sheet, r, c, style) : style)
    let width = -2 * INSET - INDENT * indent
    for (let col = c; col <= last; col++) width += sheet.colWidth(col)
    // Numbers never break.
    const lines = breaks && !shown.isNum ? this.lines(shown.text, width, font, style) : 1
    const angle = ((rotate === 255 ? 90 : rotate) * Math.PI) / 180
    const turned = rotate ? Math.ceil(Math.abs(Math.sin(angle)) * app.grid.textWidth(shown.text, font) + 8) : 0
    return Math.max(turned, heightOfLines(lines, size))
  }
  /** How many lines a text takes. */
  private lines(text: string, width: number, font: string, style: Style): number {
    const { grid } = this.app
    const ruler = { width: (part: string, own: string) => grid.textWidth(part, own) }
    const { words } = style
    if (words?.text === text) return linesOfWords(words, style, 1, ruler, width).length
    return grid.wrapLines(text, width, font).length
  }
}
