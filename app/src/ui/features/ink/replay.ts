// Drawing the sheet's ink again before the user's eyes, line by line.
import { strokesOf } from '../../../engine/drawing/ink/strokes.ts'
import type { InkObject, InkStroke } from '../../../engine/drawing/records.ts'
import { inOrder } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { inkOf } from './stroke-places.ts'

/** Milliseconds for each point, and the least and most for all. */
const POINT_TIME = 6
const SHORTEST = 1500
const LONGEST = 8000

/** An ink object with the first points of its strokes. */
function begun(ink: InkObject, count: number): InkObject | null {
  const strokes: InkStroke[] = []
  for (const stroke of strokesOf(ink)) {
    if (count <= 0) break
    const points = stroke.points.slice(0, 2 * count)
    const pressures = stroke.pressures?.slice(0, count)
    strokes.push({ ...stroke, points, ...(pressures && { pressures }) })
    count -= stroke.points.length / 2
  }
  return strokes.length > 0 ? { ...ink, strokes } : null
}
const pointsIn = (ink: InkObject): number => strokesOf(ink).reduce((sum, { points }) => sum + points.length / 2, 0)

/** Plays the sheet's ink; anything that the user does meanwhile ends it. */
export function replay(app: App): void {
  const shown = new Map(inkOf(app).map(ink => [ink.id, ink]))
  const all = inOrder(app.sheet).flatMap(({ o }) => shown.get(o.id) ?? [])
  const total = all.reduce((sum, ink) => sum + pointsIn(ink), 0)
  if (total === 0) {
    toast('There is no ink on this sheet to replay.')
    return
  }
  const time = Math.min(LONGEST, Math.max(SHORTEST, total * POINT_TIME))
  const start = performance.now()
  const { sheet } = app
  const show = (): void => {
    const share = (performance.now() - start) / time
    const isOver = share >= 1 || app.sheet !== sheet || app.grid.drag !== null
    let left = Math.ceil(total * share)
    app.objPreview = isOver
      ? null
      : new Map(
          all.map(ink => {
            const now = begun(ink, left)
            left -= pointsIn(ink)
            return [ink.id, now]
          }),
        )
    app.grid.invalidate()
    if (!isOver) requestAnimationFrame(show)
  }
  show()
}
