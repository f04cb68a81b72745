// Makes the spelling word list, one word a line, from the packages `word-list` and `dictionary-en`. The first has more
// words, all in small letters; the second has names, abbreviations and contractions as they are written. Run
// `node data/words.ts` after a new version of a package.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import dictionary from 'dictionary-en'
import list from 'word-list'

/** One way to make a word out of another, such as "y" becoming "ies" behind a consonant. */
interface Ending {
  flag: string
  isPrefix: boolean
  taken: string
  added: string
  fits: RegExp
}

const ENDING = /^([PS])FX (\S) +(\S+) +(\S+) +(\S+)/

function endingsOf(rules: string): Ending[] {
  return rules.split('\n').flatMap(line => {
    const [, kind, flag = '', taken = '', added = '', when = ''] = ENDING.exec(line) ?? []
    if (!kind) return []
    const isPrefix = kind === 'P'
    const fits = new RegExp(isPrefix ? `^${when}` : `${when}$`)
    return [{ flag, isPrefix, taken: taken === '0' ? '' : taken, added, fits }]
  })
}

/** Possessives, which every word has, the parts of ordinal numbers, and words that are never to be suggested. */
const POSSESSIVE = 'M'
const LEFT_OUT = /[!c]/

function* formsOf(entry: string, endings: readonly Ending[]): Generator<string> {
  const [word = '', flags = ''] = entry.trim().split('/')
  if (word === '' || /\d/.test(word) || LEFT_OUT.test(flags)) return
  const own = endings.filter(({ flag }) => flag !== POSSESSIVE && flags.includes(flag))
  const suffixed = own
    .filter(({ isPrefix, fits }) => !isPrefix && fits.test(word))
    .map(({ taken, added }) => word.slice(0, word.length - taken.length) + added)
  for (const form of [word, ...suffixed]) {
    yield form
    for (const { isPrefix, added } of own) if (isPrefix) yield added + form
  }
}

/** Everyday words of offices that are younger than the packages' lists. */
const OFFICE_WORDS =
  'backend backends config configs datasheet datasheets eg fintech frontend frontends Kyiv mgmt offboarding onboarding'

const decode = (bytes: Uint8Array): string => new TextDecoder().decode(bytes)
const endings = endingsOf(decode(dictionary.aff))
const words = new Set(readFileSync(list, 'utf8').toLowerCase().split(/\s+/).filter(Boolean))
for (const entry of decode(dictionary.dic).split('\n').slice(1)) {
  for (const form of formsOf(entry, endings)) words.add(form)
}
// The first package leaves out words of one letter, the second counts every letter as one.
for (const word of words) if (word.length === 1) words.delete(word)
for (const word of ['a', 'i']) words.add(word)
for (const word of OFFICE_WORDS.split(' ')) words.add(word)

// In the order of their small letters, in which the program looks words up.
const keyed = Array.from(words, word => [word.toLowerCase(), word] as const)
keyed.sort(([a, first], [b, second]) => (a === b ? (first > second ? -1 : 1) : a < b ? -1 : 1))
const target = join(import.meta.dirname, '../app/src/ui/data')
mkdirSync(target, { recursive: true })
writeFileSync(join(target, 'words.txt'), `${keyed.map(([, word]) => word).join('\n')}\n`)
console.log(`${keyed.length} words`)
