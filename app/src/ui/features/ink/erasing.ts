// Erasers: what one takes away shows at once, and becomes a change when the mouse is let go.
import { meets, strokesOf, withoutCircle } from '../../../engine/drawing/ink/strokes.ts'
import { around, centreOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { placeOf, sheetPoint } from '../drawing/scene.ts'
import { inkAround, inkOf, isUpright, near, onSheet } from './stroke-places.ts'

/** Radius of the erasers on the canvas. */
export const ERASER = 9

/** Takes away what the eraser touches at a point, in the preview of its drag. */
function erase(app: App, whole: boolean, point: Point): void {
  const { grid, sheet } = app
  const at = sheetPoint(grid, point)
  const reach = ERASER / grid.z
  const preview = new Map(app.objPreview)
  for (const own of inkOf(app)) {
    const ink = preview.has(own.id) ? preview.get(own.id) : own
    const place = placeOf(sheet, own)
    if (ink?.kind !== 'ink' || !near(around(place, own.rot), { ...at, w: 0, h: 0 }, reach)) continue
    const seen = turn(at, centreOf(place), -(own.rot ?? 0))
    const [across, down] = [place.w > 0 ? ink.iw / place.w : 1, place.h > 0 ? ink.ih / place.h : 1]
    const x = (own.flipH ? place.x + place.w - seen.x : seen.x - place.x) * across
    const y = (own.flipV ? place.y + place.h - seen.y : seen.y - place.y) * down
    const left = strokesOf(ink).flatMap(stroke => {
      if (!whole) return withoutCircle(stroke, x, y, reach * across)
      return meets(stroke, x, y, reach * across) ? [] : [stroke]
    })
    if (left.length === ink.strokes.length && left.every((stroke, i) => stroke === ink.strokes[i])) continue
    preview.set(own.id, left.length > 0 ? { ...ink, strokes: left } : null)
  }
  app.objPreview = preview
}

/** Makes the change that an eraser showed. */
function finishErasing(app: App): void {
  const preview = app.objPreview
  app.objPreview = null
  if (!preview || preview.size === 0) return
  const { sheet } = app
  app.drawingAct('Erase', () => {
    for (const [id, left] of preview) {
      const ink = app.findObj(id)
      if (ink?.kind !== 'ink' || left?.kind !== 'ink') continue
      ink.strokes = left.strokes
      // The frame goes around what is left.
      if (isUpright(ink)) Object.assign(ink, inkAround(app, onSheet(app, ink)))
    }
    sheet.objects = sheet.objects.filter(({ id }) => preview.get(id) !== null)
  })
}

/** Erases from a point of the canvas on: `whole` lines, or only the parts that are touched. */
export function eraserDrag(app: App, whole: boolean, from: Point): ObjectDrag {
  let last = from
  // A quick mouse tells few of the places on its way.
  const eraseTo = ({ x, y }: Point): void => {
    const [dx, dy] = [x - last.x, y - last.y]
    const steps = Math.max(1, Math.ceil(Math.hypot(dx, dy) / (ERASER / 2)))
    for (let i = 1; i <= steps; i++) erase(app, whole, { x: last.x + (dx * i) / steps, y: last.y + (dy * i) / steps })
    last = { x, y }
    app.grid.invalidate()
  }
  eraseTo(from)
  return {
    type: 'objErase',
    move: eraseTo,
    up() {
      finishErasing(app)
      app.grid.invalidate()
    },
  }
}
