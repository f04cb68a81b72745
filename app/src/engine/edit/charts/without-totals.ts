// Charts of whole lists: rows that sum up others, such as those of chapters, would be shown beside what they hold.

import type { RangeSeries } from '../../drawing/chart/new-chart.ts'
import type { ChartSeries } from '../../drawing/records.ts'
import type { Rect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { totalsAmong } from '../totals.ts'

/** The series of a list without the totals among its records; the same ones when there are none. */
export function withoutTotals(sheet: Sheet, list: Rect, made: RangeSeries): RangeSeries {
  const totals = new Set(totalsAmong(sheet, { ...list, r1: list.r1 + 1 }))
  if (totals.size === 0) return made
  const records = <R extends SheetRef | null | undefined>(ref: R): R => {
    if (!ref || ref.r1 === ref.r2) return ref
    const rows = Array.from({ length: ref.r2 - ref.r1 + 1 }, (_, i) => ref.r1 + i).filter(r => !totals.has(r))
    const cells = rows.flatMap(r =>
      Array.from({ length: ref.c2 - ref.c1 + 1 }, (_, i): [number, number] => [r, ref.c1 + i]),
    )
    return { ...ref, cells }
  }
  const series = made.series.flatMap((own): ChartSeries[] =>
    own.val && own.val.r1 === own.val.r2 && totals.has(own.val.r1)
      ? []
      : [{ ...own, cat: records(own.cat), val: records(own.val) }],
  )
  return { ...made, series }
}
