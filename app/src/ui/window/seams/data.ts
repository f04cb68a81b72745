// Pivot tables, queries, outlines and the advanced filter, as the grid, keys and other features call them.

import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

export const data = {
  advancedRows(sheet: Sheet, list: Rect, criteria: Rect | null, unique: boolean): number[] {
    return []
  },
}
