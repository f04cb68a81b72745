// A sheet as a page for browsers: what is printed of it, as one table for each area, with the formats of the cells.
// Numbers are never cut: columns grow where a computer's fonts need more room. Charts and pictures stand in the cells
// that they begin in, and move along.
import { KEY, numbersFrom } from '../../../engine/core/index.ts'
import { anchorAt, chartAbs, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { Sparkline } from '../../../engine/drawing/records.ts'
import { around, type Box } from '../../../engine/drawing/shape/boxes.ts'
import { inOrder, isShown } from '../../../engine/drawing/shape/order.ts'
import { colSpan, rowSpan, type Span } from '../../../engine/pages/layout.ts'
import { printedAreas } from '../../../engine/pages/printed-area.ts'
import type { Rect } from '../../../engine/types.ts'
import { pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { cssFont, DEFAULT_FONT, DEFAULT_SIZE } from '../../sheet/grid/index.ts'
import { shrinkingText } from '../../sheet/grid/text-layout.ts'
import { webAddress } from '../../sheet/hover/links.ts'
import { type CellLook, cellCss, familyCss, iconHtml, lettersHtml } from '../../sheet/painting/cell-html.ts'
import { type HtmlCell, HtmlCells, isBlank, spansOf } from '../../sheet/painting/html-cells.ts'
import { esc } from '../../widgets/index.ts'
import { turnOf } from '../drawing/kinds.ts'
import { sparklinePicture } from '../sparklines/index.ts'
import { ownFonts, titleOf } from './document.ts'

/** What the picture of a drawing is wider and higher than itself. */
const RIM = 4
/** Pixels between a text and the edges of its cell, on both sides together. */
const INSET = 6
const STACKED = 255
const PIXELS_A_POINT = 4 / 3
/** Pixels around a cell that hold its borders, and those that any text may run on where nothing is in its way. */
const EDGE = 3
const BEYOND = 9999

/** The lines of a table: those of its area, behind the titles that its pages would repeat. */
const withTitles = (own: Span, titles: Span | null): Span[] =>
  titles && own.first > titles.last ? [titles, own] : [own]

const holds = (spans: readonly Span[], i: number): boolean => spans.some(({ first, last }) => i >= first && i <= last)

/** A line of the table: this one, or else the nearest of its area. */
function nearest(spans: readonly Span[], i: number): number {
  const { first, last } = spans.at(-1)!
  return holds(spans, i) ? i : Math.min(Math.max(i, first), last)
}

class WebTable {
  private readonly names: Map<string, string>
  private readonly app: App
  private readonly sheet: Sheet
  private readonly area: Rect
  private readonly rowSpans: readonly Span[]
  private readonly colSpans: readonly Span[]
  /** Pictures of what lies on the sheet, by the cell that each begins in. */
  private readonly drawings = new Map<number, string>()
  private readonly sparklines: ReadonlyMap<number, Sparkline>
  /** Letters by the look of their font. */
  private readonly letters = new Map<string, Set<string>>()

  /** `names` has the names of all styles of the page. */
  constructor(app: App, sheet: Sheet, area: Rect, names: Map<string, string>) {
    this.app = app
    this.sheet = sheet
    this.area = area
    this.names = names
    const { titleRows, titleCols } = pageSetupOf(sheet)
    this.rowSpans = withTitles({ first: area.r1, last: area.r2 }, rowSpan(titleRows))
    this.colSpans = withTitles({ first: area.c1, last: area.c2 }, colSpan(titleCols))
    this.sparklines = new Map((sheet.sparklines as Sparkline[]).map(own => [KEY(own.r, own.c), own]))
    this.placeDrawings()
  }

  private className(css: string): string {
    if (css === '') return ''
    let name = this.names.get(css)
    if (!name) this.names.set(css, (name = `c${this.names.size}`))
    return ` class="${name}"`
  }

  /** Has the window load the fonts that it brings for all letters of the page. */
  async loadFonts(): Promise<void> {
    const loads = [...this.letters].map(([look, letters]) =>
      document.fonts.load(`${look} 16px Carlito`, [...letters].join('')),
    )
    await Promise.all(loads)
  }
  private noteLetters({ style, display }: CellLook): void {
    if (!display) return
    const [look] = /^(?:italic )?\d+/.exec(cssFont(style))!
    let letters = this.letters.get(look)
    if (!letters) this.letters.set(look, (letters = new Set()))
    for (const letter of display.text) letters.add(letter)
  }

  // ---- drawings ----

  private placeDrawings(): void {
    const { app, sheet } = this
    for (const [i, drawing] of inOrder(sheet).entries()) {
      const { o } = drawing
      if (!isShown(drawing) || ('print' in o && o.print === false)) continue
      const place = chartAbs(sheet, o)
      const source = this.reaches(around(place, turnOf(o))) && app.renderObjImage(o, 2, sheet)
      if (!source) continue
      const { x, y, w, h } = place
      const home = this.homeOf(x, y)
      const turn = turnOf(o) ? `;transform:rotate(${turnOf(o)}deg)` : ''
      const corner = `left:${x - home.x - RIM / 2}px;top:${y - home.y - RIM / 2}px`
      const size = `width:${w + RIM}px;height:${h + RIM}px`
      // Browsers would paint them in the order of their cells, with the colour of each over the ones before.
      const order = `z-index:${i + 1}`
      const address = 'link' in o ? webAddress(o.link) : null
      const image = `<img class="drawn" src="${source}" alt="${esc(o.alt ?? o.name ?? '')}" style="${corner};${size};${order}${turn}">`
      const picture = address ? `<a href="${esc(address)}">${image}</a>` : image
      this.drawings.set(home.key, (this.drawings.get(home.key) ?? '') + picture)
    }
  }
  /** Whether a place on the sheet has something of the table. */
  private reaches({ x, y, w, h }: Box): boolean {
    const { sheet, rowSpans, colSpans } = this
    const meets = (spans: readonly Span[], start: number, size: number, before: typeof widthBefore): boolean =>
      spans.some(({ first, last }) => start < before(sheet, last + 1) && start + size > before(sheet, first))
    return meets(colSpans, x, w, widthBefore) && meets(rowSpans, y, h, heightBefore)
  }
  /** The cell of the table that holds a point of the sheet, and where it begins. */
  private homeOf(x: number, y: number): { key: number; x: number; y: number } {
    const { sheet, rowSpans, colSpans } = this
    const at = anchorAt(sheet, x, y)
    const { r1, c1 } = sheet.mergeAt(at.r, at.c) ?? { r1: at.r, c1: at.c }
    const [r, c] = [nearest(rowSpans, r1), nearest(colSpans, c1)]
    return { key: KEY(r, c), x: widthBefore(sheet, c), y: heightBefore(sheet, r) }
  }

  // ---- cells ----

  /** Whether a text that is wider than its cell ends there, because the next one has something of its own. */
  private isCut(r: number, first: number, last: number, { align }: CellLook): boolean {
    const { sheet } = this
    return (
      (align !== 'right' && !isBlank(sheet, r, last + 1)) ||
      (align !== 'left' && first > 0 && !isBlank(sheet, r, first - 1))
    )
  }

  /** Pixels of blank cells between a cell and the next one that has something; null when that lies further off. */
  private roomBeside(r: number, c: number, step: 1 | -1, needed: number): number | null {
    const { sheet, area } = this
    let room = 0
    for (let col = c + step; col >= area.c1 && col <= area.c2 && room < needed; col += step) {
      if (!isBlank(sheet, r, col) || sheet.mergeAt(r, col)) return room
      room += sheet.colWidth(col)
    }
    return null
  }
  /** Ends a text that runs over blank cells before the next one that has something of its own. */
  private clipped({ r, cols }: HtmlCell, { display, style, align }: CellLook, width: number): string {
    const text = display?.text ?? ''
    // Hardly a letter is wider than its font is high.
    if (text.length * (style.size ?? DEFAULT_SIZE) * PIXELS_A_POINT <= width - INSET) return ''
    const needed = this.app.grid.textWidth(text, cssFont(style)) + INSET - width
    const left = align === 'left' ? null : this.roomBeside(r, cols[0]!, -1, needed)
    const right = align === 'right' ? null : this.roomBeside(r, cols.at(-1)!, 1, needed)
    if (left === null && right === null) return ''
    const sides = [EDGE, right ?? BEYOND, EDGE, left ?? BEYOND]
    return `clip-path:inset(${sides.map(side => `${-side}px`).join(' ')})`
  }

  /** Letters that become smaller until they fit, as on the sheet. */
  private shrunk({ style, display }: CellLook, room: number): string {
    if (!style.shrink || style.wrap || !display) return ''
    const width = this.app.grid.textWidth(display.text, cssFont(style))
    const size = ((style.size ?? DEFAULT_SIZE) * room) / width
    return width > room ? `font-size:${Math.floor(size * 10) / 10}pt` : ''
  }

  private cell(cell: HtmlCell): string {
    const { sheet } = this
    const { r, c, merged, cols } = cell
    const look = withAllDigits(cell.look)
    this.noteLetters(look)
    const drawings = this.drawings.get(KEY(r, c)) ?? ''
    const width = cols.reduce((sum, col) => sum + sheet.colWidth(col), 0)
    const isCut = !merged && this.isCut(r, c, cols.at(-1)!, look)
    const { css, content } = placed(look, isCut && drawings !== '')
    const declarations = [
      cellCss(look),
      this.shrunk(look, width - INSET),
      css,
      css === TEXT && drawings === '' && !merged && (isCut ? 'overflow:hidden' : this.clipped(cell, look, width)),
      drawings && 'position:relative',
      this.sparkline(cell, width),
    ]
    return `<td${this.className(declarations.filter(Boolean).join(';'))}${spansOf(cell)}>${content}${drawings}</td>`
  }
  private sparkline({ r, c, merged }: HtmlCell, width: number): string {
    const { sheet } = this
    const sparkline = this.sparklines.get(KEY(r, c))
    const last = merged ? sheet.mergeAt(r, c)!.r2 : r
    const height = heightBefore(sheet, last + 1) - heightBefore(sheet, r)
    const picture = sparkline && sparklinePicture(sheet, sparkline, width, height)
    return picture ? `background-image:url(${picture});background-size:100% 100%` : ''
  }

  /** The rows of the table, one after the other. */
  *rows(): Generator<string> {
    const { app, sheet, area, rowSpans, colSpans } = this
    const cols = colSpans.flatMap(({ first, last }) => numbersFrom(first, last)).filter(c => sheet.colWidth(c) > 0)
    const shownRows = (r1: number, r2: number): number[] =>
      numbersFrom(r1, Math.min(r2, area.r2)).filter(r => holds(rowSpans, r) && sheet.rowHeight(r) > 0)
    yield `<colgroup>${cols.map(c => `<col style="width:${sheet.colWidth(c)}px">`).join('')}</colgroup>\n`
    const cells = new HtmlCells(app, sheet, cols, (r1, r2) => shownRows(r1, r2).length)
    for (const r of shownRows(rowSpans[0]!.first, area.r2)) {
      const row = [...cells.row(r, area.c2)].map(cell => this.cell(cell))
      yield `<tr style="height:${sheet.rowHeight(r)}px">${row.join('')}</tr>\n`
    }
  }
}

/** Numbers that shrink show all of their digits, as on the sheet. */
const withAllDigits = (look: CellLook): CellLook =>
  look.style.shrink && look.display
    ? { ...look, display: { ...look.display, text: shrinkingText(look.display) } }
    : look

/** A text needs no room of its own: it runs over blank neighbours, or ends at the edge of its cell. */
const TEXT = 'max-width:0'

/** Where the letters of a cell stand, as declarations of the cell and as markup around them. */
function placed(look: CellLook, isCutInside: boolean): { css: string; content: string } {
  const { display, style, align } = look
  const icon = iconHtml(look)
  const letters = lettersHtml(look)
  if (!display || letters === '') return { css: '', content: icon }
  if (style.rotate) {
    const turn =
      style.rotate === STACKED ? 'writing-mode:vertical-lr;text-orientation:upright' : `--turn:${-style.rotate}deg`
    return { css: 'position:relative', content: `<div class="turned" style="${turn}">${letters}</div>` }
  }
  if (typeof display.value !== 'string') {
    // A gap in the format fills the cell up: the currency stands at its left edge.
    const gap = display.fill?.ch === ' ' && !look.link ? display.fill.at : -1
    const first = gap < 0 ? icon : icon + esc(display.text.slice(0, gap))
    const rest = gap < 0 ? letters : esc(display.text.slice(gap + 1))
    return { css: '', content: first ? `<div class="apart"><span>${first}</span><span>${rest}</span></div>` : letters }
  }
  if (style.wrap || align === 'justify')
    return { css: `${TEXT};white-space:pre-wrap;overflow-wrap:break-word`, content: icon + letters }
  // Too wide a text would always run out at the right.
  const side = align === 'left' ? '' : align
  const isInside = isCutInside ? ' cut' : ''
  const content =
    side || isInside ? `<div class="${side}${isInside}"><span>${icon}${letters}</span></div>` : icon + letters
  return { css: TEXT, content }
}

const LOOK = `.sheet{width:max-content}
table{border-collapse:collapse}
table+table{margin-top:24px}
td{padding:0 3px;vertical-align:bottom;white-space:pre;line-height:1.22}
img.drawn{position:absolute;max-width:none}
.apart{display:flex;justify-content:space-between}
.right,.center{display:flex;justify-content:flex-end}
.center{justify-content:center}
.cut{overflow:hidden}
:is(.right,.center,.cut)>span,.turned{unicode-bidi:plaintext}
.turned{position:absolute;left:50%;top:50%;transform:translate(-50%,-50%) rotate(var(--turn,0deg))}`

/** A sheet as one complete HTML document without pages. Long ones are made in steps, between which `pause` waits. */
export async function webPage(app: App, sheet: Sheet, pause: () => Promise<void> | undefined): Promise<string> {
  const areas = printedAreas(sheet)
  if (areas.length === 0) areas.push({ r1: 0, c1: 0, r2: 0, c2: 0 })
  const names = new Map<string, string>()
  const parts: string[] = []
  for (const area of areas) {
    const table = new WebTable(app, sheet, area, names)
    parts.push('<table>\n')
    for (const row of table.rows()) {
      parts.push(row)
      const paused = pause()
      if (paused) await paused
    }
    parts.push('</table>\n')
    await table.loadFonts()
  }
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${esc(titleOf(sheet.wb, sheet.name))}</title>
<style>
${await ownFonts()}
body{margin:24px;font-size:${DEFAULT_SIZE}pt;${familyCss(DEFAULT_FONT)};color:#000;background:#fff}
${LOOK}
${[...names].map(([css, name]) => `.${name}{${css}}`).join('\n')}
</style>
</head>
<body>
<div class="sheet">
${parts.join('')}</div>
</body>
</html>
`
}
