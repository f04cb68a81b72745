// Scrolling repaints the sheet at every frame, but slicers and timelines stay the same meanwhile: the grid copies a
// picture of each, which is painted again when something that shows in it has changed.

import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { Slicer, Timeline } from '../../../engine/workbook/pivot-records.ts'
import type { App } from '../../app.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { lookStamp } from '../drawing/paint/theme.ts'
import { slicerModelOf, timelineModelOf } from './state.ts'

interface Picture {
  readonly from: readonly unknown[]
  readonly canvas: OffscreenCanvas
}

/** By the `src` of a record, which copies of it for a preview share. */
const pictures = new WeakMap<object, Picture>()

/** Larger ones are painted each time. */
const MOST_PIXELS = 4_000_000

/** Everything that the look of a slicer or timeline depends on. */
function looksBy(app: App, o: Slicer | Timeline, scale: number, density: number): unknown[] {
  const { _slicerPreview, _tlPreview, slicerFocus, selObjs, wb } = app
  const model = o.kind === 'slicer' ? slicerModelOf(app, o) : timelineModelOf(app, o)
  const own = o.kind === 'slicer' ? [o.cols, o.btnH, o.multi, o.noHeader, o.noDataLook] : [o.level]
  return [
    ...[model, scale, density, lookStamp(), wb.theme.colors, o.w, o.h, o.caption, o.style, ...own],
    ...[app._slicerScroll.get(o.id), app._tlScrolled.has(o.id)],
    _slicerPreview?.id === o.id && _slicerPreview,
    _tlPreview?.id === o.id && _tlPreview,
    slicerFocus?.id === o.id && selObjs.includes(o.id) && slicerFocus,
  ]
}

/** Paints onto the grid at a place; `paint` makes a new picture where the last one no longer fits. */
export function paintKept(
  app: App,
  o: Slicer | Timeline,
  { x, y, w, h }: Box,
  scale: number,
  paint: (context: PaintContext, box: Box) => void,
): void {
  const { ctx } = app.grid
  const density = ctx.getTransform().a || 1
  const [width, height] = [Math.round(w * density), Math.round(h * density)]
  if (width * height > MOST_PIXELS || width < 1 || height < 1) {
    paint(ctx, { x, y, w, h })
    return
  }
  const from = looksBy(app, o, scale, density)
  const key = o.src ?? o
  let picture = pictures.get(key)
  if (picture?.from.length !== from.length || from.some((value, i) => value !== picture!.from[i])) {
    const canvas = new OffscreenCanvas(width, height)
    // Without transparency letters are drawn at their sharpest.
    const context = canvas.getContext('2d', { alpha: false })!
    context.scale(density, density)
    paint(context, { x: 0, y: 0, w: width / density, h: height / density })
    pictures.set(key, (picture = { from, canvas }))
  }
  const [left, top] = [Math.round(x * density) / density, Math.round(y * density) / density]
  ctx.drawImage(picture.canvas, left, top, width / density, height / density)
}
