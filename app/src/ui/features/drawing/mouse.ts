// The mouse on charts and drawing objects: what a press takes hold of, what dragging previews, and the one change
// that letting go makes.

import { anchorAt } from '../../../engine/drawing/places.ts'
import type { DrawingObject, ShapeObject } from '../../../engine/drawing/records.ts'
import { around, type Box } from '../../../engine/drawing/shape/boxes.ts'
import { cropOf } from '../../../engine/drawing/shape/crop.ts'
import { isLine, shapeLabel, usualSize } from '../../../engine/drawing/shape/index.ts'
import { between, endsOf, type Placement, placementOf } from '../../../engine/drawing/shape/placement.ts'
import { renew } from '../../../engine/drawing/ties.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { GridDrag, Point } from '../../sheet/grid/index.ts'
import { showMenu, toast } from '../../widgets/index.ts'
import { bringLines, type Hold, holdOf, type Offer, offerAt, tieEnd } from './connecting.ts'
import {
  applyPlacement,
  cropped,
  fallIntoLine,
  isLayerDrag,
  type LayerDrag,
  NOTHING_CUT,
  newDrag,
  pulled,
  straight,
  turnedBy,
} from './drags.ts'
import { cursorOf, isLineObject } from './frames.ts'
import type { DrawingHit } from './hit.ts'
import { addAll, newId, newShape, shapeRecord } from './objects.ts'
import { placeOf, sheetPoint, shown, turnOf } from './scene.ts'

/** What the next press on the sheet draws or selects. */
export interface ObjMode {
  type: 'draw' | 'select'
  shape?: string
  /** Size of an object that is placed with a click. */
  w?: number
  h?: number
  /** Name of the step. */
  label?: string
  tip?: string
  /** Makes the object's record; a shape without it. */
  make?: (box: { w: number; h: number }) => DrawingObject
}

const state: {
  objMode: ObjMode | null
  /** What the end of a line that is drawn or dragged can hold on to. */
  lineOffer: Offer | null
} = { objMode: null, lineOffer: null }

/** A drag begins once the mouse has moved this many pixels. */
const START = 3
/** A press that moved less than this placed the object with a click. */
const CLICK = 4
const SMALLEST = 8
/** Pixels from which edges are drawn into line. */
const REACH = 4
/** Milliseconds between two scroll steps while the mouse rests at the edge. */
const SCROLL_PACE = 50

const smallestOf = (o: DrawingObject): number => (isLineObject(o) ? 0 : 1)
const isMulti = (event: MouseEvent): boolean => event.shiftKey || event.ctrlKey || event.metaKey

/** Takes hold of the selected objects by one of them. */
function take(app: App, hit: DrawingHit & { k: 'obj' }, point: Point): LayerDrag {
  const { grid, sheet } = app
  const drag = newDrag(hit.handle === -1 ? 'objMove' : 'objResize', sheetPoint(grid, point), point)
  drag.handle = hit.handle
  for (const o of app.selectedObjs()) drag.starts.set(o.id, placementOf(o, placeOf(sheet, o)))
  return drag
}

function previewMove(app: App, drag: LayerDrag, at: Point, event: MouseEvent): void {
  const { grid, sheet } = app
  let [dx, dy] = [at.x - drag.from.x, at.y - drag.from.y]
  if (event.shiftKey) [dx, dy] = Math.abs(dx) > Math.abs(dy) ? [dx, 0] : [0, dy]
  const moved = [...drag.starts.values()].map(start =>
    around({ ...start, x: start.x + dx, y: start.y + dy }, start.rot),
  )
  const [first] = moved
  drag.guides = []
  if (first && moved.length === 1) {
    const line = fallIntoLine(first, neighbours(app, drag, event))
    if (!(event.shiftKey && dx === 0)) dx += line.dx
    if (!(event.shiftKey && dy === 0)) dy += line.dy
    drag.guides = line.guides
  }
  drag.copies = event.ctrlKey || event.metaKey
  drag.frames = new Map([...drag.starts].map(([id, start]) => [id, { ...start, x: start.x + dx, y: start.y + dy }]))
  if (!drag.copies) bringLines(app, drag.frames)
  grid.canvas.style.cursor = drag.copies ? 'copy' : 'move'
  if (sheet !== grid.sheet) drag.frames = null
}

/** What a drag falls into line with: other objects that show and, unless it is turned off, the cells. */
function neighbours(app: App, drag: LayerDrag, event: MouseEvent): Parameters<typeof fallIntoLine>[1] {
  const { grid, sheet, settings } = app
  const others = shown(grid).flatMap(drawing => {
    if (drag.starts.has(drawing.o.id) || drag.frames?.has(drawing.o.id)) return []
    return [{ o: drawing.o as DrawingObject, box: around(placeOf(sheet, drawing.o), turnOf(drawing)) }]
  })
  const cells = (settings.snapGrid !== false) !== event.altKey
  return { sheet, others, cells, reach: REACH / grid.z }
}

function previewResize(app: App, drag: LayerDrag, at: Point, event: MouseEvent): void {
  const { handle } = drag
  const [id, start] = [...drag.starts][0] ?? []
  const o = id === undefined ? null : app.findObj(id)
  if (!o || !start || id === undefined) return
  let to: Placement
  if (handle === 'rot') to = turnedBy(start, drag.from, at, event.shiftKey)
  else if (handle === 'p1' || handle === 'p2') {
    const [first, last] = endsOf(start)
    const fixed = handle === 'p1' ? last : first
    app.lineOffer = offerAt(app.grid, at)
    const moving = holdOf(app.lineOffer)?.at ?? (event.shiftKey ? straight(fixed, at) : at)
    to = handle === 'p1' ? between(moving, fixed) : between(fixed, moving)
  } else {
    const isLocked = 'lockAspect' in o && o.lockAspect === true
    const options = { keep: isLocked !== event.shiftKey, centred: event.ctrlKey || event.metaKey }
    to = pulled(start, handle, at, options)
    drag.guides = []
    if (start.rot === 0 && !options.keep && !options.centred) {
      const line = fallIntoLine({ x: at.x, y: at.y, w: 0, h: 0 }, neighbours(app, drag, event))
      to = pulled(start, handle, { x: at.x + line.dx, y: at.y + line.dy }, options)
      const moves = { x: handle !== 1 && handle !== 5, y: handle !== 3 && handle !== 7 }
      drag.guides = line.guides.filter(({ axis }) => moves[axis])
    }
  }
  drag.frames = new Map([[id, to]])
  bringLines(app, drag.frames)
}

function previewCrop(app: App, drag: LayerDrag, at: Point): void {
  const o = app.cropped()
  const start = o && drag.starts.get(o.id)
  if (!start || typeof drag.handle !== 'number') return
  drag.frames = new Map([[o.id, cropped({ ...start, crop: cropOf(o) ?? NOTHING_CUT }, drag.handle, at)]])
}

const canvasBox = (a: Point, b: Point): Box => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  w: Math.abs(b.x - a.x),
  h: Math.abs(b.y - a.y),
})

function makeObject(app: App, { make, shape = 'rect' }: ObjMode, w: number, h: number): DrawingObject {
  return make ? make({ w, h }) : shapeRecord({ ...newShape(shape, app.wb.theme), w, h })
}

/** The frame of a new object from where the mouse was pressed to where it is. */
function drawnFrame(drag: LayerDrag, mode: ObjMode, at: Point, event: MouseEvent, end: Hold | null): Placement {
  if (isLine(mode.shape ?? '')) {
    const from = drag.start?.at ?? drag.from
    return between(from, end?.at ?? (event.shiftKey ? straight(from, at) : at))
  }
  let [dx, dy] = [at.x - drag.from.x, at.y - drag.from.y]
  if (event.shiftKey) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    ;[dx, dy] = [side * Math.sign(dx || 1), side * Math.sign(dy || 1)]
  }
  return { ...between(drag.from, { x: drag.from.x + dx, y: drag.from.y + dy }), flipH: false, flipV: false }
}

function previewDrawn(app: App, drag: LayerDrag, point: Point, at: Point, event: MouseEvent): void {
  const mode = app.objMode
  if (!mode) return
  const end = onSheet(at)
  app.offerPoints(end)
  const frame = drawnFrame(drag, mode, end, event, holdOf(app.lineOffer))
  const object = makeObject(app, mode, frame.w, frame.h)
  const { z } = app.grid
  const x = point.x + (frame.x - at.x) * z
  const y = point.y + (frame.y - at.y) * z
  drag.drawn = { object: { ...object, ...marks(frame) }, box: { x, y, w: frame.w * z, h: frame.h * z } }
}

const marks = ({ flipH, flipV }: Placement): Pick<ShapeObject, 'flipH' | 'flipV'> => ({
  ...(flipH && { flipH }),
  ...(flipV && { flipV }),
})

/** Places the new object: as large as it was drawn, or in its usual size where the sheet was only clicked. */
function finishDrawing(app: App, drag: LayerDrag, mode: ObjMode, at: Point, event: MouseEvent): void {
  const { grid } = app
  const end = holdOf(app.lineOffer)
  const isClick = Math.hypot(at.x - drag.from.x, at.y - drag.from.y) * grid.z < CLICK
  const usual = usualSize(mode.shape ?? '')
  const least = isLine(mode.shape ?? '') ? 0 : SMALLEST
  const frame = isClick
    ? { ...between(drag.from, drag.from), w: mode.w ?? usual.w, h: mode.h ?? usual.h }
    : drawnFrame(drag, mode, at, event, end)
  const w = Math.max(least, Math.round(frame.w))
  const h = Math.max(least, Math.round(frame.h))
  addDrawn(
    app,
    mode,
    { ...frame, w, h },
    isClick ? {} : { ...(drag.start && { from: drag.start.tie }), ...(end && { to: end.tie }) },
  )
}

/** Ends the mode with a new object in a frame. */
function addDrawn(app: App, mode: ObjMode, frame: Placement, ties: Pick<ShapeObject, 'from' | 'to'> = {}): void {
  const { x, y, w, h } = frame
  app.leaveObjMode()
  const o = makeObject(app, mode, w, h)
  const added = app.addObject(
    { ...o, ...ties, ...marks(frame), w, h, anchor: anchorAt(app.sheet, x, y) },
    mode.label ?? 'Insert Shape',
  )
  // People draw a text box to type into it.
  if (added.kind === 'shape' && added.textBox && app.findObj(added.id)) app.beginObjText(added)
}

const contains = (outer: Box, inner: Box): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h

/** The point nearest to another one that lies on the sheet: headers and what is beyond them don't. */
const onSheet = ({ x, y }: Point): Point => ({ x: Math.max(0, x), y: Math.max(0, y) })

/** Makes the change that a drag previewed. */
function finishMoving(app: App, { frames, copies, type, handle }: LayerDrag, hold: Hold | null): void {
  if (!frames) return
  const { sheet } = app
  const change = type === 'objCrop' ? 'Crop' : handle === 'rot' ? 'Rotate' : 'Resize'
  const label = type === 'objMove' ? (copies ? 'Copy' : 'Move') : change
  const selected = app.selectedObjs()
  if (app.drawingsLocked(selected)) return
  if (!copies) {
    app.drawingAct(label, () => {
      for (const o of app.selectedObjs()) {
        const to = frames.get(o.id)
        if (to) applyPlacement(sheet, o, to, smallestOf(o))
        if (o.kind === 'shape' && handle === 'p1') tieEnd(o, 'from', hold)
        else if (o.kind === 'shape' && handle === 'p2') tieEnd(o, 'to', hold)
      }
    })
    return
  }
  const added = selected.map(copyOf)
  renew(added, newId)
  app.drawingAct(label, () => {
    for (const [i, o] of added.entries()) {
      const to = frames.get(selected[i]!.id)
      if (to) applyPlacement(sheet, o, to, smallestOf(o))
    }
    addAll(sheet, added)
  })
  app.selectObjs(added.map(({ id }) => id))
}

const operations = {
  /** A mode in which the next press on the sheet draws or selects; Escape leaves it. */
  ...state,

  /** Has the next press on the sheet draw a shape, or the object that `make` gives. */
  startDraw(this: App, shape: string, extra: Omit<ObjMode, 'type' | 'shape'> = {}): void {
    if (this.editor.active && !this.editor.commit()) return
    if (this.drawingsLocked()) return
    this.selectObjs([])
    if (this.selChart !== null) this.selectChart(null)
    this.objMode = { type: 'draw', shape, ...extra }
    this.grid.canvas.style.cursor = 'crosshair'
    this.grid.canvas.focus()
    toast(extra.tip ?? `Click and drag on the sheet to draw: ${shapeLabel(shape)}. Enter places it at the active cell.`)
    this.ribbon.update()
  },
  /** Places the object that is about to be drawn at the active cell, in its usual size. */
  placeDrawn(this: App): void {
    const mode = this.objMode
    if (mode?.type !== 'draw') return
    const { w, h } = { ...usualSize(mode.shape ?? ''), ...(mode.w && mode.h ? { w: mode.w, h: mode.h } : {}) }
    const place = placeOf(this.sheet, { ...NOT_TURNED, ...this.placeAtActive(w, h) })
    addDrawn(this, mode, { ...place, rot: 0, flipH: false, flipV: false })
  },
  leaveObjMode(this: App): void {
    if (!this.objMode) return
    this.objMode = null
    this.lineOffer = null
    this.grid.canvas.style.cursor = ''
    this.ribbon.update()
  },
  toggleSelectObjects(this: App): void {
    if (this.objMode?.type === 'select') {
      this.leaveObjMode()
      toast('Select Objects is off.')
      return
    }
    this.objMode = { type: 'select' }
    toast('Select Objects is on: drag a box around pictures and shapes. Press Esc to stop.')
    this.ribbon.update()
  },
  insertTextBox(this: App): void {
    const make = (): DrawingObject =>
      shapeRecord({
        shape: 'rect',
        textBox: true,
        fill: '#ffffff',
        line: '#bfc3ca',
        lineW: 0.75,
        valign: 't',
        font: { size: 11 },
      })
    const tip = 'Click and drag on the sheet to draw the text box.'
    this.startDraw('rect', { w: 144, h: 48, label: 'Insert Text Box', tip, make })
  },

  /** A press on the canvas; true when a chart, an object or a mode took it. */
  objMouseDown(this: App, point: Point, event: MouseEvent): boolean {
    const { grid } = this
    const layout = grid.layout ?? grid.computeLayout()
    this.endObjText()
    const onCells = point.x >= layout.hdrW && point.y >= layout.hdrH
    const mode = this.objMode
    if (mode?.type === 'draw' && onCells) {
      const from = sheetPoint(grid, point)
      this.offerPoints(from)
      grid.drag = { ...newDrag('objDraw', from, point), start: holdOf(this.lineOffer) }
      return true
    }
    const hit = this.drawingHit(point.x, point.y)
    if (hit?.o !== this.cropped()) this.endCropping()
    if (!hit) {
      if (mode?.type === 'select' && onCells) {
        if (!isMulti(event)) this.selectObjs([])
        grid.drag = newDrag('objSelect', sheetPoint(grid, point), point)
        return true
      }
      if (this.selObjs.length > 0) this.selectObjs([])
      return false
    }
    if (hit.k === 'chart') {
      const wasSelected = this.selChart === hit.o.id
      if (!wasSelected) this.selectChart(hit.o.id)
      const handle = typeof hit.handle === 'number' ? hit.handle : -1
      const type = handle < 0 ? 'chartMove' : 'chartResize'
      grid.drag = { type, id: hit.o.id, handle, x0: point.x, y0: point.y, r0: grid.chartRect(hit.o), preview: null }
      if (handle < 0) this.chartPressed(hit.o, point, wasSelected)
      return true
    }
    const { o, handle } = hit
    if (this.cropped() === o) {
      if (typeof handle !== 'number' || handle === -1) return true
      this.cropping = { id: o.id, handle }
      grid.drag = { ...take(this, { k: 'obj', o, handle }, point), type: 'objCrop' }
      return true
    }
    const isSelected = this.selObjs.includes(o.id)
    if (handle === -1 && this.actOnObject(o, isSelected, point, event)) return true
    let toggled: string | null = null
    if (handle === -1 && isMulti(event)) {
      // With Ctrl a selected object is dragged to copy it; a click alone takes it out of the selection.
      if (!isSelected) this.selectObjs([...this.selObjs, o.id])
      else if (event.shiftKey) this.selectObjs(this.selObjs.filter(id => id !== o.id))
      else toggled = o.id
    } else if (!isSelected) this.selectObjs([o.id])
    if (this.selObjs.includes(o.id)) grid.drag = { ...take(this, { k: 'obj', o, handle }, point), toggled }
    return true
  },

  /** Offers a press to the slicer, timeline or control that it fell on; true when that acted. */
  actOnObject(this: App, o: DrawingObject, isSelected: boolean, point: Point, event: MouseEvent): boolean {
    if (o.kind === 'slicer' || o.kind === 'timeline') return !event.shiftKey && this.slicerMouseDown(o, point, event)
    if (o.kind !== 'control' || isSelected || isMulti(event) || !this.controlMouseDown(o, point, event)) return false
    this.selectObjs([])
    return true
  },

  /** Shows what letting go at a point would do. */
  objDragMove(this: App, drag: GridDrag, point: Point, event: MouseEvent): void {
    if (!isLayerDrag(drag)) return
    const { grid } = this
    const isStarted = drag.frames !== null || drag.drawn !== null || drag.lasso !== null
    if (!isStarted && Math.hypot(point.x - drag.pressed.x, point.y - drag.pressed.y) < START) return
    const at = sheetPoint(grid, point)
    if (drag.type === 'objMove') previewMove(this, drag, at, event)
    else if (drag.type === 'objResize') previewResize(this, drag, drag.handle === 'rot' ? at : onSheet(at), event)
    else if (drag.type === 'objCrop') previewCrop(this, drag, at)
    else if (drag.type === 'objDraw') previewDrawn(this, drag, point, at, event)
    else drag.lasso = canvasBox(drag.pressed, point)
    grid.invalidate()
    if (drag.type === 'objSelect') return
    clearTimeout(scrollTimer)
    if (grid.autoScroll(point)) {
      scrollTimer = setTimeout(() => {
        if (grid.drag === drag) grid.withPane(grid.drag.pane ?? null, () => this.objDragMove(drag, point, event))
      }, SCROLL_PACE)
    }
  },

  /** Lets go. */
  objDragUp(this: App, drag: GridDrag, event: MouseEvent): void {
    clearTimeout(scrollTimer)
    if (!isLayerDrag(drag)) return
    const { grid, objMode: mode } = this
    grid.canvas.style.cursor = ''
    if (drag.type === 'objDraw') {
      if (mode) finishDrawing(this, drag, mode, onSheet(sheetPoint(grid, grid.pos(event))), event)
    } else if (drag.type === 'objSelect') {
      const { lasso } = drag
      const inside = lasso ? shown(grid).filter(({ k, o }) => k === 'obj' && contains(lasso, grid.chartRect(o))) : []
      if (inside.length > 0) this.selectObjs([...new Set([...this.selObjs, ...inside.map(({ o }) => o.id)])])
    } else if (drag.frames) finishMoving(this, drag, holdOf(this.lineOffer))
    else if (drag.toggled) this.selectObjs(this.selObjs.filter(id => id !== drag.toggled))
    this.lineOffer = null
    grid.invalidate()
  },

  /** Has the object near a point of the sheet show where a line that is being drawn can hold on to it. */
  offerPoints(this: App, at: Point): void {
    const offer = isLine(this.objMode?.shape ?? '') ? offerAt(this.grid, at) : null
    if (offer || this.lineOffer) this.grid.invalidate()
    this.lineOffer = offer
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
    this.chartHovered(hit?.k === 'chart' && hit.handle === -1 ? hit.o : null, point)
    if (!hit) {
      if (this.objMode) style.cursor = 'default'
      return this.objMode !== null
    }
    this.hideNote()
    // The grid knows the cursors of charts.
    if (hit.k === 'chart') style.cursor = hit.handle === -1 ? 'move' : cursorOf(NOT_TURNED, hit.handle)
    else style.cursor = this.cropped() === hit.o && hit.handle === -1 ? 'default' : cursorOf(hit.o, hit.handle)
    return true
  },

  objDblClick(this: App, point: Point): boolean {
    const hit = this.drawingHit(point.x, point.y)
    if (hit?.k !== 'obj') return false
    const { o } = hit
    if (this.selObjs.length !== 1 || this.selObjs[0] !== o.id) this.selectObjs([o.id])
    if (o.kind === 'shape' && !isLineObject(o)) this.beginObjText(o)
    return true
  },

  objContext(this: App, point: Point, event: MouseEvent): boolean {
    const hit = this.drawingHit(point.x, point.y)
    if (hit?.k !== 'obj') {
      if (this.selObjs.length > 0) this.selectObjs([])
      return false
    }
    if (!this.selObjs.includes(hit.o.id)) this.selectObjs([hit.o.id])
    showMenu(this.objMenu(), event.clientX, event.clientY)
    return true
  },
}
type Mouse = typeof operations
declare module '../../app.ts' {
  interface App extends Mouse {}
}

const NOT_TURNED = shapeRecord({})

let scrollTimer: ReturnType<typeof setTimeout> | undefined

export function installObjectMouse(app: typeof App): void {
  extend(app, operations)
}
