// Arguments become the variables of a procedure: by reference where both sides allow it, converted copies otherwise.
import { VArray } from '../array.ts'
import { coerceTo } from '../convert.ts'
import { VbaError } from '../errors.ts'
import type { ArgumentItem, Runtime } from '../host.ts'
import { type MacroArgs, type MacroValue, MISSING } from '../macro-values.ts'
import { ConvertedRef, type Frame, OutsideRef, type Parameter, type Procedure, Slot, type Variable } from './frame.ts'
import { type ModuleState, newSlot } from './module.ts'

/** One argument of a call, read when the call happens. */
export interface Argument {
  value(f: Frame): MacroValue
  /** The caller's variable, for ByRef parameters. */
  readonly ref: ((f: Frame) => Variable) | null
}

export interface ArgumentList {
  readonly list: readonly Argument[]
  readonly named: ReadonlyMap<string, Argument> | undefined
}

export const NO_ARGUMENTS: ArgumentList = { list: [], named: undefined }

export const valueArgument = (v: MacroValue): Argument => ({ value: () => v, ref: null })

/** An argument that does not come from macro code. */
export function outsideArgument(item: ArgumentItem): Argument {
  if ('v' in item) return valueArgument(item.v)
  const variable = new OutsideRef(item.ref)
  return { value: () => variable.v, ref: () => variable }
}

/** The arguments as values, as objects take them. */
export function values(f: Frame, { list, named }: ArgumentList): MacroArgs {
  const found: MacroValue[] = []
  for (const argument of list) found.push(argument.value(f))
  if (!named) return found
  return Object.assign(found, { named: new Map(Array.from(named, ([name, a]) => [name, a.value(f)])) })
}

function variableFor(p: Parameter, argument: Argument | undefined, f: Frame, proc: Procedure, rt: Runtime): Variable {
  if (argument?.ref && !p.byVal) {
    const variable = argument.ref(f)
    const { v } = variable
    if (p.type === undefined || p.type === variable.type || v instanceof VArray) return variable
    if (v !== MISSING) return new ConvertedRef(variable, coerceTo(p.type, v, rt), p.type, rt)
  }
  const v = argument ? argument.value(f) : MISSING
  if (v === MISSING) {
    if (!p.optional) throw new VbaError(449, `Argument not optional (${p.name} in ${proc.name})`)
    return new Slot(p.missing, p.type)
  }
  if (v instanceof VArray) return new Slot(p.byVal ? v.copy() : v, p.type)
  return new Slot(p.type === undefined ? v : coerceTo(p.type, v, rt), p.type)
}

/**
 * The variables of a procedure that is about to run. `assigned` is the value that a property is given: it
 * belongs to the last parameter.
 */
export function bind(
  f: Frame,
  proc: Procedure,
  mod: ModuleState,
  { list, named }: ArgumentList,
  rt: Runtime,
  assigned?: MacroValue,
): Variable[] {
  const s: Variable[] = []
  const { params, locals } = proc
  for (let i = 0; i < params.length; i++) {
    const p = params[i]!
    if (assigned !== undefined && i === params.length - 1) s.push(variableFor(p, valueArgument(assigned), f, proc, rt))
    else if (p.paramArray) {
      const rest = list.slice(i).map(a => a.value(f))
      s.push(new Slot(VArray.from1D(rest), undefined))
    } else s.push(variableFor(p, named?.get(p.low) ?? list[i], f, proc, rt))
  }
  for (let i = 0; i < locals.length; i++) {
    const { initial, type, keeps } = locals[i]!
    s.push(keeps ? keptVariable(mod, proc, i) : newSlot(initial, type))
  }
  return s
}

/** A variable that the procedure keeps between calls. */
function keptVariable(mod: ModuleState, proc: Procedure, i: number): Variable {
  let kept = mod.kept.get(proc.node)
  if (!kept) mod.kept.set(proc.node, (kept = []))
  const { initial, type } = proc.locals[i]!
  return (kept[i] ??= newSlot(initial, type))
}
