// Data tools that the window offers from its start and loads later.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { installDataTables } from './data-tables.ts'

export function installDataTools(app: typeof App): void {
  installDataTables(app)
  extendLater(
    app,
    [
      'addSubtotals',
      'advancedFilterDialog',
      'consolidate',
      'consolidateDialog',
      'dataTableDialog',
      'editScenario',
      'forecastSheetDialog',
      'makeForecast',
      'removeSubtotals',
      'runAdvancedFilter',
      'scenarioManager',
      'scenarioSummary',
      'showScenario',
      'subtotalDialog',
    ],
    async () => (await import('./tools.ts')).installTools(),
  )
  extendLater(app, ['openAnalyzePane', 'toggleAnalyzePane'], async () =>
    (await import('./analyze.ts')).installAnalyze(),
  )
}
