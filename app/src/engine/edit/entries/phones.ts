// Telephone numbers such as 601 234 567, as they are written in several countries that also part thousands by blanks.
import { numberOfText } from '../../core/index.ts'
import { PHONE_ABROAD } from '../../core/text-signs.ts'

/** Amounts of that size mostly end in zeros. */
const PHONE = /^\s*[1-9]\d\d[ \u00a0]\d{3}[ \u00a0](?!000)\d{3}\s*$/
/** 030 123 456 is nothing else. */
const WITH_PREFIX = /^\s*0\d+[ \u00a0]\d/
/** A single one may be an amount. */
const LEAST_PHONES = 2

/** Few telephone numbers end in zeros: among this many others, one that does is no amount. */
const ROUND = /^\s*[1-9]\d\d[ \u00a0]\d{3}[ \u00a0]000\s*$/
const OTHERS = 50

/** Whether a text looks like a telephone number rather than like an amount. */
export const isPhone = (text: string): boolean => PHONE.test(text)

/** Tells which columns of a list hold telephone numbers: those whose only numbers look like them. */
export class PhoneColumns {
  readonly #phones: number[] = []
  readonly #round: number[] = []

  /** Takes a field, and how it is typed here; null for one that stays as it is. */
  add(c: number, field: string, typed: string | null): void {
    const count = this.#phones[c] ?? 0
    if (count < 0 || typed === null) return
    if (isPhone(field)) this.#phones[c] = count + 1
    else if (WITH_PREFIX.test(field) || PHONE_ABROAD.test(field.trim())) this.#phones[c] = count + LEAST_PHONES
    else if (ROUND.test(field)) this.#round[c] = (this.#round[c] ?? 0) + 1
    else if (numberOfText(typed) !== null) this.#phones[c] = Number.NEGATIVE_INFINITY
  }

  has(c: number): boolean {
    return (this.#phones[c] ?? 0) >= Math.max(LEAST_PHONES, OTHERS * (this.#round[c] ?? 0))
  }
}
