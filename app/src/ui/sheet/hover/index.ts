// What appears over the grid by itself: notes under the pointer, links, and what follows every paint.
import { KEY } from '../../../engine/core/index.ts'
import { shownCell } from '../../../engine/core/rects.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { $ } from '../../widgets/index.ts'
import { linkOf, openLink } from './links.ts'
import { SheetTip } from './tip.ts'

/** Pixels between a cell and its note. */
const BESIDE = 8
/** And between a cell and what to type there. */
const BELOW = 6

const tips: {
  /** Key of the cell whose note is shown. */
  noteShown: number | null
  /** Whether that cell still stands where the note points to. */
  noteFits: () => boolean
  noteTip: SheetTip | null
  inputTip: SheetTip | null
} = { noteShown: null, noteFits: () => false, noteTip: null, inputTip: null }

/** Whether the active cell is hidden or scrolled away. */
function isOutOfSight({ grid, sel }: App): boolean {
  const { r, c } = sel.active
  return !grid.layout?.rowMap.get(r)?.h || !grid.layout.colMap.get(c)?.w
}

/** Shows what the rule of the active cell says about what to type there. */
function showInputMessage(app: App): void {
  const { r, c } = app.sel.active
  const rule = app.editor.active || isOutOfSight(app) ? null : app.validationFor(r, c)
  const { inputTitle = '', inputMessage = '' } = rule ?? {}
  if (rule?.showInput === false || !(inputTitle || inputMessage)) {
    app.inputTip?.hide()
    return
  }
  app.inputTip ??= new SheetTip(app)
  app.inputTip.show(inputTitle, inputMessage)
  const { r1, c1, r2, c2 } = shownCell(app.sheet, r, c)
  const { x, y, h } = app.grid.rectOf(r1, c1, r2, c2)
  const { offsetWidth, offsetHeight } = app.inputTip.box
  const list = rule?.type === 'list' ? $('.menu[role=menu]') : null
  if (!list) {
    app.inputTip.place(x + 20, y + h + BELOW, { top: y - BELOW - offsetHeight })
    return
  }
  // Both are read while the user chooses.
  const { left, right } = list.getBoundingClientRect()
  const start = app.grid.canvas.getBoundingClientRect().x
  app.inputTip.place(right - start + BESIDE, y + h + BELOW, { left: left - start - BESIDE - offsetWidth })
}

const operations = {
  ...tips,

  /** Shows the note of the cell under the pointer, or without one of a cell just gone to; else hides the popup. */
  hoverCell(this: App, r: number, c: number, pointer?: { x: number; y: number }): void {
    const { r1, c1, r2, c2 } = shownCell(this.sheet, r, c)
    const key = KEY(r1, c1)
    const note = this.editor.active ? undefined : this.sheet.comments.get(key)
    if (!note) {
      this.hideNote()
      return
    }
    if (this.noteShown === key) return
    this.noteShown = key
    this.noteTip ??= new SheetTip(this)
    this.noteTip.show(note.author && `${note.author}:`, note.text)
    const { sheet } = this
    // A cell just gone to may have come into view since the last paint.
    if (!pointer) this.grid.computeLayout()
    const { x, y, w } = this.grid.rectOf(r1, c1, r2, c2)
    this.noteTip.place(x + w + BESIDE, y, { left: x - BESIDE - this.noteTip.box.offsetWidth })
    this.noteFits = () => {
      const now = this.grid.rectOf(r1, c1, r2, c2)
      return this.sheet === sheet && sheet.comments.has(key) && now.x === x && now.y === y
    }
  },
  hideNote(this: App): void {
    this.noteShown = null
    this.noteTip?.hide()
  },

  /** Where the link of a cell leads, or null. */
  linkAt(this: App, r: number, c: number): string | null {
    const { r1, c1 } = shownCell(this.sheet, r, c)
    return linkOf(this.sheet, r1, c1)
  },
  followLink(this: App, r: number, c: number): void {
    const link = this.linkAt(r, c)
    if (link) openLink(this, link).catch(failure => this.dialogs.alertFailure(failure))
  },
  /**
   * What a double click on a cell does: it shows the records behind a pivot table's value, or edits the cell or its
   * note.
   */
  openCell(this: App, r: number, c: number, isNote: boolean): void {
    if (this.pivotAt(r, c)) this.pivotDrill(r, c)
    else if (isNote && this.sheet.comments.has(KEY(r, c))) void this.editNote(r, c)
    else if (this.inSelection(r, c)) this.editor.begin({ mode: 'edit' })
  },

  /** Keeps what stands around and over the cells in step with them; the grid calls it at the end of every paint. */
  afterRender(this: App): void {
    this.afterRenderSync()
    if (this.selChart !== null && !this.editor.active && !this.findChart(this.selChart)) this.selectChart(null)
    this.placeChartTools()
    // The selected part of a chart may be another one.
    if (this.selChart !== null) this.showSelected()
    this.refreshTableTab()
    this.refreshPivotTabs()
    this.followPanes()
    // The pointer rests while cells scroll away under it, or while someone types.
    if (this.noteShown !== null && (this.editor.active || !this.noteFits())) this.hideNote()
    showInputMessage(this)
  },
}
type Hover = typeof operations
declare module '../../app.ts' {
  interface App extends Hover {}
}

export function installHover(app: typeof App): void {
  extend(app, operations)
}
