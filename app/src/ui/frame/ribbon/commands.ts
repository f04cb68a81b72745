// The commands that the window offers, and their order on the command bar. Those whose feature is not
// there are never registered, so neither the bar nor Tell Me shows them.
import type { Style } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { mergedHere } from '../../features/format/merge.ts'
import { call, canCall, dialog, perform } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'
import type { RibbonCommand } from './index.ts'

const ACCOUNTING = '_($* #,##0.00_);_($* (#,##0.00);_($* "-"??_);_(@_)'
const COMMA = '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)'

/** What the colour buttons apply before a colour is picked. */
export const FILL_COLOR = '#ffff00'
export const FONT_COLOR = '#ff0000'

/** Turns a setting of the active sheet's view on or off; no undo step. */
const toggleView = (setting: 'showGrid' | 'showHeadings') => (app: App) => {
  app.sheet[setting] = !app.sheet[setting]
  app.markDirty()
  app.refreshUI()
}

function toggleFormulaBarOption(app: App): void {
  app.options.showFormulaBar = !app.options.showFormulaBar
  app.applyOptions()
  app.refreshUI()
  void app.saveSettings()
}

function applyFillColor(app: App): void {
  const { fillColor = FILL_COLOR } = app.ribbon
  app.applyStyle({ fill: fillColor, pattern: null, gradient: null }, 'Fill Color')
}
function applyFontColor(app: App): void {
  const { fontColor = FONT_COLOR } = app.ribbon
  app.applyStyle({ color: fontColor }, 'Font Color')
}

const isFrozen = ({ sheet }: App): boolean => sheet.freeze.rows > 0 || sheet.freeze.cols > 0

const ROWS: readonly CommandRow[] = [
  {
    id: 'paste',
    label: 'Paste',
    icon: 'paste',
    kbd: 'Ctrl+V',
    does: call('paste'),
    tip: 'Add content from the Clipboard.',
  },
  { id: 'cut', label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: call('cut') },
  { id: 'copy', label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: call('copy') },

  { id: 'bold', label: 'Bold', icon: 'bold', kbd: 'Ctrl+B', does: call('toggleStyle', 'bold'), shows: { bold: true } },
  {
    id: 'italic',
    label: 'Italic',
    icon: 'italic',
    kbd: 'Ctrl+I',
    does: call('toggleStyle', 'italic'),
    shows: { italic: true },
  },
  {
    id: 'underline',
    label: 'Underline',
    icon: 'underline',
    kbd: 'Ctrl+U',
    does: call('setUnderline', 'single'),
    on: app => Boolean(app.activeStyle().underline),
  },
  {
    id: 'strike',
    label: 'Strikethrough',
    icon: 'strike',
    kbd: 'Ctrl+5',
    does: call('toggleStyle', 'strike'),
    shows: { strike: true },
  },
  { id: 'doubleUnderline', label: 'Double Underline', icon: 'underline', does: call('setUnderline', 'double') },
  { id: 'subscript', label: 'Subscript', icon: 'sub', does: call('toggleStyle', 'sub'), shows: { sub: true } },
  { id: 'superscript', label: 'Superscript', icon: 'sup', does: call('toggleStyle', 'sup'), shows: { sup: true } },
  { id: 'growFont', label: 'Increase Font Size', icon: 'growFont', kbd: 'Ctrl+Shift+>', does: call('fontSizeStep', 1) },
  {
    id: 'shrinkFont',
    label: 'Decrease Font Size',
    icon: 'shrinkFont',
    kbd: 'Ctrl+Shift+<',
    does: call('fontSizeStep', -1),
  },
  { id: 'borders', label: 'Borders', icon: 'borders', does: app => app.applyBorder(app.lastBorder ?? 'bottom') },
  { id: 'fillColor', label: 'Fill Color', icon: 'fill', does: applyFillColor },
  { id: 'fontColor', label: 'Font Color', icon: 'fontColor', does: applyFontColor },

  { id: 'alignTop', label: 'Top Align', icon: 'alignTop', does: call('setVAlign', 'top'), shows: { vAlign: 'top' } },
  {
    id: 'alignMiddle',
    label: 'Middle Align',
    icon: 'alignMiddle',
    does: call('setVAlign', 'middle'),
    shows: { vAlign: 'middle' },
  },
  {
    id: 'alignBottom',
    label: 'Bottom Align',
    icon: 'alignBottom',
    does: call('setVAlign', 'bottom'),
    on: app => (app.activeStyle().vAlign ?? 'bottom') === 'bottom',
  },

  {
    id: 'alignLeft',
    label: 'Align Left',
    icon: 'alignLeft',
    does: call('setAlign', 'left'),
    shows: { hAlign: 'left' },
  },
  {
    id: 'alignCenter',
    label: 'Center',
    icon: 'alignCenter',
    does: call('setAlign', 'center'),
    shows: { hAlign: 'center' },
  },
  {
    id: 'alignRight',
    label: 'Align Right',
    icon: 'alignRight',
    does: call('setAlign', 'right'),
    shows: { hAlign: 'right' },
  },
  { id: 'indentDec', label: 'Decrease Indent', icon: 'indentDec', does: call('stepIndent', -1) },
  { id: 'indentInc', label: 'Increase Indent', icon: 'indentInc', does: call('stepIndent', 1) },
  { id: 'wrap', label: 'Wrap Text', icon: 'wrap', does: call('toggleWrap'), shows: { wrap: true } },
  {
    id: 'mergeCenter',
    label: 'Merge & Center',
    icon: 'merge',
    does: call('merge', 'center'),
    on: app => mergedHere(app) !== undefined,
  },
  { id: 'mergeAcross', label: 'Merge Across', icon: 'merge', does: call('merge', 'across') },
  { id: 'mergeCells', label: 'Merge Cells', icon: 'merge', does: call('merge', 'cells') },
  { id: 'unmerge', label: 'Unmerge Cells', icon: 'merge', does: call('merge', 'unmerge') },
  { id: 'rotCCW', label: 'Angle Counterclockwise', icon: 'orientation', does: call('setRotation', 45) },
  { id: 'rotCW', label: 'Angle Clockwise', icon: 'orientation', does: call('setRotation', -45) },
  { id: 'rotVertical', label: 'Vertical Text', icon: 'orientation', does: call('setRotation', 255) },
  { id: 'rotUp', label: 'Rotate Text Up', icon: 'orientation', does: call('setRotation', 90) },
  { id: 'rotDown', label: 'Rotate Text Down', icon: 'orientation', does: call('setRotation', -90) },
  { id: 'rotNone', label: 'Horizontal Text', icon: 'orientation', does: call('setRotation', 0) },

  { id: 'accounting', label: 'Accounting Number Format', icon: 'currency', does: call('applyNumFmt', ACCOUNTING) },
  { id: 'percent', label: 'Percent Style', icon: 'percent', kbd: 'Ctrl+Shift+%', does: call('applyNumFmt', '0%') },
  { id: 'comma', label: 'Comma Style', icon: 'comma', does: call('applyNumFmt', COMMA) },
  { id: 'decInc', label: 'Increase Decimal', icon: 'decInc', does: call('stepDecimals', 1) },
  { id: 'decDec', label: 'Decrease Decimal', icon: 'decDec', does: call('stepDecimals', -1) },

  {
    id: 'insertCells',
    label: 'Insert Cells...',
    icon: 'insertCells',
    kbd: 'Ctrl+Shift+=',
    does: dialog('insertCells'),
  },
  { id: 'insertRows', label: 'Insert Sheet Rows', icon: 'insertCells', does: call('insertRows') },
  { id: 'insertCols', label: 'Insert Sheet Columns', icon: 'insertCells', does: call('insertCols') },
  { id: 'insertSheet', label: 'Insert Sheet', icon: 'insertCells', kbd: 'Shift+F11', does: call('insertSheet', true) },
  {
    id: 'deleteCells',
    label: 'Delete Cells...',
    icon: 'deleteCells',
    kbd: 'Ctrl+-',
    does: dialog('deleteCells'),
  },
  { id: 'deleteRows', label: 'Delete Sheet Rows', icon: 'deleteCells', does: call('deleteRows') },
  { id: 'deleteCols', label: 'Delete Sheet Columns', icon: 'deleteCells', does: call('deleteCols') },
  { id: 'deleteSheet', label: 'Delete Sheet', icon: 'deleteCells', does: app => void app.deleteSheet(app.sheet) },
  { id: 'rowHeight', label: 'Row Height...', icon: 'rowHeight', does: dialog('rowHeight') },
  { id: 'autofitRows', label: 'AutoFit Row Height', icon: 'rowHeight', does: call('autofitRows') },
  { id: 'colWidth', label: 'Column Width...', icon: 'colWidth', does: dialog('colWidth') },
  { id: 'autofitCols', label: 'AutoFit Column Width', icon: 'colWidth', does: call('autofitCols') },
  { id: 'defaultWidth', label: 'Default Width...', icon: 'colWidth', does: dialog('defaultWidth') },
  { id: 'hideRows', label: 'Hide Rows', icon: 'hideRows', kbd: 'Ctrl+9', does: call('hideRows') },
  { id: 'hideCols', label: 'Hide Columns', icon: 'hideRows', kbd: 'Ctrl+0', does: call('hideCols') },
  { id: 'hideSheet', label: 'Hide Sheet', icon: 'hideWin', does: app => app.hideSheet(app.sheet) },
  { id: 'unhideRows', label: 'Unhide Rows', icon: 'hideRows', kbd: 'Ctrl+Shift+9', does: call('unhideRows') },
  { id: 'unhideCols', label: 'Unhide Columns', icon: 'hideRows', does: call('unhideCols') },
  { id: 'unhideSheet', label: 'Unhide Sheet...', icon: 'unhideWin', does: dialog('unhideSheet') },
  { id: 'formatCells', label: 'Format Cells...', icon: 'formatCells', kbd: 'Ctrl+1', does: dialog('formatCells') },
  { id: 'autosum', label: 'AutoSum', icon: 'autosum', kbd: 'Alt+=', does: call('autoSum', 'SUM') },
  { id: 'clearAll', label: 'Clear All', icon: 'clear', does: call('clearAll') },
  { id: 'clearFormats', label: 'Clear Formats', icon: 'clear', does: call('clearFormats') },
  { id: 'clearContents', label: 'Clear Contents', icon: 'clear', kbd: 'Delete', does: call('clearContents') },
  { id: 'clearComments', label: 'Clear Comments and Notes', icon: 'clear', does: call('clearNotes') },
  { id: 'clearLinks', label: 'Clear Hyperlinks', icon: 'clear', does: call('removeLinks') },
  { id: 'sumAvg', label: 'Average', icon: 'autosum', does: call('autoSum', 'AVERAGE') },
  { id: 'sumCount', label: 'Count Numbers', icon: 'autosum', does: call('autoSum', 'COUNT') },
  { id: 'sumMax', label: 'Max', icon: 'autosum', does: call('autoSum', 'MAX') },
  { id: 'sumMin', label: 'Min', icon: 'autosum', does: call('autoSum', 'MIN') },
  { id: 'fillDown', label: 'Fill Down', icon: 'fillDown', kbd: 'Ctrl+D', does: call('fillDir', 'down') },
  { id: 'fillRight', label: 'Fill Right', icon: 'fillDown', kbd: 'Ctrl+R', does: call('fillDir', 'right') },
  { id: 'fillUp', label: 'Fill Up', icon: 'fillDown', does: call('fillDir', 'up') },
  { id: 'fillLeft', label: 'Fill Left', icon: 'fillDown', does: call('fillDir', 'left') },
  { id: 'fillSeries', label: 'Series...', icon: 'series', does: dialog('series') },
  { id: 'flashFill', label: 'Flash Fill', icon: 'flashFill', kbd: 'Ctrl+E', does: call('flashFill') },
  { id: 'sortAZ', label: 'Sort A to Z', icon: 'sortAZ', does: call('sortQuick', 1) },
  { id: 'sortZA', label: 'Sort Z to A', icon: 'sortZA', does: call('sortQuick', -1) },
  { id: 'customSort', label: 'Custom Sort...', icon: 'sort', does: dialog('sort') },
  {
    id: 'filter',
    label: 'Filter',
    icon: 'filter',
    kbd: 'Ctrl+Shift+L',
    does: call('toggleFilter'),
    on: app => app.sheet.filter !== null,
  },
  { id: 'clearFilter', label: 'Clear', icon: 'clearFilter', does: call('clearAllFilters') },
  { id: 'reapply', label: 'Reapply', icon: 'reapply', does: call('reapplyFilter') },
  { id: 'find', label: 'Find...', icon: 'find', kbd: 'Ctrl+F', does: dialog('findReplace', 'find') },

  {
    id: 'gridView',
    check: true,
    label: 'View Gridlines',
    icon: 'gridlines',
    does: toggleView('showGrid'),
    on: app => app.sheet.showGrid,
  },
  {
    id: 'headView',
    check: true,
    label: 'View Headings',
    icon: 'headings',
    does: toggleView('showHeadings'),
    on: app => app.sheet.showHeadings,
  },
  {
    id: 'showFormulaBar',
    check: true,
    label: 'Formula Bar',
    icon: 'formulaBar',
    does: toggleFormulaBarOption,
    on: app => app.options.showFormulaBar,
  },
  { id: 'zoom100', label: '100%', icon: 'zoom100', does: call('setZoom', 100) },
  {
    id: 'freezePanes',
    label: 'Freeze Panes',
    icon: 'freeze',
    does: call('freeze', 'panes'),
    label2: app => (isFrozen(app) ? 'Unfreeze Panes' : 'Freeze Panes'),
  },
  { id: 'freezeRow', label: 'Freeze Top Row', icon: 'freeze', does: call('freeze', 'row') },
  { id: 'freezeCol', label: 'Freeze First Column', icon: 'freeze', does: call('freeze', 'col') },
  { id: 'unfreeze', label: 'Unfreeze Panes', icon: 'freeze', does: call('freeze', 'unfreeze') },
  { id: 'split', label: 'Split', icon: 'split', does: call('toggleSplit'), on: app => app.sheet.split !== undefined },

  { id: 'fileNew', label: 'New', icon: 'newDoc', kbd: 'Ctrl+N', does: call('newWorkbook') },
  { id: 'fileOpen', label: 'Open', icon: 'open', kbd: 'Ctrl+O', does: call('open') },
  { id: 'fileSave', label: 'Save', icon: 'save', kbd: 'Ctrl+S', does: call('save') },
  { id: 'fileSaveAs', label: 'Save As', icon: 'saveAs', kbd: 'F12', does: call('saveAs') },
  {
    id: 'ribbonToggle',
    label: 'Collapse the Ribbon',
    icon: 'chevDown',
    kbd: 'Ctrl+F1',
    does: app => app.ribbon.toggleCollapsed(),
  },
]

/** Whether the active cell has a format, and maybe more than that. */
function isShown(app: App, format: Style): boolean {
  const style = app.activeStyle()
  return Object.entries(format).every(([property, value]) => Reflect.get(style, property) === value)
}

/** Every command whose feature is there. */
export function commandsOf(app: App): RibbonCommand[] {
  return ROWS.flatMap(({ does, shows, on = shows && (() => isShown(app, shows)), label2, enabled, ...row }) => {
    if (typeof does !== 'function' && !canCall(app, does)) return []
    const run = typeof does === 'function' ? () => does(app) : () => perform(app, does)
    return {
      ...row,
      run,
      ...(on && { on: () => on(app) }),
      ...(enabled && { enabled: () => enabled(app) }),
      ...(label2 && { label2: () => label2(app) }),
    }
  })
}

/** A button that opens a menu; with a command, which it runs itself, the menu opens from an arrow beside it. */
export interface MenuButton {
  menu: string
  command?: string
  label: string
  icon: string
}
/** What stands on the command bar: the id of a command, or a button with a menu. */
export type BarItem = string | MenuButton

/** Groups of the command bar, the most used first: those that find no room fold into one menu. */
export const GROUPS: readonly (readonly BarItem[])[] = [
  ['fileNew', 'fileOpen', 'fileSaveAs'],
  ['paste', 'cut', 'copy'],
  [
    'bold',
    'italic',
    'underline',
    'strike',
    { command: 'borders', menu: 'borders', label: 'Borders', icon: 'borders' },
    { command: 'fillColor', menu: 'fillColor', label: 'Fill Color', icon: 'fill' },
    { command: 'fontColor', menu: 'fontColor', label: 'Font Color', icon: 'fontColor' },
  ],
  [
    'alignLeft',
    'alignCenter',
    'alignRight',
    'wrap',
    { command: 'mergeCenter', menu: 'merge', label: 'Merge & Center', icon: 'merge' },
  ],
  [
    { menu: 'insertMenu', label: 'Insert', icon: 'insertCells' },
    { menu: 'deleteMenu', label: 'Delete', icon: 'deleteCells' },
    { menu: 'formatMenu', label: 'Format', icon: 'formatCells' },
    { menu: 'clear', label: 'Clear', icon: 'clear' },
  ],
  ['autosum', 'sortAZ', 'sortZA', 'filter', 'find'],
  ['accounting', 'percent', 'comma', 'decInc', 'decDec'],
  [{ menu: 'view', label: 'View', icon: 'freeze' }],
]
