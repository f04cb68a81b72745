// Outlines that diagrams, equations and file icons are made of. Paper knows only lines and arcs, so curves are many
// short lines: the difference can't be seen.
import type { Target } from './target.ts'

export type Corner = readonly [x: number, y: number]

/** Lines by which a curve is replaced. */
const STEPS = 16

/** Begins a path through some corners; `polygon` also closes it. */
export function polyline(target: Target, corners: readonly Corner[]): void {
  target.beginPath()
  corners.forEach(([x, y], i) => {
    if (i === 0) target.moveTo(x, y)
    else target.lineTo(x, y)
  })
}
export function polygon(target: Target, corners: readonly Corner[]): void {
  polyline(target, corners)
  target.closePath()
}

/** The points of a quadratic curve behind its start. */
export function curve([x0, y0]: Corner, [cx, cy]: Corner, [x, y]: Corner): Corner[] {
  return Array.from({ length: STEPS }, (_, i): Corner => {
    const t = (i + 1) / STEPS
    const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2]
    return [a * x0 + b * cx + c * x, a * y0 + b * cy + c * y]
  })
}

/** A rectangle with round corners, as a path. */
export function roundRect(target: Target, x: number, y: number, w: number, h: number, radius: number): void {
  const r = Math.max(0, Math.min(radius, w / 2, h / 2))
  const quarter = Math.PI / 2
  target.beginPath()
  target.moveTo(x + r, y)
  target.lineTo(x + w - r, y)
  target.arc(x + w - r, y + r, r, -quarter, 0)
  target.lineTo(x + w, y + h - r)
  target.arc(x + w - r, y + h - r, r, 0, quarter)
  target.lineTo(x + r, y + h)
  target.arc(x + r, y + h - r, r, quarter, 2 * quarter)
  target.lineTo(x, y + r)
  target.arc(x + r, y + r, r, 2 * quarter, 3 * quarter)
  target.closePath()
}

/** A whole circle, as a path. */
export function circle(target: Target, x: number, y: number, radius: number): void {
  target.beginPath()
  target.arc(x, y, Math.max(0, radius), 0, 2 * Math.PI)
  target.closePath()
}
