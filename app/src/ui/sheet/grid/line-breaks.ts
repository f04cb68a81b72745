// Where a line of text may end: after spaces, hyphens and question marks, and between the signs of languages that write
// without spaces. The rules are those of the browser, because the same texts stand in text boxes and on web pages.

/** Spaces after which a line may end. Those that hold words together, as between 5 and kg, are not among them. */
const SPACE = /[\t \u1680\u2000-\u2006\u2008-\u200b\u205f\u3000]/
/** Hold what stands on both sides of them together. */
const GLUE = /[\u00a0\u2007\u2011\u202f\u2060\ufeff]/
/** Belong to the sign before them. */
const JOINED = /\p{M}|\u200d|[\u{1f3fb}-\u{1f3ff}]/u
/** Signs that can each begin or end a line: those of China, Japan and Korea, and pictures. */
const SINGLE =
  /[\u2e80-\u2fff\u3005-\u3007\u3021-\u3029\u3040-\u30ff\u3100-\u4dbf\u4e00-\ua4cf\uac00-\ud7a3\uf900-\ufaff\uff10-\uff9f\u{1f000}-\u{1faff}\u{20000}-\u{3ffff}]/u
/** Never begin a line. */
const CLOSING =
  /[!),./:;?\]}%\u2019\u201d\u00bb\u2030\u3001\u3002\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u301c\u301e\u301f\u30fb\uff01\uff05\uff09\uff0c\uff0e\uff1a\uff1b\uff1f\uff3d\uff5d\uff60-\uff64]/
/** Never end one. */
const OPENING =
  /[([{$"'\u2018\u201c\u00ab\u00a3\u00a5\u3008\u300a\u300c\u300e\u3010\u3014\u3016\u3018\u301a\u301d\uff04\uff08\uff3b\uff5b\uff5f\uff62\uffe1\uffe5]/
/** A line may end after them within a word, and with the long dash before it, too. */
const PARTING = /[-?\u2010\u2012\u2013\u2014\u2026]/
const LONG_DASH = '\u2014'
/** Signs of languages that write without spaces, or with none behind these: what follows may begin a line. */
const ENDING =
  /[\u061b\u0964\u0965\u3001\u3002\u3009\u300b\u300d\u300f\u3011\u3015\u3017\u3019\u301b\u301c\u301e\u301f\u30fb\uff01\uff09\uff0c\uff0e]/
/** Languages whose words follow each other without spaces: only a dictionary can part them. */
const WITHOUT_SPACES = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/

const isWord = (code: number): boolean =>
  (code >= 97 && code <= 122) || (code >= 65 && code <= 90) || (code >= 48 && code <= 57)

let segmenter: Intl.Segmenter | undefined
/** Beginnings of words in the text that was asked for last. */
let words: { text: string; starts: ReadonlySet<number> } | undefined
function startsWord(text: string, at: number): boolean {
  if (words?.text !== text) {
    segmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
    words = { text, starts: new Set(Array.from(segmenter.segment(text), ({ index }) => index)) }
  }
  return words.starts.has(at)
}

export const isSpace = (sign: string | undefined): boolean => sign !== undefined && SPACE.test(sign)

/** Whether cutting a text before a position would tear a sign apart. */
export function isInSign(text: string, at: number): boolean {
  const after = text.codePointAt(at) ?? 0
  if (after < 0x300) return false
  const isHalf = after >= 0xdc00 && after <= 0xdfff && /[\ud800-\udbff]/.test(text[at - 1] ?? '')
  return isHalf || text[at - 1] === '\u200d' || JOINED.test(String.fromCodePoint(after))
}

/** Whether a line may end before a position inside a text. */
export function mayBreak(text: string, at: number): boolean {
  if (isWord(text.charCodeAt(at - 1)) && isWord(text.charCodeAt(at))) return false
  if (isInSign(text, at)) return false
  const after = String.fromCodePoint(text.codePointAt(at)!)
  const before = text[at - 1]!
  // Spaces hang behind the end of their line.
  if (SPACE.test(after)) return false
  if (SPACE.test(before)) return true
  if (GLUE.test(before) || GLUE.test(after) || CLOSING.test(after) || OPENING.test(before)) return false
  // "-5" is a number, and 1-2 are two.
  if (before === '-' && /\d/.test(after)) return at > 1 && isWord(text.charCodeAt(at - 2))
  if (PARTING.test(before) || after === LONG_DASH) return true
  const whole = /[\ud800-\udbff]/.test(text[at - 2] ?? '') ? text.slice(at - 2, at) : before
  if (SINGLE.test(after) || SINGLE.test(whole) || ENDING.test(before)) return after !== '"' && after !== "'"
  return WITHOUT_SPACES.test(before) && WITHOUT_SPACES.test(after) && startsWord(text, at)
}
