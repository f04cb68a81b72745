// The menus of the right mouse button on cells, headers and sheet tabs. They are made again each time they
// open, from what stands at the active cell at that moment.
import { KEY } from '../../engine/core/index.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { closeMenus, type MenuItems, paletteNode, showMenu } from '../widgets/index.ts'
import { findMarked } from '../widgets/marks.ts'
import { call, dialog, type Offer, offered } from '../window/calls.ts'

const SEPARATOR: Offer = { sep: true }

const CLIPBOARD: readonly Offer[] = [
  { label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: call('cut') },
  { label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: call('copy') },
  { label: 'Paste', icon: 'paste', kbd: 'Ctrl+V', does: call('paste') },
  { label: 'Paste Special...', icon: 'paste', kbd: 'Ctrl+Shift+V', does: dialog('pasteSpecial') },
  SEPARATOR,
]

const FILTER: readonly Offer[] = [
  { label: 'Reapply', does: call('reapplyFilter') },
  { label: "Filter by Selected Cell's Value", does: call('filterBySelected') },
]

const SORT: readonly Offer[] = [
  { label: 'Sort A to Z', icon: 'sortAZ', does: call('sortQuick', 1) },
  { label: 'Sort Z to A', icon: 'sortZA', does: call('sortQuick', -1) },
  { label: 'Put Selected Cell Color On Top', does: call('sortByColor', 'fill') },
  { label: 'Put Selected Font Color On Top', does: call('sortByColor', 'color') },
  SEPARATOR,
  { label: 'Custom Sort...', icon: 'sort', does: dialog('sort') },
]

function tableEntry(app: App): Offer | null {
  const table = app.tableHere()
  if (!table) return null
  return {
    label: 'Table',
    icon: 'table',
    offers: [
      { label: 'Total Row', checked: table.totals, does: call('toggleTotalRow') },
      { label: 'Resize Table...', icon: 'resize', does: call('resizeTableUI') },
      { label: 'Table Design', icon: 'table', does: call('openTableDesign') },
      SEPARATOR,
      { label: 'Convert to Range', icon: 'convert', does: call('convertTableToRange') },
    ],
  }
}

function noteEntries(app: App): Offer[] {
  const { r, c } = app.sel.active
  if (!app.sheet.comments.has(KEY(r, c))) {
    return [{ label: 'New Note', icon: 'note', does: call('editNote', r, c) }]
  }
  return [
    { label: 'Edit Note', icon: 'note', does: call('editNote', r, c) },
    { label: 'Delete Note', icon: 'deleteComment', does: call('deleteNote') },
  ]
}

function linkEntries(app: App): Offer[] {
  const { r, c } = app.sel.active
  const edit: Offer = { icon: 'link', kbd: 'Ctrl+K', does: dialog('hyperlink') }
  if (app.linkAt(r, c) === null) return [{ ...edit, label: 'Link' }]
  return [
    { ...edit, label: 'Edit Link...' },
    { label: 'Remove Link', does: call('removeLinks') },
  ]
}

const cellEntries = (app: App): (Offer | null)[] => [
  ...CLIPBOARD,
  { label: 'Insert...', icon: 'insertCells', does: dialog('insertCells') },
  { label: 'Delete...', icon: 'deleteCells', does: dialog('deleteCells') },
  { label: 'Clear Contents', icon: 'clear', does: call('clearContents') },
  SEPARATOR,
  { label: 'Filter', icon: 'filter', offers: FILTER },
  tableEntry(app),
  { label: 'Sort', icon: 'sort', offers: SORT },
  SEPARATOR,
  ...noteEntries(app),
  SEPARATOR,
  { label: 'Format Cells...', icon: 'formatCells', kbd: 'Ctrl+1', does: dialog('formatCells') },
  { label: 'Pick From Drop-down List...', does: call('pickFromList') },
  { label: 'Define Name...', icon: 'defineName', does: dialog('defineName') },
  ...linkEntries(app),
]

/** Entries that name columns or rows. */
const OF_HEADERS: { readonly [kind in 'col' | 'row']: readonly Offer[] } = {
  col: [
    { label: 'Insert', icon: 'insertCells', does: call('insertCols') },
    { label: 'Delete', icon: 'deleteCells', does: call('deleteCols') },
    { label: 'Column Width...', icon: 'colWidth', does: dialog('colWidth') },
    { label: 'Hide', icon: 'hideRows', does: call('hideCols') },
    { label: 'Unhide', does: call('unhideCols') },
  ],
  row: [
    { label: 'Insert', icon: 'insertCells', does: call('insertRows') },
    { label: 'Delete', icon: 'deleteCells', does: call('deleteRows') },
    { label: 'Row Height...', icon: 'rowHeight', does: dialog('rowHeight') },
    { label: 'Hide', icon: 'hideRows', does: call('hideRows') },
    { label: 'Unhide', does: call('unhideRows') },
  ],
}

function headerEntries(kind: 'col' | 'row'): Offer[] {
  const [insert, remove, ...sizes] = OF_HEADERS[kind]
  return [
    // Without shortcuts: the keys insert and paste at cells.
    ...CLIPBOARD.map(({ kbd, ...entry }) => entry),
    insert!,
    remove!,
    { label: 'Clear Contents', icon: 'clear', does: call('clearContents') },
    SEPARATOR,
    { label: 'Format Cells...', icon: 'formatCells', does: dialog('formatCells') },
    ...sizes,
  ]
}

function sheetEntries(app: App, sheet: Sheet): Offer[] {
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
    { label: 'Tab Color', icon: 'tabColor', sub: palette },
    { label: 'Hide', does: call('hideSheet', sheet) },
    { label: 'Unhide...', disabled: !sheets.some(other => other.hidden), does: dialog('unhideSheet') },
    SEPARATOR,
    app.isGrouped()
      ? { label: 'Ungroup Sheets', does: call('ungroupSheets') }
      : {
          label: 'Select All Sheets',
          disabled: sheets.filter(other => !other.hidden).length < 2,
          does: call('selectAllSheets'),
        },
  ]
}

function open(app: App, entries: readonly (Offer | null)[], x: number, y: number): void {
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
