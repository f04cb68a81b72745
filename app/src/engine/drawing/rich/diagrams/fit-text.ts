// Puts a text into a box: as large as it fits, in the middle, with line breaks between words.
import { MIDDLE, type Target } from '../target.ts'

const FONTS = 'Calibri, Carlito, "Segoe UI", sans-serif'
/** Height of a line, in sizes of its font. */
const LINE = 1.15
const MAX_SIZE = 20
const SMALLEST = 7
/** Only texts that would stand out of their box get this small: white letters beside a shape can't be read. */
const TINIEST = 2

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

/** Draws a text into a box in one colour. */
export function fitText(
  target: Target,
  text: string,
  { x, y, w, h }: TextBox,
  color: string,
  maxSize = MAX_SIZE,
  bold = false,
): void {
  const font = (size: number): string => `${bold ? '700 ' : ''}${size}px ${FONTS}`
  // Widths grow with the font, so one measure serves all sizes.
  target.font = font(100)
  const measured = (part: string): number => target.measureText(part).width / 100
  const words = text
    .split(/\s+/)
    .filter(word => word !== '')
    .map(word => ({ text: word, width: measured(word) }))
  if (words.length === 0) return
  const blank = measured(' ')

  let size = maxSize
  let wrapped = wrap(words, blank, size, w - 8)
  const isTooWide = (): boolean => wrapped.width > w - 6
  const isTooHigh = (): boolean => wrapped.lines.length * size * LINE > h - 4
  while (size > SMALLEST && (isTooWide() || isTooHigh())) wrapped = wrap(words, blank, --size, w - 8)
  // At this size only what can be seen counts, not the space around it.
  while (size > TINIEST && (wrapped.width > w || wrapped.lines.length * size * LINE > h)) {
    wrapped = wrap(words, blank, --size, w)
  }

  target.font = font(size)
  target.fillStyle = color
  target.textAlign = 'center'
  target.textBaseline = 'alphabetic'
  const height = size * LINE
  const first = y + h / 2 - ((wrapped.lines.length - 1) * height) / 2 + size * MIDDLE
  wrapped.lines.forEach((line, i) => {
    target.fillText(line, x + w / 2, first + i * height)
  })
}
