// Drawing on the sheet with pens, erasers and the lasso. A line is ink of its own, but one that follows the last at
// once and beside it joins it, so that a written word is one object. What an eraser takes away or a pen draws shows at
// once; letting go makes the one change.

import { recognize } from '../../../engine/drawing/ink/recognize.ts'
import { boundsOf, meets, withoutCircle } from '../../../engine/drawing/ink/strokes.ts'
import type { InkObject, InkStroke, ShapeObject } from '../../../engine/drawing/records.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import { inOrder, nextZ, objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { anchorAt } from '../../sheet/anchors.ts'
import type { Grid, GridDrag, Point } from '../../sheet/grid/index.ts'
import { toast } from '../../widgets/index.ts'
import type { DrawTool } from '../../window/seams/drawing.ts'
import { besideCells } from '../../window/undo/index.ts'
import { freeName, newId } from '../drawing/objects.ts'
import { paintStroke } from '../drawing/paint/ink.ts'
import { paintOnDark } from '../drawing/paint/theme.ts'
import { placeOf, sheetPoint } from '../drawing/scene.ts'
import { edgeAt, isOnRuler, ontoEdge, paintRuler, type Ruler } from './ruler.ts'

/** Milliseconds after a line in which the next one joins it, and how near it must begin, in pixels at 100% zoom. */
const JOIN_TIME = 1000
const JOIN_REACH = 40
/** Radius of the erasers on the canvas. */
const ERASER = 9
/** Points nearer than this to the last one say nothing. */
const NEAR = 0.7

type PenDrag = {
  type: 'objInk'
  stroke: InkStroke
  started: number
  edge: 1 | -1 | null
  [field: string]: unknown
}
type EraserDrag = { type: 'objErase'; whole: boolean; last: Point; [field: string]: unknown }
type LassoDrag = { type: 'objLasso'; points: Point[]; [field: string]: unknown }
type RulerDrag = { type: 'objRuler'; from: Point; ruler: Ruler; [field: string]: unknown }
type InkDrag = PenDrag | EraserDrag | LassoDrag | RulerDrag

const TYPES = new Set(['objInk', 'objErase', 'objLasso', 'objRuler'])
const isInkDrag = (drag: GridDrag | null): drag is InkDrag => drag !== null && TYPES.has(drag.type)

const state: {
  drawTool: DrawTool | null
  lastDrawTool: DrawTool | null
  ruler: Ruler | null
  inkToShape: boolean
  lastInk: { id: string; uid: number; time: number } | null
} = { drawTool: null, lastDrawTool: null, ruler: null, inkToShape: false, lastInk: null }

const isPen = (tool: DrawTool['tool'] | undefined): tool is InkStroke['tool'] =>
  tool === 'pen' || tool === 'pencil' || tool === 'highlighter'

const inkOf = (app: App): InkObject[] =>
  objectsOf(app.sheet).filter((o): o is InkObject => o.kind === 'ink' && !o.hidden && Array.isArray(o.strokes))

// ---- points ----

/** What the pointer did since the last event of the mouse: more places than that, and how hard a pen was pressed. */
let finer: { x: number; y: number; pressure: number | null }[] = []

/** Collects the fine movements of pens and quick mice; once per window. */
function followPointer(app: App): void {
  app.grid.canvas.addEventListener('pointermove', event => {
    if (app.grid.drag?.type !== 'objInk') return
    const { left, top } = app.grid.canvas.getBoundingClientRect()
    const events = event.getCoalescedEvents?.() ?? []
    for (const { clientX, clientY, pressure, pointerType } of events.length > 0 ? events : [event]) {
      finer.push({ x: clientX - left, y: clientY - top, pressure: pointerType === 'pen' ? pressure : null })
    }
  })
}

function addPoint(app: App, drag: PenDrag, point: Point, pressure: number | null): void {
  const { ruler, grid } = app
  const { stroke } = drag
  const { x, y } = sheetPoint(grid, ruler && drag.edge ? ontoEdge(ruler, drag.edge, point) : point)
  const [lastX, lastY] = stroke.points.slice(-2) as [number?, number?]
  if (lastX !== undefined && lastY !== undefined && Math.hypot(x - lastX, y - lastY) < NEAR) return
  stroke.points.push(Math.round(x * 10) / 10, Math.round(y * 10) / 10)
  if (pressure !== null) {
    stroke.pressures ??= []
    stroke.pressures.push(Math.round(pressure * 100) / 100)
  }
}

// ---- pens ----

function startStroke(app: App, point: Point): PenDrag | null {
  const pen = app.pens().find(({ id }) => id === app.drawTool?.penId) ?? app.pens()[0]
  if (!pen) return null
  finer = []
  const edge = app.ruler && edgeAt(app.ruler, point)
  const stroke: InkStroke = { tool: pen.tool, color: pen.color, width: pen.width, points: [] }
  const drag: PenDrag = { type: 'objInk', stroke, started: performance.now(), edge }
  addPoint(app, drag, point, null)
  return drag
}

/** Ink around strokes that lie in pixels of the sheet. */
function inkAround(app: App, strokes: readonly InkStroke[]): Omit<InkObject, 'id'> & { kind: 'ink' } {
  const bounds = boundsOf(strokes)
  const rim = Math.max(...strokes.map(({ width }) => width)) / 2 + 1
  const x = Math.max(0, Math.floor(bounds.x - rim))
  const y = Math.max(0, Math.floor(bounds.y - rim))
  const w = Math.ceil(bounds.x + bounds.w + rim) - x
  const h = Math.ceil(bounds.y + bounds.h + rim) - y
  return {
    kind: 'ink',
    anchor: anchorAt(app.sheet, x, y),
    w,
    h,
    iw: w,
    ih: h,
    strokes: strokes.map(stroke => ({ ...stroke, points: stroke.points.map((at, i) => at - (i % 2 === 0 ? x : y)) })),
  }
}

/** Strokes of an ink object in pixels of the sheet. */
function onSheet(app: App, ink: InkObject): InkStroke[] {
  const { x, y, w, h } = placeOf(app.sheet, ink)
  const [across, down] = [ink.iw > 0 ? w / ink.iw : 1, ink.ih > 0 ? h / ink.ih : 1]
  return ink.strokes.map(stroke => ({
    ...stroke,
    points: stroke.points.map((at, i) => (i % 2 === 0 ? x + at * across : y + at * down)),
  }))
}

const near = (a: Box, b: Box, reach: number): boolean =>
  a.x - reach < b.x + b.w && b.x - reach < a.x + a.w && a.y - reach < b.y + b.h && b.y - reach < a.y + a.h

/** The ink that a new stroke goes on with. */
function joined(app: App, { stroke, started }: PenDrag): InkObject | null {
  const { lastInk, sheet } = app
  if (!lastInk || lastInk.uid !== sheet.uid || started - lastInk.time > JOIN_TIME) return null
  const ink = app.findObj(lastInk.id)
  if (ink?.kind !== 'ink' || ink.rot || ink.flipH || ink.flipV || ink.hidden) return null
  const [first] = ink.strokes
  if (first?.tool !== stroke.tool || first.color !== stroke.color) return null
  return near(placeOf(sheet, ink), boundsOf([stroke]), JOIN_REACH) ? ink : null
}

function storeShape(app: App, { stroke }: PenDrag): boolean {
  const found = app.inkToShape ? recognize(stroke.points) : null
  if (!found) return false
  const { sheet } = app
  const { shape, box, flips } = found
  const o: ShapeObject = {
    id: newId(),
    kind: 'shape',
    shape,
    name: freeName(sheet, 'Shape'),
    anchor: anchorAt(sheet, box.x, box.y),
    w: Math.round(box.w),
    h: Math.round(box.h),
    fill: null,
    line: stroke.color,
    lineW: Math.round(stroke.width * 75) / 100,
    ...flips,
  }
  app.act('Ink to Shape', besideCells(sheet), () => {
    o.z = nextZ(sheet)
    objectsOf(sheet).push(o)
  })
  return true
}

function storeStroke(app: App, drag: PenDrag): void {
  const { sheet } = app
  const { stroke } = drag
  stroke.duration = Math.round(performance.now() - drag.started)
  // A mouse that takes over from a pen in the middle of a line has no pressure.
  if (stroke.pressures && stroke.pressures.length !== stroke.points.length / 2) {
    if (stroke.pressures.length === stroke.points.length / 2 - 1) stroke.pressures.unshift(stroke.pressures[0]!)
    else delete stroke.pressures
  }
  if (storeShape(app, drag)) return
  const before = joined(app, drag)
  let id = before?.id ?? newId()
  app.act('Draw', besideCells(sheet), () => {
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

// ---- erasers ----

/** Takes away what the eraser touches at a point, in the preview of its drag. */
function erase(app: App, { whole }: EraserDrag, point: Point): void {
  const { grid, sheet } = app
  const at = sheetPoint(grid, point)
  const reach = ERASER / grid.z
  const preview = new Map(app.objPreview)
  for (const own of inkOf(app)) {
    const ink = preview.has(own.id) ? preview.get(own.id) : own
    if (ink?.kind !== 'ink' || own.rot || !near(placeOf(sheet, own), { ...at, w: 0, h: 0 }, reach)) continue
    const place = placeOf(sheet, own)
    const [across, down] = [place.w > 0 ? ink.iw / place.w : 1, place.h > 0 ? ink.ih / place.h : 1]
    const x = (own.flipH ? place.x + place.w - at.x : at.x - place.x) * across
    const y = (own.flipV ? place.y + place.h - at.y : at.y - place.y) * down
    const left = ink.strokes.flatMap(stroke => {
      if (!whole) return withoutCircle(stroke, x, y, reach * across)
      return meets(stroke, x, y, reach * across) ? [] : [stroke]
    })
    if (left.length === ink.strokes.length && left.every((stroke, i) => stroke === ink.strokes[i])) continue
    preview.set(own.id, left.length > 0 ? { ...ink, strokes: left } : null)
  }
  app.objPreview = preview
}

/** Takes away what the eraser touches on its way to a point: a quick mouse tells few of the places on it. */
function eraseTo(app: App, drag: EraserDrag, { x, y }: Point): void {
  const [dx, dy] = [x - drag.last.x, y - drag.last.y]
  const steps = Math.max(1, Math.ceil(Math.hypot(dx, dy) / (ERASER / 2)))
  for (let i = 1; i <= steps; i++) {
    erase(app, drag, { x: drag.last.x + (dx * i) / steps, y: drag.last.y + (dy * i) / steps })
  }
  drag.last = { x, y }
}

function finishErasing(app: App): void {
  const preview = app.objPreview
  app.objPreview = null
  if (!preview || preview.size === 0) return
  const { sheet } = app
  app.act('Erase', besideCells(sheet), () => {
    for (const [id, left] of preview) {
      const ink = app.findObj(id)
      if (ink?.kind === 'ink' && left?.kind === 'ink') ink.strokes = left.strokes
    }
    sheet.objects = sheet.objects.filter(({ id }) => preview.get(id) !== null)
  })
}

// ---- lasso ----

const isInside = (points: readonly Point[], { x, y }: Point): boolean => {
  let inside = false
  for (const [i, a] of points.entries()) {
    const b = points.at(i - 1)!
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside
  }
  return inside
}

/** Selects the ink of which most lies inside the lasso. */
function finishLasso(app: App, { points }: LassoDrag): void {
  const found = inkOf(app).filter(ink => {
    const own = onSheet(app, ink).flatMap(({ points: list }) =>
      Array.from({ length: list.length / 2 }, (_, i) => ({ x: list[2 * i]!, y: list[2 * i + 1]! })),
    )
    return own.filter(point => isInside(points, point)).length > own.length * 0.6
  })
  app.selectObjs(found.map(({ id }) => id))
}

// ---- what shows ----

/** A round cursor as large as what the tool draws or takes away. */
function cursorFor(app: App, { tool, penId }: DrawTool): string {
  if (tool === 'lasso') return 'crosshair'
  const pen = app.pens().find(({ id }) => id === penId)
  const size = isPen(tool) ? Math.max(4, Math.min(60, (pen?.width ?? 2) * app.grid.z)) : 2 * ERASER
  const side = Math.ceil(size) + 6
  const look = isPen(tool) ? `fill="${pen?.color ?? '#000000'}"` : 'fill="white" fill-opacity="0.7"'
  const circle = `<circle cx="${side / 2}" cy="${side / 2}" r="${size / 2}" ${look} stroke="#808590"/>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}">${circle}</svg>`
  const middle = Math.round(side / 2)
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}") ${middle} ${middle}, crosshair`
}

function paintDrag(app: App, grid: Grid): void {
  const { ctx, drag, z } = grid
  if (!isInkDrag(drag)) return
  const zero = sheetPoint(grid, { x: 0, y: 0 })
  ctx.save()
  ctx.scale(z, z)
  ctx.translate(-zero.x, -zero.y)
  if (drag.type === 'objInk') {
    paintOnDark(app.options.darkCells)
    paintStroke(ctx, drag.stroke)
    paintOnDark(false)
  }
  if (drag.type === 'objLasso') {
    ctx.beginPath()
    for (const { x, y } of drag.points) ctx.lineTo(x, y)
    ctx.strokeStyle = '#e8772e'
    ctx.lineWidth = 1.5 / z
    ctx.setLineDash([4 / z, 3 / z])
    ctx.stroke()
  }
  ctx.restore()
}

// ---- replay ----

const POINT_TIME = 6
const SHORTEST = 1500
const LONGEST = 8000

/** An ink object with the first points of its strokes. */
function begun(ink: InkObject, count: number): InkObject | null {
  const strokes: InkStroke[] = []
  for (const stroke of ink.strokes) {
    if (count <= 0) break
    const points = stroke.points.slice(0, 2 * count)
    const pressures = stroke.pressures?.slice(0, count)
    strokes.push({ ...stroke, points, ...(pressures && { pressures }) })
    count -= stroke.points.length / 2
  }
  return strokes.length > 0 ? { ...ink, strokes } : null
}
const pointsIn = ({ strokes }: InkObject): number => strokes.reduce((sum, { points }) => sum + points.length / 2, 0)

const operations = {
  /**
   * The tool that the mouse draws with, the one used before, the ruler while it shows, whether drawn lines become
   * shapes, and the ink that the next line may join.
   */
  ...state,

  /** Takes up a tool, or puts it down when it is the current one. */
  setDrawTool(this: App, tool: DrawTool | null): void {
    if (this.editor.active && !this.editor.commit()) return
    const isSame = tool !== null && this.drawTool?.tool === tool.tool && this.drawTool.penId === tool.penId
    this.drawTool = isSame ? null : tool
    if (this.drawTool) this.lastDrawTool = this.drawTool
    if (this.drawTool?.tool !== 'lasso' && this.selObjs.length > 0) this.selectObjs([])
    this.leaveObjMode()
    this.showDrawTool()
    this.ribbon.render()
    this.grid.invalidate()
  },
  /** Gives the canvas the cursor of the current tool. */
  showDrawTool(this: App): void {
    const { canvas } = this.grid
    canvas.style.cursor = this.drawTool ? cursorFor(this, this.drawTool) : ''
    // A pen on a screen draws, and does not scroll.
    canvas.style.touchAction = this.drawTool ? 'none' : ''
  },
  /** Whether nothing may be drawn here; the user is told. */
  inkBlocked(this: App): boolean {
    return this.drawingsLocked()
  },
  toggleRuler(this: App): void {
    if (this.ruler) this.ruler = null
    else {
      const { W, H, hdrW, hdrH } = this.grid.layout ?? this.grid.computeLayout()
      this.ruler = { x: (W + hdrW) / 2, y: (H + hdrH) / 2, angle: 315 }
      const [pen] = this.pens()
      if (!this.drawTool && pen) this.setDrawTool(this.lastDrawTool ?? { tool: pen.tool, penId: pen.id })
      toast(
        'Turn the ruler with the mouse wheel over it (Shift for 15°), and drag it to move it. Draw along its edge for a straight line.',
        6000,
      )
    }
    this.ribbon.render()
    this.grid.invalidate()
  },
  /** Draws the sheet's ink again, line by line. */
  inkReplay(this: App): void {
    const all = inOrder(this.sheet).flatMap(({ o }) => inkOf(this).filter(ink => ink.id === o.id))
    const total = all.reduce((sum, ink) => sum + pointsIn(ink), 0)
    if (total === 0) {
      toast('There is no ink on this sheet to replay.')
      return
    }
    const time = Math.min(LONGEST, Math.max(SHORTEST, total * POINT_TIME))
    const start = performance.now()
    const { sheet } = this
    const show = (): void => {
      const share = (performance.now() - start) / time
      // Anything that the user does meanwhile ends it.
      const isOver = share >= 1 || this.sheet !== sheet || this.grid.drag !== null
      let left = Math.ceil(total * share)
      this.objPreview = isOver
        ? null
        : new Map(
            all.map(ink => {
              const now = begun(ink, left)
              left -= pointsIn(ink)
              return [ink.id, now]
            }),
          )
      this.grid.invalidate()
      if (!isOver) requestAnimationFrame(show)
    }
    show()
  },
}
type InkTools = typeof operations
declare module '../../app.ts' {
  interface App extends InkTools {}
}

/** The drag that a press starts while a tool is on; undefined when the press means something else. */
function press(app: App, tool: DrawTool, point: Point): InkDrag | null | undefined {
  if (tool.tool === 'lasso') {
    const hit = app.drawingHit(point.x, point.y)
    if (hit?.k === 'obj' && app.selObjs.includes(hit.o.id)) return undefined
    return { type: 'objLasso', points: [sheetPoint(app.grid, point)] }
  }
  if (app.inkBlocked()) return null
  if (isPen(tool.tool)) return startStroke(app, point)
  const drag: EraserDrag = { type: 'objErase', whole: tool.tool === 'eraser', last: point }
  eraseTo(app, drag, point)
  return drag
}

export function installInkTools(app: typeof App): void {
  extend(app, operations)

  wrap(
    app,
    'objMouseDown',
    previous =>
      function (point, event) {
        const { grid, ruler, drawTool } = this
        const { hdrW, hdrH } = grid.layout ?? grid.computeLayout()
        if (point.x < hdrW || point.y < hdrH) return previous.call(this, point, event)
        if (ruler && isOnRuler(ruler, point)) {
          const drag: RulerDrag = { type: 'objRuler', from: point, ruler }
          grid.drag = drag
          return true
        }
        const drag = drawTool ? press(this, drawTool, point) : undefined
        if (drag === undefined) return previous.call(this, point, event)
        grid.drag = drag
        grid.invalidate()
        return true
      },
  )
  wrap(
    app,
    'objDragMove',
    previous =>
      function (drag, point, event) {
        if (!isInkDrag(drag)) {
          previous.call(this, drag, point, event)
          return
        }
        if (drag.type === 'objInk') {
          const places = finer.length > 0 ? finer : [{ ...point, pressure: null }]
          finer = []
          for (const { pressure, ...at } of places) addPoint(this, drag, at, pressure)
        } else if (drag.type === 'objErase') eraseTo(this, drag, point)
        else if (drag.type === 'objLasso') drag.points.push(sheetPoint(this.grid, point))
        else {
          const { x, y } = drag.ruler
          this.ruler = { ...(this.ruler ?? drag.ruler), x: x + point.x - drag.from.x, y: y + point.y - drag.from.y }
        }
        this.grid.invalidate()
      },
  )
  wrap(
    app,
    'objDragUp',
    previous =>
      function (drag, event) {
        if (!isInkDrag(drag)) {
          previous.call(this, drag, event)
          if (this.drawTool) this.showDrawTool()
          return
        }
        if (drag.type === 'objInk') storeStroke(this, drag)
        if (drag.type === 'objErase') finishErasing(this)
        if (drag.type === 'objLasso') finishLasso(this, drag)
        this.grid.invalidate()
      },
  )
  wrap(
    app,
    'objHover',
    previous =>
      function (point) {
        const { grid, ruler, drawTool } = this
        const { hdrW, hdrH } = grid.layout ?? grid.computeLayout()
        const onCells = point.x >= hdrW && point.y >= hdrH
        if (onCells && ruler && isOnRuler(ruler, point)) {
          grid.canvas.style.cursor = 'move'
          this.hideNote()
          return true
        }
        const hit = drawTool?.tool === 'lasso' ? this.drawingHit(point.x, point.y) : null
        if (!drawTool || !onCells || (hit && this.selObjs.includes(hit.o.id))) return previous.call(this, point)
        this.showDrawTool()
        this.hideNote()
        return true
      },
  )
  wrap(
    app,
    'drawDrawings',
    previous =>
      function (grid) {
        previous.call(this, grid)
        if (this.capturing) return
        paintDrag(this, grid)
        if (this.ruler) paintRuler(grid.ctx, this.ruler)
      },
  )
  wrap(
    app,
    'objWheel',
    previous =>
      function (point, event) {
        const { ruler } = this
        if (!ruler || !isOnRuler(ruler, point)) return previous.call(this, point, event)
        const step = Math.sign(event.deltaY || event.deltaX) * (event.shiftKey ? 15 : 1)
        this.ruler = { ...ruler, angle: (ruler.angle + step + 360) % 360 }
        this.grid.invalidate()
        return true
      },
  )
  wrap(
    app,
    'bindKeys',
    previous =>
      function () {
        previous.call(this)
        followPointer(this)
      },
  )
}
