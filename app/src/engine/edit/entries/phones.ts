// Telephone numbers such as 601 234 567, as they are written in several countries that also part thousands by blanks.
import { numberOfText } from '../../core/index.ts'

/** Amounts of that size mostly end in zeros. */
const PHONE = /^\s*[1-9]\d\d[ \u00a0]\d{3}[ \u00a0](?!000)\d{3}\s*$/
/** A single one may be an amount. */
const LEAST_PHONES = 2

/** Tells which columns of a list hold telephone numbers: those whose only numbers look like them. */
export class PhoneColumns {
  readonly #phones: number[] = []

  /** Takes a field, and how it is typed here; null for one that stays as it is. */
  add(c: number, field: string, typed: string | null): void {
    const count = this.#phones[c] ?? 0
    if (count < 0 || typed === null) return
    if (PHONE.test(field)) this.#phones[c] = count + 1
    else if (numberOfText(typed) !== null) this.#phones[c] = Number.NEGATIVE_INFINITY
  }

  has(c: number): boolean {
    return (this.#phones[c] ?? 0) >= LEAST_PHONES
  }
}
