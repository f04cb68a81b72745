// Paints a chart that was laid out on any canvas. Straight edges are moved to whole pixels of the display, so
// that bars, gridlines and frames are sharp at every zoom.
import { directionOf } from '../../../engine/core/direction.ts'
import {
  type Box,
  type DotsMark,
  inBox,
  type Look,
  type Mark,
  type PathMark,
  type Scene,
  type TextMark,
} from '../../../engine/drawing/chart/scene.ts'
import { standInsFor } from '../../sheet/grid/fonts.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'

/** The font of a chart's texts at a size in pixels. */
export const chartFont = (family: string, size: number): string => `${size}px "${family}", ${standInsFor(family)}`

/** From pixels of a chart to those of the canvas, and from there to whole ones of the display. */
interface Place {
  readonly x: (x: number) => number
  readonly y: (y: number) => number
  /** The same without rounding. */
  readonly exactX: (x: number) => number
  readonly exactY: (y: number) => number
  readonly scale: number
  /** Display pixels to one of the canvas's units. */
  readonly density: number
}

/** Sides of boxes below this many pixels are not rounded to whole ones. */
const THIN = 4
/** Where a side begins, and its length, on whole pixels. */
const ends = (snapped: (at: number) => number, from: number, length: number): [from: number, length: number] => {
  const start = snapped(from)
  return [start, snapped(from + length) - start]
}

function placeIn({ x, y }: Box, scale: number, context: PaintContext): Place {
  const { a, e, f } = context.getTransform()
  const density = a || 1
  const snap = (at: number, shift: number): number => (Math.round(at * density + shift) - shift) / density
  return {
    x: at => snap(x + at * scale, e),
    y: at => snap(y + at * scale, f),
    exactX: at => x + at * scale,
    exactY: at => y + at * scale,
    scale,
    density,
  }
}

/** Thickness of a line in whole display pixels, at least one. */
const thickness = (width: number, { scale, density }: Place): number =>
  Math.max(1, Math.floor(width * scale * density + 0.01)) / density

function paintBox(
  context: PaintContext,
  box: Box,
  fill: string | undefined,
  line: string | undefined,
  place: Place,
  lineWidth = 1,
): void {
  const least = 1 / place.density
  // Thin bars would differ by half their width; those of a single pixel leave none free between them.
  const isThin = (side: number): boolean => side > 1 && side * place.scale < THIN
  const [x, w] = isThin(box.w) ? [place.exactX(box.x), box.w * place.scale] : ends(place.x, box.x, box.w)
  const [y, h] = isThin(box.h) ? [place.exactY(box.y), box.h * place.scale] : ends(place.y, box.y, box.h)
  if (fill) {
    context.fillStyle = fill
    // Every bar shows, however thin it is.
    context.fillRect(x, y, box.w > 0 ? Math.max(w, least) : 0, box.h > 0 ? Math.max(h, least) : 0)
  }
  if (!line) return
  const width = thickness(lineWidth, place)
  context.strokeStyle = line
  context.lineWidth = width
  context.strokeRect(x + width / 2, y + width / 2, Math.max(0, w - width), Math.max(0, h - width))
}

/** Whether a line is straight up or level, so that it must lie on whole pixels. */
const isStraight = ({ points, dash, within }: PathMark): boolean =>
  !dash && !within && points.length === 4 && (points[0] === points[2] || points[1] === points[3])

function paintStraight(context: PaintContext, { points, line, width = 1 }: PathMark, place: Place): void {
  const size = thickness(width, place)
  const [x1, y1, x2, y2] = [place.x(points[0]!), place.y(points[1]!), place.x(points[2]!), place.y(points[3]!)]
  const half = Math.floor((size * place.density) / 2) / place.density
  context.fillStyle = line!
  if (points[1] === points[3]) context.fillRect(Math.min(x1, x2), y1 - half, Math.abs(x2 - x1), size)
  else context.fillRect(x1 - half, Math.min(y1, y2), size, Math.abs(y2 - y1))
}

function paintPath(context: PaintContext, box: Box, mark: PathMark, place: Place): void {
  if (mark.line && !mark.fill && isStraight(mark)) {
    paintStraight(context, mark, place)
    return
  }
  const { points, line, fill, width = 1, alpha = 1, dash, within } = mark
  const { scale } = place
  if (within || dash) context.save()
  if (within) {
    context.beginPath()
    context.rect(box.x + within.x * scale, box.y + within.y * scale, within.w * scale, within.h * scale)
    context.clip()
  }
  if (dash) context.setLineDash(dash.map(length => length * scale))
  context.beginPath()
  let isOpen = false
  for (let i = 0; i < points.length; i += 2) {
    const x = box.x + points[i]! * scale
    const y = box.y + points[i + 1]! * scale
    if (Number.isNaN(x) || Number.isNaN(y)) isOpen = false
    else if (isOpen) context.lineTo(x, y)
    else {
      context.moveTo(x, y)
      isOpen = true
    }
  }
  context.globalAlpha = alpha
  if (fill) {
    context.fillStyle = fill
    context.fill()
  }
  if (line) {
    context.strokeStyle = line
    context.lineWidth = width * scale
    context.lineJoin = 'round'
    context.lineCap = 'round'
    context.stroke()
  }
  context.globalAlpha = 1
  if (within || dash) context.restore()
}

function paintDots(
  context: PaintContext,
  box: Box,
  { points, size, fill, shape, within }: DotsMark,
  { scale }: Place,
): void {
  const radius = (size * scale) / 2
  context.fillStyle = fill
  context.strokeStyle = fill
  context.lineWidth = 1.5 * scale
  context.beginPath()
  for (let i = 0; i < points.length; i += 2) {
    const x = box.x + points[i]! * scale
    const y = box.y + points[i + 1]! * scale
    if (Number.isNaN(x) || Number.isNaN(y)) continue
    if (within && !inBox(within, points[i]!, points[i + 1]!, 0.5)) continue
    if (shape === 'cross') {
      context.moveTo(x - radius, y - radius)
      context.lineTo(x + radius, y + radius)
      context.moveTo(x + radius, y - radius)
      context.lineTo(x - radius, y + radius)
    } else if (shape === 'triangle' || shape === 'diamond') {
      context.moveTo(x, y - radius)
      context.lineTo(x + radius, shape === 'diamond' ? y : y + radius)
      if (shape === 'diamond') context.lineTo(x, y + radius)
      context.lineTo(x - radius, shape === 'diamond' ? y : y + radius)
    } else if (shape === 'square' || radius < 1.6) context.rect(x - radius, y - radius, 2 * radius, 2 * radius)
    else {
      context.moveTo(x + radius, y)
      context.arc(x, y, radius, 0, 2 * Math.PI)
    }
  }
  if (shape === 'cross') context.stroke()
  else context.fill()
}

const QUARTER = Math.PI / 2

/** Distance of a line's foot from the middle of its letters, in sizes of the font. */
const FOOT = 0.34
/** Width of the edge around letters over lines, both sides together. */
const HALO = 3

function paintText(context: PaintContext, box: Box, mark: TextMark, family: string, { scale }: Place): void {
  const { text, x, y, size, color, align, turn = 0, halo, bold } = mark
  context.font = (bold ? 'bold ' : '') + chartFont(family, Number((size * scale).toFixed(2)))
  context.fillStyle = color
  context.textAlign = align
  context.direction = directionOf(text)
  const foot = size * FOOT * scale
  const write = (left: number, top: number): void => {
    if (halo) {
      context.strokeStyle = halo
      context.lineWidth = HALO * scale
      context.lineJoin = 'round'
      context.strokeText(text, left, top)
    }
    context.fillText(text, left, top)
  }
  if (turn === 0) {
    write(box.x + x * scale, box.y + y * scale + foot)
    return
  }
  context.save()
  context.translate(box.x + x * scale, box.y + y * scale)
  context.rotate((turn * Math.PI) / 180)
  write(0, foot)
  context.restore()
}

function paintMark(context: PaintContext, box: Box, mark: Mark, family: string, place: Place): void {
  const { scale } = place
  switch (mark.t) {
    case 'box':
      paintBox(context, mark, mark.fill, mark.line, place, mark.width)
      break
    case 'path':
      paintPath(context, box, mark, place)
      break
    case 'dots':
      paintDots(context, box, mark, place)
      break
    case 'text':
      paintText(context, box, mark, family, place)
      break
    case 'slice': {
      const x = box.x + mark.x * scale
      const y = box.y + mark.y * scale
      context.beginPath()
      context.arc(x, y, mark.outer * scale, mark.from - QUARTER, mark.to - QUARTER)
      if (mark.inner > 0) context.arc(x, y, mark.inner * scale, mark.to - QUARTER, mark.from - QUARTER, true)
      else context.lineTo(x, y)
      context.closePath()
      context.fillStyle = mark.fill
      context.fill()
      context.strokeStyle = mark.line
      context.lineWidth = 1.5 * scale
      context.lineJoin = 'round'
      context.stroke()
      break
    }
  }
}

/** Paints a laid-out chart with its top-left corner at that of a box, in a size of its own. */
export function paintScene(
  context: PaintContext,
  scene: Scene,
  look: Look,
  family: string,
  box: Box,
  scale: number,
): void {
  const place = placeIn(box, scale, context)
  context.save()
  context.textBaseline = 'alphabetic'
  if (!scene.isClear) paintBox(context, { x: 0, y: 0, w: scene.w, h: scene.h }, look.area, look.border, place)
  for (const mark of scene.marks) paintMark(context, box, mark, family, place)
  context.restore()
}
