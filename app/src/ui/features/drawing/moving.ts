// Moving, resizing, turning and cropping the selected objects with the mouse. They show at their new place, with lines
// where they fall into line with something, and letting go makes one change.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { around } from '../../../engine/drawing/shape/boxes.ts'
import { cropOf } from '../../../engine/drawing/shape/crop.ts'
import { between, endsOf, type Placement, placementOf } from '../../../engine/drawing/shape/placement.ts'
import { renew } from '../../../engine/drawing/ties.ts'
import { newId } from '../../../engine/edit/objects/adding.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import { bringLines, type Hold, holdOf, offerAt, tieEnd } from './connecting.ts'
import { dragFrom, onSheet } from './dragging.ts'
import { type Handle, isLineObject } from './frames.ts'
import { turnOf } from './kinds.ts'
import { addAll } from './objects.ts'
import {
  applyPlacement,
  cropped,
  fallIntoLine,
  type Guide,
  NOTHING_CUT,
  pulled,
  straight,
  turnedBy,
} from './reframing.ts'
import { placeOf, sheetPoint, shown } from './scene.ts'

/** Pixels from which edges are drawn into line. */
const REACH = 4

/** The selected objects in the hand. */
interface Held {
  /** Where the mouse was pressed on the sheet. */
  from: Point
  /** Frames at the press, by id. */
  starts: Map<string, Placement>
  /** Frames as letting go would leave them; null until the mouse has moved. */
  frames: Map<string, Placement> | null
  copies: boolean
  guides: readonly Guide[]
}

const smallestOf = (o: DrawingObject): number => (isLineObject(o) ? 0 : 1)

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

function previewMove(app: App, held: Held, at: Point, event: MouseEvent): void {
  const { grid, sheet } = app
  let [dx, dy] = [at.x - held.from.x, at.y - held.from.y]
  if (event.shiftKey) [dx, dy] = Math.abs(dx) > Math.abs(dy) ? [dx, 0] : [0, dy]
  const moved = [...held.starts.values()].map(start =>
    around({ ...start, x: start.x + dx, y: start.y + dy }, start.rot),
  )
  const [first] = moved
  held.guides = []
  if (first && moved.length === 1) {
    const line = fallIntoLine(first, neighbours(app, held, event))
    if (!(event.shiftKey && dx === 0)) dx += line.dx
    if (!(event.shiftKey && dy === 0)) dy += line.dy
    held.guides = line.guides
  }
  held.copies = event.ctrlKey || event.metaKey
  held.frames = new Map([...held.starts].map(([id, start]) => [id, { ...start, x: start.x + dx, y: start.y + dy }]))
  if (!held.copies) bringLines(app, held.frames)
  grid.canvas.style.cursor = held.copies ? 'copy' : 'move'
  if (sheet !== grid.sheet) held.frames = null
}

/** What a drag falls into line with: other objects that show and, unless it is turned off, the cells. */
function neighbours(app: App, held: Held, event: MouseEvent): Parameters<typeof fallIntoLine>[1] {
  const { grid, sheet, settings } = app
  const others = shown(grid).flatMap(drawing => {
    if (held.starts.has(drawing.o.id) || held.frames?.has(drawing.o.id)) return []
    return [{ o: drawing.o as DrawingObject, box: around(placeOf(sheet, drawing.o), turnOf(drawing.o)) }]
  })
  const cells = (settings.snapGrid !== false) !== event.altKey
  return { sheet, others, cells, reach: REACH / grid.z }
}

function previewResize(app: App, held: Held, handle: Handle, at: Point, event: MouseEvent): void {
  const [id, start] = [...held.starts][0] ?? []
  const o = id === undefined ? null : app.findObj(id)
  if (!o || !start || id === undefined) return
  let to: Placement
  if (handle === 'rot') to = turnedBy(start, held.from, at, event.shiftKey)
  else if (handle === 'p1' || handle === 'p2') {
    const [first, last] = endsOf(start)
    const fixed = handle === 'p1' ? last : first
    app.lineOffer = offerAt(app.grid, at)
    const moving = holdOf(app.lineOffer)?.at ?? (event.shiftKey ? straight(fixed, at) : at)
    to = handle === 'p1' ? between(moving, fixed) : between(fixed, moving)
  } else {
    const options = { keep: (o.lockAspect === true) !== event.shiftKey, centred: event.ctrlKey || event.metaKey }
    to = pulled(start, handle, at, options)
    held.guides = []
    if (start.rot === 0 && !options.keep && !options.centred) {
      const line = fallIntoLine({ x: at.x, y: at.y, w: 0, h: 0 }, neighbours(app, held, event))
      to = pulled(start, handle, { x: at.x + line.dx, y: at.y + line.dy }, options)
      const moves = { x: handle !== 1 && handle !== 5, y: handle !== 3 && handle !== 7 }
      held.guides = line.guides.filter(({ axis }) => moves[axis])
    }
  }
  held.frames = new Map([[id, to]])
  bringLines(app, held.frames)
}

/** Moves a side or corner of the picture that is being cropped. */
function previewCrop(app: App, held: Held, handle: number, at: Point): void {
  const o = app.cropped()
  const start = o && held.starts.get(o.id)
  if (start) held.frames = new Map([[o.id, cropped({ ...start, crop: cropOf(o) ?? NOTHING_CUT }, handle, at)]])
}

/** Gives the selected objects the frames that a drag previewed. */
function place(
  app: App,
  label: string,
  frames: ReadonlyMap<string, Placement>,
  change?: (o: DrawingObject) => void,
): void {
  if (app.drawingsLocked(app.selectedObjs())) return
  app.drawingAct(label, () => {
    for (const o of app.selectedObjs()) {
      const to = frames.get(o.id)
      if (to) applyPlacement(app.sheet, o, to, smallestOf(o))
      change?.(o)
    }
  })
}

/** Puts copies of the selected objects where a drag previewed them, and selects those. */
function placeCopies(app: App, frames: ReadonlyMap<string, Placement>): void {
  const selected = app.selectedObjs()
  if (app.drawingsLocked(selected)) return
  const added = selected.map(copyOf)
  renew(added, newId)
  app.drawingAct('Copy', () => {
    for (const [i, o] of added.entries()) {
      const to = frames.get(selected[i]!.id)
      if (to) applyPlacement(app.sheet, o, to, smallestOf(o))
    }
    addAll(app.sheet, added)
  })
  app.selectObjs(added.map(({ id }) => id))
}

const tiedAt =
  (handle: Handle, hold: Hold | null) =>
  (o: DrawingObject): void => {
    if (o.kind === 'shape' && (handle === 'p1' || handle === 'p2')) tieEnd(o, handle === 'p1' ? 'from' : 'to', hold)
  }

/** The drag of what is selected. Its frames are read from what the steps preview. */
function hold(
  app: App,
  type: ObjectDrag['type'],
  pressed: Point,
  steps: {
    preview(held: Held, at: Point, event: MouseEvent): void
    finish(held: Held, frames: Map<string, Placement>): void
    click?: () => void
  },
): ObjectDrag {
  const { sheet, grid } = app
  const held: Held = {
    from: sheetPoint(grid, pressed),
    starts: new Map(app.selectedObjs().map(o => [o.id, placementOf(o, placeOf(sheet, o))])),
    frames: null,
    copies: false,
    guides: [],
  }
  const drag = dragFrom(app, pressed, {
    type,
    preview(at, event) {
      steps.preview(held, at, event)
      drag.frames = held.frames
      drag.copies = held.copies
    },
    finish() {
      if (held.frames) steps.finish(held, held.frames)
    },
    click: () => steps.click?.(),
    paint: on => paintGuides(on, held.guides),
  })
  return drag
}

/** Moves the selected objects; `click` is what a press means that did not move them. */
export const moveDrag = (app: App, pressed: Point, click?: () => void): ObjectDrag =>
  hold(app, 'objMove', pressed, {
    preview: (held, at, event) => previewMove(app, held, at, event),
    finish: ({ copies }, frames) => (copies ? placeCopies(app, frames) : place(app, 'Move', frames)),
    ...(click && { click }),
  })

/** Pulls a handle of the selected object. */
export const resizeDrag = (app: App, handle: Handle, pressed: Point): ObjectDrag =>
  hold(app, 'objResize', pressed, {
    preview: (held, at, event) => previewResize(app, held, handle, handle === 'rot' ? at : onSheet(at), event),
    finish: (_, frames) =>
      place(app, handle === 'rot' ? 'Rotate' : 'Resize', frames, tiedAt(handle, holdOf(app.lineOffer))),
  })

/** Pulls a handle of the picture that is being cropped. */
export const cropDrag = (app: App, handle: number, pressed: Point): ObjectDrag =>
  hold(app, 'objCrop', pressed, {
    preview: (held, at) => previewCrop(app, held, handle, at),
    finish: (_, frames) => place(app, 'Crop', frames),
  })
