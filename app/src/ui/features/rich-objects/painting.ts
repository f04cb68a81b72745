// Draws pictures from what they were made from: on the sheet and on paper as lines and letters, and as pixels for
// other programs.
import type { PictureObject } from '../../../engine/drawing/records.ts'
import {
  drawEmbed,
  drawMap,
  drawSignature,
  drawSmartArt,
  layoutMath,
  MATH_PADDING,
  type MathBox,
  mapRows,
  matchRegions,
  parseMath,
  pictureSize,
  type RegionMatch,
  SIGNATURE_LINE,
} from '../../../engine/drawing/rich/index.ts'
import {
  type Equation,
  type MapChart,
  type ModelFile,
  payloadOf,
  type RichPayload,
} from '../../../engine/drawing/rich/payload.ts'
import { cropOf, wholeBox } from '../../../engine/drawing/shape/crop.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import type { Viewer } from '../drawing/kinds.ts'
import { isOnDark, seen } from '../drawing/paint/theme.ts'
import { paintModel } from './models.ts'

/** A canvas that is drawn on in pixels at 100% zoom, `scale` of its own to each. */
export function canvas(
  w: number,
  h: number,
  scale = 2,
): { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D } {
  const element = document.createElement('canvas')
  element.width = Math.max(1, Math.round(w * scale))
  element.height = Math.max(1, Math.round(h * scale))
  const context = element.getContext('2d')!
  context.scale(scale, scale)
  return { canvas: element, context }
}

/** Loads a picture; it never fails, but a damaged one has no size. */
export function loadImg(source: string): Promise<HTMLImageElement> {
  const image = new Image()
  return new Promise(done => {
    image.addEventListener('load', () => done(image))
    image.addEventListener('error', () => done(image))
    image.src = source
  })
}

/** Pixels at 100% zoom for which a picture was made: half of its own. Null when it is none of ours. */
export function madeFor(src: string): { w: number; h: number } | null {
  const [, start] = /^data:image\/png;base64,(.{32})/.exec(src) ?? []
  if (!start) return null
  const view = new DataView(Uint8Array.fromBase64(start).buffer)
  return { w: view.getUint32(16) / 2, h: view.getUint32(20) / 2 }
}

// ---- equations ----

interface LaidOut {
  box: MathBox
  w: number
  h: number
}
const laidOut = new WeakMap<Equation, LaidOut>()
/** Measures texts; made when the first equation is laid out. */
let ruler: CanvasRenderingContext2D | undefined

/** An equation with its place in its picture, in its own size. Fails with a sentence when it is too deep. */
export function layOut(equation: Equation): LaidOut {
  const known = laidOut.get(equation)
  if (known) return known
  ruler ??= document.createElement('canvas').getContext('2d')!
  const box = layoutMath(ruler, parseMath(equation.src), equation.size)
  const now = { box, ...pictureSize(box) }
  laidOut.set(equation, now)
  return now
}
export function drawEquation(context: PaintContext, equation: Equation, color = equation.color): void {
  const { box } = layOut(equation)
  context.fillStyle = color
  box.draw(MATH_PADDING, MATH_PADDING + box.a, context)
}

// ---- maps ----

const DARK_GROUND = { text: '#e4e6ea', region: '#434853', fill: '#1f2126' }

const matches = new WeakMap<MapChart, { version: number; match: RegionMatch }>()

/** What a map shows of its cells; `version` counts their changes. */
export function matchOf(map: MapChart, home: Sheet, version: number): RegionMatch {
  const known = matches.get(map)
  if (known?.version === version) return known.match
  const match = matchRegions(mapRows(home, map.ref))
  matches.set(map, { version, match })
  return match
}

// ---- everything ----

/** Whether a picture is drawn as lines and letters. Models and handwriting are pixels anyway. */
export function canDraw(o: PictureObject): boolean {
  const payload = payloadOf(o)
  if (!payload || payload.type === 'model3d') return false
  return payload.type !== 'signature' || !(payload.data.signed && payload.data.image)
}

/**
 * Draws an equation in its frame. On a computer with other fonts it has another size than where it was made: it then
 * gets smaller or leaves some room, but its letters keep their shape.
 */
function drawInFrame(context: PaintContext, data: Equation, src: string, w: number, h: number): void {
  const size = layOut(data)
  const made = madeFor(src) ?? size
  const fit = Math.min(made.w / size.w, made.h / size.h)
  context.scale((w / made.w) * fit, (h / made.h) * fit)
  context.translate((made.w / fit - size.w) / 2, (made.h / fit - size.h) / 2)
  drawEquation(context, data, seen(data.color))
}

function drawPayload(context: PaintContext, payload: RichPayload, w: number, h: number, { app, sheet }: Viewer): void {
  const { theme } = app.wb
  const { type, data } = payload
  if (type === 'smartart') drawSmartArt(context, data, w, h, theme)
  else if (type === 'map') {
    const ground = isOnDark() ? DARK_GROUND : undefined
    drawMap(context, data, w, h, matchOf(data, sheet, app.version), theme, ground)
  } else if (type === 'signature') drawSignature(context, data, w, h)
  else if (type === 'embed') drawEmbed(context, data, w, h, seen('#222222'))
}

/** Draws a picture in a size, from 0. */
export function draw(context: PaintContext, o: PictureObject, w: number, h: number, viewer: Viewer): void {
  const payload = payloadOf(o)
  if (!payload) return
  context.save()
  if (payload.type === 'equation') drawInFrame(context, payload.data, o.src, w, h)
  else drawPayload(context, payload, w, h, viewer)
  context.restore()
}

/** Pictures of models for large zooms, with the widths that they were made for. */
const large = new WeakMap<ModelFile, { width: number; picture: HTMLCanvasElement | null }>()
/** Pixels of the largest of them. */
const MOST_PIXELS = 4_000_000

/** A model with twice the pixels that its picture has, once it is zoomed in on. It is made between two frames. */
export function finer(o: PictureObject, width: number, viewer: Viewer): HTMLCanvasElement | null {
  const payload = payloadOf(o)
  if (payload?.type !== 'model3d') return null
  const { w, h } = wholeSize(o)
  const scale = Math.min(4, Math.sqrt(MOST_PIXELS / (w * h)))
  if (width < 2.1 * w || scale < 2.1) return null
  const { data } = payload
  const known = large.get(data)
  if (known?.width === w) return known.picture
  large.set(data, { width: w, picture: null })
  setTimeout(() => {
    const page = canvas(w, h, scale)
    try {
      paintModel(page.context, data, w, h)
    } catch {
      // A damaged one keeps the picture that it has.
      return
    }
    large.set(data, { width: w, picture: page.canvas })
    viewer.loaded?.()
  })
  return null
}

/** A picture with the size that it should have; null leaves its frame as it is. */
export interface Rendering {
  src: string
  size: { w: number; h: number } | null
}

/** The size that all of a picture has when its frame shows a part of it. */
export function wholeSize(o: PictureObject): { w: number; h: number } {
  const { w, h } = wholeBox({ x: 0, y: 0, w: o.w, h: o.h }, cropOf(o))
  return { w: Math.max(20, w), h: Math.max(20, h) }
}

/** Makes the pixels of a picture from what it was made from. Fails with a sentence for the user. */
export async function renderRich(o: PictureObject, viewer: Viewer): Promise<Rendering> {
  const payload = payloadOf(o)
  if (payload?.type === 'equation') {
    const { w, h } = layOut(payload.data)
    const page = canvas(w, h)
    drawEquation(page.context, payload.data)
    return { src: page.canvas.toDataURL(), size: { w, h } }
  }
  const { w, h } = wholeSize(o)
  const page = canvas(w, h)
  if (payload?.type === 'model3d') paintModel(page.context, payload.data, w, h)
  else if (payload) drawPayload(page.context, payload, w, h, viewer)
  if (payload?.type === 'signature' && payload.data.signed && payload.data.image) {
    const image = await loadImg(payload.data.image)
    const line = SIGNATURE_LINE * h
    const height = line - 6
    const width = Math.min(0.8 * w, (height * image.naturalWidth) / Math.max(1, image.naturalHeight))
    if (image.naturalWidth > 0) page.context.drawImage(image, 0.12 * w, line - height, width, height)
  }
  return { src: page.canvas.toDataURL(), size: null }
}
