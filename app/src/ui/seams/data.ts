// Pivot tables, the data model, slicers, queries, outlines and analysis, as menus and other features
// call them.

import type { Rect } from '../../engine/types.ts'
import type { ForeignRecord, PivotRecord, QueryRecord } from '../../engine/workbook/records.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { MenuItems } from '../dom/index.ts'

export const data = {
  // pivot tables
  insertPivot(options?: { model?: boolean; chart?: boolean }): void {},
  insertPivotChart(): void {},
  recommendedPivots(): void {},
  /** The pivot table under the active cell. */
  pivotHere(): PivotRecord | null {
    return null
  },
  /** The pivot table that shows a cell. */
  pivotAt(r: number, c: number, sheet?: Sheet): PivotRecord | null {
    return null
  },
  /** Writes the source rows behind a pivot table's value onto a new sheet; false for other cells. */
  pivotDrill(r: number, c: number): boolean {
    return false
  },
  /** Whether rectangles reach into what a pivot table shows. */
  pivotBlocks(sheet: Sheet, rects: readonly Rect[]): boolean {
    return false
  },
  pivotWarning(): void {},
  pivotFilterCell(r: number, c: number): { pv: PivotRecord; f: ForeignRecord } | null {
    return null
  },
  pivotFilterMenu(pivot: PivotRecord, field: ForeignRecord, x: number, y: number, width?: number): void {},
  layoutPivot(sheet: Sheet, pivot: PivotRecord): void {},
  refreshPivot(pivot?: PivotRecord): void {},
  refreshPivotTabs(): void {},
  placePivotPane(): void {},
  togglePivotPane(): void {},
  updatePivot(pivot: PivotRecord, label?: string, change?: (pivot: PivotRecord) => void): void {},
  changePivotSource(): void {},
  clearPivot(): void {},
  deletePivot(): void {},
  renamePivotUI(name: string): boolean {
    return false
  },
  valueFieldSettings(pivot: PivotRecord, field: number): void {},

  // data model
  addToDataModel(): void {},
  powerPivotWindow(table?: string, view?: string): void {},
  relationshipsDialog(): void {},
  detectRelationshipsNow(): void {},
  measureDialog(measure?: ForeignRecord, table?: string): void {},
  manageMeasuresDialog(): void {},
  calcColumnDialog(table?: string, column?: ForeignRecord): void {},

  // slicers
  insertSlicerDialog(): void {},
  insertTimelineDialog(): void {},
  slicersSelected(): 'slicer' | 'timeline' | null {
    return null
  },
  slicerClear(slicer: ForeignRecord): void {},
  slicerMenuItems(id: string): MenuItems | null {
    return null
  },
  slicerSettingsDialog(): void {},

  // queries and XML
  getData(kind: 'text' | 'workbook' | 'json' | 'web' | 'sqlite' | 'table' | 'enter'): void {},
  queryHere(): QueryRecord | null {
    return null
  },
  refreshHere(): void {},
  refreshAllData(): void {},
  openPowerQuery(): void {},
  openQueryEditor(query: QueryRecord, options?: { isNew?: boolean; then?: 'join' | 'append' }): void {},
  toggleQueriesPane(): void {},
  existingConnections(): void {},
  recentSourcesMenu(): MenuItems {
    return []
  },
  combineQueries(kind: 'join' | 'append', first?: string): void {},
  changeQueryLoad(query: QueryRecord): void {},
  queryProperties(query: QueryRecord): void {},
  dataProperties(): void {},
  duplicateQuery(query: QueryRecord, reference?: boolean): void {},
  deleteQuery(query: QueryRecord): void {},
  unlinkQueryTable(): void {},
  xmlImport(): void {},
  xmlExport(map?: string): void {},
  xmlSourcePane(map?: string): void {},
  xmlMapPropsDialog(map?: string): void {},

  // outlines and analysis
  groupSel(step: 1 | -1): void {},
  clearOutline(): void {},
  /** Shows (true) or hides the group around the active cell. */
  detail(show: boolean): void {},
  outlineShowLevel(axis: 'row' | 'col', level: number): void {},
  outlineToggleAt(axis: 'row' | 'col', index: number, level: number): void {},
  subtotalDialog(): void {},
  consolidateDialog(): void {},
  dataTableDialog(): void {},
  refreshDataTables(): void {},
  scenarioManager(): void {},
  forecastSheetDialog(): void {},
  advancedFilterDialog(): void {},
  advancedRows(sheet: Sheet, list: Rect, criteria: Rect | null, unique: boolean): number[] {
    return []
  },
  toggleAnalyzePane(): void {},
  solverDialog(): void {},
  dataAnalysisDialog(): void {},
  addinOn(id: 'toolpak' | 'solver' | 'powerpivot'): boolean {
    return true
  },
  addinsDialog(): void {},
  comAddinsDialog(): void {},
}
