// What a macro can hold in a variable, and the protocol through which it talks to objects. Numbers have no kinds here:
// Integer, Long and Double act only when a value is stored into something declared so.
import type { XLError } from '../../core/index.ts'
import type { VArray } from './array.ts'
import { fail } from './errors.ts'
import type { Runtime } from './host.ts'

/** Empty, Null, and the mark of an argument that was left out. Compare by identity. */
export class Special {
  readonly name: string
  readonly text: string
  constructor(name: string, text: string) {
    this.name = name
    this.text = text
  }
  toString(): string {
    return this.text
  }
}

export const EMPTY: Special = new Special('Empty', '')
export const NULLV: Special = new Special('Null', 'Null')
/** Stands for an argument that the caller left out. */
export const MISSING: Special = new Special('Missing', '')

/** A date or time of day: the serial that cells use. */
export class VDate {
  readonly v: number
  constructor(v: number) {
    this.v = v
  }
}

/** Everything a macro can hold. `null` is Nothing, the reference to no object. */
export type MacroValue = number | string | boolean | null | Special | VDate | VArray | XLError | VObject

/**
 * Arguments in the order they were written, those left out as MISSING. Arguments given by name stand in `named`, under
 * their lower-case names, and take no place in the list.
 */
export interface MacroArgs extends ReadonlyArray<MacroValue> {
  readonly named?: ReadonlyMap<string, MacroValue>
}

/** Macro code on its way: what it hands over is for the driver that resumes it (see `runAsync`). */
export type Coroutine<T = MacroValue> = Generator<Handover, T, unknown>

/**
 * What running macro code hands to its driver: a turn for the window, something to wait for, a stop in the debugger.
 */
export type Handover = typeof TICK | Deferred | PauseRequest

/** Handed over every few hundred steps: the place where a driver lets the window breathe, or stops the macro. */
export const TICK = Symbol('tick')

/** The run waits before a statement until someone says how to go on. */
export interface PauseRequest {
  readonly pause: Pause
}

/** Where the debugger stopped. `prog` evaluates expressions in `frame`: see `evalIn`. */
export interface Pause {
  readonly module: string
  readonly line: number
  readonly proc: string
  readonly frame: PausedFrame
  readonly depth: number
  readonly prog: Runtime
}

/** The variables of a procedure that is paused, by lower-case name. */
export interface PausedFrame {
  readonly vars: ReadonlyMap<string, { v: MacroValue | undefined; readonly type: string | undefined }>
}

/** A result that is not there yet. Members return it from `waitFor` or `runHere`; the macro goes on when it arrives. */
export class Deferred {
  readonly wait: Promise<MacroValue | undefined> | null
  readonly gen: Coroutine<MacroValue | undefined> | null
  constructor(wait: Promise<MacroValue | undefined> | null, gen: Coroutine<MacroValue | undefined> | null) {
    this.wait = wait
    this.gen = gen
  }
}

/**
 * The macro waits for an answer: a box, a save, a refresh. If the promise fails, the failure is raised in the macro.
 */
export const waitFor = (answer: Promise<MacroValue | undefined>): Deferred => new Deferred(answer, null)

/** More macro code, such as an event procedure, runs to its end before the statement that caused it goes on. */
export const runHere = (code: Coroutine<MacroValue | undefined>): Deferred => new Deferred(null, code)

/** What a member may return; nothing counts as Empty. */
// biome-ignore lint/suspicious/noConfusingVoidType: members that only do something return nothing
export type MacroResult = MacroValue | Deferred | undefined | void

/**
 * Base of every object that a macro can hold. Member names arrive in lower case. All of these refuse with error 438
 * until a class overrides them.
 */
export abstract class VObject {
  /** The name that TypeName shows. */
  get typeName(): string {
    return 'Object'
  }
  /** Whether a function in a cell may use every member without asking the host's `guard`. */
  get udfSafe(): boolean {
    return false
  }
  /** Whether Load and Unload accept the object. */
  get isForm(): boolean {
    return false
  }
  /** Reads a property or calls a function. */
  get(_name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    throw fail.noMember()
  }
  /** Assigns to a property, with Let or Set. */
  set(_name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    throw fail.noMember()
  }
  /** A member that stands as a statement. */
  call(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return this.get(name, args, rt)
  }
  /** The object used as a value, or followed by arguments: `sheet.Cells(1, 2)` reads the default member of Cells. */
  defaultGet(_args: MacroArgs, _rt: Runtime | null): MacroValue | undefined {
    throw fail.noMember()
  }
  defaultSet(_args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    throw fail.noMember()
  }
  /** What For Each walks. It is read one by one, so a long list needs not be made at once. */
  items(_rt: Runtime): Iterable<MacroValue> {
    throw fail.noMember()
  }
  /**
   * Whether a property takes no arguments, so that those behind it index into its result: dictionary.Keys(0),
   * table.DataBodyRange(2, 1).
   */
  indexes(_name: string): boolean {
    return false
  }
  /** Whether another object stands for the same thing: `Is` asks it. */
  same(other: VObject): boolean {
    return other === this
  }
  /**
   * An assignment of the form object.member(arguments) = value. Returns whether the object did it; otherwise the member
   * is read and the default member of what it returns takes the value.
   */
  setIndexed(_name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): boolean | Deferred {
    return false
  }
}
