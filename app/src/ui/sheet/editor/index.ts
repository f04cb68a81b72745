// The editor of one cell's text, in a box over the cell or in the formula bar; both boxes always hold the
// same text. It decides what text a cell offers and hands the finished text to the window, which may refuse
// it: then the edit stays open as it was.
//
// While an edit is open the keyboard belongs to its box: code that gives the focus back to the grid, such as
// a dialog that closes, gives it to the edited text.
import { shownCell } from '../../../engine/core/rects.ts'
import { followedWords } from '../../../engine/edit/words.ts'
import type { Style, WordFormats } from '../../../engine/types.ts'
import type { CellAt, CellPos } from '../../../engine/workbook/selection.ts'
import { EMPTY_STYLE } from '../../../engine/workbook/style.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { byId, el } from '../../widgets/index.ts'
import type { Candidate } from './candidates.ts'
import { CellBox, setDirection } from './cell-box.ts'
import { EditHistory } from './edit-history.ts'
import { editText } from './edit-text.ts'
import { cycleAbsolute, isFormula, type TableFragment, type Word, wordAround } from './formula-text.ts'
import { composeOnGrid, endComposing, focusText } from './input-method.ts'
import { keyAction } from './keys.ts'
import { markedLetters } from './marked-letters.ts'
import { pointing } from './pointing.ts'
import { ReferenceColors } from './reference-colors.ts'
import type { EditedReference } from './references.ts'
import { suggestions } from './suggestions.ts'

export interface BeginOptions {
  /** In "enter" mode arrow keys leave the cell, in "edit" mode they move the caret. */
  mode?: 'enter' | 'edit'
  /** Text to start with instead of the cell's own. */
  initial?: string
  /** Edits in the formula bar. */
  inBar?: boolean
  /** Edits this text instead of the cell's, in the formula bar. */
  other?: BarText
}

/** A text besides those of cells that the formula bar shows: the text of a shape, a chart's title. */
export interface BarText {
  text: string
  /** Takes what was typed; false when that can't be, and the user has been told. */
  store: (text: string) => boolean
}

export interface CommitOptions {
  /** Ctrl+Shift+Enter. */
  array?: boolean
  /** Ctrl+Enter: the text goes into every selected cell. */
  fillSelection?: boolean
  /** The text was chosen from a list: it is no formula, whatever it begins with. */
  picked?: boolean
  /** The number format that it had there, for a cell without one. */
  numFmt?: string | undefined
  /** The user was warned of the entry, and keeps it. */
  isAgreed?: boolean
}

/** A reference that is being pointed at: where it stands in the text, and the rectangle's fixed corner. */
interface Pointing {
  start: number
  end: number
  anchor: CellPos
}

/** A refused entry. */
interface Refused {
  options: CommitOptions
  /** What was to follow it. */
  then: (() => void) | undefined
  mode: 'enter' | 'edit'
  /** The key that was pressed last replaces all of it. */
  isReplaced: boolean
  /** The entry after it belongs to another column. */
  isAcross: boolean
}

export type { EditedReference }

export class Editor {
  readonly app: App
  /** The box over the cell. */
  readonly ta: HTMLTextAreaElement
  /** The box of the formula bar. */
  readonly fx: HTMLTextAreaElement
  /** The list of completions and the tip with a function's arguments. */
  readonly ac: HTMLElement
  readonly tip: HTMLElement
  /** An edit is open. */
  active = false
  mode: 'enter' | 'edit' = 'enter'
  /** The formula bar is the box in use. */
  inBar = false
  /** The cell being edited. Its sheet is named by number, because undo replaces sheets. */
  home: CellAt = { uid: 0, r: 0, c: 0 }
  /** The cell's own text when the edit began. */
  original = ''
  /** Formats of single words in the text, and what they were when the edit began; null without any. */
  words: WordFormats | null = null
  wordsBefore: WordFormats | null = null
  /** What is edited in the place of the cell, from which references are pointed at all the same. */
  private other: BarText | null = null
  /** References of the formula text in order of appearance; null when it is no formula. */
  refs: EditedReference[] | null = null
  /** The rectangle pointed at last. */
  pointRange: EditedReference | null = null
  point: Pointing | null = null
  /** Moving corner of the rectangle being pointed at. */
  cursor: CellPos = { r: 0, c: 0 }
  /** Offered completions, the highlighted one, and what it completes. */
  acItems: Candidate[] = []
  acIdx = 0
  acWord: Word | TableFragment | null = null
  readonly cellBox: CellBox
  /** Colours the references of the text in each box. */
  readonly colored: readonly ReferenceColors[]
  private readonly history = new EditHistory()
  private whenClosed: (() => void)[] = []
  /** The text is being stored: a change that this makes does not wait for the edit to end. */
  private storing = false
  /** How the text was to be stored that was refused last, until it changes. */
  private refused: Refused | null = null

  constructor(app: App) {
    this.app = app
    this.ta = byId<HTMLTextAreaElement>('cellEditor')
    this.fx = byId<HTMLTextAreaElement>('fxInput')
    this.ac = el('div', { id: 'autoComplete', role: 'listbox', 'aria-label': 'Suggestions', hidden: true })
    this.tip = el('div', { id: 'fnTip', role: 'tooltip', hidden: true })
    app.grid.wrap.append(this.ac, this.tip)
    this.cellBox = new CellBox(this.ta, app.grid)
    this.colored = [new ReferenceColors(this.ta), new ReferenceColors(this.fx)]
    for (const box of [this.ta, this.fx]) {
      this.listen(box)
      box.ariaAutoComplete = 'list'
      box.setAttribute('aria-controls', this.ac.id)
    }
    // A cell that may not be changed, or a drawing without a text, leaves the formula bar without an edit.
    this.fx.addEventListener('beforeinput', event => {
      if (this.active) {
        // "=" before anything else ties a title or shape to a cell, whose text comes in place of its own.
        if (this.other && event.data?.startsWith('=') && this.text === this.original) this.fx.select()
        return
      }
      event.preventDefault()
      app.refusesCells()
    })
    composeOnGrid(app)
    app.grid.canvas.addEventListener('focus', () => {
      if (this.active) this.focus()
    })
  }

  private listen(box: HTMLTextAreaElement): void {
    box.addEventListener('input', () => this.onInput(box))
    box.addEventListener('keydown', event => this.onKey(event, box))
    box.addEventListener('keyup', event => {
      if (/^(?:ArrowLeft|ArrowRight|Home|End)$/.test(event.key)) this.updateTip()
    })
    box.addEventListener('click', () => {
      this.endPoint()
      this.updateTip()
    })
    box.addEventListener('dblclick', () => this.selectWord(box))
    box.addEventListener('focus', () => {
      if (this.active) this.inBar = box === this.fx
      else if (box === this.fx) this.beginInBar()
    })
  }

  /** Edits what the formula bar shows, unless that can only be copied. */
  private beginInBar(): void {
    const { app, fx } = this
    const other = app.hasSelectedDrawing() ? app.drawingText() : undefined
    if (other === null || (!other && app.isReadOnlyCell())) return
    // A press puts the caret where the text is seen, so the text must not scroll away under it.
    const { scrollLeft, scrollTop } = fx
    this.begin({ mode: 'edit', inBar: true, ...(other && { other }) })
    if (fx.matches(':active')) Object.assign(fx, { scrollLeft, scrollTop })
  }

  /** Browsers end the words of a formula at "$" and ".". */
  private selectWord(box: HTMLTextAreaElement): void {
    if (!this.isFormula()) return
    const { start, end } = wordAround(box.value, box.selectionStart, box.selectionEnd)
    box.setSelectionRange(start, end)
  }

  /** The box being typed into. */
  get input(): HTMLTextAreaElement {
    return this.inBar ? this.fx : this.ta
  }
  get text(): string {
    return this.input.value
  }
  focus(): void {
    this.input.focus({ preventScroll: true })
  }
  /** Resolves when no edit is open: what must not cut into half-typed text waits for it. */
  closed(): Promise<void> {
    return this.active ? new Promise(resolve => this.whenClosed.push(resolve)) : Promise.resolve()
  }

  // ---- opening and closing ----

  /** The text that editing a cell of the active sheet starts from. */
  editText(r: number, c: number): string {
    return editText(this.app.sheet, r, c)
  }

  /** The text that the open edit of a cell started from; null when that cell is not being edited. */
  originalOf({ uid, r, c }: CellAt): string | null {
    const { active, other, home, original } = this
    return active && !other && home.uid === uid && home.r === r && home.c === c ? original : null
  }
  /** Whether the open edit of a cell ends with the text that it started from, so that nothing is to be stored. */
  isUnchanged(home: CellAt, text: string, { fillSelection = false, array = false }: CommitOptions = {}): boolean {
    return !fillSelection && !array && text === this.originalOf(home) && this.words === this.wordsBefore
  }

  /** Opens an edit of the active cell; false when the cell may not be changed. An open edit must be closed before. */
  begin({ mode = 'enter', initial, inBar = false, other }: BeginOptions = {}): boolean {
    const { app, ta, fx } = this
    const { r, c } = app.sel.active
    // The formula bar shows what it changes.
    if (!other && !inBar && app.refusesHidden()) return false
    if (!other && app.isReadOnlyCell(r, c)) {
      app.protectedWarning(initial !== undefined)
      return false
    }
    this.active = true
    this.mode = mode
    this.inBar = inBar
    this.point = null
    this.pointRange = null
    this.home = { uid: app.sheet.uid, r, c }
    this.other = other ?? null
    this.original = other ? other.text : this.editText(r, c)
    this.takeWords(initial === undefined && !other)
    const text = initial ?? this.original
    for (const box of [ta, fx]) if (box.value !== text) box.value = text
    this.cellBox.useStyle(app.sheet.getStyle(r, c))
    if (!inBar) app.grid.scrollIntoView(r, c)
    this.reposition()
    focusText(this.input)
    this.input.setSelectionRange(text.length, text.length)
    this.history.begin({ text, start: text.length, end: text.length, words: this.words })
    this.onInput(this.input, true)
    this.showCaret()
    this.showMode()
    this.enableButtons(true)
    app.grid.invalidate()
    return true
  }

  /** Hands the text over; false when it was refused and the edit stays open. `then` follows once it is stored. */
  commit(options: CommitOptions = {}, then?: () => void): boolean {
    if (!this.active || this.storing) return true
    const { app, home } = this
    this.goHome()
    this.storing = true
    let stored: boolean
    try {
      stored = this.other ? this.other.store(this.text) : app.commitEdit(home, this.text, options)
    } finally {
      this.storing = false
    }
    if (!stored) {
      this.refused = { options, then, mode: this.mode, isReplaced: false, isAcross: false }
      this.markRefused()
      return false
    }
    this.end()
    app.refreshUI()
    then?.()
    return true
  }
  /** Whether the text was refused and nothing was typed since. */
  get isRefused(): boolean {
    return this.active && this.refused !== null && !this.refused.isReplaced
  }
  /** Stores the entry after all that was refused with a question. */
  commitAnyway(): void {
    if (this.active && this.refused) this.commit({ ...this.refused.options, isAgreed: true }, this.refused.then)
  }

  /**
   * Selects a text that was refused: a person who types on means the next entry, which takes its place. Arrow keys lead
   * into the text, to correct it. A formula that is being corrected keeps its caret.
   */
  private markRefused(): void {
    if (!this.app.dialogs.anyOpen) this.focus()
    if (this.mode === 'edit' && this.isFormula()) return
    this.input.select()
    this.mode = 'edit'
    this.point = null
    this.showMode()
  }
  /** Whether all of the text is selected. */
  private isMarked({ selectionStart, selectionEnd, value }: HTMLTextAreaElement): boolean {
    return selectionStart === 0 && selectionEnd === value.length
  }
  /** An entry that took the place of a refused one is like any other: arrow keys end it. */
  private typedAfterRefusal(): void {
    const { refused } = this
    this.refused = null
    if (!refused?.isReplaced) return
    this.mode = refused.mode
    this.showMode()
  }

  /**
   * Stores the text and goes on from its cell, with `isAcross` to another column; what else was edited stays selected.
   */
  commitAndGo(go: () => void, isAcross = false): void {
    this.commit({}, this.other === null ? go : undefined)
    if (this.refused) this.refused.isAcross = isAcross
  }
  /**
   * Makes way for entries that are typed already after a refused one. A formula stays in its cell as a
   * text, to be corrected later: it may be long, and those below it were meant for their own cells.
   * Another text of a row is given up.
   */
  leaveRefused(): void {
    const { active, refused, home, app } = this
    if (!active || !refused) return
    const mayStay = this.other === null && !refused.options.picked && !app.validationFor(home.r, home.c)
    if (mayStay && app.hasMistake(this.text)) {
      this.commit({ picked: true }, refused.then)
      return
    }
    if (!refused.isAcross) return
    this.cancel()
    refused.then?.()
  }

  /** Ends the edit without storing. */
  cancel(): void {
    this.end()
    this.app.refreshUI()
  }

  /** Closes the edit. */
  end(): void {
    const { app } = this
    this.active = false
    this.refused = null
    this.other = null
    this.point = null
    this.pointRange = null
    this.refs = null
    this.ta.hidden = true
    for (const colors of this.colored) colors.show([])
    this.hideAC()
    this.hideTip()
    this.enableButtons(false)
    this.goHome()
    app.setMode('Ready')
    endComposing(app.grid.canvas)
    app.grid.canvas.focus()
    this.fx.scrollTo(0, 0)
    app.grid.invalidate()
    for (const resolve of this.whenClosed.splice(0)) resolve()
  }

  /** Shows the sheet of the edited cell again, after pointing at another one. */
  private goHome(): void {
    const { app, home } = this
    const sheet = app.wb.sheetByUid(home.uid)
    if (sheet && sheet.uid !== app.sheet.uid) app.activateSheet(sheet, true)
  }
  private enableButtons(on: boolean): void {
    for (const id of ['fxCancel', 'fxEnter']) byId<HTMLButtonElement>(id).disabled = !on
  }
  showMode(): void {
    this.app.setMode(this.mode === 'enter' ? 'Enter' : 'Edit')
  }
  /** Changes between leaving the cell and moving the caret with the arrow keys. */
  switchMode(): void {
    this.mode = this.mode === 'enter' ? 'edit' : 'enter'
    this.point = null
    this.showMode()
  }

  // ---- the boxes ----

  /** Places the box over its cell and sizes it for its text; the grid calls it after every paint. */
  reposition(): void {
    if (!this.active) return
    const { app, ta, home } = this
    const { grid, sheet } = app
    if (this.other || sheet.uid !== home.uid) {
      this.leaveCell()
      return
    }
    ta.hidden = false
    const { r1, c1, r2, c2 } = shownCell(sheet, home.r, home.c)
    if (!this.cellBox.place(r1, c1, grid.rectOf(r1, c1, r2, c2))) return
    for (const colors of this.colored) colors.place()
    this.placePopups()
  }

  /** While another sheet is shown, the text goes on in the formula bar. */
  private leaveCell(): void {
    const { ta, fx } = this
    if (ta.hidden) return
    const { selectionStart, selectionEnd } = ta
    ta.hidden = true
    for (const colors of this.colored) colors.place()
    if (this.inBar) return
    fx.setSelectionRange(selectionStart, selectionEnd)
    fx.focus()
    this.updateTip()
  }

  /** Gives the other box the text of this one. */
  sync(box: HTMLTextAreaElement): void {
    const other = box === this.ta ? this.fx : this.ta
    if (other.value !== box.value) other.value = box.value
  }

  /** Scrolls to a caret at the end of the text: browsers do that only for what is typed. */
  showCaret(): void {
    const { input } = this
    if (input.selectionEnd < input.value.length) return
    input.scrollLeft = input.scrollWidth
    input.scrollTop = input.scrollHeight
  }

  /** Typing goes on at the cell, wherever the sheet was scrolled; in a formula the next reference may be there. */
  private typed(): void {
    const { app, home, inBar } = this
    this.endPoint()
    if (!inBar && !this.isFormula() && app.sheet.uid === home.uid) app.grid.scrollIntoView(home.r, home.c)
  }

  /** Takes note of a changed text. */
  onInput(box: HTMLTextAreaElement, initial = false): void {
    if (!this.active) return
    // Lines that end in a word processor come with this character.
    if (box.value.includes('\v')) {
      const { selectionEnd } = box
      box.value = box.value.replaceAll('\v', '\n')
      box.setSelectionRange(selectionEnd, selectionEnd)
    }
    this.sync(box)
    for (const one of [this.ta, this.fx]) setDirection(one)
    this.words &&= followedWords(this.words, box.value)
    this.remember()
    if (!initial) this.typed()
    if (this.refused) this.typedAfterRefusal()
    this.reposition()
    this.computeRefs()
    this.updateAC()
    this.updateTip()
    this.app.grid.invalidate()
  }

  onKey(event: KeyboardEvent, box: HTMLTextAreaElement): void {
    // Keys that an input method is using belong to it: its Enter accepts a word, not the cell.
    if (event.isComposing || event.keyCode === 229) return
    if (this.refused) this.refused.isReplaced = this.isMarked(box)
    const act = keyAction(this, event, box)
    if (!act) return
    event.preventDefault()
    act()
  }

  /** Puts a text in the place of what is selected in a box, where typing goes on. */
  replaceSelection(box: HTMLTextAreaElement, text: string): void {
    // Browsers lose the caret of a text that changes without having the keyboard.
    if (!box.matches(':focus')) focusText(box)
    box.setRangeText(text, box.selectionStart, box.selectionEnd, 'end')
    this.onInput(box)
    this.showCaret()
  }

  /**
   * Moves the "$" signs of the address at the caret on, or of all that are selected or being pointed at: A1, $A$1, A$1,
   * $A1.
   */
  toggleAbsolute(box: HTMLTextAreaElement): void {
    const { point } = this
    const { start, end } = point ?? { start: box.selectionStart, end: box.selectionEnd }
    const cycled = cycleAbsolute(box.value, start, end)
    if (!cycled) return
    box.value = cycled.text
    if (point) point.end = cycled.end
    box.setSelectionRange(point ? cycled.end : cycled.start, cycled.end)
    this.onInput(box, point !== null)
  }

  /** Notes the text for undoing; `again` when a reference was only moved on to other cells. */
  remember(again = false): void {
    const { value: text, selectionStart: start, selectionEnd: end } = this.input
    this.history.add({ text, start, end, words: this.words }, again)
  }
  /** Undoes (-1) or redoes (1) a change of the text. */
  stepHistory(by: 1 | -1): void {
    const { input } = this
    const found = this.history.step(by)
    if (!found) return
    input.value = found.text
    this.words = found.words ?? null
    input.setSelectionRange(found.start, found.end)
    this.onInput(input)
    this.showCaret()
  }

  isFormula(): boolean {
    return isFormula(this.text)
  }
  /** Whether the text is that of a cell. */
  isOfCell(): boolean {
    return this.other === null
  }
  /** The format of the edited cell. */
  ownStyle(): Style {
    const { uid, r, c } = this.home
    return this.app.wb.sheetByUid(uid)?.getStyle(r, c) ?? EMPTY_STYLE
  }
}

extend(Editor, suggestions)
extend(Editor, pointing)
extend(Editor, markedLetters)
