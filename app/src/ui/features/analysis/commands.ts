// Commands that analyse data, and the add-ins that help with it.
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'analyzeData',
    label: 'Analyze Data',
    icon: 'analyze',
    does: call('toggleAnalyzePane'),
    on: app => app.isPaneOpen('analyze'),
    tip: 'See what stands out in your data, with charts to insert, and ask questions about it in plain words.',
    keywords: 'analyze data ideas insights questions ask trends outliers summary',
  },
  {
    id: 'getAddins',
    label: 'Get Add-ins',
    icon: 'addins',
    does: call('addinsDialog'),
    tip: 'Turn on the add-ins that come with Quintabel: the Analysis ToolPak and Solver.',
    keywords: 'add-ins addins store toolpak solver',
  },
  {
    id: 'myAddins',
    label: 'My Add-ins',
    icon: 'addins',
    does: call('addinsDialog'),
    keywords: 'add-ins addins my toolpak solver',
  },
  {
    id: 'solver',
    label: 'Solver',
    icon: 'solver',
    does: call('solverDialog'),
    tip: 'Find the best value for a formula by changing other cells, within limits you set.',
    keywords: 'solver optimize optimise maximize minimize linear programming goal',
  },
  {
    id: 'dataAnalysis',
    label: 'Data Analysis',
    icon: 'dataAnalysis',
    does: call('dataAnalysisDialog'),
    tip: 'Analysis ToolPak: ANOVA, regression, histograms, t-tests, descriptive statistics and more.',
    keywords:
      'data analysis toolpak anova regression histogram t-test statistics descriptive correlation fourier sampling random',
  },
  {
    id: 'consolidate',
    label: 'Consolidate',
    icon: 'consolidate',
    does: call('consolidateDialog'),
    tip: 'Combine values from several ranges into one summary.',
    keywords: 'consolidate combine sheets summary',
  },
  {
    id: 'whatIf',
    label: 'What-If Analysis',
    icon: 'whatIf',
    does: menu('whatIf'),
    keywords: 'scenarios goal seek data table',
  },
  {
    id: 'scenarioMgr',
    label: 'Scenario Manager...',
    icon: 'whatIf',
    does: call('scenarioManager'),
    keywords: 'scenario what if best case worst case',
  },
  { id: 'goalSeek', label: 'Goal Seek...', icon: 'whatIf', does: dialog('goalSeek'), keywords: 'solve for break even' },
  {
    id: 'dataTable',
    label: 'Data Table...',
    icon: 'table',
    does: call('dataTableDialog'),
    keywords: 'data table what if two variable sensitivity',
  },
  {
    id: 'forecastSheet',
    label: 'Forecast Sheet',
    icon: 'forecast',
    does: call('forecastSheetDialog'),
    tip: 'Predict future values from a timeline, with a chart.',
    keywords: 'forecast predict trend future sheet',
  },
  { id: 'comAddins', label: 'COM Add-ins', icon: 'comAddins', does: call('comAddinsDialog') },
  {
    id: 'excelAddins',
    label: 'Quintabel Add-ins',
    icon: 'addins',
    does: call('addinsDialog'),
    tip: 'Turn the Analysis ToolPak, Solver and Power Pivot on or off.',
    keywords: 'add-ins addins toolpak solver power pivot excel add-ins',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  whatIf: ['scenarioMgr', 'goalSeek', 'dataTable'],
}
