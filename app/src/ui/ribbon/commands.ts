// The commands that the window offers, and their order on the command bar. Those whose feature is not
// there are never registered, so neither the bar nor Tell Me shows them.
import type { App } from '../app.ts'
import { type Call, canCall, perform } from '../calls.ts'
import type { RibbonCommand } from './index.ts'

type Own = 'id' | 'label' | 'icon' | 'kbd' | 'tip' | 'keywords' | 'check' | 'backstage'

interface CommandRow extends Pick<RibbonCommand, Own> {
  does: Call | ((app: App) => void)
  /** Drawn as pressed. */
  on?: (app: App) => boolean
  label2?: (app: App) => string
}

const ACCOUNTING = '_($* #,##0.00_);_($* (#,##0.00);_($* "-"??_);_(@_)'
const COMMA = '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)'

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

const isFrozen = ({ sheet }: App): boolean => sheet.freeze.rows > 0 || sheet.freeze.cols > 0

const ROWS: readonly CommandRow[] = [
  {
    id: 'paste',
    label: 'Paste',
    icon: 'paste',
    kbd: 'Ctrl+V',
    does: ['paste'],
    tip: 'Add content from the Clipboard.',
  },
  { id: 'cut', label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: ['cut'] },
  { id: 'copy', label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: ['copy'] },

  {
    id: 'bold',
    label: 'Bold',
    icon: 'bold',
    kbd: 'Ctrl+B',
    does: ['toggleStyle', 'bold'],
    on: app => app.activeStyle().bold === true,
  },
  {
    id: 'italic',
    label: 'Italic',
    icon: 'italic',
    kbd: 'Ctrl+I',
    does: ['toggleStyle', 'italic'],
    on: app => app.activeStyle().italic === true,
  },
  {
    id: 'underline',
    label: 'Underline',
    icon: 'underline',
    kbd: 'Ctrl+U',
    does: ['setUnderline', 'single'],
    on: app => Boolean(app.activeStyle().underline),
  },
  {
    id: 'strike',
    label: 'Strikethrough',
    icon: 'strike',
    kbd: 'Ctrl+5',
    does: ['toggleStyle', 'strike'],
    on: app => app.activeStyle().strike === true,
  },

  {
    id: 'alignLeft',
    label: 'Align Left',
    icon: 'alignLeft',
    does: ['setAlign', 'left'],
    on: app => app.activeStyle().hAlign === 'left',
  },
  {
    id: 'alignCenter',
    label: 'Center',
    icon: 'alignCenter',
    does: ['setAlign', 'center'],
    on: app => app.activeStyle().hAlign === 'center',
  },
  {
    id: 'alignRight',
    label: 'Align Right',
    icon: 'alignRight',
    does: ['setAlign', 'right'],
    on: app => app.activeStyle().hAlign === 'right',
  },
  { id: 'wrap', label: 'Wrap Text', icon: 'wrap', does: ['toggleWrap'], on: app => app.activeStyle().wrap === true },
  { id: 'mergeCenter', label: 'Merge & Center', icon: 'merge', does: ['merge', 'center'] },

  { id: 'accounting', label: 'Accounting Number Format', icon: 'currency', does: ['applyNumFmt', ACCOUNTING] },
  { id: 'percent', label: 'Percent Style', icon: 'percent', kbd: 'Ctrl+Shift+%', does: ['applyNumFmt', '0%'] },
  { id: 'comma', label: 'Comma Style', icon: 'comma', does: ['applyNumFmt', COMMA] },
  { id: 'decInc', label: 'Increase Decimal', icon: 'decInc', does: ['stepDecimals', 1] },
  { id: 'decDec', label: 'Decrease Decimal', icon: 'decDec', does: ['stepDecimals', -1] },

  { id: 'insertSheet', label: 'Insert Sheet', icon: 'sheet', kbd: 'Shift+F11', does: ['insertSheet', true] },
  { id: 'autosum', label: 'AutoSum', icon: 'autosum', kbd: 'Alt+=', does: ['autoSum', 'SUM'] },
  { id: 'sortAZ', label: 'Sort A to Z', icon: 'sortAZ', does: ['sortQuick', 1] },
  { id: 'sortZA', label: 'Sort Z to A', icon: 'sortZA', does: ['sortQuick', -1] },
  {
    id: 'filter',
    label: 'Filter',
    icon: 'filter',
    kbd: 'Ctrl+Shift+L',
    does: ['toggleFilter'],
    on: app => app.activeFilter() !== null,
  },
  { id: 'find', label: 'Find...', icon: 'find', kbd: 'Ctrl+F', does: ['dialogs', 'findReplace', 'find'] },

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
  { id: 'zoom100', label: '100%', icon: 'zoom100', does: ['setZoom', 100] },
  {
    id: 'freezePanes',
    label: 'Freeze Panes',
    icon: 'freeze',
    does: ['freeze', 'panes'],
    on: isFrozen,
    label2: app => (isFrozen(app) ? 'Unfreeze Panes' : 'Freeze Panes'),
  },

  { id: 'fileNew', label: 'New', icon: 'newDoc', kbd: 'Ctrl+N', does: ['newWorkbook'] },
  { id: 'fileOpen', label: 'Open', icon: 'open', kbd: 'Ctrl+O', does: ['open'] },
  { id: 'fileSave', label: 'Save', icon: 'save', kbd: 'Ctrl+S', does: ['save'] },
  { id: 'fileSaveAs', label: 'Save As', icon: 'saveAs', kbd: 'F12', does: ['saveAs'] },
  {
    id: 'ribbonToggle',
    label: 'Collapse the Ribbon',
    icon: 'chevDown',
    kbd: 'Ctrl+F1',
    does: app => app.ribbon.toggleCollapsed(),
  },
]

/** Every command whose feature is there. */
export function commandsOf(app: App): RibbonCommand[] {
  return ROWS.flatMap(({ does, on, label2, ...row }) => {
    if (typeof does !== 'function' && !canCall(app, does)) return []
    const run = typeof does === 'function' ? () => does(app) : () => perform(app, does)
    return { ...row, run, ...(on && { on: () => on(app) }), ...(label2 && { label2: () => label2(app) }) }
  })
}

/** Groups of the command bar, each a list of command ids. */
export const GROUPS: readonly (readonly string[])[] = [
  ['fileNew', 'fileOpen', 'fileSaveAs'],
  ['paste', 'cut', 'copy'],
  ['bold', 'italic', 'underline', 'strike'],
  ['alignLeft', 'alignCenter', 'alignRight', 'wrap', 'mergeCenter'],
  ['accounting', 'percent', 'comma', 'decInc', 'decDec'],
  ['autosum', 'sortAZ', 'sortZA', 'filter', 'find'],
  ['freezePanes', 'gridView', 'headView', 'showFormulaBar'],
]
