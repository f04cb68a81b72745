// Texts compared without regard to letter case.

/** Small letters that are second forms of others, such as the sigma at the end of a word. */
const SECOND_FORM = /[\u0345\u00b5\u017f\u03c2\u03d0\u03d1\u03d5\u03d6\u03f0\u03f1\u03f5\u1c80-\u1c88\u1e9b\u1fbe]/
const SECOND_FORMS = new RegExp(SECOND_FORM, 'g')

const sameLength = (ch: string, lower: string) => (lower.length === ch.length ? lower : ch)

/**
 * A text in small letters, for comparing without regard to letter case. It is as long as the text
 * itself, so that positions found in it hold there too.
 */
export function foldCase(text: string): string {
  const all = text.toLowerCase()
  const lower = all.length === text.length ? all : text.replace(/./gsu, ch => sameLength(ch, ch.toLowerCase()))
  return SECOND_FORM.test(lower) ? lower.replace(SECOND_FORMS, ch => ch.toUpperCase().toLowerCase()) : lower
}

/** Blanks at which no line breaks. They come from letters and web pages, and look like all others. */
const OTHER_BLANKS = /[\u00a0\u2007\u202f]/g

/** A text as people type it to find it: with the same blank between all words. It stays as long as it is. */
export const withPlainBlanks = (text: string): string => text.replace(OTHER_BLANKS, ' ')

/** A name in capitals that is as long as itself: "ß" stays what it is, so that the name is found again. */
export function inCapitals(name: string): string {
  const all = name.toUpperCase()
  if (all.length === name.length) return all
  return name.replace(/./gsu, ch => (ch.toUpperCase().length === ch.length ? ch.toUpperCase() : ch))
}

/** Whether two names are the same one, in whatever letter case they are written. */
export const isSameName = (a: string, b: string): boolean => a === b || a.toLowerCase() === b.toLowerCase()
