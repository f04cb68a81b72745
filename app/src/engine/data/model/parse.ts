// Formulas of measures and calculated columns as trees. A tree is never printed back: the model keeps what was typed.
import { numToText } from '../../core/index.ts'
import { DaxError } from '../../workbook/model-record.ts'
import { type Token, tokens } from './tokens.ts'

export type DaxNode =
  | { k: 'num'; v: number }
  | { k: 'str'; v: string }
  | { k: 'neg' | 'not'; a: DaxNode }
  | { k: 'var'; defs: [name: string, value: DaxNode][]; body: DaxNode }
  | { k: 'col'; t: string; c: string }
  /** A measure, a column of the current row or a variable. */
  | { k: 'ref'; name: string }
  /** A table, a variable or a keyword such as ASC. */
  | { k: 'tab'; name: string }
  | { k: 'in'; a: DaxNode; list: DaxNode[] }
  | { k: 'bin'; op: string; a: DaxNode; b: DaxNode }
  | { k: 'call'; fn: string; args: DaxNode[] }

export type ColNode = DaxNode & { k: 'col' }
export type CallNode = DaxNode & { k: 'call' }

const COMPARISONS = new Set(['=', '==', '<>', '<', '>', '<=', '>='])
/** The operators from the loosest level to the tightest; each level reads from the left. */
const LEVELS: readonly ReadonlySet<string>[] = [
  new Set(['||']),
  new Set(['&&']),
  COMPARISONS,
  new Set(['&']),
  new Set(['+', '-']),
  new Set(['*', '/']),
  new Set(['^']),
]
const COMPARING = LEVELS.indexOf(COMPARISONS)

/** Formulas nested deeper than this are refused. */
const MAX_DEPTH = 400

class Parser {
  private readonly tokens: readonly Token[]
  private at = 0
  private depth = 0

  constructor(found: readonly Token[]) {
    this.tokens = found
  }

  whole(): DaxNode {
    const node = this.expression()
    if (this.next) throw this.unexpected()
    return node
  }

  private get next(): Token | undefined {
    return this.tokens[this.at]
  }
  private isMark(mark: string, token = this.next): boolean {
    return token?.kind === 'op' && token.text === mark
  }
  private isWord(word: string): boolean {
    return this.next?.kind === 'id' && this.next.text.toUpperCase() === word
  }
  private take(mark: string): boolean {
    if (!this.isMark(mark)) return false
    this.at++
    return true
  }
  private need(mark: string): void {
    if (this.take(mark)) return
    const { next } = this
    throw new DaxError(next ? `${mark} was expected before ${said(next)}.` : `${mark} was expected at the end.`)
  }
  private unexpected(): DaxError {
    const { next } = this
    return new DaxError(next ? `${said(next)} is not expected here.` : 'The formula ends too soon.')
  }

  private expression(level = 0): DaxNode {
    if (this.depth > MAX_DEPTH) throw new DaxError('This formula has too many parts inside each other.')
    this.depth++
    const node = this.operators(level)
    this.depth--
    return node
  }
  private operators(level: number): DaxNode {
    const operators = LEVELS[level]
    if (!operators) return this.prefix()
    let a = level === COMPARING && this.startsNot() ? this.negated(COMPARING) : this.operators(level + 1)
    for (;;) {
      const { next } = this
      if (next?.kind === 'op' && operators.has(next.text)) {
        this.at++
        a = { k: 'bin', op: next.text, a, b: this.operators(level + 1) }
      } else if (level === COMPARING && this.isWord('IN')) {
        this.at++
        this.need('{')
        a = { k: 'in', a, list: this.list('}') }
      } else return a
    }
  }
  /** NOT before a parenthesis is a function. */
  private startsNot(): boolean {
    return this.isWord('NOT') && !this.isMark('(', this.tokens[this.at + 1])
  }
  private negated(level: number): DaxNode {
    this.at++
    return { k: 'not', a: this.expression(level) }
  }
  private prefix(): DaxNode {
    if (this.startsNot()) return this.negated(LEVELS.length)
    if (this.take('-')) return { k: 'neg', a: this.expression(LEVELS.length) }
    if (this.take('+')) return this.expression(LEVELS.length)
    return this.operand()
  }
  /** Expressions with commas between them, and the mark after the last one. */
  private list(end: string): DaxNode[] {
    if (this.take(end)) return []
    const nodes = [this.expression()]
    while (this.take(',')) nodes.push(this.expression())
    this.need(end)
    return nodes
  }

  private operand(): DaxNode {
    const token = this.next
    if (!token) throw this.unexpected()
    if (this.take('(')) {
      const inner = this.expression()
      this.need(')')
      return inner
    }
    if (token.kind === 'op') throw this.unexpected()
    if (this.isWord('VAR')) return this.variables()
    this.at++
    if (token.kind === 'num') return { k: 'num', v: Number(token.text) }
    if (token.kind === 'str') return { k: 'str', v: token.text }
    if (token.kind === 'br') return { k: 'ref', name: token.text.trim() }
    if (token.kind === 'id') {
      const fn = token.text.toUpperCase()
      if (fn === 'TRUE' || fn === 'FALSE') {
        if (this.take('(')) this.need(')')
        return { k: 'call', fn, args: [] }
      }
      if (this.take('(')) return { k: 'call', fn, args: this.list(')') }
    }
    const column = this.next
    if (column?.kind !== 'br') return { k: 'tab', name: token.text }
    this.at++
    return { k: 'col', t: token.text, c: column.text.trim() }
  }

  private variables(): DaxNode {
    const defs: [string, DaxNode][] = []
    while (this.isWord('VAR')) {
      this.at++
      const name = this.next
      if (name?.kind !== 'id') throw new DaxError('VAR needs a name.')
      this.at++
      this.need('=')
      defs.push([name.text, this.expression()])
    }
    if (!this.isWord('RETURN')) throw new DaxError('VAR needs a RETURN after it.')
    this.at++
    return { k: 'var', defs, body: this.expression() }
  }
}

/** A token in a message. */
const said = ({ kind, text }: Token): string => (kind === 'num' ? numToText(Number(text)) : text)

/** The tree of a formula with or without a leading "="; a `DaxError` says what is wrong with it. */
export function parseDax(text: string): DaxNode {
  const formula = text.trim().replace(/^=/, '')
  if (!formula.trim()) throw new DaxError('The formula is empty.')
  return new Parser(tokens(formula)).whole()
}

/** The nodes right inside another. */
export function innerNodes(node: DaxNode): DaxNode[] {
  switch (node.k) {
    case 'neg':
    case 'not':
      return [node.a]
    case 'bin':
      return [node.a, node.b]
    case 'in':
      return [node.a, ...node.list]
    case 'call':
      return node.args
    case 'var':
      return [...node.defs.map(([, value]) => value), node.body]
    default:
      return []
  }
}

/** Visits a node and all nodes inside it, in the order in which they are written. */
export function walk(node: DaxNode, visit: (node: DaxNode) => void): void {
  visit(node)
  for (const inner of innerNodes(node)) walk(inner, visit)
}

/** Adds every column that a formula names to a list, in its order and with repeats. */
export const walkCols = (node: DaxNode, list: ColNode[]): void =>
  walk(node, found => {
    if (found.k === 'col') list.push(found)
  })
