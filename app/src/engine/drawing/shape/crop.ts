// Cropped pictures. Nothing of the picture is thrown away: the frame shows a part of it, and its record says how much
// lies outside at each side.
import type { Crop, DrawingObject } from '../records.ts'
import type { Box } from './boxes.ts'

/** At least this share of a picture's width and height stays in its frame. */
const LEAST = 0.001

const share = (value: unknown): number => (typeof value === 'number' && value > 0 ? value : 0)

/** What is cut off a picture as it is stored; null when all of it shows. Unusable numbers cut nothing off. */
export function cropOf(o: DrawingObject): Crop | null {
  if (o.kind !== 'pic' || !o.crop) return null
  let [left, top, right, bottom] = [o.crop.left, o.crop.top, o.crop.right, o.crop.bottom].map(share) as [
    number,
    number,
    number,
    number,
  ]
  if (left + right > 1 - LEAST) left = right = 0
  if (top + bottom > 1 - LEAST) top = bottom = 0
  return left + top + right + bottom > 0 ? { left, top, right, bottom } : null
}

/** The same as a mirrored object shows it on the sheet, or what is seen there as it is stored. */
export const mirrored = (
  { left, top, right, bottom }: Crop,
  { flipH, flipV }: Pick<DrawingObject, 'flipH' | 'flipV'>,
): Crop => ({
  left: flipH ? right : left,
  right: flipH ? left : right,
  top: flipV ? bottom : top,
  bottom: flipV ? top : bottom,
})

/** The rectangle of the whole picture when a part of it fills a frame. */
export function wholeBox(frame: Box, crop: Crop | null): Box {
  if (!crop) return frame
  const w = frame.w / (1 - crop.left - crop.right)
  const h = frame.h / (1 - crop.top - crop.bottom)
  return { x: frame.x - crop.left * w, y: frame.y - crop.top * h, w, h }
}

/** Files count in these parts of the whole, so finer differences would be lost. */
const PARTS = 100_000
const part = (length: number, whole: number): number => Math.max(0, Math.round((length / whole) * PARTS)) / PARTS

/** What is cut off when a frame shows a part of a whole picture. */
export const cropBetween = (whole: Box, frame: Box): Crop => ({
  left: part(frame.x - whole.x, whole.w),
  top: part(frame.y - whole.y, whole.h),
  right: part(whole.x + whole.w - frame.x - frame.w, whole.w),
  bottom: part(whole.y + whole.h - frame.y - frame.h, whole.h),
})
