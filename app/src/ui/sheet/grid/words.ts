// Single words with a font of their own: the lines of a laid-out text are cut where the font changes.
import type { Style, WordFormats } from '../../../engine/types.ts'
import { cssFont, DEFAULT_SIZE, fontPixels } from './fonts.ts'
import type { LaidText, Ruler, TextBar, TextLine } from './text-layout.ts'
import { wrapText } from './wrap.ts'

/** What is asked for the width of words. */
type WordRuler = Pick<Ruler, 'width'>

/** Superscript and subscript: part of the font's size, and how far they are raised and lowered. */
export const SCRIPT = 0.65
export const RAISED = 0.33
export const LOWERED = 0.14

interface Piece {
  text: string
  look: Style
  width: number
  font: string
}

/** The letters of a text from one place to another, cut where the font changes. */
function piecesOf(
  { text, runs }: WordFormats,
  from: number,
  to: number,
  style: Style,
  z: number,
  ruler: WordRuler,
): Piece[] {
  const pieces: Piece[] = []
  let at = 0
  for (const { n, look = style } of runs) {
    const part = text.slice(Math.max(at, from), Math.min(at + n, to))
    at += n
    if (part === '') continue
    const isScript = look.sup || look.sub
    const font = cssFont(look, isScript ? z * SCRIPT : z)
    pieces.push({ text: part, look, font, width: ruler.width(part, font) })
  }
  return pieces
}

/** How wide a part of a text is with its words in their own fonts. */
const widthOf = (words: WordFormats, from: number, to: number, style: Style, z: number, ruler: WordRuler): number =>
  piecesOf(words, from, to, style, z, ruler).reduce((sum, { width }) => sum + width, 0)

/** How wide the longest line of such a text is, when it is not wrapped. */
export function widthOfWords(words: WordFormats, style: Style, z: number, ruler: WordRuler): number {
  let from = 0
  return words.text.split('\n').reduce((most, { length }) => {
    const width = widthOf(words, from, from + length, style, z, ruler)
    from += length + 1
    return Math.max(most, width)
  }, 0)
}

/** The lines of such a text, or of a part of it that begins at `start`, that are no wider than a width. */
export const linesOfWords = (
  words: WordFormats,
  style: Style,
  z: number,
  ruler: WordRuler,
  width: number,
  text = words.text,
  start = 0,
): string[] =>
  wrapText(text, (part, at) => widthOf(words, start + at, start + at + part.length, style, z, ruler) <= width)

/** The largest letters of a cell, in points; undefined for the usual size. */
export function largestSize({ size, words }: Style): number | undefined {
  const sizes = (words?.runs ?? []).flatMap(({ look }) => look?.size ?? [])
  return sizes.length > 0 ? Math.max(size ?? DEFAULT_SIZE, ...sizes) : size
}

/** A laid-out text with its words in their own fonts. Lines that are not found in the text stay as they are. */
export function withWords(laid: LaidText, words: WordFormats, style: Style, z: number, ruler: Ruler): LaidText {
  const lines: TextLine[] = []
  const bars: TextBar[] = [...laid.bars]
  let from = 0
  for (const line of laid.lines) {
    const at = words.text.indexOf(line.text, from)
    if (at < 0) return laid
    from = at + line.text.length
    const pieces = piecesOf(words, at, from, style, z, ruler)
    const width = pieces.reduce((sum, piece) => sum + piece.width, 0)
    const { isFromRight = false } = line
    const left = line.align === 'left' ? line.x : line.x - (line.align === 'right' ? width : width / 2)
    let read = 0
    for (const { text, look, font, width: own } of pieces) {
      const x = isFromRight ? left + width - read - own : left + read
      const px = fontPixels(look, z)
      const y = line.y - (look.sup ? RAISED * px : look.sub ? -LOWERED * px : 0)
      lines.push({ text, x, y, align: 'left', font, isFromRight, ...(look.color && { color: look.color }) })
      if (look !== style && look.underline) bars.push({ x, y: line.y + 0.12 * px, w: own, h: Math.max(1, px / 15) })
      if (look !== style && look.strike) bars.push({ x, y: line.y - 0.3 * px, w: own, h: Math.max(1, px / 14) })
      read += own
    }
  }
  return { ...laid, lines, bars }
}
