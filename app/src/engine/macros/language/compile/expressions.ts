// Expressions become operands. What may wait or run macro code is written as a step first (see calls.ts); the operand
// then reads its result.
import { VArray } from '../array.ts'
import { scalar } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import { EMPTY, type MacroArgs, type MacroValue, MISSING, VDate, VObject } from '../macro-values.ts'
import { negate, not } from '../operators.ts'
import type { Expression, ExpressionNode } from '../parse/tree.ts'
import { ElementRef, type Frame, Slot, UNSET, type Variable } from '../run/frame.ts'
import { VInstance } from '../run/instance.ts'
import { make } from '../run/members.ts'
import { binary } from './arithmetic.ts'
import { type Body, computed, kept, literal, local, Operand, operated, read, readAll, variable } from './body.ts'
import { callBuiltin, callMember, callName, makeObject, readGlobal } from './calls.ts'
import type { LocalName, Meaning } from './resolved-names.ts'

/** Brackets may stand around any name, as in [_First]; what the project doesn't declare is for the object model. */
export function unbracketed(b: Body, e: ExpressionNode): ExpressionNode {
  if (e.type !== 'bracket') return e
  const low = e.text.toLowerCase()
  const { is } = b.names.meaning(low)
  const isDeclared = is === 'local' || is === 'field' || is === 'value' || is === 'procedure'
  return isDeclared ? { type: 'name', name: e.text, low, line: 0 } : e
}

/** What stands in parentheses, where an object is used: (New Dictionary).Count. Elsewhere they give its value. */
export const unwrapped = (e: ExpressionNode): ExpressionNode => (e.type === 'paren' ? unwrapped(e.e) : e)

/** An expression as an operand; steps that it needs are written. */
export function expr(b: Body, written: ExpressionNode): Operand {
  const e = unbracketed(b, written)
  switch (e.type) {
    case 'lit':
      return literal(e.v)
    case 'date':
      return literal(new VDate(e.v))
    case 'missing':
      return literal(MISSING)
    case 'nothing':
      return literal(null)
    case 'refused':
      return refuse(new VbaError(0, e.message))
    case 'named':
      return expr(b, e.e)
    case 'paren':
      return withoutObject(b, expr(b, e.e))
    case 'me':
      return me(b)
    case 'with':
      return b.withObject ?? refuse(new VbaError(0, 'A leading "." needs to be inside With ... End With.'))
    case 'name':
      return name(b, e)
    case 'call':
      return call(b, e)
    case 'member':
      return callMember(b, e, [], false)
    case 'bang': {
      const object = expr(b, unwrapped(e.obj))
      return computed(f => objectIn(read(object, f)).defaultGet([e.key], b.m) ?? EMPTY)
    }
    case 'bracket':
      return computed(() => {
        if (!b.m.host.evaluate) throw new VbaError(0, 'Square brackets need a workbook.')
        return b.m.host.evaluate(e.text, b.m) ?? EMPTY
      })
    case 'neg': {
      const o = expr(b, e.e)
      if (o.isLiteral && typeof o.lit === 'number') return literal(-o.lit)
      return computed(f => negate(scalar(read(o, f), b.m)))
    }
    case 'not': {
      const o = expr(b, e.e)
      return computed(f => {
        const v = read(o, f)
        return typeof v === 'boolean' ? !v : not(scalar(v, b.m))
      })
    }
    case 'typeof': {
      const o = expr(b, unwrapped(e.e))
      return computed(f => {
        const v = read(o, f)
        if (v instanceof VInstance && v.mod.code.ast.interfaces.includes(e.cls)) return true
        return v instanceof VObject && (e.cls === 'object' || v.typeName.toLowerCase() === e.cls)
      })
    }
    case 'new':
      return makeObject(b, e.cls)
    case 'bin': {
      const operands = e.op === 'is' ? [unwrapped(e.a), unwrapped(e.b)] : [e.a, e.b]
      const [left, right] = list(b, operands) as [Operand, Operand]
      return operated(binary(e.op, left, right, b.m, b.code.textCompare), e.op, left, right)
    }
  }
}

/** Several expressions in their order. One that a later one could change is kept before that one runs. */
export function list(b: Body, nodes: readonly ExpressionNode[]): Operand[] {
  let lastStep = nodes.length - 1
  while (lastStep > 0 && isPlain(b, nodes[lastStep]!)) lastStep--
  return nodes.map((node, i) => (i < lastStep ? keep(b, expr(b, node)) : expr(b, node)))
}

/** The operand as it is now, whatever later steps do. */
export function keep(b: Body, o: Operand): Operand {
  if (o.fixed) return o
  const at = b.temp()
  const next = b.here + 1
  b.emit(f => {
    f.t[at] = read(o, f)
    return next
  })
  const { ref } = o
  return ref ? new Operand(-1, null, f => f.t[at]!, true, ref) : kept(at)
}

/** Whether an expression needs no step of its own. */
export function isPlain(b: Body, written: ExpressionNode): boolean {
  const e = unbracketed(b, written)
  switch (e.type) {
    case 'name':
      return isPlainName(b.names.meaning(e.low))
    case 'call': {
      if (e.fn.type !== 'name') return false
      const meaning = b.names.meaning(e.fn.low)
      const isProcedure = meaning.is === 'local' && meaning.local.index === b.names.result
      return !isProcedure && isPlainName(meaning) && e.args.every(a => isPlain(b, a))
    }
    case 'bin':
      return isPlain(b, e.a) && isPlain(b, e.b)
    case 'paren':
    case 'neg':
    case 'not':
    case 'typeof':
    case 'named':
      return isPlain(b, e.e)
    case 'bang':
      return isPlain(b, e.obj)
    case 'member':
    case 'new':
      return false
    default:
      return true
  }
}

function isPlainName(meaning: Meaning): boolean {
  if (meaning.is === 'local') return meaning.local.makes === undefined
  if (meaning.is === 'field') return meaning.field.makes === undefined
  return meaning.is === 'value' || meaning.is === 'err' || (meaning.is === 'builtin' && !meaning.fn.waits)
}

/** The value, with an object replaced by its default member. */
const withoutObject = (b: Body, o: Operand): Operand =>
  o.isLiteral
    ? o
    : computed(f => {
        const v = read(o, f)
        return v instanceof VObject ? scalar(v, b.m) : v
      })

/** An operand that raises an error when it is read. */
export function refuse(error: VbaError): Operand {
  return computed(() => {
    throw new VbaError(error.number, error.description)
  })
}

export function objectIn(v: MacroValue): VObject {
  if (v instanceof VObject) return v
  // Nothing at all is there when an error in the object of a With was passed over.
  throw (v ?? null) === null ? fail.nothing() : fail.notObject()
}

const me = (b: Body): Operand => computed(f => f.mod.instance ?? b.m.host.me?.(f.mod, b.m) ?? null)

// ---- names ----

function name(b: Body, e: Expression<'name'>): Operand {
  const meaning = b.names.meaning(e.low)
  switch (meaning.is) {
    case 'local':
    case 'field':
      return variableOperand(b, meaning, e.low)
    case 'value':
      return literal(meaning.value)
    case 'builtin':
      return callBuiltin(b, meaning.fn, [])
    case 'global':
    case 'module':
      return readGlobal(b, e, null, false)
    default:
      return callName(b, e, meaning, [], false)
  }
}

/** A variable; one declared As New gets its object first. */
export function variableOperand(b: Body, meaning: Extract<Meaning, { is: 'local' | 'field' }>, low: string): Operand {
  const { makes, isArray } = meaning.is === 'local' ? meaning.local : meaning.field
  const o = meaning.is === 'local' ? localOperand(b, meaning.local, low) : variable(fieldRef(b, meaning))
  return isArray ? o : madeFirst(b, o, makes)
}

/** What As New declares, a variable or an element of an array: it gets an object of a class as soon as it is used. */
function madeFirst(b: Body, o: Operand, makes: string | undefined): Operand {
  if (makes === undefined || !o.ref) return o
  const { ref } = o
  const next = b.here + 1
  b.emit(f => {
    const slot = ref(f)
    return slot.v === null ? make(b.m, f, makes, made => void (slot.v = made), next) : next
  })
  return o
}

export function fieldRef(b: Body, { field, home }: Extract<Meaning, { is: 'field' }>): (f: Frame) => Variable {
  const { index } = field
  // A standard module has its variables once, so they can be held directly.
  if (home.kind !== 'std') return f => f.mod.fields[index]!
  const slot = home.state.fields[index]
  return slot ? () => slot : () => home.state.fields[index]!
}

function localOperand(b: Body, { index, loose }: LocalName, low: string): Operand {
  if (!loose) return local(index)
  /** Before anything was stored in it, the name may be one of the object model. */
  const outside = (): MacroValue | undefined => {
    const found = b.m.host.global?.(low, b.m)
    return typeof found === 'function' ? undefined : found
  }
  const ref = (f: Frame): Variable => {
    const slot = f.s[index]!
    if (slot.v !== UNSET) return slot
    const found = outside()
    if (found !== undefined) return new Slot(found, undefined)
    slot.v = EMPTY
    return slot
  }
  const run = (f: Frame): MacroValue => {
    const { v } = f.s[index]!
    if (v !== UNSET) return v
    const found = outside()
    return found === undefined ? EMPTY : found
  }
  return new Operand(-1, null, run, false, ref)
}

// ---- elements and calls ----

function call(b: Body, e: Expression<'call'>): Operand {
  const { fn, args } = e
  if (fn.type === 'member') return callMember(b, fn, args, false)
  if (fn.type !== 'name') {
    const [base, ...indexes] = list(b, [unwrapped(fn), ...args])
    return element(b, base!, indexes, fail.mismatch)
  }
  const meaning = b.names.meaning(fn.low)
  if (meaning.is === 'local' && meaning.local.index === b.names.result && !meaning.local.isArray) {
    const entry = b.code.entries.get(b.names.node)
    if (entry) return callName(b, fn, { is: 'procedure', entry }, args, false)
  }
  if (meaning.is === 'local' || meaning.is === 'field') {
    const found = element(b, variableOperand(b, meaning, fn.low), list(b, args), fail.notArray)
    const { makes, isArray } = meaning.is === 'local' ? meaning.local : meaning.field
    return isArray ? madeFirst(b, found, makes) : found
  }
  if (meaning.is === 'builtin') return callBuiltin(b, meaning.fn, args)
  if (meaning.is === 'global' || meaning.is === 'module') return readGlobal(b, fn, args, false)
  return callName(b, fn, meaning, args, false)
}

/** A value with arguments behind it: an element of an array, or an object's default member. */
export function indexInto(v: MacroValue, args: MacroArgs, b: Body, wrong: () => VbaError): MacroValue {
  if (v instanceof VArray) return args.length === 0 ? v : v.get(args)
  if (v instanceof VObject) return v.defaultGet(args, b.m) ?? EMPTY
  throw args.length === 0 ? fail.mismatch() : wrong()
}

/** Place of an element by one or two whole numbers, the usual case; -1 when it needs a closer look. */
export function quickOffset(array: VArray, i: MacroValue, j: MacroValue | undefined): number {
  if (typeof i !== 'number') return -1
  const at = i - array.lo
  if (!(at >= 0 && at < array.len) || at !== Math.floor(at)) return -1
  if (j === undefined) return array.dims === 1 ? at : -1
  if (typeof j !== 'number' || array.dims !== 2) return -1
  const [lo, hi] = array.bounds[1]!
  return j >= lo && j <= hi && j === Math.floor(j) ? at + (j - lo) * array.len : -1
}

function element(b: Body, base: Operand, indexes: readonly Operand[], wrong: () => VbaError): Operand {
  const [first, second] = indexes
  const all = (f: Frame): MacroValue[] => readAll(indexes, f)
  const ref = (f: Frame): Variable => {
    const v = read(base, f)
    if (v instanceof VArray) return new ElementRef(v, v.offset(all(f)))
    return new Slot(indexInto(v, all(f), b, wrong), undefined)
  }
  const run = (f: Frame): MacroValue => {
    const v = read(base, f)
    if (!first || indexes.length > 2) return indexInto(v, all(f), b, wrong)
    const i = read(first, f)
    const j = second && read(second, f)
    if (v instanceof VArray) {
      const at = quickOffset(v, i, j)
      if (at >= 0) return v.data[at]!
    }
    return indexInto(v, j === undefined ? [i] : [i, j], b, wrong)
  }
  return new Operand(-1, null, run, false, ref)
}
