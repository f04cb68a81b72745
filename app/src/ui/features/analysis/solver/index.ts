// Solver: finds the best value of a formula by changing other cells. Its dialogs and methods load when they are first
// asked for.
import type { App } from '../../../app.ts'
import { extendLater } from '../../../compose.ts'

export function installSolver(app: typeof App): void {
  extendLater(app, ['solverDialog'], async () => (await import('./window.ts')).installSolverWindow(app))
}
