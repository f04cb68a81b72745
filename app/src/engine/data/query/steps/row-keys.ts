// Rows told apart by their values in some columns. Every different combination gets a number, counted from 0, so
// that steps can keep what they know of it in plain lists.
import type { CellValue } from '../../../types.ts'
import type { QueryRow } from '../../../workbook/query-records.ts'
import { joinKey } from '../../model/model-values.ts'

/** Different values of one column are counted up to this, so that a pair of numbers fits into one. */
const MOST_VALUES = 2 ** 26

/** Texts are the same in any letter case, blanks are the same; the number 1 and the text "1" are not. */
class ValueNumbers {
  readonly #known = new Map<CellValue, number>()
  #next = 0

  /** The number of a value; without `add`, -1 for one that wasn't met before. */
  of(value: CellValue, add: boolean): number {
    const before = this.#known.get(value)
    if (before !== undefined) return before
    // A number and a text never meet under one key, for the folded form of a text is a text.
    const folded = value === '' ? null : typeof value === 'string' ? value.toLowerCase() : value
    let number = this.#known.get(folded)
    if (number === undefined) {
      if (!add) return -1
      number = this.#next++
      this.#known.set(folded, number)
    }
    this.#known.set(value, number)
    return number
  }
}

export class RowKeys {
  readonly #columns: ValueNumbers[]
  /** For each column but the first: the number of what stands before it and of its value, to a number for both. */
  readonly #pairs: Map<number, number>[]

  constructor(columns: number) {
    this.#columns = Array.from({ length: columns }, () => new ValueNumbers())
    this.#pairs = Array.from({ length: Math.max(columns - 1, 0) }, () => new Map())
  }

  /** The number of a row's values at these places; a new one when they weren't met before. */
  add(row: QueryRow, places: readonly number[]): number {
    return this.#number(row, places, true)
  }

  /** The same, or -1 when they weren't met before. */
  find(row: QueryRow, places: readonly number[]): number {
    return this.#number(row, places, false)
  }

  #number(row: QueryRow, places: readonly number[], add: boolean): number {
    if (places.length === 0) return 0
    let number = this.#columns[0]!.of(row[places[0]!]!, add)
    for (let i = 1; i < places.length && number >= 0; i++) {
      const value = this.#columns[i]!.of(row[places[i]!]!, add)
      if (value < 0) return -1
      const pairs = this.#pairs[i - 1]!
      const pair = number * MOST_VALUES + value
      const known = pairs.get(pair)
      number = known ?? (add ? pairs.size : -1)
      if (known === undefined && add) pairs.set(pair, number)
    }
    return number
  }
}

const keysOf = (row: QueryRow, places: readonly number[]): QueryRow =>
  places.map(c => {
    const value = row[c]!
    return typeof value === 'string' ? joinKey(value) : value
  })

/** Keys by which rows of two tables belong together. Codes are often numbers in one and texts in the other. */
export class JoinKeys {
  readonly #keys: RowKeys
  readonly #places: readonly number[]

  constructor(columns: number) {
    this.#keys = new RowKeys(columns)
    this.#places = Array.from({ length: columns }, (_, i) => i)
  }
  /** The number of a row's values at these places; a new one when they weren't met before. */
  add(row: QueryRow, places: readonly number[]): number {
    return this.#keys.add(keysOf(row, places), this.#places)
  }
  /** The same, or -1 when they weren't met before. */
  find(row: QueryRow, places: readonly number[]): number {
    return this.#keys.find(keysOf(row, places), this.#places)
  }
}
