// Positions in texts as people count them: an emoji is one character, although a text stores it as
// two units. Functions translate here between characters and the units that text operations use.
import { ERR, isErr } from '../../core/index.ts'
import { type Reader, str } from '../../evaluate/services.ts'

/** An argument as text. */
export const text: Reader<string> = str

/** A text that names one of several possibilities, in lower case; an error value is none of them. */
export const keyword: Reader<string> = v => {
  const word = str(v)
  return isErr(word) ? ERR.VALUE : word.toLowerCase()
}

const isPairAt = (s: string, i: number): boolean =>
  (s.charCodeAt(i) & 0xfc00) === 0xd800 && (s.charCodeAt(i + 1) & 0xfc00) === 0xdc00

/** How many characters the first `end` units hold. */
export function charCount(s: string, end: number = s.length): number {
  let count = 0
  for (let i = 0; i < end; i++) {
    if (isPairAt(s, i)) i++
    count++
  }
  return count
}

/** Unit at which character number `n` (from 0) begins; the text's length when it has fewer. */
export function unitOfChar(s: string, n: number): number {
  if (n >= s.length) return s.length
  let unit = 0
  for (let i = 0; i < n && unit < s.length; i++) unit += isPairAt(s, unit) ? 2 : 1
  return unit
}

/** The part of a text from character number `start` (from 0) on, `count` characters long. */
export function sliceChars(s: string, start: number, count: number): string {
  const from = unitOfChar(s, start)
  const rest = s.slice(from)
  return rest.slice(0, unitOfChar(rest, count))
}
