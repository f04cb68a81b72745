// Which words of a text are misspelled. It passes whatever may be a code, a unit, a name or a word of another language:
// people who are stopped there every time stop looking.
import type { WordList } from './word-list.ts'

const ADDRESS = /:\/\/|www\.|[@\\_]|[\p{L}\p{N}]\.[\p{L}\p{N}]/iu

/** Whether a run of signs without blanks leads somewhere, or names a file or column: it is no text to be corrected. */
export const isAddress = (run: string): boolean => ADDRESS.test(run)

/** A word in a text. */
export interface FoundWord {
  word: string
  at: number
  /** Whether it is one of several that hyphens or strokes join. */
  isPart: boolean
}

const WORD = /[\p{L}\p{M}]+(?:['’][\p{L}\p{M}]+)*/gu
const JOINED = /[\p{L}\p{M}\p{N}'’]+(?:[-/][\p{L}\p{M}\p{N}'’]+)*/gu
const DIGIT = /\p{N}/u

/** The words of a text from a place on, without those in addresses and in codes with digits. */
export function* wordsIn(text: string, from = 0): Generator<FoundWord> {
  for (const { 0: run, index: start } of text.matchAll(/\S+/g)) {
    if (start + run.length <= from || isAddress(run)) continue
    for (const { 0: joined, index: offset } of run.matchAll(JOINED)) {
      if (DIGIT.test(joined)) continue
      for (const { 0: word, index } of joined.matchAll(WORD)) {
        const at = start + offset + index
        if (at >= from) yield { word, at, isPart: /[-/]/.test(joined) }
      }
    }
  }
}

/** A word without "'s" at its end. */
const withoutPossessive = (word: string): string => word.replace(/['’]s$/i, '')

/** What a person's own dictionary keeps of a word. */
export const dictionaryForm = (word: string): string => withoutPossessive(word).replace(/['’]/g, '').toLowerCase()

/** Whether a word is spelled well, or can't be judged: acronyms, "kWh", "LinkedIn", "Zürich". */
export function isSpelledWell(list: WordList, word: string, own: (word: string) => boolean = () => false): boolean {
  const stem = withoutPossessive(word)
  const letters = stem.replace(/['’]/g, '')
  if (letters.length < 2 || /[^a-z]/i.test(letters) || /.[A-Z]/.test(letters)) return true
  return own(dictionaryForm(word)) || list.has(stem.replaceAll('’', "'")) || list.has(letters)
}

const isCapitalized = (word: string): boolean => /^\p{Lu}/u.test(word)

/**
 * What takes the place of a word when all like it are changed: each keeps its capital, and a capital that only began a
 * sentence is not carried further.
 */
export function changedLike(found: string, { from, to }: { from: string; to: string }): string {
  if (isCapitalized(found)) return to.slice(0, 1).toUpperCase() + to.slice(1)
  return isCapitalized(from) && isCapitalized(to) ? to.slice(0, 1).toLowerCase() + to.slice(1) : to
}
