// Macros that are planned for a point in time. When it comes they wait until no other macro runs.
import { MS_DAY } from '../../../engine/core/dates.ts'
import { nowSerial } from '../../../engine/core/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import { VbaError } from '../../../engine/macros/language/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'

interface Plan {
  readonly key: string
  timer: ReturnType<typeof setTimeout> | undefined
}

/** Milliseconds between two looks at the clock: timers rest while the computer sleeps, and clocks are set. */
const LOOK_AGAIN = 30_000

const plans = new WeakMap<App, Plan[]>()

const operations = {
  /** Plans a macro for a date serial, or cancels such a plan. */
  vbaOnTime(this: App, serial: number, procedure: string, schedule = true): void {
    let own = plans.get(this)
    if (!own) plans.set(this, (own = []))
    const key = `${procedure.toLowerCase()} ${serial}`
    const list = own
    if (!schedule) {
      const at = list.findIndex(plan => plan.key === key)
      if (at < 0) throw new VbaError(1004, "Method 'OnTime' of object '_Application' failed")
      clearTimeout(list[at]!.timer)
      list.splice(at, 1)
      return
    }
    const { wb } = this
    const plan: Plan = { key, timer: undefined }
    const wait = (): void => {
      const delay = Math.max(0, (serial - nowSerial()) * MS_DAY)
      plan.timer = setTimeout(delay > LOOK_AGAIN ? wait : due, Math.min(delay, LOOK_AGAIN))
    }
    const due = (): void => {
      list.splice(list.indexOf(plan), 1)
      void runWhenFree(this, wb, procedure)
    }
    list.push(plan)
    wait()
  },
}

/** Runs a planned macro, if its workbook still shows and its macros may run. */
async function runWhenFree(app: App, wb: Workbook, procedure: string): Promise<void> {
  await app.macrosDone()
  if (app.wb === wb && app.macrosEnabled) await app.runMacro(procedure, { isPlanned: true })
}

type OnTime = typeof operations
declare module '../../app.ts' {
  interface App extends OnTime {}
}

export function installOnTime(app: typeof App): void {
  extend(app, operations)
}
