// Members of the project's own objects: procedures, properties and public variables of classes, forms and the modules
// behind sheets.
import { VArray } from '../array.ts'
import { VCollection } from '../collection.ts'
import { coerceTo } from '../convert.ts'
import { fail, VbaError } from '../errors.ts'
import { EMPTY, type MacroArgs, type MacroResult, type MacroValue, runHere, VObject } from '../macro-values.ts'
import { type ArgumentList, bind, NO_ARGUMENTS, valueArgument } from './bind.ts'
import type { Frame } from './frame.ts'
import { readerOf, unknownMember, VInstance, writerOf } from './instance.ts'
import type { Declared, ModuleCode, ModuleState } from './module.ts'
import type { VbaProgram } from './program.ts'

/** Makes an object for New; `take` gets it before its Class_Initialize runs. */
export function make(m: VbaProgram, f: Frame, cls: string, take: (made: VObject) => void, next: number): number {
  const mod = m.modules.find(found => found.low === cls && found.kind === 'class')
  if (!mod) {
    const made = cls === 'collection' ? new VCollection() : m.host.newObject?.(cls, m)
    if (!made) throw new VbaError(429, `Quintabel can't make a "${cls}" object.`)
    take(made)
    return next
  }
  const made = new VInstance(mod.code)
  take(made)
  const entry = mod.code.procs.get('class_initialize')
  if (!entry) return next
  const proc = m.ready(entry)
  return m.enter(f, next, proc, made.mod, bind(f, proc, made.mod, NO_ARGUMENTS, m), -1)
}

const publicField = (code: ModuleCode, name: string): Declared | null => {
  const field = code.variables.get(name)
  return field?.isPublic ? field : null
}

/** A value with arguments behind it. */
function elementOf(v: MacroValue, args: MacroArgs, m: VbaProgram): MacroValue {
  if (args.length === 0) return v
  if (v instanceof VArray) return v.get(args)
  if (v instanceof VObject) return v.defaultGet(args, m) ?? EMPTY
  throw fail.notArray()
}

/** Reads or calls a member from macro code; the result goes to `to` in the frame. */
export function callInstance(
  m: VbaProgram,
  f: Frame,
  o: VInstance,
  name: string,
  args: ArgumentList,
  to: number,
  next: number,
): number {
  const { code } = o.mod
  const keep = (v: MacroValue): void => {
    if (to >= 0) f.t[to] = elementOf(v, index, m)
  }
  const entry = readerOf(code, name)
  // Behind a property without parameters, brackets index into its value.
  const takes = entry !== null && (entry.node.params.length > 0 || entry.node.kind === 'sub')
  const index = takes ? [] : args.list.map(a => a.value(f))
  if (entry) {
    if (index.length > 0) return m.later(f, runHere(m.call(o.mod, entry, NO_ARGUMENTS)), next, keep)
    const proc = m.ready(entry)
    return m.enter(f, next, proc, o.mod, bind(f, proc, o.mod, args, m), to)
  }
  const field = publicField(code, name)
  if (!field) throw unknownMember(code, name)
  const slot = o.mod.fields[field.index]!
  if (field.makes !== undefined && slot.v === null) {
    const take = (made: VObject): void => {
      slot.v = made
      keep(made)
    }
    return make(m, f, field.makes, take, next)
  }
  keep(slot.v)
  return next
}

/** Assigns to a member from macro code. */
export function assignInstance(
  m: VbaProgram,
  f: Frame,
  o: VInstance,
  name: string,
  args: ArgumentList,
  value: MacroValue,
  isSet: boolean,
  next: number,
): number {
  const entry = writerOf(o.mod.code, name, isSet)
  if (entry) {
    const proc = m.ready(entry)
    return m.enter(f, next, proc, o.mod, bind(f, proc, o.mod, args, m, value), -1)
  }
  const index = args.list.map(a => a.value(f))
  if (!toField(m, o.mod, name, index, value)) throw unknownMember(o.mod.code, name)
  return next
}

function toField(m: VbaProgram, mod: ModuleState, name: string, index: MacroArgs, value: MacroValue): boolean {
  const field = publicField(mod.code, name)
  if (!field) return false
  const slot = mod.fields[field.index]!
  if (index.length > 0) {
    if (!(slot.v instanceof VArray)) throw fail.notArray()
    slot.v.store(slot.v.offset(index), value, m)
  } else slot.v = slot.type === undefined || value instanceof VArray ? value : coerceTo(slot.type, value, m)
  return true
}

// ---- for the object model ----

const argumentsOf = (args: MacroArgs): ArgumentList => ({
  list: args.map(valueArgument),
  named: args.named && new Map(Array.from(args.named, ([name, v]) => [name, valueArgument(v)])),
})

export function readMember(
  m: VbaProgram,
  mod: ModuleState,
  name: string,
  args: MacroArgs,
): { readonly result: MacroResult } | null {
  const entry = readerOf(mod.code, name)
  if (entry) return { result: runHere(m.call(mod, entry, argumentsOf(args))) }
  const field = publicField(mod.code, name)
  if (!field) return null
  m.begin()
  return { result: elementOf(mod.fields[field.index]!.v, args, m) }
}

export function writeMember(
  m: VbaProgram,
  mod: ModuleState,
  name: string,
  args: MacroArgs,
  value: MacroValue,
): { readonly result: MacroResult } | null {
  const entry = writerOf(mod.code, name, value === null || value instanceof VObject)
  if (entry) return { result: runHere(m.call(mod, entry, argumentsOf(args), value)) }
  m.begin()
  return toField(m, mod, name, args, value) ? { result: EMPTY } : null
}
