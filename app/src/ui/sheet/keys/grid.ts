// Shortcuts of the grid, while no cell is edited: moving about, editing, and commands on the selection.

import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import { ARROWS, finder, type KeyCommand, type Press, type Shortcuts } from './press.ts'

/** Rows and columns of a page before the grid has measured how many it shows. */
const PAGE_ROWS = 20
const PAGE_COLS = 8

function goHome(app: App, { shift }: Press): void {
  const { r } = app.sel.active
  app.selectCell(r, 0, shift)
  app.grid.scrollIntoView(r, 0)
}
function goToStart(app: App, { shift }: Press): void {
  const { rows, cols } = app.sheet.freeze
  app.selectCell(rows, cols, shift)
  app.grid.setTop(0)
  app.grid.setLeft(0)
}
function goToEnd(app: App, { shift }: Press): void {
  const used = app.sheet.usedBounds()
  const r = Math.max(0, used.r2)
  const c = Math.max(0, used.c2)
  app.selectCell(r, c, shift)
  app.grid.scrollIntoView(r, c)
}

const page =
  (direction: 1 | -1): KeyCommand =>
  (app, { shift }) => {
    const rows = direction * Math.max(1, app.grid.ext?.visR ?? PAGE_ROWS)
    app.grid.stepRows(rows)
    app.moveActive(rows, 0, shift)
  }
const pageAside =
  (direction: 1 | -1): KeyCommand =>
  ({ grid }) =>
    grid.setLeft(grid.view.left + direction * (grid.ext?.visC ?? PAGE_COLS))

function refreshData(app: App): void {
  const pivot = app.pivotHere()
  if (pivot) app.refreshPivot(pivot)
  else if (app.queryHere()) app.refreshHere()
}

function openMenu(app: App): void {
  const { r, c } = app.sel.active
  const { x, y, w, h } = app.grid.rectOf(r, c, r, c)
  const canvas = app.grid.canvas.getBoundingClientRect()
  app.showCellMenu(canvas.x + x + w / 2, canvas.y + y + h / 2)
}

function endCopy(app: App): void {
  if (app.clip) app.clip.active = false
  app.grid.invalidate()
}

const SHORTCUTS: Shortcuts = [
  ['-Ctrl+Alt+Shift+ArrowRight', call('groupSel', 1)],
  ['-Ctrl+Alt+Shift+ArrowLeft', call('groupSel', -1)],
  ['Alt+ArrowDown', call('openValidationList')],
  ...[...ARROWS].flatMap(
    ([key, [dr, dc]]): Shortcuts => [
      [`Ctrl+${key}`, (app, { shift }) => app.jumpEdge(dr, dc, shift)],
      [key, (app, { shift }) => app.moveActive(dr, dc, shift)],
    ],
  ),
  ['Enter', (app, { shift }) => app.moveAfterEnter(shift)],
  ['Tab', (app, { shift }) => app.moveActive(0, shift ? -1 : 1, false, true)],
  ['Ctrl+Home', goToStart],
  ['Home', goHome],
  ['Ctrl+End', goToEnd],
  ['Ctrl+PageDown', call('cycleSheet', 1)],
  ['Ctrl+PageUp', call('cycleSheet', -1)],
  ['Alt+PageDown', pageAside(1)],
  ['Alt+PageUp', pageAside(-1)],
  ['PageDown', page(1)],
  ['PageUp', page(-1)],
  ['F2', app => app.editor.begin({ mode: 'edit' })],
  ['Ctrl+Shift+F3', dialog('createNamesFromSelection')],
  ['Ctrl+F3', dialog('nameManager')],
  ['Shift+F3', dialog('insertFunction')],
  ['-Ctrl+F4', call('repeatLast')],
  ['Ctrl+Alt+F5', call('refreshAllData')],
  ['Alt+F5', refreshData],
  ['F5', dialog('goTo')],
  ['Ctrl+g', dialog('goTo')],
  ['Shift+F9', call('calcSheet')],
  ['F9', call('calcNow')],
  ['-Ctrl+Alt+F1', call('insertChart', 'recommended')],
  ['Shift+F11', call('insertSheet')],
  ['F7', app => app.ribbon.exec('spelling')],
  ['Delete', call('clearContents')],
  ['Backspace', app => app.editor.begin({ initial: '' })],
  ['Escape', endCopy],
  ['ContextMenu', openMenu],
  ['Shift+F10', openMenu],
  ['Ctrl+Space', app => app.selectCols(app.sel.active.c)],
  ['Shift+Space', app => app.selectRows(app.sel.active.r)],
  ['Alt+=', call('autoSum', 'SUM')],
]
const plainShortcut = finder(SHORTCUTS)

/** Shortcuts with Ctrl, by the character that the key produces. */
const WITH_CTRL: ReadonlyMap<string, KeyCommand> = new Map<string, KeyCommand>([
  ['a', call('selectAll')],
  ['c', call('copy')],
  ['x', call('cut')],
  ['v', (app, { shift }) => void (shift ? app.dialogs.pasteSpecial() : app.paste())],
  ['z', call('doUndo')],
  ['y', call('doRedo')],
  ['b', call('toggleStyle', 'bold')],
  ['2', call('toggleStyle', 'bold')],
  ['i', call('toggleStyle', 'italic')],
  ['3', call('toggleStyle', 'italic')],
  ['u', call('toggleStyle', 'underline')],
  ['4', call('toggleStyle', 'underline')],
  ['5', call('toggleStyle', 'strike')],
  ['1', dialog('formatCells')],
  ['f', dialog('findReplace', 'find')],
  ['h', dialog('findReplace', 'replace')],
  ['d', call('fillDir', 'down')],
  ['r', call('fillDir', 'right')],
  ['k', dialog('hyperlink')],
  ['e', call('flashFill')],
  [';', (app, { shift }) => app.insertNow(shift ? 'time' : 'date')],
  [':', call('insertNow', 'time')],
  ['`', call('toggleShowFormulas')],
  ["'", call('copyFromAbove', true)],
  ['"', call('copyFromAbove', false)],
  ['+', dialog('insertCells')],
  ['=', (app, { shift }) => shift && app.dialogs.insertCells()],
  ['-', dialog('deleteCells')],
  ['l', (app, { shift }) => void (shift ? app.toggleFilter() : app.createTable())],
  ['t', call('createTable')],
  ['9', (app, { shift }) => (shift ? app.unhideRows() : app.hideRows())],
  ['0', (app, { shift }) => (shift ? app.unhideCols() : app.hideCols())],
  ['(', call('unhideRows')],
  [')', call('unhideCols')],
  ['!', call('applyNumFmt', '#,##0.00')],
  ['$', call('applyNumFmt', '$#,##0.00_);($#,##0.00)')],
  ['%', call('applyNumFmt', '0%')],
  ['^', call('applyNumFmt', '0.00E+00')],
  ['#', call('applyNumFmt', 'd-mmm-yy')],
  ['@', call('applyNumFmt', 'h:mm AM/PM')],
  ['~', call('applyNumFmt', 'General')],
  ['&', call('applyBorder', 'outside')],
  ['_', call('applyBorder', 'none')],
  ['>', call('fontSizeStep', 1)],
  ['<', call('fontSizeStep', -1)],
])

export const gridShortcut = (press: Press): KeyCommand | undefined =>
  plainShortcut(press) ?? (press.ctrl ? WITH_CTRL.get(press.key) : undefined)
