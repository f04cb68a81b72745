// Constants of the project, worked out when they are first needed, and the first values of module-level variables.
import { scalar, toInt, toNumber } from '../convert.ts'
import { VbaError } from '../errors.ts'
import { FN } from '../functions/index.ts'
import { Deferred, type MacroValue, VDate } from '../macro-values.ts'
import { combine, negate, not } from '../operators.ts'
import type { DeclaredVariable, ExpressionNode } from '../parse/tree.ts'
import { initialValue, type ModuleCode } from './module.ts'
import type { VbaProgram } from './program.ts'

/** Constants around the expression, such as those of a procedure. */
type Own = (low: string) => MacroValue | undefined

const notConstant = (): VbaError => new VbaError(0, 'Constant expression required')

/** The value of an expression of constants. */
export function constantValue(m: VbaProgram, e: ExpressionNode, code: ModuleCode, own?: Own): MacroValue {
  const value = (part: ExpressionNode): MacroValue => constantValue(m, part, code, own)
  switch (e.type) {
    case 'lit':
      return e.v
    case 'date':
      return new VDate(e.v)
    case 'nothing':
      return null
    case 'paren':
      return value(e.e)
    case 'neg':
      return negate(value(e.e))
    case 'not':
      return not(value(e.e))
    case 'bin':
      return combine(e.op, value(e.a), value(e.b), m, code.textCompare)
    case 'name': {
      const local = own?.(e.low)
      if (local !== undefined) return local
      const meaning = m.meaning(e.low, code)
      if (meaning.is === 'value') return meaning.value
      throw notConstant()
    }
    case 'member':
      // An enumeration may stand before its member.
      return value({ type: 'name', name: e.raw, low: e.name, line: 0 })
    case 'call': {
      const fn = e.fn.type === 'name' ? FN.get(e.fn.low) : undefined
      const result = fn?.run(e.args.map(value), m)
      if (result === undefined || result instanceof Deferred) throw notConstant()
      return result
    }
    default:
      throw notConstant()
  }
}

/** A constant that the module itself declares. */
export function constantOf(m: VbaProgram, code: ModuleCode, low: string): MacroValue | undefined {
  const entry = code.constants.get(low)
  if (!entry) return undefined
  if (entry.value === undefined) {
    if (entry.busy) throw new VbaError(0, `The constant "${low}" depends on itself.`)
    entry.busy = true
    try {
      const after = entry.member?.after
      const follows = after === undefined ? 0 : toNumber(constantOf(m, code, after)) + 1
      const value = entry.e ? scalar(constantValue(m, entry.e, code), m) : follows
      entry.value = entry.member ? toNumber(value) : value
    } finally {
      entry.busy = false
    }
  }
  return entry.value
}

/** What a variable of a module begins with. An array that can't be made is empty, so that all else still runs. */
function firstValue(m: VbaProgram, code: ModuleCode, v: DeclaredVariable): MacroValue {
  const whole = (e: ExpressionNode): number => toInt(constantValue(m, e, code))
  const type = m.typeOf(v.type)
  try {
    const bounds = v.bounds?.map(([lo, hi]): [number, number] => [lo ? whole(lo) : code.base, whole(hi)])
    return initialValue(type, v.dynamic, bounds)
  } catch (e) {
    if (e instanceof VbaError) return initialValue(type, true, undefined)
    throw e
  }
}

/** What the variables of a module begin with. */
export function initialValues(m: VbaProgram, code: ModuleCode): MacroValue[] {
  const declared = new Map<string, DeclaredVariable>()
  for (const { type, vars } of code.ast.decls) {
    if (type === 'dim') for (const v of vars) if (!declared.has(v.low)) declared.set(v.low, v)
  }
  return Array.from(declared.values(), v => firstValue(m, code, v))
}
