// The one order of texts, for the Sort command, comparisons, look-ups and lists to choose from: that of a dictionary
// in the user's language. Umlauts and accents stand beside their letters, and letter case says nothing.

import { foldCase } from './letter-case.ts'

/** Made when they are first needed: that takes longer than loading all of the engine's core. */
let collator: Intl.Collator | null = null
let withCase: Intl.Collator | null = null

/** Signs that most texts consist of, in the order of most languages. */
const PLAIN = ' 0123456789abcdefghijklmnopqrstuvwxyz'
/** Their places by character code, from 1 on; capitals stand with their letters. */
const places = new Uint8Array(128)
/** Whether the user's language has them in that order; in some, "ch" or "aa" stands for a letter of its own. */
let isPlainOrder = false

function begin(): Intl.Collator {
  const made = new Intl.Collator(undefined, { sensitivity: 'accent' })
  const texts = [...PLAIN].flatMap(first => [first, ...[...PLAIN].map(second => first + second)])
  isPlainOrder = texts.every((text, i) => i === 0 || made.compare(texts[i - 1]!, text) < 0)
  for (const [i, ch] of [...PLAIN].entries()) {
    places[ch.charCodeAt(0)] = i + 1
    places[ch.toUpperCase().charCodeAt(0)] = i + 1
  }
  return made
}

/** The order of two texts as far as their plain signs tell it; null where others must be asked. */
function comparePlain(a: string, b: string): number | null {
  const shorter = Math.min(a.length, b.length)
  for (let i = 0; i < shorter; i++) {
    const x = places[a.charCodeAt(i)]
    const y = places[b.charCodeAt(i)]
    if (!x || !y) return null
    if (x !== y) return x < y ? -1 : 1
  }
  if (a.length === b.length) return 0
  return places[(a.length > shorter ? a : b).charCodeAt(shorter)] ? Math.sign(a.length - b.length) : null
}

/** Whether two texts are the same in any letter case. */
export const isSameText = (a: string, b: string): boolean =>
  a === b || (a.length === b.length && foldCase(a) === foldCase(b))

/** -1, 0 or 1; 0 only for texts that are the same in any letter case. */
export function compareTexts(a: string, b: string): number {
  if (a === b) return 0
  collator ??= begin()
  const known = isPlainOrder ? comparePlain(a, b) : null
  if (known !== null) return known
  const x = foldCase(a)
  const y = foldCase(b)
  if (x === y) return 0
  // Dictionaries pass over some signs, such as soft hyphens.
  return Math.sign(collator.compare(x, y)) || (x < y ? -1 : 1)
}

/** The same order, in which small letters come before capitals where nothing else differs. */
export function compareWithCase(a: string, b: string): number {
  const order = compareTexts(a, b)
  if (order !== 0 || a === b) return order
  withCase ??= new Intl.Collator(undefined, { caseFirst: 'lower' })
  return Math.sign(withCase.compare(a, b)) || (a > b ? -1 : 1)
}
