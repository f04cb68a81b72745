// Event procedures of user forms. Each runs at once, also while the macro that showed the form waits for it.
import {
  type Coroutine,
  EndSignal,
  type MacroValue,
  type RunControl,
  runAsync,
  type VObject,
} from '../../../engine/macros/language/index.ts'
import type { XUserForm } from '../../../engine/macros/objects/forms/user-form.ts'
import type { App } from '../../app.ts'
import { restCovers } from '../../widgets/busy.ts'
import { lowerSurfaces } from '../../widgets/surface.ts'
import { editorOf } from '../macros/code-editor/index.ts'
import { fitWritten, noteRun } from '../macros/run-results.ts'
import { runStateOf } from '../macros/state.ts'

/** Milliseconds until the window is covered while a procedure runs. */
const COVER_AFTER = 600

/** A procedure that was started. */
export interface Started {
  /** It has come to its end already, without waiting for anything. */
  isOver: boolean
  /** Resolves with whether it ran to its end. */
  done: Promise<boolean>
}
const NONE: Started = { isOver: true, done: Promise.resolve(false) }

function* telling(code: Coroutine<MacroValue | undefined>, ended: () => void): Coroutine<MacroValue | undefined> {
  try {
    return yield* code
  } finally {
    ended()
  }
}

/** What covers the window while a procedure runs that takes long. */
interface LateCover {
  /** The procedure works now, and doesn't wait for a form. */
  isOn: boolean
  begin(): void
  end(): void
}
/** Procedures that have not ended, also those that wait for a form. */
const running = new Map<Started, LateCover>()

/**
 * Call it when running procedures begin to wait for a form: it can be used. Call what is returned once the form has
 * closed: it resolves when they may go on. The form's own procedures end first: the one that hid it may have opened
 * another form.
 */
export function waitForForm(): () => Promise<void> {
  const before = new Set(running.keys())
  const waiting = [...running].filter(([, cover]) => cover.isOn)
  for (const [, cover] of waiting) cover.end()
  const ofForm = (): Started[] => [...running.keys()].filter(procedure => !before.has(procedure))
  return async () => {
    while (ofForm().length > 0) await Promise.all(ofForm().map(({ done }) => done))
    for (const [procedure, cover] of waiting) if (running.has(procedure)) cover.begin()
  }
}

function lateCover(app: App, label: string, isOwnRun: boolean): LateCover {
  let late: ReturnType<typeof setTimeout> | undefined
  let uncover: (() => void) | null = null
  return {
    isOn: false,
    begin() {
      this.isOn = true
      late = setTimeout(() => {
        const rest = restCovers(false)
        // A macro that waits for the form has a cover of its own.
        const own = isOwnRun ? app.macroBusy(label) : null
        uncover = () => {
          own?.close()
          rest()
        }
      }, COVER_AFTER)
    },
    end() {
      this.isOn = false
      clearTimeout(late)
      uncover?.()
      uncover = null
    },
  }
}

/** Runs code of a form at once; errors are told. */
export function runFormCode(app: App, label: string, make: () => Coroutine<MacroValue | undefined>): Started {
  const state = runStateOf(app)
  // Of a form that stays open beside the cells: no macro waits for it.
  const isOwnRun = !app.macroRunning
  let recordRun: (() => void) | null = null
  if (isOwnRun) {
    if (app.editor.active && !app.editor.commit()) return NONE
    state.reset()
    state.onStop.clear()
    app.macroRunning = true
    recordRun = noteRun(app)
  }
  const started: Started = { isOver: false, done: NONE.done }
  const cover = lateCover(app, label, isOwnRun)
  const control: RunControl = {
    stopped: false,
    turn: () => new Promise(resolve => void setTimeout(resolve, 0)),
    onBreathe: () => app.macroBreathe(),
    async onPause(pause) {
      cover.end()
      const command = await app.debugPause(pause, false)
      cover.begin()
      return command
    },
  }
  const stop = (): void => {
    control.stopped = true
  }
  state.onStop.add(stop)
  running.set(started, cover)
  cover.begin()
  const run = runAsync(
    telling(make(), () => {
      started.isOver = true
    }),
    control,
  )
  const end = (): void => {
    running.delete(started)
    cover.end()
    lowerSurfaces()
    state.onStop.delete(stop)
    if (isOwnRun) {
      app.vbaOM().endRun()
      fitWritten(app)
      recordRun?.()
      app.macroRunning = false
    }
    app.version++
    app.grid.invalidate()
    editorOf(app)?.refresh()
    if (isOwnRun) app.refreshUI()
  }
  started.done = run.then(
    () => {
      end()
      return true
    },
    (failure: unknown) => {
      end()
      if (!(failure instanceof EndSignal)) app.macroError(failure)
      return false
    },
  )
  return started
}

/** Runs an event procedure of a form, if it has it. */
export function fireFormEvent(
  app: App,
  form: XUserForm,
  procedure: string,
  args: readonly (VObject | number)[] = [],
): Started {
  if (form.handlersOf(procedure).length === 0) return NONE
  return runFormCode(app, procedure, () =>
    form.fire(
      procedure,
      args.map(v => ({ v })),
    ),
  )
}
