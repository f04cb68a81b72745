// Assignments: to variables, array elements, properties, and the default members of objects.
import { VArray } from '../array.ts'
import { coerceTo, defaultFor, scalar, toInt } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import { Deferred, type MacroValue, VObject } from '../macro-values.ts'
import type { Expression, ExpressionNode, Statement } from '../parse/tree.ts'
import { bind, values } from '../run/bind.ts'
import { type Frame, UNSET, type Variable } from '../run/frame.ts'
import { anyWriterOf, VInstance } from '../run/instance.ts'
import { assignInstance } from '../run/members.ts'
import type { ProcedureEntry } from '../run/module.ts'
import { type Body, literal, local, type Operand, read, readAll } from './body.ts'
import { argumentList } from './calls.ts'
import {
  expr,
  fieldRef,
  isPlain,
  keep,
  list,
  objectIn,
  quickOffset,
  refuse,
  unbracketed,
  variableOperand,
} from './expressions.ts'
import { storeLocal } from './quick.ts'
import type { Meaning } from './resolved-names.ts'

/** The value as Let stores it: an object's default value, an array of its own. */
function letValue(b: Body, v: MacroValue): MacroValue {
  if (typeof v !== 'object' || v === null) return v
  const plain = v instanceof VObject ? scalar(v, b.m) : v
  return plain instanceof VArray ? plain.copy() : plain
}

/** Writes the steps that give an operand's value to a target. */
export function assign(b: Body, written: ExpressionNode, source: Operand, isSet: boolean): void {
  const target = unbracketed(b, written)
  const value = isPlain(b, target) ? source : keep(b, source)
  switch (target.type) {
    case 'name':
      toName(b, target, value, isSet)
      return
    case 'member':
      toMember(b, target, [], value, isSet)
      return
    case 'call':
      toElement(b, target, value, isSet)
      return
    case 'bang': {
      const object = expr(b, target.obj)
      toDefault(b, object, literal(target.key), value, isSet)
      return
    }
    case 'bracket':
      toDefault(b, expr(b, target), null, value, isSet)
      return
    default:
      throw new VbaError(0, "This can't be given a value.")
  }
}

const objectOrNothing = (v: MacroValue): MacroValue => {
  if (v === null || v instanceof VObject) return v
  throw fail.notObject()
}

const prepared = (b: Body, v: MacroValue, isSet: boolean): MacroValue => (isSet ? objectOrNothing(v) : letValue(b, v))

/** Gives the value to an object's default member; `index` stands between them as an argument. */
function toDefault(b: Body, object: Operand, index: Operand | null, value: Operand, isSet: boolean): void {
  const next = b.here + 1
  b.emit(f => {
    const v = prepared(b, read(value, f), isSet)
    return setDefault(b, f, objectIn(read(object, f)), index ? [read(index, f)] : [], v, next)
  })
}

function setDefault(b: Body, f: Frame, o: VObject, args: MacroValue[], v: MacroValue, next: number): number {
  b.m.guard(o, '', true)
  return b.m.settle(f, o.defaultSet(args, v, b.m), -1, next)
}

// ---- variables ----

function toName(b: Body, target: Expression<'name'>, value: Operand, isSet: boolean): void {
  const meaning = b.names.meaning(target.low)
  if (meaning.is === 'local' || meaning.is === 'field') {
    toVariable(b, meaning, target.low, value, isSet)
    return
  }
  if (meaning.is === 'procedure') {
    const writer = anyWriterOf(meaning.entry.home, target.low, isSet)
    if (writer) {
      toProperty(b, writer, [], value, isSet)
      return
    }
  }
  if (meaning.is === 'value') throw new VbaError(0, "A constant can't be changed.")
  // The name of an object, such as ActiveCell: its default member takes the value.
  const next = b.here + 1
  const { low } = target
  b.emit(f => {
    const v = prepared(b, read(value, f), isSet)
    const found = b.m.host.global?.(low, b.m)
    if (!isSet && found instanceof VObject) return setDefault(b, f, found, [], v, next)
    throw new VbaError(0, `Variable not defined: ${low}`)
  })
}

type VariableMeaning = Extract<Meaning, { is: 'local' | 'field' }>

function toVariable(b: Body, meaning: VariableMeaning, low: string, value: Operand, isSet: boolean): void {
  const next = b.here + 1
  const { type, isArray } = meaning.is === 'local' ? meaning.local : meaning.field
  const ref = meaning.is === 'local' ? localRef(meaning.local.index) : fieldRef(b, meaning)
  if (isSet) {
    b.emit(f => {
      const v = objectOrNothing(read(value, f))
      const slot = ref(f)
      if (slot.type !== undefined) throw fail.notObject()
      slot.v = v
      return next
    })
    return
  }
  if (isArray) {
    b.emit(f => {
      const v = letValue(b, read(value, f))
      if (!(v instanceof VArray)) throw fail.mismatch()
      if (type !== undefined) v.elemType = type
      ref(f).v = v
      return next
    })
    return
  }
  const isObject = b.m.isObjectType(type)
  const isLoose = meaning.is === 'local' && meaning.local.loose
  const slow = (f: Frame, slot: Variable, v: MacroValue): number => {
    const old = isLoose && slot.v === UNSET ? b.m.host.global?.(low, b.m) : slot.v
    if (old instanceof VObject) return setDefault(b, f, old, [], letValue(b, v), next)
    if (isObject && old === null) throw fail.nothing()
    const plain = letValue(b, v)
    slot.v = slot.type === undefined || plain instanceof VArray ? plain : coerceTo(slot.type, plain, b.m)
    return next
  }
  b.emit(
    meaning.is === 'local'
      ? storeLocal(b.m, meaning.local.index, type, value, slow, next)
      : f => slow(f, ref(f), read(value, f)),
  )
}

const localRef =
  (k: number) =>
  (f: Frame): Variable =>
    f.s[k]!

// ---- properties and elements ----

/** A property of the module itself, or of a standard one. */
function toProperty(
  b: Body,
  writer: ProcedureEntry,
  nodes: readonly ExpressionNode[],
  value: Operand,
  isSet: boolean,
): void {
  const { m } = b
  const args = argumentList(b, nodes)
  const next = b.here + 1
  b.emit(f => {
    const v = prepared(b, read(value, f), isSet)
    const proc = m.ready(writer)
    const mod = f.mod.code === writer.home ? f.mod : writer.home.state
    return m.enter(f, next, proc, mod, bind(f, proc, mod, args, m, v), -1)
  })
}

function toMember(
  b: Body,
  target: Expression<'member'>,
  nodes: readonly ExpressionNode[],
  value: Operand,
  isSet: boolean,
): void {
  const { m } = b
  const { obj, name } = target
  if (obj.type === 'name') {
    const owner = b.names.meaning(obj.low)
    const writer = owner.is === 'module' && owner.module.kind === 'std' ? anyWriterOf(owner.module, name, isSet) : null
    if (writer) {
      toProperty(b, writer, nodes, value, isSet)
      return
    }
    const field = owner.is === 'module' && owner.module.kind === 'std' ? owner.module.variables.get(name) : undefined
    if (owner.is === 'module' && field) {
      if (nodes.length > 0)
        toIndexed(b, variableOperand(b, { is: 'field', field, home: owner.module }, name), nodes, value, isSet)
      else toVariable(b, { is: 'field', field, home: owner.module }, name, value, isSet)
      return
    }
  }
  const found = expr(b, obj)
  const object = nodes.every(a => isPlain(b, a)) ? found : keep(b, found)
  const args = argumentList(b, nodes)
  const next = b.here + 1
  b.emit(f => {
    const v = prepared(b, read(value, f), isSet)
    const o = objectIn(read(object, f))
    if (o instanceof VInstance) return assignInstance(m, f, o, name, args, v, isSet, next)
    m.guard(o, name, true)
    if (nodes.length === 0) return m.settle(f, o.set(name, [], v, m), -1, next)
    const given = values(f, args)
    const done = o.setIndexed(name, given, v, m)
    if (done instanceof Deferred) return m.settle(f, done, -1, next)
    if (done) return next
    // Otherwise the member is read, and what it returns takes the value.
    const rest = o.indexes(name)
    const result = o.get(name, rest ? [] : given, m)
    if (result instanceof Deferred) throw fail.notObject()
    if (result instanceof VArray) {
      result.set(given, v)
      return next
    }
    if (!(result instanceof VObject)) throw fail.notObject()
    return setDefault(b, f, result, rest ? [...given] : [], v, next)
  })
}

/** Name(arguments) = value, and the same behind members and other calls. */
function toElement(b: Body, target: Expression<'call'>, value: Operand, isSet: boolean): void {
  const { fn, args } = target
  if (fn.type === 'member') {
    toMember(b, fn, args, value, isSet)
    return
  }
  if (fn.type === 'name') {
    const meaning = b.names.meaning(fn.low)
    const writer = meaning.is === 'procedure' ? anyWriterOf(meaning.entry.home, fn.low, isSet) : null
    if (writer) {
      toProperty(b, writer, args, value, isSet)
      return
    }
    if (meaning.is === 'local' || meaning.is === 'field') {
      toIndexed(b, variableOperand(b, meaning, fn.low), args, value, isSet)
      return
    }
    if (meaning.is === 'builtin') {
      const refusal = `Object required (text can't be changed in place by ${fn.name}(...) = in Quintabel macros)`
      toDefault(b, refuse(new VbaError(424, refusal)), null, value, isSet)
      return
    }
    // Range("A1") = 5: the object that the call returns takes the value.
    toDefault(b, expr(b, target), null, value, isSet)
    return
  }
  toIndexed(b, expr(b, fn), args, value, isSet)
}

/** An element of an array, or an object's default member with arguments. */
function toIndexed(b: Body, base: Operand, nodes: readonly ExpressionNode[], value: Operand, isSet: boolean): void {
  const indexes = list(b, nodes)
  const [first, second] = indexes
  const next = b.here + 1
  b.emit(f => {
    const array = read(base, f)
    const v = prepared(b, read(value, f), isSet)
    if (!(array instanceof VArray)) {
      if (array instanceof VObject) return setDefault(b, f, array, readAll(indexes, f), v, next)
      throw fail.notArray()
    }
    const quick = first && indexes.length < 3 ? quickOffset(array, read(first, f), second && read(second, f)) : -1
    const at = quick >= 0 ? quick : array.offset(readAll(indexes, f))
    array.store(at, v, b.m)
    return next
  })
}

// ---- arrays ----

export function redim(b: Body, { items, preserve }: Statement<'redim'>): void {
  for (const { target, bounds, type: declared } of items) {
    const type = b.m.typeOf(declared)
    const ends = list(
      b,
      bounds.flatMap(([lo, hi]) => [lo ?? ({ type: 'lit', v: b.code.base } as const), hi]),
    )
    const array = target.type === 'name' ? nameToRedim(b, target) : expr(b, target)
    const next = b.here + 1
    b.emit(f => {
      const pairs = bounds.map((_, i): [number, number] => [
        toInt(read(ends[i * 2]!, f), b.m),
        toInt(read(ends[i * 2 + 1]!, f), b.m),
      ])
      const old = read(array, f)
      if (old instanceof VArray) old.redim(pairs, preserve)
      else if (array.ref) array.ref(f).v = new VArray(pairs, defaultFor(type), type)
      else throw fail.mismatch()
      return next
    })
  }
}

function nameToRedim(b: Body, target: Expression<'name'>): Operand {
  const meaning = b.names.meaning(target.low)
  if (meaning.is === 'local') return local(meaning.local.index)
  if (meaning.is === 'field') return variableOperand(b, meaning, target.low)
  throw new VbaError(0, `Variable not defined: ${target.low}`)
}

export function erase(b: Body, { names }: Statement<'erase'>): void {
  for (const e of names) {
    const array = expr(b, e)
    const next = b.here + 1
    b.emit(f => {
      const v = read(array, f)
      if (v instanceof VArray) v.clear()
      return next
    })
  }
}
