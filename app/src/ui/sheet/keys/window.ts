// Shortcuts that work wherever the focus is, and the browser's own, which have no place in this window.

import type { App } from '../../app.ts'
import { isMac } from '../../widgets/characters.ts'
import { leaveMenus, menuOpen } from '../../widgets/index.ts'
import { call } from '../../window/calls.ts'
import { finder, type Press, pressOf, type Shortcuts } from './press.ts'

const SHORTCUTS: Shortcuts = [
  ['Alt+q', 'tellMe'],
  ['Ctrl+F1', 'ribbonToggle'],
  ['-Shift+F10', app => app.ribbon.focusTabs()],
  ['F6', (app, { shift }) => app.nextArea(shift ? -1 : 1)],
  ['-Alt+F1', 'help'],
  ['Ctrl+s', (app, { shift }) => void (shift ? app.saveAs() : app.save())],
  ['F12', 'fileSaveAs'],
  ['Alt+F8', app => void app.macrosDialog()],
  ['Alt+F11', 'vba'],
  ['Ctrl+o', 'fileOpen'],
  ['Ctrl+n', 'fileNew'],
  ['Ctrl+p', 'filePrint'],
  ['Ctrl+w', call('requestClose')],
  ['Ctrl+Shift+u', call('toggleFormulaBar')],
]
export const windowShortcut: (press: Press) => Shortcuts[number][1] | undefined = finder(SHORTCUTS)

/** The key left of 1, whatever character it has there. */
export const startsDictation = (event: KeyboardEvent): boolean =>
  event.code === 'Backquote' && event.altKey && !event.ctrlKey && !event.metaKey

/** With Ctrl the browser would print, search, zoom, reload or leave the page. */
const BROWSER_WITH_CTRL = new Set('defghjklnoprstuw0+-=')
const BROWSER = new Set(['F1', 'F3', 'F5', 'F7'])

/** Whether the browser would do something of its own with a press that would disturb the window. */
export function isBrowserKey(event: KeyboardEvent): boolean {
  const { key, alt } = pressOf(event)
  if (BROWSER.has(key)) return true
  // On a Mac the same keys with Ctrl and Option move the caret in texts.
  if (isMac()) return event.metaKey && BROWSER_WITH_CTRL.has(key)
  return (event.ctrlKey && BROWSER_WITH_CTRL.has(key)) || (alt && (key === 'ArrowLeft' || key === 'ArrowRight'))
}

/**
 * Closes the open menus, the File view or what floats of the ribbon, or goes from a button back to the cells;
 * whether there was any of these.
 */
export function leave(app: App): boolean {
  if (menuOpen()) {
    leaveMenus()
    return true
  }
  if (app.backstage.isOpen) {
    app.backstage.close()
    return true
  }
  if (app.ribbon.closeOver()) return true
  if (!document.activeElement?.matches('button, [type=checkbox]')) return false
  app.grid.canvas.focus()
  return true
}
