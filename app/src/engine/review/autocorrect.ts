// AutoCorrect: mends a typed text when it is entered. It only touches what can't have been meant: "(c)" is a sign
// before a year and a letter elsewhere, and "MWh" looks like a slip of the Shift key, but "mwh" is no word.
import type { TableHabits } from '../edit/lists/written-records.ts'
import { isRecord } from '../workbook/plain-data.ts'
import { isAddress } from './spelling.ts'
import type { WordList } from './word-list.ts'

export type CorrectionPair = [replace: string, by: string]

/** What a person has chosen. A switch is off only when it is false. */
export interface AutoCorrectOptions {
  twoCaps?: boolean
  days?: boolean
  capsLock?: boolean
  replaceText?: boolean
  /** Typed web and e-mail addresses become links. */
  links?: boolean
  /** Tables take in what is typed beside them, and fill their columns with a typed formula. */
  tableGrow?: boolean
  tableFill?: boolean
  /** Own pairs, in the order in which they were added. */
  list?: CorrectionPair[]
  /** Built-in pairs that were deleted, by what they replace. */
  removed?: string[]
}

const SWITCHES = ['twoCaps', 'days', 'capsLock', 'replaceText', 'links', 'tableGrow', 'tableFill'] as const
const isPair = (data: unknown): data is CorrectionPair =>
  Array.isArray(data) && data.length === 2 && data.every(text => typeof text === 'string') && data[0] !== ''

/** The usable part of stored choices. */
export function autoCorrectOptions(stored: unknown): AutoCorrectOptions {
  if (!isRecord(stored)) return {}
  const { list, removed } = stored
  const off = SWITCHES.filter(name => stored[name] === false).map(name => [name, false])
  return {
    ...Object.fromEntries(off),
    list: Array.isArray(list) ? list.filter(isPair) : [],
    removed: Array.isArray(removed) ? removed.filter(text => typeof text === 'string') : [],
  }
}

/** What tables do by themselves. */
export const tableHabits = ({ tableGrow, tableFill }: AutoCorrectOptions): TableHabits => ({
  grow: tableGrow !== false,
  fill: tableFill !== false,
})

/** Signs first, then words. */
export const AUTOCORRECT: readonly Readonly<CorrectionPair>[] = [
  ['(c)', '©'],
  ['(r)', '®'],
  ['(tm)', '™'],
  ['(e)', '€'],
  ['...', '…'],
  ['-->', '→'],
  ['<--', '←'],
  ['==>', '⇒'],
  ['<==', '⇐'],
  ['<=>', '⇔'],
  ['abbout', 'about'],
  ['accomodate', 'accommodate'],
  ['acheive', 'achieve'],
  ['adress', 'address'],
  ['alot', 'a lot'],
  ['beleive', 'believe'],
  ['calender', 'calendar'],
  ['comittee', 'committee'],
  ['definately', 'definitely'],
  ['enviroment', 'environment'],
  ['existance', 'existence'],
  ['febuary', 'February'],
  ['goverment', 'government'],
  ['i', 'I'],
  ["i'm", "I'm"],
  ["i've", "I've"],
  ["i'll", "I'll"],
  ['occured', 'occurred'],
  ['recieve', 'receive'],
  ['seperate', 'separate'],
  ['teh', 'the'],
  ['thier', 'their'],
  ['tommorow', 'tomorrow'],
  ['untill', 'until'],
  ['wich', 'which'],
  ['wierd', 'weird'],
]

/** Signs that may as well be letters in parentheses, or part of a line: where each is meant. */
const WHERE_MEANT: { readonly [sign: string]: RegExp } = {
  '(c)': /(?<!\(b\).*)\(c\)(?=\s*(?:1[5-9]|20)\d\d(?!\d))/gis,
  '(e)': /\(e\)(?=\s*\d)/gi,
  '(r)': /(?<=\p{L}{2})(?<!\b(?:abs|cos|exp|ln|log|max|min|sin|sqrt|sum|tan))\(r\)/giu,
  '(tm)': /(?<=\p{L}{2})\(tm\)/giu,
  '...': /(?<!\.)\.{3}(?!\.)/g,
  '-->': /(?<!-)-->/g,
  '<--': /<--(?!-)/g,
  '==>': /(?<!=)==>/g,
  '<==': /<==(?!=)/g,
}

const DAYS = ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday']
/** Written like slips of the Shift key, though their small letters are words. */
const MEANT = new Set(['iOS', 'cAMP', 'MEd', 'BEd', 'MEng', 'dBA', 'VAr'])

/** What replaces what, by small letters. Own pairs come in the place of built-in ones. */
interface Pairs {
  all: ReadonlyMap<string, string>
  own: ReadonlySet<string>
}

function pairsOf({ list = [], removed = [] }: AutoCorrectOptions): Pairs {
  const gone = new Set(removed)
  const used = (pairs: readonly Readonly<CorrectionPair>[]) =>
    pairs.filter(([from]) => !gone.has(from)).map(([from, to]) => [from.toLowerCase(), to] as const)
  const own = used(list)
  return { all: new Map([...used(AUTOCORRECT), ...own]), own: new Set(own.map(([from]) => from)) }
}

const capitalized = (text: string): string => text.slice(0, 1).toUpperCase() + text.slice(1)

/** "I" in English; in many other languages "i" is a word. */
function isEnglishAround(runs: readonly string[], i: number, words: WordList | null): boolean {
  if (!words) return false
  const neighbours = [runs[i - 1], runs[i + 1]].filter(run => run !== undefined)
  return neighbours.every(run => words.has(run.replace(/^[^\p{L}]+|[^\p{L}]+$/gu, '').replaceAll('’', "'")))
}

/** Replaces whole words; the blanks between them stay. */
function replaceWords(text: string, { all, own }: Pairs, words: WordList | null): string {
  const parts = text.split(/(\s+)/)
  const runs = parts.filter((part, i) => i % 2 === 0 && part !== '')
  let i = -1
  return parts
    .map((part, at) => {
      if (at % 2 === 1 || part === '') return part
      i++
      const letters = part.toLowerCase()
      const by = all.get(letters)
      if (by === undefined || (!own.has(letters) && WHERE_MEANT[letters])) return part
      if (letters === 'i' && !own.has(letters) && !isEnglishAround(runs, i, words)) return part
      return /^[A-Z]/.test(part) && /^[a-z]/.test(by) ? capitalized(by) : by
    })
    .join('')
}

/** Replaces signs wherever they stand. */
function replaceSigns(text: string, { all, own }: Pairs): string {
  let now = text
  for (const [sign, by] of all) {
    if (/^[\p{L}\p{N}_\s]/u.test(sign)) continue
    const meant = own.has(sign) ? undefined : WHERE_MEANT[sign]
    now = meant ? now.replace(meant, () => by) : now.replaceAll(sign, () => by)
  }
  return now
}

const AMOUNT = /^(?:\(e\))?[-+\d.,]+%?$/i
/** Amounts have a point between digits, too. */
const leadsSomewhere = (run: string): boolean => isAddress(run) && !AMOUNT.test(run)

/** Applies a change to what is no address. */
const outsideAddresses = (text: string, change: (text: string) => string): string => {
  const parts = text.split(/(\S+)/)
  if (!parts.some(leadsSomewhere)) return change(text)
  // Stretches between addresses are changed as a whole: signs and words look at what is beside them.
  const stretches: string[] = ['']
  for (const part of parts) {
    if (leadsSomewhere(part)) stretches.push(part, '')
    else stretches[stretches.length - 1] += part
  }
  return stretches.map((stretch, i) => (i % 2 === 0 ? change(stretch) : stretch)).join('')
}

const TWO_CAPITALS = /(?<![\p{L}\p{N}_])[A-Z]{2}[a-z]+(?![\p{L}\p{N}_])/gu
const CAPS_LOCK = /(?<![\p{L}\p{N}_])[a-z][A-Z]{2,}(?![\p{L}\p{N}_])/gu
const SMALL = /(?<![\p{L}\p{N}_])[a-z]+(?![\p{L}\p{N}_])/gu

/** A word whose capitals were a slip, with the first one alone; any other word as it is. */
function mendCapitals(word: string, words: WordList | null): string {
  const letters = word.toLowerCase()
  const isSlip = DAYS.includes(letters) || (!/x$/i.test(word) && !MEANT.has(word) && isOrdinary(words, word))
  return isSlip ? capitalized(letters) : word
}
/** Whether the list has a word in small letters, and not as it is written. */
function isOrdinary(words: WordList | null, word: string): boolean {
  const forms = words?.formsOf(word) ?? []
  return forms.includes(word.toLowerCase()) && !forms.includes(word)
}

/**
 * A typed text with its slips mended. Formulas, numbers, texts behind an apostrophe and addresses stay as they are, and
 * so do capitals as long as there is no word list.
 */
export function applyAutoCorrect(text: string, options: AutoCorrectOptions, words: WordList | null): string {
  if (text === '' || /^[=+\-@']/.test(text) || !Number.isNaN(Number(text))) return text
  return outsideAddresses(text, stretch => {
    let now = stretch
    if (options.replaceText !== false) {
      const pairs = pairsOf(options)
      now = replaceSigns(replaceWords(now, pairs, words), pairs)
    }
    if (options.twoCaps !== false) {
      now = now.replace(TWO_CAPITALS, word => (/^..s$/.test(word) ? word : mendCapitals(word, words)))
    }
    if (options.days !== false) now = now.replace(SMALL, word => (DAYS.includes(word) ? capitalized(word) : word))
    if (options.capsLock !== false) now = now.replace(CAPS_LOCK, word => mendCapitals(word, words))
    return now
  })
}
