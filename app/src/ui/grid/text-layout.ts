// Where the text of a cell stands, and what becomes of it when it is too wide: numbers are shortened
// or replaced by "#" signs, texts shrink, wrap, or run over blank neighbours. Nothing is drawn here.
import { generalNumber } from '../../engine/format/index.ts'
import type { Style } from '../../engine/types.ts'
import type { CellDisplay } from './display.ts'
import type { Box } from './drag.ts'
import { cssFont, fontPixels } from './fonts.ts'
import type { Align } from './pen.ts'
import { wrapText } from './wrap.ts'

/** Pixels at 100% zoom between a text and the edges of its cell, and for each level of indent. */
const INSET = 3
const INDENT = 9
/** A number that is wider than its cell by no more than this is squeezed. */
const SQUEEZED = 1.08
/** Smallest part of its size that a text shrinks to. */
const SMALLEST = 0.3
/** Parts of the font's size. */
const ASCENT = 0.78
const DESCENT = 0.22
const LINE = 1.22
const STACKED_LINE = 1.1

/** How wide texts are. */
export interface Ruler {
  width(text: string, font: string): number
  surelyFits(text: string, font: string, room: number): boolean
}

/** The blank cells that a text may run over. */
export interface Neighbours {
  /** Width of the n-th cell to the right (1, 2 …) or left (-1, -2 …), or null when it takes no text. */
  room(n: number): number | null
  /** Width of the n-th cell to the right when the text is centred over it too, else null. */
  shared(n: number): number | null
}

export interface TextCell {
  display: CellDisplay
  /** The cell's style with what conditional formats add. */
  style: Style
  /** The cell on the canvas, or the whole merged area. */
  box: Box
  merged: boolean
  showFormulas: boolean
  /** Underlined as a link, whatever the style says. */
  link: boolean
  neighbours: Neighbours
}

export interface TextLine {
  text: string
  /** The left edge, middle or right edge, by `align`. */
  x: number
  /** Baseline. */
  y: number
  align: Align
  /** Squeezed to this width when wider. */
  most?: number
}
/** A line under or through a text. */
export interface TextBar {
  x: number
  y: number
  w: number
  h: number
}
export interface LaidText {
  font: string
  lines: TextLine[]
  bars: TextBar[]
  /** How far the text may reach; null when it stays inside its cell by itself. */
  clip: Box | null
  /** Neighbours to the right and left that it runs over. */
  over: { right: number; left: number }
  /** Degrees counter-clockwise about the middle of the cell. */
  angle: number
}

const isGeneral = (code: string): boolean => code === 'General'

/** The text of a number that is too wide: shorter, or "#" signs; unchanged when squeezing it is enough. */
function fitNumber(display: CellDisplay, room: number, width: (text: string) => number): string {
  let { text } = display
  const most = room * SQUEEZED
  if (isGeneral(display.fmt) && typeof display.value === 'number') {
    for (let length = 10; length >= 2 && width(text) > most; length--) text = generalNumber(display.value, length)
  }
  if (width(text) <= most) return text
  return '#'.repeat(Math.max(1, Math.floor(room / width('#'))))
}

function firstBaseline(vAlign: string | undefined, { y, h }: Box, lines: number, px: number, inset: number): number {
  if (vAlign === 'top') return y + inset + ASCENT * px
  if (vAlign === 'middle' || vAlign === 'center') {
    return y + (h - lines * LINE * px) / 2 + ASCENT * px + ((LINE - 1) * px) / 2
  }
  return y + h - inset - DESCENT * px - (lines - 1) * LINE * px
}

/** Characters one under the other. */
function stack(text: string, { x, y, w, h }: Box, vAlign: string | undefined, px: number): TextLine[] {
  const letters = [...text]
  const line = STACKED_LINE * px
  const first =
    vAlign === 'top'
      ? y + px
      : vAlign === 'middle' || vAlign === 'center'
        ? y + (h - letters.length * line) / 2 + px
        : y + h - (letters.length - 1) * line - 4
  return letters.map((letter, i) => ({ text: letter, x: x + w / 2, y: first + i * line, align: 'center' }))
}

/** Lines under a text of one line: one, or two for the double kinds. */
function underline(x: number, baseline: number, w: number, px: number, double: boolean): TextBar[] {
  const h = Math.max(1, px / 15)
  const bar = { x, y: baseline + 0.12 * px, w, h }
  return double ? [bar, { ...bar, y: bar.y + 2 * h }] : [bar]
}

/** How many neighbours in a direction a text runs over, and how wide they are together. */
function runOver(neighbours: Neighbours, step: 1 | -1, excess: number): { count: number; width: number } {
  let count = 0
  let width = 0
  while (width < excess) {
    const room = neighbours.room(step * (count + 1))
    if (room === null) break
    count++
    width += room
  }
  return { count, width }
}

/** Lays the text of a cell out at a zoom factor; null when nothing of it shows. */
export function layText(cell: TextCell, z: number, ruler: Ruler): LaidText | null {
  const { display, style, merged, showFormulas, neighbours } = cell
  let { box } = cell
  let { text } = display
  if (text === '') return null

  const px = fontPixels(style, z)
  let font = cssFont(style, z)
  const inset = INSET * z
  const indent = (style.indent ?? 0) * INDENT * z
  const room = box.w - 2 * inset - indent
  const hAlign = showFormulas ? 'left' : (style.hAlign ?? display.align)
  const angle = style.rotate ?? 0
  const wraps = style.wrap === true || hAlign === 'justify'
  const broken = text.includes('\n')
  const width = (part: string): number => ruler.width(part, font)
  const widest = (): number => (broken ? Math.max(...text.split('\n').map(width)) : width(text))
  // Most texts fit, and finding that out is cheaper than measuring them.
  let fits = !broken && ruler.surelyFits(text, font, room)

  let squeezed: number | undefined
  let replaced = false
  if (!fits && display.isNum && !style.wrap && !style.shrink && !showFormulas && angle === 0 && width(text) > room) {
    text = fitNumber(display, room, width)
    replaced = text.startsWith('#') && text !== display.text
    if (!replaced && width(text) > room) squeezed = room
    fits = squeezed !== undefined || width(text) <= room
  }

  if (!fits && style.shrink) {
    const full = widest()
    if (full > room) font = cssFont({ ...style, size: (style.size ?? 11) * Math.max(SMALLEST, room / full) }, z)
  }

  const over = { right: 0, left: 0 }
  let reach = { left: box.x, right: box.x + box.w }
  if (!fits && !wraps && !merged && !display.isNum && angle === 0 && hAlign !== 'fill') {
    const excess = widest() - room
    if (excess > 0) {
      if (hAlign === 'left' || hAlign === 'center') {
        const { count, width: wider } = runOver(neighbours, 1, excess)
        over.right = count
        reach.right += wider
      }
      if (hAlign === 'right' || hAlign === 'center') {
        const { count, width: wider } = runOver(neighbours, -1, hAlign === 'center' ? excess / 2 : excess)
        over.left = count
        reach.left -= wider
      }
    }
  }
  if (hAlign === 'centerAcross') {
    let shared: number | null
    for (let n = 1; (shared = neighbours.shared(n)) !== null; n++) box = { ...box, w: box.w + shared }
    reach = { left: box.x, right: box.x + box.w }
  }
  const clip: Box = { x: reach.left + 1, y: box.y + 1, w: reach.right - reach.left - 2, h: box.h - 2 }

  if (angle === 255) return { font, lines: stack(text, box, style.vAlign, px), bars: [], clip, over, angle: 0 }
  if (angle !== 0) {
    const middle: TextLine = { text, x: box.x + box.w / 2, y: box.y + box.h / 2 + 0.35 * px, align: 'center' }
    return { font, lines: [middle], bars: [], clip, over, angle }
  }

  const parts = wraps && (!fits || broken) ? wrapText(text, room, width) : text.split('\n')
  let y = firstBaseline(style.vAlign, box, parts.length, px, inset)
  const lines: TextLine[] = []
  const bars: TextBar[] = []

  /** Adds the lines that go with a text whose left edge and drawn width are known. */
  const decorate = (x: number, w: number): void => {
    const double = style.underline === 'double' || style.underline === 'doubleAccounting'
    if (style.underline || cell.link) bars.push(...underline(x, y, w, px, double))
    if (style.strike) bars.push({ x, y: y - 0.3 * px, w, h: Math.max(1, px / 14) })
  }
  const decorated = style.underline !== undefined || cell.link || style.strike === true

  const { fill } = display
  if (fill?.ch === ' ' && parts.length === 1 && !showFormulas && !replaced) {
    const before = text.slice(0, fill.at)
    const after = text.slice(fill.at + 1)
    const right = box.x + box.w - inset
    const rest = box.w - 2 * inset - (squeezed === undefined ? 0 : width(before))
    const most = squeezed !== undefined && rest > 0 && width(after) > rest ? rest : undefined
    if (before !== '') lines.push({ text: before, x: box.x + inset, y, align: 'left' })
    lines.push({ text: after, x: right, y, align: 'right', ...(most !== undefined && { most }) })
    if (decorated) {
      const drawn = most ?? width(after)
      decorate(right - drawn, drawn)
    }
  } else {
    for (const part of parts) {
      if (hAlign === 'fill') {
        const times = Math.max(1, Math.floor(room / width(part)))
        lines.push({ text: part.repeat(Number.isFinite(times) ? times : 1), x: box.x + inset, y, align: 'left' })
      } else {
        const align: Align = hAlign === 'centerAcross' ? 'center' : hAlign === 'justify' ? 'left' : hAlign
        const x =
          align === 'right'
            ? box.x + box.w - inset - indent
            : align === 'center'
              ? box.x + box.w / 2
              : box.x + inset + indent
        lines.push({ text: part, x, y, align, ...(squeezed !== undefined && { most: squeezed }) })
        if (decorated) {
          const drawn = Math.min(width(part), squeezed ?? Infinity)
          decorate(align === 'right' ? x - drawn : align === 'center' ? x - drawn / 2 : x, drawn)
        }
      }
      y += LINE * px
    }
  }

  const last = lines.at(-1)!
  const inside = fits && lines[0]!.y - ASCENT * px >= clip.y && last.y + DESCENT * px <= clip.y + clip.h
  return { font, lines, bars, clip: inside ? null : clip, over, angle: 0 }
}
