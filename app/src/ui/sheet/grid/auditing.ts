// What helps to find mistakes: circles around invalid data, arrows between formulas and what they
// read, and all notes at once.
import { KC, KR } from '../../../engine/core/index.ts'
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
  offSheet: boolean
}

const CIRCLE = '#e02020'
const ARROW = '#2f5fd0'
const ELSEWHERE = '#333'

export function drawCircles(grid: Grid, pane: Pane): void {
  const { app, painter, ctx } = grid
  if (app.invalidCircles.length === 0) return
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

/** A small sheet: the other end of an arrow lies on another one. */
function drawSheetSign({ painter }: Grid, { x, y }: Point): void {
  painter.fill(x - 9, y - 7, 18, 12, ELSEWHERE)
  painter.fill(x - 7, y - 5, 14, 8, '#fff')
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

function drawArrow(grid: Grid, { from, to, offSheet }: TraceArrow): void {
  const { sheet, painter, z } = grid
  const fromHere = from.sheet.uid === sheet.uid
  const toHere = to.sheet.uid === sheet.uid
  const { r1, c1, r2, c2 } = onSheet(from)
  if (!toHere) {
    if (fromHere) drawSheetSign(grid, startOf(grid.rectOf(r1, c1, r2, c2), z))
    return
  }
  const target = centreOf(grid.rectOf(to.r1, to.c1, to.r1, to.c1))
  const head = { x: target.x - 6, y: target.y }
  if (offSheet || !fromHere) {
    const tail = { x: head.x - 60, y: head.y - 30 }
    painter.line(tail.x, tail.y, head.x, head.y, 1.5, ELSEWHERE, [4, 3])
    drawSheetSign(grid, tail)
    drawHead(grid, tail, head, ELSEWHERE)
    return
  }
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

/** Arrows to cells out of sight that are drawn, on this sheet and to others: more of them look the same. */
const MOST_AWAY = 200

export function drawArrows(grid: Grid): void {
  const { app, layout, sheet } = grid
  const away = { here: 0, elsewhere: 0 }
  for (const arrow of app.arrows) {
    const { r1, c1, sheet: target } = arrow.to
    const where = target.uid === sheet.uid ? 'here' : 'elsewhere'
    const isInSight = where === 'here' && layout?.rowMap.has(r1) && layout.colMap.has(c1)
    if (isInSight || away[where]++ < MOST_AWAY) drawArrow(grid, arrow)
  }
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
