// What a chart says of single points: their colours and labels, and the totals of a waterfall. It stands in lists by
// the places of the points in their series, and belongs to the cells that these show.
import { holdsCell } from '../core/rects.ts'
import type { Chart, ChartSeries } from '../drawing/records.ts'
import type { SheetRef } from '../types.ts'
import type { Place } from './movement.ts'
import { isRect } from './plain-data.ts'

const OF_SERIES = ['pointColors', 'pointLabels', 'pointExplosions'] as const

const hasMarks = (chart: Chart, series: ChartSeries): boolean =>
  OF_SERIES.some(list => series[list]) || (series === chart.series[0] && Boolean(chart.totals ?? chart.pointColors))

/** The cell of a point; null behind the last one. */
function cellAt({ r1, c1, r2, c2, cells }: SheetRef, i: number): Place | null {
  if (cells) return cells[i] ? { r: cells[i][0], c: cells[i][1] } : null
  const width = c2 - c1 + 1
  const r = r1 + Math.floor(i / width)
  return r > r2 ? null : { r, c: c1 + (i % width) }
}

/** The point that shows a cell; null for one that a series doesn't show. */
function pointAt(shown: SheetRef, { r, c }: Place): number | null {
  const { r1, c1, c2, cells } = shown
  if (!cells) return holdsCell(shown, r, c) ? (r - r1) * (c2 - c1 + 1) + c - c1 : null
  const i = cells.findIndex(([row, column]) => row === r && column === c)
  return i < 0 ? null : i
}

/** Gives what a chart says of the points of a series to other points; `to` answers null where one is gone. */
export function movePoints(chart: Chart, series: ChartSeries, to: (point: number) => number | null): void {
  const moved = <T>(list: readonly T[]): (T | null)[] => {
    const now: (T | null)[] = []
    for (const [i, mark] of list.entries()) {
      const place = mark === null || mark === undefined ? null : to(i)
      if (place !== null) now[place] = mark
    }
    // Lists are saved as they are: gaps would come back as null.
    return Array.from(now, mark => mark ?? null)
  }
  for (const list of OF_SERIES)
    if (Array.isArray(series[list])) Object.assign(series, { [list]: moved<unknown>(series[list]) })
  if (series !== chart.series[0]) return
  if (Array.isArray(chart.pointColors)) chart.pointColors = moved(chart.pointColors)
  if (Array.isArray(chart.totals)) chart.totals = chart.totals.map(to).filter(place => place !== null)
}

/**
 * Has what charts say of single points go with their cells, while `change` gives their series other ones. `now` tells
 * where a cell of a reference is afterwards, null when it is gone.
 */
export function keepPoints(
  charts: readonly Chart[],
  change: () => void,
  now: (ref: SheetRef, cell: Place) => Place | null = (_, cell) => cell,
): void {
  const before = charts.flatMap(chart =>
    chart.series.flatMap(series =>
      isRect(series.val) && hasMarks(chart, series) ? [{ chart, series, val: { ...(series.val as SheetRef) } }] : [],
    ),
  )
  change()
  for (const { chart, series, val } of before) {
    const shown = series.val
    if (!isRect(shown)) continue
    movePoints(chart, series, point => {
      const cell = cellAt(val, point)
      if (!cell) return point
      const moved = now(val, cell)
      return moved && pointAt(shown, moved)
    })
  }
}
