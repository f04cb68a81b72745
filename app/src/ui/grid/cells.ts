// The cell layer of a pane: gridlines, fills, data bars, icons, texts and borders. One walk over the
// visible cells collects what to draw; then each kind is drawn for all cells, so that texts may run
// over their neighbours and borders lie over everything.
import { KEY } from '../../engine/core/index.ts'
import { iconSetOf } from '../../engine/iconsets.ts'
import type { Borders, Rect, Style } from '../../engine/types.ts'
import type { ConditionalResult } from '../condfmt/index.ts'
import { paintFill } from '../fills.ts'
import { drawCfIcon } from '../iconsets.ts'
import { drawBorders } from './borders.ts'
import { textOn } from './colors.ts'
import type { Box } from './drag.ts'
import type { Grid } from './grid.ts'
import type { LayoutCol, LayoutRow, Pane } from './layout.ts'
import { drawFilterButtons, drawNoteMarks } from './marks.ts'
import { Paper } from './paper.ts'
import { paintText } from './text.ts'
import { type LaidText, layText, type Neighbours } from './text-layout.ts'

/** Colour of links whose cell has none of its own. */
const LINK = '#2b6fd6'

interface TextEntry {
  r: number
  c: number
  /** Position of the column in the pane. */
  at: number
  box: Box
  style: Style
  result: ConditionalResult | null
  merged: boolean
}

/** What one walk over the cells of a pane found. */
interface Found {
  decorations: { box: Box; result: ConditionalResult }[]
  texts: TextEntry[]
  borders: { box: Box; borders: Borders }[]
  /** Keys of cells with a fill: text that runs over them leaves it. */
  filled: Set<number>
}

const isShown = ({ w, h }: { w: number; h: number }): boolean => w > 0 && h > 0
const overlaps = (area: Rect, rows: readonly LayoutRow[], cols: readonly LayoutCol[]): boolean =>
  area.r1 <= rows.at(-1)!.r && area.r2 >= rows[0]!.r && area.c1 <= cols.at(-1)!.c && area.c2 >= cols[0]!.c

/** Vertical and horizontal lines on the last pixels of columns and rows. */
function drawGridlines({ pen, app, theme }: Grid, pane: Pane, right: number, bottom: number): void {
  const line = pen.thickness(1)
  pen.ink(app.options.gridColor || theme.grid)
  const left = pen.edge(pane.x)
  const top = pen.edge(pane.y)
  for (const { x, w } of pane.cols) {
    if (w > 0) pen.ctx.fillRect(pen.edge(x + w) - line, top, line, pen.edge(bottom) - top)
  }
  for (const { y, h } of pane.rows) {
    if (h > 0) pen.ctx.fillRect(left, pen.edge(y + h) - line, pen.edge(right) - left, line)
  }
}

/** Paints the fill of a cell over its whole rectangle, its own gridlines included. */
function fillBox({ pen }: Grid, { x, y, w, h }: Box, style: Style, background: string | undefined): boolean {
  if (!style.pattern && !style.gradient) {
    const color = background ?? style.fill
    if (color) pen.fill(x, y, w, h, color)
    return color !== undefined
  }
  const left = pen.edge(x)
  const top = pen.edge(y)
  let painted = false
  pen.apart(() => {
    painted = paintFill(pen.ctx, style, left, top, pen.edge(x + w) - left, pen.edge(y + h) - top, background)
  })
  return painted
}

/** A data bar and an icon. */
function drawDecoration({ pen, theme, z }: Grid, { x, y, w, h }: Box, { bar, icon }: ConditionalResult): void {
  const { ctx } = pen
  if (bar && w > 4 && h > 4) {
    const width = (w - 4) * bar.pct
    if (bar.gradient) {
      const colors = ctx.createLinearGradient(x + 2, 0, x + 2 + width, 0)
      colors.addColorStop(0, bar.color)
      colors.addColorStop(1, theme.bg)
      pen.apart(() => {
        ctx.fillStyle = colors
        ctx.fillRect(x + 2, y + 2, width, h - 4)
      })
    } else pen.fill(x + 2, y + 2, width, h - 4, bar.color)
    pen.frame(x + 2.5, y + 2.5, Math.max(0, width - 1), h - 5, 1, bar.color)
  }
  if (!icon) return
  const size = Math.min(h - 4, 14 * z)
  const { icons } = iconSetOf(icon.set)
  const { shape, color } = icons[Math.min(icons.length - 1, Math.max(0, icon.idx))]!
  pen.apart(() => drawCfIcon(ctx, shape, color, x + 3 + size / 2, y + h / 2, size))
}

class CellLayer {
  private readonly grid: Grid
  private readonly pane: Pane
  private readonly paper: Paper
  private readonly found: Found = { decorations: [], texts: [], borders: [], filled: new Set() }
  /** Merged areas that reach into the pane, and the keys of their visible cells. */
  private readonly merges: Rect[]
  private readonly covered = new Set<number>()

  constructor(grid: Grid, pane: Pane) {
    this.grid = grid
    this.pane = pane
    this.paper = new Paper(grid, pane)
    this.merges = grid.sheet.merges.filter(area => overlaps(area, pane.rows, pane.cols))
    for (const { r1, c1, r2, c2 } of this.merges) {
      const cols = pane.cols.filter(({ c }) => c >= c1 && c <= c2)
      for (const { r } of pane.rows) if (r >= r1 && r <= r2) for (const { c } of cols) this.covered.add(KEY(r, c))
    }
  }

  draw(): void {
    const { grid, pane } = this
    const lastCol = pane.cols.at(-1)!
    const lastRow = pane.rows.at(-1)!
    const right = Math.min(pane.x + pane.w, lastCol.x + lastCol.w)
    const bottom = Math.min(pane.y + pane.h, lastRow.y + lastRow.h)
    this.paper.drawPicture(pane)
    if (grid.sheet.showGrid) drawGridlines(grid, pane, right, bottom)
    this.walk()
    for (const area of this.merges) this.drawMerged(area)
    for (const { box, result } of this.found.decorations) drawDecoration(grid, box, result)
    const spilled = grid.sheet.spillCells.size
    this.drawTexts()
    // Reading a value may compute a formula whose array then covers cells that were passed over as blank.
    if (grid.sheet.spillCells.size !== spilled) grid.invalidate()
    for (const { box, borders } of this.found.borders) drawBorders(grid.pen, box, borders, grid.theme.text)
    drawNoteMarks(grid, pane)
    drawFilterButtons(grid, pane)
  }

  /** Fills the cells and collects what is drawn after all fills. */
  private walk(): void {
    const { grid, pane, found, covered } = this
    const { app, sheet } = grid
    const inTables = sheet.tables.length > 0
    const hasRules = sheet.condFormats.length > 0
    const spills = sheet.spillCells.size > 0
    const cols = pane.cols.map((col, at) => ({ ...col, at })).filter(({ w }) => w > 0)
    for (const { r, y, h } of pane.rows) {
      if (h <= 0) continue
      for (const { c, x, w, at } of cols) {
        const key = KEY(r, c)
        if (covered.size > 0 && covered.has(key)) continue
        const own = sheet.getStyle(r, c)
        const style = inTables ? app.tableStyled(sheet, r, c, own) : own
        const result = hasRules ? app.cf.eval(sheet, r, c) : null
        const box = { x, y, w, h }
        if (fillBox(grid, box, style, result?.fill)) found.filled.add(key)
        if (style.borders) found.borders.push({ box, borders: style.borders })
        if (result && (result.bar || result.icon)) found.decorations.push({ box, result })
        if (spills || sheet.cells.has(key)) found.texts.push({ r, c, at, box, style, result, merged: false })
      }
    }
  }

  private drawMerged({ r1, c1, r2, c2 }: Rect): void {
    const { grid, pane, found } = this
    const { app, sheet } = grid
    const box = grid.rectOf(r1, c1, r2, c2)
    if (!isShown(box)) return
    const { x, y, w, h } = box
    const style = sheet.getStyle(r1, c1)
    const result = sheet.condFormats.length > 0 ? app.cf.eval(sheet, r1, c1) : null
    this.paper.cover(x, y, w, h)
    fillBox(grid, box, style, result?.fill)
    if (style.borders) found.borders.push({ box, borders: style.borders })
    // The far edges carry the borders of the cells that end there.
    for (const { c, x: left, w: width } of pane.cols) {
      const b = r2 > r1 && c >= c1 && c <= c2 && width > 0 ? sheet.getStyle(r2, c).borders?.b : undefined
      if (b) found.borders.push({ box: { x: left, y, w: width, h }, borders: { b } })
    }
    for (const { r, y: top, h: height } of pane.rows) {
      const edge = c2 > c1 && r >= r1 && r <= r2 && height > 0 ? sheet.getStyle(r, c2).borders?.r : undefined
      if (edge) found.borders.push({ box: { x, y: top, w, h: height }, borders: { r: edge } })
    }
    found.texts.push({ r: r1, c: c1, at: -1, box, style, result, merged: true })
  }

  /** Whether text of the cells beside it may run over a cell. */
  private takesText(r: number, c: number): boolean {
    if (this.covered.has(KEY(r, c))) return false
    const value = this.grid.sheet.getValue(r, c)
    return value === null || value === ''
  }

  private neighboursOf({ r, at, merged }: TextEntry): Neighbours {
    const { cols } = this.pane
    const { sheet } = this.grid
    return {
      room: n => {
        const col = cols[at + n]
        return col && this.takesText(r, col.c) ? col.w : null
      },
      shared: n => {
        const col = merged ? undefined : cols[at + n]
        const takes = col && sheet.getStyle(r, col.c).hAlign === 'centerAcross' && sheet.getValue(r, col.c) === null
        return takes ? col.w : null
      },
    }
  }

  /** Lays all texts out before drawing one: what clears the way for a text must not wipe out another. */
  private drawTexts(): void {
    const { grid, found } = this
    const laid: { text: LaidText; color: string }[] = []
    for (const entry of found.texts) {
      const one = this.lay(entry)
      if (!one) continue
      laid.push(one)
      for (let n = -one.text.over.left; n <= one.text.over.right; n++) if (n !== 0) this.clearUnder(entry, n)
    }
    for (const { text, color } of laid) paintText(grid, text, color)
  }

  private lay(entry: TextEntry): { text: LaidText; color: string } | null {
    const { grid } = this
    const { app, sheet, theme } = grid
    const { r, c, result, box, merged } = entry
    if (result?.icon?.only) return null
    const display = grid.cellDisplay(r, c, entry.style)
    if (!display) return null
    const link = sheet.links.size > 0 && sheet.links.has(KEY(r, c))
    const color = result?.color ?? entry.style.color
    const { showFormulas } = app
    const text = layText(
      {
        display,
        style: withResult(entry.style, result),
        box,
        merged,
        showFormulas,
        link,
        neighbours: this.neighboursOf(entry),
      },
      grid.z,
      grid.pen,
    )
    const own = link ? (color ?? LINK) : (display.color ?? color)
    return text && { text, color: own ?? textOn(theme, result?.fill ?? entry.style.fill) }
  }

  /** Takes the gridlines away under text that runs over a neighbour, unless that has a fill. */
  private clearUnder({ r, at, box }: TextEntry, n: number): void {
    const col = this.pane.cols[at + n]!
    const { filled } = this.found
    if (col.w <= 0 || filled.has(KEY(r, col.c))) return
    const before = this.pane.cols[at + n - 1]
    this.paper.clear(col.x, box.y, col.w, box.h, before === undefined || !filled.has(KEY(r, before.c)))
  }
}

/** A style with the bold, italic and strike that a conditional format adds; it takes none away. */
function withResult(style: Style, result: ConditionalResult | null): Style {
  if (!result || !(result.bold || result.italic || result.strike)) return style
  const { bold, italic, strike } = result
  return { ...style, ...(bold && { bold }), ...(italic && { italic }), ...(strike && { strike }) }
}

/** Draws the cells of a pane, clipped to it. */
export function drawCells(grid: Grid, pane: Pane): void {
  if (pane.rows.length === 0 || pane.cols.length === 0 || !isShown(pane)) return
  grid.pen.within(pane.x, pane.y, pane.w, pane.h, () => new CellLayer(grid, pane).draw())
}
