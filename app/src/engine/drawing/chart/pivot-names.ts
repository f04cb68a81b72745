// PivotCharts name their points as the report does: under the names of the outer fields, which stand above a row's own
// label or, in columns of their own, left of it.

import type { SheetRef } from '../../types.ts'
import { type Pivot, valCaption } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Chart } from '../records.ts'

/** The report that a PivotChart shows; null for all other charts. */
export const pivotOf = ({ sheets }: Workbook, { pivot }: Pick<Chart, 'pivot'>): Pivot | null =>
  (pivot !== undefined && sheets.flatMap(({ pivots }) => pivots).find(({ id }) => id === pivot)) || null

/**
 * What the numbers of a report are where its series are called after items; null where series have the names of values.
 */
export const valueName = (pivot: Pivot): string | null =>
  pivot.cols.length > 0 && pivot.vals.length === 1 ? valCaption(pivot, pivot.vals[0]!) : null

type Cell = [r: number, c: number]

/** For each outer field the cells that name the given rows of a report, the outermost first; none for one field. */
export function outerCells(sheet: Sheet, { rows, anchor, layout }: Pivot, labels: SheetRef): Cell[][] {
  const { cells = [] } = labels
  const outer = Array.from({ length: rows.length - 1 }, (): Cell[] => [])
  if (outer.length === 0 || cells.length === 0) return []
  /** The names under which the next row stands. */
  const open: Cell[] = []
  let next = anchor.r
  for (const [r, c] of cells) {
    for (; next <= r; next++) {
      if (layout !== 'tabular') open[sheet.getStyle(next, c).indent ?? 0] = [next, c]
      else
        for (const level of outer.keys())
          if (sheet.getValue(next, anchor.c + level) !== null) open[level] = [next, anchor.c + level]
    }
    for (const [level, names] of outer.entries()) names.push(open[level] ?? [r, c])
  }
  return outer
}
