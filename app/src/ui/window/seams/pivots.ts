// What the ribbon and other menus call of pivot tables and the data model.
import type { PivotSrc } from '../../../engine/data/pivot/records.ts'

export const pivots = {
  // pivot tables
  /** Puts a range or table into the data model; gives the name that it has there, null when it can't be. */
  tableForModel(source: PivotSrc): string | null {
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
