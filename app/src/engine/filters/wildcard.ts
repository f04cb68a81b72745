// Patterns with "*", "?" and "~". The pieces between the stars are looked for from left to right,
// each at its first place, so that no pattern makes a long text slow.
import { foldCase } from '../core/index.ts'

/** Stands in a piece for any one character. */
const ANY = null
type Piece = readonly (string | typeof ANY)[]
/** A text, or its characters where pairs of units count as one. */
type Characters = ArrayLike<string>

/** Whether whole texts match a pattern. */
export interface Matcher {
  test(text: string): boolean
}

/** The pieces between the stars; "~" takes the character behind it literally. */
function pieces(pattern: Characters): Piece[] {
  const out: (string | typeof ANY)[][] = [[]]
  for (let i = 0; i < pattern.length; i++) {
    const ch = pattern[i]!
    if (ch === '*') out.push([])
    else if (ch === '?') out.at(-1)!.push(ANY)
    else out.at(-1)!.push(ch === '~' && i + 1 < pattern.length ? pattern[++i]! : ch)
  }
  return out
}

function fits(piece: Piece, text: Characters, at: number): boolean {
  for (let i = 0; i < piece.length; i++) if (piece[i] !== ANY && piece[i] !== text[at + i]) return false
  return true
}

/** The first place from `at` on where a piece fits before `end`, or -1. */
function find(piece: Piece, text: Characters, at: number, end: number): number {
  for (; at + piece.length <= end; at++) if (fits(piece, text, at)) return at
  return -1
}

/** A pattern without "*" and "?" as the text it stands for, in lower case; null for other patterns. */
export function plainText(pattern: string): string | null {
  const [only, ...more] = pieces(foldCase(pattern))
  return more.length > 0 || only!.includes(ANY) ? null : only!.join('')
}

/** A matcher of whole texts, letter case ignored: "*" any run, "?" one character, "~" takes the next one literally. */
export function wildcardRegex(pattern: string): Matcher {
  const plain = plainText(pattern)
  if (plain !== null) {
    return { test: text => text.length === plain.length && (text === pattern || foldCase(text) === plain) }
  }
  const [first, ...middle] = pieces(foldCase(pattern))
  const last = middle.pop()
  const shortest = middle.reduce((sum, piece) => sum + piece.length, first!.length + (last?.length ?? 0))
  return {
    test(written) {
      if (last ? written.length < shortest : written.length !== shortest) return false
      const text = foldCase(written)
      if (!fits(first!, text, 0)) return false
      if (!last) return true
      const end = text.length - last.length
      let at = first!.length
      for (const piece of middle) {
        const found = find(piece, text, at, end)
        if (found < 0) return false
        at = found + piece.length
      }
      return fits(last, text, end)
    },
  }
}

/**
 * Character number (from 0) at which a pattern first fits into a text from character `start` on, letter
 * case ignored; -1 when it fits nowhere.
 */
export function findPattern(pattern: string, text: string, start: number): number {
  const chars = Array.from(foldCase(text))
  let found = -1
  let at = start
  for (const piece of pieces(Array.from(foldCase(pattern)))) {
    const next = find(piece, chars, at, chars.length)
    if (next < 0) return -1
    if (found < 0) found = next
    at = next + piece.length
  }
  return found
}
