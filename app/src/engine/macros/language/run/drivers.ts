// Drive running macro code: with pauses for the window, or in one go for a function in a cell. Code hands over at
// regular places; nothing here is needed for it to run, only for it to wait, breathe and stop.
import { WorkTime } from '../../../core/work-time.ts'
import { StopSignal, VbaError } from '../errors.ts'
import { type Coroutine, Deferred, type Pause, TICK } from '../macro-values.ts'

export type DebugCommand = 'continue' | 'into' | 'over' | 'out' | 'stop'

/** What a window does for a run. Every member may be left out. */
export interface RunControl {
  /** Set it to stop the macro at its next turn. */
  stopped?: boolean
  /** Lets the window handle what is waiting: resolves after its event loop ran once. */
  turn?(): Promise<void>
  /** Called after each such turn; the window repaints there. */
  onBreathe?(): void
  /** The macro stands at a breakpoint: how does it go on? */
  onPause?(pause: Pause): Promise<DebugCommand>
}

/** Milliseconds of work between two turns of the window. */
const SLICE = 40
/** Runs code to its end and lets the window live meanwhile. Fails with what the code raised, or with `StopSignal`. */
export async function runAsync<T>(code: Coroutine<T>, control: RunControl = {}): Promise<T> {
  let started = Date.now()
  let answer: unknown
  let failure: { readonly reason: unknown } | null = null
  for (;;) {
    const step = failure ? code.throw(failure.reason) : code.next(answer)
    answer = undefined
    failure = null
    if (step.done) return step.value
    const out = step.value
    if (out === TICK) {
      if (Date.now() - started > SLICE) {
        await control.turn?.()
        started = Date.now()
        control.onBreathe?.()
      }
    } else {
      try {
        if (out instanceof Deferred) answer = await out.wait
        else answer = control.onPause ? await control.onPause(out.pause) : 'continue'
      } catch (reason) {
        failure = { reason }
      }
      started = Date.now()
    }
    if (control.stopped && !failure) failure = { reason: new StopSignal() }
  }
}

/** Milliseconds that code which can't be stopped may run. */
export const MOST_AT_ONCE = 5000

/**
 * Runs code to its end at once, as a function in a cell must. It can't wait for anything, and ends after about `most`
 * milliseconds with an error that the code itself can't take.
 */
export function runSync<T>(code: Coroutine<T>, most = MOST_AT_ONCE): T {
  const time = new WorkTime(most)
  let step = code.next()
  while (!step.done) {
    if (step.value === TICK) {
      if (time.isOver()) {
        code.return(undefined as T)
        throw new VbaError(0, 'The function ran too long.')
      }
      step = code.next()
    } else if (step.value instanceof Deferred) {
      step = code.throw(new VbaError(0, "A function used in a cell can't show a message or ask a question."))
    } else step = code.next('continue')
  }
  return step.value
}
