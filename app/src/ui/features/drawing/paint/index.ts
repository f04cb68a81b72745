// Paints a drawing object on any canvas: the sheet, paper, saved pictures and thumbnails. Whatever a record holds,
// painting it must not fail.
import type { DrawingObject, FeatureObject } from '../../../../engine/drawing/records.ts'
import { type Box, membersOf } from '../../../../engine/drawing/shape/boxes.ts'
import { paintIcon } from '../icons/paint.ts'
import { paintInk } from './ink.ts'
import { paintPicture } from './picture.ts'
import { paintShape } from './shape.ts'
import { paintStandIn } from './stand-in.ts'

type Context = CanvasRenderingContext2D

/** Paints slicers, timelines and controls, which belong to other features. */
export type ExtraDraw = (context: Context, object: FeatureObject, box: Box, scale: number) => void
let extraDraw: ExtraDraw = paintStandIn
export function setExtraDraw(draw: ExtraDraw | null): void {
  extraDraw = draw ?? paintStandIn
}

export const isExtra = (o: DrawingObject): o is FeatureObject =>
  o.kind === 'slicer' || o.kind === 'timeline' || o.kind === 'control'

function paintKind(ctx: Context, o: DrawingObject, w: number, h: number, loaded?: () => void): void {
  switch (o.kind) {
    case 'shape':
      paintShape(ctx, o, w, h)
      break
    case 'pic':
      paintPicture(ctx, o, w, h, loaded)
      break
    case 'icon':
      paintIcon(ctx, o, w, h)
      break
    case 'ink':
      paintInk(ctx, o, w, h)
      break
    case 'group':
      for (const { o: member, box } of membersOf(o, w, h)) drawObject(ctx, member, box, 1, loaded)
      break
  }
}

/** Records that could not be painted: told once, not at every frame. */
const failed = new WeakSet<DrawingObject>()

/**
 * Paints an object into the box that its frame has before it is turned, in pixels of the context; `scale` is how many
 * of them make a pixel at 100% zoom. `loaded` is called once when a picture that is still loading can be painted.
 */
export function drawObject(ctx: Context, o: DrawingObject, box: Box, scale: number, loaded?: () => void): void {
  if (o.hidden) return
  ctx.save()
  try {
    if (isExtra(o)) {
      extraDraw(ctx, o, box, scale)
      return
    }
    const [w, h] = [box.w / scale, box.h / scale]
    ctx.translate(box.x + box.w / 2, box.y + box.h / 2)
    if (o.rot) ctx.rotate((o.rot * Math.PI) / 180)
    ctx.scale(o.flipH ? -scale : scale, o.flipV ? -scale : scale)
    ctx.translate(-w / 2, -h / 2)
    paintKind(ctx, o, w, h, loaded)
  } catch (failure) {
    if (!failed.has(o)) console.error(failure)
    failed.add(o)
  } finally {
    ctx.restore()
  }
}
