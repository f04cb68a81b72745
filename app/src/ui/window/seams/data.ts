// Pivot tables, queries, outlines and the advanced filter, as the grid, keys and other features call them.

import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

export const data = {
  // outlines and filters
  groupSel(step: 1 | -1): void {},
  outlineShowLevel(axis: 'row' | 'col', level: number): void {},
  outlineToggleAt(axis: 'row' | 'col', index: number, level: number): void {},
  advancedRows(sheet: Sheet, list: Rect, criteria: Rect | null, unique: boolean): number[] {
    return []
  },
}
