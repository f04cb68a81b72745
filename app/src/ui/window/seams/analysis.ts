// What the ribbon calls of the analysis tools, outlines and add-ins.

export const analysis = {
  toggleAnalyzePane(): void {},
  consolidateDialog(): void {},
  scenarioManager(): void {},
  dataTableDialog(): void {},
  forecastSheetDialog(): void {},
  advancedFilterDialog(): void {},

  // outlines
  clearOutline(): void {},
  subtotalDialog(): void {},
  /** Shows or hides the rows or columns behind the summary at the active cell. */
  detail(show: boolean): void {},

  // add-ins
  addinOn(addin: 'toolpak' | 'solver' | 'powerpivot'): boolean {
    return true
  },
  addinsDialog(): void {},
  comAddinsDialog(): void {},
  solverDialog(): void {},
  dataAnalysisDialog(): void {},
}
