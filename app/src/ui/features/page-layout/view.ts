// The Page Layout view: the grid asks where pages begin, and has paper, margins and headers painted around the cells.
import { nowSerial } from '../../../engine/core/index.ts'
import { headerParts, type ThreeTexts } from '../../../engine/pages/header-texts.ts'
import { INCH } from '../../../engine/pages/paper.ts'
import type { PageLines } from '../../../engine/pages/strip.ts'
import { drawCells } from '../../sheet/grid/cells.ts'
import { cssFont, labelFont } from '../../sheet/grid/fonts.ts'
import type { PageZone } from '../../sheet/grid/hit.ts'
import type { Box, Grid, LayoutCol, LayoutRow, Pane } from '../../sheet/grid/index.ts'
import { type Bands, BETWEEN, bandsOf, spaceBefore, spaceBehind } from './bands.ts'

/** A page on the canvas: its paper, and its lines both ways. */
interface ShownPage {
  rows: PageLines
  cols: PageLines
  paper: Box
  /** Where its cells begin and how far they may go. */
  cells: Box
}

/** Margins in pixels of the sheet. */
function marginsOf({ size, scale }: Bands) {
  return {
    top: size.top / scale,
    left: size.left / scale,
    bottom: (size.h - size.top - size.roomH) / scale,
    right: (size.w - size.left - size.roomW) / scale,
    roomW: size.roomW / scale,
    roomH: size.roomH / scale,
  }
}

const known = new WeakMap<Grid, { layout: unknown; key: string; bands: Bands }>()

/** The pages along an axis that reach the canvas. */
function pagesIn(strip: Bands['rows'], lines: readonly number[]): PageLines[] {
  const found: PageLines[] = []
  const [first = 0] = lines
  // The margin of the page before it stands above the first line of a page.
  if (first > 0 && strip.pageOf(first).first === first) found.push(strip.pageOf(first - 1))
  for (const i of lines) if (found.length === 0 || i > found.at(-1)!.last) found.push(strip.pageOf(i))
  return found
}

function shownPages(grid: Grid, bands: Bands): ShownPage[] {
  const { layout, z } = grid
  if (!layout) return []
  const { top, left, roomW, roomH } = marginsOf(bands)
  const w = (bands.size.w / bands.scale) * z
  const h = (bands.size.h / bands.scale) * z
  const across = pagesIn(
    bands.cols,
    layout.cols.map(({ c }) => c),
  ).map(cols => ({ cols, x: grid.xOf(cols.first) }))
  return pagesIn(
    bands.rows,
    layout.rows.map(({ r }) => r),
  ).flatMap(rows => {
    const y = grid.yOf(rows.first)
    return across.map(({ cols, x }) => ({
      rows,
      cols,
      paper: { x: x - (left + cols.titles) * z, y: y - (top + rows.titles) * z, w, h },
      cells: { x: x - cols.titles * z, y: y - rows.titles * z, w: roomW * z, h: roomH * z },
    }))
  })
}

/** The cells of a page as a pane of their own. */
function paneOf({ layout, z }: Grid, { rows: down, cols: across, cells }: ShownPage): Pane {
  const rows = layout!.rows.filter(({ r }) => r >= down.first && r <= down.last)
  const cols = layout!.cols.filter(({ c }) => c >= across.first && c <= across.last)
  return {
    rows,
    cols,
    x: cells.x + across.titles * z,
    y: cells.y + down.titles * z,
    w: across.used * z,
    h: down.used * z,
    rowMap: new Map(rows.map(row => [row.r, row])),
    colMap: new Map(cols.map(col => [col.c, col])),
    r0: rows[0]?.r ?? down.first,
    c0: cols[0]?.c ?? across.first,
  }
}

/** The places of a page's header and footer, between the side margins. */
function zonesOf({ paper, cells }: ShownPage): { header: Box; footer: Box } {
  const { x, w } = cells
  const below = cells.y + cells.h
  return {
    header: { x, y: paper.y + 4, w, h: Math.max(0, cells.y - paper.y - 8) },
    footer: { x, y: below + 4, w, h: Math.max(0, paper.y + paper.h - below - 8) },
  }
}

const inside = ({ x, y, w, h }: Box, px: number, py: number): boolean => px >= x && px < x + w && py >= y && py < y + h

export const view = {
  /** The bands of pages while sheets are shown as pages, else null. */
  plBands(this: Grid): Bands | null {
    const { app, sheet } = this
    if (app.viewMode !== 'pagelayout') return null
    const layout = app.printer.pageBreaks(sheet)
    const key = `${sheet.uid}|${app.version}|${app.pageStamp}|${sheet.stamp}`
    const last = known.get(this)
    if (last && last.layout === layout && last.key === key) return last.bands
    const bands = bandsOf(sheet, layout)
    known.set(this, { layout, key, bands })
    return bands
  },
  plRuler(this: Grid): number {
    return this.plBands() && this.app.options.showRuler !== false ? Math.round(16 * Math.max(0.8, this.z)) : 0
  },
  /** Pixels on the canvas before a row or column: margins, and gaps between pages. */
  plPreRow(this: Grid, r: number): number {
    const bands = this.plBands()
    if (!bands) return 0
    const { top, roomH, bottom } = marginsOf(bands)
    return spaceBefore(bands.rows, r, top, roomH, bottom, this.z)
  },
  plPreCol(this: Grid, c: number): number {
    const bands = this.plBands()
    if (!bands) return 0
    const { left, roomW, right } = marginsOf(bands)
    return spaceBefore(bands.cols, c, left, roomW, right, this.z)
  },
  /** The pages that show, as panes that hold their cells, with the place of their paper; none in other views. */
  plPages(this: Grid): { pane: Pane; paper: Box }[] {
    const bands = this.plBands()
    return bands ? shownPages(this, bands).map(page => ({ pane: paneOf(this, page), paper: page.paper })) : []
  },
  /** The header or footer zone under a point. */
  plHitZone(this: Grid, x: number, y: number): PageZone | null {
    const bands = this.plBands()
    const { layout } = this
    if (!bands || !layout) return null
    for (const page of shownPages(this, bands)) {
      const zones = zonesOf(page)
      for (const kind of ['header', 'footer'] as const) {
        const box = zones[kind]
        if (!inside(box, x, y) || (kind === 'header' && page.paper.y < layout.hdrH - 1)) continue
        const part = Math.min(2, Math.floor(((x - box.x) / box.w) * 3))
        return { kind, part, r1: page.rows.first, c1: page.cols.first }
      }
    }
    return null
  },
  /** The place of a page's header or footer on the canvas; null when it does not show. */
  plZoneBox(this: Grid, { kind, r1, c1 }: PageZone): Box | null {
    const bands = this.plBands()
    const page = bands && shownPages(this, bands).find(({ rows, cols }) => rows.first === r1 && cols.first === c1)
    return page ? zonesOf(page)[kind] : null
  },

  /** Paints paper, margins, repeated titles, and header and footer texts. */
  plPaint(this: Grid): void {
    const bands = this.plBands()
    const { layout } = this
    if (!bands || !layout) return
    this.app._hfEdit?.follow()
    const { hdrW, hdrH, W, H } = layout
    this.painter.within(hdrW, hdrH, W - hdrW, H - hdrH, () => {
      const pages = shownPages(this, bands)
      paintMargins(this, bands, pages)
      for (const page of pages) {
        paintTitles(this, bands, page)
        paintTexts(this, bands, page)
      }
    })
  },
  plDrawRulers(this: Grid): void {
    const bands = this.plBands()
    if (bands && this.layout && this.layout.rul > 0) paintRulers(this, bands)
  },
}

/** Covers the room between the cells of the pages: with paper, and with the desk between the sheets of it. */
function paintMargins({ painter, theme, layout, z }: Grid, bands: Bands, pages: readonly ShownPage[]): void {
  const { W, H } = layout!
  const { bottom, right, roomW, roomH } = marginsOf(bands)
  const rows = pages.filter(({ cols }) => cols === pages[0]!.cols)
  const cols = pages.filter(({ rows }) => rows === pages[0]!.rows)
  for (const { rows: lines, paper, cells } of rows) {
    const start = cells.y + lines.titles * z
    const end = start + lines.used * z
    painter.fill(0, paper.y, W, start - paper.y, theme.paper)
    painter.fill(0, end, W, spaceBehind(lines, roomH, bottom) * z, theme.paper)
  }
  for (const { cols: lines, paper, cells } of cols) {
    const start = cells.x + lines.titles * z
    const end = start + lines.used * z
    painter.fill(paper.x, 0, start - paper.x, H, theme.paper)
    painter.fill(end, 0, spaceBehind(lines, roomW, right) * z, H, theme.paper)
  }
  for (const { rows: lines, paper } of rows)
    if (lines.first > 0) painter.fill(0, paper.y - BETWEEN, W, BETWEEN, theme.desk)
  for (const { cols: lines, paper } of cols)
    if (lines.first > 0) painter.fill(paper.x - BETWEEN, 0, BETWEEN, H, theme.desk)
}

/** Paints cells at a place of their own. */
function paintCells(grid: Grid, rows: readonly LayoutRow[], cols: readonly LayoutCol[]): void {
  const [firstRow, lastRow, firstCol, lastCol] = [rows[0], rows.at(-1), cols[0], cols.at(-1)]
  if (!firstRow || !lastRow || !firstCol || !lastCol) return
  const { x } = firstCol
  const { y } = firstRow
  const [w, h] = [lastCol.x + lastCol.w - x, lastRow.y + lastRow.h - y]
  const pane: Pane = {
    rows: [...rows],
    cols: [...cols],
    x,
    y,
    w,
    h,
    rowMap: new Map(rows.map(row => [row.r, row])),
    colMap: new Map(cols.map(col => [col.c, col])),
    r0: firstRow.r,
    c0: firstCol.c,
  }
  grid.withPane(pane, () => grid.painter.within(x, y, w, h, () => drawCells(grid, pane)))
}

/** The rows and columns that a page repeats from the beginning of the sheet. */
function paintTitles(grid: Grid, { layout: printed }: Bands, { rows: down, cols: across, cells }: ShownPage): void {
  const { layout, sheet, z } = grid
  if (!layout || !printed || down.first > printed.area.r2 || across.first > printed.area.c2) return
  const titleRows: LayoutRow[] = []
  if (printed.titleRows && down.titles > 0) {
    let { y } = cells
    for (let r = printed.titleRows.first; r <= printed.titleRows.last; r++) {
      const h = sheet.rowHeight(r) * z
      if (h > 0) titleRows.push({ r, y, h })
      y += h
    }
  }
  const titleCols: LayoutCol[] = []
  if (printed.titleCols && across.titles > 0) {
    let { x } = cells
    for (let c = printed.titleCols.first; c <= printed.titleCols.last; c++) {
      const w = sheet.colWidth(c) * z
      if (w > 0) titleCols.push({ c, x, w, frozen: true })
      x += w
    }
  }
  const rows = layout.rows.filter(({ r }) => r >= down.first && r <= Math.min(down.last, printed.area.r2))
  const cols = layout.cols.filter(({ c }) => c >= across.first && c <= Math.min(across.last, printed.area.c2))
  paintCells(grid, titleRows, cols)
  paintCells(grid, rows, titleCols)
  paintCells(grid, titleRows, titleCols)
}

const HINTS = { header: 'Add header', footer: 'Add footer' }

/** The texts of a page as they are printed; null on pages that are not. */
function textsOf(
  { app, sheet }: Grid,
  { layout, setup }: Bands,
  page: ShownPage,
  kind: 'header' | 'footer',
): ThreeTexts | null {
  const pages = layout?.list ?? [{ r1: 0, c1: 0 }]
  const at = pages.findIndex(({ r1, c1 }) => r1 === page.rows.first && c1 === page.cols.first)
  if (at < 0) return null
  const first = Math.trunc(Number(setup.firstPage)) || 1
  const facts = { page: first + at, pages: pages.length, file: app.fileName, sheet: sheet.name, now: nowSerial() }
  return app.printer.headerTexts(kind, setup[kind], facts)
}

function paintTexts(grid: Grid, bands: Bands, page: ShownPage): void {
  const { painter, theme, hoveredZone: zone, app, layout, z } = grid
  const { setup, scale } = bands
  const px = ((11 * INCH) / 72 / scale) * z
  const inch = (INCH / scale) * z
  const zones = zonesOf(page)
  const font = cssFont({ size: 11 / scale }, z)
  for (const kind of ['header', 'footer'] as const) {
    const box = zones[kind]
    if (box.y > layout!.H || box.y + box.h < layout!.hdrH) continue
    const isHere = (other: PageZone | null | undefined): boolean =>
      other?.kind === kind && other.r1 === page.rows.first && other.c1 === page.cols.first
    if (isHere(app._hfEdit?.zone)) continue
    if (zone && isHere(zone)) painter.fill(box.x + (zone.part * box.w) / 3, box.y, box.w / 3, box.h, theme.selFill)
    const texts = textsOf(grid, bands, page, kind)
    if (!texts) continue
    const isEmpty = headerParts(setup[kind]).every(text => text === '') && texts.every(text => text === '')
    const places = [
      ['left', box.x],
      ['center', box.x + box.w / 2],
      ['right', box.x + box.w],
    ] as const
    for (const [i, text] of texts.entries()) {
      const shown = isEmpty && i === 1 ? HINTS[kind] : text
      const [align, x] = places[i]!
      const lines = shown.split('\n')
      const step = 1.22 * px
      const first =
        kind === 'header'
          ? page.paper.y + setup.margins.header * inch + 0.78 * px
          : page.paper.y + page.paper.h - setup.margins.footer * inch - 0.22 * px - (lines.length - 1) * step
      for (const [n, line] of lines.entries()) {
        painter.text(line, x, first + n * step, font, isEmpty ? '#9aa0ab' : theme.paperText, align)
      }
    }
  }
}

/** Inches along the top and the left edge of the pages. */
function paintRulers(grid: Grid, bands: Bands): void {
  const { painter, theme, layout, z } = grid
  const { rul, W, H, hdrW, hdrH } = layout!
  const inch = (INCH / bands.scale) * z
  const pages = shownPages(grid, bands)
  const font = labelFont(9, Math.max(0.8, z))
  const step = inch < 24 ? 1 : inch < 60 ? 0.5 : 0.25
  const numbers = Math.max(1, Math.ceil(22 / inch))
  painter.fill(0, 0, W, rul, theme.hdrBg)
  painter.fill(0, 0, rul, H, theme.hdrBg)
  const ticks = (start: number, size: number, from: number, draw: (at: number, inches: number) => void): void => {
    for (let inches = 0; inches * inch <= size; inches += step) {
      const at = start + inches * inch
      if (at >= from) draw(at, inches)
    }
  }
  const mark = (inches: number): number => (Number.isInteger(inches) ? rul / 2 : rul / 4)
  painter.within(hdrW, 0, W - hdrW, rul, () => {
    for (const { paper, cells } of pages.filter(({ rows }) => rows === pages[0]!.rows)) {
      painter.fill(cells.x, 0, cells.w, rul, theme.hdrSelBg)
      ticks(paper.x, paper.w, hdrW, (x, inches) => {
        if (inches > 0 && inches % numbers === 0)
          painter.text(String(inches), x, rul - 4, font, theme.hdrText, 'center')
        else if (inches > 0) painter.down(rul - mark(inches), rul, x, 1, theme.hdrText)
      })
    }
  })
  painter.within(0, hdrH, rul, H - hdrH, () => {
    for (const { paper, cells } of pages.filter(({ cols }) => cols === pages[0]!.cols)) {
      painter.fill(0, cells.y, rul, cells.h, theme.hdrSelBg)
      ticks(paper.y, paper.h, hdrH, (y, inches) => {
        if (inches > 0 && inches % numbers === 0)
          painter.text(String(inches), rul / 2, y + 4, font, theme.hdrText, 'center')
        else if (inches > 0) painter.across(rul - mark(inches), rul, y, 1, theme.hdrText)
      })
    }
  })
}
