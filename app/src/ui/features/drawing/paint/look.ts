// What a shape looks like at its size, worked out once: its outline as paths of the canvas, and its text in lines.
// Painting and finding the shape under the mouse use the same paths. Records are changed in place, so a look is
// kept for as long as all that it was made from stays the same.
import type { PathCommand, ShapeFont, ShapeObject } from '../../../../engine/drawing/records.ts'
import { arcEnd, arcFrom, fontSaid, fontsOfLines, outlineOf } from '../../../../engine/drawing/shape/index.ts'
import { wrapText } from '../../../sheet/grid/wrap.ts'
import { fontOf, lookStamp } from './theme.ts'

export interface Look {
  parts: { path: Path2D; fill: boolean; stroke: boolean; tone: number }[]
  /** Everything that is filled, as one path. */
  body: Path2D
  lines: TextLine[]
  /** Height of a line of text. */
  lineHeight: number
}
export interface TextLine {
  text: string
  /** Its left edge and baseline in the frame. */
  x: number
  y: number
  width: number
  look: ShapeFont | undefined
  font: string
  /** Height of its letters. */
  pixels: number
}

/** Room between the text and the edges of its place. */
const MARGIN_X = 9.6
const MARGIN_Y = 4.8

/** Writes an outline's commands into a path. */
export function trace(path: Path2D, cmds: readonly PathCommand[]): void {
  let [x, y] = [0, 0]
  for (const command of cmds) {
    switch (command[0]) {
      case 'M':
        path.moveTo(command[1], command[2])
        break
      case 'L':
        path.lineTo(command[1], command[2])
        break
      case 'Q':
        path.quadraticCurveTo(command[1], command[2], command[3], command[4])
        break
      case 'C':
        path.bezierCurveTo(command[1], command[2], command[3], command[4], command[5], command[6])
        break
      case 'A': {
        const arc = arcFrom(x, y, command[1], command[2], command[3], command[4])
        path.ellipse(arc.x, arc.y, arc.wR, arc.hR, 0, arc.from, arc.to, arc.to < arc.from)
        ;[x, y] = arcEnd(arc)
        continue
      }
      default:
        path.closePath()
        continue
    }
    ;[x, y] = command.slice(-2) as [number, number]
  }
}

/** Measures texts, and tells what lies inside a path; it is never shown. */
export const scratch = (): CanvasRenderingContext2D => (canvas ??= document.createElement('canvas').getContext('2d')!)
let canvas: CanvasRenderingContext2D | undefined

export const fontSize = (font: ShapeFont | undefined): number => {
  const points = font?.size
  return ((typeof points === 'number' && points > 0 ? Math.min(points, 2000) : 11) * 96) / 72
}

const isBox = ({ textBox }: ShapeObject): boolean => textBox === true
export const alignOf = (o: ShapeObject): 'l' | 'c' | 'r' => o.align ?? (isBox(o) ? 'l' : 'c')
export const valignOf = (o: ShapeObject): 't' | 'm' | 'b' => o.valign ?? (isBox(o) ? 't' : 'm')

/** The place that text has inside a shape. */
export function textPlace(o: ShapeObject, w: number, h: number): { x: number; y: number; w: number; h: number } {
  const [left, top, right, bottom] = outlineOf(o, w, h).text
  const x = Math.min(MARGIN_X, (right - left) / 8)
  const y = Math.min(MARGIN_Y, (bottom - top) / 8)
  return { x: left + x, y: top + y, w: right - left - 2 * x, h: bottom - top - 2 * y }
}

const LINE = 1.22

function layText(o: ShapeObject, w: number, h: number): TextLine[] {
  const text = typeof o.text === 'string' ? o.text : ''
  if (text === '') return []
  const context = scratch()
  const place = textPlace(o, w, h)
  const align = alignOf(o)
  const fonts = fontsOfLines(o)
  let below = 0
  const lines = text.split('\n').flatMap((paragraph, i) => {
    const look = fonts[i]
    const pixels = fontSize(look)
    const font = fontOf(look, pixels)
    context.font = font
    const measure = (part: string): number => context.measureText(part).width
    const wrapped = o.wrap === false ? [paragraph] : wrapText(paragraph, part => measure(part) <= place.w)
    return wrapped.map((line): TextLine => {
      const width = measure(line)
      const rest = place.w - width
      const y = below + 0.79 * LINE * pixels
      below += LINE * pixels
      const x = place.x + (align === 'l' ? 0 : align === 'r' ? rest : rest / 2)
      return { text: line, x, y, width, look, font, pixels }
    })
  })
  const free = place.h - below
  const valign = valignOf(o)
  // Text that is too tall begins at the top, so that its beginning can be read; WordArt keeps its middle.
  const above = valign === 't' || (free < 0 && !o.wordart) ? 0 : valign === 'b' ? free : free / 2
  for (const line of lines) line.y += place.y + above
  return lines
}

function make(o: ShapeObject, w: number, h: number): Look {
  const body = new Path2D()
  const parts = outlineOf(o, w, h).paths.map(({ cmds, fill, stroke, tone }) => {
    const path = new Path2D()
    trace(path, cmds)
    if (fill) body.addPath(path)
    return { path, fill, stroke, tone }
  })
  return { parts, body, lines: layText(o, w, h), lineHeight: fontSize(o.font) * LINE }
}

const looks = new WeakMap<ShapeObject, { from: readonly unknown[]; look: Look }>()

/** The look of a shape at a size in pixels at 100% zoom. */
export function lookOf(o: ShapeObject, w: number, h: number): Look {
  const { shape, geom, text, font, lineFonts, align, valign, wrap, textBox, wordart } = o
  const face = fontOf(font, fontSize(font))
  const from = [
    w,
    h,
    shape,
    geom,
    text,
    face,
    fontSaid(font),
    lineFonts,
    align,
    valign,
    wrap,
    textBox,
    wordart,
    lookStamp(),
  ]
  const known = looks.get(o)
  if (known?.from.every((one, i) => one === from[i])) return known.look
  const look = make(o, w, h)
  looks.set(o, { from, look })
  return look
}
