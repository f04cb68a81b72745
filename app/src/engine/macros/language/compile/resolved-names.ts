// What a name means in a procedure. Everything that the project itself declares is settled here, once; only names that
// belong to the object model are asked for while the macro runs.
import { coerceTo, converting, defaultFor, toInt } from '../convert.ts'
import type { VbaSyntax } from '../errors.ts'
import type { BuiltinFunction } from '../functions/registry.ts'
import { EMPTY, type MacroValue, MISSING } from '../macro-values.ts'
import type { DeclaredVariable, ExpressionNode, ProcedureNode, StatementNode } from '../parse/tree.ts'
import { constantValue } from '../run/constants.ts'
import { type Local, type Parameter, UNSET } from '../run/frame.ts'
import { type Declared, initialValue, type ModuleCode, type ProcedureEntry } from '../run/module.ts'
import type { VbaProgram } from '../run/program.ts'

/** A variable of the procedure itself. */
export interface LocalName {
  readonly index: number
  readonly type: string | undefined
  readonly isArray: boolean
  readonly makes: string | undefined
  /** Never declared: until something is stored, the name may be one of the object model. */
  readonly loose: boolean
}

export type Meaning =
  | { readonly is: 'local'; readonly local: LocalName }
  | { readonly is: 'field'; readonly field: Declared; readonly home: ModuleCode }
  | { readonly is: 'value'; readonly value: MacroValue }
  | { readonly is: 'procedure'; readonly entry: ProcedureEntry }
  | { readonly is: 'builtin'; readonly fn: BuiltinFunction }
  | { readonly is: 'err' }
  /** A function of another program's library. */
  | { readonly is: 'foreign' }
  /** Declared by a module that can't be read. */
  | { readonly is: 'broken'; readonly error: VbaSyntax }
  | { readonly is: 'module'; readonly module: ModuleCode }
  /** Only the object model can know. */
  | { readonly is: 'global' }

export class Names {
  readonly #m: VbaProgram
  readonly #code: ModuleCode
  readonly node: ProcedureNode
  readonly params: Parameter[] = []
  readonly locals: Local[] = []
  readonly #own = new Map<string, LocalName | { readonly value: MacroValue }>()
  /** Place of the variable that holds the result, or -1. */
  readonly result: number

  constructor(m: VbaProgram, code: ModuleCode, node: ProcedureNode) {
    this.#m = m
    this.#code = code
    this.node = node
    for (const p of node.params) this.#addParameter(p)
    const hasResult = node.kind === 'function' || node.prop === 'get'
    this.result = hasResult && !this.#own.has(node.low) ? this.#addResult() : -1
    visit(node.body, s => {
      if (s.type === 'dim') for (const v of s.vars) this.#declare(v, s.keeps || node.keeps)
      else if (s.type === 'const') for (const v of s.vars) this.#own.set(v.low, { value: this.#constant(v.e) })
    })
    this.addLooseOf(node.body)
  }

  #constant(e: ExpressionNode | undefined): MacroValue {
    if (!e) return EMPTY
    return constantValue(this.#m, e, this.#code, low => {
      const found = this.#own.get(low)
      return found && 'value' in found ? found.value : undefined
    })
  }

  #addParameter(p: ProcedureNode['params'][number]): void {
    const declared = this.#m.typeOf(p.type)
    const type = p.isArr || p.paramArray ? undefined : converting(declared)
    const isVariant = declared === undefined || declared === 'variant'
    const absent = type === undefined && isVariant ? MISSING : defaultFor(declared)
    const missing = p.def ? coerceTo(type, this.#constant(p.def)) : absent
    const { name, low, byVal, optional, paramArray } = p
    this.#own.set(low, {
      index: this.params.length,
      type: declared,
      isArray: p.isArr || paramArray,
      makes: undefined,
      loose: false,
    })
    this.params.push({ name, low, byVal, optional, paramArray, type, missing })
  }

  #addResult(): number {
    const { low, retType, retArr } = this.node
    const type = this.#m.typeOf(retType)
    return this.#add(low, initialValue(type, retArr, undefined), type, retArr, false)
  }

  #declare(v: DeclaredVariable, keeps: boolean): void {
    if (this.#own.has(v.low)) return
    const bounds = v.bounds?.map(([lo, hi]): [number, number] => [
      lo ? toInt(this.#constant(lo)) : this.#code.base,
      toInt(this.#constant(hi)),
    ])
    const type = this.#m.typeOf(v.type)
    this.#add(v.low, initialValue(type, v.dynamic, bounds), type, v.dynamic || v.bounds !== undefined, keeps, v.isNew)
  }

  #add(
    low: string,
    initial: MacroValue,
    type: string | undefined,
    isArray: boolean,
    keeps: boolean,
    isNew = false,
  ): number {
    const index = this.params.length + this.locals.length
    const loose = initial === UNSET
    this.locals.push({ low, initial, type: isArray ? undefined : converting(type), keeps })
    this.#own.set(low, { index, type, isArray, makes: isNew ? type : undefined, loose })
    return index
  }

  #addLoose(low: string): void {
    const type = this.#code.ast.letterTypes.get(low[0]!)
    this.#add(low, type === undefined ? UNSET : defaultFor(type), type, false, false)
  }

  /** Names that are stored into without a declaration. Under Option Explicit only ReDim declares what it names. */
  addLooseOf(body: readonly StatementNode[]): void {
    const add = (e: ExpressionNode): void => {
      if (e.type === 'name' && this.meaning(e.low).is === 'global') this.#addLoose(e.low)
    }
    // What is assigned to is a variable, also when a function has its name.
    const store = (e: ExpressionNode): void => {
      if (e.type === 'name' && this.meaning(e.low).is === 'builtin') this.#addLoose(e.low)
      else add(e)
    }
    const { explicit } = this.#code
    visit(body, s => {
      if (s.type === 'redim') for (const { target } of s.items) add(target)
      if (explicit) return
      if (s.type === 'let' || s.type === 'set' || s.type === 'flineinput' || s.type === 'fget') store(s.target)
      else if (s.type === 'for' || s.type === 'foreach') store(s.v)
      else if (s.type === 'finput') s.targets.forEach(store)
      // A procedure may store into what it is given.
      for (const call of callsIn(s)) {
        const callee = call.fn.type === 'name' ? this.meaning(call.fn.low) : null
        if (!callee || callee.is === 'procedure') call.args.forEach(add)
      }
    })
  }

  meaning(low: string): Meaning {
    const own = this.#own.get(low)
    if (own) return 'value' in own ? { is: 'value', value: own.value } : { is: 'local', local: own }
    return this.#m.meaning(low, this.#code)
  }
}

interface Call {
  readonly fn: ExpressionNode
  readonly args: readonly ExpressionNode[]
}

/** The call that a statement is, or whose result it assigns. */
function callsIn(s: StatementNode): Call[] {
  if (s.type === 'call' && s.args) return [{ fn: s.expr, args: s.args }]
  const e = s.type === 'call' ? s.expr : s.type === 'let' || s.type === 'set' ? s.value : null
  return e?.type === 'call' ? [e] : []
}

/** Visits every statement of a list, those inside others included. */
function visit(list: readonly StatementNode[], each: (s: StatementNode) => void): void {
  for (const s of list) {
    each(s)
    if (s.type === 'if') {
      for (const arm of s.arms) visit(arm.body, each)
      if (s.els) visit(s.els, each)
    } else if (s.type === 'select') {
      for (const c of s.cases) visit(c.body, each)
      if (s.els) visit(s.els, each)
    } else if ('body' in s) visit(s.body, each)
  }
}
