// Drawing new objects: a mode in which the next press on the sheet begins one, which grows with the mouse.
import { anchorAt } from '../../../engine/drawing/pixel-places.ts'
import type { DrawingObject, ShapeObject } from '../../../engine/drawing/records.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import { isLine, shapeLabel, usualSize } from '../../../engine/drawing/shape/index.ts'
import { between, type Placement } from '../../../engine/drawing/shape/placement.ts'
import { newShape, shapeRecord } from '../../../engine/edit/objects/adding.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { endHint, showHint, toast } from '../../widgets/index.ts'
import { type Hold, holdOf, type Offer, offerAt } from './connecting.ts'
import { dragFrom, onSheet } from './dragging.ts'
import { drawObject } from './paint/index.ts'
import { straight } from './reframing.ts'
import { canvasBox, pagePoint, placeOf } from './scene.ts'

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

/** A press that moved less than this placed the object with a click. */
const CLICK = 4
const SMALLEST = 8

/** Where a new object begins. */
interface Start {
  from: Point
  /** What the start of a line holds on to. */
  start: Hold | null
}

function makeObject(app: App, { make, shape = 'rect' }: ObjMode, w: number, h: number): DrawingObject {
  return make ? make({ w, h }) : shapeRecord({ ...newShape(shape, app.wb.theme), w, h })
}

/** The frame of a new object from where the mouse was pressed to where it is. */
function drawnFrame(
  { from: pressed, start }: Start,
  mode: ObjMode,
  at: Point,
  event: MouseEvent,
  end: Hold | null,
): Placement {
  if (isLine(mode.shape ?? '')) {
    const from = start?.at ?? pressed
    return between(from, end?.at ?? (event.shiftKey ? straight(from, at) : at))
  }
  let [dx, dy] = [at.x - pressed.x, at.y - pressed.y]
  if (event.shiftKey) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    ;[dx, dy] = [side * Math.sign(dx || 1), side * Math.sign(dy || 1)]
  }
  return { ...between(pressed, { x: pressed.x + dx, y: pressed.y + dy }), flipH: false, flipV: false }
}

const marks = ({ flipH, flipV }: Placement): Pick<ShapeObject, 'flipH' | 'flipV'> => ({
  ...(flipH && { flipH }),
  ...(flipV && { flipV }),
})

/** Places the new object: as large as it was drawn, or in its usual size where the sheet was only clicked. */
function finishDrawing(app: App, begun: Start, mode: ObjMode, at: Point, event: MouseEvent): void {
  const { grid } = app
  const end = holdOf(app.lineOffer)
  const isClick = Math.hypot(at.x - begun.from.x, at.y - begun.from.y) * grid.z < CLICK
  const usual = usualSize(mode.shape ?? '')
  const least = isLine(mode.shape ?? '') ? 0 : SMALLEST
  const frame = isClick
    ? { ...between(begun.from, begun.from), w: mode.w ?? usual.w, h: mode.h ?? usual.h }
    : drawnFrame(begun, mode, at, event, end)
  const w = Math.max(least, Math.round(frame.w))
  const h = Math.max(least, Math.round(frame.h))
  addDrawn(
    app,
    mode,
    { ...frame, w, h },
    isClick ? {} : { ...(begun.start && { from: begun.start.tie }), ...(end && { to: end.tie }) },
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

/** Draws the object of a mode from a point of the canvas. */
export function drawDrag(app: App, mode: ObjMode, pressed: Point): ObjectDrag {
  const { grid } = app
  const from = pagePoint(grid, pressed)
  app.offerPoints(from)
  const begun: Start = { from, start: holdOf(app.lineOffer) }
  let drawn: { object: DrawingObject; frame: Box } | null = null
  let end = from
  return dragFrom(app, pressed, {
    type: 'objDraw',
    preview(_, event, point) {
      end = onSheet(pagePoint(grid, point))
      app.offerPoints(end)
      const frame = drawnFrame(begun, mode, end, event, holdOf(app.lineOffer))
      drawn = { object: { ...makeObject(app, mode, frame.w, frame.h), ...marks(frame) }, frame }
    },
    finish(_, event) {
      if (app.objMode === mode) finishDrawing(app, begun, mode, end, event)
    },
    paint(on) {
      const { ctx, z, sheet } = on
      if (drawn) drawObject(ctx, drawn.object, canvasBox(on, drawn.frame), z, { app, sheet })
    },
  })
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
    showHint(
      extra.tip ?? `Click and drag on the sheet to draw: ${shapeLabel(shape)}. Enter places it at the active cell.`,
    )
    this.ribbon.update()
  },
  /** Places the object that is about to be drawn at the active cell, in its usual size. */
  placeDrawn(this: App): void {
    const mode = this.objMode
    if (mode?.type !== 'draw') return
    const { w, h } = { ...usualSize(mode.shape ?? ''), ...(mode.w && mode.h ? { w: mode.w, h: mode.h } : {}) }
    const place = placeOf(this.sheet, shapeRecord(this.placeAtActive(w, h)))
    addDrawn(this, mode, { ...place, rot: 0, flipH: false, flipV: false })
  },
  leaveObjMode(this: App): void {
    if (!this.objMode) return
    this.objMode = null
    this.lineOffer = null
    endHint()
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
    showHint('Select Objects is on: drag a box around pictures and shapes. Press Esc to stop.')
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

  /** Has the object near a point of the sheet show where a line that is being drawn can hold on to it. */
  offerPoints(this: App, at: Point): void {
    const offer = isLine(this.objMode?.shape ?? '') ? offerAt(this.grid, at) : null
    if (offer || this.lineOffer) this.grid.invalidate()
    this.lineOffer = offer
  },
}
type Placing = typeof operations
declare module '../../app.ts' {
  interface App extends Placing {}
}

export function installPlacing(app: typeof App): void {
  extend(app, operations)
}
