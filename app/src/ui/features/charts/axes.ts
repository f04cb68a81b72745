// Axes of charts: the dialog for their ends, steps, direction and number format.

import { parseInput } from '../../../engine/core/index.ts'
import { type AxisName, axesOf } from '../../../engine/drawing/chart/index.ts'
import type { Chart, ChartAxis } from '../../../engine/drawing/records.ts'
import { changeAxis } from '../../../engine/edit/charts/index.ts'
import { formatValue, isDateFormat } from '../../../engine/format/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, complain, Dialogs, field, fields, inp } from '../../widgets/dialogs.ts'
import { laidOutOnSheet } from './screen.ts'

const DEFAULT_BASE = 10

/** Number format of the cells that an axis counts; undefined for General. */
function formatOf(app: App, chart: Chart, axis: AxisName): string | undefined {
  const { series } = laidOutOnSheet(app, chart, app.sheet).data
  if (axis === 'category') return series[0]?.categories.format
  return series.find(({ secondary, format }) => format && secondary === (axis === 'second'))?.format
}

/** What the dialog doesn't ask for. */
const unasked = ({ min, max, step, logBase, reversed, format, ...rules }: ChartAxis = {}): ChartAxis => rules

const operations = {
  /** Changes an axis of the selected chart; empty fields are left to the values. */
  async formatAxis(this: Dialogs, axis: AxisName): Promise<void> {
    const { app } = this
    const chart = app.findChart(app.selChart)
    if (!chart || app.drawingsLocked([chart])) return
    const before = axesOf(chart)[axis]
    const countsValues = axis !== 'category' || chart.type === 'scatter'
    const own = formatOf(app, chart, axis)
    // Dates and times are typed as the cells show them.
    const shown = (value: number | null): string =>
      value === null ? '' : isDateFormat(own) ? formatValue(value, own).text.trim() : String(value)
    const automatic = { placeholder: 'Automatic' }
    const smallest = inp(shown(before.min), automatic)
    const largest = inp(shown(before.max), automatic)
    const unit = inp(before.step, automatic)
    const format = inp(before.format, { placeholder: 'As the cells' })
    const [logLabel, log] = chk('Logarithmic scale', before.logBase !== null)
    const [reversedLabel, reversed] = chk(
      countsValues ? 'Values in reverse order' : 'Categories in reverse order',
      before.reversed,
    )
    const body = countsValues
      ? fields(
          field('Smallest value:', smallest),
          field('Largest value:', largest),
          field('Major unit:', unit),
          field('Number format:', format),
          logLabel,
          reversedLabel,
        )
      : fields(field('Number format:', format), reversedLabel)
    /** What a field says: a number, null when it is empty, undefined for anything else. */
    const numberIn = (box: HTMLInputElement): number | null | undefined => {
      const { value } = parseInput(box.value.trim())
      return value === null || typeof value === 'number' ? value : undefined
    }
    const check = (): boolean => {
      const [min, max, step] = [smallest, largest, unit].map(numberIn)
      for (const [box, value] of [
        [smallest, min],
        [largest, max],
        [unit, step],
      ] as const) {
        if (value === undefined) return complain(box, 'Enter a number, or nothing.')
        if (log.checked && box !== unit && value !== null && value <= 0) {
          return complain(box, 'A logarithmic scale has only numbers above zero.')
        }
      }
      if (typeof step === 'number' && step <= 0) return complain(unit, 'Enter a number above zero, or nothing.')
      return (
        typeof min !== 'number' ||
        typeof max !== 'number' ||
        min < max ||
        complain(largest, 'Enter a larger number than the smallest value.')
      )
    }
    if (!(await this.form('Format Axis', body, { check }))) return
    const [min, max, step] = [smallest, largest, unit].map(numberIn)
    app.chartAct('Format Axis', found =>
      changeAxis(found, axis, {
        ...unasked(found.axes?.[axis]),
        ...(typeof min === 'number' && { min }),
        ...(typeof max === 'number' && { max }),
        ...(typeof step === 'number' && { step }),
        ...(log.checked && { logBase: before.logBase ?? DEFAULT_BASE }),
        ...(reversed.checked && { reversed: true }),
        ...(format.value.trim() && { format: format.value.trim() }),
      }),
    )
  },
}
type AxisDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends AxisDialogs {}
}

export function installAxisDialogs(): void {
  extend(Dialogs, operations)
}
