// The drawing ruler: a see-through bar over the cells that can be moved and turned. Lines drawn beside it become
// straight along its edge.

import { turn } from '../../../engine/drawing/shape/boxes.ts'
import type { Point } from '../../sheet/grid/index.ts'

export interface Ruler {
  /** Its middle on the canvas. */
  x: number
  y: number
  /** Degrees clockwise. */
  angle: number
}

const THICK = 64
const LONG = 3000
/** Pixels from an edge at which a line is drawn along it. */
const REACH = 22

/** A point seen from the ruler's middle, along and across it. */
const seen = (ruler: Ruler, point: Point): Point => {
  const { x, y } = turn(point, ruler, -ruler.angle)
  return { x: x - ruler.x, y: y - ruler.y }
}

export const isOnRuler = (ruler: Ruler, point: Point): boolean => Math.abs(seen(ruler, point).y) <= THICK / 2

/** The edge beside which a line begins: above or below the ruler; null when it begins elsewhere. */
export function edgeAt(ruler: Ruler, point: Point): 1 | -1 | null {
  const { y } = seen(ruler, point)
  return Math.abs(Math.abs(y) - THICK / 2) <= REACH && Math.abs(y) >= THICK / 2 ? (y > 0 ? 1 : -1) : null
}

/** The nearest point on an edge. */
export function ontoEdge(ruler: Ruler, edge: 1 | -1, point: Point): Point {
  const { x } = seen(ruler, point)
  return turn({ x: ruler.x + x, y: ruler.y + (edge * THICK) / 2 }, ruler, ruler.angle)
}

export function paintRuler(ctx: CanvasRenderingContext2D, { x, y, angle }: Ruler): void {
  ctx.save()
  ctx.translate(x, y)
  ctx.rotate((angle * Math.PI) / 180)
  ctx.fillStyle = 'rgb(120 130 145 / 28%)'
  ctx.fillRect(-LONG / 2, -THICK / 2, LONG, THICK)
  ctx.strokeStyle = 'rgb(60 68 80 / 75%)'
  ctx.lineWidth = 1
  ctx.setLineDash([])
  ctx.strokeRect(-LONG / 2, -THICK / 2, LONG, THICK)
  // Millimetres along both edges, longer at every fifth and tenth.
  const step = 96 / 25.4
  ctx.beginPath()
  for (let i = Math.ceil(-LONG / 2 / step); i * step < LONG / 2; i++) {
    const length = i % 10 === 0 ? 12 : i % 5 === 0 ? 8 : 5
    ctx.moveTo(i * step, -THICK / 2)
    ctx.lineTo(i * step, -THICK / 2 + length)
    ctx.moveTo(i * step, THICK / 2)
    ctx.lineTo(i * step, THICK / 2 - length)
  }
  ctx.stroke()
  // The angle is read from left to right.
  const shown = ((Math.round(-angle) % 180) + 180) % 180
  const isUpsideDown = Math.cos((angle * Math.PI) / 180) < 0
  if (isUpsideDown) ctx.rotate(Math.PI)
  ctx.fillStyle = '#2b2e35'
  ctx.font = '600 14px Carlito, sans-serif'
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(`${shown}°`, 0, 0)
  ctx.restore()
}
