// What all drags of this layer share: they begin once the mouse has moved a little, and scroll the sheet at its edge.
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import { sheetPoint } from './scene.ts'

/** A drag begins once the mouse has moved this many pixels. */
const START = 3

/** What a drag does. Points are pixels of the sheet at 100% zoom, so that it goes on while the sheet scrolls. */
export interface Steps {
  type: ObjectDrag['type']
  /** Shows what letting go here would do; `point` is the same on the canvas. */
  preview(at: Point, event: MouseEvent, point: Point): void
  /** Makes the change. */
  finish(at: Point, event: MouseEvent): void
  /** The mouse was let go without having moved; without this, `finish` does it. */
  click?(): void
  paint?(grid: Grid): void
  /** The sheet stays where it is. */
  isStill?: boolean
}

/** The point nearest to another one that lies on the sheet: headers and what is beyond them don't. */
export const onSheet = ({ x, y }: Point): Point => ({ x: Math.max(0, x), y: Math.max(0, y) })

/** A drag from a point of the canvas. */
export function dragFrom(app: App, pressed: Point, steps: Steps): ObjectDrag {
  const { grid } = app
  let last = pressed
  let isStarted = false
  const drag: ObjectDrag = {
    type: steps.type,
    move(point, event) {
      last = point
      isStarted ||= Math.hypot(point.x - pressed.x, point.y - pressed.y) >= START
      if (!isStarted) return
      steps.preview(sheetPoint(grid, point), event, point)
      grid.invalidate()
      if (!steps.isStill) grid.scrollAtEdge(point, () => drag.move(point, event))
    },
    up(event) {
      app.showDrawTool()
      if (!isStarted && steps.click) steps.click()
      else steps.finish(sheetPoint(grid, last), event)
      app.lineOffer = null
      grid.invalidate()
    },
  }
  if (steps.paint) drag.paint = steps.paint
  return drag
}
