// Amounts that are typed with their unit, such as "2 kg" or "20 min": texts, which formulas don't count.
import { withPoint } from './text-signs.ts'
import { numberOfText } from './typed-input.ts'

/** "2nd" is a place in a row, and no amount. */
const AMOUNT = /^(?!\d+(?:st|nd|rd|th)$)([-+]?\d+(?:[.,]\d+)*)\s?\p{L}+\.?$/iu
/** Footnotes behind a number, as lists of web pages have them: 1,234[3] and 1,234¹. 10³ is a power. */
const NOTED = /^(?!10[²³⁴-⁹])([-+]?\d+(?:[.,]\d+)*)\s?(?:(?:\[\w{1,3}\])+|[¹²³⁴-⁹][⁰¹²³⁴-⁹,]*)$/

/** The number before a unit, as it is typed alone; null for numbers and all other texts. */
export function numberBeforeUnit(text: string): string | null {
  const [, number] = AMOUNT.exec(text.trim()) ?? NOTED.exec(text.trim()) ?? []
  if (number === undefined || numberOfText(text) !== null) return null
  return numberOfText(number) === null ? withPoint(number) : number
}
