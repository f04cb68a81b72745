// Statements that read and write files.
import { EMPTY } from '../macro-values.ts'
import { expression, postfix } from './expressions.ts'
import type { Reader } from './reader.ts'
import type { ExpressionNode, FileMode, PrintItem, StatementBody } from './tree.ts'

const MODES = new Set(['input', 'output', 'append', 'binary', 'random'])
const ACCESS = ['access', 'read', 'write', 'shared', 'lock']

/** A file number; the # before it may be left out. */
function fileNumber(p: Reader): ExpressionNode {
  p.eatOp('#')
  return expression(p)
}

/** One or more, with commas between them. */
function listOf<T>(p: Reader, read: () => T): T[] {
  const list = [read()]
  while (p.eatOp(',')) list.push(read())
  return list
}

export function printItems(p: Reader): PrintItem[] {
  const items: PrintItem[] = []
  while (!p.atEnd) {
    if (p.eatOp(';')) items.push({ sep: ';' })
    else if (p.eatOp(',')) items.push({ sep: ',' })
    else if ((p.isId('spc') && p.isOp('(', 1)) || p.isId('tab')) {
      const space = p.next().low as 'spc' | 'tab'
      const e = p.eatOp('(') ? expression(p) : undefined
      if (e) p.expectOp(')')
      items.push({ space, e })
    } else items.push({ e: expression(p) })
  }
  return items
}

function open(p: Reader): StatementBody {
  const path = expression(p)
  // Without a mode, records are read and written.
  let mode: FileMode = 'random'
  if (!p.isId('as')) {
    p.expectId('for')
    const word = p.next()
    if (!MODES.has(word.low)) throw p.error('Expected Input, Output, Append, Binary or Random after For.', word)
    mode = word.low as FileMode
  }
  while (ACCESS.some(word => p.isId(word))) p.next()
  p.expectId('as')
  const n = fileNumber(p)
  let len: ExpressionNode | undefined
  if (p.eatId('len')) {
    p.expectOp('=')
    len = expression(p)
  }
  return { type: 'fopen', path, mode, n, len }
}

/** File number and record of Get and Put, up to the value. */
function record(p: Reader): { n: ExpressionNode; rec: ExpressionNode | undefined } {
  const n = fileNumber(p)
  p.expectOp(',')
  const rec = p.isOp(',') ? undefined : expression(p)
  p.expectOp(',')
  return { n, rec }
}

function locked(p: Reader): StatementBody {
  fileNumber(p)
  if (p.eatOp(',')) {
    expression(p)
    if (p.eatId('to')) expression(p)
  }
  return { type: 'nop' }
}

/** How each statement goes on behind its first word. */
export const FILE_STATEMENTS: ReadonlyMap<string, (p: Reader) => StatementBody> = new Map([
  ['open', open],
  ['close', p => ({ type: 'fclose', nums: p.atEnd ? [] : listOf(p, () => fileNumber(p)) })],
  [
    'print',
    p => {
      const n = fileNumber(p)
      p.eatOp(',')
      return { type: 'fprint', n, items: printItems(p) }
    },
  ],
  [
    'write',
    p => {
      const n = fileNumber(p)
      p.eatOp(',')
      const items: ExpressionNode[] = []
      while (!p.atEnd) {
        // Nothing between two commas is an empty field.
        items.push(p.isOp(',') ? { type: 'lit', v: EMPTY } : expression(p))
        if (!p.eatOp(',')) p.eatOp(';')
      }
      return { type: 'fwrite', n, items }
    },
  ],
  [
    'line',
    p => {
      p.next()
      const n = fileNumber(p)
      p.expectOp(',')
      return { type: 'flineinput', n, target: postfix(p) }
    },
  ],
  [
    'input',
    p => {
      const n = fileNumber(p)
      p.expectOp(',')
      return { type: 'finput', n, targets: listOf(p, () => postfix(p)) }
    },
  ],
  ['get', p => ({ type: 'fget', ...record(p), target: postfix(p) })],
  ['put', p => ({ type: 'fput', ...record(p), value: expression(p) })],
  [
    'seek',
    p => {
      const n = fileNumber(p)
      p.expectOp(',')
      return { type: 'fseek', n, pos: expression(p) }
    },
  ],
  ['lock', locked],
  ['unlock', locked],
  [
    'name',
    p => {
      const from = expression(p)
      p.expectId('as')
      return { type: 'fname', from, to: expression(p) }
    },
  ],
])
