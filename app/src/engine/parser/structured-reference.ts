// Structured references as text: Table1[Sales], [@Qty], Table1[[#Headers],[Region]:[Sales]].
// An apostrophe inside brackets makes the next character an ordinary one.

import type { SrefItem, SrefNode } from '../types.ts'
import { ParseError } from './parse-error.ts'

/** The special parts of a table, by their names in lower case. */
export const ITEMS: ReadonlyMap<string, SrefItem> = new Map(
  (['#All', '#Data', '#Headers', '#Totals', '#This Row'] as const).map(item => [item.toLowerCase(), item]),
)

/** A bracketed part without its brackets; `literal` when an apostrophe stood before one of its characters. */
export interface BracketPart {
  text: string
  end: number
  literal: boolean
}

/**
 * The bracketed part whose "[" stands at position i, and the position after its "]"; null when another
 * "[" opens inside it. Throws ParseError when it is never closed.
 */
export function readBracket(text: string, i: number): BracketPart | null {
  let part = ''
  let literal = false
  for (let pos = i + 1; pos < text.length; pos++) {
    let ch = text[pos]!
    if (ch === ']') return { text: part, end: pos + 1, literal }
    if (ch === '[') return null
    if (ch === "'") {
      literal = true
      ch = text[++pos] ?? ''
    }
    part += ch
  }
  throw new ParseError('Missing ]')
}

function skipBlanks(text: string, pos: number): number {
  while (text[pos] === ' ') pos++
  return pos
}

function bracketAt(text: string, pos: number): BracketPart {
  const part = text[pos] === '[' ? readBracket(text, pos) : null
  if (!part) throw new ParseError('Bad table reference')
  return part
}

/** Reads the structured reference whose "[" stands at position i, behind the table's name if it has one. */
export function parseSref(text: string, i: number, table: string | undefined): { node: SrefNode; end: number } {
  const items: SrefItem[] = []
  let c1: string | undefined
  let c2: string | undefined
  const addItem = (item: SrefItem) => {
    if (!items.includes(item)) items.push(item)
  }
  const addPart = (part: BracketPart) => {
    const item = part.literal ? undefined : ITEMS.get(part.text.trim().toLowerCase())
    if (item) addItem(item)
    else if (c1 === undefined) c1 = part.text
    else c2 = part.text
  }
  const done = (end: number) => {
    const node: SrefNode = { t: 'sref', table, items, c1, c2 }
    if (table === undefined) node.implicit = true
    return { node, end }
  }

  let pos = skipBlanks(text, i + 1)
  const thisRow = text[pos] === '@'
  if (thisRow) {
    addItem('#This Row')
    pos = skipBlanks(text, pos + 1)
  }
  if (text[pos] === ']') return done(pos + 1)
  if (text[pos] !== '[') {
    // The part's own bracket is the one that opened the reference.
    const part = readBracket(text, pos - 1)
    if (!part) throw new ParseError('Bad table reference')
    if (!thisRow || part.text.trim() !== '') addPart(part)
    return done(part.end)
  }
  for (;;) {
    const part = bracketAt(text, skipBlanks(text, pos))
    pos = skipBlanks(text, part.end)
    if (text[pos] === ':') {
      const last = bracketAt(text, skipBlanks(text, pos + 1))
      c1 = part.text
      c2 = last.text
      pos = skipBlanks(text, last.end)
    } else addPart(part)
    const separator = text[pos++]
    if (separator === ']') return done(pos)
    if (separator === undefined) throw new ParseError('Missing ]')
    if (separator !== ',') throw new ParseError('Bad table reference')
  }
}

/** Column names that stand after "@" without brackets of their own. */
const SIMPLE_NAME = /^[^\s'[\]#@,:]+$/
/** Column names that need brackets of their own inside the table's. */
const NEEDS_BRACKETS = /^$|^ |[\t\n\r`,:.[\]#'"{}$^&*+=\->/@\\!()%?;~<]/

/** The name of a table's column as it stands in the brackets of a reference. */
export const escapeName = (name: string): string => name.replace(/['[\]#@]/g, "'$&")
const bracketed = (name: string): string => `[${escapeName(name)}]`

/** Whether a reference means all the data of a table that it names. */
export const isWholeTable = ({ table, items, c1, deleted }: SrefNode): boolean =>
  table !== undefined && items.length === 0 && c1 === undefined && !deleted

/**
 * Text of a structured reference. In a file it names the table and writes [#This Row] in full; otherwise
 * a reference written without a table name stays without it.
 */
export function srefToString(node: SrefNode, inFile: boolean): string {
  if (node.deleted) return '#REF!'
  const { items, c1, c2 } = node
  const table = (inFile || !node.implicit ? node.table : undefined) ?? ''
  const columns = c1 === undefined ? '' : bracketed(c1) + (c2 === undefined || c2 === c1 ? '' : `:${bracketed(c2)}`)
  const single = c1 !== undefined && (c2 === undefined || c2 === c1)
  if (!inFile && items.length === 1 && items[0] === '#This Row') {
    return `${table}[@${single && SIMPLE_NAME.test(c1) ? c1 : columns}]`
  }
  // Without its name, nothing would be left of a whole table.
  if (items.length === 0 && columns === '') return node.isBare && !inFile ? (node.table ?? '') : `${table}[]`
  if (items.length === 0 && single) return `${table}${NEEDS_BRACKETS.test(c1) ? `[${columns}]` : columns}`
  if (items.length === 1 && columns === '') return `${table}[${items[0]}]`
  const parts = items.map(item => `[${item}]`)
  if (columns) parts.push(columns)
  return `${table}[${parts.join(',')}]`
}
