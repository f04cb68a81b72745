// In which direction a text is read: its first letter says it, as in text boxes and on web
// pages that are told to find out.

/**
 * Letters of Hebrew, Arabic and the other scripts that are written from the right, with the mark that stands for one.
 */
const FROM_RIGHT = /[\u0590-\u08ff\u200f\ufb1d-\ufdff\ufe70-\ufeff]|[\ud802\ud803\ud83a\ud83b][\udc00-\udfff]/
/** The first sign that has a direction: letters, and the marks for those who want another one. */
const FIRST_LETTER = /[\p{L}\u200e\u200f\u061c]/u

/** Whether a text has letters that are written from the right, as most texts have not. */
export const hasLettersFromRight = (text: string): boolean => FROM_RIGHT.test(text)

/** Whether a text is read from the right. One without letters is read as `otherwise` says. */
export function isFromRight(text: string, otherwise = false): boolean {
  if (!otherwise && !hasLettersFromRight(text)) return false
  const [letter] = FIRST_LETTER.exec(text) ?? []
  return letter ? FROM_RIGHT.test(letter) : otherwise
}

/** The direction in which a text is painted that stands by itself. */
export const directionOf = (text: string): 'ltr' | 'rtl' => (isFromRight(text) ? 'rtl' : 'ltr')

/** A word that is written from the left, with the signs behind it. */
const WORD_AND_SIGNS = /(\p{L})[\p{L}\p{M}\p{N}]*[^\p{L}\p{M}\p{N}\s]+$/u
const BEGINS_WORD = /^[\p{L}\p{N}]/u

/**
 * A line of a text that is read from the right, with what keeps the hyphen of "Model X-5" at its word when the line
 * ends there: alone, it would count as a sign of the text around.
 */
export function lineFromRight(line: string, next: string | undefined): string {
  if (next === undefined || !BEGINS_WORD.test(next) || FROM_RIGHT.test(next[0]!)) return line
  const [, letter] = WORD_AND_SIGNS.exec(line) ?? []
  return letter && !FROM_RIGHT.test(letter) ? `${line}\u200e` : line
}
