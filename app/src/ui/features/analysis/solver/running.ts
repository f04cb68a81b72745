// Long searches under a cover that says how far they are and can stop them. Before each breath of the window the
// workbook is put back, so that no trial is shown or saved.

import type { SolverModel } from '../../../../engine/analysis/solver/model.ts'
import type { Probe } from '../../../../engine/analysis/solver/probe.ts'
import { ModelError } from '../../../../engine/analysis/solver/problem.ts'
import { beginSolving, type SolverRun } from '../../../../engine/analysis/solver/run.ts'
import type { Steps, Watch } from '../../../../engine/analysis/solver/steps.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { coverWindow } from '../../../widgets/busy.ts'

/** Milliseconds of work between two breaths; more where putting the workbook back takes long. */
const SLICE = 40
const LONGEST_SLICE = 500
/** Milliseconds before the cover shows its text. */
const SHOW_AFTER = 250

export interface Search<T> {
  readonly steps: Steps<T>
  readonly probe: Probe
}

/** Runs a search to its end while the window stays alive; `stop` is called when the user has had enough. */
export async function runCovered<T>(
  app: App,
  { steps, probe }: Search<T>,
  text: string,
  stop: () => void,
  share: () => number,
): Promise<T> {
  const cover = coverWindow(app, text, stop, SHOW_AFTER, { button: 'Stop' })
  try {
    let until = performance.now() + SLICE
    for (;;) {
      const { done, value } = steps.next()
      if (done) return value
      if (performance.now() < until) continue
      const restsFrom = performance.now()
      probe.rest()
      const slice = Math.min(LONGEST_SLICE, Math.max(SLICE, 4 * (performance.now() - restsFrom)))
      cover.fill(share())
      cover.say(`${text}\n${probe.count.toLocaleString('en-US')} trials so far`)
      await cover.painted()
      until = performance.now() + slice
    }
  } finally {
    probe.rest()
    cover.close()
  }
}

/** Solves a model; null when it can't begin, and the user has been told why. */
export async function runSolver(app: App, sheet: Sheet, model: SolverModel): Promise<SolverRun | null> {
  const limit = Math.max(1, model.opts.maxTime) * 1_000
  const began = Date.now()
  const watch: Watch & { stopped: boolean } = { deadline: began + limit, stopped: false }
  try {
    const search = beginSolving(model, sheet, watch)
    const stop = (): void => {
      watch.stopped = true
    }
    return await runCovered(
      app,
      search,
      'Solver is working on the problem...',
      stop,
      () => (Date.now() - began) / limit,
    )
  } catch (failure) {
    if (!(failure instanceof ModelError)) throw failure
    await app.dialogs.alert(failure.message, 'Solver')
    return null
  }
}
