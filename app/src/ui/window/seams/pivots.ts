// What the ribbon and other menus call of pivot tables, slicers and the data model.
import type { Pivot } from '../../../engine/data/pivot/records.ts'
import type { ObjectRecord } from '../../../engine/workbook/records.ts'
import type { MenuItems } from '../../widgets/index.ts'

export const pivots = {
  // pivot tables
  insertPivot(options?: { model?: boolean; chart?: boolean }): void {},
  recommendedPivots(): void {},
  insertPivotChart(): void {},
  changePivotSource(): void {},
  clearPivot(): void {},
  deletePivot(): void {},
  togglePivotPane(): void {},
  valueFieldSettings(pivot: Pivot, field: number): void {},
  /** Changes a pivot table and lays it out again, as one step. */
  updatePivot(pivot: Pivot, label?: string, change?: (pivot: Pivot) => void): void {},
  /** Names the pivot table at the active cell; false when the name is refused. */
  renamePivotUI(name: string): boolean {
    return false
  },

  // slicers and timelines
  insertSlicerDialog(): void {},
  insertTimelineDialog(): void {},
  slicerSettingsDialog(): void {},
  slicerClear(slicer: ObjectRecord): void {},
  slicerMenuItems(menu: string): MenuItems | null {
    return null
  },

  // data model
  powerPivotWindow(table?: string, view?: string): void {},
  relationshipsDialog(): void {},
  measureDialog(measure: string | null, table?: string): void {},
  manageMeasuresDialog(): void {},
  calcColumnDialog(table?: string, column?: string): void {},
  addToDataModel(): void {},
  detectRelationshipsNow(): void {},
}
