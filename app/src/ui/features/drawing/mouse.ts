// The mouse on charts and drawing objects: which of them a press, the resting mouse, the wheel or a double click means.
// What it does there is in the row of their kind.
import type { Drawn } from '../../../engine/drawing/records.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { showMenu } from '../../widgets/index.ts'
import { dragFrom } from './dragging.ts'
import { cursorOf } from './frames.ts'
import { bodyAt } from './hit.ts'
import { kindOf } from './kinds.ts'
import { cropDrag, moveDrag, resizeDrag } from './moving.ts'
import { drawDrag } from './placing.ts'
import { sheetPoint, shown } from './scene.ts'

const state: {
  /** The chart or object on which the mouse rests. */
  hoveredDrawing: Drawn | null
} = { hoveredDrawing: null }

const isMulti = (event: MouseEvent): boolean => event.shiftKey || event.ctrlKey || event.metaKey

const contains = (outer: Box, inner: Box): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h

/** Selects the objects in a box that is pulled up. */
function selectDrag(app: App, from: Point): ObjectDrag {
  const { grid } = app
  let lasso: Box | null = null
  return dragFrom(app, from, {
    type: 'objSelect',
    isStill: true,
    preview(_, __, { x, y }) {
      const [left, top] = [Math.min(from.x, x), Math.min(from.y, y)]
      lasso = { x: left, y: top, w: Math.abs(x - from.x), h: Math.abs(y - from.y) }
    },
    finish() {
      const box = lasso
      const inside = box ? shown(grid).filter(({ k, o }) => k === 'obj' && contains(box, grid.chartRect(o))) : []
      if (inside.length > 0) app.selectObjs([...new Set([...app.selObjs, ...inside.map(({ o }) => o.id)])])
    },
    paint({ ctx }) {
      if (!lasso) return
      const { x, y, w, h } = lasso
      ctx.save()
      ctx.fillStyle = 'rgb(232 119 46 / 12%)'
      ctx.strokeStyle = '#e8772e'
      ctx.lineWidth = 1
      ctx.setLineDash([])
      ctx.fillRect(x, y, w, h)
      ctx.strokeRect(x, y, w, h)
      ctx.restore()
    },
  })
}

const operations = {
  ...state,

  /** A press on the canvas; true when a chart, an object or a mode took it. */
  objMouseDown(this: App, point: Point, event: MouseEvent): boolean {
    const { grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    this.endObjText()
    const onCells = point.x >= layout.hdrW && point.y >= layout.hdrH
    const mode = this.objMode
    if (mode?.type === 'draw' && onCells) {
      grid.drag = drawDrag(this, mode, point)
      return true
    }
    const hit = this.drawingHit(point.x, point.y)
    if (hit?.o !== this.cropped()) this.endCropping()
    if (!hit) {
      const marked = onCells ? this.markedDrawing() : null
      const pull = marked && kindOf(marked).marks?.grab(this, marked, point)
      if (pull) {
        grid.drag = pull
        return true
      }
      if (mode?.type === 'select' && onCells) {
        if (!isMulti(event)) this.selectObjs([])
        grid.drag = selectDrag(this, point)
        return true
      }
      if (this.selObjs.length > 0) this.selectObjs([])
      return false
    }
    const { o, handle } = hit
    if (this.cropped() === o) {
      if (typeof handle !== 'number' || handle === -1) return true
      this.cropping = { id: o.id, handle }
      grid.drag = cropDrag(this, handle, point)
      return true
    }
    const kind = kindOf(o)
    const wasSelected = this.isDrawingSelected(hit)
    if (handle === -1 && kind.press?.(this, o, { point, event, isSelected: wasSelected })) return true
    if (kind.grab) grid.drag = kind.grab(this, o, handle, point)
    else if (handle !== -1) grid.drag = resizeDrag(this, handle, point)
    else if (!isMulti(event)) {
      if (!wasSelected) this.selectObjs([o.id])
      grid.drag = moveDrag(this, point)
    } else if (!wasSelected) {
      this.selectObjs([...this.selObjs, o.id])
      grid.drag = moveDrag(this, point)
    } else {
      // With Ctrl a selected object is dragged to copy it; a click alone takes it out of the selection.
      const leave = (): void => this.selectObjs(this.selObjs.filter(id => id !== o.id))
      if (event.shiftKey) leave()
      else grid.drag = moveDrag(this, point, leave)
    }
    return true
  },
  /** Shows what letting go at a point would do. */
  objDragMove(this: App, drag: ObjectDrag, point: Point, event: MouseEvent): void {
    drag.move(point, event)
  },
  /** Lets go. */
  objDragUp(this: App, drag: ObjectDrag, event: MouseEvent): void {
    drag.up(event)
  },

  /** The mouse rests over the canvas; true over charts, objects and while a mode is on. */
  objHover(this: App, point: Point): boolean {
    const { style } = this.grid.canvas
    if (this.objMode?.type === 'draw') {
      style.cursor = 'crosshair'
      this.offerPoints(sheetPoint(this.grid, point))
      this.hideNote()
      return true
    }
    const hit = this.drawingHit(point.x, point.y)
    const body = hit?.handle === -1 ? hit.o : null
    const left = this.hoveredDrawing
    this.hoveredDrawing = body
    if (left && left !== body) kindOf(left).leave?.(this)
    const cursor = body && kindOf(body).hover?.(this, body, point)
    if (!hit) {
      const marked = this.markedDrawing()
      if (marked && kindOf(marked).marks?.grab(this, marked, point)) {
        style.cursor = kindOf(marked).marks!.cursor
        return true
      }
      if (this.objMode) style.cursor = 'default'
      return this.objMode !== null
    }
    this.hideNote()
    style.cursor = cursor ?? (body && this.cropped() === body ? 'default' : cursorOf(hit.o, hit.handle))
    return true
  },
  /** The wheel turns over the canvas; true when what lies there took it, and the sheet does not scroll. */
  objWheel(this: App, point: Point, event: WheelEvent): boolean {
    const { hdrW, hdrH } = this.grid.layout ?? this.grid.computeLayout()
    const body = point.x >= hdrW && point.y >= hdrH ? bodyAt(this.grid, point) : null
    return body !== null && kindOf(body.o).wheel?.(this, body.o, point, event) === true
  },

  objDblClick(this: App, point: Point): boolean {
    const hit = this.drawingHit(point.x, point.y)
    if (!hit) return false
    if (this.selectedDrawings().length !== 1 || !this.isDrawingSelected(hit)) this.selectDrawing(hit)
    kindOf(hit.o).open?.(this, hit.o, point)
    return true
  },
  objContext(this: App, point: Point, event: MouseEvent): boolean {
    const hit = this.drawingHit(point.x, point.y)
    if (!hit) {
      if (this.selObjs.length > 0) this.selectObjs([])
      return false
    }
    if (!this.isDrawingSelected(hit)) this.selectDrawing(hit)
    showMenu(kindOf(hit.o).menu?.(this, hit.o) ?? this.objMenu(), event.clientX, event.clientY)
    return true
  },
}
type Mouse = typeof operations
declare module '../../app.ts' {
  interface App extends Mouse {}
}

export function installObjectMouse(app: typeof App): void {
  extend(app, operations)
}
