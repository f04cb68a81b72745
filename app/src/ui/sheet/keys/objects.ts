// Keys for what lies over the cells: a chart or drawing object that is selected or about to be placed.

import type { ChartRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import { ARROWS, finder, type KeyCommand, type Press, run } from './press.ts'

/** Pixels that an arrow key moves a chart, and with Ctrl. */
const STEP = 8
const SMALL_STEP = 1

const chartShortcut = finder([
  ['Delete', call('deleteInChart')],
  ['Backspace', call('deleteInChart')],
  ['Escape', call('leaveChart')],
  ['Ctrl+c', call('copyChart')],
  ['Ctrl+x', call('copyChart', true)],
  ['Ctrl+v', call('pasteFreshChart')],
  ['Ctrl+d', call('duplicateChart')],
  ['Enter', dialog('formatChart')],
  ['Tab', call('selectNextPart', 1)],
  ['Shift+Tab', call('selectNextPart', -1)],
  ['ContextMenu', call('openChartMenu')],
  ['Shift+F10', call('openChartMenu')],
])

function moveBy(app: App, { id, w, h }: ChartRecord, { key, ctrl }: Press): boolean {
  const direction = ARROWS.get(key)
  if (!direction) return false
  const step = ctrl ? SMALL_STEP : STEP
  app.moveChart(id, direction[1] * step, direction[0] * step, w, h, 'Move Chart')
  return true
}

function leavePlacing(app: App): void {
  app.objMode = null
  app.grid.canvas.style.cursor = ''
  app.ribbon.update()
}

/** Does what a press means for charts and objects; false when it is left to the cells. */
export function onObjectKey(app: App, press: Press, event: KeyboardEvent): boolean {
  const take = (command: KeyCommand): boolean => {
    run(app, command, press)
    return true
  }
  const { key, ctrl } = press
  const pastes = ctrl && key === 'v'
  if (key === 'Escape' && app.objMode) return take(leavePlacing)
  if (key === 'Escape' && app.drawTool) return take(call('setDrawTool', null))
  if (app.objKey(event)) return true
  if (pastes && app.objClipFresh) return take(call('pasteObjs'))
  const chart = app.selChart === null ? null : app.findChart(app.selChart)
  if (chart) {
    const command = chartShortcut(press)
    if (command) return take(command)
    if (moveBy(app, chart, press)) return true
    // Typing goes on in the active cell.
    if (!ctrl && (key.length === 1 || key === 'Space')) app.selectChart(null)
  }
  return pastes && app.chartClipFresh ? take(call('pasteFreshChart')) : false
}
