// The cell layer of a pane: gridlines, fills, data bars, icons, texts and borders. One walk over the
// visible cells collects what to draw; then each kind is drawn for all cells, so that
// texts may run over their neighbours and borders lie over everything.
import { KEY } from '../../../engine/core/index.ts'
import type { ConditionalResult } from '../../../engine/rules/conditional-formats.ts'
import { withResult } from '../../../engine/rules/shown-style.ts'
import type { Borders, Rect, Style } from '../../../engine/types.ts'
import { paintFill } from '../painting/fills.ts'
import { drawBorders } from './borders.ts'
import { type CellLooks, CellTexts } from './cell-texts.ts'
import { groundOf } from './colors.ts'
import { type Decoration, drawDataBars } from './data-bars.ts'
import type { Box } from './drag.ts'
import { drawIcon } from './icons.ts'
import type { LayoutCol, LayoutRow, Pane } from './layout.ts'
import { Lines } from './lines.ts'
import { Paper } from './paper.ts'
import type { CellView } from './view.ts'

const isShown = ({ w, h }: { w: number; h: number }): boolean => w > 0 && h > 0
const overlaps = (area: Rect, rows: readonly LayoutRow[], cols: readonly LayoutCol[]): boolean =>
  area.r1 <= rows.at(-1)!.r && area.r2 >= rows[0]!.r && area.c1 <= cols.at(-1)!.c && area.c2 >= cols[0]!.c

/** Vertical and horizontal lines on the last pixels of columns and rows. */
function drawGridlines({ painter, gridlines }: CellView, pane: Pane, right: number, bottom: number): void {
  if (!gridlines) return
  const line = painter.thickness(1)
  painter.setColor(gridlines)
  const left = painter.edge(pane.x)
  const top = painter.edge(pane.y)
  for (const { x, w } of pane.cols) {
    if (w > 0) painter.ctx.fillRect(painter.edge(x + w) - line, top, line, painter.edge(bottom) - top)
  }
  for (const { y, h } of pane.rows) {
    if (h > 0) painter.ctx.fillRect(left, painter.edge(y + h) - line, painter.edge(right) - left, line)
  }
}

/** Paints a pattern or gradient over the whole rectangle of a cell, its own gridlines included. */
function paintBox({ painter }: CellView, { x, y, w, h }: Box, style: Style, background: string | undefined): void {
  const left = painter.edge(x)
  const top = painter.edge(y)
  painter.apart(() => {
    paintFill(painter.ctx, style, left, top, painter.edge(x + w) - left, painter.edge(y + h) - top, background)
  })
}

/** The plain fills of a pane. Neighbours in a row are filled at once, and colours one after the other. */
class Fills {
  private readonly boxes = new Map<string, Box[]>()
  private last: Box | undefined
  private color = ''

  /** The next cell, row by row from the left. */
  add(x: number, y: number, w: number, h: number, color: string): void {
    const { last } = this
    if (last && color === this.color && last.y === y && last.x + last.w === x) {
      last.w += w
      return
    }
    this.color = color
    this.last = { x, y, w, h }
    const boxes = this.boxes.get(color)
    if (boxes) boxes.push(this.last)
    else this.boxes.set(color, [this.last])
  }
  paint({ painter }: CellView): void {
    for (const [color, boxes] of this.boxes) painter.fillAll(boxes, color)
  }
}

/** Milliseconds that rules may take in one painting; the next one shows what is missing. */
const LONGEST_RULES = 500

class CellLayer implements CellLooks {
  private readonly grid: CellView
  private readonly pane: Pane
  private readonly paper: Paper
  private readonly texts: CellTexts
  private readonly decorations: Decoration[] = []
  private readonly borders: { box: Box; borders: Borders }[] = []
  /** Merged areas that reach into the pane or are near it, and the keys of their cells there. */
  private readonly merges: Rect[]
  private readonly merged = new Set<number>()
  private readonly hasTables: boolean
  private readonly hasRules: boolean
  private readonly end: number

  constructor(grid: CellView, pane: Pane) {
    const { sheet } = grid
    this.grid = grid
    this.pane = pane
    this.hasTables = sheet.tables.length + sheet.pivots.length + sheet.keptPivots.length > 0
    this.hasRules = sheet.condFormats.length > 0
    this.end = grid.isScreen && this.hasRules ? Date.now() + LONGEST_RULES : Number.POSITIVE_INFINITY
    this.paper = new Paper(grid, pane)
    this.texts = new CellTexts(grid, pane, this.paper, this)
    this.merges = sheet.merges.filter(area => overlaps(area, pane.rows, this.texts.cols))
    for (const { r1, c1, r2, c2 } of this.merges) {
      const cols = this.texts.cols.filter(({ c }) => c >= c1 && c <= c2)
      for (const { r } of pane.rows) if (r >= r1 && r <= r2) for (const { c } of cols) this.merged.add(KEY(r, c))
    }
  }

  styleOf(r: number, c: number): Style {
    const { app, sheet } = this.grid
    const own = sheet.getStyle(r, c)
    return this.hasTables ? app.tableStyled(sheet, r, c, own) : own
  }
  resultOf(r: number, c: number): ConditionalResult | null {
    if (!this.hasRules) return null
    const { app, sheet, repaint } = this.grid
    const result = app.cf.evalUntil(sheet, r, c, this.end)
    if (result === undefined) repaint()
    return result ?? null
  }
  isMerged(r: number, c: number): boolean {
    return this.merged.size > 0 && this.merged.has(KEY(r, c))
  }

  draw(): void {
    const { grid, pane } = this
    const { sheet, painter, theme } = grid
    const lastCol = pane.cols.at(-1)!
    const lastRow = pane.rows.at(-1)!
    const right = Math.min(pane.x + pane.w, lastCol.x + lastCol.w)
    const bottom = Math.min(pane.y + pane.h, lastRow.y + lastRow.h)
    this.paper.drawPicture(pane)
    drawGridlines(grid, pane, right, bottom)
    const fills = new Fills()
    for (const row of pane.rows) if (row.h > 0) this.walk(row, fills)
    fills.paint(grid)
    for (const area of this.merges) if (overlaps(area, pane.rows, pane.cols)) this.drawMerged(area)
    drawDataBars(grid, this.decorations)
    const spilled = sheet.spillCells.size
    this.texts.draw()
    for (const decoration of this.decorations) drawIcon(grid, decoration)
    // Reading a value may compute a formula whose array then covers cells that were passed over as blank.
    if (sheet.spillCells.size !== spilled) grid.repaint()
    const lines = new Lines(painter)
    for (const { box, borders } of this.borders) drawBorders(lines, box, borders, theme.text)
    lines.paint()
  }

  /** Collects what is drawn of the cells of a row; patterns and gradients it paints. */
  private walk(row: LayoutRow, fills: Fills): void {
    const { grid, pane, texts } = this
    const { sheet } = grid
    const { r, y, h } = row
    const spills = sheet.spillCells.size > 0
    for (let n = 0; n < pane.cols.length; n++) {
      const { c, x, w } = pane.cols[n]!
      if (w <= 0 || this.isMerged(r, c)) continue
      const result = this.resultOf(r, c)
      const style = withResult(this.styleOf(r, c), result)
      const isPlain = !style.pattern && !style.gradient
      const color = isPlain && (result?.fill ?? style.fill)
      if (color) fills.add(x, y, w, h, color)
      const hasText = spills || sheet.cells.has(KEY(r, c))
      const decorated = result?.bar || result?.icon ? result : null
      if (isPlain && !hasText && !decorated && !style.borders) continue
      const box = { x, y, w, h }
      if (!isPlain) paintBox(grid, box, style, result?.fill)
      this.addBorders(box, style)
      const decoration = decorated && { box, result: decorated, ground: decorated.fill ?? groundOf(style), style }
      if (decoration) this.decorations.push(decoration)
      if (hasText) texts.add(r, n, box, style, result, decoration)
    }
    texts.addBeside(row)
  }

  private addBorders(box: Box, { borders }: Style): void {
    if (borders) this.borders.push({ box, borders })
  }

  private drawMerged({ r1, c1, r2, c2 }: Rect): void {
    const { grid, pane } = this
    const { sheet } = grid
    const box = grid.rectOf(r1, c1, r2, c2)
    if (!isShown(box)) return
    const { x, y, w, h } = box
    const result = this.resultOf(r1, c1)
    const style = withResult(sheet.getStyle(r1, c1), result)
    this.paper.cover(x, y, w, h)
    paintBox(grid, box, style, result?.fill)
    this.addBorders(box, style)
    // The far edges carry the borders of the cells that end there.
    const isFirst = (r: number, c: number): boolean => r === r1 && c === c1
    for (const { c, x: left, w: width } of pane.cols) {
      const b = c >= c1 && c <= c2 && width > 0 && !isFirst(r2, c) ? sheet.getStyle(r2, c).borders?.b : undefined
      if (b) this.borders.push({ box: { x: left, y, w: width, h }, borders: { b } })
    }
    for (const { r, y: top, h: height } of pane.rows) {
      const edge = r >= r1 && r <= r2 && height > 0 && !isFirst(r, c2) ? sheet.getStyle(r, c2).borders?.r : undefined
      if (edge) this.borders.push({ box: { x, y: top, w, h: height }, borders: { r: edge } })
    }
    this.texts.addMerged(r1, c1, box, style, result)
  }
}

/** Draws the cells of a pane, and what is to lie on them; borders and texts may reach out of it. */
export function drawCells(grid: CellView, pane: Pane): void {
  if (pane.rows.length > 0 && pane.cols.length > 0 && isShown(pane)) new CellLayer(grid, pane).draw()
}
