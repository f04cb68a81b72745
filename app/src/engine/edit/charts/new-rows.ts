// Charts that show each record of a list as a series, such as one line for each year, show those that are added to it.
import { overlaps } from '../../core/rects.ts'
import type { Chart, ChartSeries } from '../../drawing/records.ts'
import type { Rect } from '../../types.ts'
import { copyOf, isRect } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { changeSeries } from './changes.ts'
import { MOST_SERIES, runsByRows } from './series.ts'

/**
 * The series of a row, as those of the row above it; null when a chart doesn't show that one, or shows this one
 * already.
 */
function seriesOfRow(home: Sheet, { series }: Chart, sheet: Sheet, { r1: r, c1, c2 }: Rect): ChartSeries | null {
  const isIn = ({ val }: ChartSeries, row: number): boolean => {
    if (!isRect(val) || (val.s ?? home.uid) !== sheet.uid || val.cells) return false
    return overlaps(val, { r1: row, c1, r2: row, c2 }) && val.r1 === val.r2
  }
  const above = series.find(one => isIn(one, r - 1))
  if (!above || series.some(one => isIn(one, r))) return null
  const { name, cat, val } = copyOf(above)
  for (const ref of [name, cat, val]) if (isRect(ref) && ref.r1 === r - 1 && ref.r2 === r - 1) ref.r1 = ref.r2 = r
  return { name, cat, val }
}

/** Whether a chart shows each of some rows as a series; the first one may be its headings. */
function showsAll(chart: Chart, first: number, rows: number): boolean {
  const [{ cat, val } = {}] = chart.series
  const count = rows - (isRect(cat) && cat.r1 === first ? 1 : 0)
  if (chart.series.length > 1) return runsByRows(chart) && chart.series.length >= count
  return count === 1 && isRect(val) && val.r1 === val.r2 && val.c1 < val.c2
}

/** Has charts that show all other rows of a list as series show the new ones among them, too. */
export function showNewRows(sheet: Sheet, { r1, r2 }: Pick<Rect, 'r1' | 'r2'>, rows: Readonly<Rect>): void {
  if (r2 - r1 > MOST_SERIES) return
  const others = r2 - r1 - (rows.r2 - rows.r1)
  for (const home of sheet.wb.sheets) {
    for (const chart of home.charts) {
      if (chart.pivot !== undefined || !showsAll(chart, r1, others)) continue
      const series = [...chart.series]
      for (let r = rows.r1; r <= rows.r2; r++) {
        const added = seriesOfRow(home, { ...chart, series }, sheet, { ...rows, r1: r, r2: r })
        if (added) series.push(added)
      }
      if (series.length === chart.series.length) continue
      if (home !== sheet) sheet.wb.journal?.push({ uid: home.uid, records: copyOf({ charts: home.charts }) })
      changeSeries(chart, home, series)
    }
  }
}
