// The Forecast Sheet command.
import {
  addForecastSheet,
  MOST_FORECAST,
  readTimeline,
  type Timeline,
} from '../../../engine/analysis/forecast-sheet.ts'
import { numToText } from '../../../engine/core/index.ts'
import { messageOf } from '../../../engine/core/texts.ts'
import { formatValue, isDateFormat } from '../../../engine/format/index.ts'
import type { Season } from '../../../engine/functions/forecast/index.ts'
import { currentRegion } from '../../../engine/workbook/region.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { field, fields, num, sel, stack } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'
import { SHEETS } from '../../window/undo/index.ts'
import { isOneCell } from '../lists/data-area.ts'

const NOTICE_SHOWN = 5000
const CONFIDENCES = [80, 90, 95, 99]
const SEASONS: readonly (readonly [Season, string])[] = [
  ['auto', 'Detect automatically'],
  ...[2, 3, 4, 6, 7, 12, 52].map(n => [n, `Every ${n} points`] as const),
  [1, 'None'],
]

const operations = {
  /** Adds a sheet that forecasts a series, as one step, and goes there. */
  async makeForecast(this: App, timeline: Timeline, count: number, confidence: number, season: Season): Promise<void> {
    const made = this.act('Forecast Sheet', SHEETS, () => addForecastSheet(timeline, { count, confidence, season }))
    if (!made) return
    this.activateSheet(made.sheet)
    toast(
      made.season > 1
        ? `Forecast made with a repeating pattern every ${made.season} points.`
        : 'Forecast made from the trend (no repeating pattern found).',
      NOTICE_SHOWN,
    )
  },
  /** Asks how far the series at the selection is to be forecast. */
  async forecastSheetDialog(this: App): Promise<void> {
    const { sheet } = this
    const { r, c } = this.sel.active
    let timeline: Timeline
    try {
      timeline = readTimeline(sheet, isOneCell(this) ? currentRegion(sheet, r, c) : this.clipRange(this.range))
    } catch (failure) {
      void this.dialogs.alert(messageOf(failure))
      return
    }
    if (this.refusesChange(SHEETS)) return
    const { xs, formats } = timeline
    const usual = Math.max(3, Math.round(xs.length / 3))
    const shown = (x: number): string => (isDateFormat(formats[0]) ? formatValue(x, formats[0]).text : numToText(x))
    const count = num(Math.min(usual, MOST_FORECAST), { min: 1, max: MOST_FORECAST, step: 1 })
    const confidence = sel(
      CONFIDENCES.map(percent => [percent, `${percent}%`]),
      95,
    )
    const season = sel(SEASONS, 'auto')
    const body = stack(
      `Timeline: ${shown(xs[0]!)} to ${shown(xs.at(-1)!)} (${xs.length} points)`,
      fields(
        field('Forecast', count, 'more points'),
        field('Confidence interval', confidence),
        field('Seasonality', season),
      ),
    )
    if (!(await this.dialogs.form('Create Forecast Worksheet', body, { ok: 'Create', width: 380 }))) return
    const points = Math.min(MOST_FORECAST, Math.max(1, Math.round(Number(count.value)) || usual))
    await this.makeForecast(timeline, points, Number(confidence.value) / 100, SEASONS[season.selectedIndex]![0])
  },
}
type Forecasting = typeof operations
declare module '../../app.ts' {
  interface App extends Forecasting {}
}

export function installForecast(app: typeof App): void {
  extend(app, operations)
}
