// Sorting from left to right: columns change places with all that stands in them, also with what is above the headings
// or below the records when rows are sorted. The names of the rows stay before them.
import { numbersFrom } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { hasLabels } from '../lists/header-row.ts'

/** The first column that is sorted by some row: names, and what is blank before numbers, are no columns of the list. */
function firstSorted(sheet: Sheet, area: Rect, row: number): number {
  const { c1, c2 } = area
  const numbers = numbersFrom(c1, c2).filter(c => typeof sheet.getValue(row, c) === 'number')
  if (numbers.length > (c2 - c1 + 1) / 2) return numbers[0]!
  return hasLabels(sheet, area) ? c1 + 1 : c1
}

/** The cells that change places when the selected columns are sorted by a row. */
export const selectedColumns = (sheet: Sheet, area: Rect, row: number): Rect => ({
  ...area,
  c1: firstSorted(sheet, area, row),
})

/** The same for the columns of a list, which may have more rows above and below it. A title above them stays. */
export function listedColumns(sheet: Sheet, list: Rect, row: number): Rect {
  const columns = selectedColumns(sheet, list, row)
  const region = currentRegion(sheet, list.r1, list.c1) ?? list
  let r1 = Math.min(region.r1, list.r1)
  while (r1 < list.r1 && sheet.iterValues({ ...columns, r1, r2: r1 }).length <= 1) r1++
  return { ...columns, r1, r2: Math.max(region.r2, list.r2) }
}
