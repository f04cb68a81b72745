// The lasso selects the ink that it is drawn around.
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { sheetPoint } from '../drawing/scene.ts'
import { inkOf, onSheet, paintOnSheet } from './stroke-places.ts'

const isInside = (points: readonly Point[], { x, y }: Point): boolean => {
  let inside = false
  for (const [i, a] of points.entries()) {
    const b = points.at(i - 1)!
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside
  }
  return inside
}

/** Selects the ink of which most lies inside the lasso. */
function selectInside(app: App, points: readonly Point[]): void {
  const found = inkOf(app).filter(ink => {
    const own = onSheet(app, ink).flatMap(({ points: list }) =>
      Array.from({ length: list.length / 2 }, (_, i) => ({ x: list[2 * i]!, y: list[2 * i + 1]! })),
    )
    return own.filter(point => isInside(points, point)).length > own.length * 0.6
  })
  app.selectObjs(found.map(({ id }) => id))
}

/** Draws a lasso from a point of the canvas. */
export function lassoDrag(app: App, from: Point): ObjectDrag {
  const { grid } = app
  const points = [sheetPoint(grid, from)]
  return {
    type: 'objLasso',
    move(point) {
      points.push(sheetPoint(grid, point))
      grid.invalidate()
    },
    up() {
      selectInside(app, points)
      grid.invalidate()
    },
    paint: on =>
      paintOnSheet(on, (context, zoom) => {
        context.beginPath()
        for (const { x, y } of points) context.lineTo(x, y)
        context.strokeStyle = '#e8772e'
        context.lineWidth = 1.5 / zoom
        context.setLineDash([4 / zoom, 3 / zoom])
        context.stroke()
      }),
  }
}
