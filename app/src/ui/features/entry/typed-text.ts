// What a typed text is meant to be, before anything is stored: a formula that was begun with a sign, one
// whose last parentheses were left out, or the address of a page or of a person.
import { inOrdinarySigns } from '../../../engine/core/index.ts'
import { messageOf } from '../../../engine/core/texts.ts'
import { FUNCS } from '../../../engine/evaluate/registry.ts'
import { CATALOG } from '../../../engine/functions/catalog/index.ts'
import { joinsValue, parse, print, someNode } from '../../../engine/parser/index.ts'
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
 * A formula with signs of Japanese input methods, and the quotes of printed texts, in ordinary ones; texts, sheet
 * names and Japanese names stay.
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

/** What the last of the pairs lacks that a function takes, such as criteria2; undefined when it is whole. */
function lackedInPair(names: readonly string[], given: number): string | undefined {
  const [first, second, more] = names.slice(-3)
  if (more !== '...' || !first?.endsWith('1') || !second?.endsWith('1')) return undefined
  const inPairs = given - (names.length - 3)
  return inPairs % 2 === 1 ? second.replace(/1$/, String((inPairs + 1) / 2)) : undefined
}

/** The first call of a formula with too few or too many arguments, as a sentence; null without one. */
function miscounted(formula: string): string | null {
  let said: string | null = null
  someNode(parse(formula), node => {
    const entry = node.t === 'fn' ? FUNCS.get(node.name) : undefined
    if (node.t !== 'fn' || !entry) return false
    const { min = 0, max = Infinity } = entry
    const given = node.args.length
    const names = CATALOG.get(node.name)?.args.split(/, */) ?? []
    const lacked = given < min ? names.slice(given, min).join(', ') : lackedInPair(names, given)
    if (lacked !== undefined) said = `${node.name} lacks an argument: ${lacked}.`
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
