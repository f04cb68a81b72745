// Ties what shows cells to them: series and titles of charts, sparklines, shapes with the text of a cell. They are read
// before all sheets are there, so they name the sheets.
import type { Warnings } from '../../../core/warnings.ts'
import type { Chart, ChartSeries, OwnValues } from '../../../drawing/records.ts'
import { objectsOf } from '../../../drawing/shape/order.ts'
import type { SheetRef } from '../../../types.ts'
import { cellShapes } from '../../../workbook/cell-text.ts'
import type { SparklineRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { isNamed, keptRef } from './chart-references.ts'

interface Told {
  leftOut: string
  notShown: string
  asSaved: string
}
/** What is said where the cells are those of other workbooks. */
const OUTSIDE: Told = {
  leftOut: 'Charts and sparklines over the cells of other workbooks were left out.',
  notShown: 'Some charts show cells of other workbooks, which are missing here. The file keeps them.',
  asSaved: 'Some charts show cells of other workbooks, with the values that were saved last.',
}
/** The same where the cells are gone, such as those of a deleted sheet. */
const GONE: Told = {
  leftOut: 'Charts and sparklines whose cells are gone were left out.',
  notShown: 'Some charts have lost the cells that they showed.',
  asSaved: 'Some charts have lost the cells that they showed. They show the values that were saved last.',
}

/** Whether something names cells of another workbook. */
const isOutside = (ref: object | null | undefined): boolean =>
  !!ref && isNamed(ref) && (ref.sheetName.includes('[') || /\[(?:\d+|[^\]]*\.xl\w+)\]/i.test(ref.lookup ?? ''))
const showsOutside = ({ charts, sparklines }: Sheet): boolean =>
  charts.some(({ series }) => series.some(({ cat, val }) => isOutside(cat) || isOutside(val))) ||
  sparklines.some(({ src }) => isOutside(src))

/** A title whose sheet is not there keeps its last text. */
function tiedTitle(home: Sheet, title: Chart['title']): string | SheetRef | null {
  if (!title || typeof title === 'string') return title ?? null
  return keptRef(home, title) ?? (isNamed(title) && title.shown !== undefined ? title.shown : null)
}

function tiedAxisTitles(home: Sheet, { x, y }: NonNullable<Chart['axisTitles']>): Chart['axisTitles'] {
  const [ownX, ownY] = [tiedTitle(home, x), tiedTitle(home, y)]
  return { ...(ownX !== null && { x: ownX }), ...(ownY !== null && { y: ownY }) }
}

/** Cells of a series; those of other workbooks have the values that were saved. */
function tiedData(home: Sheet, ref: SheetRef | null | undefined): { cells: SheetRef | null; saved?: OwnValues } {
  const cells = ref ? keptRef(home, ref) : null
  return cells || !ref || !isNamed(ref) || !ref.saved ? { cells } : { cells, saved: ref.saved }
}

/** Null for a series that has nothing to show. */
function tiedSeries(home: Sheet, series: ChartSeries): ChartSeries | null {
  const [cat, val] = [tiedData(home, series.cat), tiedData(home, series.val)]
  const tied: ChartSeries = { ...series, cat: cat.cells, val: val.cells }
  const name = series.name && 'text' in series.name ? series.name : tiedTitle(home, series.name)
  tied.name = typeof name === 'string' ? { text: name } : name
  if (cat.saved) tied.ownCat = cat.saved
  if (val.saved) tied.ownVal = val.saved
  for (const bars of tied.errorBars ?? []) {
    for (const side of ['plus', 'minus'] as const) if (bars[side]) bars[side] = keptRef(home, bars[side])
  }
  return tied.val || tied.ownVal ? tied : null
}

function tieChart(home: Sheet, chart: Chart): void {
  chart.title = tiedTitle(home, chart.title)
  if (chart.axisTitles) chart.axisTitles = tiedAxisTitles(home, chart.axisTitles)
  chart.series = chart.series.map(series => tiedSeries(home, series)).filter(series => series !== null)
}

/** A sparkline with the cells that it shows; null when they are not there. */
function tiedSparkline(home: Sheet, { dates, ...sparkline }: SparklineRecord): SparklineRecord | null {
  const src = keptRef(home, sparkline.src)
  const days = dates && keptRef(home, dates)
  return src && { ...sparkline, src, ...(days && { dates: days }) }
}

/** How many series charts show, and whether those of files that keep their charts count. */
const countSeries = ({ charts }: Sheet, isKept: boolean): number =>
  charts.reduce((count, { series, kept }) => count + (isKept === (kept !== undefined) ? series.length : 0), 0)
/** How many series show values of their own instead of cells. */
const countOwn = ({ charts }: Sheet): number =>
  charts.reduce((count, { series }) => count + series.filter(({ ownVal }) => ownVal !== undefined).length, 0)

/** Ties all that is drawn on a sheet, once the workbook is there. What shows cells of other workbooks is told. */
export function tieDrawings(sheet: Sheet, { warnings, remarks }: { warnings: Warnings; remarks: Set<string> }): void {
  const [drawn, kept, own] = [countSeries(sheet, false), countSeries(sheet, true), countOwn(sheet)]
  const sparklines = sheet.sparklines.length
  const told = showsOutside(sheet) ? OUTSIDE : GONE
  for (const chart of sheet.charts) tieChart(sheet, chart)
  sheet.charts = sheet.charts.filter(({ series, kept }) => kept || series.length > 0)
  sheet.sparklines = sheet.sparklines.map(own => tiedSparkline(sheet, own)).filter(own => own !== null)
  for (const shape of cellShapes(objectsOf(sheet))) {
    const cell = keptRef(sheet, shape.textCell)
    if (cell) shape.textCell = cell
    else Reflect.deleteProperty(shape, 'textCell')
  }
  if (countSeries(sheet, false) < drawn || sheet.sparklines.length < sparklines) warnings.add(told.leftOut)
  if (countSeries(sheet, true) < kept) remarks.add(told.notShown)
  if (countOwn(sheet) > own) remarks.add(told.asSaved)
}
