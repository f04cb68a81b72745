// Finds the type that a column has by what most of its values are. The others stay the texts that they
// are, as in cells: one "n/a" makes no texts of the numbers around it. Codes are another matter:
// beside 007, the 12 is a code, too.
import { withPoint } from '../../core/text-signs.ts'
import { ListedColumns } from '../../edit/entries/columns.ts'
import type { Kind as TextKind } from '../../edit/entries/kinds.ts'
import { PhoneColumns } from '../../edit/entries/phones.ts'
import type { CellValue } from '../../types.ts'
import type { ColumnType } from '../../workbook/query-records.ts'
import { asTyped, converter, type Kind, kindOfText, numberKind, plainNumber } from './query-values.ts'

/** What earlier data have told of a column. */
export interface KnownType {
  readonly type: ColumnType
  /** All its texts were words, or at most 12,50 among words: numbers and dates may still come. */
  readonly areWords?: boolean
  /** Its short times are minutes and seconds, as longer ones beside them told. */
  readonly areMinutes?: boolean
}

export interface FoundType extends Required<KnownType> {
  /** Turns a value into one of the type. What is of another kind stays as it is. */
  readonly read: (value: CellValue) => CellValue
}

type Family = 'numbers' | 'days' | 'hours' | 'answers'
const FAMILIES: ReadonlyMap<ColumnType, Family> = new Map([
  ['whole', 'numbers'],
  ['number', 'numbers'],
  ['currency', 'numbers'],
  ['percent', 'numbers'],
  ['date', 'days'],
  ['datetime', 'days'],
  ['time', 'hours'],
  ['duration', 'hours'],
  ['bool', 'answers'],
])

/** Numbers that are amounts: a column with some of them is none of codes. */
const AMOUNTS: readonly ColumnType[] = ['number', 'currency', 'percent']

/** The type that holds values of several types of one family. */
function widest(types: ReadonlySet<ColumnType>): ColumnType {
  const [first = 'any'] = types
  if (types.size === 1) return first
  if (types.has('datetime')) return 'datetime'
  if (types.has('duration')) return 'duration'
  if (types.has('number')) return 'number'
  return types.has('percent') ? (types.has('currency') ? 'number' : 'percent') : 'currency'
}

/** A single 12,50 among words could be a list: later data tell. */
const mayBeAmount = (text: string): boolean => /\d,\d\d(?!\d)/.test(text) && withPoint(text) !== null

/** At most this many different texts of a column are looked at together. */
const MOST_TEXTS = 50_000

/** Takes all values of a column, and then tells its type. */
export class TypeFinder {
  readonly #known: KnownType
  readonly #numbersAre: ColumnType
  /** How many values there are of each type. */
  readonly #counts = new Map<ColumnType, number>()
  /** Texts that aren't simply numbers, with how often each is there. */
  readonly #texts = new Map<string, { times: number; looks: TextKind | null }>()
  readonly #column = new ListedColumns()
  readonly #phones = new PhoneColumns()
  #hasNumbers = false

  /** `numbersAre` is the type that the column has already: without it, dates are numbers like others. */
  constructor(numbersAre: ColumnType = 'any', known: KnownType = { type: 'any' }) {
    this.#numbersAre = numbersAre
    this.#known = known
  }

  add(value: CellValue | undefined): void {
    if (typeof value === 'string') this.#addText(value)
    else if (typeof value === 'number') {
      this.#hasNumbers = true
      this.#column.add(0, String(value))
      this.#count(this.#typeOfNumber(value))
    } else if (typeof value === 'boolean') this.#count('bool')
  }
  #count(type: ColumnType, times = 1): void {
    this.#counts.set(type, (this.#counts.get(type) ?? 0) + times)
  }
  #typeOfNumber(value: number): ColumnType {
    const type = this.#numbersAre
    const family = FAMILIES.get(type)
    if (family === 'days') return Number.isInteger(value) ? type : 'datetime'
    if (family === 'hours') return value >= 0 && value < 1 ? type : 'duration'
    return type === 'percent' || type === 'currency' ? type : numberKind(value)
  }
  #addText(text: string): void {
    const plain = plainNumber(text)
    if (!Number.isNaN(plain)) {
      this.#count(numberKind(plain))
      this.#column.add(0, text)
      this.#phones.add(0, text, text)
    } else {
      const before = this.#texts.get(text)
      if (before) {
        before.times++
        this.#column.addAgain(0, text, before.looks)
      } else if (this.#texts.size < MOST_TEXTS) {
        const typed = asTyped(text)
        this.#texts.set(text, { times: 1, looks: this.#column.add(0, typed) })
        this.#phones.add(0, text, typed)
      } else this.#count(kindOfText(text) ?? 'any')
    }
  }

  /** Tells that other columns have decimal commas. */
  knowCommas(): void {
    this.#column.knowCommas(0)
  }
  /** Whether it was given amounts such as 950.50-. */
  get hasMinusBehind(): boolean {
    return this.#column.hasMinusBehind
  }
  /** Tells that another column has such amounts: then 3- is a number here, too, if there are only numbers beside it. */
  knowMinusBehind(): void {
    const hasNumbers = this.#counts.size > 0
    if (hasNumbers && this.#texts.keys().every(text => /^\s*\d+-\s*$/.test(text))) this.#column.add(0, '0.5-')
  }

  /** Takes a text for what it is in this column, which all its texts together tell. */
  #kindOf(text: string): Kind | null {
    const entry = asTyped(text)
    const typed = this.#column.typed(0, entry)
    // Minutes of a race, 42:15 beside 1:02:30, are no time of the day.
    if (typed !== entry && typed?.startsWith('0:')) return 'duration'
    return typed === null ? 'text' : kindOfText(typed)
  }

  /** The type of the column, once it has all values. */
  find(): FoundType {
    const known = this.#known
    if (known.type === 'text' && !known.areWords) return this.#found('text')
    if (known.type === 'any' && !this.#hasNumbers && this.#phones.has(0)) return this.#found('text')
    const counts = this.#counts
    if (FAMILIES.get(known.type) === 'numbers') this.#column.knowNumbers(0)
    if (FAMILIES.get(known.type) === 'days') this.#column.knowDates(0)
    if (known.areMinutes) this.#column.knowMinutes(0)
    if (AMOUNTS.includes(known.type)) this.#column.add(0, '5%')
    let [words, haveDigits, hasAmount] = [counts.get('text') ?? 0, false, false]
    for (const [text, { times }] of this.#texts) {
      const kind = this.#kindOf(text)
      if (kind && kind !== 'text') this.#count(kind, times)
      if (kind !== 'text') continue
      words++
      if (mayBeAmount(text)) hasAmount = true
      else haveDigits ||= /\d/.test(text)
    }
    const family = this.#family()
    if ((family === null || family === 'numbers') && this.#column.areNames(0)) {
      return this.#found('text', hasAmount && !haveDigits)
    }
    const types = new Set([...counts.keys()].filter(type => FAMILIES.get(type) === family))
    const fitting = types.values().reduce((sum, type) => sum + counts.get(type)!, 0)
    if (FAMILIES.has(known.type) && (family === null || FAMILIES.get(known.type) === family)) types.add(known.type)
    else if (fitting < words + this.#beside(family)) return this.#found(this.#hasNumbers ? 'any' : 'text', !haveDigits)
    return this.#found(types.size === 0 ? known.type : widest(types), known.areWords)
  }
  /** The family of most values; the one that is known, when there are any of it. */
  #family(): Family | null {
    const sums = new Map<Family, number>()
    for (const [type, count] of this.#counts) {
      const family = FAMILIES.get(type)
      if (family) sums.set(family, (sums.get(family) ?? 0) + count)
    }
    const known = FAMILIES.get(this.#known.type)
    if (known && sums.has(known)) return known
    const [most] = [...sums].sort(([, a], [, b]) => b - a)
    return most?.[0] ?? null
  }
  /** How many values are of other families. */
  #beside(family: Family | null): number {
    const others = this.#counts.entries().filter(([type]) => FAMILIES.has(type) && FAMILIES.get(type) !== family)
    return others.reduce((sum, [, count]) => sum + count, 0)
  }

  #found(type: ColumnType, areWords = false): FoundType {
    const convert = converter(type)
    const family = FAMILIES.get(type)
    const areMinutes = this.#column.areMinutes(0)
    if (!family) return { type, areWords, areMinutes, read: convert }
    const known = new Map<string, CellValue>()
    const readText = (text: string): CellValue => {
      const kind = this.#kindOf(text)
      if (kind === null) return null
      return FAMILIES.get(kind) === family ? convert(this.#column.typed(0, asTyped(text))) : text
    }
    const read = (value: CellValue): CellValue => {
      if (typeof value !== 'string') return value
      const plain = family === 'numbers' ? plainNumber(value) : Number.NaN
      if (!Number.isNaN(plain)) return convert(plain)
      let result = known.get(value)
      if (result === undefined) {
        result = readText(value)
        if (known.size < MOST_TEXTS) known.set(value, result)
      }
      return result
    }
    return { type, areWords, areMinutes, read }
  }
}
