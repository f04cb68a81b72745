// The frame of a selected object: its handles, and where they are when it is turned.
import type { Drawn } from '../../../engine/drawing/records.ts'
import { type Box, centreOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import { isLine } from '../../../engine/drawing/shape/index.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { kindOf, turnOf } from './kinds.ts'

/** 0 to 7 clockwise from the top left, the handle that turns, or an end of a line. */
export type Handle = number | 'rot' | 'p1' | 'p2'

/** Pixels from an edge to the handle that turns an object. */
const TURN_AT = 24
const HANDLE_SIZE = 4.5

export const isLineObject = (o: Drawn): boolean => o.kind === 'shape' && isLine(String(o.shape))

/** The eight points by which a rectangle is resized, clockwise from its top-left corner. */
export function handlesOf({ x, y, w, h }: Box): Point[] {
  const [left, centre, right] = [x, x + w / 2, x + w]
  const [top, middle, bottom] = [y, y + h / 2, y + h]
  return [
    { x: left, y: top },
    { x: centre, y: top },
    { x: right, y: top },
    { x: right, y: middle },
    { x: right, y: bottom },
    { x: centre, y: bottom },
    { x: left, y: bottom },
    { x: left, y: middle },
  ]
}

/** Where the handle that turns an object stands: above it, or below it when the headers would cover it there. */
function turnerOf(o: Drawn, box: Box, top: number): { y: number; at: Point } {
  const middle = centreOf(box)
  const above = box.y - TURN_AT
  const at = turn({ x: middle.x, y: above }, middle, turnOf(o))
  if (at.y >= top + HANDLE_SIZE) return { y: above, at }
  const below = box.y + box.h + TURN_AT
  return { y: below, at: turn({ x: middle.x, y: below }, middle, turnOf(o)) }
}

/** The handles of an object whose frame is at a box of the canvas, on which cells begin at `top`. */
export function handlesFor(o: Drawn, box: Box, top: number): { handle: Handle; at: Point }[] {
  const middle = centreOf(box)
  const turned = (point: Point): Point => turn(point, middle, turnOf(o))
  if (isLineObject(o)) {
    const [startX, endX] = o.flipH ? [box.x + box.w, box.x] : [box.x, box.x + box.w]
    const [startY, endY] = o.flipV ? [box.y + box.h, box.y] : [box.y, box.y + box.h]
    return [
      { handle: 'p1', at: turned({ x: startX, y: startY }) },
      { handle: 'p2', at: turned({ x: endX, y: endY }) },
    ]
  }
  const corners = handlesOf(box).map((point, handle) => ({ handle, at: turned(point) }))
  if (!kindOf(o).turns) return corners
  // Small objects keep their corners free: the handles between them only show when there is room.
  const small = { across: box.w < 28, down: box.h < 28 }
  const useful = corners.filter(
    ({ handle }) =>
      !((small.across && (handle === 1 || handle === 5)) || (small.down && (handle === 3 || handle === 7))),
  )
  return [...useful, { handle: 'rot' as const, at: turnerOf(o, box, top).at }]
}

const ACCENT = '#e8772e'

/** Paints the frame and handles of a selected object; only the frame when several are selected. */
export function paintFrame(ctx: CanvasRenderingContext2D, o: Drawn, box: Box, top: number, withHandles: boolean): void {
  ctx.save()
  ctx.lineWidth = 1
  ctx.strokeStyle = ACCENT
  ctx.setLineDash([])
  const handles = handlesFor(o, box, top)
  if (!isLineObject(o)) {
    const middle = centreOf(box)
    ctx.save()
    ctx.translate(middle.x, middle.y)
    ctx.rotate((turnOf(o) * Math.PI) / 180)
    ctx.strokeRect(-box.w / 2, -box.h / 2, box.w, box.h)
    if (withHandles && handles.some(({ handle }) => handle === 'rot')) {
      ctx.beginPath()
      const { y } = turnerOf(o, box, top)
      ctx.moveTo(0, (Math.sign(y - middle.y) * box.h) / 2)
      ctx.lineTo(0, y - middle.y)
      ctx.stroke()
    }
    ctx.restore()
  }
  for (const { handle, at } of withHandles || isLineObject(o) ? handles : []) {
    ctx.beginPath()
    ctx.arc(at.x, at.y, HANDLE_SIZE, 0, 2 * Math.PI)
    // Ends that hold on to something are filled.
    const holds = o.kind === 'shape' && ((handle === 'p1' && o.from) || (handle === 'p2' && o.to))
    ctx.fillStyle = handle === 'rot' || holds ? ACCENT : '#ffffff'
    ctx.lineWidth = 1.5
    ctx.fill()
    ctx.stroke()
  }
  ctx.restore()
}

/** The cursor over a handle, which follows the turn of its object. */
export function cursorOf(o: Drawn, handle: Handle | undefined): string {
  if (handle === undefined || handle === -1) return 'move'
  if (handle === 'rot') return 'grab'
  if (typeof handle === 'string') return 'crosshair'
  const steps = Math.round(turnOf(o) / 45)
  const cursors = ['nwse-resize', 'ns-resize', 'nesw-resize', 'ew-resize']
  return cursors[(((handle + steps) % 4) + 4) % 4]!
}
