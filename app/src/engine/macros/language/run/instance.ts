// Objects of the project's own classes. Macro code calls their procedures directly; the object model reaches them as it
// reaches any other object.

import { VbaError } from '../errors.ts'
import type { Runtime } from '../host.ts'
import { type MacroArgs, type MacroResult, type MacroValue, VObject } from '../macro-values.ts'
import { type ModuleCode, ModuleState, type ProcedureEntry } from './module.ts'

export class VInstance extends VObject {
  readonly mod: ModuleState
  constructor(code: ModuleCode) {
    super()
    this.mod = new ModuleState(code, this)
  }
  override get typeName(): string {
    return this.mod.name
  }
  override get udfSafe(): boolean {
    return true
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    const found = rt.readMember(this.mod, name, args)
    if (!found) throw unknownMember(this.mod.code, name)
    return found.result
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const found = rt.writeMember(this.mod, name, args, value)
    if (!found) throw unknownMember(this.mod.code, name)
    return found.result
  }
  override defaultGet(): never {
    throw new VbaError(438, `${this.mod.name} has no default property.`)
  }
  override defaultSet(): never {
    throw new VbaError(438, `${this.mod.name} has no default property.`)
  }
}

export const unknownMember = (code: ModuleCode, name: string): VbaError =>
  new VbaError(438, `Object doesn't support this property or method (${code.name}.${name})`)

const anyReaderOf = ({ procs }: ModuleCode, name: string): ProcedureEntry | null =>
  procs.get(`${name}:get`) ?? procs.get(name) ?? null

type Find = (code: ModuleCode, name: string) => ProcedureEntry | null

/** A public member; else what the class has for a member of one of its interfaces, which is private. */
function memberOf(code: ModuleCode, name: string, find: Find): ProcedureEntry | null {
  const own = find(code, name)
  if (own && !own.node.priv) return own
  for (const other of code.ast.interfaces) {
    const entry = find(code, `${other}_${name}`)
    if (entry) return entry
  }
  return null
}

/** The procedure that runs when a member is read or called. */
export const readerOf = (code: ModuleCode, name: string): ProcedureEntry | null => memberOf(code, name, anyReaderOf)

/** The procedure that runs when a property is assigned to, private or not. */
export function anyWriterOf(code: ModuleCode, name: string, isObject: boolean): ProcedureEntry | null {
  const byLet = code.procs.get(`${name}:let`)
  const bySet = code.procs.get(`${name}:set`)
  return (isObject ? (bySet ?? byLet) : (byLet ?? bySet)) ?? null
}

/** The procedure that runs when a member is assigned to. */
export const writerOf = (code: ModuleCode, name: string, isObject: boolean): ProcedureEntry | null =>
  memberOf(code, name, (own, member) => anyWriterOf(own, member, isObject))
