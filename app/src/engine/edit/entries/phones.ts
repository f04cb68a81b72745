// Telephone numbers such as 601 234 567, as they are written in several countries that also part thousands by blanks.
import { numberOfText } from '../../core/index.ts'
import { PHONE_ABROAD } from '../../core/text-signs.ts'

/** Amounts of that size mostly end in zeros. */
const PHONE = /^\s*[1-9]\d\d[ \u00a0]\d{3}[ \u00a0](?!000)\d{3}\s*$/
/** 030 123 456 is nothing else. */
const WITH_PREFIX = /^\s*0\d+[ \u00a0]\d/
/** Some telephone numbers end in zeros or have no blanks, and 0 stands for none. Most of a column don't look so. */
const EITHER = /^\s*(?:[1-9]\d\d[ \u00a0](?!000)\d{3}[ \u00a0]000|[1-9]\d{8}|0)\s*$/
/** Addresses and the like are neither, and a column may have many. */
const WORD = /\p{L}{4}/u
/** A single one may be an amount. */
const LEAST_PHONES = 2
/** Among this many telephone numbers, one that looks like an amount is none. */
const PHONES_AN_AMOUNT = 10
/** Where more amounts than telephone numbers came first, the rest needn't be looked at. */
const MANY_AMOUNTS = 50

/** Whether a text looks like a telephone number rather than like an amount. */
export const isPhone = (text: string): boolean => PHONE.test(text)

/** Tells which columns of a list hold telephone numbers: those whose numbers look like them. */
export class PhoneColumns {
  readonly #phones: number[] = []
  readonly #either: number[] = []
  readonly #amounts: number[] = []

  /** Takes a field, and how it is typed here; null for one that stays as it is. */
  add(c: number, field: string, typed: string | null): void {
    const phones = this.#phones[c] ?? 0
    const amounts = this.#amounts[c] ?? 0
    if (typed === null || !/\d/.test(field) || WORD.test(field) || (amounts > MANY_AMOUNTS && amounts > phones)) return
    if (isPhone(field)) this.#phones[c] = phones + 1
    else if (WITH_PREFIX.test(field) || PHONE_ABROAD.test(field.trim())) this.#phones[c] = phones + LEAST_PHONES
    else if (EITHER.test(field)) this.#either[c] = (this.#either[c] ?? 0) + 1
    else if (numberOfText(typed) !== null) this.#amounts[c] = amounts + 1
  }

  has(c: number): boolean {
    const least = Math.max(LEAST_PHONES, this.#either[c] ?? 0, PHONES_AN_AMOUNT * (this.#amounts[c] ?? 0))
    return (this.#phones[c] ?? 0) >= least
  }
}
