// Joining lines with objects: while an end of a line is near an object, the object shows its connection points, and the
// end snaps to the nearest. From then on it follows the object.
import type { DrawingObject, ShapeObject, Tie } from '../../../engine/drawing/records.ts'
import { centreOf, type Point, turn } from '../../../engine/drawing/shape/boxes.ts'
import { type Placement, placementOf } from '../../../engine/drawing/shape/placement.ts'
import { canBeHeld, drawnAlong, type Located, locate, pointsOn, tiedLines } from '../../../engine/drawing/ties.ts'
import type { App } from '../../app.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { placeOf, shown } from './scene.ts'

/** The connection points of an object near the mouse, in pixels of the sheet. */
export interface Offer {
  id: string
  /** The object itself or the group that it is in. */
  top: DrawingObject
  points: readonly Point[]
  /** The point that the end snaps to. */
  chosen: number | null
}

/** An end of a line on a point that it holds on to. */
export interface Hold {
  at: Point
  tie: Tie
}

/** Pixels of the canvas around an object in which it shows its points, and around a point in which ends snap. */
const AROUND = 20
const SNAP = 12

/** What an end of a line can hold on to at a point of the sheet; the topmost object wins. */
export function offerAt(grid: Grid, at: Point): Offer | null {
  const { z, sheet } = grid
  for (const { k, o: top } of shown(grid).toReversed()) {
    if (k === 'chart') continue
    const found = [...locate(top, placementOf(top, placeOf(sheet, top))).values()]
    const near = found.findLast(({ o, frame }) => {
      const { x, y } = turn(at, centreOf(frame), -frame.rot)
      const more = AROUND / z
      return (
        canBeHeld(o) &&
        x > frame.x - more &&
        y > frame.y - more &&
        x < frame.x + frame.w + more &&
        y < frame.y + frame.h + more
      )
    })
    if (!near) continue
    const points = pointsOn(near.o, near.frame)
    const away = points.map(point => Math.hypot(point.x - at.x, point.y - at.y))
    const nearest = Math.min(...away)
    return { id: near.o.id, top, points, chosen: nearest <= SNAP / z ? away.indexOf(nearest) : null }
  }
  return null
}

export function holdOf(offer: Offer | null): Hold | null {
  if (!offer || offer.chosen === null) return null
  return { at: offer.points[offer.chosen]!, tie: { id: offer.id, point: offer.chosen } }
}

/** Has an end of a line hold on to something, or let go. */
export function tieEnd(line: ShapeObject, side: 'from' | 'to', hold: Hold | null): void {
  if (hold) line[side] = hold.tie
  else delete line[side]
}

export function paintOffer(grid: Grid, { top, points, chosen }: Offer): void {
  const { ctx, z } = grid
  const box = grid.chartRect(top)
  const own = placeOf(grid.sheet, top)
  ctx.save()
  ctx.setLineDash([])
  ctx.lineWidth = 1.5
  for (const [i, { x, y }] of points.entries()) {
    ctx.beginPath()
    ctx.arc(box.x + (x - own.x) * z, box.y + (y - own.y) * z, i === chosen ? 6 : 4, 0, 2 * Math.PI)
    ctx.fillStyle = i === chosen ? '#e8772e' : '#6b6f78'
    ctx.strokeStyle = '#ffffff'
    ctx.fill()
    ctx.stroke()
  }
  ctx.restore()
}

/** Adds the lines that hold on to dragged objects to the frames that a drag previews. */
export function bringLines(app: App, frames: Map<string, Placement>): void {
  const objects = app.objList()
  const lines = tiedLines(objects).filter(({ id }) => !frames.has(id))
  if (lines.length === 0) return
  const moved: Located = new Map()
  for (const o of objects) {
    const frame = frames.get(o.id)
    if (frame) locate(o, frame, moved)
  }
  for (const line of lines) {
    const frame = drawnAlong(line, placementOf(line, placeOf(app.sheet, line)), moved)
    if (frame) frames.set(line.id, frame)
  }
}
