// The Series dialog: how the values of the selected cells go on from the first ones.
import { type SeriesOptions, stepOver } from '../../../engine/edit/fill/progression.ts'
import { kindOfFormat, smallestPart } from '../../../engine/format/index.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, fields, group, holdsNumber, inp, radios, side } from '../../widgets/dialogs.ts'

const TYPES = [
  ['linear', 'Linear'],
  ['growth', 'Growth'],
  ['date', 'Date'],
  ['autofill', 'AutoFill'],
] as const satisfies readonly (readonly [SeriesOptions['type'], string])[]
const UNITS = [
  ['day', 'Day'],
  ['weekday', 'Weekday'],
  ['month', 'Month'],
  ['year', 'Year'],
] as const

const operations = {
  /** Asks for a series, and fills the current range with it. */
  async series(this: Dialogs): Promise<void> {
    const { app } = this
    const { r1, c1, r2, c2 } = app.range
    const directions = radios(
      [
        ['rows', 'Rows'],
        ['cols', 'Columns'],
      ],
      c2 - c1 > r2 - r1 ? 'rows' : 'cols',
    )
    // Over a date, the series is one of dates.
    const { numFmt } = app.sheet.getStyle(r1, c1)
    const isDate = ['day', 'moment'].includes(kindOfFormat(numFmt))
    const type = radios(TYPES, isDate ? 'date' : 'linear')
    const unit = radios(UNITS, isDate ? smallestPart(numFmt) : 'day')
    unit.element.addEventListener('change', () => {
      type.value = 'date'
    })
    const step = inp(String(type.value === 'linear' ? stepOver(app.sheet, app.clipRange(app.range)) : 1))
    const stop = inp('')
    const choices = side(
      group('Series in', directions.element),
      group('Type', type.element),
      group('Date unit', unit.element),
    )
    const body = fields(choices, field('Step value:', step), field('Stop value:', stop))
    const check = (): boolean => holdsNumber(step) && holdsNumber(stop)
    if (!(await this.form('Series', body, { width: 380, check }))) return
    app.fillSeries({
      rows: directions.value === 'rows',
      type: type.value,
      unit: unit.value,
      step: step.value,
      stop: stop.value,
    })
  },
}
type SeriesDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends SeriesDialog {}
}

export function installSeriesDialog(): void {
  extend(Dialogs, operations)
}
