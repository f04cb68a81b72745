// What helps to find mistakes: circles around invalid data, arrows between formulas and what they
// read, and all notes at once.
import { addr, KC, KR } from '../../../engine/core/index.ts'
import { centreOf } from '../../../engine/drawing/shape/boxes.ts'
import type { SheetRect } from '../../../engine/types.ts'
import type { CellNote } from '../../../engine/workbook/records.ts'
import type { Box, Point } from './drag.ts'
import { labelFont } from './fonts.ts'
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'
import { onSheet } from './positions.ts'

/** An arrow between a formula and what it reads. */
export interface TraceArrow {
  from: SheetRect
  to: SheetRect
}

const CIRCLE = '#e02020'
const ARROW = '#2f5fd0'
const ELSEWHERE = '#333'

export function drawCircles(grid: Grid, pane: Pane): void {
  const { app, painter, ctx } = grid
  if (app.circledSheet !== app.sheet.uid || app.invalidCircles.length === 0) return
  painter.apart(() => {
    ctx.strokeStyle = CIRCLE
    ctx.lineWidth = 2
    for (const { r, c } of app.invalidCircles) {
      if (!pane.rowMap.has(r) || !pane.colMap.has(c)) continue
      const { x, y, w, h } = grid.rectOf(r, c, r, c)
      ctx.beginPath()
      ctx.ellipse(x + w / 2, y + h / 2, w / 2 + 3, h / 2 + 2, 0, 0, 2 * Math.PI)
      ctx.stroke()
    }
  })
}

function drawHead({ painter }: Grid, tail: Point, head: Point, color: string): void {
  const angle = Math.atan2(head.y - tail.y, head.x - tail.x)
  const corner = (turn: number): number[] => [head.x - 9 * Math.cos(angle + turn), head.y - 9 * Math.sin(angle + turn)]
  painter.polygon([head.x, head.y, ...corner(0.4), ...corner(-0.4)], color)
}

/** Where an arrow leaves the cells it starts from: the middle of the first of them. */
function startOf({ x, y, w, h }: Box, z: number): Point {
  return { x: x + Math.min(w, 64 * z) / 2, y: y + Math.min(h, 20 * z) / 2 }
}

/** Cells of other sheets that a cell here reads, or that read it. */
interface Elsewhere {
  here: SheetRect
  cells: SheetRect[]
  isRead: boolean
}
/** What stands for them on the sheet, and where it was drawn. */
export interface TraceSign extends Box {
  cells: readonly SheetRect[]
}
const signs = new WeakMap<Grid, TraceSign[]>()

/** The sign for cells of other sheets at a point of the canvas. */
export const signAt = (grid: Grid, { x, y }: Point): TraceSign | undefined =>
  signs.get(grid)?.findLast(sign => x >= sign.x && x < sign.x + sign.w && y >= sign.y && y < sign.y + sign.h)

/** A range with the name of its sheet, for people to read. */
export function placeName({ sheet, r1, c1, r2, c2 }: SheetRect): string {
  const end = r1 === r2 && c1 === c2 ? '' : `:${addr(r2, c2)}`
  return `${sheet.name}!${addr(r1, c1)}${end}`
}

/** Pixels between a cell and the sign beside it. */
const ASIDE = 18

/** Says beside a cell which cells of other sheets an arrow leads to, or comes from: its own number stays readable. */
function drawSign(grid: Grid, { here, cells, isRead }: Elsewhere): TraceSign {
  const { painter, z } = grid
  const { r1, c1, r2, c2 } = onSheet(here)
  const cell = grid.rectOf(r1, c1, r2, c2)
  const more = cells.length > 1 ? ` and ${cells.length - 1} more` : ''
  const text = placeName(cells[0]!) + more
  const font = labelFont(11, z)
  const w = Math.ceil(painter.width(text, font)) + 10
  const h = Math.round(17 * z)
  // What is read stands before the cell, its readers behind it; without room, below what stands there.
  const isBefore = isRead && cell.x - ASIDE - w > grid.rectOf(0, 0, 0, 0).x
  const isBelow = isRead && !isBefore
  const x = Math.round(isBefore ? cell.x - ASIDE - w : cell.x + cell.w + ASIDE)
  const y = Math.round(cell.y + (cell.h - h) / 2 + (isBelow ? h + 4 : 0))
  const beside = { x: isBefore ? x + w : x, y: y + h / 2 }
  const edge = { x: isBefore ? cell.x : cell.x + cell.w, y: cell.y + cell.h / 2 }
  const [tail, head] = isRead ? [beside, edge] : [edge, beside]
  painter.line(tail.x, tail.y, head.x, head.y, 1.5, ELSEWHERE, [4, 3])
  drawHead(grid, tail, head, ELSEWHERE)
  painter.fill(x, y, w, h, '#fff')
  painter.frame(x + 0.5, y + 0.5, w - 1, h - 1, 1, ELSEWHERE)
  painter.text(text, x + 5, y + h - 5 * z, font, ELSEWHERE)
  return { x, y, w, h, cells }
}

/** The cells of other sheets that arrows lead to or come from, by the cell here and the direction. */
function cellsElsewhere({ app, sheet }: Grid): Iterable<Elsewhere> {
  const found = new Map<string, Elsewhere>()
  for (const { from, to } of app.arrows) {
    const isRead = to.sheet.uid === sheet.uid
    if ((from.sheet.uid === sheet.uid) === isRead) continue
    const [here, other] = isRead ? [to, from] : [from, to]
    const key = [isRead, here.r1, here.c1, here.r2, here.c2].join()
    const known = found.get(key)
    if (known) known.cells.push(other)
    else found.set(key, { here, cells: [other], isRead })
  }
  return found.values()
}

function drawArrow(grid: Grid, { from, to }: TraceArrow): void {
  const { painter, z } = grid
  const { r1, c1, r2, c2 } = onSheet(from)
  const target = centreOf(grid.rectOf(to.r1, to.c1, to.r1, to.c1))
  const head = { x: target.x - 6, y: target.y }
  const box = grid.rectOf(r1, c1, r2, c2)
  if (r1 !== r2 || c1 !== c2) painter.frame(box.x + 1, box.y + 1, box.w - 2, box.h - 2, 2, ARROW)
  const tail = startOf(box, z)
  const { ctx } = painter
  painter.setColor(ARROW)
  ctx.beginPath()
  ctx.arc(tail.x, tail.y, 3, 0, 2 * Math.PI)
  ctx.fill()
  painter.line(tail.x, tail.y, head.x, head.y, 1.6, ARROW)
  drawHead(grid, tail, head, ARROW)
}

/** Arrows to cells out of sight that are drawn: more of them look the same. */
const MOST_AWAY = 200

export function drawArrows(grid: Grid): void {
  const { app, layout, sheet } = grid
  let away = 0
  for (const arrow of app.arrows) {
    const { from, to } = arrow
    if (from.sheet.uid !== sheet.uid || to.sheet.uid !== sheet.uid) continue
    const isInSight = layout?.rowMap.has(to.r1) && layout.colMap.has(to.c1)
    if (isInSight || away++ < MOST_AWAY) drawArrow(grid, arrow)
  }
  const drawn: TraceSign[] = []
  for (const cells of cellsElsewhere(grid)) {
    if (layout?.rowMap.has(cells.here.r1) && layout.colMap.has(cells.here.c1)) drawn.push(drawSign(grid, cells))
  }
  signs.set(grid, drawn)
}

/** Pixels that notes are wide, and from how many lines on they are wider. */
const NOTE_WIDTHS = [150, 250, 400]
const MANY_LINES = 12
/** A note as long as a letter ends with an ellipsis. */
const MOST_LINES = 60

/** The lines of a note, as wide as its length asks for. */
function noteLines(grid: Grid, text: string, font: string): { lines: readonly string[]; width: number } {
  let width = 0
  let lines: readonly string[] = []
  for (width of NOTE_WIDTHS) {
    lines = grid.wrapLines(text, width * grid.z, font)
    if (lines.length <= MANY_LINES) break
  }
  const isCut = lines.length > MOST_LINES
  return { lines: isCut ? [...lines.slice(0, MOST_LINES - 1), '…'] : lines, width }
}

function drawNote(grid: Grid, { author, text }: CellNote, cell: Box): void {
  const { painter, z } = grid
  const font = labelFont(11, z)
  const { lines, width } = noteLines(grid, author ? `${author}: ${text}` : text, font)
  const x = Math.round(cell.x + cell.w + 12)
  const y = Math.round(cell.y - 4)
  const w = (width + 10) * z
  const h = lines.length * 14 * z + 10
  painter.line(cell.x + cell.w - 2, cell.y + 2, x, y + 6, 1, '#555')
  painter.fill(x, y, w, h, '#fffbd1')
  painter.frame(x + 0.5, y + 0.5, Math.round(w) - 1, Math.round(h) - 1, 1, '#b8ad5c')
  for (const [i, line] of lines.entries()) painter.text(line, x + 5, y + 14 * z * (i + 1), font, '#222')
}

/** The notes of all cells that show in a pane. */
export function drawNotes(grid: Grid, { rowMap, colMap }: Pane): void {
  for (const [key, note] of grid.sheet.comments) {
    const r = KR(key)
    const c = KC(key)
    if (rowMap.has(r) && colMap.has(c)) drawNote(grid, note, grid.rectOf(r, c, r, c))
  }
}
