// Keys while a chart is selected.
import type { Chart } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { ARROWS, finder, pressOf, run } from '../../sheet/keys/press.ts'
import { call } from '../../window/calls.ts'
import { titlePartOf } from './title-typing.ts'

/** Pixels that an arrow key moves a chart, and with Ctrl. */
const STEP = 8
const SMALL_STEP = 1

const shortcut = finder([
  ['Delete', call('deleteInChart')],
  ['Backspace', call('deleteInChart')],
  ['Escape', call('leaveChart')],
  ['Ctrl+d', call('duplicateChart')],
  ['Enter', call('openChartPart')],
  ['Ctrl+1', call('openChartPart')],
  ['F2', call('typeChartTitle')],
  ['Tab', call('selectNextPart', 1)],
  ['Shift+Tab', call('selectNextPart', -1)],
  ['ContextMenu', call('openChartMenu')],
  ['Shift+F10', call('openChartMenu')],
])

/** Does what a key means for the selected chart; false when it is left to the cells. */
export function chartKey(app: App, { id, w, h }: Chart, event: KeyboardEvent): boolean {
  const press = pressOf(event)
  const command = shortcut(press)
  if (command) {
    run(app, command, press)
    return true
  }
  const { key, ctrl } = press
  // Who selects all of a title is about to type another one.
  if (ctrl && key === 'a' && titlePartOf(app.chartPart)) {
    app.typeChartTitle()
    return true
  }
  const arrow = ARROWS.get(key)
  if (arrow) {
    const step = ctrl ? SMALL_STEP : STEP
    app.moveChart(id, arrow[1] * step, arrow[0] * step, w, h, 'Move Chart')
    return true
  }
  return false
}
