// The layer of charts and drawing objects over the cells: painted in one order, with the frames of what is selected
// and with everything that is being dragged at the place where letting go would put it.
import type { DrawingObject, Drawn } from '../../../engine/drawing/records.ts'
import { around, type Box, boxesOverlap } from '../../../engine/drawing/shape/boxes.ts'
import { type Drawing, isShown } from '../../../engine/drawing/shape/order.ts'
import type { Placement } from '../../../engine/drawing/shape/placement.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Grid, GridDrag, Point } from '../../sheet/grid/index.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { paintOffer } from './connecting.ts'
import { paintCropping } from './cropping.ts'
import { paintFrame } from './frames.ts'
import { bodyAt, cropHandleAt, type DrawingHit, handleAt } from './hit.ts'
import { kindOf, turnOf, type Viewer } from './kinds.ts'
import { drawObject } from './paint/index.ts'
import { drawKept, forgetCopies } from './paint/sprites.ts'
import { paintOnDark } from './paint/theme.ts'
import { paneFor, placeOf, reachOf, shown } from './scene.ts'

/** A drawing as a drag would leave it. */
const placed = (o: Drawn, { rot, flipH, flipV, w, h, crop }: Placement): Drawn => ({
  ...o,
  ...{ w, h, rot, flipH, flipV },
  ...(crop && { crop }),
})

/** Where a drag would leave what it moves, by id. */
const framesOf = (drag: GridDrag | null): ObjectDrag['frames'] => (drag && 'frames' in drag ? drag.frames : null)

/** The canvas rectangle of an object that is being dragged: as far from its own as both places are on the sheet. */
function movedBox(grid: Grid, o: Drawn, to: Placement): Box {
  const { z } = grid
  const now = grid.chartRect(o)
  const own = placeOf(grid.sheet, o)
  return { x: now.x + (to.x - own.x) * z, y: now.y + (to.y - own.y) * z, w: to.w * z, h: to.h * z }
}

function paintOne(app: App, grid: Grid, o: Drawn, viewer: Viewer): void {
  const { ctx, z, drag } = grid
  const preview = app.objPreview?.get(o.id)
  if (preview === null) return
  const to = framesOf(drag)?.get(o.id)
  const own = grid.chartRect(o)
  if (to) {
    // The copy stays where it is while its object is dragged away.
    if (drag && 'copies' in drag && drag.copies) drawObject(ctx, o, own, z, viewer)
    drawObject(ctx, placed(o, to), movedBox(grid, o, to), z, viewer)
  } else if (preview) drawObject(ctx, preview, own, z, viewer)
  // Text that is being typed shows in its box.
  else if (app._textEdit?.id === o.id) drawObject(ctx, { ...o, text: '' }, own, z, viewer)
  else if (kindOf(o).isStill?.(o)) drawKept(ctx, o, own, z, grid.painter.scale, viewer)
  else drawObject(ctx, o, own, z, viewer)
}

/** Whether anything of a drawing may show in a part of the canvas; what is dragged may be anywhere. */
function reaches(grid: Grid, drawing: Drawing, room: Box): boolean {
  if (grid.drag) return true
  const cover = around(grid.chartRect(drawing.o), turnOf(drawing.o))
  const rim = reachOf(drawing.o) * grid.z
  return (
    cover.x - rim < room.x + room.w &&
    cover.y - rim < room.y + room.h &&
    cover.x + cover.w + rim > room.x &&
    cover.y + cover.h + rim > room.y
  )
}

function paintSelection(app: App, grid: Grid): void {
  const { ctx, drag, pane } = grid
  const selected = app.selectedDrawings().filter(isShown)
  const frames = framesOf(drag)
  const top = grid.layout?.hdrH ?? 0
  for (const { o } of selected) {
    const to = frames?.get(o.id)
    const typed = app._textEdit?.id === o.id ? app._textEdit.size : null
    const box = to ? movedBox(grid, o, to) : grid.chartRect({ ...o, ...typed })
    const now = to ? placed(o, to) : typed ? { ...o, ...typed } : o
    // A page has no handles of what lies on the next one.
    if (grid.layout?.pl && pane && !boxesOverlap(pane, around(box, turnOf(now)))) continue
    if (app.cropped() === o) paintCropping(app, ctx, now, box, grid.z)
    else paintFrame(ctx, now, box, top, !to && selected.length === 1)
  }
  if (app.lineOffer && (app.objMode || drag)) paintOffer(grid, app.lineOffer)
  if (drag && 'paint' in drag) drag.paint?.(grid)
}

function paintObjects(app: App, grid: Grid): void {
  const { pane, layout } = grid
  const room = pane ?? { x: 0, y: 0, w: layout?.W ?? 0, h: layout?.H ?? 0 }
  const marked = app.capturing ? null : app.markedDrawing()
  if (marked) kindOf(marked).marks?.paint(grid, marked)
  const viewer = { app, sheet: grid.sheet, loaded: grid.repaint }
  for (const drawing of shown(grid)) if (reaches(grid, drawing, room)) paintOne(app, grid, drawing.o, viewer)
}

/** Pixels of frames and handles beside the cells of a page. */
const RIM = 8

/** Runs something for each page that shows, clipped to its cells and a rim around them. */
function onPages(grid: Grid, rim: number, paint: () => void): void {
  for (const { pane } of grid.plPages()) {
    const { x, y, w, h } = pane
    grid.withPane(pane, () => grid.painter.within(x - rim, y - rim, w + 2 * rim, h + 2 * rim, paint))
  }
}

const state: { objPreview: ReadonlyMap<string, DrawingObject | null> | null } = { objPreview: null }

const operations = {
  /** Records that are painted in the place of objects with their ids while something is under way; null for none. */
  ...state,

  /**
   * Paints charts and objects of the active sheet in the pane that is being painted. Of what lies on several pages,
   * each shows its part, as on paper.
   */
  drawDrawings(this: App, grid: Grid): void {
    const inPages = grid.layout?.pl === true && !grid.pane
    const each = (rim: number, paint: () => void): void => (inPages ? onPages(grid, rim, paint) : paint())
    paintOnDark(this.options.darkCells && !this.capturing)
    each(0, () => paintObjects(this, grid))
    paintOnDark(false)
    if (!this.capturing) each(RIM, () => paintSelection(this, grid))
  },
  /** The chart or object that alone is selected, when its kind marks cells. */
  markedDrawing(this: App): Drawn | null {
    const [only, ...others] = this.selectedDrawings()
    return only && others.length === 0 && kindOf(only.o).marks ? only.o : null
  },
  /** The handle, chart or object under a point of the canvas; null over cells and headers. */
  drawingHit(this: App, x: number, y: number): DrawingHit | null {
    const { grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    if (x < layout.hdrW || y < layout.hdrH) return null
    const point: Point = { x, y }
    const pane = paneFor(grid, point)
    return grid.withPane(pane, () => this.drawingUnder(point))
  },
  /** The same in the current pane. */
  drawingUnder(this: App, point: Point): DrawingHit | null {
    const { grid } = this
    const [only, ...others] = this.selectedDrawings()
    if (only && others.length === 0 && !only.o.hidden) {
      const { o } = only
      const handle = this.cropped() === o ? cropHandleAt(grid, o, point) : handleAt(grid, o, point)
      if (handle !== undefined) return { ...only, handle }
    }
    const body = bodyAt(grid, point)
    return body ? { ...body, handle: -1 } : null
  },
}
type Layer = typeof operations
declare module '../../app.ts' {
  interface App extends Layer {}
}

export function installLayer(app: typeof App): void {
  hearOfWorkbooks('objectPictures', { after: forgetCopies })
  extend(app, operations)
}
