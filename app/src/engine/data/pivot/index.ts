// Pivot tables: their records, what they read, and the cells they show.

export * from '../../workbook/pivot-records.ts'
export * from './cell-meaning.ts'
export { chartsOf, followPivot, newPivotChart } from './charts.ts'
export * from './compute.ts'
export { writeDetails } from './details.ts'
export * from './filter.ts'
export { noteRemarks } from './formulas-beside.ts'
export { cmpSort, type FieldItems, type Item, inOrder, isDateField, itemsOf, labeler, type SortKey } from './items.ts'
export type { PivotCellValue } from './layout.ts'
export * from './lifecycle.ts'
export { dressAt } from './look.ts'
export * from './missing-data.ts'
export { noteKnownItems } from './new-items.ts'
export { placesOf } from './order.ts'
export { clearPivotCells, type PivotPlan, planPivot, writePivot } from './place.ts'
export { isMisled, readingsOf } from './readers.ts'
export * from './recommended.ts'
export {
  type Axis,
  dataModel,
  type ModelOfSource,
  type PivotHead,
  type PivotSource,
  pivotSource,
  type Reader,
  sourceHead,
} from './source.ts'
export { type SummedColumn, summedColumns } from './summed.ts'
