// The layer of charts and drawing objects over the cells: painted in one order, with the frames of what is selected
// and with everything that is being dragged at the place where letting go would put it.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { around, type Box } from '../../../engine/drawing/shape/boxes.ts'
import { type Drawing, isShown } from '../../../engine/drawing/shape/order.ts'
import type { Placement } from '../../../engine/drawing/shape/placement.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import { paintOffer } from './connecting.ts'
import { paintCropping } from './cropping.ts'
import { type Guide, isLayerDrag } from './drags.ts'
import { paintChartFrame, paintFrame } from './frames.ts'
import { bodyAt, cropHandleAt, type DrawingHit, handleAt } from './hit.ts'
import { drawObject } from './paint/index.ts'
import { drawKept } from './paint/sprites.ts'
import { paintOnDark } from './paint/theme.ts'
import { beyond, placeOf, shown, turnOf } from './scene.ts'

const ACCENT = '#e8772e'

/** An object as a drag would leave it. */
const placed = (o: DrawingObject, { rot, flipH, flipV, w, h, crop }: Placement): DrawingObject => {
  const frame = { w, h, rot, flipH, flipV }
  return o.kind === 'pic' && crop ? { ...o, ...frame, crop } : { ...o, ...frame }
}

/** The canvas rectangle of an object that is being dragged: as far from its own as both places are on the sheet. */
function movedBox(grid: Grid, o: DrawingObject, to: Placement): Box {
  const { z } = grid
  const now = grid.chartRect(o)
  const own = placeOf(grid.sheet, o)
  return { x: now.x + (to.x - own.x) * z, y: now.y + (to.y - own.y) * z, w: to.w * z, h: to.h * z }
}

function paintGuides(grid: Grid, guides: readonly Guide[]): void {
  const { ctx, z } = grid
  ctx.save()
  ctx.strokeStyle = '#d63384'
  ctx.lineWidth = 1
  ctx.setLineDash([3, 3])
  for (const { axis, at, from, to, anchor } of guides) {
    const box = grid.chartRect(anchor)
    const own = placeOf(grid.sheet, anchor)
    const x = (value: number): number => Math.round(box.x + (value - own.x) * z) + 0.5
    const y = (value: number): number => Math.round(box.y + (value - own.y) * z) + 0.5
    ctx.beginPath()
    if (axis === 'x') {
      ctx.moveTo(x(at), y(from))
      ctx.lineTo(x(at), y(to))
    } else {
      ctx.moveTo(x(from), y(at))
      ctx.lineTo(x(to), y(at))
    }
    ctx.stroke()
  }
  ctx.restore()
}

function paintOne(app: App, grid: Grid, { k, o }: Drawing): void {
  const { ctx, z } = grid
  if (k === 'chart') {
    ctx.save()
    try {
      app.paintChartAt(ctx, o, grid.sheet, grid.chartRect(o), z)
    } finally {
      ctx.restore()
    }
    return
  }
  const { drag } = grid
  const preview = app.objPreview?.get(o.id)
  if (preview === null) return
  const to = isLayerDrag(drag) ? drag.frames?.get(o.id) : undefined
  const editing = app._textEdit?.id === o.id
  const box = to ? movedBox(grid, o, to) : grid.chartRect(o)
  // The copy stays where it is while its object is dragged away.
  if (to && isLayerDrag(drag) && drag.copies) drawObject(ctx, o, grid.chartRect(o), z, grid.repaint)
  // Text that is being typed shows in its box.
  if (to) drawObject(ctx, placed(o, to), box, z, grid.repaint)
  else if (editing && o.kind === 'shape') drawObject(ctx, { ...o, text: '' }, box, z)
  else if (preview || o.kind === 'pic') drawObject(ctx, preview ?? o, box, z, grid.repaint)
  else drawKept(ctx, o, box, z, grid.painter.scale, app.version, grid.repaint)
}

/** Whether anything of a drawing may show in a part of the canvas; what is dragged may be anywhere. */
function reaches(grid: Grid, drawing: Drawing, room: Box): boolean {
  if (grid.drag) return true
  const cover = around(grid.chartRect(drawing.o), turnOf(drawing))
  const rim = beyond(drawing.o) * grid.z
  return (
    cover.x - rim < room.x + room.w &&
    cover.y - rim < room.y + room.h &&
    cover.x + cover.w + rim > room.x &&
    cover.y + cover.h + rim > room.y
  )
}

function paintSelection(app: App, grid: Grid): void {
  const { ctx, drag } = grid
  if (app.selChart !== null) {
    const chart = grid.sheet.charts.find(({ id }) => id === app.selChart)
    if (chart && !chart.hidden) paintChartFrame(ctx, grid.chartRect(chart))
  }
  if ((drag?.type === 'chartMove' || drag?.type === 'chartResize') && drag.preview) {
    const { x, y, w, h } = drag.preview
    ctx.save()
    ctx.strokeStyle = ACCENT
    ctx.lineWidth = 1.5
    ctx.setLineDash([5, 3])
    ctx.strokeRect(x, y, w, h)
    ctx.restore()
  }
  const selected = app.selectedObjs().filter(o => isShown({ k: 'obj', o }))
  const frames = isLayerDrag(drag) ? drag.frames : null
  const top = grid.layout?.hdrH ?? 0
  for (const o of selected) {
    const to = frames?.get(o.id)
    const box = to ? movedBox(grid, o, to) : grid.chartRect(o)
    if (app.cropped() === o) paintCropping(ctx, to ? placed(o, to) : o, box, grid.z, app.cropping?.handle)
    else if (to) paintFrame(ctx, placed(o, to), box, top, false)
    else paintFrame(ctx, o, box, top, selected.length === 1)
  }
  if (app.lineOffer && (app.objMode || drag)) paintOffer(grid, app.lineOffer)
  if (!isLayerDrag(drag)) return
  paintGuides(grid, drag.guides)
  if (drag.drawn) {
    const box = { ...drag.drawn.box }
    drawObject(ctx, drag.drawn.object, box, grid.z)
  }
  if (drag.lasso) {
    const { x, y, w, h } = drag.lasso
    ctx.save()
    ctx.fillStyle = 'rgb(232 119 46 / 12%)'
    ctx.strokeStyle = ACCENT
    ctx.lineWidth = 1
    ctx.setLineDash([])
    ctx.fillRect(x, y, w, h)
    ctx.strokeRect(x, y, w, h)
    ctx.restore()
  }
}

const state: { objPreview: ReadonlyMap<string, DrawingObject | null> | null } = { objPreview: null }

const operations = {
  /** Records that are painted in the place of objects with their ids while something is under way; null for none. */
  ...state,

  /** Paints charts and objects of the active sheet in the pane that is being painted. */
  drawDrawings(this: App, grid: Grid): void {
    paintOnDark(this.options.darkCells && !this.capturing)
    const { pane, layout } = grid
    const room = pane ?? { x: 0, y: 0, w: layout?.W ?? 0, h: layout?.H ?? 0 }
    for (const drawing of shown(grid)) if (reaches(grid, drawing, room)) paintOne(this, grid, drawing)
    paintOnDark(false)
    if (!this.capturing) paintSelection(this, grid)
  },
  /** The handle, chart or object under a point of the canvas; null over cells and headers. */
  drawingHit(this: App, x: number, y: number): DrawingHit | null {
    const { grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    if (x < layout.hdrW || y < layout.hdrH) return null
    const point: Point = { x, y }
    const [only, ...others] = this.selectedObjs()
    if (only && others.length === 0 && !only.hidden) {
      const handle = this.cropped() ? cropHandleAt(grid, only, point) : handleAt(grid, only, point)
      if (handle !== undefined) return { k: 'obj', o: only, handle }
    }
    const chart = grid.chartAt(x, y)
    if (chart && chart.handle >= 0)
      return { k: 'chart', o: chart.ch as DrawingHit['o'], handle: chart.handle } as DrawingHit
    const body = bodyAt(grid, point)
    return body ? { ...body, handle: -1 } : null
  },
}
type Layer = typeof operations
declare module '../../app.ts' {
  interface App extends Layer {}
}

export function installLayer(app: typeof App): void {
  extend(app, operations)
}
