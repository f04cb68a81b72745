// Commands on the program's windows.

import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

/** Opens another window on a file of the program's own format, else one with a new workbook. */
function openNewWindow({ api, filePath }: App): void {
  void (filePath && /\.quinta$/i.test(filePath) ? api.newWindow(filePath) : api.newWindow())
}

export const commands: readonly CommandRow[] = [
  { id: 'newWindow', label: 'New Window', icon: 'newWindow', does: openNewWindow, keywords: 'second window' },
  { id: 'arrangeAll', label: 'Arrange All', icon: 'arrangeAll', does: call('arrangeAllDialog') },
  { id: 'hideWindow', label: 'Hide Window', icon: 'hideWin', does: call('hideWindow') },
  { id: 'unhideWindow', label: 'Unhide Window', icon: 'unhideWin', does: call('unhideWindowDialog') },
  {
    id: 'sideBySide',
    label: 'View Side by Side',
    icon: 'sideBySide',
    does: call('toggleSideBySide'),
    keywords: 'compare two sheets',
    on: app => app.winPair !== null,
  },
  {
    id: 'syncScroll',
    label: 'Synchronous Scrolling',
    icon: 'syncScroll',
    does: call('toggleSyncScroll'),
    on: app => app.winPair?.sync === true,
    enabled: app => app.winPair !== null,
  },
  {
    id: 'resetWindow',
    label: 'Reset Window Position',
    icon: 'resetWin',
    does: call('resetWindowPos'),
    enabled: app => app.winPair !== null,
  },
  {
    id: 'switchWindows',
    label: 'Switch Windows',
    icon: 'switchWin',
    does: app => app.switchWindowsMenu(app.ribbon.findCmd('switchWindows')),
  },
]
