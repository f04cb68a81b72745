// A sheet as a page for browsers: one table with the formats of the cells, and charts and pictures over it.
import { KEY } from '../../../engine/core/index.ts'
import { chartAbs } from '../../../engine/drawing/pixel-places.ts'
import { inOrder, isShown } from '../../../engine/drawing/shape/order.ts'
import { printedArea } from '../../../engine/pages/printed-area.ts'
import type { ConditionalResult } from '../../../engine/rules/conditional-formats.ts'
import type { BorderEdge, Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { displayOf } from '../../sheet/grid/display.ts'
import { standInsFor } from '../../sheet/grid/index.ts'
import { fillCss } from '../../sheet/painting/fills.ts'
import { cfIconImg } from '../../sheet/painting/iconsets.ts'
import { esc } from '../../widgets/index.ts'
import { turnOf } from '../drawing/kinds.ts'

const LINES: { readonly [style in BorderEdge['style']]: string } = {
  thin: '1px solid',
  medium: '2px solid',
  thick: '3px solid',
  dashed: '1px dashed',
  dotted: '1px dotted',
  double: '3px double',
  mediumDashed: '2px dashed',
  dashDot: '1px dashed',
  hair: '1px dotted',
  dashDotDot: '1px dashed',
  mediumDashDot: '2px dashed',
  mediumDashDotDot: '2px dashed',
  slantDashDot: '2px dashed',
}
const SIDES = { t: 'top', b: 'bottom', l: 'left', r: 'right' } as const

/** A colour of a file without signs that could end its declaration. */
const colorText = (color: string): string => color.replace(/[^#\w(),.% -]/g, '')
const fontText = (font: string): string => font.replace(/[^\p{L}\p{M}\p{N} _-]/gu, '')

function cssOf(style: Style, result: ConditionalResult | null, align: string): string {
  const { font, size, borders, hAlign, vAlign, wrap, indent } = style
  const color = result?.color ?? style.color
  const lines = Object.entries(SIDES).map(([side, name]) => {
    const edge = borders?.[side as keyof typeof SIDES]
    return edge && `border-${name}:${LINES[edge.style]} ${colorText(edge.color ?? '#000')}`
  })
  const side = hAlign && hAlign !== 'fill' ? (hAlign === 'centerAcross' ? 'center' : hAlign) : align
  return [
    (style.bold || result?.bold) && 'font-weight:bold',
    (style.italic || result?.italic) && 'font-style:italic',
    (style.underline || style.strike || result?.strike) &&
      `text-decoration:${[style.underline && 'underline', (style.strike || result?.strike) && 'line-through'].filter(Boolean).join(' ')}`,
    color && `color:${colorText(color)}`,
    font && `font-family:${fontText(font)},${standInsFor(font).replaceAll('"', "'")}`,
    size && `font-size:${size}pt`,
    side !== 'left' && `text-align:${side}`,
    vAlign && vAlign !== 'bottom' && `vertical-align:${vAlign === 'justify' ? 'top' : vAlign}`,
    wrap && 'white-space:pre-wrap',
    indent && `padding-${side === 'right' ? 'right' : 'left'}:${3 + indent * 9}px`,
    ...lines,
    fillCss(style, result?.fill).replace(/;$/, ''),
  ]
    .filter(Boolean)
    .join(';')
}

/** A data bar lies under the text as a background. */
const barCss = ({ bar }: ConditionalResult): string =>
  bar ? `background:linear-gradient(90deg,${colorText(bar.color)} ${Math.round(bar.pct * 100)}%,transparent 0)` : ''

const isWeb = (target: string): boolean => /^(https?:|mailto:)/i.test(target)

class WebTable {
  private readonly names = new Map<string, string>()
  private readonly app: App
  private readonly sheet: Sheet
  private readonly area: Rect
  constructor(app: App, sheet: Sheet, area: Rect) {
    this.app = app
    this.sheet = sheet
    this.area = area
  }

  private className(css: string): string {
    if (css === '') return ''
    let name = this.names.get(css)
    if (!name) this.names.set(css, (name = `c${this.names.size}`))
    return ` class="${name}"`
  }
  styles(): string {
    return [...this.names].map(([css, name]) => `.${name}{${css}}`).join('\n')
  }

  /** Whether a text that is wider than its cell ends there, because the next one has something of its own. */
  private isCut(r: number, c: number, align: string): boolean {
    const holds = (col: number): boolean => {
      const value = col < 0 ? null : this.sheet.getValue(r, col)
      return value !== null && value !== ''
    }
    return (align !== 'right' && holds(c + 1)) || (align !== 'left' && holds(c - 1))
  }
  private cell(r: number, c: number, merged: Rect | null): string {
    const { app, sheet } = this
    const style =
      sheet.tables.length + sheet.pivots.length + sheet.keptPivots.length > 0
        ? app.tableStyled(sheet, r, c, sheet.getStyle(r, c))
        : sheet.getStyle(r, c)
    const result = sheet.condFormats.length > 0 ? app.cf.eval(sheet, r, c) : null
    const display = displayOf(sheet, r, c, style)
    const css = [
      cssOf(style, result, display?.align ?? 'left'),
      result && barCss(result),
      display && this.isCut(r, c, style.hAlign ?? display.align) && 'overflow:hidden',
    ]
      .filter(Boolean)
      .join(';')
    let spans = ''
    if (merged) {
      const rows = this.shownRows(merged.r1, Math.min(merged.r2, this.area.r2)).length
      const cols = this.shownCols(merged.c1, Math.min(merged.c2, this.area.c2)).length
      spans = `${rows > 1 ? ` rowspan="${rows}"` : ''}${cols > 1 ? ` colspan="${cols}"` : ''}`
    }
    const icon = result?.icon ? cfIconImg(result.icon.set, result.icon.idx) : ''
    const text = result?.icon?.only ? '' : esc(display?.text ?? '')
    const link = sheet.links.get(KEY(r, c))
    const content = link && isWeb(link) ? `<a href="${esc(link)}">${text}</a>` : text
    return `<td${this.className(css)}${spans}>${icon}${content}</td>`
  }

  shownRows(r1: number, r2: number): number[] {
    const rows: number[] = []
    for (let r = r1; r <= r2; r++) if (this.sheet.rowHeight(r) > 0) rows.push(r)
    return rows
  }
  shownCols(c1: number, c2: number): number[] {
    const cols: number[] = []
    for (let c = c1; c <= c2; c++) if (this.sheet.colWidth(c) > 0) cols.push(c)
    return cols
  }

  /** The rows of the table, one after the other. */
  *rows(): Generator<string> {
    const { sheet, area } = this
    const cols = this.shownCols(area.c1, area.c2)
    yield `<colgroup>${cols.map(c => `<col style="width:${sheet.colWidth(c)}px">`).join('')}</colgroup>\n`
    const done = new Set<Rect>()
    for (const r of this.shownRows(area.r1, area.r2)) {
      let cells = ''
      for (const c of cols) {
        const merged = sheet.merges.length > 0 ? sheet.mergeAt(r, c) : null
        if (merged && done.has(merged)) continue
        if (merged) done.add(merged)
        cells += merged ? this.cell(merged.r1, merged.c1, merged) : this.cell(r, c, null)
      }
      yield `<tr style="height:${sheet.rowHeight(r)}px">${cells}</tr>\n`
    }
  }
}

/** What the picture of a drawing is wider and higher than itself. */
const RIM = 4

/** Charts and objects as pictures at their places. */
function drawings(app: App, sheet: Sheet, area: Rect): string {
  const origin = chartAbs(sheet, { anchor: { r: area.r1, c: area.c1, dx: 0, dy: 0 }, w: 0, h: 0 })
  return inOrder(sheet)
    .filter(drawing => isShown(drawing) && !('print' in drawing.o && drawing.o.print === false))
    .map(({ o }) => {
      const { x, y, w, h } = chartAbs(sheet, o)
      const source = app.renderObjImage(o, 2, sheet)
      if (!source) return ''
      const turn = turnOf(o) ? `;transform:rotate(${turnOf(o)}deg)` : ''
      const size = `width:${w + RIM}px;height:${h + RIM}px`
      const place = `left:${x - origin.x - RIM / 2}px;top:${y - origin.y - RIM / 2}px`
      return `<img src="${source}" alt="${esc(o.alt ?? o.name ?? '')}" style="${place};${size}${turn}">`
    })
    .join('\n')
}

const LOOK = `body{margin:24px;font:11pt Calibri,Carlito,"Segoe UI",Arial,sans-serif;color:#000;background:#fff}
.sheet{position:relative}
.sheet>img{position:absolute}
table{border-collapse:collapse;table-layout:fixed;width:0}
td{padding:0 3px;vertical-align:bottom;white-space:pre;line-height:1.22}
a{color:#2b6fd6}`

/** A sheet as one complete HTML document without pages. Long ones are made in steps, between which `pause` waits. */
export async function webPage(app: App, sheet: Sheet, pause: () => Promise<void> | undefined): Promise<string> {
  const area = printedArea(sheet) ?? { r1: 0, c1: 0, r2: 0, c2: 0 }
  const table = new WebTable(app, sheet, area)
  const rows: string[] = []
  for (const row of table.rows()) {
    rows.push(row)
    const paused = pause()
    if (paused) await paused
  }
  const pictures = drawings(app, sheet, area)
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${esc(sheet.name)}</title>
<style>
${LOOK}
${table.styles()}
</style>
</head>
<body>
<div class="sheet">
<table>
${rows.join('')}</table>
${pictures}
</div>
</body>
</html>
`
}
