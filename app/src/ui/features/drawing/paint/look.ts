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

/** Numbers whose digits stand in groups of three, with spaces between them. */
const GROUPED = /(?<!\d)\d{1,3}(?: \d{3})+(?!\d)/g
/** The space between a number and its percent sign or currency. */
const BESIDE_UNIT = /(?<=\d) (?=[%‰\p{Sc}])|(?<=\p{Sc}) (?=[-\d])/gu

/** A text in which the spaces that belong to numbers are no place for a line to end. */
const withWholeNumbers = (text: string): string =>
  text.replace(GROUPED, number => number.replaceAll(' ', '\u00a0')).replace(BESIDE_UNIT, '\u00a0')

/** Whether a text is a number, with or without a sign or unit: less of it would be another number. */
function isFigure(text: string): boolean {
  const word = text.trim()
  return /\d/.test(word) && !/[^\S\u00a0\u202f]/.test(word) && (word.match(/\p{L}/gu)?.length ?? 0) <= 3
}

/** Height of digits, and what numbers keep of the room around them when they are too large for their shape. */
const DIGITS = 0.75
const RIM = 2

/**
 * How much smaller a line is than its font says: numbers that a shape has no room for. Cut off or
 * broken, they would be other numbers.
 */
function factorFor(
  o: ShapeObject,
  line: string,
  width: number,
  pixels: number,
  room: { w: number; h: number },
): number {
  if (o.wordart || o.overflow || !isFigure(line)) return 1
  return Math.min(1, Math.max(1, room.w - 2 * RIM) / width, Math.max(1, room.h - 2 * RIM) / (pixels * DIGITS))
}

/**
 * Pixels above the text of a shape with this many lines, where this many pixels are free. Text that is too tall begins
 * at the top, so that its beginning can be read; a single line keeps its middle, and WordArt its place.
 */
export function textAbove(o: ShapeObject, free: number, lines: number): number {
  if (free < 0 && !o.wordart) return lines === 1 ? free / 2 : 0
  return { t: 0, m: free / 2, b: free }[valignOf(o)]
}

/** The lines of a shape's text at a share of its font's size. */
function linesAt(
  o: ShapeObject,
  text: string,
  w: number,
  h: number,
  share: number,
): { lines: TextLine[]; free: number } {
  const context = scratch()
  const place = textPlace(o, w, h)
  const [left, , right] = outlineOf(o, w, h).text
  const room = { w: right - left, h }
  const align = alignOf(o)
  const fonts = fontsOfLines(o)
  let below = 0
  const lines = text.split('\n').flatMap((paragraph, i) => {
    const look = fonts[i]
    const pixels = fontSize(look) * share
    const font = fontOf(look, pixels)
    context.font = font
    const measure = (part: string): number => context.measureText(part).width
    const fits = (part: string): boolean => measure(part) <= place.w || isFigure(part)
    const wrapped = o.wrap === false ? [paragraph] : wrapText(withWholeNumbers(paragraph), fits)
    return wrapped.map((line): TextLine => {
      const full = measure(line)
      const factor = factorFor(o, line, full, pixels, room)
      const width = full * factor
      const own = pixels * factor
      const rest = place.w - width
      const y = below + 0.79 * LINE * own
      below += LINE * own
      // What needs the margins, too, takes as much of both.
      const x = place.x + (align === 'l' && rest >= 0 ? 0 : align === 'r' && rest >= 0 ? rest : rest / 2)
      return { text: line, x, y, width, look, font: factor < 1 ? fontOf(look, own) : font, pixels: own }
    })
  })
  const free = place.h - below
  const above = textAbove(o, free, lines.length)
  for (const line of lines) line.y += place.y + above
  return { lines, free }
}

/** Shares of its size in which a text with a number on a line of its own is tried, until all of it shows. */
const SHARES = [0.9, 0.8, 0.7, 0.6, 0.5]

/** The lines of a shape's text in a frame of a size. */
export function layText(o: ShapeObject, w: number, h: number): TextLine[] {
  const text = typeof o.text === 'string' ? o.text : ''
  if (text === '') return []
  const { lines, free } = linesAt(o, text, w, h, 1)
  const isWhole = free >= 0 || lines.length === 1 || o.wordart || o.overflow
  if (isWhole || !lines.some(line => isFigure(line.text))) return lines
  let smallest = lines
  for (const share of SHARES) {
    const smaller = linesAt(o, text, w, h, share)
    if (smaller.free >= 0) return smaller.lines
    smallest = smaller.lines
  }
  // Small letters help a long text no more where a number came to stand alone only because lines end there.
  return text.split('\n').some(isFigure) ? smallest : lines
}

/** The size of a frame that just holds the text of a shape whose lines end only where the text says so. */
export function sizeForText(o: ShapeObject): { w: number; h: number } {
  const lines = layText(o, o.w, o.h)
  const last = lines.at(-1)
  const widest = Math.max(0, ...lines.map(({ width }) => width))
  const tall = last ? last.y - lines[0]!.y + LINE * Math.max(last.pixels, lines[0]!.pixels) : LINE * fontSize(o.font)
  return { w: Math.ceil(widest + 2 * MARGIN_X), h: Math.ceil(tall + 2 * MARGIN_Y) }
}

/** Whether the frame of a WordArt grows with its words: until the user sizes it, it is as large as they are. */
export function growsWithText(o: ShapeObject): boolean {
  if (!o.wordart || o.wrap !== false || !o.text) return false
  const { w, h } = sizeForText(o)
  return Math.abs(o.w - w) <= 1 && Math.abs(o.h - h) <= 1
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
