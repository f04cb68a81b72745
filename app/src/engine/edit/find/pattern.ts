// Texts that are searched for. "*" stands for any characters of a line, "?" for one of them, and "~" takes
// the next character as it is. Of each place where a pattern fits, the longest text that it can take counts;
// a line is read through once for it, so that no pattern makes a long text slow.
import { foldCase, withPlainBlanks } from '../../core/index.ts'

export interface SearchedText {
  what: string
  matchCase?: boolean
  /** Only whole texts count. */
  matchEntire?: boolean
}

/** Stands in a piece for any one character but a line feed. */
const ANY = null
type Piece = readonly (string | typeof ANY)[]

/** The pieces between the stars. */
function piecesOf(pattern: string): Piece[] {
  const pieces: (string | typeof ANY)[][] = [[]]
  for (let i = 0; i < pattern.length; i++) {
    const ch = pattern[i]!
    if (ch === '*') pieces.push([])
    else if (ch === '?') pieces.at(-1)!.push(ANY)
    else if (ch !== '~') pieces.at(-1)!.push(ch)
    else if (i + 1 < pattern.length) pieces.at(-1)!.push(pattern[++i]!)
  }
  return pieces
}

function fits(piece: Piece, text: string, at: number): boolean {
  if (at < 0 || at + piece.length > text.length) return false
  return piece.every((ch, i) => (ch === ANY ? text[at + i] !== '\n' : text[at + i] === ch))
}

/** Where the line ends that a position stands in. */
const lineEnd = (text: string, at: number): number => {
  const end = text.indexOf('\n', at)
  return end < 0 ? text.length : end
}

/** The first place where a piece fits that starts in a stretch, or the last one; -1 when there is none. */
function placeOf(piece: Piece, text: string, from: number, to: number, last = false): number {
  if (last) {
    for (let at = to; at >= from; at--) if (fits(piece, text, at)) return at
  } else for (let at = from; at <= to; at++) if (fits(piece, text, at)) return at
  return -1
}

/** Where the longest text ends that the pieces take from a place on; -1 when they don't fit there. */
function endOf([first, ...others]: readonly Piece[], text: string, start: number, whole: boolean): number {
  if (!fits(first!, text, start)) return -1
  let at = start + first!.length
  for (const [i, piece] of others.entries()) {
    const reach = lineEnd(text, at)
    const isLast = i === others.length - 1
    const from = isLast && whole ? Math.max(at, text.length - piece.length) : at
    const place = placeOf(piece, text, from, reach, isLast)
    if (place < 0) return -1
    at = place + piece.length
  }
  return !whole || at === text.length ? at : -1
}

/** The parts of a text where the pieces fit, from left to right; none overlaps another. */
function* placesOf(pieces: readonly Piece[], text: string): Generator<readonly [start: number, end: number]> {
  const { length } = pieces[0]!
  for (let at = 0; at <= text.length; ) {
    const start = placeOf(pieces[0]!, text, at, text.length - length)
    if (start < 0) return
    const end = endOf(pieces, text, start, false)
    if (end > start) {
      yield [start, end]
      at = end
    } else if (end < 0 && pieces.length > 1) {
      // What follows is missing on this line, so it fits no later place of the line either.
      at = Math.max(start + 1, lineEnd(text, start + length) + 1 - length)
    } else at = start + 1
  }
}

export interface Finder {
  /** Whether a text holds what is searched for, or is it. */
  test(text: string): boolean
  /** A text with every part found replaced, character for character. */
  replace(text: string, by: string): string
}

export function finder({ what, matchCase = false, matchEntire = false }: SearchedText): Finder {
  // Who searches for such a blank itself means no other.
  const hasBlank = what.includes(' ') && what === withPlainBlanks(what)
  const fold = (text: string): string => {
    const own = hasBlank ? withPlainBlanks(text) : text
    return matchCase ? own : foldCase(own)
  }
  const wanted = fold(what)
  const isPattern = /[*?~]/.test(what)
  const pieces = isPattern ? piecesOf(wanted) : [wanted.split('')]
  // A pattern of stars alone fits everywhere.
  const fitsAll = pieces.every(piece => piece.length === 0)
  return {
    test(text) {
      const own = fold(text)
      if (!isPattern) return matchEntire ? own === wanted : own.includes(wanted)
      return matchEntire ? endOf(pieces, own, 0, true) >= 0 : fitsAll || !placesOf(pieces, own).next().done
    },
    replace(text, by) {
      if (what === '') return text
      if (matchEntire) return by
      let out = ''
      let copied = 0
      for (const [start, end] of placesOf(pieces, fold(text))) {
        out += text.slice(copied, start) + by
        copied = end
      }
      return out + text.slice(copied)
    },
  }
}
