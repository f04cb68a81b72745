// Declarations of variables, constants, parameters and enumerations.
import { expression, typeWord } from './expressions.ts'
import type { Reader } from './reader.ts'
import type {
  BoundPair,
  DeclarationNode,
  DeclaredVariable,
  EnumNode,
  ExpressionNode,
  ParameterNode,
  StatementBody,
} from './tree.ts'

interface AsClause {
  type: string | undefined
  isNew: boolean
  /** Written with brackets: the result is an array. */
  isArr: boolean
}

/** `As [New] type`, if it is there; else the type that a character behind the name declared. */
export function asClause(p: Reader, marked: string | undefined): AsClause {
  if (!p.eatId('as')) return { type: marked, isNew: false, isArr: false }
  const isNew = p.eatId('new')
  const type = typeWord(p)
  // A fixed length cuts nothing here.
  if (p.eatOp('*')) expression(p)
  const isArr = p.isOp('(') && p.isOp(')', 1)
  if (isArr) {
    p.next()
    p.next()
  }
  return { type, isNew, isArr }
}

/** Bounds between brackets, the opening one already read. */
export function bounds(p: Reader): BoundPair[] {
  const pairs: BoundPair[] = []
  do {
    const first = expression(p)
    pairs.push(p.eatId('to') ? [first, expression(p)] : [undefined, first])
  } while (p.eatOp(','))
  p.expectOp(')')
  return pairs
}

/** What follows Dim, Const, Static, Private or Public. */
export function declaration(
  p: Reader,
  scope: DeclarationNode['scope'],
  keeps: boolean,
  isConst: boolean,
): Omit<DeclarationNode, 'line'> {
  const type = p.eatId('const') || isConst ? 'const' : 'dim'
  const watches = p.isId('withevents') && p.peek(1).t === 'id'
  if (watches) p.next()
  const vars: DeclaredVariable[] = []
  do {
    const named = p.ident('a variable name')
    const { v: name, low } = named
    const brackets = p.eatOp('(')
    const dynamic = brackets && p.eatOp(')')
    const pairs = brackets && !dynamic ? bounds(p) : undefined
    const { type: declared, isNew } = asClause(p, p.typeOf(named))
    let e: ExpressionNode | undefined
    if (type === 'const') {
      p.expectOp('=')
      e = expression(p)
    }
    vars.push({ name, low, bounds: pairs, dynamic, type: declared, isNew, e })
  } while (p.eatOp(','))
  return { type, vars, scope, keeps, watches }
}

export function enumeration(p: Reader): EnumNode {
  const { v: name } = p.ident()
  p.endStatement()
  const items: { name: string; e: ExpressionNode | undefined }[] = []
  for (;;) {
    p.skipLineEnds()
    if (p.peek().t === 'eof') throw p.error('A block is missing its end (like End Sub, End If, Next or Loop).')
    if (p.eatId('end')) {
      p.expectId('enum')
      return { name, items }
    }
    const item = p.ident()
    items.push({ name: item.low, e: p.eatOp('=') ? expression(p) : undefined })
    p.endStatement()
  }
}

function parameter(p: Reader): ParameterNode {
  const isOptional = p.eatId('optional')
  const byVal = p.eatId('byval')
  if (!byVal) p.eatId('byref')
  const paramArray = p.eatId('paramarray')
  const named = p.ident('a parameter name')
  const { v: name, low } = named
  const isArr = p.eatOp('(')
  if (isArr) p.expectOp(')')
  const { type } = asClause(p, p.typeOf(named))
  const def = p.eatOp('=') ? expression(p) : undefined
  return { name, low, byVal, optional: isOptional || paramArray, def, paramArray, type, isArr }
}

export function parameters(p: Reader): ParameterNode[] {
  const list: ParameterNode[] = []
  if (!p.eatOp('(') || p.eatOp(')')) return list
  do list.push(parameter(p))
  while (p.eatOp(','))
  p.expectOp(')')
  return list
}

/** A declaration as a statement of a procedure. */
export const localDeclaration = (p: Reader, word: string): StatementBody =>
  declaration(
    p,
    word === 'private' ? 'private' : word === 'public' ? 'public' : undefined,
    word === 'static',
    word === 'const',
  )
