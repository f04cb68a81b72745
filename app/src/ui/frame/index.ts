// What stands around the ribbon and the grid: title bar, Quick Access Toolbar, formula bar, sheet bar
// and status bar. Everything it shows is read from the workbook at each refresh.
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App, ViewMode } from '../app.ts'
import { extend } from '../compose.ts'
import { icon } from '../widgets/icons/index.ts'
import { byId, choiceMade, noteSheet } from '../widgets/index.ts'
import { buildFormulaBar, showAddress, showSelectedText, toggleExpanded } from './formula-bar.ts'
import { saySelection } from './spoken-cell.ts'
import { buildStatusBar, updateCalcBadge, updateStatistics, updateView } from './status-bar.ts'
import { buildTellMe } from './tell-me.ts'
import { buildAutoSave, buildQat, renderQat, updateTitle } from './title-bar.ts'

const buttons: {
  /** Buttons of the Quick Access Toolbar whose state follows the undo stack. */
  undoBtn: HTMLButtonElement | null
  redoBtn: HTMLButtonElement | null
} = { undoBtn: null, redoBtn: null }

/** The browser's own menu offers to load the page again; only fields of text keep it, for spelling and pasting. */
function refuseBrowserMenu(event: MouseEvent): void {
  if (!(event.target instanceof Element && event.target.closest('input, textarea'))) event.preventDefault()
}

/** The wheel over a number in which the caret stands would change it. */
const ignoreWheel = (event: Event): void => event.preventDefault()
function keepNumber({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.type === 'number') {
    target.addEventListener('wheel', ignoreWheel, { passive: false })
  }
}

const BARS = '#titleBar, #ribbonTabs, #ribbon, #formulaBar, #sheetBar, #statusBar'

/** The cells, or the edited text, keep the keyboard while the mouse presses a button of the bars. */
function keepFocus(event: MouseEvent): void {
  const { target } = event
  if (target instanceof Element && target.closest('button, .ribbonCheck')?.closest(BARS)) event.preventDefault()
}

/** A command of a menu is for the cells, also when a button of the bars has opened the menu. */
function focusAfterMenu({ grid }: App, opener: HTMLElement): HTMLElement {
  const isOfBars = opener.matches('button') && opener.closest(BARS) !== null
  return isOfBars || !opener.isConnected ? grid.canvas : opener
}

/** Pages begin with the rows and columns that stay in place elsewhere. */
function showFrozen({ view, freeze }: Sheet): void {
  if (!view) return
  if (view.top <= freeze.rows) view.top = 0
  if (view.left <= freeze.cols) view.left = 0
}

function showStep(button: HTMLButtonElement | null, verb: string, keys: string, label: string | undefined): void {
  if (!button) return
  button.disabled = label === undefined
  button.title = `${verb}${label ? ` ${label}` : ''} (${keys})`
}

const operations = {
  ...buttons,

  /** Fills and wires the controls of the page frame; once per window. */
  buildChrome(this: App): void {
    byId('logo').innerHTML = `${icon('logo')}<span>Quintabel</span>`
    Object.assign(this, buildQat(this))
    this.renderQat()
    buildAutoSave(this)
    buildTellMe(this)
    buildFormulaBar(this)
    this.buildSheetBar()
    buildStatusBar(this)
    choiceMade.focusOn = opener => focusAfterMenu(this, opener)
    addEventListener('contextmenu', refuseBrowserMenu)
    addEventListener('mousedown', keepFocus)
    addEventListener('focusin', keepNumber)
  },
  /** Rebuilds the user's buttons of the Quick Access Toolbar. */
  renderQat(this: App): void {
    renderQat(this)
  },
  /** Stores which commands stand on the Quick Access Toolbar. */
  setQat(this: App, commands: readonly string[]): void {
    this.options.qat = [...new Set(commands)]
    void this.saveSettings()
    this.renderQat()
  },
  /** Brings everything around the grid up to date and has the grid repainted. */
  refreshUI(this: App): void {
    if (!this.grid) return
    this.leaveHiddenSheet()
    noteSheet(this.sheet, this.wb.sheets)
    this.applyThemeToUI()
    this.renderWatch()
    if (!this.capturing) this.renderSelPane()
    this.showSelected()
    saySelection(this)
    this.updateStatus()
    this.renderSheetTabs()
    this.updateTitle()
    this.updateCalcBadge()
    showStep(this.undoBtn, 'Undo', 'Ctrl+Z', this.undo.undos.at(-1)?.label)
    showStep(this.redoBtn, 'Redo', 'Ctrl+Y', this.undo.redos.at(-1)?.label)
    updateView(this)
    this.ribbon.update()
    this.grid.invalidate()
  },
  /** Shows in the formula bar what is selected. */
  showSelected(this: App): void {
    showAddress(this)
    showSelectedText(this)
  },
  /** Shows the file's name in the window's title. */
  updateTitle(this: App): void {
    updateTitle(this)
  },
  /** Recomputes average, count and sum of the selection; those of a large one follow after the paint. */
  updateStatus(this: App): void {
    updateStatistics(this)
  },
  /** Shows whether the workbook waits for a calculation or refers to itself. */
  updateCalcBadge(this: App): void {
    updateCalcBadge(this)
  },
  /** Shows a text in the mode field of the status bar. */
  setMode(this: App, text: string): void {
    this.statusMode = text
    byId('statusMode').textContent = text
  },
  /** Zooms the active sheet; whole percent from 10 to 400. */
  setZoom(this: App, percent: number): void {
    this.sheet.zoom = Math.min(400, Math.max(10, Math.round(percent)))
    this.refreshUI()
  },
  setViewMode(this: App, mode: ViewMode): void {
    this.endHeaderFooter()
    this.viewMode = mode
    if (mode === 'pagelayout') for (const sheet of this.wb.sheets) showFrozen(sheet)
    this.pagesChanged()
    this.refreshUI()
  },
  /** Shows the formula bar with one line or with several. */
  toggleFormulaBar(this: App): void {
    toggleExpanded(this)
  },
}
type Chrome = typeof operations
declare module '../app.ts' {
  interface App extends Chrome {}
}

export function installChrome(app: typeof App): void {
  extend(app, operations)
}
