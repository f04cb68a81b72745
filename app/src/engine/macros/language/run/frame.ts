// What exists while a macro runs: variables, the frame of each procedure that is running, and the chain of frames that
// is one run. Compiled code is a list of small functions; each does one step and returns the place of the next.
import type { VArray } from '../array.ts'
import { coerceTo, isSimpleType } from '../convert.ts'
import type { ModuleKind, ProcedureHandle, RunningModule, Runtime } from '../host.ts'
import type { ProcedureNode } from '../parse/tree.ts'
import type { Coroutine, Handover, MacroValue, PausedFrame, VObject } from '../values.ts'
import { Special } from '../values.ts'

/** Held by a variable that was never declared, until something is stored in it. */
export const UNSET = new Special('Empty', '')

/** A variable. Sharing one is how ByRef parameters work. */
export interface Variable {
  v: MacroValue
  /** Declared type, when it is one of the built-in ones that convert what is stored. */
  readonly type: string | undefined
}

export class Slot implements Variable {
  v: MacroValue
  readonly type: string | undefined
  constructor(v: MacroValue, type: string | undefined) {
    this.v = v
    this.type = type
  }
}

/** An element of an array that was handed to a ByRef parameter. */
export class ElementRef implements Variable {
  readonly #array: VArray
  readonly #at: number
  constructor(array: VArray, at: number) {
    this.#array = array
    this.#at = at
  }
  get type(): string | undefined {
    return converting(this.#array.elemType)
  }
  get v(): MacroValue {
    return this.#array.data[this.#at]!
  }
  set v(value: MacroValue) {
    this.#array.own()[this.#at] = value
  }
}

/** A variable that the caller of `callProc` keeps. */
export class OutsideRef implements Variable {
  readonly #ref: { get(): MacroValue; set(value: MacroValue): void }
  readonly type = undefined
  constructor(ref: { get(): MacroValue; set(value: MacroValue): void }) {
    this.#ref = ref
  }
  get v(): MacroValue {
    return this.#ref.get()
  }
  set v(value: MacroValue) {
    this.#ref.set(value)
  }
}

/** The declared type when values are converted to it; Variant, Object and classes take them as they are. */
export const converting = (type: string | undefined): string | undefined =>
  isSimpleType(type) && type !== 'variant' && type !== 'object' ? type : undefined

/** Stores a value as an assignment does. Arrays are stored as they are. */
export function store(variable: Variable, value: MacroValue, rt: Runtime): void {
  const { type } = variable
  variable.v = type === undefined || isArray(value) ? value : coerceTo(type, value, rt)
}
const isArray = (v: MacroValue): boolean => typeof v === 'object' && v !== null && 'elemType' in v

/** One step of compiled code: returns the place of the next one, or LEAVE. */
export type Step = (f: Frame) => number
/** The frame no longer runs on: another one is on top, or the run waits, or it ended. */
export const LEAVE = -1

export interface StatementPlace {
  readonly line: number
  /** Where it goes on when an error in the statement is passed over. */
  next: number
}

/** A compiled procedure body. */
export interface Code {
  readonly steps: readonly Step[]
  /** The statement that each step belongs to. */
  readonly places: readonly StatementPlace[]
  readonly temps: number
}

export interface Parameter {
  readonly name: string
  readonly low: string
  readonly byVal: boolean
  readonly optional: boolean
  readonly paramArray: boolean
  /** Declared type, when it converts. */
  readonly type: string | undefined
  /** Value of the parameter when the caller leaves it out. */
  readonly missing: () => MacroValue
}

/** A local variable: how it begins, or where it is kept between calls. */
export interface Local {
  readonly low: string
  readonly initial: MacroValue
  readonly type: string | undefined
  readonly keeps: boolean
}

/** A procedure that is ready to run. Its variables are the parameters, then the locals. */
export interface Procedure extends ProcedureHandle {
  readonly node: ProcedureNode
  readonly home: ModuleState
  readonly params: readonly Parameter[]
  readonly locals: readonly Local[]
  /** Place of the variable that holds the result, or -1. */
  readonly result: number
  readonly code: Code
}

/** A module with its variables. Every object of a class has such a record of its own over the same code. */
export class ModuleState implements RunningModule {
  readonly name: string
  readonly low: string
  readonly kind: ModuleKind
  readonly instance: VObject | null
  /** Module-level variables, in the order of their declaration. */
  readonly fields: Variable[]
  /** Variables of procedures that keep their values. */
  readonly kept: Map<ProcedureNode, Variable[]> = new Map()
  constructor(name: string, kind: ModuleKind, instance: VObject | null, fields: Variable[]) {
    this.name = name
    this.low = name.toLowerCase()
    this.kind = kind
    this.instance = instance
    this.fields = fields
  }
}

export type ErrorHandling = 'none' | 'next' | 'label'

export class Frame implements PausedFrame {
  readonly run: Run
  readonly proc: Procedure
  readonly code: Code
  readonly mod: ModuleState
  readonly caller: Frame | null
  /** Variables. */
  readonly s: Variable[]
  /** What statements keep for themselves: results of calls, ends of loops, objects of With. */
  readonly t: MacroValue[]
  /** Where it goes on. */
  pc = 0
  /** Place in `t` of the caller where the result goes, or -1. */
  readonly returnTo: number
  onError: ErrorHandling = 'none'
  handler = 0
  inHandler = false
  /** The statement that failed: Resume Next goes on behind it. */
  failed: StatementPlace | null = null

  constructor(
    run: Run,
    proc: Procedure,
    code: Code,
    mod: ModuleState,
    caller: Frame | null,
    s: Variable[],
    to: number,
  ) {
    this.run = run
    this.proc = proc
    this.code = code
    this.mod = mod
    this.caller = caller
    this.s = s
    this.t = []
    this.returnTo = to
  }

  /** The variables by name, for the debugger. */
  get vars(): ReadonlyMap<string, Variable> {
    const names = [...this.proc.params.map(p => p.low), ...this.proc.locals.map(l => l.low)]
    return new Map(names.flatMap((name, i) => (this.s[i] && this.s[i].v !== UNSET ? [[name, this.s[i]]] : [])))
  }
}

/** One chain of procedure calls, driven by one coroutine. */
export class Run {
  frame: Frame | null = null
  result: MacroValue
  /** How many procedures are running in it, counted from those that were running when it began. */
  depth: number
  /** What it hands to its driver when it leaves. */
  out: Handover | null = null
  /** Takes what the driver sends back. */
  onAnswer: ((answer: unknown) => void) | null = null
  /** Macro code that an object asked for, running inside this run. */
  inner: Coroutine<MacroValue | undefined> | null = null
  constructor(depth: number, result: MacroValue) {
    this.depth = depth
    this.result = result
  }
}
