// The character classes of formula text, by character code. A code past the end of a text is NaN and
// belongs to no class, so readers need no bounds checks.

export const QUOTE = 34
export const HASH = 35
export const DOLLAR = 36
export const APOSTROPHE = 39
export const PAREN = 40
export const POINT = 46
export const COLON = 58
export const EQUALS = 61
export const BRACKET = 91
export const BACKSLASH = 92
const UNDERSCORE = 95
/** From here on (À), every character may stand in a name. */
const FIRST_FOREIGN_LETTER = 0xc0

export const isDigit = (code: number): boolean => code >= 48 && code <= 57
export const isLetter = (code: number): boolean => (code | 32) >= 97 && (code | 32) <= 122

/** Whether a sheet name may begin with the character and still stand without apostrophes. */
export const isNameStart = (code: number): boolean =>
  isLetter(code) || code === UNDERSCORE || code >= FIRST_FOREIGN_LETTER

/** Whether the character may stand inside a name. */
export const isWord = (code: number): boolean =>
  isLetter(code) || isDigit(code) || code === UNDERSCORE || code === POINT || code >= FIRST_FOREIGN_LETTER

/** Position after the name that begins at `pos`. */
export function wordEnd(text: string, pos: number): number {
  do pos++
  while (isWord(text.charCodeAt(pos)))
  return pos
}

/** Position after the digits that begin at `pos`, if any. */
export function digitsEnd(text: string, pos: number): number {
  while (isDigit(text.charCodeAt(pos))) pos++
  return pos
}

/** The blank that web pages put where lines may not end. */
const HARD_SPACE = 160

/** Position of the first character at or after `pos` that is no space, tab or line break. */
export function skipSpaces(text: string, pos: number): number {
  for (;;) {
    const code = text.charCodeAt(pos)
    if (code !== 32 && code !== 10 && code !== 13 && code !== 9 && code !== HARD_SPACE) return pos
    pos++
  }
}
