// The tools for formulas and for cells of several sheets, which load when one of them is first called: `later.ts` has
// their names.
import { App } from '../../app.ts'
import { installAllowingRanges } from './allow-ranges.ts'
import { installEvaluating } from './evaluate.ts'
import { installFillAcross } from './fill-across.ts'
import { installWatching } from './watch.ts'

export function installFormulaTools(): void {
  installEvaluating(App)
  installWatching(App)
  installFillAcross(App)
  installAllowingRanges(App)
}
