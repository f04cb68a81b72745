// Computes the value of a formula tree. References travel unread as far as the function that needs
// them; arguments are evaluated left to right; errors are values.
import { ERR, ERROR_CODES, isErr, Lambda, Matrix, RangeRef, toNum } from '../core/index.ts'
import { moveNameAst } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { BinaryOp, EvalContext, FunctionEntry, NameNode, Node, RefNode, Value } from '../types.ts'
import type { DefinedName } from '../workbook/names.ts'
import { deref, lift1, liftN, onceForColumns } from './args.ts'
import { countCall, countFrom, Exhausted, MAX_NAME_DEPTH } from './context.ts'
import { binary, implicitIntersect } from './operators.ts'
import { References } from './references.ts'
import { FUNCS } from './registry.ts'

/** Nested evaluations that the call stack of a page holds, except for a few functions that need more of it. */
const MAX_LEVEL = 1200
/** How deep evaluation is nested right now. */
let level = 0

/** The value of a formula tree. Throws `Exhausted` when it nests too deeply. */
export function evaluate(node: Node, ctx: EvalContext): Value {
  switch (node.t) {
    case 'num':
      return node.text === undefined ? node.v : ERR.NUM
    case 'str':
    case 'bool':
      return node.v
    case 'ref':
      return evaluateRef(node, ctx)
    case 'err':
      return ERROR_CODES.get(node.v) ?? ERR.VALUE
    case 'empty':
      return undefined
  }
  // Each formula has its own count, also one that is only a name, as those of drop-down lists are.
  if (level === 0) countFrom(0)
  if (node.t === 'name') return evalName(node, ctx)
  if (level >= MAX_LEVEL) throw new Exhausted()
  level++
  try {
    return evaluateDeeper(node, ctx)
  } finally {
    level--
  }
}

type DeeperNode = Exclude<Node, { t: 'num' | 'str' | 'bool' | 'ref' | 'err' | 'empty' | 'name' }>

function evaluateDeeper(node: DeeperNode, ctx: EvalContext): Value {
  switch (node.t) {
    case 'bin':
      return evaluateBinary(node, ctx)
    case 'fn':
      return callFunction(node.name, node.args, ctx)
    case 'paren':
    case 'plus':
      return evaluate(node.a, ctx)
    case 'neg':
      return lift1(evaluate(node.a, ctx), v => {
        const n = toNum(v)
        return typeof n === 'number' ? -n : n
      })
    case 'pct':
      return lift1(evaluate(node.a, ctx), v => {
        const n = toNum(v)
        return typeof n === 'number' ? n / 100 : n
      })
    case 'at':
      return implicitIntersect(evaluate(node.a, ctx), ctx)
    case 'spill': {
      const owner = evaluate(node.a, ctx)
      return owner instanceof RangeRef && owner.isCell
        ? (owner.sheet.spillRange(owner.r1, owner.c1) ?? ERR.REF)
        : ERR.REF
    }
    case 'sref': {
      const area = resolveSref(ctx.wb, node, ctx.sheet, ctx.row ?? -1, ctx.col ?? -1)
      return isErr(area) ? area : new RangeRef(area.sheet, area.r1, area.c1, area.r2, area.c2)
    }
    case 'call': {
      const fn = evaluate(node.fn, ctx)
      if (fn instanceof Lambda) return invokeLambda(fn, evaluateAll(node.args, ctx), ctx)
      return isErr(fn) ? fn : ERR.VALUE
    }
    case 'arr':
      return new Matrix(node.rows.map(row => [...row]))
  }
}

function evaluateRef(node: RefNode, ctx: EvalContext): Value {
  if (node.deleted) return ERR.REF
  const sheet = node.sheet === undefined ? ctx.sheet : ctx.wb.getSheet(node.sheet)
  if (!sheet) return ERR.REF
  const down = node.kind === 'cols' ? 0 : (ctx.down ?? 0)
  return new RangeRef(sheet, node.ar1 ? node.r1 : node.r1 + down, node.c1, node.ar2 ? node.r2 : node.r2 + down, node.c2)
}

/** An operand of an operator: a reference to one cell of the same sheet is read at once. */
function operand(node: Node, ctx: EvalContext): Value {
  if (node.t === 'ref' && node.kind === 'cell' && node.sheet === undefined && !node.deleted) {
    return ctx.sheet.getValue(node.ar1 ? node.r1 : node.r1 + (ctx.down ?? 0), node.c1)
  }
  return evaluate(node, ctx)
}

type BinaryNode = Extract<Node, { t: 'bin' }>

/** A1&A2&A3&… is a tree that leans left: it is folded from its far end, without nesting. */
function evaluateBinary(node: BinaryNode, ctx: EvalContext): Value {
  if (node.op === ':') return joinRanges(evaluate(node.a, ctx), evaluate(node.b, ctx))
  if (node.a.t !== 'bin' || node.a.op === ':') return binary(node.op, operand(node.a, ctx), operand(node.b, ctx))
  const chain: BinaryNode[] = [node]
  let first: Node = node.a
  while (first.t === 'bin' && first.op !== ':') {
    chain.push(first)
    first = first.a
  }
  let value = operand(first, ctx)
  for (let i = chain.length - 1; i >= 0; i--) {
    const { op, b }: { op: BinaryOp; b: Node } = chain[i]!
    value = binary(op, value, operand(b, ctx))
  }
  return value
}

/** The smallest rectangle that covers two references to one sheet. */
function joinRanges(a: Value, b: Value): Value {
  if (a instanceof RangeRef && b instanceof RangeRef && a.sheet === b.sheet) {
    const r1 = Math.min(a.r1, b.r1)
    const c1 = Math.min(a.c1, b.c1)
    return new RangeRef(a.sheet, r1, c1, Math.max(a.r2, b.r2), Math.max(a.c2, b.c2))
  }
  if (isErr(a)) return a
  return isErr(b) ? b : ERR.VALUE
}

const etaCache = new Map<string, Lambda>()

/** The function value that a worksheet function's name stands for, as in MAP(A1:A3,ABS). */
export function etaLambda(name: string): Lambda {
  let fn = etaCache.get(name)
  if (!fn) {
    fn = new Lambda([], null, undefined, name)
    etaCache.set(name, fn)
  }
  return fn
}

/** The formula of a defined name as the cell that uses it sees it. */
const nameTree = ({ ast }: DefinedName, { row = 0, col = 0 }: EvalContext): Node =>
  moveNameAst(ast, Math.max(0, row), Math.max(0, col))

/** The value of a name: a LET or LAMBDA variable, a defined name, or a worksheet function. */
export function evalName(node: NameNode, ctx: EvalContext): Value {
  const key = node.name.toLowerCase()
  if (node.sheet === undefined && ctx.scope?.has(key)) return ctx.scope.get(key)
  const sheet = node.sheet === undefined ? ctx.sheet : ctx.wb.getSheet(node.sheet)
  const defined = ctx.wb.getName(node.name, sheet)
  if (!defined) {
    // Formulas of rules and of INDIRECT may name a table where typed ones have a reference to it.
    const isTable = node.sheet === undefined && ctx.wb.getTable(node.name) !== null
    if (isTable) return evaluate({ t: 'sref', table: node.name, items: [] }, ctx)
    const upper = node.name.toUpperCase()
    return node.sheet === undefined && FUNCS.has(upper) ? etaLambda(upper) : ERR.NAME
  }
  countCall()
  const nameDepth = ctx.nameDepth ?? 0
  if (nameDepth > MAX_NAME_DEPTH) return ERR.CALC
  // Variables never reach into a name's formula; the formula's own cell stays the point of view.
  return evaluate(nameTree(defined, ctx), {
    ...ctx,
    sheet: defined.sheet ?? ctx.sheet,
    scope: undefined,
    down: 0,
    nameDepth: nameDepth + 1,
  })
}

const evaluateAll = (nodes: readonly Node[], ctx: EvalContext): Value[] => nodes.map(node => evaluate(node, ctx))

/** Calls a function by name with argument trees: a LAMBDA in scope, a worksheet function, a name, a macro function. */
export function callFunction(name: string, args: readonly Node[], ctx: EvalContext): Value {
  const local = ctx.scope?.get(name.toLowerCase())
  if (local instanceof Lambda) return invokeLambda(local, evaluateAll(args, ctx), ctx)
  const entry = FUNCS.get(name)
  if (!entry) return callUnregistered(name, args, ctx)
  if (args.length < (entry.min ?? 0) || args.length > (entry.max ?? Infinity)) return ERR.VALUE
  if (entry.lazy) return entry.f(args, ctx)
  const values = evaluateAll(args, ctx)
  if (entry.emptyIsZero) {
    for (let i = entry.min ?? 1; i < args.length; i++) if (args[i]!.t === 'empty') values[i] = 0
  }
  if (values.some(isSeveral)) return callForReferences(entry, values, ctx)
  return entry.lift ? callLifted(entry, entry.lift, values, ctx) : entry.f(values, ctx)
}

function callUnregistered(name: string, args: readonly Node[], ctx: EvalContext): Value {
  const defined = ctx.wb.getName(name, ctx.sheet)
  if (defined) {
    const fn = evaluate(nameTree(defined, ctx), { ...ctx, scope: undefined, down: 0 })
    if (fn instanceof Lambda) return invokeLambda(fn, evaluateAll(args, ctx), ctx)
  }
  const answer = ctx.wb.udf?.(name, evaluateAll(args, ctx), { ...ctx, down: 0 })
  if (answer !== undefined) return answer
  if (ctx.calls) ctx.calls.isUnknown = true
  return ERR.NAME
}

type EagerEntry = Exclude<FunctionEntry, { lazy: true }>

/** Calls a function once, or once per element when an argument it takes singly is an array. */
function callLifted(entry: EagerEntry, lift: 'all' | readonly number[], args: Value[], ctx: EvalContext): Value {
  const positions = lift === 'all' ? args.map((_, i) => i) : lift.filter(i => i < args.length)
  let arrays = false
  for (const i of positions) {
    const arg = args[i]
    if (arg instanceof Matrix || (arg instanceof RangeRef && !arg.isCell)) arrays = true
  }
  if (!arrays) {
    for (const i of positions) args[i] = deref(args[i])
    return entry.f(args, ctx)
  }
  const read = positions.map(i => deref(args[i]))
  const compute = (): Value =>
    liftN(read, (...elements) => {
      const single = [...args]
      for (let i = 0; i < positions.length; i++) single[positions[i]!] = elements[i]
      return entry.f(single, ctx)
    })
  return lift === 'all' && !entry.volatile ? onceForColumns(entry, read, compute) : compute()
}

const isSeveral = (v: Value): v is References => v instanceof References

/** Calls a function with several references: once for each, or with the values of their cells. */
function callForReferences(entry: EagerEntry, args: Value[], ctx: EvalContext): Value {
  const { lift = [], eachReference } = entry
  if (eachReference && lift !== 'all') {
    const several = args.flatMap((arg, i) => (isSeveral(arg) ? [i] : []))
    const refs = args.map(arg => (isSeveral(arg) ? arg.refs : arg))
    return callLifted(entry, [...new Set([...lift, ...several])], refs, ctx)
  }
  if (lift !== 'all' && args.some(arg => isSeveral(arg) && arg.hasAreas)) return ERR.VALUE
  return lift.length > 0 ? callLifted(entry, lift, args, ctx) : entry.f(args, ctx)
}

/** Calls a function value with evaluated arguments; parameters without an argument are omitted ones. */
export function invokeLambda(fn: Lambda, args: readonly Value[], ctx: EvalContext): Value {
  if (fn.native !== undefined) {
    const scope = new Map<string, Value>(args.map((arg, i) => [`_eta${i}`, arg]))
    const names = args.map((_, i): Node => ({ t: 'name', name: `_eta${i}` }))
    return evaluate({ t: 'fn', name: fn.native, args: names }, { ...ctx, scope })
  }
  if (args.length > fn.params.length || !fn.body) return ERR.VALUE
  countCall()
  const scope = new Map<string, Value>(fn.scope)
  fn.params.forEach((param, i) => {
    scope.set(param.toLowerCase(), args[i])
  })
  return evaluate(fn.body, { ...ctx, scope, down: 0 })
}
