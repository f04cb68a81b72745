// What is gathered while the statements of a procedure become steps: the steps, their places, the names in reach, and
// the loops and labels around the statement.
//
// Expressions are functions over the frame that never wait. Whatever may wait or runs macro code (a procedure, a member
// of an object) becomes a step of its own before the step that uses it, and leaves its result in the frame.
import type { MacroValue } from '../macro-values.ts'
import type { BinaryOp } from '../parse/tree.ts'
import type { Code, Frame, Place, Step, Variable } from '../run/frame.ts'
import type { ModuleCode } from '../run/module.ts'
import type { VbaProgram } from '../run/program.ts'
import type { Names } from './resolved-names.ts'

const LITERAL = -2

export interface Operation {
  readonly op: BinaryOp
  readonly a: Operand
  readonly b: Operand
}

/** A value that a step can read. */
export class Operand {
  /** Place of the local variable that holds it; negative when it is something else. */
  readonly k: number
  readonly lit: MacroValue
  readonly run: (f: Frame) => MacroValue
  /** Whether later steps can't change it. */
  readonly fixed: boolean
  /** The variable behind it, when it can be handed on by reference. */
  readonly ref: ((f: Frame) => Variable) | null
  /** For the value of an operator: what it was made of, so that a step can do both at once. */
  readonly of: Operation | null

  constructor(
    k: number,
    lit: MacroValue,
    run: (f: Frame) => MacroValue,
    fixed: boolean,
    ref: ((f: Frame) => Variable) | null = null,
    of: Operation | null = null,
  ) {
    this.k = k
    this.lit = lit
    this.run = run
    this.fixed = fixed
    this.ref = ref
    this.of = of
  }

  get isLiteral(): boolean {
    return this.k === LITERAL
  }
}

export const literal = (v: MacroValue): Operand => new Operand(LITERAL, v, () => v, true)
export const computed = (run: (f: Frame) => MacroValue): Operand => new Operand(-1, null, run, false)
/** A local variable that always holds a value. */
export const local = (k: number): Operand =>
  new Operand(
    k,
    null,
    f => f.s[k]!.v,
    false,
    f => f.s[k]!,
  )
/** The value of an operator over two operands. */
export const operated = (run: (f: Frame) => MacroValue, op: BinaryOp, a: Operand, b: Operand): Operand =>
  new Operand(-1, null, run, false, null, { op, a, b })
/** A variable that is found by a function. */
export const variable = (ref: (f: Frame) => Variable): Operand => new Operand(-1, null, f => ref(f).v, false, ref)
/** A result that an earlier step left in the frame. */
export const kept = (at: number): Operand => new Operand(-1, null, f => f.t[at]!, true)

/** Reads an operand; variables and literals without a call. */
export const read = (o: Operand, f: Frame): MacroValue => (o.k >= 0 ? f.s[o.k]!.v : o.k === LITERAL ? o.lit : o.run(f))

export const readAll = (list: readonly Operand[], f: Frame): MacroValue[] => list.map(o => read(o, f))

/** A place in the steps that may not be known yet. */
export interface Target {
  pc: number
}

export class Body {
  readonly m: VbaProgram
  readonly code: ModuleCode
  readonly names: Names
  readonly #steps: Step[] = []
  readonly #places: Place[] = []
  /** The statement whose steps are being written. */
  place: Place = { line: 0, label: 0, next: 0 }
  /** The last line number that was written in the code. */
  label = 0
  #temps: number
  #loops = 0
  /** The object of the With around; null outside. */
  withObject: Operand | null = null
  /** Where Exit For and Exit Do go, innermost last. */
  readonly exits: { readonly what: 'for' | 'do'; readonly target: Target }[] = []
  readonly #labels = new Map<string, Target>()
  /** Whether every statement asks the debugger first. */
  readonly stepped: boolean
  /** The line of the latest statement that asks: a breakpoint belongs to the first one of its line. */
  lastStop = 0

  constructor(m: VbaProgram, code: ModuleCode, names: Names, stepped: boolean, firstTemp = 0) {
    this.m = m
    this.code = code
    this.names = names
    this.stepped = stepped
    this.#temps = firstTemp
  }

  /** Place of the step that is written next. */
  get here(): number {
    return this.#steps.length
  }
  /** Writes a step. What it returns is where it goes on: `here + 1`, read before, is the step behind it. */
  emit(step: Step): void {
    this.#steps.push(step)
    this.#places.push(this.place)
  }
  /** A place in `t` of the frame for a result that is needed until the procedure ends. */
  temp(): number {
    return this.#temps++
  }
  /** A place in `loops` of the frame. */
  loop(): number {
    return this.#loops++
  }
  /** Steps whose errors, passed over, lead to what follows them and not behind the whole statement. */
  head<T>(line: number, write: () => T): T {
    const outer = this.place
    const place: Place = { line, label: this.label, next: 0 }
    this.place = place
    const result = write()
    place.next = this.here
    this.place = outer
    return result
  }
  /** The place of a label, wherever it stands in the procedure; -1 until it is reached. */
  labelled(name: string): Target {
    let target = this.#labels.get(name)
    if (!target) this.#labels.set(name, (target = { pc: -1 }))
    return target
  }
  land(target: Target): void {
    target.pc = this.here
  }
  jump(target: Target): void {
    this.emit(() => target.pc)
  }

  finish(): Code {
    return { steps: this.#steps, places: this.#places }
  }
}
