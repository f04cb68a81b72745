// Strokes of handwriting: how much room they take, whether an eraser meets them, and what it leaves.
import type { InkObject, InkStroke } from '../records.ts'
import type { Box } from '../shape/boxes.ts'

/** The strokes of an ink object that have points; records of files may hold anything. */
export const strokesOf = ({ strokes }: Pick<InkObject, 'strokes'>): InkStroke[] =>
  Array.isArray(strokes) ? strokes.filter(stroke => Array.isArray(stroke?.points) && stroke.points.length >= 2) : []

/** The smallest rectangle around the points of strokes, without the thickness of their lines. */
export function boundsOf(strokes: readonly Pick<InkStroke, 'points'>[]): Box {
  let [left, top, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, -Infinity, -Infinity]
  for (const { points } of strokes) {
    for (let i = 0; i + 1 < points.length; i += 2) {
      const [x, y] = [points[i]!, points[i + 1]!]
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      if (y > bottom) bottom = y
    }
  }
  return left > right ? { x: 0, y: 0, w: 0, h: 0 } : { x: left, y: top, w: right - left, h: bottom - top }
}

/** Distance from a point to the line between two others. */
export function distanceToLine(x: number, y: number, x1: number, y1: number, x2: number, y2: number): number {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const length = dx * dx + dy * dy
  const along = length === 0 ? 0 : Math.min(1, Math.max(0, ((x - x1) * dx + (y - y1) * dy) / length))
  return Math.hypot(x - x1 - along * dx, y - y1 - along * dy)
}

/** Whether a stroke comes as near to a point as a distance, from the edge of its line. */
export function meets({ points, width }: InkStroke, x: number, y: number, distance: number): boolean {
  const reach = distance + width / 2
  if (points.length === 2) return Math.hypot(points[0]! - x, points[1]! - y) <= reach
  for (let i = 0; i + 3 < points.length; i += 2) {
    if (distanceToLine(x, y, points[i]!, points[i + 1]!, points[i + 2]!, points[i + 3]!) <= reach) return true
  }
  return false
}

/** The parts of the line from one point to another, from 0 to 1, at which it enters and leaves a circle. */
function inCircle(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x: number,
  y: number,
  r: number,
): [number, number] | null {
  const [dx, dy, fx, fy] = [x2 - x1, y2 - y1, x1 - x, y1 - y]
  const a = dx * dx + dy * dy
  if (a === 0) return fx * fx + fy * fy <= r * r ? [0, 1] : null
  const b = fx * dx + fy * dy
  const root = b * b - a * (fx * fx + fy * fy - r * r)
  if (root <= 0) return null
  const [enter, leave] = [(-b - Math.sqrt(root)) / a, (-b + Math.sqrt(root)) / a]
  return leave <= 0 || enter >= 1 ? null : [Math.max(0, enter), Math.min(1, leave)]
}

/** What is left of a stroke after a round eraser touched it; the stroke itself when it did not. */
export function withoutCircle(stroke: InkStroke, x: number, y: number, r: number): InkStroke[] {
  const { points, pressures } = stroke
  if (!meets(stroke, x, y, r)) return [stroke]
  const reach = r + stroke.width / 2
  const pieces: { points: number[]; pressures: number[] }[] = []
  let piece: { points: number[]; pressures: number[] } | null = null
  const add = (at: number, share: number): void => {
    if (!piece) pieces.push((piece = { points: [], pressures: [] }))
    const between = (list: readonly number[], i: number, step: number): number =>
      list[i]! + ((list[i + step] ?? list[i]!) - list[i]!) * share
    piece.points.push(between(points, 2 * at, 2), between(points, 2 * at + 1, 2))
    if (pressures) piece.pressures.push(between(pressures, at, 1))
  }
  const count = points.length / 2
  for (let i = 0; i + 1 < count; i++) {
    const [x1, y1, x2, y2] = points.slice(2 * i, 2 * i + 4) as [number, number, number, number]
    const gone = inCircle(x1, y1, x2, y2, x, y, reach)
    if (!gone || gone[0] > 0) {
      if (!piece) add(i, 0)
      add(i, gone ? gone[0] : 1)
    }
    if (!gone) continue
    piece = null
    if (gone[1] < 1) {
      add(i, gone[1])
      add(i, 1)
    }
  }
  return pieces
    .filter(left => left.points.length >= 4)
    .map(left => ({ ...stroke, points: left.points, ...(pressures ? { pressures: left.pressures } : {}) }))
}
