// Paints pictures. A photo has many more pixels than the sheet shows: the copy that fits is kept, since making it
// costs far more than painting it.
import type { PictureObject } from '../../../../engine/drawing/records.ts'
import { cropOf, wholeBox } from '../../../../engine/drawing/shape/crop.ts'
import type { PaintContext } from '../../../sheet/painting/context.ts'
import { imageFor, isUnreadable, takePixels } from '../../../sheet/painting/pictures.ts'
import type { Viewer } from '../kinds.ts'
import { underlay, useLine } from './shape.ts'

type Context = CanvasRenderingContext2D

/** Draws pictures from what they were made from, such as an equation: that is sharp at every size. */
export interface PictureSource {
  /** Whether a picture can be drawn that way now; else its pixels are shown. */
  canDraw(o: PictureObject): boolean
  /** Draws all of it in a size, from 0. */
  draw(context: PaintContext, o: PictureObject, w: number, h: number, viewer: Viewer): void
  /** A finer copy of one that can't, for a width in pixels of the display; null while its own pixels have to do. */
  finer(o: PictureObject, width: number, viewer: Viewer): CanvasImageSource | null
}
export let pictureSource: PictureSource = { canDraw: () => false, draw() {}, finer: () => null }
export function setPictureSource(source: PictureSource): void {
  pictureSource = source
}

/** Radius of rounded pictures, as a share of the shorter side. */
const ROUND = 0.16667

const copies = new WeakMap<HTMLImageElement, HTMLCanvasElement>()

/** The picture itself, or a smaller copy when it has over twice the pixels that are painted. */
function fitting(image: HTMLImageElement, w: number, h: number): CanvasImageSource {
  const { naturalWidth, naturalHeight } = image
  const pixels = takePixels(image)
  if (naturalWidth < 2 * w || naturalHeight < 2 * h || w * h > 16_000_000) {
    pixels?.close()
    return image
  }
  const [width, height] = [Math.max(1, Math.ceil(w)), Math.max(1, Math.ceil(h))]
  const known = copies.get(image)
  // While a picture is being resized its copy serves as long as it is sharp enough.
  if (known && known.width >= width && known.width <= 2 * width && known.height >= height) return known
  const copy = document.createElement('canvas')
  copy.width = width
  copy.height = height
  const context = copy.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(pixels ?? image, 0, 0, width, height)
  pixels?.close()
  copies.set(image, copy)
  return copy
}

/** The picture that covers a shape; null until it can be painted. `loaded` is called then. */
export function photoFor(
  ctx: Context,
  src: string | undefined,
  w: number,
  h: number,
  loaded?: () => void,
): CanvasImageSource | null {
  const image = src && imageFor(src, loaded)
  const { a, b } = ctx.getTransform()
  const scale = Math.hypot(a, b)
  return image ? fitting(image, w * scale, h * scale) : null
}

/** Stands for a picture that can't be shown. */
function paintMissing(ctx: Context, w: number, h: number): void {
  ctx.fillStyle = '#f1f2f4'
  ctx.fillRect(0, 0, w, h)
  ctx.strokeStyle = '#a9afb9'
  ctx.lineWidth = 1
  ctx.strokeRect(0.5, 0.5, w - 1, h - 1)
  const size = Math.min(16, w / 3, h / 3)
  ctx.beginPath()
  ctx.moveTo(w / 2 - size / 2, h / 2 - size / 2)
  ctx.lineTo(w / 2 + size / 2, h / 2 + size / 2)
  ctx.moveTo(w / 2 + size / 2, h / 2 - size / 2)
  ctx.lineTo(w / 2 - size / 2, h / 2 + size / 2)
  ctx.stroke()
}

/** Paints a picture into a frame of a size. */
export function paintPicture(ctx: Context, o: PictureObject, w: number, h: number, viewer: Viewer): void {
  const outline = new Path2D()
  if (o.rounded) outline.roundRect(0, 0, w, h, Math.min(w, h) * ROUND)
  else outline.rect(0, 0, w, h)
  const isDrawn = pictureSource.canDraw(o)
  const image = isDrawn ? null : imageFor(o.src, viewer.loaded)
  if (!image && !isDrawn) {
    if (!o.src || typeof o.src !== 'string' || isUnreadable(o.src)) paintMissing(ctx, w, h)
    return
  }
  if (o.effects) {
    underlay(ctx, o.effects, () => {
      ctx.fillStyle = '#ffffff'
      ctx.fill(outline)
    })
  }
  const { a, b } = ctx.getTransform()
  const scale = Math.hypot(a, b)
  const crop = cropOf(o)
  const whole = wholeBox({ x: 0, y: 0, w, h }, crop)
  ctx.save()
  if (o.rounded || crop) ctx.clip(outline)
  ctx.imageSmoothingQuality = 'high'
  if (image) {
    const pixels = pictureSource.finer(o, whole.w * scale, viewer) ?? fitting(image, whole.w * scale, whole.h * scale)
    ctx.drawImage(pixels, whole.x, whole.y, whole.w, whole.h)
  } else {
    ctx.translate(whole.x, whole.y)
    pictureSource.draw(ctx, o, whole.w, whole.h, viewer)
  }
  ctx.restore()
  if (useLine(ctx, { line: o.line ?? null, lineW: o.lineW ?? 1 })) {
    ctx.lineJoin = 'miter'
    ctx.stroke(outline)
  }
}
