// The lasso selects the ink that it is drawn around.
import type { App } from '../../app.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { inkOf, onSheet } from './places.ts'

export type LassoDrag = { type: 'objLasso'; points: Point[]; [field: string]: unknown }

const isInside = (points: readonly Point[], { x, y }: Point): boolean => {
  let inside = false
  for (const [i, a] of points.entries()) {
    const b = points.at(i - 1)!
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside
  }
  return inside
}

/** Selects the ink of which most lies inside the lasso. */
export function finishLasso(app: App, { points }: LassoDrag): void {
  const found = inkOf(app).filter(ink => {
    const own = onSheet(app, ink).flatMap(({ points: list }) =>
      Array.from({ length: list.length / 2 }, (_, i) => ({ x: list[2 * i]!, y: list[2 * i + 1]! })),
    )
    return own.filter(point => isInside(points, point)).length > own.length * 0.6
  })
  app.selectObjs(found.map(({ id }) => id))
}
