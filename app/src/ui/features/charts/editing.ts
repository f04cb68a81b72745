// Commands that make charts and change them.
import { rectAround } from '../../../engine/core/rects.ts'
import { isChartType, newChart, newChartId, pivotOf, type RangeSeries } from '../../../engine/drawing/chart/index.ts'
import { CHART_HEIGHT, CHART_WIDTH } from '../../../engine/drawing/chart/new-chart.ts'
import { anchorAt, chartAbs } from '../../../engine/drawing/pixel-places.ts'
import type { Chart, ChartType } from '../../../engine/drawing/records.ts'
import { nextZ } from '../../../engine/drawing/shape/order.ts'
import { carryDrawings } from '../../../engine/edit/blocks/carried.ts'
import {
  cellsAround,
  changeSeries,
  chosenChart,
  deletePart,
  MOST_SERIES,
  recommendedChart,
  runsByRows,
  seriesOfSource,
  sourceRange,
  withoutTotals,
} from '../../../engine/edit/charts/index.ts'
import { withHiddenEnd } from '../../../engine/edit/filter/rows.ts'
import { freeName } from '../../../engine/edit/objects/adding.ts'
import type { Rect, SheetRef } from '../../../engine/types.ts'
import { chartReferences } from '../../../engine/workbook/chart-references.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { besideCells } from '../../window/undo/index.ts'
import { isOneCell } from '../lists/data-area.ts'

/** Pixels that a copy stands away from the selected chart. */
const APART = 24
/** Milliseconds that a notice of what a chart leaves out can be read. */
const NOTICE_SHOWN = 6000
const NOTHING_SELECTED = 'Select the numbers you want to chart first, with their labels, then pick a chart.'

const APART_BLOCKS =
  'These cells share neither their rows nor their columns. Select cells that lie beside or below each other, or insert a scatter chart if each block begins with its own X values.'

/** Says so when cells hold more series than a chart can have. */
export function tellLeftOut({ leftOut }: RangeSeries): void {
  if (leftOut > 0) toast(`A chart shows at most ${MOST_SERIES} series. The others were left out.`, NOTICE_SHOWN)
}

const hasNumbers = ({ sheet }: App, rect: Rect): boolean => {
  let found = false
  sheet.eachValue(rect, value => {
    found = typeof value === 'number'
    return found
  })
  return found
}

const isOnlyOneCell = (app: App): boolean => app.sel.ranges.length === 1 && isOneCell(app)

/**
 * The blocks of cells that a new chart shows: the selected ones, or what lies around a single one. None without
 * numbers.
 */
function chosenCells(app: App, type?: ChartType): Rect[] {
  const { ranges, active } = app.sel
  const chosen = isOnlyOneCell(app)
    ? cellsAround(app.sheet, active.r, active.c, type)
    : ranges.map(range => withHiddenEnd(app.sheet, app.clipRange(range)))
  return chosen.some(range => hasNumbers(app, range)) ? chosen : []
}

const clip: {
  /** The chart copied last. All its references name their sheet. */
  chartClip: Chart | null
  /** Nothing else has been copied in this window since. */
  chartClipFresh: boolean
} = { chartClip: null, chartClipFresh: false }

/** Puts a chart on a sheet, above everything, with a name of its own. */
function add(sheet: Sheet, chart: Chart): void {
  chart.z = nextZ(sheet)
  chart.name = freeName(sheet, 'Chart')
  sheet.charts.push(chart)
}

const copyOf = (chart: Chart): Chart => ({ ...structuredClone({ ...chart }), id: newChartId() })

const sheetReferences = (chart: Chart): SheetRef[] =>
  chartReferences(chart).filter((ref): ref is SheetRef => isRecord(ref) && 'r1' in ref)

/** A copy of a chart that shows the same cells wherever it is put. */
function copiedFrom(sheet: Sheet, chart: Chart): Chart {
  const copy = copyOf(chart)
  for (const ref of sheetReferences(copy)) ref.s ??= sheet.uid
  return copy
}

/** What a copied chart is called in lists: its own title. */
const copyLabel = ({ title }: Chart): string =>
  typeof title === 'string' && title && title !== 'auto' ? title : 'Chart'

/** Puts a copied chart at the active cell, or a little beside the selected chart. */
function paste(app: App, copied: Chart, repeat: () => void): void {
  const { sheet } = app
  if (app.drawingsLocked()) return
  const beside = app.findChart(app.selChart)
  const chart = copyOf(copied)
  // On the sheet of its cells a chart follows them when that sheet is copied.
  for (const ref of sheetReferences(chart)) if (ref.s === sheet.uid) delete ref.s
  if (beside) {
    const { x, y } = chartAbs(sheet, beside)
    chart.anchor = anchorAt(sheet, x + APART, y + APART)
  } else chart.anchor = { ...app.sel.active, dx: 0, dy: 0 }
  app.act('Paste Chart', besideCells(sheet), () => add(sheet, chart), repeat)
  app.selectChart(chart.id)
}

export const editing = {
  ...clip,

  /** Makes a chart of the selected cells; "recommended" chooses the type that suits them. */
  insertChart(this: App, type: string, sub = ''): void {
    if (this.editor.active && !this.editor.commit()) return
    const wanted = isChartType(type) ? type : undefined
    const ranges = chosenCells(this, wanted)
    const [rect] = ranges
    if (!rect) {
      void this.dialogs.alert(NOTHING_SELECTED, 'Insert Chart')
      return
    }
    if (this.drawingsLocked()) return
    const { sheet } = this
    const made = wanted ? chosenChart(sheet, ranges, wanted, sub) : recommendedChart(sheet, ranges)
    if (!made) {
      void this.dialogs.alert(APART_BLOCKS, 'Insert Chart')
      return
    }
    const anchor = this.placeBeside(rectAround(ranges), CHART_WIDTH, CHART_HEIGHT)
    // Who selects cells means all of them.
    const records =
      isOnlyOneCell(this) && made.type !== 'waterfall' ? withoutTotals(sheet, rectAround(ranges), made) : made
    const isWhole = ranges.length === 1 && records === made
    const chart = newChart(made.type, made.sub, records, isWhole ? rect : null, anchor)
    const isDone = this.act(
      'Insert Chart',
      besideCells(sheet),
      () => {
        add(sheet, chart)
        return true
      },
      () => this.insertChart(type, sub),
    )
    if (!isDone) return
    this.showWhole(chart)
    this.selectChart(chart.id)
    if (records !== made) toast('Rows that sum up others are not in the chart.')
    tellLeftOut(made)
  },
  /** Deletes the selected part of the selected chart, or without one the chart. */
  deleteInChart(this: App): void {
    const chart = this.findChart(this.selChart)
    const part = this.chartPart
    if (chart && part?.kind === 'series' && pivotOf(this.wb, chart)) {
      toast('A PivotChart shows what its PivotTable shows. Filter the PivotTable to leave something out.', NOTICE_SHOWN)
      return
    }
    // What can't be taken out of the chart is the chart.
    if (!chart || !part || !deletePart({ ...chart }, part)) {
      this.deleteChart()
      return
    }
    this.chartAct('Delete', found => deletePart(found, part))
    this.chartPart = null
  },
  /** Goes from a part of a chart to the whole, and from there back to the cells. */
  leaveChart(this: App): void {
    if (this.chartPart) {
      this.chartPart = null
      this.grid.invalidate()
    } else this.selectChart(null)
  },
  /** Deletes the selected chart. */
  deleteChart(this: App): void {
    const id = this.selChart
    const { sheet } = this
    const chart = this.findChart(id)
    if (!chart || this.drawingsLocked([chart])) return
    const remove = (): void => {
      sheet.charts = sheet.charts.filter(chart => chart.id !== id)
    }
    this.act('Delete Chart', besideCells(sheet), remove, () => this.deleteChart())
    this.selectChart(null)
  },

  /** Copies the selected chart for this window, and its picture for other programs. */
  copyChart(this: App, cut = false): void {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    this.chartClip = copiedFrom(this.sheet, chart)
    this.chartClipFresh = true
    this.objClipFresh = false
    if (this.clip) this.clip.active = false
    const thumb = this.renderChartImage(chart)
    this.lastCopiedSize = { w: chart.w, h: chart.h }
    this.clipAdd({ kind: 'chart', label: copyLabel(chart), chart: copyOf(this.chartClip), thumb })
    void this.offerPicture(thumb, carryDrawings(this.sheet, [chart], []))
    if (cut) this.deleteChart()
  },
  /** Inserts the copied chart at the active cell, or a little beside the selected chart. */
  pasteChart(this: App): void {
    if (this.chartClip) paste(this, this.chartClip, () => this.pasteChart())
  },
  /** Puts a copy of the selected chart beside it; what was copied before stays copied. */
  duplicateChart(this: App): void {
    const chart = this.findChart(this.selChart)
    if (chart) paste(this, copiedFrom(this.sheet, chart), () => this.duplicateChart())
  },

  /** Has the series of the selected chart run the other way: rows become columns. */
  switchRowCol(this: App): void {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    const range = sourceRange(chart)
    const options = { byRows: !runsByRows(chart), type: chart.type, sub: chart.sub }
    const made = range && chart.type !== 'scatter' ? seriesOfSource(this.sheet, range, options) : null
    if (!made) {
      toast("This chart's data cannot be switched.")
      return
    }
    this.chartAct('Switch Row/Column', found => changeSeries(found, this.sheet, made.series, true))
    tellLeftOut(made)
  },
}
