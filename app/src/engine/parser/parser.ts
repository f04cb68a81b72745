// Builds the formula tree from tokens: one function per level of the grammar. Long sums lean left and
// are built in a loop; what nests inwards is counted, so that no text can exhaust the stack.
import { ERR, ERROR_CODES } from '../core/index.ts'
import type { CellValue, Node } from '../types.ts'
import { EQUALS } from './characters.ts'
import { laidOut } from './gaps.ts'
import { ParseError } from './parse-error.ts'
import { print } from './printer.ts'
import { type Token, Tokenizer } from './tokenizer.ts'

/**
 * How deep a tree may go, so that walks over it may recurse. Only the left operands of operators such
 * as "+" may go deeper: a long sum is a tree that leans left, and walks follow it down in a loop.
 */
const MAX_DEPTH = 600

const OMITTED: Node = { t: 'empty' }

/** The tree of a formula, with or without its leading "=". Throws ParseError with a message for the user. */
export function parse(formula: string): Node {
  return new Parser(formula).formula()
}

/** The same for the text of a file or saved record, where references may lead to other workbooks: [1]Prices!A1. */
export function parseSaved(formula: string): Node {
  return new Parser(formula, true).formula()
}

/** The array spilled from a cell. Behind a range, "#" belongs to its second cell: A1:B1# is A1:(B1#). */
function spillOf(node: Node): Node {
  if (node.t !== 'ref' || node.kind !== 'range' || node.deleted) return { t: 'spill', a: node }
  const { r1, c1, r2, c2, ar1, ac1, ar2, ac2 } = node
  const first: Node = { ...node, kind: 'cell', r2: r1, c2: c1, ar2: ar1, ac2: ac1 }
  const second: Node = { ...node, kind: 'cell', r1: r2, c1: c2, ar1: ar2, ac1: ac2 }
  return { t: 'bin', op: ':', a: first, b: { t: 'spill', a: second } }
}

/** The node of a token that stands for itself. */
function operandOf(token: Exclude<Token, { kind: 'func' | 'op' | 'eof' }>): Node {
  switch (token.kind) {
    case 'num':
      return token.text === undefined ? { t: 'num', v: token.value } : { t: 'num', v: token.value, text: token.text }
    case 'str':
      return { t: 'str', v: token.value }
    case 'bool':
      return { t: 'bool', v: token.value }
    case 'err':
      return { t: 'err', v: token.value }
    case 'name':
      return { t: 'name', name: token.value }
    case 'node':
      return token.value
  }
}

class Parser {
  private readonly tokens: Tokenizer
  private token: Token
  private depth = 0
  private readonly isSaved: boolean

  constructor(formula: string, isSaved = false) {
    this.isSaved = isSaved
    this.tokens = new Tokenizer(formula, formula.charCodeAt(0) === EQUALS ? 1 : 0, isSaved)
    this.token = this.tokens.next()
  }

  formula(): Node {
    const tree = this.expression(1)
    return this.token.kind === 'eof' ? tree : this.unexpected()
  }

  /** Operands joined by operators that bind at least as tightly as `rank`. */
  private expression(rank: number): Node {
    this.deeper()
    let left = this.signed()
    for (;;) {
      const { token } = this
      if (token.kind !== 'op' || token.infix === null || token.rank < rank) break
      const { gap } = this
      this.advance()
      left = laidOut({ t: 'bin', op: token.infix, a: left, b: this.expression(token.rank + 1) }, gap)
    }
    this.depth--
    return left
  }

  private signed(): Node {
    if (!this.isSaved) while (this.take('+')) {}
    const { gap } = this
    if (this.take('+')) {
      this.deeper()
      const a = this.signed()
      this.depth--
      return laidOut({ t: 'plus', a }, gap)
    }
    const { token } = this
    if (token.kind !== 'op' || (token.value !== '-' && token.value !== '@')) return this.postfixed()
    this.advance()
    this.deeper()
    const a = this.signed()
    this.depth--
    return laidOut({ t: token.value === '-' ? 'neg' : 'at', a }, gap)
  }

  private postfixed(): Node {
    let node = this.primary()
    const { depth } = this
    while (this.token.kind === 'op') {
      const { gap } = this
      if (this.take(':')) node = laidOut({ t: 'bin', op: ':', a: this.nested(node), b: this.rangeEnd() }, gap)
      else if (this.take('#')) node = spillOf(this.nested(node))
      else if (this.take('%')) node = laidOut({ t: 'pct', a: this.nested(node) }, gap)
      else if (this.take('(')) {
        const fn = this.nested(node)
        const { args, gaps } = this.callArguments()
        node = laidOut({ t: 'call', fn, args }, gap, ...gaps)
      } else break
    }
    this.depth = depth
    return node
  }

  /** What stands behind ":", with its own "#": A1#:A2# joins two spilled arrays. */
  private rangeEnd(): Node {
    const end = this.primary()
    return this.take('#') ? { t: 'spill', a: end } : end
  }

  private primary(): Node {
    const { token, gap } = this
    if (token.kind === 'eof') return this.fail('Formula is incomplete')
    if (token.kind === 'op') {
      if (this.take('(')) {
        const a = this.expression(1)
        const end = this.gap
        this.expect(')')
        return laidOut({ t: 'paren', a }, gap, end)
      }
      return this.take('{') ? this.arrayConstant(gap) : this.unexpected()
    }
    this.advance()
    if (token.kind !== 'func') return gap === '' ? operandOf(token) : laidOut(operandOf(token), gap)
    const { value: name, label } = token
    const { args, gaps } = this.callArguments()
    const call: Node = label === undefined ? { t: 'fn', name, args } : { t: 'fn', name, label, args }
    return laidOut(call, gap, ...gaps)
  }

  /** Arguments and ")" behind an opening parenthesis that has been read, with the blanks before each comma and ")". */
  private callArguments(): { args: Node[]; gaps: string[] } {
    const args: Node[] = []
    const gaps = [this.gap]
    if (this.take(')')) return { args, gaps }
    gaps.pop()
    do {
      args.push(this.isAt(',') || this.isAt(')') ? OMITTED : this.expression(1))
      gaps.push(this.gap)
    } while (this.take(','))
    if (this.isAt(';')) this.fail('Arguments are separated by commas, not by semicolons')
    this.expect(')')
    return { args, gaps }
  }

  private arrayConstant(gap: string): Node {
    const start = this.tokens.start - this.gap.length
    const rows: CellValue[][] = []
    do {
      const row: CellValue[] = []
      do row.push(this.arrayElement())
      while (this.take(','))
      rows.push(row)
    } while (this.take(';'))
    const text = this.tokens.text.slice(start, this.tokens.start)
    this.expect('}')
    if (rows.some(row => row.length !== rows[0]!.length)) this.fail('Array rows must be the same size')
    const hasBlanks = /\s/.test(text.replace(/"[^"]*"/g, ''))
    return hasBlanks ? { t: 'arr', rows, gaps: [gap, text] } : laidOut({ t: 'arr', rows }, gap)
  }

  private arrayElement(): CellValue {
    const negative = this.take('-')
    if (!negative) this.take('+')
    const { token } = this
    if (token.kind === 'num') {
      this.advance()
      if (token.text !== undefined) return ERR.NUM
      return negative ? -token.value : token.value
    }
    if (negative || (token.kind !== 'str' && token.kind !== 'bool' && token.kind !== 'err')) {
      return this.fail('Bad array constant')
    }
    this.advance()
    return token.kind === 'err' ? (ERROR_CODES.get(token.value) ?? ERR.VALUE) : token.value
  }

  /** Blanks before the token that is read next. */
  private get gap(): string {
    return this.tokens.gap
  }

  private advance(): void {
    this.token = this.tokens.next()
  }

  private isAt(operator: string): boolean {
    return this.token.kind === 'op' && this.token.value === operator
  }

  private take(operator: string): boolean {
    if (!this.isAt(operator)) return false
    this.advance()
    return true
  }

  private expect(operator: string): void {
    if (!this.take(operator)) this.fail(`Expected "${operator}"`)
  }

  private deeper(): void {
    if (++this.depth > MAX_DEPTH) this.fail('Formula is nested too deeply')
  }

  /** A node that becomes the inside of the next one; counts as a level until its operand is complete. */
  private nested(node: Node): Node {
    this.deeper()
    return node
  }

  private unexpected(): never {
    const { token } = this
    return this.fail(`Unexpected ${token.kind === 'node' ? print(token.value) : token.value}`)
  }

  /** Texts that can't be split into tokens are reported before mistakes in the grammar. */
  private fail(message: string): never {
    while (this.token.kind !== 'eof') this.advance()
    throw new ParseError(message)
  }
}
