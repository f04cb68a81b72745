// What the ribbon calls of the analysis tools, outlines and add-ins.

export const analysis = {
  toggleAnalyzePane(): void {},
  consolidateDialog(): void {},
  scenarioManager(): void {},
  dataTableDialog(): void {},
  forecastSheetDialog(): void {},
  advancedFilterDialog(): void {},

  subtotalDialog(): void {},

  solverDialog(): void {},
  dataAnalysisDialog(): void {},
}
