// What slicers and timelines have in common on the canvas: the frame, the caption and the small drawings of its
// buttons.
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { fitted, fontAt, type SlicerStyle, surround, write } from './looks.ts'

/** Pixels at 100% zoom from the frame to what is inside. */
export const MARGIN = 8
/** Side of a button in the header. */
export const ICON = 18
/** Size of captions and of the texts on buttons. */
export const TEXT = 14.5

/** Draws a frame one pixel wide on whole pixels. */
export function outline(context: PaintContext, { x, y, w, h }: Box, color: string): void {
  context.strokeStyle = color
  context.lineWidth = 1
  context.strokeRect(Math.round(x) + 0.5, Math.round(y) + 0.5, Math.round(w) - 1, Math.round(h) - 1)
}

/** Fills the whole object and keeps what is painted next inside it. */
export function paintBack(context: PaintContext, box: Box): void {
  const { back, frame } = surround()
  context.setLineDash([])
  context.fillStyle = back
  context.fillRect(box.x, box.y, box.w, box.h)
  outline(context, box, frame)
  context.beginPath()
  context.rect(box.x, box.y, box.w, box.h)
  context.clip()
}

export function paintCaption(
  context: PaintContext,
  text: string,
  x: number,
  y: number,
  width: number,
  z: number,
): void {
  const pixels = Math.round(TEXT * z)
  context.font = fontAt(pixels, 600)
  context.textAlign = 'left'
  context.fillStyle = surround().caption
  write(context, fitted(context, text, width), x, y, pixels)
}

type Line = readonly (readonly [x: number, y: number])[]

function stroke(context: PaintContext, { x, y, w }: Box, lines: readonly Line[], color: string, width: number): void {
  const unit = w / ICON
  context.strokeStyle = color
  context.lineWidth = Math.max(1, width)
  context.lineJoin = 'round'
  context.lineCap = 'round'
  context.beginPath()
  for (const line of lines) {
    for (const [i, [px, py]] of line.entries()) {
      if (i === 0) context.moveTo(x + px * unit, y + py * unit)
      else context.lineTo(x + px * unit, y + py * unit)
    }
  }
  context.stroke()
}

const FUNNEL: readonly Line[] = [
  [
    [2, 3],
    [13, 3],
    [9, 8.5],
    [9, 14],
    [6, 12.5],
    [6, 8.5],
    [2, 3],
  ],
]
const CROSS: readonly Line[] = [
  [
    [11, 10],
    [16, 15],
  ],
  [
    [16, 10],
    [11, 15],
  ],
]

/** The drawing on Clear Filter: a funnel, crossed out. */
export function funnel(context: PaintContext, box: Box, z: number, on: boolean): void {
  const { caption, off, cross } = surround()
  stroke(context, box, FUNNEL, on ? caption : off, 1.2 * z)
  stroke(context, box, CROSS, on ? cross : off, 1.6 * z)
}

const CHECKS: readonly Line[] = [4.5, 9, 13.5].flatMap(row => [
  [
    [2, row - 0.5],
    [3.5, row + 1],
    [6, row - 2],
  ] as const,
  [
    [8, row],
    [16, row],
  ] as const,
])

/** The drawing on Multi-Select: a list with ticks, on a plate while it is on. */
export function checklist(context: PaintContext, box: Box, z: number, on: boolean, style: SlicerStyle): void {
  if (on) {
    const plate = { x: box.x - 1, y: box.y - 1, w: box.w + 2, h: box.h + 2 }
    context.fillStyle = style.sel
    context.fillRect(plate.x, plate.y, plate.w, plate.h)
    outline(context, plate, style.selLine)
  }
  stroke(context, box, CHECKS, on ? style.selText : surround().caption, 1.2 * z)
}

/** Whether a point lies in a box, its edges included. */
export const isIn = ({ x, y, w, h }: Box, at: { x: number; y: number }): boolean =>
  at.x >= x && at.x <= x + w && at.y >= y && at.y <= y + h
