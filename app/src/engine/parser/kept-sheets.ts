// Formulas that the program can't parse are kept as texts. The sheets that they name get new names there, too.
import { quoteSheet } from '../core/index.ts'
import { inApostrophes } from '../core/texts.ts'
import type { Node } from '../types.ts'
import { KEPT } from './kept.ts'

/**
 * Texts, errors and sheets of other workbooks, which stay; then what stands before references: names in apostrophes,
 * and plain ones. Two with a colon are the first and the last of several sheets: Jan:Mar!A1.
 */
const SHEETS =
  /"(?:[^"]|"")*"|#[A-Z\d/]+!|\[[^[\]]*\][\p{L}\p{N}_.:]*!|'((?:[^']|'')*)'!|(?<![!$\p{L}\p{N}_.])([\p{L}\p{N}_.]+(?::[\p{L}\p{N}_.]+)?)!/gu

function prefixOf(names: readonly string[]): string {
  const text = names.join(':')
  return `${names.every(name => quoteSheet(name) === name) ? text : inApostrophes(text)}!`
}

/**
 * A formula that is kept as a text with other sheets; null for any other node. `change` gets one name or two, and gives
 * them back as they are, or others, or null when nothing is left.
 */
export function withSheets(node: Node, change: (names: readonly string[]) => readonly string[] | null): Node | null {
  if (node.t !== 'fn' || node.name !== KEPT) return null
  const [formula, ...rest] = node.args
  if (formula?.t !== 'str') return null
  const v = formula.v.replace(SHEETS, (whole, quoted?: string, plain?: string) => {
    const text = quoted?.replaceAll("''", "'") ?? plain
    if (text === undefined || text.includes(']')) return whole
    const names = text.split(':')
    const now = change(names)
    if (now === names) return whole
    return now ? prefixOf(now) : '#REF!'
  })
  return v === formula.v ? node : { ...node, args: [{ t: 'str', v }, ...rest] }
}
