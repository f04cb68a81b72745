// Modules of a program: what their text declares, and the variables that live in them. All objects of a class share one
// ModuleCode; each has a ModuleState of its own.
import { VArray } from '../array.ts'
import { converting, defaultFor } from '../convert.ts'
import type { ModuleKind, ProcedureHandle, RunningModule } from '../host.ts'
import { type MacroValue, VObject } from '../macro-values.ts'
import type { ExpressionNode, ModuleAst, ProcedureNode } from '../parse/tree.ts'
import { NumberSlot, type Procedure, Slot, type Variable } from './frame.ts'

/** What is known about a variable from its declaration. */
export interface Declared {
  readonly index: number
  /** Declared type as written, in lower case. */
  readonly type: string | undefined
  readonly isArray: boolean
  /** As New: the class whose object is made at first use. */
  readonly makes: string | undefined
  readonly isPublic: boolean
}

/** A constant that is worked out when it is first used. */
export interface ConstantEntry {
  readonly e: ExpressionNode | undefined
  /** Members of an enumeration are numbers; without a value of their own they follow the one before. */
  readonly member: { readonly after: string | undefined } | undefined
  readonly isPublic: boolean
  value: MacroValue | undefined
  /** Set while it is being worked out. */
  busy: boolean
}

/** A procedure with its compiled forms, made at the first call; the debugger has one of its own. */
export interface ProcedureEntry {
  readonly node: ProcedureNode
  readonly home: ModuleCode
  plain: Procedure | undefined
  stepped: Procedure | undefined
}

/** The value that a declared variable begins with; `bounds` are those of an array. */
export function initialValue(
  type: string | undefined,
  isArray: boolean,
  bounds: readonly (readonly [number, number])[] | undefined,
): MacroValue {
  if (bounds) return new VArray(bounds, defaultFor(type), type)
  if (!isArray) return defaultFor(type)
  const array = new VArray([[0, -1]], undefined, type)
  array.hasBounds = false
  return array
}

/** A new variable that begins with a value. Arrays are copied, which costs nothing until they are written to. */
export const newSlot = (initial: MacroValue, type: string | undefined): Variable =>
  typeof initial === 'number' && type !== undefined
    ? new NumberSlot(initial, type)
    : new Slot(initial instanceof VArray ? initial.copy() : initial, type)

/** Key of a procedure in `procs`: properties carry what they are for. */
const procedureKey = (node: ProcedureNode): string => (node.prop ? `${node.low}:${node.prop}` : node.low)

/** The type that a declared one stands for: enumerations are Longs. */
export type TypeOf = (type: string | undefined) => string | undefined

export class ModuleCode {
  readonly name: string
  readonly low: string
  readonly kind: ModuleKind
  readonly ast: ModuleAst
  readonly procs: ReadonlyMap<string, ProcedureEntry>
  readonly entries: ReadonlyMap<ProcedureHandle, ProcedureEntry>
  readonly constants: ReadonlyMap<string, ConstantEntry>
  readonly enums: ReadonlySet<string>
  /** Procedures of other programs' libraries. */
  readonly foreign: ReadonlySet<string>
  /** Variables declared WithEvents, in lower case. */
  readonly watching: readonly string[]
  /** The objects of this class, if it has such variables. */
  readonly watchers: Set<WeakRef<ModuleState>> = new Set()
  /** How the variables begin; filled in before the first run. */
  initial: readonly MacroValue[] = []
  /** The module's own variables. Objects of a class have others. */
  readonly state: ModuleState

  readonly #typeOf: TypeOf
  #variables: ReadonlyMap<string, Declared> | undefined

  constructor(name: string, kind: ModuleKind, ast: ModuleAst, typeOf: TypeOf) {
    this.name = name
    this.low = name.toLowerCase()
    this.kind = kind
    this.ast = ast
    this.procs = new Map(
      ast.procs.map(node => [procedureKey(node), { node, home: this, plain: undefined, stepped: undefined }]),
    )
    this.entries = new Map(Array.from(this.procs.values(), entry => [entry.node, entry]))
    this.#typeOf = typeOf
    this.constants = declaredConstants(ast)
    this.enums = new Set(ast.enums.map(e => e.name.toLowerCase()))
    this.foreign = new Set(ast.foreign.map(f => f.low))
    this.watching = ast.decls.filter(({ watches }) => watches).flatMap(({ vars }) => vars.map(({ low }) => low))
    this.state = new ModuleState(this, null)
  }

  /** The same without those that macros have dropped. */
  livingWatchers(): ModuleState[] {
    return Array.from(this.watchers).flatMap(ref => {
      const state = ref.deref()
      if (!state) this.watchers.delete(ref)
      return state ?? []
    })
  }

  /** Module-level variables. What their types are is only known when all modules are. */
  get variables(): ReadonlyMap<string, Declared> {
    return (this.#variables ??= declaredVariables(this.ast, this.#typeOf))
  }
  get explicit(): boolean {
    return this.ast.options.explicit
  }
  get base(): number {
    return this.ast.options.base
  }
  get textCompare(): boolean {
    return this.ast.options.compareText
  }
}

function declaredVariables(ast: ModuleAst, typeOf: TypeOf): Map<string, Declared> {
  const found = new Map<string, Declared>()
  for (const { type: kind, vars, scope } of ast.decls) {
    if (kind === 'const') continue
    for (const v of vars) {
      if (found.has(v.low)) continue
      const isArray = v.dynamic || v.bounds !== undefined
      const makes = v.isNew ? v.type : undefined
      found.set(v.low, { index: found.size, type: typeOf(v.type), isArray, makes, isPublic: scope === 'public' })
    }
  }
  return found
}

function declaredConstants(ast: ModuleAst): Map<string, ConstantEntry> {
  const found = new Map<string, ConstantEntry>()
  const enter = (
    name: string,
    e: ExpressionNode | undefined,
    member: ConstantEntry['member'],
    isPublic: boolean,
  ): void => {
    found.set(name, { e, member, isPublic, value: undefined, busy: false })
  }
  for (const { items } of ast.enums) {
    for (const [i, { name, e }] of items.entries()) enter(name, e, { after: items[i - 1]?.name }, true)
  }
  for (const { type, vars, scope } of ast.decls) {
    if (type === 'const') for (const v of vars) enter(v.low, v.e, undefined, scope === 'public')
  }
  return found
}

/** A module with its variables. */
export class ModuleState implements RunningModule {
  readonly code: ModuleCode
  readonly instance: VObject | null
  /** Module-level variables, in the order of their declaration. */
  readonly fields: Variable[] = []
  /** Variables that procedures keep between calls. */
  readonly kept: Map<ProcedureNode, Variable[]> = new Map()
  constructor(code: ModuleCode, instance: VObject | null) {
    this.code = code
    this.instance = instance
    if (!instance) return
    this.begin()
    if (code.watching.length > 0) code.watchers.add(new WeakRef(this))
  }
  /** The variables declared WithEvents that hold an object. */
  watchingOver(object: VObject): string[] {
    const { watching, variables } = this.code
    return watching.filter(low => {
      const held = this.fields[variables.get(low)!.index]?.v
      return held instanceof VObject && held.same(object)
    })
  }
  /** Gives every variable its first value. */
  begin(): void {
    let i = 0
    for (const { type, isArray } of this.code.variables.values()) {
      this.fields.push(newSlot(this.code.initial[i++]!, isArray ? undefined : converting(type)))
    }
  }
  get name(): string {
    return this.code.name
  }
  get low(): string {
    return this.code.low
  }
  get kind(): ModuleKind {
    return this.code.kind
  }
}
