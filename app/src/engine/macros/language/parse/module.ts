// Reads a module: its options and declarations, then its procedures. The first line that can't be read ends it.

import { VbaSyntax } from '../errors.ts'
import { withConditions } from './conditions.ts'
import { asClause, declaration, enumeration, parameters } from './declarations.ts'
import { typeWord } from './expressions.ts'
import { Reader } from './reader.ts'
import { block } from './statements.ts'
import type { ModuleAst, ProcedureNode } from './tree.ts'

const SCOPES = new Set(['public', 'private', 'global', 'friend'])
const PROCEDURES = new Set(['sub', 'function', 'property'])

/** Files of classes and forms begin with a description that the code editor never shows. Its lines are emptied. */
function withoutHeader(text: string): string {
  if (!/^\s*(?:version \d|begin\b)/i.test(text)) return text
  let depth = 0
  let isOver = false
  return text.replace(/[^\r\n]+/g, line => {
    if (isOver) return line
    if (/^\s*begin(?:property)?\b/i.test(line)) depth++
    else if (depth > 0) depth -= /^\s*end(?:property)?\s*$/i.test(line) ? 1 : 0
    else if (!/^\s*(?:(?:version \d|object\s*=).*)?$/i.test(line)) isOver = true
    return isOver ? line : ''
  })
}

function option(p: Reader, options: ModuleAst['options']): void {
  const word = p.next().low
  if (word === 'explicit') options.explicit = true
  else if (word === 'base') options.base = p.peek().n
  else if (word === 'compare') options.compareText = p.isId('text')
  while (!p.atEnd) p.next()
}

/** DefInt A-Z: the type of names that are declared without one, by their first letter. */
const DEFAULT_TYPES: ReadonlyMap<string, string> = new Map([
  ['defbool', 'boolean'],
  ['defbyte', 'byte'],
  ['defcur', 'currency'],
  ['defdate', 'date'],
  ['defdbl', 'double'],
  ['defint', 'integer'],
  ['deflng', 'long'],
  ['deflnglng', 'longlong'],
  ['deflngptr', 'longptr'],
  ['defobj', 'object'],
  ['defsng', 'single'],
  ['defstr', 'string'],
  ['defvar', 'variant'],
])

function letterTypes(p: Reader, type: string): void {
  p.next()
  do {
    const first = p.ident().low.charCodeAt(0)
    const last = p.eatOp('-') ? p.ident().low.charCodeAt(0) : first
    for (let letter = first; letter <= last; letter++) p.letterTypes.set(String.fromCharCode(letter), type)
  } while (p.eatOp(','))
  p.endStatement()
}

const PROPERTY_KINDS = new Set(['get', 'let', 'set'])

/** A whole procedure; Sub, Function or Property stands here. */
function procedure(p: Reader, priv: boolean, keeps: boolean): ProcedureNode {
  const { low: word, line } = p.next()
  const kind = word as ProcedureNode['kind']
  let prop: ProcedureNode['prop']
  if (kind === 'property') {
    const { low } = p.next()
    if (!PROPERTY_KINDS.has(low)) throw p.error('Expected Get, Let or Set.')
    prop = low as ProcedureNode['prop']
  }
  const named = p.ident(`the name of the ${kind === 'sub' ? 'Sub' : 'Function'}`)
  const { v: name, low } = named
  const params = parameters(p)
  const { type: retType, isArr: retArr } = asClause(p, p.typeOf(named))
  p.endStatement()
  const body = block(p, () => p.isId('end') && p.isId(kind, 1))
  p.next()
  p.next()
  p.endStatement()
  return { kind, prop, name, low, params, body, retType, retArr, priv, keeps, line }
}

/** Declare Function Name Lib "..." */
function foreign(p: Reader): { name: string; low: string } {
  p.eatId('ptrsafe')
  p.next()
  const { v: name, low } = p.ident('the name of the Function')
  p.skipLine()
  return { name, low }
}

/** Type Name ... End Type; what stands inside is passed over. */
function userType(p: Reader): string {
  p.next()
  const { low } = p.ident()
  while (!(p.isId('end') && p.isId('type', 1))) {
    if (p.peek().t === 'eof') throw p.error('A block is missing its end (like End Sub, End If, Next or Loop).')
    p.next()
  }
  p.next()
  p.next()
  return low
}

/** Reads the text of a module. Throws `VbaSyntax` with the line and this name. */
export function parseModule(text: string, name = 'Module1'): ModuleAst {
  try {
    return readModule(new Reader(withConditions(withoutHeader(text), name), name), name)
  } catch (e) {
    if (e instanceof VbaSyntax) e.module = name
    throw e
  }
}

function readModule(p: Reader, name: string): ModuleAst {
  const ast: ModuleAst = {
    name,
    procs: [],
    decls: [],
    options: { explicit: false, base: 0, compareText: false },
    enums: [],
    types: [],
    letterTypes: p.letterTypes,
    interfaces: [],
    foreign: [],
  }
  for (;;) {
    p.skipLineEnds()
    const { t, low, line } = p.peek()
    if (t === 'eof') return ast
    if (p.isId('attribute')) p.skipLine()
    else if (p.eatId('option')) option(p, ast.options)
    else if (DEFAULT_TYPES.has(low)) letterTypes(p, DEFAULT_TYPES.get(low)!)
    else if (p.eatId('implements')) ast.interfaces.push(typeWord(p))
    else {
      const scope = SCOPES.has(low) ? p.next().low : undefined
      const keeps = p.eatId('static')
      const word = p.peek().low
      if (PROCEDURES.has(word)) ast.procs.push(procedure(p, scope === 'private', keeps))
      else if (p.eatId('enum')) ast.enums.push(enumeration(p))
      else if (p.eatId('event')) {
        p.ident()
        parameters(p)
      } else if (p.eatId('declare')) ast.foreign.push(foreign(p))
      else if (p.isId('type') && p.peek(1).t === 'id') {
        ast.types.push(userType(p))
      } else if (p.eatId('dim') || p.isId('const') || (scope && p.peek().t === 'id')) {
        const isPublic = scope === 'public' || scope === 'global'
        ast.decls.push({ ...declaration(p, isPublic ? 'public' : 'private', false, false), line })
      } else throw p.error('Only declarations, Subs and Functions can go outside a procedure.')
      p.endStatement()
    }
  }
}
