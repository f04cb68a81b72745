// A text box for a reference, with a button that folds the dialog away so that the cells can be pointed at on
// the sheet. The folded dialog is a small one of its own, which holds only the text and stays beside the cells.
import { addr, colToName, isWholeCol, isWholeRow, quoteSheet } from '../../engine/core/index.ts'
import type { Rect } from '../../engine/types.ts'
import type { CellAt, CellPos } from '../../engine/workbook/selection.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import type { CellPicker } from './dialogs.ts'
import { button, inp } from './fields.ts'
import { icon } from './icons/index.ts'
import { el } from './index.ts'

/** What `$B$2:$D$9` is for a rectangle; whole columns and rows are named without their ends. */
export function absoluteText(rect: Rect): string {
  const { r1, c1, r2, c2 } = rect
  if (isWholeCol(rect)) return `$${colToName(c1)}:$${colToName(c2)}`
  if (isWholeRow(rect)) return `$${r1 + 1}:$${r2 + 1}`
  const first = addr(r1, c1, true, true)
  return r1 === r2 && c1 === c2 ? first : `${first}:${addr(r2, c2, true, true)}`
}

/** The same without "$" signs. */
export const relativeText = (rect: Rect): string => absoluteText(rect).replaceAll('$', '')

export interface ReferenceOptions {
  /** The field holds a formula: what is pointed at begins with "=", or goes into the formula at the caret. */
  formula?: boolean
  /** Names the sheet always, and not only of cells on another one. */
  withSheet?: boolean
  /** Only a single cell can be meant. */
  single?: boolean
  /** The field holds a piece of this cell's formula: what is pointed at follows its text, as it would be typed. */
  pieceOf?: CellAt
}

/** After these signs a formula goes on with a reference. */
const EXPECTS_MORE = /[=(,;:{+\-*/^&<>\s]$/

/** Cells that are pointed at while a dialog asks for a reference, and the text that they make of it. */
export class Pointing implements CellPicker {
  private readonly app: App
  private readonly box: HTMLInputElement
  private readonly options: ReferenceOptions
  /** Number of the sheet whose references do without its name. */
  private readonly home: number
  private anchor: CellPos | null = null
  private before = ''
  private after = ''
  range: (Rect & { sheet: Sheet }) | null = null
  /** Called whenever the mouse has pointed at something. */
  onEnd = (): void => {}

  constructor(app: App, box: HTMLInputElement, options: ReferenceOptions) {
    this.app = app
    this.box = box
    this.options = options
    this.home = (options.pieceOf ?? app.sheet).uid
  }

  /** What stands around the next reference: the formula that it becomes a part of, or nothing. */
  private readonly place = (): void => {
    const { value, selectionStart, selectionEnd } = this.box
    if (this.options.pieceOf) {
      this.before = value
      return
    }
    const before = value.slice(0, selectionStart ?? 0)
    const goesOn = this.options.formula === true && before.startsWith('=') && EXPECTS_MORE.test(before)
    this.before = goesOn ? before : this.options.formula ? '=' : ''
    this.after = goesOn ? value.slice(selectionEnd ?? 0) : ''
  }

  pointStart(r: number, c: number, extending: boolean): void {
    if (extending && this.anchor) {
      this.pointExtend(r, c)
      return
    }
    if (!this.range) this.place()
    this.anchor = { r, c }
    this.pointExtend(r, c)
  }
  pointExtend(r: number, c: number): void {
    const { app, anchor, home, box, options } = this
    if (!anchor) return
    const from = options.single ? { r, c } : anchor
    const cells = app.expandMerges(app.normRange({ r1: from.r, c1: from.c, r2: r, c2: c }))
    const isOne = options.single || (r === from.r && c === from.c)
    const rect = isOne ? { r1: cells.r1, c1: cells.c1, r2: cells.r1, c2: cells.c1 } : cells
    this.range = { sheet: app.sheet, ...rect }
    const sheet = options.withSheet || app.sheet.uid !== home ? `${quoteSheet(app.sheet.name)}!` : ''
    const address = options.pieceOf ? app.typedReference(relativeText(rect), options.pieceOf) : absoluteText(rect)
    const text = `${this.before}${sheet}${address}`
    box.value = text + this.after
    box.setSelectionRange(text.length, text.length)
    app.grid.invalidate()
  }
  pointEnd(): void {
    this.box.dispatchEvent(new Event('change', { bubbles: true }))
    this.box.focus()
    this.onEnd()
  }
  /** A typed text takes the place of what was pointed at. */
  typed(): void {
    this.range = null
    this.anchor = null
    this.app.grid.invalidate()
  }
}

/** What the mouse starts on the sheet besides selecting. */
const OTHER_EVENTS = ['dblclick', 'contextmenu', 'dragstart']
const ignore = (event: Event): void => {
  if (event.target instanceof Element && event.target.closest('.dialog')) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Leaves nothing to the mouse in the window behind the dialogs but cells and the way to other sheets, until what is
 * returned is called.
 */
export function onlyPoint(): () => void {
  for (const name of OTHER_EVENTS) addEventListener(name, ignore, true)
  document.body.classList.add('onlyPointing')
  return () => {
    for (const name of OTHER_EVENTS) removeEventListener(name, ignore, true)
    document.body.classList.remove('onlyPointing')
  }
}

/**
 * Folds the open dialogs away and has the user point at cells; null when given up. With a press that was already
 * made on the sheet it ends when the mouse is released.
 */
async function pointAtCells(
  app: App,
  title: string,
  start: string,
  options: ReferenceOptions,
  caret: number,
  press?: MouseEvent,
): Promise<string | null> {
  const { dialogs, sheet } = app
  const box = inp(start, { 'aria-label': title })
  const pointing = new Pointing(app, box, options)
  box.addEventListener('input', () => pointing.typed())
  const unfold = dialogs.fold(pointing)
  const release = onlyPoint()
  const buttons = [{ label: 'OK', primary: true, value: true }]
  const { promise, dlg, close } = dialogs.modal(title, el('div', { class: 'folded' }, box), buttons, { nomask: true })
  dlg.parentElement?.classList.add('pointing')
  if (options.formula) {
    // A formula goes on where its caret was.
    box.focus()
    box.setSelectionRange(caret, caret)
  }
  if (press) {
    pointing.onEnd = () => close(true)
    app.grid.canvas.dispatchEvent(new MouseEvent('mousedown', press))
  }
  const isDone = (await promise) === true
  release()
  unfold()
  const home = app.wb.sheetByUid(sheet.uid)
  if (home && home !== app.sheet) app.activateSheet(home)
  app.grid.invalidate()
  return isDone ? box.value : null
}

/**
 * A text box for a reference and its button, as one element, and the box. The title of the folded dialog is the
 * field's label unless another is given.
 */
export function refPicker(
  app: App,
  value = '',
  options: ReferenceOptions & { title?: string } = {},
): [HTMLElement, HTMLInputElement] {
  const box = inp(value)
  const pick = async (press?: MouseEvent): Promise<void> => {
    const label = box.labels?.[0]?.textContent?.replace(/:$/, '')
    const caret = box.selectionEnd ?? box.value.length
    const text = await pointAtCells(app, options.title ?? (label || 'Select Cells'), box.value, options, caret, press)
    if (text !== null && text !== box.value) {
      box.value = text
      for (const change of ['input', 'change']) box.dispatchEvent(new Event(change, { bubbles: true }))
    }
    box.focus()
  }
  // While the caret is in the box, a press on the cells behind the dialog points at them, and one on a
  // sheet's tab leads to the cells there.
  const pressBehind = (event: MouseEvent): void => {
    const [front, behind] = document.elementsFromPoint(event.clientX, event.clientY)
    const isTab = behind?.closest('#sheetTabs [role=tab]') != null
    if (event.button !== 0 || !(behind === app.grid.canvas || isTab) || !front?.contains(box)) return
    event.preventDefault()
    void pick(isTab ? undefined : event)
    if (isTab) behind?.dispatchEvent(new MouseEvent('mousedown', event))
  }
  // The "=" that stands there already is one that people type, too.
  const dropSecondSign = (): void => {
    if (!box.value.startsWith('==')) return
    const caret = Math.max(1, (box.selectionStart ?? 1) - 1)
    box.value = box.value.slice(1)
    box.setSelectionRange(caret, caret)
  }
  if (options.formula) box.addEventListener('input', dropSecondSign)
  box.addEventListener('focus', () => addEventListener('mousedown', pressBehind))
  box.addEventListener('blur', () => removeEventListener('mousedown', pressBehind))
  // Tab passes it by: after a typed reference comes the next field.
  const fold = button('', () => void pick(), {
    class: 'tool',
    tabindex: '-1',
    title: 'Select the cells on the sheet',
    html: icon('selectCells'),
  })
  return [el('div', { class: 'refPicker' }, box, fold), box]
}
