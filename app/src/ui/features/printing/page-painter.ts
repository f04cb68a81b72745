// Paints the pages of a sheet. Cells come from the same painter as on the screen, so numbers, texts and borders are
// those that people see there; the grid's place takes a part of a page.
import { hex } from '../../../engine/core/colors.ts'
import { colToName } from '../../../engine/core/index.ts'
import { chartAbs, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { Drawn, Sparkline } from '../../../engine/drawing/records.ts'
import { around, type Box, boxesOverlap } from '../../../engine/drawing/shape/boxes.ts'
import { type Drawing, inOrder, isShown } from '../../../engine/drawing/shape/order.ts'
import type { ThreeTexts } from '../../../engine/pages/header-texts.ts'
import type { PageLayout, Span } from '../../../engine/pages/layout.ts'
import { INCH } from '../../../engine/pages/paper.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { drawCells } from '../../sheet/grid/cells.ts'
import { THEMES } from '../../sheet/grid/colors.ts'
import { type CellDisplay, displayOf } from '../../sheet/grid/display.ts'
import { cssFont, labelFont } from '../../sheet/grid/fonts.ts'
import type { LayoutCol, LayoutRow, Pane } from '../../sheet/grid/layout.ts'
import { Painter } from '../../sheet/grid/painter.ts'
import type { CellView } from '../../sheet/grid/view.ts'
import { webAddress, webAddressOf } from '../../sheet/hover/links.ts'
import { isBlank } from '../../sheet/painting/html-cells.ts'
import { drawObject } from '../drawing/index.ts'
import { kindOf, turnOf } from '../drawing/kinds.ts'
import { paintSparkline } from '../sparklines/index.ts'
import type { Inks, PaperContext } from './paper-context.ts'

const GRIDLINE = '#a6a6a6'
const HEADING = '#f1f2f4'
/** Borders on the edges of a page reach this many pixels over them. */
const BORDER = 2
/** Pixels of a drawn object to one on paper at 100%. */
const SHARP = 3
/** Room around an object for its shadow and for what sticks out of its frame. */
const RIM = 24

/** Black letters and lines on white paper. */
const blackInk: Inks = (_color, use) => (use === 'area' ? null : '#000000')
/** Charts are told apart by their areas, so these stay as greys. */
const greyInk: Inks = color => {
  const [r, g, b] = hex(color)
  const grey = Math.round(0.299 * r + 0.587 * g + 0.114 * b)
  return `rgb(${grey},${grey},${grey})`
}
const sameInk: Inks = color => color

/** A place of a page that leads to a web or mail address, in pixels of the page. */
export interface PageLink {
  box: Box
  address: string
}

interface Placed {
  drawing: Drawing
  /** Its frame on the sheet, and all that it covers, in pixels at 100%. */
  box: Box
  cover: Box
}

export class PagePainter implements CellView {
  readonly app: App
  readonly sheet: Sheet
  readonly z = 1
  readonly theme = THEMES.light
  readonly painter: Painter
  readonly layout = { pl: false, fc: 0 }
  readonly gridlines: string | null
  readonly isScreen = false
  readonly repaint = (): void => {}
  private readonly context: PaperContext
  private readonly pages: PageLayout
  private readonly placed: Placed[]
  /** The part of the page that is being painted. */
  private pane: Pane | null = null
  /** Links of the page, in pixels of the sheet. */
  private links: PageLink[] = []
  /** Pictures that several pages may show, by name; written once for the whole document. */
  private readonly pictures = new Map<string, string>()

  constructor(app: App, sheet: Sheet, pages: PageLayout, context: PaperContext) {
    this.app = app
    this.sheet = sheet
    this.pages = pages
    this.context = context
    this.painter = new Painter(context)
    this.gridlines = pages.setup.gridlines ? GRIDLINE : null
    this.placed = inOrder(sheet)
      .filter(drawing => isShown(drawing) && !('print' in drawing.o && drawing.o.print === false))
      .map(drawing => {
        const box = chartAbs(sheet, drawing.o)
        const { x, y, w, h } = around(box, turnOf(drawing.o))
        return { drawing, box, cover: { x: x - RIM, y: y - RIM, w: w + 2 * RIM, h: h + 2 * RIM } }
      })
  }

  // ---- what the painter of cells asks ----

  cellDisplay(r: number, c: number, style: Style): CellDisplay | null {
    return displayOf(this.sheet, r, c, style, this.app.showFormulas)
  }
  rectOf(r1: number, c1: number, r2: number, c2: number): Box {
    const { sheet } = this
    const { x, y, r0, c0 } = this.pane!
    const left = widthBefore(sheet, c1)
    const top = heightBefore(sheet, r1)
    return {
      x: x + left - widthBefore(sheet, c0),
      y: y + top - heightBefore(sheet, r0),
      w: widthBefore(sheet, c2 + 1) - left,
      h: heightBefore(sheet, r2 + 1) - top,
    }
  }

  // ---- a page ----

  /**
   * The markup of a page's content, its headers and footers, and where it can be clicked;
   * positions are pixels of the page.
   */
  paint(page: Rect, header: ThreeTexts, footer: ThreeTexts): { content: string; links: PageLink[] } {
    this.links = []
    const { painter, context, pages } = this
    const { size, setup, headingW, headingH } = pages
    painter.begin(1)
    context.inks = setup.blackWhite ? blackInk : sameInk
    this.paintTexts(header, setup.margins.header * INCH, 'down')
    this.paintTexts(footer, size.h - setup.margins.footer * INCH, 'up')

    const titleRows = pages.titleRows && page.r1 > pages.titleRows.last ? pages.titleRows : null
    const titleCols = pages.titleCols && page.c1 > pages.titleCols.last ? pages.titleCols : null
    const rows = this.rowParts(titleRows, { first: page.r1, last: page.r2 }, headingH)
    const cols = this.colParts(titleCols, { first: page.c1, last: page.c2 }, headingW)
    const right = cols.at(-1)!.end
    const bottom = rows.at(-1)!.end
    // A single row or column may be larger than the paper: it is printed smaller, so that nothing of it is lost.
    const isLarger = right * pages.scale > size.roomW + 1 || bottom * pages.scale > size.roomH + 1
    const scale = isLarger ? Math.min(pages.scale, size.roomW / right, size.roomH / bottom) : pages.scale
    const left = setup.centerH ? Math.max(0, (size.roomW - right * scale) / 2) : 0
    const top = setup.centerV ? Math.max(0, (size.roomH - bottom * scale) / 2) : 0
    painter.apart(() => {
      context.translate(size.left + left, size.top + top)
      context.scale(scale, scale)
      for (const down of rows) for (const across of cols) this.paintPart(down, across)
      if (headingW > 0) this.paintHeadings(rows, cols, right, bottom)
      if (this.gridlines) painter.frame(headingW, headingH, right - headingW, bottom - headingH, 1, GRIDLINE)
    })
    const links = this.links.map(({ box: { x, y, w, h }, address }) => ({
      address,
      box: { x: size.left + left + x * scale, y: size.top + top + y * scale, w: w * scale, h: h * scale },
    }))
    return { content: context.take(), links }
  }
  /** Pictures that were used since the last time and are to stand in the document once. */
  takePictures(): string {
    const markup = [...this.pictures.values()].join('')
    for (const name of this.pictures.keys()) this.pictures.set(name, '')
    return markup
  }

  /** Has pictures written again, for the beginning of another document. */
  forgetPictures(): void {
    this.pictures.clear()
  }

  private paintTexts(texts: ThreeTexts, edge: number, direction: 'down' | 'up'): void {
    const { painter, pages } = this
    const { size } = pages
    const px = (11 * INCH) / 72
    const font = cssFont({})
    const places = [
      ['left', size.left],
      ['center', size.left + size.roomW / 2],
      ['right', size.left + size.roomW],
    ] as const
    for (const [i, text] of texts.entries()) {
      const [align, x] = places[i]!
      const lines = text.split('\n')
      const first = direction === 'down' ? edge + 0.78 * px : edge - 0.22 * px - (lines.length - 1) * 1.22 * px
      for (const [n, line] of lines.entries()) painter.text(line, x, first + n * 1.22 * px, font, '#000000', align)
    }
  }

  private rowParts(titles: Span | null, own: Span, start: number): { rows: LayoutRow[]; start: number; end: number }[] {
    let y = start
    return (titles ? [titles, own] : [own]).map(span => {
      const start = y
      const rows: LayoutRow[] = []
      for (let r = span.first; r <= span.last; r++) {
        const h = this.sheet.rowHeight(r)
        if (h <= 0) continue
        rows.push({ r, y, h })
        y += h
      }
      return { rows, start, end: y }
    })
  }
  private colParts(titles: Span | null, own: Span, start: number): { cols: LayoutCol[]; start: number; end: number }[] {
    let x = start
    return (titles ? [titles, own] : [own]).map(span => {
      const start = x
      const cols: LayoutCol[] = []
      for (let c = span.first; c <= span.last; c++) {
        const w = this.sheet.colWidth(c)
        cols.push({ c, x, w, ...(span === titles && { frozen: true }) })
        x += w
      }
      return { cols, start, end: x }
    })
  }

  /** Paints where some rows and columns meet. */
  private paintPart(
    down: { rows: LayoutRow[]; start: number; end: number },
    across: { cols: LayoutCol[]; start: number; end: number },
  ): void {
    const { painter, context, sheet } = this
    const { rows } = down
    const { cols } = across
    if (rows.length === 0 || across.end <= across.start) return
    const pane: Pane = {
      rows,
      cols,
      x: across.start,
      y: down.start,
      w: across.end - across.start,
      h: down.end - down.start,
      rowMap: new Map(rows.map(row => [row.r, row])),
      colMap: new Map(cols.map(col => [col.c, col])),
      r0: rows[0]!.r,
      c0: cols[0]!.c,
    }
    this.pane = pane
    const { x, y, w, h } = pane
    painter.within(x - BORDER, y - BORDER, w + 2 * BORDER, h + 2 * BORDER, () => drawCells(this, pane))
    this.noteLinks(pane)
    const part = { x: widthBefore(sheet, pane.c0), y: heightBefore(sheet, pane.r0), w, h }
    const drawings = this.placed.filter(({ cover }) => boxesOverlap(cover, part))
    const sparklines = (sheet.sparklines as Sparkline[]).filter(({ r, c }) => pane.rowMap.has(r) && pane.colMap.has(c))
    if (drawings.length === 0 && sparklines.length === 0) return
    // The frame of a chart that ends with the printed cells lies half outside them.
    const { area } = this.pages
    const rim = {
      l: pane.c0 === area.c1 ? 1 : 0,
      t: pane.r0 === area.r1 ? 1 : 0,
      r: across.cols.at(-1)!.c === area.c2 ? 1 : 0,
      b: rows.at(-1)!.r === area.r2 ? 1 : 0,
    }
    painter.within(x - rim.l, y - rim.t, part.w + rim.l + rim.r, h + rim.t + rim.b, () => {
      if (this.pages.setup.blackWhite) context.inks = greyInk
      for (const sparkline of sparklines) {
        const { r, c } = sparkline
        const { r1, c1, r2, c2 } = sheet.mergeAt(r, c) ?? { r1: r, c1: c, r2: r, c2: c }
        paintSparkline(context, sparkline, sheet, this.rectOf(r1, c1, r2, c2), 1)
      }
      for (const { drawing, box } of drawings) {
        const place = { ...box, x: x + box.x - part.x, y: y + box.y - part.y }
        this.paintDrawing(drawing, place)
        const address = 'link' in drawing.o ? webAddress(drawing.o.link) : null
        if (address) this.links.push({ box: place, address })
      }
    })
    if (this.pages.setup.blackWhite) context.inks = blackInk
  }
  /** Notes the cells of a part that lead to web and mail addresses, each as far as its text goes. */
  private noteLinks({ rows, cols }: Pane): void {
    const { sheet, painter } = this
    for (const { r } of rows) {
      for (const { c } of cols) {
        const address = webAddressOf(sheet, r, c)
        if (!address) continue
        const { r1, c1, r2, c2 } = sheet.mergeAt(r, c) ?? { r1: r, c1: c, r2: r, c2: c }
        const box = this.rectOf(r1, c1, r2, c2)
        if (box.w <= 0) continue
        const style = sheet.getStyle(r, c)
        const display = this.cellDisplay(r, c, style)
        const isFree = r1 === r2 && !style.wrap && display?.align === 'left' && isBlank(sheet, r, c2 + 1)
        const width = isFree ? painter.width(display.text, cssFont(style)) : 0
        this.links.push({ box: { ...box, w: Math.max(box.w, width) }, address })
      }
    }
  }

  private paintHeadings(
    rows: readonly { rows: LayoutRow[] }[],
    cols: readonly { cols: LayoutCol[] }[],
    right: number,
    bottom: number,
  ): void {
    const { painter, pages, app } = this
    const { headingW, headingH } = pages
    const font = labelFont(11, 1)
    painter.fill(0, 0, right, headingH, HEADING)
    painter.fill(0, 0, headingW, bottom, HEADING)
    painter.frame(0, 0, right, bottom, 1, GRIDLINE)
    painter.across(0, right, headingH, 1, GRIDLINE)
    painter.down(0, bottom, headingW, 1, GRIDLINE)
    for (const { c, x, w } of cols.flatMap(part => part.cols)) {
      if (w <= 0) continue
      painter.down(0, headingH, x + w, 1, GRIDLINE)
      const label = app.r1c1() ? String(c + 1) : colToName(c)
      if (w > 8) painter.text(label, x + w / 2, headingH / 2 + 4, font, '#000000', 'center')
    }
    for (const { r, y, h } of rows.flatMap(part => part.rows)) {
      painter.across(0, headingW, y + h, 1, GRIDLINE)
      if (h > 8) painter.text(String(r + 1), headingW / 2, y + h / 2 + 4, font, '#000000', 'center')
    }
  }

  // ---- charts and objects ----

  private paintDrawing({ o }: Drawing, box: Box): void {
    const { app, sheet, context } = this
    context.save()
    try {
      const kind = kindOf(o)
      if (kind.print && kind.prints?.(o) !== false) kind.print(context, o, box, { app, sheet })
      else this.paintObject(o, box)
    } catch (failure) {
      // One damaged record must not keep the sheet from being printed.
      console.error(failure)
    } finally {
      context.restore()
    }
  }
  private paintObject(o: Drawn, box: Box): void {
    const frame = around({ x: 0, y: 0, w: o.w, h: o.h }, turnOf(o))
    const [w, h] = [frame.w + 2 * RIM, frame.h + 2 * RIM]
    const name = `picture-${this.sheet.uid}-${o.id.replace(/[^\w-]/g, '')}`
    if (!this.pictures.has(name)) {
      const sharp = Math.min(SHARP, 8000 / w, 8000 / h)
      const canvas = document.createElement('canvas')
      canvas.width = Math.ceil(w * sharp)
      canvas.height = Math.ceil(h * sharp)
      const at = { x: (RIM - frame.x) * sharp, y: (RIM - frame.y) * sharp, w: o.w * sharp, h: o.h * sharp }
      drawObject(canvas.getContext('2d')!, o, at, sharp, { app: this.app, sheet: this.sheet })
      const grey = this.pages.setup.blackWhite ? ' style="filter:grayscale(1)"' : ''
      const source = canvas.toDataURL()
      this.pictures.set(name, `<image id="${name}" width="${w}" height="${h}" href="${source}"${grey}/>`)
    }
    this.context.use(name, box.x + frame.x - RIM, box.y + frame.y - RIM)
  }
}
