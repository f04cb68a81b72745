// Expressions and argument lists. Binary operators are read by how tightly they bind; all of them group to the left.

import { EMPTY, NULLV } from '../macro-values.ts'
import type { Reader } from './reader.ts'
import type { BinaryOp, ExpressionNode } from './tree.ts'

const LEVELS: ReadonlyMap<string, number> = new Map<BinaryOp, number>([
  ['imp', 1],
  ['eqv', 2],
  ['xor', 3],
  ['or', 4],
  ['and', 5],
  ['=', 7],
  ['<>', 7],
  ['<', 7],
  ['>', 7],
  ['<=', 7],
  ['>=', 7],
  ['like', 7],
  ['is', 7],
  ['&', 8],
  ['+', 9],
  ['-', 9],
  ['mod', 10],
  ['\\', 11],
  ['*', 12],
  ['/', 12],
  ['^', 14],
])
const NOT = 6
const POWER = 14

/** The binary operator that stands here and how tightly it binds. */
function operatorAt(p: Reader): { op: BinaryOp; level: number } | null {
  const token = p.peek()
  if ((token.t !== 'op' && token.t !== 'id') || token.br) return null
  const op = token.t === 'op' ? token.v : token.low
  const level = LEVELS.get(op)
  return level === undefined ? null : { op: op as BinaryOp, level }
}

/** An expression made of operators that bind at least as tightly as `loosest`. */
export function expression(p: Reader, loosest = 1): ExpressionNode {
  return p.nested(() => {
    let left = operand(p, loosest)
    for (;;) {
      const found = operatorAt(p)
      if (!found || found.level < loosest) return left
      p.next()
      left = { type: 'bin', op: found.op, a: left, b: expression(p, found.level + 1) }
    }
  })
}

function operand(p: Reader, loosest: number): ExpressionNode {
  if (p.eatId('not')) return { type: 'not', e: expression(p, NOT + 1) }
  // -2 ^ 2 is the negative of 2 ^ 2, yet in 2 ^ -1 the minus belongs to the 1.
  if (p.eatOp('-')) return { type: 'neg', e: expression(p, Math.max(loosest, POWER)) }
  if (p.eatOp('+')) return expression(p, Math.max(loosest, POWER))
  return postfix(p)
}

/** The last component of a dotted type name, in lower case. */
export function typeWord(p: Reader): string {
  let word = p.ident('a type')
  while (p.eatOp('.')) word = p.ident('a type')
  return word.low
}

function primary(p: Reader): ExpressionNode {
  if (p.atLineEnd) throw p.error('Expected a value.')
  const token = p.next()
  const { t, v, n, low, br, line } = token
  if (t === 'num') return { type: 'lit', v: n }
  if (t === 'str') return { type: 'lit', v }
  if (t === 'date') return { type: 'date', v: n }
  if (t === 'op') {
    if (v === '(') {
      const e = expression(p)
      p.expectOp(')')
      return { type: 'paren', e }
    }
    if (v === '.') {
      const { low: name, v: raw } = p.ident('a property name')
      return { type: 'member', obj: { type: 'with' }, name, raw }
    }
    if (v === '!') return { type: 'bang', obj: { type: 'with' }, key: p.ident('a property name').v }
    throw p.error(`"${v}" can't start a value here.`, token)
  }
  if (br) return { type: 'bracket', text: v }
  switch (low) {
    case 'true':
    case 'false':
      return { type: 'lit', v: low === 'true' }
    case 'empty':
      return { type: 'lit', v: EMPTY }
    case 'null':
      return { type: 'lit', v: NULLV }
    case 'nothing':
    case 'me':
      return { type: low }
    case 'new':
      return { type: 'new', cls: typeWord(p) }
    case 'typeof': {
      const e = postfix(p)
      p.expectId('is')
      return { type: 'typeof', e, cls: typeWord(p) }
    }
    case 'addressof':
      postfix(p)
      return { type: 'refused', message: 'AddressOf is not supported.' }
  }
  return { type: 'name', name: v, low, line }
}

/**
 * A value with what follows it: members, keys and argument lists. `starts` at the start of a statement, where an
 * argument list behind a blank may turn out to be a first argument in brackets.
 */
export function postfix(p: Reader, starts = false): ExpressionNode {
  let e = primary(p)
  for (;;) {
    const { sp, cont } = p.peek()
    if (p.isOp('.') && (!sp || cont || p.peek(1).sp)) {
      p.next()
      const { low: name, v: raw } = p.ident('a property or method name')
      e = { type: 'member', obj: e, name, raw }
    } else if (p.isOp('!') && p.peek(1).t === 'id' && !sp) {
      p.next()
      e = { type: 'bang', obj: e, key: p.ident().v }
    } else if (p.isOp('(')) {
      if (starts && sp) p.spacedBracket = p.mark()
      p.next()
      const list = args(p, true)
      p.expectOp(')')
      e = { type: 'call', fn: e, args: list, spaced: starts && sp }
    } else return e
  }
}

/** The arguments up to the closing bracket, or up to the end of the statement. */
export function args(p: Reader, inBrackets: boolean): ExpressionNode[] {
  const list: ExpressionNode[] = []
  const ends = (): boolean => (inBrackets ? p.isOp(')') : p.atEnd)
  if (ends()) return list
  for (;;) {
    list.push(p.isOp(',') || ends() ? { type: 'missing' } : argument(p))
    if (!p.eatOp(',')) return list
  }
}

function argument(p: Reader): ExpressionNode {
  if (p.peek().t === 'id' && p.isOp(':=', 1)) {
    const { low: name } = p.next()
    p.next()
    return { type: 'named', name, e: expression(p) }
  }
  if (p.isId('byval') && p.peek(1).t !== 'op') p.next()
  // Input(5, #1)
  p.eatOp('#')
  return expression(p)
}
