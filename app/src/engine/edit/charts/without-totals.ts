// Charts of whole lists: rows that sum up others, such as those of chapters, would be shown beside what they hold.

import { numbersFrom } from '../../core/numbers.ts'
import type { RangeSeries } from '../../drawing/chart/new-chart.ts'
import type { Chart, ChartSeries } from '../../drawing/records.ts'
import type { Rect, SheetRef } from '../../types.ts'
import { pointReferences } from '../../workbook/chart-references.ts'
import { isRect } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { totalsAmong } from '../lists/totals.ts'

/** The cells of a reference without some rows. */
function cellsWithout({ r1, c1, r2, c2, cells }: SheetRef, rows: ReadonlySet<number>): [r: number, c: number][] {
  const all: readonly (readonly [number, number])[] =
    cells ?? numbersFrom(r1, r2).flatMap(r => numbersFrom(c1, c2).map((c): [number, number] => [r, c]))
  return all.flatMap(([r, c]): [number, number][] => (rows.has(r) ? [] : [[r, c]]))
}

/** The series of a list without the totals among its records; the same ones when there are none. */
export function withoutTotals(sheet: Sheet, list: Rect, made: RangeSeries): RangeSeries {
  const totals = new Set(totalsAmong(sheet, { ...list, r1: list.r1 + 1 }))
  if (totals.size === 0) return made
  const records = <R extends SheetRef | null | undefined>(ref: R): R => {
    return !ref || ref.r1 === ref.r2 ? ref : { ...ref, cells: cellsWithout(ref, totals) }
  }
  const series = made.series.flatMap((own): ChartSeries[] =>
    own.val && own.val.r1 === own.val.r2 && totals.has(own.val.r1)
      ? []
      : [{ ...own, cat: records(own.cat), val: records(own.val) }],
  )
  return { ...made, series }
}

/** What charts anywhere show of a sheet down its rows, each with its chart. */
const shownDown = (sheet: Sheet): { chart: Chart; ref: SheetRef }[] =>
  sheet.wb.sheets.flatMap(own =>
    own.charts.flatMap(chart =>
      chart.series.flatMap(pointReferences).flatMap(ref => {
        const isHere = isRect(ref) && ((ref as SheetRef).s ?? own.uid) === sheet.uid && ref.r1 < ref.r2
        return isHere ? [{ chart, ref: ref as SheetRef }] : []
      }),
    ),
  )

/** Has the charts that are there show nothing of rows that came to stand among their records. */
export function keepOutOfCharts(sheet: Sheet, rows: readonly number[]): void {
  const isMet = ({ r1, r2 }: SheetRef): boolean => rows.some(r => r >= r1 && r <= r2)
  const met = shownDown(sheet).filter(({ ref }) => isMet(ref))
  const left = new Set(rows)
  for (const { chart, ref } of met) {
    ref.cells = cellsWithout(ref, left)
    chart.range = null
  }
}

/** Has charts show whole ranges again whose rows all stand together. */
export function joinInCharts(sheet: Sheet): void {
  for (const { ref } of shownDown(sheet)) {
    if (ref.cells?.length === (ref.r2 - ref.r1 + 1) * (ref.c2 - ref.c1 + 1)) delete ref.cells
  }
}
