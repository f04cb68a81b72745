// Commands on cells, rows and columns as places: inserting, deleting, sizes, hiding.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow, MenuRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'insertCells',
    label: 'Insert Cells...',
    icon: 'insertCells',
    kbd: 'Ctrl+Shift+=',
    does: dialog('insertCells'),
  },
  {
    id: 'insertRows',
    label: 'Insert Sheet Rows',
    icon: 'insertCells',
    does: call('insertRows'),
    keywords: 'add row new row',
  },
  {
    id: 'insertCols',
    label: 'Insert Sheet Columns',
    icon: 'insertCells',
    does: call('insertCols'),
    keywords: 'add column new column insert column',
  },
  { id: 'deleteCells', label: 'Delete Cells...', icon: 'deleteCells', kbd: 'Ctrl+-', does: dialog('deleteCells') },
  { id: 'deleteRows', label: 'Delete Sheet Rows', icon: 'deleteCells', does: call('deleteRows') },
  { id: 'deleteCols', label: 'Delete Sheet Columns', icon: 'deleteCells', does: call('deleteCols') },
  { id: 'rowHeight', label: 'Row Height...', icon: 'rowHeight', does: dialog('rowHeight') },
  { id: 'autofitRows', label: 'AutoFit Row Height', icon: 'rowHeight', does: call('autofitRows') },
  { id: 'colWidth', label: 'Column Width...', icon: 'colWidth', does: dialog('colWidth') },
  { id: 'autofitCols', label: 'AutoFit Column Width', icon: 'colWidth', does: call('autofitCols') },
  { id: 'defaultWidth', label: 'Default Width...', icon: 'colWidth', does: dialog('defaultWidth') },
  { id: 'hideRows', label: 'Hide Rows', icon: 'hideRows', kbd: 'Ctrl+9', does: call('hideRows') },
  { id: 'hideCols', label: 'Hide Columns', icon: 'hideRows', kbd: 'Ctrl+0', does: call('hideCols') },
  { id: 'unhideRows', label: 'Unhide Rows', icon: 'hideRows', kbd: 'Ctrl+Shift+9', does: call('unhideRows') },
  { id: 'unhideCols', label: 'Unhide Columns', icon: 'hideRows', does: call('unhideCols') },
]

export const menus: { readonly [id: string]: MenuRow } = {
  insertMenu: ['insertCells', 'insertRows', 'insertCols', '-', 'insertSheet'],
  deleteMenu: ['deleteCells', 'deleteRows', 'deleteCols', '-', 'deleteSheet'],
  formatMenu: [
    { header: 'Cell Size' },
    'rowHeight',
    'autofitRows',
    'colWidth',
    'autofitCols',
    'defaultWidth',
    { header: 'Visibility' },
    {
      label: 'Hide & Unhide',
      offers: ['hideRows', 'hideCols', 'hideSheet', '-', 'unhideRows', 'unhideCols', 'unhideSheet'],
    },
    { header: 'Organize Sheets' },
    'renameSheet',
    'moveCopySheet',
    { label: 'Tab Color', icon: 'tabColor', menu: 'tabColor' },
    { header: 'Protection' },
    'protectSheet',
    'lockCell',
    'formatCells',
  ],
}
