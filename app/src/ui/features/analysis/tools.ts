// The tools for lists and models that load when one of them is first called: `later.ts` has their names.
import { App } from '../../app.ts'
import { installAdvancedFilter } from '../lists/filter/advanced-dialog.ts'
import { installSubtotals } from '../lists/subtotals.ts'
import { installConsolidate } from './consolidate.ts'
import { installDataTableDialog } from './data-table-dialog.ts'
import { installForecast } from './forecast.ts'
import { installScenarios } from './scenarios.ts'

export function installTools(): void {
  installSubtotals(App)
  installAdvancedFilter(App)
  installConsolidate(App)
  installDataTableDialog(App)
  installScenarios(App)
  installForecast(App)
}
