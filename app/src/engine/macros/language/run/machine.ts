// Runs compiled steps. A run keeps its frames in a chain of its own instead of on the stack, so it can stop between any
// two steps, hand over to its driver, and go on later. What never waits costs nothing for that.
import { EndSignal, fail, VbaError } from '../errors.ts'
import type { ErrorRecord, Host, Runtime } from '../host.ts'
import {
  type Coroutine,
  Deferred,
  EMPTY,
  type Handover,
  type MacroResult,
  type MacroValue,
  TICK,
  type VObject,
} from '../macro-values.ts'
import { Frame, LEAVE, type Place, type Procedure, Run, type Variable } from './frame.ts'
import type { ModuleState } from './module.ts'

const DEEPEST = 400

/** Steps between two places where code hands over. */
const MOST_STEPS = 512
/**
 * Where these take more milliseconds, code hands over sooner: a person who stops it can't wait for hundreds of slow
 * steps.
 */
const SLOW = 5

/** What the platform raises when it runs out of room, as the error a macro can take. */
function macroError(reason: unknown): unknown {
  if (!(reason instanceof RangeError)) return reason
  if (/string/i.test(reason.message)) return fail.text()
  return /stack/i.test(reason.message) ? fail.stack() : fail.memory()
}

export abstract class Machine {
  readonly host: Host
  readonly err: ErrorRecord = { number: 0, description: '', source: '', label: 0 }
  /** The run whose steps are running now. */
  active: Run | null = null
  /** Steps until the next time to hand over. Loops and calls count it down. */
  left = 1
  /** That many are counted down from now on. */
  #steps = 1
  #handedOver = 0
  /** What Debug.Print has written of a line that goes on: it ended with a semicolon or comma. */
  #line = ''

  constructor(host: Host) {
    this.host = host
  }
  /** The program as objects see it. */
  abstract readonly rt: Runtime

  setErr(number: number, description: string, source: string): void {
    this.err.number = number
    this.err.description = description
    this.err.source = source
  }
  clearErr(): void {
    this.setErr(0, '', '')
  }

  print(text: string, endsLine: boolean): void {
    this.#line += text
    if (endsLine) this.#endLine()
  }
  #endLine(): void {
    const line = this.#line
    this.#line = ''
    this.host.print?.(line)
  }

  // ---- what steps call ----

  /** Hands over to the driver; the frame goes on at `pc`. */
  tick(f: Frame, pc: number): number {
    const now = Date.now()
    const isSlow = now - this.#handedOver > SLOW
    this.#steps = isSlow ? Math.ceil(this.#steps / 8) : Math.min(MOST_STEPS, this.#steps * 2)
    this.#handedOver = now
    this.left = this.#steps
    f.pc = pc
    f.run.out = TICK
    return LEAVE
  }

  /** Starts a procedure on top of the frame, which goes on at `next`. */
  enter(f: Frame, next: number, proc: Procedure, mod: ModuleState, s: Variable[], returnTo: number): number {
    const { run } = f
    if (run.depth >= DEEPEST) throw fail.stack()
    run.depth++
    f.pc = next
    const frame = new Frame(run, proc, mod, f, s, returnTo)
    run.frame = frame
    return --this.left < 0 ? this.tick(frame, 0) : LEAVE
  }

  /** Ends the procedure of the frame. */
  leave(f: Frame): number {
    const { run, caller, proc } = f
    const result = proc.result < 0 ? EMPTY : f.s[proc.result]!.v
    // A procedure that handled an error and ends has dealt with it.
    if (f.inHandler) this.clearErr()
    run.depth--
    run.frame = caller
    if (caller === null) run.result = result
    else if (f.returnTo >= 0) caller.t[f.returnTo] = result
    return LEAVE
  }

  /** Puts the result of a member in its place, now or when it arrives. `next` follows the step directly. */
  settle(f: Frame, result: MacroResult, to: number, next: number): number {
    if (result instanceof Deferred) {
      return this.later(f, result, next, value => {
        if (to >= 0) f.t[to] = value
      })
    }
    if (to >= 0) f.t[to] = result === undefined ? EMPTY : result
    return next
  }

  /** The frame waits for a result, which `take` gets, and goes on at `next`. */
  later(f: Frame, result: Deferred, next: number, take: (value: MacroValue) => void): number {
    const { run } = f
    f.pc = next
    const onAnswer = (answer: unknown): void => take((answer as MacroValue | undefined) ?? nothingOrEmpty(answer))
    if (result.gen === null) {
      run.out = result
      run.onAnswer = onAnswer
      return LEAVE
    }
    const step = result.gen.next()
    if (step.done) {
      onAnswer(step.value)
      return next
    }
    run.inner = result.gen
    run.out = step.value
    run.onAnswer = onAnswer
    return LEAVE
  }

  /** Asks the host whether a function in a cell may use the member. */
  guard(object: VObject, member: string, isSet: boolean): void {
    if (this.host.guard && !object.udfSafe) this.host.guard(object, member, isSet, this.rt)
  }

  // ---- the loop ----

  /** A run over a procedure with its variables. */
  begun(proc: Procedure, mod: ModuleState, s: Variable[]): Run {
    const run = new Run((this.active?.depth ?? 0) + 1)
    if (run.depth > DEEPEST) throw fail.stack()
    run.frame = new Frame(run, proc, mod, null, s, -1)
    return run
  }

  /**
   * Runs the frames of a run to their end. The run itself is made when the driver asks for the first step. With
   * `takesEnd`, the End statement ends it without an error.
   */
  *drive(make: () => Run, takesEnd = false): Coroutine {
    let run: Run
    try {
      run = make()
    } catch (reason) {
      throw macroError(reason)
    }
    let answer: unknown
    let failure: { readonly reason: unknown } | null = null
    let ended = false
    try {
      for (;;) {
        const outer = this.active
        this.active = run
        let out: Handover | null
        try {
          out = this.#proceed(run, answer, failure)
        } catch (reason) {
          ended = true
          if (takesEnd && reason instanceof EndSignal) return EMPTY
          throw reason
        } finally {
          this.active = outer
        }
        if (out === null) {
          ended = true
          return run.result ?? nothingOrEmpty(run.result)
        }
        answer = undefined
        failure = null
        // While a macro is paused, all that it printed is shown.
        if (this.#line !== '' && out !== TICK && !(out instanceof Deferred)) this.#endLine()
        try {
          answer = yield out
        } catch (reason) {
          failure = { reason }
        }
      }
    } finally {
      if (!ended) run.inner?.return(undefined)
      if (this.#line !== '' && this.active === null) this.#endLine()
    }
  }

  /** Goes on with what the driver sent, up to the next handover; null at the end. */
  #proceed(run: Run, answer: unknown, failure: { readonly reason: unknown } | null): Handover | null {
    try {
      const { inner } = run
      if (inner) {
        run.inner = null
        const step = failure ? inner.throw(failure.reason) : inner.next(answer)
        if (!step.done) {
          run.inner = inner
          return step.value
        }
        answer = step.value
      } else if (failure) throw failure.reason
      const { onAnswer } = run
      run.onAnswer = null
      onAnswer?.(answer)
    } catch (reason) {
      run.onAnswer = null
      this.#raise(run, run.frame!.pc - 1, reason)
    }
    return this.#execute(run)
  }

  #execute(run: Run): Handover | null {
    for (;;) {
      const f = run.frame
      if (f === null) return null
      const { steps } = f.code
      let pc = f.pc
      try {
        while (pc >= 0) pc = steps[pc]!(f)
      } catch (reason) {
        this.#raise(run, pc, reason)
        continue
      }
      if (run.out !== null) {
        const { out } = run
        run.out = null
        return out
      }
    }
  }

  /** Finds the procedure that handles an error of the step at `pc`; without one, the run ends with the error. */
  #raise(run: Run, pc: number, reason: unknown): void {
    const error = macroError(reason)
    if (!(error instanceof VbaError)) throw error
    let f = run.frame!
    let place: Place = f.code.places[Math.max(0, pc)]!
    if (error.line === undefined) {
      error.line = place.line
      error.module = f.mod.name
    }
    for (;;) {
      const handles = f.onError === 'next' || (f.onError === 'label' && !f.inHandler)
      if (handles) {
        this.setErr(error.number, error.description, error.source)
        this.err.label = place.label
        run.frame = f
        if (f.onError === 'next') f.pc = place.next
        else {
          f.inHandler = true
          f.failed = place
          f.pc = f.handler
        }
        return
      }
      run.depth--
      if (f.caller === null) throw error
      f = f.caller
      place = f.code.places[f.pc - 1]!
    }
  }
}

/** An answer that is no value: null is Nothing, all else Empty. */
const nothingOrEmpty = (answer: unknown): MacroValue => (answer === null ? null : EMPTY)
