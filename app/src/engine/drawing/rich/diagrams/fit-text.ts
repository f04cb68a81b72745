// Puts texts into boxes: as large as they fit, in the middle, with line breaks between words.
import { directionOf } from '../../../core/direction.ts'
import { MIDDLE, type Target } from '../target.ts'

const FONTS = 'Calibri, Carlito, "Segoe UI", sans-serif'
/** Height of a line, in sizes of its font. */
const LINE = 1.15
const MAX_SIZE = 20
const SMALLEST = 7
/** Only texts that would stand out of their box get this small: white letters beside a shape can't be read. */
const TINIEST = 2
/** Texts that belong together have one size, but none gets smaller than this because of another. */
const LEGIBLE = 12

export interface TextBox {
  x: number
  y: number
  w: number
  h: number
}

/** A word and its width at a size of 1. */
interface Word {
  text: string
  width: number
}

interface Wrapped {
  lines: string[]
  /** Width of the longest line. */
  width: number
}

function wrap(words: readonly Word[], blank: number, size: number, room: number): Wrapped {
  const lines: string[] = []
  let longest = 0
  let line = ''
  let width = 0
  for (const word of words) {
    const longer = width + (blank + word.width) * size
    if (line !== '' && longer <= room) {
      line += ` ${word.text}`
      width = longer
    } else {
      if (line !== '') lines.push(line)
      line = word.text
      width = word.width * size
    }
    longest = Math.max(longest, width)
  }
  return { lines: [...lines, line], width: longest }
}

export interface BoxedText {
  text: string
  box: TextBox
  color: string
  maxSize?: number | undefined
  bold?: boolean | undefined
}

/** A text in the size that fits into its box. */
interface Fitted extends BoxedText {
  size: number
  lines: readonly string[]
  /** Its lines in a smaller size. */
  linesAt(size: number): readonly string[]
}

const fontOf = (size: number, { bold }: BoxedText): string => `${bold ? '700 ' : ''}${size}px ${FONTS}`

function fit(target: Target, boxed: BoxedText): Fitted {
  const { w, h } = boxed.box
  // Widths grow with the font, so one measure serves all sizes.
  target.font = fontOf(100, boxed)
  const measured = (part: string): number => target.measureText(part).width / 100
  const words = boxed.text
    .split(/\s+/)
    .filter(word => word !== '')
    .map(word => ({ text: word, width: measured(word) }))
  const blank = measured(' ')
  const linesAt = (size: number): readonly string[] => wrap(words, blank, size, w - 8).lines

  let size = boxed.maxSize ?? MAX_SIZE
  let wrapped = wrap(words, blank, size, w - 8)
  const isTooWide = (): boolean => wrapped.width > w - 6
  const isTooHigh = (): boolean => wrapped.lines.length * size * LINE > h - 4
  while (size > SMALLEST && (isTooWide() || isTooHigh())) wrapped = wrap(words, blank, --size, w - 8)
  // At this size only what can be seen counts, not the space around it.
  while (size > TINIEST && (wrapped.width > w || wrapped.lines.length * size * LINE > h)) {
    wrapped = wrap(words, blank, --size, w)
  }
  return { ...boxed, size, lines: wrapped.lines, linesAt }
}

function write(target: Target, text: BoxedText, size: number, lines: readonly string[]): void {
  const { x, y, w, h } = text.box
  target.font = fontOf(size, text)
  target.fillStyle = text.color
  target.textAlign = 'center'
  target.textBaseline = 'alphabetic'
  const height = size * LINE
  const first = y + h / 2 - ((lines.length - 1) * height) / 2 + size * MIDDLE
  lines.forEach((line, i) => {
    target.direction = directionOf(line)
    target.fillText(line, x + w / 2, first + i * height)
  })
  target.direction = 'ltr'
}

/** Draws a text into its box. */
export function fitText(target: Target, text: BoxedText): void {
  if (text.text.trim() === '') return
  const { size, lines } = fit(target, text)
  write(target, text, size, lines)
}

/** Draws texts that belong together into their boxes, in one size as far as they can be read in it. */
export function fitTexts(target: Target, texts: readonly BoxedText[]): void {
  const fitted = texts.filter(({ text }) => text.trim() !== '').map(text => fit(target, text))
  const common = fitted.reduce((least, { size }) => Math.min(least, size), Infinity)
  const most = Math.max(LEGIBLE, common)
  for (const text of fitted) {
    if (text.size > most) write(target, text, most, text.linesAt(most))
    else write(target, text, text.size, text.lines)
  }
}
