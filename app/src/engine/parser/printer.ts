// Turns formula trees into their one canonical text, which parses back into a tree of the same text.
import { addr, colToName, isErr, numToText, quoteSheet, quoteSheetInFile } from '../core/index.ts'
import type { CellValue, Node, RefNode, SrefNode } from '../types.ts'
import { KEPT, keptFormula } from './kept.ts'
import { srefToString } from './structured-reference.ts'

/** How the parts that have several notations are written. */
export interface Notation {
  /** Formulas that only keep their value are written with it. */
  withKept?: boolean
  /** A sheet's name before "!", where it isn't written as people see it. */
  sheet?(name: string): string
  ref(node: RefNode): string
  sref(node: SrefNode): string
}

const CANONICAL: Notation = { ref: node => refToString(node), sref: node => srefToString(node, false) }
/** A table's name alone would be a defined name to who reads the text. */
const IN_RECORDS: Notation = { ...CANONICAL, withKept: true, sref: node => srefToString(node, node.isBare === true) }
const IN_FILES: Notation = {
  sheet: quoteSheetInFile,
  ref: node => refToString(node, quoteSheetInFile),
  sref: node => srefToString(node, true),
}

/** Canonical formula text, without "=". */
export const print = (tree: Node): string => printAs(tree, CANONICAL)

/** Formula text for saved records, which `parseSaved` reads. */
export const printSaved = (tree: Node): string => printAs(tree, IN_RECORDS)

/** Formula text for workbook files: structured references name their table and items in full. */
export const printFile = (tree: Node): string => printAs(tree, IN_FILES)

/** Formula text with references in another notation. */
export function printAs(node: Node, notation: Notation): string {
  return node.gaps ? printLaidOut(node, node.gaps, notation) : printClose(node, notation)
}

/** The text of a node with the blanks that it was typed with. */
function printLaidOut(node: Node, [before = '', ...gaps]: readonly string[], notation: Notation): string {
  switch (node.t) {
    case 'fn':
      if (node.name === KEPT) break
      return `${before}${node.label ?? node.name}(${printArguments(node.args, notation, gaps)})`
    case 'call':
      return `${printCallee(node.fn, notation)}${before}(${printArguments(node.args, notation, gaps)})`
    case 'paren':
      return `${before}(${printAs(node.a, notation)}${gaps[0] ?? ''})`
    case 'pct':
      return `${printAs(node.a, notation)}${before}%`
    case 'arr':
      if (gaps.length > 0) return `${before}{${gaps[0]}}`
      break
    case 'bin':
      return printClose(node, notation)
  }
  return before + printClose(node, notation)
}

function printClose(node: Node, notation: Notation): string {
  switch (node.t) {
    case 'num':
      return node.text ?? numToText(node.v)
    case 'str':
      return quoteText(node.v)
    case 'bool':
      return node.v ? 'TRUE' : 'FALSE'
    case 'err':
      return node.v
    case 'ref':
      return notation.ref(node)
    case 'sref':
      return notation.sref(node)
    case 'name':
      return sheetPrefix(node.sheet, notation.sheet) + node.name
    case 'fn':
      if (node.name === KEPT && !notation.withKept) return printKept(keptFormula(node), notation)
      return `${node.label ?? node.name}(${printArguments(node.args, notation)})`
    case 'call':
      return `${printCallee(node.fn, notation)}(${printArguments(node.args, notation)})`
    case 'empty':
      return ''
    case 'neg':
      return `-${printAs(node.a, notation)}`
    case 'plus':
      return `+${printAs(node.a, notation)}`
    case 'at':
      return `@${printAs(node.a, notation)}`
    case 'pct':
      return `${printAs(node.a, notation)}%`
    case 'spill':
      return `${printAs(node.a, notation)}#`
    case 'paren':
      return `(${printAs(node.a, notation)})`
    case 'bin': {
      // A long sum leans left: going down in a loop keeps its length off the stack.
      let text = ''
      let left: Node = node
      for (; left.t === 'bin'; left = left.a) text = (left.gaps?.[0] ?? '') + left.op + printAs(left.b, notation) + text
      return printAs(left, notation) + text
    }
    case 'arr':
      return `{${node.rows.map(row => row.map(constToString).join(',')).join(';')}}`
  }
}

const printKept = (formula: Node, notation: Notation): string =>
  formula.t === 'str' ? formula.v : printAs(formula, notation)

/** Arguments with commas; `gaps` stand before each comma and before the parenthesis behind the last one. */
function printArguments(args: readonly Node[], notation: Notation, gaps: readonly string[] = []): string {
  if (args.length === 0) return gaps[0] ?? ''
  return args.map((arg, i) => printAs(arg, notation) + (gaps[i] ?? '')).join(',')
}

/** A reference or name before "(" would read as a function's name; rewriting can put one there. */
function printCallee(node: Node, notation: Notation): string {
  const text = printAs(node, notation)
  return node.t === 'ref' || node.t === 'name' ? `(${text})` : text
}

const quoteText = (text: string): string => `"${text.includes('"') ? text.replaceAll('"', '""') : text}"`

/** Text of one element of an array constant. */
export function constToString(v: CellValue): string {
  if (typeof v === 'number') return numToText(v)
  if (typeof v === 'string') return quoteText(v)
  if (isErr(v)) return v.code
  return v ? 'TRUE' : 'FALSE'
}

/** A sheet's name with its "!", as it stands before a reference; empty without a sheet. */
export const sheetPrefix = (sheet: string | undefined, quote = quoteSheet): string =>
  sheet === undefined ? '' : `${quote(sheet)}!`

/** A1 text of a reference. */
export function refToString(node: RefNode, quote = quoteSheet): string {
  const prefix = sheetPrefix(node.sheet, quote)
  if (node.deleted) return `${prefix}#REF!`
  const { r1, c1, r2, c2, ar1, ac1, ar2, ac2 } = node
  switch (node.kind) {
    case 'cell':
      return prefix + addr(r1, c1, ar1, ac1)
    case 'range':
      return `${prefix}${addr(r1, c1, ar1, ac1)}:${addr(r2, c2, ar2, ac2)}`
    case 'cols':
      return `${prefix}${ac1 ? '$' : ''}${colToName(c1)}:${ac2 ? '$' : ''}${colToName(c2)}`
    case 'rows':
      return `${prefix}${ar1 ? '$' : ''}${r1 + 1}:${ar2 ? '$' : ''}${r2 + 1}`
  }
}
