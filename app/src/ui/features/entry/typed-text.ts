// What a typed text is meant to be, before anything is stored: a formula that was begun with a sign, one
// whose last parentheses were left out, or the address of a page or of a person.
import { inOrdinarySigns, numberOfText, parseDate, parseInput } from '../../../engine/core/index.ts'
import { withPoint } from '../../../engine/core/text-signs.ts'
import { messageOf } from '../../../engine/core/texts.ts'
import { FUNCS } from '../../../engine/evaluate/registry.ts'
import { CATALOG } from '../../../engine/functions/catalog/index.ts'
import { joinsValue, parse, print, someNode, spansSheets } from '../../../engine/parser/index.ts'
import type { Node } from '../../../engine/types.ts'
import { isFormulaText } from '../../../engine/workbook/input.ts'

/** "+A1" and "-SUM(…)" begin formulas, as on a calculator; "+5" is a number. */
function withEqualSign(text: string): string {
  if (/^\+[A-Za-z(]/.test(text)) return `=${text.slice(1)}`
  return /^-[A-Za-z(]/.test(text) ? `=${text}` : text
}

/** Adds the closing parentheses that are missing at the end. Those in texts and sheet names do not count. */
function closeParentheses(formula: string): string {
  let open = 0
  let quote = ''
  for (const sign of formula) {
    if (quote) quote = sign === quote ? '' : quote
    else if (sign === '"' || sign === "'") quote = sign
    else if (sign === '(') open++
    else if (sign === ')') open--
  }
  return quote || open <= 0 ? formula : formula + ')'.repeat(open)
}

/**
 * A formula with signs of Japanese input methods, and the quotes of printed texts, in ordinary ones; texts, sheet names and
 * Japanese names stay.
 */
const inFormulaSigns = (formula: string): string =>
  formula.replace(/"[^"]*"|'[^']*'|[“”„][^“”„"]*[“”]|[\p{L}\p{M}\p{N}_.]+|./gsu, part => {
    if (/^["']/.test(part)) return part
    if (/^[“”„]./u.test(part)) return `"${part.slice(1, -1)}"`
    const ordinary = part === '−' ? '-' : inOrdinarySigns(part)
    return /^[ -~]*$/.test(ordinary) ? ordinary : part
  })

/** The text that is stored for a typed one. */
export function meantText(typed: string): string {
  const text = withEqualSign(/^[=＝]/.test(typed) ? inFormulaSigns(typed) : typed)
  return isFormulaText(text) ? closeParentheses(text) : text
}

/** The names that LET and LAMBDA give. */
function namesGiven(node: Node): readonly Node[] {
  if (node.t !== 'fn') return []
  if (node.name === 'LET') return node.args.filter((_, i) => i % 2 === 0 && i < node.args.length - 1)
  return node.name === 'LAMBDA' ? node.args.slice(0, -1) : []
}

/** The first of these names that is a cell, such as x1, as it is written in the formula; null without one. */
function cellAsName(formula: string): string | null {
  let found: string | undefined
  const isCell = (name: Node): boolean => name.t === 'ref' && /^[A-Z]+\d+$/.test(print(name))
  someNode(parse(formula), node => {
    const cell = namesGiven(node).find(isCell)
    found = cell && new RegExp(`\\b${print(cell)}\\b`, 'i').exec(formula)?.[0]
    return found !== undefined
  })
  return found ?? null
}

/** References to other workbooks: [Book2.xlsx]Sheet1!A1 or '[Budget 2025.xlsx]Inputs'!A1. */
const OTHER_WORKBOOK = /\[[^[\]'"]+\][^[\]'"!(),;]*'?!/

/** The first call of a formula with too few or too many arguments, as a sentence; null without one. */
function miscounted(formula: string): string | null {
  let said: string | null = null
  someNode(parse(formula), node => {
    const entry = node.t === 'fn' ? FUNCS.get(node.name) : undefined
    if (node.t !== 'fn' || !entry) return false
    const { min = 0, max = Infinity } = entry
    const given = node.args.length
    const names = CATALOG.get(node.name)?.args.split(/, */) ?? []
    if (given < min) said = `${node.name} lacks an argument: ${names.slice(given, min).join(', ')}.`
    else if (given > 0 && max === 0) said = `${node.name} takes no arguments: its parentheses stay empty.`
    else if (given > max) said = `${node.name} has more arguments than it takes: ${names.join(', ')}.`
    return said !== null
  })
  return said
}

/** The first range of a formula that lacks a part of a cell, such as A2:9, as a sentence; null without one. */
function brokenRange(formula: string): string | null {
  let said: string | null = null
  someNode(parse(formula), node => {
    if (joinsValue(node)) said = `${print(node)} is no range: it goes from one cell to another one, such as A2:A9.`
    return said !== null
  })
  return said
}

/** What is wrong with a formula, or null. */
export function mistakeIn(formula: string): string | null {
  try {
    const cell = cellAsName(formula)
    if (cell)
      return `${cell} is a cell, so it can't be a name. Take another one, such as ${cell.replace(/(?=\d)/, '_')}.`
    return miscounted(formula) ?? brokenRange(formula)
  } catch (failure) {
    const isLink = OTHER_WORKBOOK.test(formula.replace(/"[^"]*"/g, ''))
    return isLink ? "Links to other workbooks can't be typed. Copy their cells into this workbook." : messageOf(failure)
  }
}

/** The link that a cell gets when its whole text is a web or e-mail address; else null. */
export function linkFor(text: string): string | null {
  if (/^[\w.+-]+@[\w-]+\.[\w.]+$/.test(text)) return `mailto:${text}`
  if (/^https?:\/\/\S*$/i.test(text)) return text
  return /^www\.\S*$/i.test(text) ? `http://${text}` : null
}

/** The currencies that people put beside a number, by their codes and short names. */
const CURRENCIES: ReadonlySet<string> = new Set([
  ...Intl.supportedValuesOf('currency'),
  ...'kr kr. Fr. zł Kč Ft'.split(' '),
])
const NAMED_AMOUNT = /^(?:([^\d\s+-]+)\s?)?([-+]?\d[\d.,]*)(?:\s?([^\d\s.,][^\d\s]*))?$/

/** Whole amounts end in a dash where many people live: 980.- */
const DASHED = /[.,][-–—]{1,2}$/

/** The number beside the name of a currency, or a dash for its cents, that aren't read as a part of it; null for others. */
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

const DAY_FIRST = /^(\d{1,2})([/.-])(\d{1,2})\2((?:19|20)\d\d|\d\d)$/
/** 2.1.10 is rather the number of a chapter than a day in 2010. */
const POSITION = /^\d+\.\d+\.[01]\d$/

/** How to type what stayed a text or has no result. */
export interface TypingHint {
  /** Of each kind people are told once. */
  kind: string
  text: string
}

/** Nobody parts the thousands of a number below 1,000. Alone it is read all the same, in a list it stays a text. */
const SMALL_WITH_COMMA = /^[-+]?0,\d{3}$/

/** Says what 0,912 was taken for; null for all other numbers. */
export function smallWithComma(text: string): TypingHint | null {
  if (!SMALL_WITH_COMMA.test(text)) return null
  const meant = text.replace(',', '.')
  const hint = `"${text}" was taken as ${parseInput(text).value}. Decimals stand behind a point: type ${meant}.`
  return { kind: 'smallWithComma', text: hint }
}

/** Prices have no three decimals, but for those of fuel and the like; many countries part their thousands by points. */
const POINTED_AMOUNT = /^(?:\p{Sc}\s?[1-9]\d{0,2}\.\d{3}|[1-9]\d{0,2}\.\d{3}\s?\p{Sc})$/u

/** Says what 1.250 € was taken for; null for all others. */
export function pointedAmount(text: string): TypingHint | null {
  const value = POINTED_AMOUNT.test(text) ? numberOfText(text) : null
  if (value === null) return null
  const hint = `"${text}" was taken as ${value}. If thousands are meant, type ${text.replace('.', ',')}.`
  return { kind: 'pointedAmount', text: hint }
}

/**
 * Says how to type a number with a decimal comma or the name of a currency, or a date that can only have the day first;
 * null for all others.
 */
export function howToType(text: string): TypingHint | null {
  // "+49 170 123" is a phone number.
  if (numberOfText(text) !== null || /^\+\d+ /.test(text)) return null
  const pointed = withPoint(text)
  if (pointed !== null && numberOfText(pointed) !== null) {
    const hint = `"${text}" is a text, which sums leave out. Decimals stand behind a point: type ${pointed}.`
    return { kind: 'decimalComma', text: hint }
  }
  const amount = amountIn(text)
  if (amount !== null) {
    return { kind: 'currency', text: `"${text}" is a text, which sums leave out. Type the number alone: ${amount}.` }
  }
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
