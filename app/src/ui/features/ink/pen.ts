// Drawing with a pen. A line is ink of its own, but one that follows the last at once and beside it joins it, so that
// a written word is one object.
import { recognize } from '../../../engine/drawing/ink/recognize.ts'
import { boundsOf } from '../../../engine/drawing/ink/strokes.ts'
import { anchorAt } from '../../../engine/drawing/pixel-places.ts'
import type { InkObject, InkStroke, ShapeObject } from '../../../engine/drawing/records.ts'
import { nextZ, objectsOf } from '../../../engine/drawing/shape/order.ts'
import { freeName, newId } from '../../../engine/edit/objects/adding.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { labelOf } from '../drawing/objects.ts'
import { paintOnDark } from '../drawing/paint/theme.ts'
import { placeOf, sheetPoint } from '../drawing/scene.ts'
import { paintStroke } from './paint.ts'
import { edgeAt, ontoEdge } from './ruler.ts'
import { inkAround, isUpright, near, onSheet, paintOnSheet } from './stroke-places.ts'

/** Milliseconds after a line in which the next one joins it, and how near it must begin, in pixels at 100% zoom. */
const JOIN_TIME = 1000
const JOIN_REACH = 40
/** Points nearer than this to the last one say nothing. */
const NEAR = 0.7

/** A line that is being drawn. */
interface Line {
  stroke: InkStroke
  /** When it began, as the page counts time. */
  started: number
  /** The side of the ruler that it runs along. */
  edge: 1 | -1 | null
}

/** What the pointer did since the last event of the mouse: more places than that, and how hard a pen was pressed. */
let finer: { x: number; y: number; pressure: number | null }[] = []

/** Collects the fine movements of pens and quick mice; once per window. */
export function followPointer(app: App): void {
  app.grid.canvas.addEventListener('pointermove', event => {
    if (app.grid.drag?.type !== 'objInk') return
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    const events = event.getCoalescedEvents?.() ?? []
    for (const { clientX, clientY, pressure, pointerType } of events.length > 0 ? events : [event]) {
      finer.push({ x: clientX - left, y: clientY - top, pressure: pointerType === 'pen' ? pressure : null })
    }
  })
}

function addPoint(app: App, { stroke, edge }: Line, point: Point, pressure: number | null): void {
  const { ruler, grid } = app
  const { x, y } = sheetPoint(grid, ruler && edge ? ontoEdge(ruler, edge, point) : point)
  const [lastX, lastY] = stroke.points.slice(-2) as [number?, number?]
  if (lastX !== undefined && lastY !== undefined && Math.hypot(x - lastX, y - lastY) < NEAR) return
  stroke.points.push(Math.round(x * 10) / 10, Math.round(y * 10) / 10)
  if (pressure !== null) {
    stroke.pressures ??= []
    stroke.pressures.push(Math.round(pressure * 100) / 100)
  }
}

/** Adds where the pointer went since the last event. */
function follow(app: App, line: Line, point: Point): void {
  const places = finer.length > 0 ? finer : [{ ...point, pressure: null }]
  finer = []
  for (const { pressure, ...at } of places) addPoint(app, line, at, pressure)
}

/** The ink that a new stroke goes on with. */
function joined(app: App, { stroke, started }: Line): InkObject | null {
  const { lastInk, sheet } = app
  if (!lastInk || lastInk.uid !== sheet.uid || started - lastInk.time > JOIN_TIME) return null
  const ink = app.findObj(lastInk.id)
  if (ink?.kind !== 'ink' || !isUpright(ink) || ink.hidden) return null
  const [first] = ink.strokes
  if (first?.tool !== stroke.tool || first.color !== stroke.color) return null
  return near(placeOf(sheet, ink), boundsOf([stroke]), JOIN_REACH) ? ink : null
}

function storeShape(app: App, { stroke }: Line): boolean {
  const found = app.inkToShape ? recognize(stroke.points) : null
  if (!found) return false
  const { sheet } = app
  const { shape, box, flips } = found
  const o: ShapeObject = {
    id: newId(),
    kind: 'shape',
    shape,
    anchor: anchorAt(sheet, box.x, box.y),
    w: Math.round(box.w),
    h: Math.round(box.h),
    fill: null,
    line: stroke.color,
    lineW: Math.round(stroke.width * 75) / 100,
    ...flips,
  }
  o.name = freeName(sheet, labelOf(o))
  app.drawingAct('Ink to Shape', () => {
    o.z = nextZ(sheet)
    objectsOf(sheet).push(o)
  })
  return true
}

/** Keeps a drawn line: as a shape when one was meant, with the ink it follows, or as ink of its own. */
function store(app: App, line: Line): void {
  const { sheet } = app
  const { stroke } = line
  stroke.duration = Math.round(performance.now() - line.started)
  // A mouse that takes over from a pen in the middle of a line has no pressure.
  if (stroke.pressures && stroke.pressures.length !== stroke.points.length / 2) {
    if (stroke.pressures.length === stroke.points.length / 2 - 1) stroke.pressures.unshift(stroke.pressures[0]!)
    else delete stroke.pressures
  }
  if (storeShape(app, line)) return
  const before = joined(app, line)
  let id = before?.id ?? newId()
  app.drawingAct('Draw', () => {
    const ink = app.findObj(id)
    if (ink?.kind === 'ink') {
      Object.assign(ink, inkAround(app, [...onSheet(app, ink), stroke]))
      return
    }
    id = newId()
    const made: InkObject = {
      ...inkAround(app, [stroke]),
      id,
      name: freeName(sheet, 'Ink'),
      z: nextZ(sheet),
    } as InkObject
    objectsOf(sheet).push(made)
  })
  app.lastInk = { id, uid: sheet.uid, time: performance.now() }
}

/** Draws a line with the current pen from a point of the canvas on; null without a pen. */
export function penDrag(app: App, from: Point): ObjectDrag | null {
  const pen = app.pens().find(({ id }) => id === app.drawTool?.penId) ?? app.pens()[0]
  if (!pen) return null
  finer = []
  const edge = app.ruler && edgeAt(app.ruler, from)
  const stroke: InkStroke = { tool: pen.tool, color: pen.color, width: pen.width, points: [] }
  const line: Line = { stroke, started: performance.now(), edge }
  addPoint(app, line, from, null)
  return {
    type: 'objInk',
    move(point) {
      follow(app, line, point)
      app.grid.invalidate()
    },
    up() {
      store(app, line)
      app.grid.invalidate()
    },
    paint: on =>
      paintOnSheet(on, context => {
        paintOnDark(app.options.darkCells)
        paintStroke(context, stroke)
        paintOnDark(false)
      }),
  }
}
