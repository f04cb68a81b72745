// Cells as other programs take them from the clipboard: tab-separated text, and a table that looks in a letter as the
// cells do on the sheet.
import { KEY, numToText } from '../../../engine/core/index.ts'
import { areaOf } from '../../../engine/core/rects.ts'
import { inQuotes } from '../../../engine/core/texts.ts'
import type { Sparkline } from '../../../engine/drawing/records.ts'
import type { Picked } from '../../../engine/edit/blocks/index.ts'
import { uncoloredText } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { atOnce } from '../../../engine/workbook/record.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { type CellDisplay, displayOf } from '../../sheet/grid/display.ts'
import { cssFont, DEFAULT_FONT, DEFAULT_SIZE } from '../../sheet/grid/index.ts'
import { type CellLook, cellCss, familyCss, iconHtml, lettersHtml } from '../../sheet/painting/cell-html.ts'
import { type HtmlCell, HtmlCells, isBlank, spansOf } from '../../sheet/painting/html-cells.ts'
import { esc } from '../../widgets/index.ts'
import { sparklinePicture } from '../sparklines/index.ts'

/** Of larger areas every row ends at its last value, and the text at its last row. */
const LARGE = 2_000_000

/** The last column of each row that is written, by row. */
function* rowEnds(sheet: Sheet, area: Rect, copied: Lines): Generator<readonly [r: number, last: number]> {
  const { r1, c1, r2, c2 } = area
  if (areaOf(area) <= LARGE) {
    for (let r = r1; r <= r2; r++) if (copied.hasRow(r)) yield [r, c2]
    return
  }
  const ends = new Map<number, number>()
  let lastRow = r1 - 1
  sheet.eachValue(area, (_value, r, c) => {
    ends.set(r, Math.max(c, ends.get(r) ?? c1))
    lastRow = Math.max(lastRow, r)
    return undefined
  })
  for (let r = r1; r <= lastRow; r++) if (copied.hasRow(r)) yield [r, ends.get(r) ?? c1]
}

/** What a cell shows, but with all digits of a number that has no format. */
function textOf(shown: CellDisplay | null): string {
  if (!shown) return ''
  return typeof shown.value === 'number' && shown.fmt === 'General' ? numToText(shown.value) : shown.text
}

/** The same for plain text, which has no colours. */
function plainTextOf(shown: CellDisplay | null): string {
  if (typeof shown?.value !== 'number' || !shown.color) return textOf(shown)
  return uncoloredText(shown.value, shown.fmt)
}

const field = (text: string): string => (/[\t\n"]/.test(text) ? inQuotes(text) : text)

// ---- the table ----

/** Cells of larger areas go without formats, which would take many times the room of their text. */
const MOST_FORMATTED = 300_000

/**
 * Each cell of smaller areas says its format by itself, since mail programs drop style sheets. Larger ones go into
 * other spreadsheets, which read these.
 */
const MOST_INLINE = 20_000

/** Other spreadsheets would go on in the next row after a line break. */
const ONE_CELL = 'br{mso-data-placement:same-cell}'

/** Pixels between a text and the edges of its cell. */
const INSET = 3

/** The rows of a table for letters. */
class LetterTable {
  private readonly app: App
  private readonly sheet: Sheet
  private readonly cells: HtmlCells
  private readonly sparklines: ReadonlyMap<number, Sparkline>
  private readonly cols: readonly number[]
  private readonly font = familyCss(DEFAULT_FONT)
  /** Classes by their declarations, where cells have some. */
  private readonly classes: Map<string, string> | null

  constructor(app: App, sheet: Sheet, { r1, c1, r2, c2 }: Rect, copied: Lines) {
    this.app = app
    this.sheet = sheet
    this.cols = copied.cols
    this.cells = new HtmlCells(app, sheet, this.cols, (from, to) => copied.count(Math.max(from, r1), Math.min(to, r2)))
    this.sparklines = new Map((sheet.sparklines as Sparkline[]).map(own => [KEY(own.r, own.c), own]))
    this.classes = areaOf({ r1, c1, r2, c2 }) > MOST_INLINE ? new Map() : null
  }

  private formatted(css: string): string {
    if (!this.classes) return ` style="${css}"`
    let name = this.classes.get(css)
    if (!name) this.classes.set(css, (name = `c${this.classes.size}`))
    return ` class=${name}`
  }

  /** Hidden columns come along as wide as others. */
  private widthOf(c: number): number {
    const { sheet } = this
    return sheet.colWidth(c) || (sheet.colWidths.get(c) ?? sheet.defaultColW)
  }
  private widthOfAll(cols: readonly number[]): number {
    return cols.reduce((sum, c) => sum + this.widthOf(c), 0)
  }

  row(r: number, last: number): string {
    const cells = [...this.cells.row(r, last, cell => this.runsOver(cell))].map(cell => this.cell(cell))
    return `<tr style="height:${this.sheet.rowHeight(r)}px;vertical-align:bottom">${cells.join('')}</tr>`
  }
  /** The columns of a text that runs over blank neighbours; null when it doesn't. */
  private runsOver({ r, c, look, merged, cols }: HtmlCell): readonly number[] | null {
    const { display, style, align } = look
    if (merged || typeof display?.value !== 'string' || style.wrap || align !== 'left' || cols.length > 1) return null
    let room = this.widthOf(c) - 2 * INSET
    const width = this.widthOfText(look)
    if (width <= room) return null
    const behind = this.cells.blanksBehind(r, c, col => {
      const isWanted = room < width
      room += this.widthOf(col)
      return isWanted
    })
    return behind.length > 0 ? [c, ...behind] : null
  }
  private widthOfText({ display, style }: CellLook): number {
    return display ? this.app.grid.textWidth(display.text, cssFont(style)) : 0
  }

  private cell(cell: HtmlCell): string {
    const { r, c, look, merged, cols } = cell
    const { style, display } = look
    const isText = typeof display?.value === 'string'
    // A letter has its own font, and a text that is one line on the sheet is to stay one there.
    const runsLeft = !merged && look.align !== 'left' && c > 0 && isBlank(this.sheet, r, c - 1)
    const fits = runsLeft || this.widthOfText(look) <= this.widthOfAll(cols) - 2 * INSET
    const css = [
      `padding:0 ${INSET}px`,
      // Without a font of their own, cells would have that of the letter.
      !style.font && this.font,
      !style.size && `font-size:${DEFAULT_SIZE}pt`,
      cellCss(look),
      display && (!isText || (fits && !style.wrap)) && 'white-space:nowrap',
      !merged && cols.length > 1 && style.hAlign !== 'centerAcross' && 'mso-ignore:colspan',
    ]
    const letters = lettersHtml(look, isText ? textOf(display) : textOf(display).trim())
    const content = iconHtml(look) + this.sparkline(cell) + letters
    return `<td${spansOf(cell)}${this.formatted(css.filter(Boolean).join(';'))}>${content}</td>`
  }
  private sparkline({ r, c, cols }: HtmlCell): string {
    const sparkline = this.sparklines.get(KEY(r, c))
    if (!sparkline) return ''
    const [w, h] = [this.widthOfAll(cols) - 2 * INSET, this.sheet.rowHeight(r) - 2]
    const picture = sparklinePicture(this.sheet, sparkline, w, h)
    return picture ? `<img src="${picture}" width="${w}" height="${h}" alt="">` : ''
  }

  /** The table around its rows. */
  around(rows: readonly string[]): string {
    const cols = this.cols.map(c => `<col width="${this.widthOf(c)}">`).join('')
    const styles = [...(this.classes ?? [])].map(([css, name]) => `.${name}{${css}}`)
    return `<style>${ONE_CELL}${styles.join('')}</style><table style="border-collapse:collapse"><colgroup>${cols}</colgroup>${rows.join('')}</table>`
  }
}

/** Which lines of a rectangle are copied: those that were picked, or all except for the rows that a filter hides. */
class Lines {
  readonly cols: readonly number[]
  private readonly sheet: Sheet
  private readonly rows: ReadonlySet<number> | null

  constructor(sheet: Sheet, { r1, c1, c2 }: Rect, picked: Picked | null) {
    this.sheet = sheet
    this.rows = picked && new Set(picked.rows.map(i => r1 + i))
    this.cols = picked?.cols.map(i => c1 + i) ?? Array.from({ length: c2 - c1 + 1 }, (_, i) => c1 + i)
  }

  hasRow(r: number): boolean {
    return this.rows ? this.rows.has(r) : !this.sheet.isRowFiltered(r)
  }
  /** How many rows from one to another are copied. */
  count(first: number, last: number): number {
    let count = 0
    for (let r = first; r <= last; r++) if (this.hasRow(r)) count++
    return count
  }
}

/** Rows that are written between two pauses. */
const ROWS_A_STEP = 20

/**
 * The displayed values of a rectangle: of its picked rows and columns, or without the rows that a filter hides. Pauses
 * tell the share that is done; the cells must stay as they are until the end.
 */
export function* copying(
  app: App,
  sheet: Sheet,
  area: Rect,
  picked: Picked | null = null,
): Generator<number, { text: string; html: string }> {
  const copied = new Lines(sheet, area, picked)
  const table = areaOf(area) <= MOST_FORMATTED ? new LetterTable(app, sheet, area, copied) : null
  const lines: string[] = []
  const rows: string[] = []
  for (const [r, last] of rowEnds(sheet, area, copied)) {
    const texts: string[] = []
    for (const c of copied.cols) {
      if (c <= last) texts.push(plainTextOf(displayOf(sheet, r, c, app.cf.styleOf(sheet, r, c))))
    }
    lines.push(`${texts.map(field).join('\t')}\r\n`)
    rows.push(table?.row(r, last) ?? `<tr>${texts.map(text => `<td>${esc(text)}</td>`).join('')}</tr>`)
    if (rows.length % ROWS_A_STEP === 0) yield Math.min(0.999, rows.length / (area.r2 - area.r1 + 1))
  }
  return { text: lines.join(''), html: table ? table.around(rows) : `<table>${rows.join('')}</table>` }
}

/** The same at once. */
export const copiedText = (...args: Parameters<typeof copying>): { text: string; html: string } =>
  atOnce(copying(...args))
