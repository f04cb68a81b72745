// What exists while a macro runs: variables, the frame of each procedure that is running, and the chain of frames that
// is one run. Compiled code is a list of small functions; each does one step and returns the place of the next.
import type { VArray } from '../array.ts'
import { coerceTo } from '../convert.ts'
import type { ProcedureHandle, Runtime } from '../host.ts'
import { type Coroutine, type Handover, type MacroValue, type PausedFrame, Special } from '../macro-values.ts'
import type { ProcedureNode } from '../parse/tree.ts'
import type { ModuleCode, ModuleState } from './module.ts'

/** Held by a variable that was never declared, until something is stored in it. */
export const UNSET: Special = new Special('Empty', '')

/** A variable. Sharing one is how ByRef parameters work. */
export interface Variable {
  v: MacroValue
  /** Declared type, when what is stored is converted to it. */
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

/**
 * A variable that always holds a number. It is a class of its own because the platform keeps numbers of such fields in
 * place, where it makes a new object for each fraction or large number in a field of any kind.
 */
export class NumberSlot implements Variable {
  v: number
  readonly type: string
  constructor(v: number, type: string) {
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
    return this.#array.converts
  }
  get v(): MacroValue {
    return this.#array.data[this.#at]!
  }
  set v(value: MacroValue) {
    this.#array.own()[this.#at] = value
  }
}

/** A variable of the caller as a ByRef parameter of another type sees it. What is stored reaches the caller, too. */
export class ConvertedRef implements Variable {
  readonly #variable: Variable
  readonly #rt: Runtime
  #v: MacroValue
  readonly type: string
  constructor(variable: Variable, v: MacroValue, type: string, rt: Runtime) {
    this.#variable = variable
    this.#v = v
    this.type = type
    this.#rt = rt
  }
  get v(): MacroValue {
    return this.#v
  }
  set v(value: MacroValue) {
    this.#v = value
    this.#variable.v = coerceTo(this.#variable.type, value, this.#rt)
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

/** One step of compiled code: returns the place of the next one, or LEAVE. */
export type Step = (f: Frame) => number
/** The frame no longer runs on: another one is on top, or the run waits, or it ended. */
export const LEAVE = -1

/** A statement, for errors in it. */
export interface Place {
  readonly line: number
  /** The line number written before it, for Erl; 0 without one. */
  readonly label: number
  /** Where it goes on when an error in the statement is passed over. */
  next: number
}

/** Compiled statements. */
export interface Code {
  readonly steps: readonly Step[]
  /** The statement that each step belongs to. */
  readonly places: readonly Place[]
}

export interface Parameter {
  readonly name: string
  readonly low: string
  readonly byVal: boolean
  readonly optional: boolean
  readonly paramArray: boolean
  readonly type: string | undefined
  /** Value of the parameter when the caller leaves it out. */
  readonly missing: MacroValue
}

/** A local variable: how it begins, and whether it is kept between calls. */
export interface Local {
  readonly low: string
  readonly initial: MacroValue
  readonly type: string | undefined
  readonly keeps: boolean
}

/** A procedure that is ready to run. Its variables are the parameters, then the locals. */
export interface Procedure extends ProcedureHandle {
  readonly node: ProcedureNode
  readonly home: ModuleCode
  readonly params: readonly Parameter[]
  readonly locals: readonly Local[]
  /** Place of the variable that holds the result, or -1. */
  readonly result: number
  readonly code: Code
}

/** A loop on its way. */
export interface LoopState {
  /** For: the last value of the counter, and its step. */
  readonly last: number
  readonly by: number
  /** Whether the counter takes every value up to the last as it is. */
  readonly isPlain: boolean
  /** For Each: what is still to be visited. */
  readonly elements: Iterator<MacroValue> | null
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
  readonly t: MacroValue[] = []
  /** How far the loops came. */
  readonly loops: LoopState[] = []
  /** Where it goes on. */
  pc = 0
  /** Place in `t` of the caller where the result goes, or -1. */
  readonly returnTo: number
  onError: ErrorHandling = 'none'
  /** Where the label of On Error GoTo stands. */
  handler = 0
  inHandler = false
  /** The statement that failed: Resume Next goes on behind it. */
  failed: Place | null = null

  constructor(run: Run, proc: Procedure, mod: ModuleState, caller: Frame | null, s: Variable[], returnTo: number) {
    this.run = run
    this.proc = proc
    this.code = proc.code
    this.mod = mod
    this.caller = caller
    this.s = s
    this.returnTo = returnTo
  }

  /** The variables by name, for the debugger. */
  get vars(): ReadonlyMap<string, Variable> {
    const names = [...this.proc.params.map(p => p.low), ...this.proc.locals.map(l => l.low)]
    const found = new Map<string, Variable>()
    names.forEach((name, i) => {
      const variable = this.s[i]
      if (variable && variable.v !== UNSET) found.set(name, variable)
    })
    return found
  }
}

/** One chain of procedure calls, driven by one coroutine. */
export class Run {
  frame: Frame | null = null
  result: MacroValue | undefined
  /** How many procedures are running, those around the run included. */
  depth: number
  /** What it hands to its driver when it leaves. */
  out: Handover | null = null
  /** Takes what the driver sends back. */
  onAnswer: ((answer: unknown) => void) | null = null
  /** Macro code that an object asked for, running in the place of a step. */
  inner: Coroutine<MacroValue | undefined> | null = null
  constructor(depth: number) {
    this.depth = depth
  }
}
