// Where the text of a cell stands, and what becomes of it when it is too wide: numbers are shortened
// or replaced by "#" signs, texts shrink, wrap, or run over blank neighbours. Nothing is drawn here.
import { hasLettersFromRight, isFromRight, lineFromRight } from '../../../engine/core/direction.ts'
import { generalNumber } from '../../../engine/format/index.ts'
import type { Style, WordFormats } from '../../../engine/types.ts'
import type { CellDisplay } from './display.ts'
import type { Box } from './drag.ts'
import { cssFont, DEFAULT_SIZE, fontPixels, LINE_HEIGHT } from './fonts.ts'
import type { Align } from './painter.ts'
import { LOWERED, largestSize, linesOfWords, RAISED, SCRIPT, widthOfWords, withWords } from './words.ts'

/** Pixels at 100% zoom between a text and the edges of its cell, and for each level of indent. */
export const INSET = 3
/** The same for a number that would turn into "#" signs otherwise: files have columns that are just wide enough. */
const LEAST_INSET = 1
export const INDENT = 9
/** A number that is wider than its cell by no more than this is squeezed. */
const SQUEEZED = 1.08
/** Smallest part of its size that a text shrinks to. */
const SMALLEST = 0.3
/** Signs of a number with as many digits as are exact. */
const MOST_DIGITS = 16
/** More letters than this, times the font's pixels, no canvas is wide enough for. */
const WIDEST = 20_000
/** Parts of the font's size. */
const ASCENT = 0.78
const DESCENT = 0.22
const STACKED_LINE = 1.1

/** How wide texts are. */
export interface Ruler {
  width(text: string, font: string): number
  surelyFits(text: string, font: string, room: number): boolean
  /** The lines of a text that are no wider than a width. */
  lines(text: string, font: string, width: number): readonly string[]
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
  /** The text that it is part of is read from the right. */
  isFromRight?: boolean
  /** Words with a font or colour of their own. */
  font?: string
  color?: string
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
  /** Height of the letters' font, before it shrinks. */
  px: number
  lines: TextLine[]
  bars: TextBar[]
  /** How far the text may reach; null when it stays inside its cell by itself. */
  clip: Box | null
  /** It stays between the top and the bottom of its cell by itself. */
  isLow: boolean
  /** Neighbours to the right and left that it runs over. */
  over: { right: number; left: number }
  /** Degrees counter-clockwise about the middle of the cell. */
  angle: number
}

/** What all steps of laying one text out know. */
interface Setting {
  cell: TextCell
  z: number
  ruler: Ruler
  /** Height of the style's font; lines keep their distance when the text shrinks. */
  px: number
  inset: number
  indent: number
  /** Width that the text may take inside its cell. */
  room: number
  hAlign: NonNullable<Style['hAlign']>
  wraps: boolean
  angle: number
  /** The text is read from the right. */
  fromRight: boolean
  /** Formats that single words of the text have. */
  words: WordFormats | null
}

function settingOf(cell: TextCell, z: number, ruler: Ruler): Setting {
  const { display, style, box, showFormulas } = cell
  const inset = INSET * z
  const indent = (style.indent ?? 0) * INDENT * z
  // Some files name the default.
  const own: string | undefined = style.hAlign
  const words = style.words?.text === display.text && !style.shrink ? style.words : null
  const hAlign = showFormulas ? 'left' : own === 'general' ? display.align : (style.hAlign ?? display.align)
  return {
    cell,
    z,
    ruler,
    px: words ? fontPixels({ size: largestSize(style) }, z) : fontPixels(style, z),
    inset,
    indent,
    room: box.w - 2 * inset - indent,
    hAlign,
    wraps: style.wrap === true || hAlign === 'justify',
    angle: style.rotate ?? 0,
    fromRight: !showFormulas && display.fromRight === true,
    words,
  }
}

// ---- what is written, and how large ----

interface FittedText {
  text: string
  font: string
  /** It surely stays inside its cell. */
  fits: boolean
  /** Width that it is squeezed to. */
  squeezed?: number
  /** It comes closer to the edges of its cell than others. */
  inset?: number
  /** "#" signs stand for a number. */
  replaced?: boolean
}

/** A General number with the digits that there is room for; undefined when that is too little for any. */
function shortened(value: number, hasRoom: (text: string) => boolean): string | undefined {
  for (let length = 10; length >= 2; length--) {
    const text = generalNumber(value, length)
    if (hasRoom(text)) return text
  }
  return undefined
}

/** A General number as it shows in a column of some width: a narrow one leaves out decimals. */
export function roundedToFit(value: number, width: number, measure: (text: string) => number): number {
  const hasRoom = (text: string): boolean => measure(text) <= (width - 2 * INSET) * SQUEEZED
  return hasRoom(generalNumber(value)) ? value : Number(shortened(value, hasRoom) ?? value)
}

/** The text of a number that is too wide: shorter, squeezed, closer to the edges of its cell, or "#" signs. */
function fitNumber({ cell, z, ruler, room, inset }: Setting, font: string): FittedText {
  const { text: full, fmt, value } = cell.display
  const width = (text: string): number => ruler.width(text, font)
  const isGeneral = fmt === 'General' && typeof value === 'number'
  const shortenedTo = (most: number): string | undefined => {
    if (width(full) <= most) return full
    return isGeneral ? shortened(value, text => width(text) <= most) : undefined
  }
  const text = shortenedTo(room * SQUEEZED)
  // 1E+05 says too little of 123456.
  const isPoor = text?.includes('E') === true && !full.includes('E')
  const whole = room + 2 * inset
  const most = whole - 2 * LEAST_INSET * z
  const close = text === undefined || isPoor ? shortenedTo(most * SQUEEZED) : undefined
  if (text !== undefined && (close === undefined || close.includes('E'))) {
    return { text, font, fits: true, ...(width(text) > room && { squeezed: room }) }
  }
  if (close !== undefined) {
    const squeezed = Math.min(width(close), most)
    return { text: close, font, fits: true, squeezed, inset: (whole - squeezed) / 2 }
  }
  const signs = '#'.repeat(Math.max(1, Math.floor(room / width('#'))))
  return { text: signs, font, fits: width(signs) <= room, replaced: true }
}

/** A style with the size that its letters have. */
const fontStyle = (style: Style): Style =>
  style.sup || style.sub ? { ...style, size: (style.size ?? DEFAULT_SIZE) * SCRIPT } : style

/** The part of a very long text that can show at all; drawing the rest would cost as much. */
function visiblePart(text: string, { hAlign, px, fromRight }: Setting): string {
  const length = Math.ceil(WIDEST / px)
  if (text.length <= length || hAlign === 'center') return text
  return (hAlign === 'right') === fromRight ? text.slice(0, length) : text.slice(-length)
}

/** What a cell shows that shrinks to fit: all digits of a number, where General would write 1.23E+12. */
export function shrinkingText({ text, value, fmt }: CellDisplay): string {
  if (typeof value !== 'number' || fmt !== 'General' || !text.includes('E')) return text
  const digits = generalNumber(value, MOST_DIGITS)
  return digits.includes('E') ? text : digits
}

function fitText(setting: Setting): FittedText {
  const { cell, z, ruler, room, wraps, angle, words } = setting
  const { display, showFormulas } = cell
  const style = fontStyle(cell.style)
  const text = style.shrink ? shrinkingText(display) : display.text
  const font = cssFont(style, z)
  const broken = text.includes('\n')
  // Most texts fit, and finding that out is cheaper than measuring them.
  if (!broken && !words && ruler.surelyFits(text, font, room)) return { text, font, fits: true }
  if (style.shrink) {
    const width = widest(text, font, ruler)
    const size = (style.size ?? DEFAULT_SIZE) * Math.max(SMALLEST, room / width)
    return { text, font: width > room ? cssFont({ ...style, size }, z) : font, fits: false }
  }
  if (display.isNum && !style.wrap && !showFormulas && angle === 0) return fitNumber(setting, font)
  const whole = wraps || broken || angle !== 0
  return { text: whole ? text : visiblePart(text, setting), font, fits: false }
}

/** Pixels that a text needs beyond its cell. */
const excessOf = ({ cell, z, ruler, room, words }: Setting, { text, font }: FittedText): number =>
  (words ? widthOfWords(words, cell.style, z, ruler) : widest(text, font, ruler)) - room

/** Width of the longest line of a text that is not wrapped. */
const widest = (text: string, font: string, ruler: Ruler): number =>
  Math.max(...text.split('\n').map(line => ruler.width(line, font)))

// ---- how far it reaches ----

interface Reach {
  /** The cell, with those that the text is centred over too. */
  box: Box
  /** All the cells that the text may show in. */
  reach: Box
  over: LaidText['over']
}
const NONE_OVER: LaidText['over'] = { right: 0, left: 0 }

/**
 * A text that is read from the right stands there, and runs on to the left. Where it has no room, as in the first
 * column, it stands at the left if all of it shows then.
 */
function sideOf(setting: Setting, fitted: FittedText): Setting['hAlign'] {
  const { cell, hAlign, wraps, fromRight, angle } = setting
  const own: string | undefined = cell.style.hAlign
  const isChosen = own !== undefined && own !== 'general'
  if (!fromRight || isChosen || fitted.fits || wraps || angle !== 0 || cell.merged) return hAlign
  const excess = excessOf(setting, fitted)
  const has = (step: 1 | -1): boolean => runOver(cell.neighbours, step, excess).width >= excess
  return excess > 0 && !has(-1) && has(1) ? 'left' : hAlign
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

/** A box less one pixel on every side. */
const inside = ({ x, y, w, h }: Box): Box => ({ x: x + 1, y: y + 1, w: w - 2, h: h - 2 })

function reachOf(setting: Setting, fitted: FittedText): Reach {
  const { cell, hAlign, wraps, angle } = setting
  const { fits } = fitted
  const { display, box, merged, neighbours } = cell
  if (hAlign === 'centerAcross') {
    const across = { ...box }
    let shared: number | null
    for (let n = 1; (shared = neighbours.shared(n)) !== null; n++) across.w += shared
    return { box: across, reach: across, over: NONE_OVER }
  }
  const stays = fits || wraps || merged || display.isNum || angle !== 0 || hAlign === 'fill'
  // Between filled cells its width doesn't matter.
  const isFree = (step: 1 | -1): boolean => neighbours.room(step) !== null
  const canRun = !stays && ((hAlign !== 'right' && isFree(1)) || (hAlign !== 'left' && isFree(-1)))
  const excess = canRun ? excessOf(setting, fitted) : 0
  if (excess <= 0) return { box, reach: box, over: NONE_OVER }
  const over = { right: 0, left: 0 }
  const toOneSide = hAlign === 'center' ? excess / 2 : excess
  let { x, w } = box
  if (hAlign !== 'right') {
    const { count, width } = runOver(neighbours, 1, toOneSide)
    over.right = count
    w += width
  }
  if (hAlign !== 'left') {
    const { count, width } = runOver(neighbours, -1, toOneSide)
    over.left = count
    x -= width
    w += width
  }
  return { box, reach: { ...box, x, w }, over }
}

// ---- where it stands ----

const isMiddle = (vAlign: string | undefined): boolean => vAlign === 'middle' || vAlign === 'center'

function firstBaseline({ cell, px, inset }: Setting, lines: number): number {
  const { y, h } = cell.box
  const { vAlign } = cell.style
  const top = y + inset + ASCENT * px
  if (vAlign === 'top') return top
  const middle = y + (h - lines * LINE_HEIGHT * px) / 2 + ASCENT * px + ((LINE_HEIGHT - 1) * px) / 2
  const bottom = y + h - inset - DESCENT * px - (lines - 1) * LINE_HEIGHT * px
  const first = isMiddle(vAlign) ? middle : bottom
  // Of a text that is higher than its row, the beginning shows.
  return lines > 1 ? Math.max(first, top) : first
}

/** Characters one under the other. */
function stack(text: string, { cell, px }: Setting): TextLine[] {
  const { x, y, w, h } = cell.box
  const { vAlign } = cell.style
  const letters = [...text]
  const line = STACKED_LINE * px
  const middle = y + (h - letters.length * line) / 2 + px
  const first = vAlign === 'top' ? y + px : isMiddle(vAlign) ? middle : y + h - (letters.length - 1) * line - 4
  return letters.map((letter, i) => ({ text: letter, x: x + w / 2, y: first + i * line, align: 'center' }))
}

/** The lines under and through a text whose left edge and drawn width are known. */
function barsOf({ cell, px }: Setting, x: number, baseline: number, w: number): TextBar[] {
  const { underline, strike } = cell.style
  const bars: TextBar[] = []
  if (underline || cell.link) {
    const h = Math.max(1, px / 15)
    const y = baseline + 0.12 * px
    bars.push({ x, y, w, h })
    if (underline === 'double' || underline === 'doubleAccounting') bars.push({ x, y: y + 2 * h, w, h })
  }
  if (strike) bars.push({ x, y: baseline - 0.3 * px, w, h: Math.max(1, px / 14) })
  return bars
}

type Placed = Pick<LaidText, 'lines' | 'bars'>

/** A text with a gap that fills the cell: what comes before it stands left, what comes after it right. */
function placeApart(setting: Setting, fitted: FittedText, at: number, y: number): Placed {
  const { cell, ruler } = setting
  const { text, font, squeezed, inset = setting.inset } = fitted
  const { x, w } = cell.box
  const before = text.slice(0, at)
  const after = text.slice(at + 1)
  const right = x + w - inset
  const width = ruler.width(after, font)
  const rest = w - 2 * inset - ruler.width(before, font)
  const most = squeezed !== undefined && rest > 0 && width > rest ? rest : undefined
  const lines: TextLine[] = [{ text: after, x: right, y, align: 'right', ...(most && { most }) }]
  if (before !== '') lines.unshift({ text: before, x: x + inset, y, align: 'left' })
  const drawn = most ?? width
  return { lines, bars: barsOf(setting, right - drawn, y, drawn) }
}

/** One line in its place. */
function placeLine(setting: Setting, fitted: FittedText, box: Box, text: string, y: number): Placed {
  const { cell, ruler, indent, room, hAlign, fromRight } = setting
  const { font, squeezed, inset = setting.inset } = fitted
  if (hAlign === 'fill') {
    const times = Math.floor(room / ruler.width(text, font))
    const repeated = text.repeat(times > 1 && Number.isFinite(times) ? times : 1)
    return { lines: [{ text: repeated, x: box.x + inset, y, align: 'left' }], bars: [] }
  }
  const most = squeezed !== undefined && { most: squeezed }
  const drawn = (): number => Math.min(ruler.width(text, font), squeezed ?? Infinity)
  const decorated = cell.link || cell.style.underline || cell.style.strike
  const line = (align: Align, x: number, start: (width: number) => number): Placed => ({
    lines: [{ text, x, y, align, ...most }],
    bars: decorated ? barsOf(setting, start(drawn()), y, drawn()) : [],
  })
  if (hAlign === 'right' || (hAlign === 'justify' && fromRight)) {
    const x = box.x + box.w - inset - indent
    return line('right', x, width => x - width)
  }
  if (hAlign === 'center' || hAlign === 'centerAcross') {
    const x = box.x + box.w / 2
    return line('center', x, width => x - width / 2)
  }
  const x = box.x + inset + indent
  return line('left', x, () => x)
}

interface Lines {
  parts: readonly string[]
  /** Of each whether its paragraph is read from the right; null where none has such letters. */
  fromRight: readonly boolean[] | null
}

function linesOf(setting: Setting, { text, font, fits }: FittedText): Lines {
  const { cell, z, ruler, room, wraps, fromRight, words } = setting
  const breaks = (part: string, start: number): readonly string[] => {
    if (!wraps || fits) return part.split('\n')
    return words ? linesOfWords(words, cell.style, z, ruler, room, part, start) : ruler.lines(part, font, room)
  }
  const isMixed = fromRight || (text.includes('\n') && hasLettersFromRight(text))
  if (!isMixed) return { parts: breaks(text, 0), fromRight: null }
  let start = 0
  const paragraphs = text.split('\n').map(part => {
    const broken = breaks(part, start)
    start += part.length + 1
    const own = isFromRight(part, fromRight)
    // Words with looks of their own are found by their places.
    return { lines: own && !words ? broken.map((line, i) => lineFromRight(line, broken[i + 1])) : broken, own }
  })
  return {
    parts: paragraphs.flatMap(({ lines }) => lines),
    fromRight: paragraphs.flatMap(({ lines, own }) => lines.map(() => own)),
  }
}

/** Lays the text of a cell out at a zoom factor; null when nothing of it shows. */
export function layText(cell: TextCell, z: number, ruler: Ruler): LaidText | null {
  if (cell.display.text === '') return null
  const setting = settingOf(cell, z, ruler)
  const { px, angle } = setting
  const fitted = fitText(setting)
  const { text, font, fits } = fitted
  if (setting.fromRight) setting.hAlign = sideOf(setting, fitted)
  const { box, reach, over } = reachOf(setting, fitted)

  if (angle !== 0) {
    const at = { x: box.x + box.w / 2, y: box.y + box.h / 2 + 0.35 * px }
    const middle: TextLine = { text, ...at, align: 'center', isFromRight: setting.fromRight }
    const turned = { font, px, bars: [], clip: inside(reach), isLow: false, over }
    return angle === 255 ? { ...turned, lines: stack(text, setting), angle: 0 } : { ...turned, lines: [middle], angle }
  }

  const { parts, fromRight } = linesOf(setting, fitted)
  const baseline = firstBaseline(setting, parts.length)
  const lines: TextLine[] = []
  const bars: TextBar[] = []
  const { fill } = cell.display
  const apart = fill?.ch === ' ' && parts.length === 1 && !cell.showFormulas && !fitted.replaced
  const shift = cell.style.sup ? -RAISED * px : cell.style.sub ? LOWERED * px : 0
  for (const [i, part] of parts.entries()) {
    const y = baseline + i * LINE_HEIGHT * px
    if (i > 0 && (y + px < box.y || y - px > box.y + box.h)) continue
    const placed = apart ? placeApart(setting, fitted, fill.at, y) : placeLine(setting, fitted, box, part, y)
    for (const line of placed.lines) {
      const own = fromRight ? { ...line, isFromRight: fromRight[i]! } : line
      lines.push(shift === 0 ? own : { ...own, y: line.y + shift })
    }
    bars.push(...placed.bars)
  }
  const top = lines[0]!.y - ASCENT * px
  const bottom = bars.reduce((lowest, { y, h }) => Math.max(lowest, y + h), lines.at(-1)!.y + DESCENT * px)
  const isLow = top >= box.y && bottom <= box.y + box.h
  const laid = { font, px, lines, bars, clip: fits && isLow ? null : inside(reach), isLow, over, angle: 0 }
  const { words } = cell.style
  return words?.text === text && !apart ? withWords(laid, words, cell.style, z, ruler) : laid
}
