// The menus of the right mouse button on cells, headers and sheet tabs. They are made again each time they
// open, from what stands at the active cell at that moment.
import { KEY } from '../../engine/core/index.ts'
import { isStructureProtected } from '../../engine/edit/obstacles.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { closeMenus, type MenuItems, paletteNode, showMenu } from '../widgets/index.ts'
import { findMarked } from '../widgets/marks.ts'
import { call, dialog } from '../window/calls.ts'
import type { MenuLine } from '../window/commands.ts'
import { offered } from '../window/menus.ts'

/** Entries of commands take what they don't say from the command. */
const CLIPBOARD: readonly MenuLine[] = ['cut', 'copy', 'paste', 'pasteSpecial', '-']

/** A command under another name or its own, without its shortcut. */
const withoutKey = (command: string, label?: string): MenuLine => ({ command, kbd: '', ...(label && { label }) })

const FILTER: readonly MenuLine[] = [
  { command: 'reapply', icon: '' },
  { label: "Filter by Selected Cell's Value", does: call('filterBySelected') },
]

const SORT: readonly MenuLine[] = [
  'sortAZ',
  'sortZA',
  { label: 'Put Selected Cell Color On Top', does: call('sortByColor', 'fill') },
  { label: 'Put Selected Font Color On Top', does: call('sortByColor', 'color') },
  '-',
  'customSort',
]

function tableEntry(app: App): MenuLine {
  const table = app.tableHere()
  if (!table) return null
  return {
    label: 'Table',
    icon: 'table',
    offers: [
      'tblInsertRows',
      'tblDeleteRows',
      '-',
      { command: 'tblTotals', icon: '', checked: table.totals },
      { command: 'tblResize', label: 'Resize Table...' },
      { label: 'Table Design', icon: 'table', does: call('openTableDesign') },
      '-',
      'tblConvert',
    ],
  }
}

const noteEntries = ({ sel, sheet }: App): readonly MenuLine[] =>
  sheet.comments.has(KEY(sel.active.r, sel.active.c))
    ? [
        { command: 'newNote', label: 'Edit Note' },
        { command: 'deleteComment', label: 'Delete Note' },
      ]
    : ['newNote']

const linkEntries = (app: App): readonly MenuLine[] =>
  app.linkAt(app.sel.active.r, app.sel.active.c) === null
    ? ['link']
    : [
        { command: 'link', label: 'Edit Link...' },
        { command: 'clearLinks', label: 'Remove Link', icon: '' },
      ]

const cellEntries = (app: App): readonly MenuLine[] => [
  ...CLIPBOARD,
  withoutKey('insertCells', 'Insert...'),
  withoutKey('deleteCells', 'Delete...'),
  withoutKey('clearContents'),
  '-',
  { label: 'Filter', icon: 'filter', offers: FILTER },
  tableEntry(app),
  app.pivotEntry(),
  { label: 'Sort', icon: 'sort', offers: SORT },
  '-',
  ...noteEntries(app),
  '-',
  'formatCells',
  { label: 'Pick From Drop-down List...', does: call('pickFromList') },
  { command: 'defineName', label: 'Define Name...' },
  ...linkEntries(app),
]

/** Entries that name columns or rows. */
const OF_HEADERS: { readonly [kind in 'col' | 'row']: readonly [MenuLine, MenuLine, ...MenuLine[]] } = {
  col: [
    withoutKey('insertCols', 'Insert'),
    withoutKey('deleteCols', 'Delete'),
    'colWidth',
    withoutKey('hideCols', 'Hide'),
    withoutKey('unhideCols', 'Unhide'),
  ],
  row: [
    withoutKey('insertRows', 'Insert'),
    withoutKey('deleteRows', 'Delete'),
    'rowHeight',
    withoutKey('hideRows', 'Hide'),
    withoutKey('unhideRows', 'Unhide'),
  ],
}

function headerEntries(kind: 'col' | 'row'): readonly MenuLine[] {
  const [insert, remove, ...sizes] = OF_HEADERS[kind]
  return [
    ...['cut', 'copy', 'paste', 'pasteSpecial'].map(id => withoutKey(id)),
    '-',
    insert,
    remove,
    withoutKey('clearContents'),
    '-',
    withoutKey('formatCells'),
    ...sizes,
  ]
}

function sheetEntries(app: App, sheet: Sheet): readonly MenuLine[] {
  const { sheets } = app.wb
  const rename = (): void => {
    const tab = findMarked('sheet', sheet.name)
    if (tab) app.renameSheetInline(sheet, tab)
  }
  const palette = (): MenuItems => [
    { node: paletteNode(color => app.setTabColor(sheet, color), { noneLabel: 'No Color' }) },
  ]
  return [
    { label: 'Insert...', icon: 'insertCells', does: call('insertSheet') },
    { label: 'Delete', icon: 'deleteCells', does: call('deleteSheet', sheet) },
    { label: 'Rename', icon: 'rename', run: rename },
    { label: 'Move or Copy...', does: dialog('moveCopySheet', sheet) },
    { label: 'Duplicate', icon: 'copy', does: call('duplicateSheet', sheet) },
    { label: 'Protect Sheet...', icon: 'protectSheet', does: dialog('protectSheet') },
    { label: 'Tab Color', icon: 'tabColor', disabled: isStructureProtected(app.wb), sub: palette },
    { label: 'Hide', does: call('hideSheet', sheet) },
    { label: 'Unhide...', disabled: !sheets.some(other => other.hidden), does: dialog('unhideSheet') },
    '-',
    app.isGrouped()
      ? { label: 'Ungroup Sheets', does: call('ungroupSheets') }
      : {
          label: 'Select All Sheets',
          disabled: sheets.filter(other => !other.hidden).length < 2,
          does: call('selectAllSheets'),
        },
  ]
}

function open(app: App, entries: readonly MenuLine[], x: number, y: number): void {
  const items = offered(app, entries)
  if (items.length > 0) showMenu(items, x, y)
}

const operations = {
  /** Opens the menu of the active cell and the selection at a point of the page. */
  showCellMenu(this: App, x: number, y: number): void {
    open(this, cellEntries(this), x, y)
  },
  /** Opens the menu of the selected columns or rows. */
  showHeaderMenu(this: App, kind: 'col' | 'row', x: number, y: number): void {
    open(this, headerEntries(kind), x, y)
  },
  showSheetMenu(this: App, sheet: Sheet, x: number, y: number): void {
    open(this, sheetEntries(this, sheet), x, y)
  },
  closeMenus(this: App): void {
    closeMenus()
  },
}
type ContextMenus = typeof operations
declare module '../app.ts' {
  interface App extends ContextMenus {}
}

export function installContextMenus(app: typeof App): void {
  extend(app, operations)
}
