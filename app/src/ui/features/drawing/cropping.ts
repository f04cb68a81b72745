// Cropping: the whole picture shows, dimmed where it is cut off, and black handles on the frame's
// corners and sides move the cut. The picture stays in its place meanwhile. Arrow keys move the handle
// that was used last or chosen with Tab.
import type { DrawingObject, Drawn, PictureObject } from '../../../engine/drawing/records.ts'
import { type Box, centreOf, turn } from '../../../engine/drawing/shape/boxes.ts'
import { cropOf, mirrored, wholeBox } from '../../../engine/drawing/shape/crop.ts'
import { type Placement, placementOf } from '../../../engine/drawing/shape/placement.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { ARROWS, type Press } from '../../sheet/keys/press.ts'
import { endHint, showHint } from '../../widgets/index.ts'
import { say } from '../../widgets/spoken.ts'
import { handlesOf } from './frames.ts'
import { drawObject } from './paint/index.ts'
import { applyPlacement, cropped, NOTHING_CUT, uncropped } from './reframing.ts'
import { placeOf } from './scene.ts'

type Context = CanvasRenderingContext2D

/** Handles by their names, clockwise from the top left. */
const HANDLES = [
  'Top left corner',
  'Top',
  'Top right corner',
  'Right',
  'Bottom right corner',
  'Bottom',
  'Bottom left corner',
  'Left',
]

/** Pixels that an arrow key moves a side, and with Ctrl. */
const STEP = 8
const SMALL_STEP = 1

const ACCENT = '#e8772e'
/** Length of a handle's bars. */
const BAR = 16

/** The handles of a frame before it is turned; those between the corners only where there is room. */
export const cropHandlesOf = (box: Box): (Point & { handle: number })[] =>
  handlesOf(box)
    .map((point, handle) => ({ ...point, handle }))
    .filter(({ handle }) => handle % 2 === 0 || (handle % 4 === 1 ? box.w : box.h) >= 4.5 * BAR)

/** Draws the handles as angles in the corners and bars on the sides. */
function paintHandles(ctx: Context, box: Box, chosen: number | null): void {
  const [across, down] = [Math.min(BAR, box.w / 3), Math.min(BAR, box.h / 3)]
  for (const { x, y, handle } of cropHandlesOf(box)) {
    const path = new Path2D()
    if (handle % 2 === 0) {
      path.moveTo(x + (x > box.x ? -across : across), y)
      path.lineTo(x, y)
      path.lineTo(x, y + (y > box.y ? -down : down))
    } else if (handle % 4 === 1) {
      path.moveTo(x - across / 2, y)
      path.lineTo(x + across / 2, y)
    } else {
      path.moveTo(x, y - down / 2)
      path.lineTo(x, y + down / 2)
    }
    // The light rim keeps them apart from dark pictures.
    for (const [width, color] of [
      [7, '#ffffff'],
      [4, handle === chosen ? ACCENT : '#000000'],
    ] as const) {
      ctx.lineWidth = width
      ctx.strokeStyle = color
      ctx.stroke(path)
    }
  }
}

/** Paints what is cut off a picture whose frame is at a box of the canvas, and the handles that move the cut. */
export function paintCropping(app: App, ctx: Context, drawn: Drawn, box: Box, scale: number): void {
  if (drawn.kind !== 'pic') return
  const o = drawn as PictureObject
  const crop = cropOf(o)
  const whole = wholeBox(box, crop && mirrored(crop, o))
  const middle = centreOf(box)
  ctx.save()
  ctx.translate(middle.x, middle.y)
  ctx.rotate(((o.rot ?? 0) * Math.PI) / 180)
  ctx.translate(-middle.x, -middle.y)
  ctx.setLineDash([])
  ctx.lineCap = 'square'
  ctx.lineJoin = 'miter'
  if (crop) {
    const outside = new Path2D()
    outside.rect(whole.x, whole.y, whole.w, whole.h)
    outside.rect(box.x, box.y, box.w, box.h)
    ctx.save()
    ctx.clip(outside, 'evenodd')
    const all: PictureObject = { ...o, crop: NOTHING_CUT, rot: 0, line: null, effects: {}, rounded: false }
    drawObject(ctx, all, whole, scale, { app, sheet: app.sheet })
    ctx.fillStyle = 'rgb(70 70 70 / 60%)'
    ctx.fillRect(whole.x, whole.y, whole.w, whole.h)
    ctx.restore()
  }
  ctx.lineWidth = 1
  ctx.strokeStyle = '#000000'
  ctx.strokeRect(box.x, box.y, box.w, box.h)
  paintHandles(ctx, box, app.cropping?.handle ?? null)
  ctx.restore()
}

/** The frame of a picture on its sheet with what is cut off. */
const croppingOf = (app: App, o: DrawingObject): Placement & { crop: typeof NOTHING_CUT } => ({
  ...placementOf(o, placeOf(app.sheet, o)),
  crop: cropOf(o) ?? NOTHING_CUT,
})

/** How much is cut off a picture, for screen readers. */
function cutText(o: DrawingObject): string {
  const crop = cropOf(o)
  const sides = crop ? Object.entries(crop).filter(([, share]) => share > 0) : []
  const texts = sides.map(([side, share]) => `${side} ${Math.round(share * 100)}%`)
  return texts.length > 0 ? `Cut off: ${texts.join(', ')}` : 'Nothing is cut off'
}

const state: {
  /** The picture that is being cropped, and the handle that arrow keys move: the one used last. */
  cropping: { id: string; handle: number | null } | null
} = { cropping: null }

const operations = {
  ...state,

  /** Starts to crop the selected picture. */
  cropPicture(this: App): void {
    const o = this.selectedObjs().find(({ kind }) => kind === 'pic')
    if (!o || this.drawingsLocked([o])) return
    this.selectObjs([o.id])
    this.cropping = { id: o.id, handle: null }
    showHint('Drag the black handles to cut off parts of the picture. Press Enter when you are done.')
    this.grid.canvas.focus()
    this.grid.invalidate()
  },
  endCropping(this: App): void {
    if (!this.cropping) return
    this.cropping = null
    endHint()
    this.grid.canvas.style.cursor = ''
    this.grid.invalidate()
  },
  /** The picture that is being cropped. */
  cropped(this: App): DrawingObject | null {
    const { cropping } = this
    const o = cropping && this.findObj(cropping.id)
    return o?.kind === 'pic' && !o.hidden ? o : null
  },
  /** Has the selected pictures show everything again; they stay where they are. */
  resetCrop(this: App): void {
    this.objAct('Reset Crop', o => {
      if (cropOf(o)) applyPlacement(this.sheet, o, uncropped(croppingOf(this, o)), 1)
    })
  },

  /** A key while a picture is being cropped; true when it had a meaning. */
  cropKey(this: App, { key, ctrl, shift, alt }: Press): boolean {
    const { cropping } = this
    const o = this.cropped()
    if (!cropping || !o || alt) return false
    if (key === 'Enter' || key === 'Escape') {
      this.endCropping()
      return true
    }
    if (key === 'Tab') {
      const { handle } = cropping
      const next = handle === null ? (shift ? 7 : 0) : (handle + (shift ? 7 : 1)) % 8
      this.cropping = { ...cropping, handle: next }
      say(this, HANDLES[next]!)
      this.grid.invalidate()
      return true
    }
    const arrow = ARROWS.get(key)
    if (!arrow) return false
    const handle = cropping.handle ?? 0
    this.cropping = { ...cropping, handle }
    const step = ctrl ? SMALL_STEP : STEP
    this.moveCrop(handle, arrow[1] * step, arrow[0] * step)
    return true
  },
  /** Moves a handle of the picture that is being cropped by pixels along its sides, at 100% zoom. */
  moveCrop(this: App, handle: number, dx: number, dy: number): void {
    this.objAct('Crop', o => {
      const start = croppingOf(this, o)
      const { x, y } = handlesOf(start)[handle]!
      const to = cropped(start, handle, turn({ x: x + dx, y: y + dy }, centreOf(start), start.rot))
      applyPlacement(this.sheet, o, to, 1)
    })
    const crop = this.cropped()
    if (crop) say(this, cutText(crop))
  },
}
type Cropping = typeof operations
declare module '../../app.ts' {
  interface App extends Cropping {}
}

export function installCropping(app: typeof App): void {
  extend(app, operations)
}
