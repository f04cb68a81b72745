// Commands on whole sheets.

import type { App } from '../../app.ts'
import { paletteNode } from '../../widgets/index.ts'
import { findMarked } from '../../widgets/marks.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

/** Opens the active sheet's tab for typing; without its tab on screen nothing happens. */
function renameSheet(app: App): void {
  const tab = findMarked('sheet', app.sheet.name)
  if (tab) app.renameSheetInline(app.sheet, tab)
}

export const commands: readonly CommandRow[] = [
  {
    id: 'insertSheet',
    label: 'Insert Sheet',
    icon: 'insertCells',
    kbd: 'Shift+F11',
    does: call('insertSheet', true),
    keywords: 'new sheet add sheet new tab add tab worksheet',
  },
  {
    id: 'deleteSheet',
    label: 'Delete Sheet',
    icon: 'deleteCells',
    does: app => void app.deleteSheet(app.sheet),
    keywords: 'remove sheet delete tab',
  },
  { id: 'hideSheet', label: 'Hide Sheet', icon: 'hideWin', does: app => app.hideSheet(app.sheet) },
  {
    id: 'unhideSheet',
    label: 'Unhide Sheet...',
    icon: 'unhideWin',
    does: dialog('unhideSheet'),
    keywords: 'show hidden sheet',
  },
  { id: 'renameSheet', label: 'Rename Sheet', icon: 'rename', does: renameSheet, keywords: 'rename tab sheet name' },
  {
    id: 'moveCopySheet',
    label: 'Move or Copy Sheet...',
    icon: 'copy',
    does: app => void app.dialogs.moveCopySheet(app.sheet),
    keywords: 'duplicate sheet copy sheet move tab',
  },
  {
    id: 'tabColor',
    label: 'Tab Color',
    icon: 'tabColor',
    does: menu('tabColor'),
    keywords: 'sheet color colour color tab',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  tabColor: {
    lines: app => [{ node: paletteNode(color => app.setTabColor(app.sheet, color), { noneLabel: 'No Color' }) }],
  },
}
