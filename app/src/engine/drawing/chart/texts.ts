// Texts of a chart cut and broken to the room they have.
import type { Measure } from './scene.ts'

const ELLIPSIS = '…'

/** The longest part of a text that a test allows, by the number of its letters. */
function longest(count: number, fits: (letters: number) => boolean): number {
  let low = 0
  let high = count
  while (low < high) {
    const middle = (low + high + 1) >>> 1
    if (fits(middle)) low = middle
    else high = middle - 1
  }
  return low
}

/** A text that is no wider than a width, cut with an ellipsis when it must be. */
export function fitted(text: string, size: number, width: number, measure: Measure): string {
  if (measure(text, size) <= width) return text
  const cut = (letters: number): string => text.slice(0, letters).trimEnd() + ELLIPSIS
  const letters = longest(text.length, count => measure(cut(count), size) <= width)
  return letters === 0 ? '' : cut(letters)
}

/** The end of a text in a number of letters at most, from the beginning of a word if one fits. */
function ending(text: string, letters: number): string {
  const end = text.slice(text.length - letters)
  const word = text[text.length - letters - 1] === ' ' ? 0 : end.indexOf(' ') + 1
  return word > 0 && word < end.length ? end.slice(word) : end.trimStart()
}

/** The same with the letters left out in the middle: names that begin alike often end otherwise. */
function fittedInside(text: string, size: number, width: number, measure: Measure): string {
  const last = text.slice(text.lastIndexOf(' ') + 1)
  const cut = (letters: number): string => {
    // The last word says most; the beginning stands before it where there is room.
    const end = ending(text, Math.max(Math.floor(letters * 0.6), Math.min(letters, last.length)))
    return text.slice(0, Math.max(0, letters - end.length)).trimEnd() + ELLIPSIS + end
  }
  const letters = longest(text.length - 1, count => measure(cut(count), size) <= width)
  return letters === 0 ? '' : cut(letters)
}

/** Names cut to a width in such a way that different ones stay different, as far as there is room for that. */
export function toldApart(names: readonly string[], size: number, width: number, measure: Measure): string[] {
  const cut = names.map(name => fitted(name, size, width, measure))
  const wholes = new Map<string, Set<string>>()
  for (const [i, name] of names.entries()) {
    const same = wholes.get(cut[i]!)
    if (same) same.add(name)
    else wholes.set(cut[i]!, new Set([name]))
  }
  return names.map((name, i) =>
    wholes.get(cut[i]!)!.size > 1 && cut[i] !== name ? fittedInside(name, size, width, measure) : cut[i]!,
  )
}

/** Scripts whose words have no blanks between them: a line may end after any character. */
const WITHOUT_BLANKS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー々〆]/u
/** What never begins a line, and what never ends one. */
const NOT_FIRST = /^[\p{Pe}\p{Pf}、。，．・：；？！ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ]/u
const NOT_LAST = /[\p{Ps}\p{Pi}]$/u

/** A part of a text that no line breaks, and whether a blank stands before it. */
interface Word {
  text: string
  isApart: boolean
}

/** Whether a line may end between two texts without a blank between them. */
const mayEnd = (before: string, letter: string): boolean =>
  (WITHOUT_BLANKS.test(letter) || WITHOUT_BLANKS.test(before.at(-1)!)) &&
  !NOT_FIRST.test(letter) &&
  !NOT_LAST.test(before)

function wordsOf(text: string): Word[] {
  return text
    .split(/\s+/)
    .filter(Boolean)
    .flatMap(part => {
      if (!WITHOUT_BLANKS.test(part)) return { text: part, isApart: true }
      const words: Word[] = []
      for (const letter of part) {
        const last = words.at(-1)
        if (last && !mayEnd(last.text, letter)) last.text += letter
        else words.push({ text: letter, isApart: !last })
      }
      return words
    })
}

/** Pixels of the longest part of a text that can't be broken. */
export const longestWord = (text: string, size: number, measure: Measure): number =>
  wordsOf(text).reduce((most, word) => Math.max(most, measure(word.text, size)), 0)

/** A text in lines no wider than a width, broken between words; the last line is cut when there would be more. */
export function broken(text: string, size: number, width: number, most: number, measure: Measure): string[] {
  const lines: string[] = []
  let line = ''
  const words = wordsOf(text)
  const joined = (start: string, rest: readonly Word[]): string =>
    rest.reduce((all, word) => (all && word.isApart ? `${all} ${word.text}` : all + word.text), start)
  for (const [i, word] of words.entries()) {
    const longer = joined(line, [word])
    if (!line || measure(longer, size) <= width) {
      line = longer
      continue
    }
    if (lines.length === most - 1) {
      line = joined(line, words.slice(i))
      break
    }
    lines.push(line)
    line = word.text
  }
  if (line) lines.push(line)
  return lines.map(one => fitted(one, size, width, measure))
}

/** A text in as few lines as a width allows, all about as long as each other. */
export function balanced(text: string, size: number, width: number, measure: Measure): string[] {
  const whole = broken(text, size, width, 99, measure)
  if (whole.length < 2) return whole
  const least = longestWord(text, size, measure)
  let narrowest = whole
  for (let narrower = width * 0.92; narrower >= least; narrower *= 0.92) {
    const lines = broken(text, size, narrower, 99, measure)
    if (lines.length > whole.length) break
    narrowest = lines
  }
  return narrowest
}
