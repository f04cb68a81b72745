// The words of a question, and what of a list they name: columns, values in them, and months.
import { MONTHS } from '../../core/index.ts'
import { spaced } from '../../core/texts.ts'
import type { CellValue } from '../../types.ts'
import { type ColumnProfile, isYesNo, type TableProfile } from './profile.ts'
import { isVocabulary, VALUES } from './vocabulary.ts'

/** Letters as people type them who have no accents at hand. */
const withoutAccents = (text: string): string =>
  /[\u00c0-\uffff]/.test(text)
    ? text
        .normalize('NFD')
        .replace(/[\u0300-\u036f]/g, '')
        .normalize()
    : text

/** A text as words between single blanks, in lower case, without accents and punctuation. Decimal points stay. */
export function phrase(text: string): string {
  return withoutAccents(text)
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replaceAll('&', ' and ')
    .replace(/(\d),(?=\d{3}(\D|$))/g, '$1')
    .replace(/'s?(?=[^\p{L}\p{N}]|$)/gu, ' ')
    .replace(/[^\p{L}\p{M}\p{N}#%'.]+|\.(?!\d)|(?<!\d)\./gu, ' ')
    .replace(/[#%]/g, ' $& ')
    .replace(/\s+/g, ' ')
    .trim()
}

/** The forms in which people write a name: singular and plural. */
export function variants(name: string): string[] {
  const base = phrase(name)
  const forms = [base]
  if (base.endsWith('ies')) forms.push(`${base.slice(0, -3)}y`, base.slice(0, -1))
  else if (base.endsWith('es')) forms.push(base.slice(0, -2), base.slice(0, -1))
  else if (base.endsWith('s')) forms.push(base.slice(0, -1), `${base}es`)
  else forms.push(`${base}s`, `${base}es`, ...(base.endsWith('y') ? [`${base.slice(0, -1)}ies`] : []))
  return forms.filter(form => form.length >= 2)
}

export type Thing =
  | { kind: 'column'; col: ColumnProfile }
  | { kind: 'value'; col: ColumnProfile; value: CellValue }
  | { kind: 'month'; month: number }

/** Something that the words from `from` to before `to` name. */
export interface Mention {
  from: number
  to: number
  /** Several when a value stands in several columns. */
  things: Thing[]
}

interface Candidate {
  text: string
  thing: Thing
  /** 0 for full names and values, 1 for one word of a name, 2 for what only means a value beside its column. */
  rank: 0 | 1 | 2
}

const withoutBrackets = (name: string): string => name.replace(/\s*[([].*$/, '')

/** The names that a column goes by. */
function namesOf({ name }: ColumnProfile): string[] {
  const plain = spaced(withoutBrackets(name)) || name
  // Budgets have a column "Mar" for March.
  const month = MONTHS.filter(full => full.slice(0, 3) === name.toLowerCase())
  return [name, spaced(name), plain, plain.replace(/(.)\s+name$/i, '$1'), ...month]
}

const wordsOf = ({ name }: ColumnProfile): string[] => phrase(spaced(withoutBrackets(name))).split(' ')

/** "Paid By" goes by no name of one word. */
const JOINTS = new Set(['by', 'of', 'in', 'at', 'on', 'for', 'to', 'from', 'per', 'and'])

/** Words that say no more than that a column has categories. */
const KINDS = new Set(['type', 'kind', 'category', 'method'])

const ID = new Set(['id', 'no', 'number', 'code', '#'])

export const isId = (col: ColumnProfile): boolean => col.kind === 'id' || ID.has(wordsOf(col).at(-1)!)

/** Whether a column of texts tells which rows belong together. */
export const isRepeatedId = (col: ColumnProfile): boolean =>
  (col.kind === 'text' || col.kind === 'category') && ID.has(wordsOf(col).at(-1)!) && col.distinct < col.filled

function columnCandidates({ cols }: TableProfile): Candidate[] {
  const known = cols.filter(({ kind }) => kind !== 'skip')
  return known.flatMap(col => {
    const thing: Thing = { kind: 'column', col }
    const full = new Set(namesOf(col).flatMap(variants))
    const others = new Set(cols.filter(other => other !== col).flatMap(wordsOf))
    const words = wordsOf(col)
    const alone = variants(words.at(-1)!)
    const short = alone.some(form => others.has(form)) || JOINTS.has(words.at(-1)!) ? [] : alone
    // "Units" are what "Units Sold" counts.
    if ((col.kind === 'measure' || isYesNo(col)) && !others.has(words[0]!) && !isVocabulary(words[0]!))
      short.push(words[0]!)
    // People say "fuel" for a fuel type, but payments are no payment methods.
    if (col.kind === 'category' && words.length === 2 && KINDS.has(words[1]!) && !others.has(words[0]!)) {
      short.push(words[0]!)
    }
    // Where a row is a part of an order, an "Order ID" repeats, and orders are what it names.
    const isNamed = (other: ColumnProfile): boolean =>
      other !== col && other.kind !== 'date' && wordsOf(other).includes(words[0]!)
    if (words.length === 2 && isRepeatedId(col) && !cols.some(isNamed)) short.push(...variants(words[0]!))
    // "Malaria cases" are those that "Malaria cases reported" counts.
    for (let length = 2; length < words.length; length++) {
      for (const run of [words.slice(0, length), words.slice(-length)]) {
        const text = run.join(' ')
        const isShared = cols.some(other => other !== col && ` ${wordsOf(other).join(' ')} `.includes(` ${text} `))
        // Where a name is cut, no word of any question stands.
        const cut = run[0] === words[0] ? run.at(-1)! : run[0]!
        if (!isShared && !isVocabulary(cut)) short.push(text)
      }
    }
    return [
      ...[...full].map(text => ({ text, thing, rank: 0 as const })),
      ...short.filter(text => !full.has(text)).map(text => ({ text, thing, rank: 1 as const })),
    ]
  })
}

/** Such values mean nothing without their column. */
const needsColumn = (text: string, value: CellValue): boolean =>
  typeof value !== 'string' ||
  text.length < 2 ||
  /^(yes|no|true|false|\d+)$/.test(text) ||
  (isVocabulary(text) && !VALUES.has(text))

function valueCandidates(
  { cols }: TableProfile,
  asked: ReadonlySet<string>,
  capitals: ReadonlySet<string>,
): Candidate[] {
  // Most values of a long list begin with another letter than any word of the question.
  const letters = new Set([...asked].map(run => run[0]))
  return cols.flatMap(col =>
    (col.values ?? []).flatMap((value): Candidate[] => {
      const [first = ''] = /[\p{L}\p{N}#%]/u.exec(String(value ?? '')) ?? []
      if (value === null || !letters.has(withoutAccents(first).toLowerCase())) return []
      const own = phrase(String(value))
      const forms = col.kind === 'category' && typeof value === 'string' ? [own, ...variants(own)] : [own]
      const text = forms.find(form => form && asked.has(form))
      if (text === undefined) return []
      return [
        { text, thing: { kind: 'value', col, value }, rank: needsColumn(text, value) && !capitals.has(text) ? 2 : 0 },
      ]
    }),
  )
}

/** What people call those whom a list marks as female or male. */
const SEXES = [
  { value: /^(f|female|woman)$/i, words: ['women', 'woman', 'ladies', 'girls', 'females', 'female'] },
  { value: /^(m|male|man)$/i, words: ['men', 'man', 'gentlemen', 'boys', 'males', 'male'] },
]

const sexCandidates = ({ cats }: TableProfile): Candidate[] =>
  cats
    .filter(({ name }) => /\b(sex|gender)\b/i.test(spaced(name)))
    .flatMap(col =>
      SEXES.flatMap(({ value: test, words }) => {
        const value = col.values?.find(one => test.test(String(one).trim()))
        if (value === undefined) return []
        return words.map(text => ({ text, thing: { kind: 'value', col, value }, rank: 0 }) satisfies Candidate)
      }),
    )

const monthCandidates = ({ dates }: TableProfile): Candidate[] =>
  dates.length === 0
    ? []
    : MONTHS.flatMap((name, i) =>
        [...new Set([name, name.slice(0, 3)])].map(text => ({ text, thing: { kind: 'month', month: i + 1 }, rank: 0 })),
      )

const ORDER = { column: 0, value: 1, month: 2 }
/** Words of the longest name or value that a question can hold. */
const MOST_WORDS = 40

/** Words that may stand between a column and its value: "status is open". */
const JOINS = new Set(['is', 'was', 'are', 'were', 'of'])

/** Values in capitals that people also write small: "salaries in it". */
const SHORT = /^(\p{Lu}{2,3}|[^\P{Lu}AI])$/u
const PLACED = new Set(['in', 'for', 'of', 'from'])

const isColumnOf = ({ things: [thing] }: Mention, col: ColumnProfile): boolean =>
  thing?.kind === 'column' && thing.col === col

/** Whether a mention of a column stands right beside some words. */
export function besideColumn(
  words: readonly string[],
  chosen: readonly Mention[],
  { from, to }: Pick<Mention, 'from' | 'to'>,
  col: ColumnProfile,
): Mention | undefined {
  return chosen.find(
    mention =>
      isColumnOf(mention, col) &&
      (mention.from === to || mention.to === from || (mention.to === from - 1 && JOINS.has(words[from - 1]!))),
  )
}

/**
 * The words that a question has in capitals, unless it is written in nothing else: "IT" is no "it", and only the first
 * word of a question is an "A" of no meaning.
 */
export const capitalsIn = (question: string): ReadonlySet<string> =>
  new Set(
    question === question.toUpperCase()
      ? []
      : (question.match(/\b\p{Lu}{2,}\b|(?<=\S\s+)\p{Lu}(?![\p{L}\p{N}'’])/gu) ?? []).map(phrase),
  )

/** What a question names, in its order. Longer names go first; full names and values before parts of names. */
export function mentions(
  words: readonly string[],
  table: TableProfile,
  capitals: ReadonlySet<string> = new Set(),
): Mention[] {
  const runs = new Map<string, number[]>()
  for (let from = 0; from < words.length; from++) {
    for (let to = from + 1; to <= Math.min(words.length, from + MOST_WORDS); to++) {
      const text = words.slice(from, to).join(' ')
      runs.set(text, [...(runs.get(text) ?? []), from])
    }
  }
  const candidates = [
    ...columnCandidates(table),
    ...valueCandidates(table, new Set(runs.keys()), capitals),
    ...monthCandidates(table),
    ...sexCandidates(table),
  ]
  const found = candidates.flatMap(candidate => {
    const length = candidate.text.split(' ').length
    return (runs.get(candidate.text) ?? []).map(from => ({ ...candidate, from, to: from + length }))
  })
  found.sort(
    (a, b) =>
      a.rank - b.rank || b.text.length - a.text.length || a.from - b.from || ORDER[a.thing.kind] - ORDER[b.thing.kind],
  )
  const chosen: Mention[] = []
  for (const { rank, thing, from, to } of found) {
    const over = chosen.find(mention => mention.from < to && from < mention.to)
    const [first] = over?.things ?? []
    if (over && over.from === from && over.to === to && first?.kind === 'value' && thing.kind === 'value') {
      if (first.col !== thing.col) over.things.push(thing)
    }
    if (over) continue
    // "Month 3" means a value, "3 months" doesn't.
    const beside = rank === 2 && thing.kind === 'value' ? besideColumn(words, chosen, { from, to }, thing.col) : null
    const isShort = thing.kind === 'value' && SHORT.test(String(thing.value)) && PLACED.has(words[from - 1] ?? '')
    if (rank === 2 && !(beside && beside.to <= from) && !isShort) continue
    chosen.push({ from, to, things: [thing] })
  }
  return chosen.sort((a, b) => a.from - b.from)
}

/** Letters of a text that may be a person's name. */
const MOST_NAMED = 40
const MOST_PARTS = 3

/** Whether two words differ by one letter: missing, extra, changed or swapped with its neighbour. */
function isNear(a: string, b: string): boolean {
  if (Math.abs(a.length - b.length) > 1 || a === b) return false
  let from = 0
  while (from < a.length && a[from] === b[from]) from++
  const [x, y] = [a.slice(from), b.slice(from)]
  return (
    x.slice(1) === y.slice(1) ||
    x.slice(1) === y ||
    x === y.slice(1) ||
    (x[0] === y[1] && x[1] === y[0] && x.slice(2) === y.slice(2))
  )
}

/** Whether one word is another one with an ending: "ship" and "shipped". */
export function isStem(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a, b] : [b, a]
  return short.length >= 4 && long.startsWith(short) && /^(d|.?ed|.?ing)$/.test(long.slice(short.length))
}

/** A word that a misspelled one may mean. */
export function likelyWord(word: string, table: TableProfile, others: readonly string[]): string | undefined {
  const texts = table.cols.flatMap(({ values = [] }) => values.filter(value => typeof value === 'string'))
  // "Ada" for Ada Lunt, when there is one of that name.
  const isNamedSo = (text: string): boolean => {
    if (text.length > MOST_NAMED || !text.toLowerCase().includes(word)) return false
    const parts = phrase(text).split(' ')
    return parts.length <= MOST_PARTS && parts.includes(word)
  }
  const named = texts.filter(isNamedSo)
  if (word.length >= 3 && named[0]) return named[0].trim()
  if (word.length < 3) return undefined
  const names = table.cols.filter(({ kind }) => kind !== 'skip').flatMap(({ name }) => spaced(name).split(' '))
  const values = table.cats.flatMap(({ values = [] }) => values.flatMap(value => String(value).split(' ')))
  const stem = values.find(value => isStem(word, value.toLowerCase()))
  // Men are no misspelled mean.
  const keys = others.filter(known => known !== 'mean' || word.length >= known.length)
  return stem ?? [...names, ...values, ...keys].find(known => known.length >= 4 && isNear(word, known.toLowerCase()))
}
