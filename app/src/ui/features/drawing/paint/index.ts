// Paints a chart or object on any canvas: the sheet, paper, saved pictures and thumbnails. Whatever a record holds,
// painting it must not fail.
import type { Drawn } from '../../../../engine/drawing/records.ts'
import type { Box } from '../../../../engine/drawing/shape/boxes.ts'
import { kindOf, type Viewer } from '../kinds.ts'

type Context = CanvasRenderingContext2D

/** Records that could not be painted: told once, not at every frame. */
const failed = new WeakSet<Drawn>()

/**
 * Paints a drawing into the box that its frame has before it is turned, in pixels of the context; `scale` is how many
 * of them make a pixel at 100% zoom.
 */
export function drawObject(ctx: Context, o: Drawn, box: Box, scale: number, viewer: Viewer): void {
  if (o.hidden) return
  const kind = kindOf(o)
  ctx.save()
  try {
    if (kind.turns) {
      const [w, h] = [box.w / scale, box.h / scale]
      ctx.translate(box.x + box.w / 2, box.y + box.h / 2)
      if (o.rot) ctx.rotate((Number(o.rot) * Math.PI) / 180)
      ctx.scale(o.flipH ? -scale : scale, o.flipV ? -scale : scale)
      ctx.translate(-w / 2, -h / 2)
      kind.paint(ctx, o, { x: 0, y: 0, w, h }, 1, viewer)
    } else kind.paint(ctx, o, box, scale, viewer)
  } catch (failure) {
    if (!failed.has(o)) console.error(failure)
    failed.add(o)
  } finally {
    ctx.restore()
  }
}
