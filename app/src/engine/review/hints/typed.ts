// How to type what stayed a text, has no result, or may have been read in another way than it was meant: amounts and
// days as other countries write them.
import { LONGEST_AMOUNT, numberOfText, ordinaryAmount, parseDate, parseInput } from '../../core/index.ts'
import { SPACED_GROUP, withPoint } from '../../core/text-signs.ts'
import { isPhone } from '../../edit/entries/phones.ts'
import { parse, someNode, spansSheets } from '../../parser/index.ts'
import { isFormulaText } from '../../workbook/input.ts'

/** Says how an entry was read that may surprise people, and how to write what they may have meant. */
export interface TypingHint {
  /** Of each kind people are told once. */
  kind: string
  text: string
  /** The entry of another cell that it speaks of. */
  of?: string
}

/** The currencies that people put beside a number, by their codes and short names. */
const CURRENCIES: ReadonlySet<string> = new Set([
  ...Intl.supportedValuesOf('currency'),
  ...'kr kr. Fr. zł Kč Ft'.split(' '),
])
const NAMED_AMOUNT = /^(?:([^\d\s+-]+)\s?)?([-+]?\d[\d.,]*)(?:\s?([^\d\s.,][^\d\s]*))?$/

/** Whole amounts end in a dash where many people live: 980.- */
const DASHED = /[.,][-–—]{1,2}$/

/**
 * The number beside the name of a currency, or a dash for its cents, that aren't read as a part of it; null for others.
 */
function amountIn(text: string): string | null {
  if (DASHED.test(text)) {
    const whole = text.replace(DASHED, '')
    return numberOfText(whole) === null ? amountIn(whole) : whole
  }
  const [, before, number = '', after] = NAMED_AMOUNT.exec(text) ?? []
  if ((before === undefined) === (after === undefined) || !CURRENCIES.has((before ?? after)!)) return null
  const amount = numberOfText(number) === null ? withPoint(number) : number
  return amount === null || numberOfText(amount) === null ? null : amount
}

/** +49 170 123 */
const WITH_COUNTRY = /^\s*\+\d+ \d/

/**
 * The number of an amount as other countries write it, EUR 12 or 1.250,00, as it is typed here; null for all others.
 */
export function foreignAmount(text: string): string | null {
  if (text.length > LONGEST_AMOUNT || !/\d/.test(text) || numberOfText(text) !== null) return null
  if (isPhone(text) || WITH_COUNTRY.test(text)) return null
  const typed = ordinaryAmount(text)
  if (typed !== text) return typed
  const whole = text.trim().replace(SPACED_GROUP, '')
  const pointed = withPoint(text)
  return pointed !== null && numberOfText(pointed) !== null ? pointed : amountIn(whole)
}

const DAY_FIRST = /^(\d{1,2})([/.-])(\d{1,2})\2((?:19|20)\d\d|\d\d)$/
/** 2.1.10 is rather the number of a chapter than a day in 2010. */
const POSITION = /^\d+\.\d+\.[01]\d$/

/** The thousands of a number below 1,000 are not parted. Alone it is read all the same, in a list it stays a text. */
const SMALL_WITH_COMMA = /^[-+]?0,\d{3}$/

/** Says what 0,912 was taken for; null for all other numbers. */
export function smallWithComma(text: string): TypingHint | null {
  if (!SMALL_WITH_COMMA.test(text)) return null
  const meant = text.replace(',', '.')
  const hint = `"${text}" was taken as ${parseInput(text).value}. For decimals, type ${meant}.`
  return { kind: 'smallWithComma', text: hint }
}

/**
 * Prices have no three decimals, except for those of fuel and the like; many countries part their thousands by points.
 */
const POINTED_AMOUNT = /^(?:\p{Sc}\s?[1-9]\d{0,2}\.\d{3}|[1-9]\d{0,2}\.\d{3}\s?\p{Sc})$/u

/** Says what 1.250 € was taken for; null for all others. */
export function pointedAmount(text: string): TypingHint | null {
  const value = POINTED_AMOUNT.test(text) ? numberOfText(text) : null
  if (value === null) return null
  const hint = `"${text}" was taken as ${value}. If thousands are meant, type ${text.replace('.', ',')}.`
  return { kind: 'pointedAmount', text: hint }
}

/**
 * Says how to type a number with a decimal comma, with other signs between its thousands or with the name of a
 * currency, or a date that can only have the day first; null for all others.
 */
export function howToType(text: string): TypingHint | null {
  const amount = foreignAmount(text)
  if (amount !== null) {
    // Another sign or currency is news.
    const kind = `amount ${text.replace(/[-+\d\s.]+/g, '')}`
    return { kind, text: `"${text}" is a text, which sums leave out. For the number, type ${amount}.` }
  }
  return numberOfText(text) === null ? howToTypeDay(text) : null
}

/** Says how to type a date that has the day first and has stayed a text; null for all other texts. */
export function howToTypeDay(text: string): TypingHint | null {
  const [, day, , month, year] = DAY_FIRST.exec(text) ?? []
  const date = day && !POSITION.test(text) ? `${month}/${day}/${year}` : ''
  if (parseDate(date) === null) return null
  return { kind: 'dayFirst', text: `"${text}" is a text. Dates begin with the month: type ${date}.` }
}

/** Says how to type a formula that has no result because it reads several sheets at once; null for all others. */
export function howToCompute(formula: string): TypingHint | null {
  if (!isFormulaText(formula) || !someNode(parse(formula), spansSheets)) return null
  return { kind: 'sheets', text: "Formulas can't read several sheets at once. Add them one by one: =Jan!A1+Feb!A1." }
}
