// What Solver adds to the window, from its parameters to the results.
import type { SolverModel } from '../../../../engine/analysis/solver/model.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { showParameters } from './parameters.ts'
import { showResults } from './results.ts'
import { runSolver } from './running.ts'

const operations = {
  /** Shows the Solver model of the active sheet, to change and to solve it; resolves when the dialog closes. */
  solverDialog(this: App): Promise<void> {
    return showParameters(this)
  },
  /** Solves a model of a sheet and asks what to do with the result. */
  async solveModel(this: App, sheet: Sheet, model: SolverModel): Promise<void> {
    const run = await runSolver(this, sheet, model)
    if (run) await showResults(this, run)
  },
}
type SolverWindow = typeof operations
declare module '../../../app.ts' {
  interface App extends SolverWindow {}
}

export function installSolverWindow(app: typeof App): void {
  extend(app, operations)
}
