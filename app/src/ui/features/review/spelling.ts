// The spelling check: stops at each word that is not in the dictionary and asks what to do with it.
import { KEY } from '../../../engine/core/index.ts'
import { obstacleTo } from '../../../engine/edit/obstacles.ts'
import { replaceStretch } from '../../../engine/edit/words.ts'
import { changedLike, dictionaryForm, isSpelledWell, wordsIn } from '../../../engine/review/spelling.ts'
import type { WordList } from '../../../engine/review/word-list.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, inp, labelOf, listBox, ownKeys, remark, stack, withButtons } from '../../widgets/dialogs.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { el } from '../../widgets/index.ts'
import { cellsOf } from '../../window/undo/index.ts'

interface Finding {
  r: number
  c: number
  /** The cell's text at the time. */
  text: string
  word: string
  at: number
}

const isOneCell = ({ r1, c1, r2, c2 }: Rect, sheet: Sheet): boolean => {
  const merged = sheet.mergeAt(r1, c1)
  return (r1 === r2 && c1 === c2) || (merged !== null && merged.r2 === r2 && merged.c2 === c2)
}

/** The cells with typed text in a rectangle, row by row. */
function textCells(sheet: Sheet, { r1, c1, r2, c2 }: Rect): { r: number; c: number }[] {
  const found: { r: number; c: number; key: number }[] = []
  sheet.cells.each(({ r, c, formula, value }) => {
    const isInside = r >= r1 && r <= r2 && c >= c1 && c <= c2
    if (isInside && !formula && typeof value === 'string' && value !== '') found.push({ r, c, key: KEY(r, c) })
  })
  return found.sort((a, b) => a.key - b.key)
}

/** One walk through some cells. */
class SpellCheck {
  private readonly app: App
  private readonly list: WordList
  private readonly uid: number
  private readonly cells: readonly { r: number; c: number }[]
  private i = 0
  private from = 0
  /** Words that were looked up and are fine, and those to pass over, in small letters. */
  private readonly known = new Set<string>()
  private readonly ignored: Set<string>
  private readonly changes = new Map<string, { from: string; to: string }>()
  /** The user was told that a cell is locked: once is enough. */
  private wasRefused = false

  constructor(app: App, list: WordList, cells: readonly { r: number; c: number }[]) {
    this.app = app
    this.list = list
    this.uid = app.sheet.uid
    this.cells = cells
    this.ignored = new Set(app.ownWords())
  }

  private isFine(word: string): boolean {
    if (this.known.has(word)) return true
    const isFine = isSpelledWell(this.list, word, form => this.ignored.has(form))
    if (isFine) this.known.add(word)
    return isFine
  }

  /** The next word to ask about; null at the end. */
  next(): Finding | null {
    for (; this.i < this.cells.length; this.i++, this.from = 0) {
      const { r, c } = this.cells[this.i]!
      const found = this.nextIn(r, c)
      if (found) return found
    }
    return null
  }
  private nextIn(r: number, c: number): Finding | null {
    for (;;) {
      const sheet = this.app.wb.sheetByUid(this.uid)
      const cell = sheet?.getCell(r, c)
      const text = cell && !cell.formula ? cell.value : null
      if (typeof text !== 'string') return null
      let wasChanged = false
      for (const { word, at, isPart } of wordsIn(text, this.from)) {
        if (this.isFine(word)) continue
        const change = isPart ? undefined : this.changes.get(word.toLowerCase())
        const found = { r, c, text, word, at }
        this.from = at + word.length
        if (!change) return found
        this.replace(found, changedLike(word, change))
        wasChanged = true
        break
      }
      if (!wasChanged) return null
    }
  }

  /** Replaces a word where it was found and goes on behind it. */
  replace({ r, c, word, at }: Finding, by: string): void {
    const { app } = this
    const sheet = app.wb.sheetByUid(this.uid)
    if (!sheet) return
    const scope = cellsOf(sheet, [{ r1: r, c1: c, r2: r, c2: c }])
    const isRefused = app.readOnly !== null || obstacleTo(app.wb, scope.changes ?? []) !== null
    if (isRefused && this.wasRefused) return
    const isDone = app.act('Spelling', scope, () => replaceStretch(sheet, r, c, at, at + word.length, by))
    if (isDone) this.from = at + by.length
    else this.wasRefused = true
  }
  replaceAll(found: Finding, by: string): void {
    this.changes.set(found.word.toLowerCase(), { from: found.word, to: by })
    this.replace(found, by)
  }
  ignoreAll({ word }: Finding): void {
    this.ignored.add(dictionaryForm(word))
  }
}

/** The cells to check, in the order of the walk: all of the sheet from the active cell on, or those selected. */
function cellsToCheck(app: App, isWhole: boolean): { r: number; c: number }[] {
  const { sheet, sel } = app
  if (!isWhole) return textCells(sheet, app.clipRange(app.range))
  const { r2, c2 } = sheet.usedBounds()
  const cells = textCells(sheet, { r1: 0, c1: 0, r2, c2 })
  const start = cells.findIndex(({ r, c }) => KEY(r, c) >= KEY(sel.active.r, sel.active.c))
  return start < 0 ? cells : [...cells.slice(start), ...cells.slice(0, start)]
}

/** The dialog goes from finding to finding and closes behind the last one. */
function askAbout(app: App, list: WordList, check: SpellCheck, first: Finding): void {
  let found = first
  const text = el('div', { class: 'spellText', tabindex: 0, role: 'textbox', 'aria-readonly': 'true' })
  const offers = listBox([], null, 6, { 'aria-label': 'Suggestions' })
  const by = inp()

  const show = (next: Finding): void => {
    found = next
    const { r, c, word, at } = next
    app.selectCell(r, c)
    app.grid.scrollIntoView(r, c)
    const marked = el('b', { class: 'misspelled' }, word)
    text.replaceChildren(next.text.slice(0, at), marked, next.text.slice(at + word.length))
    marked.scrollIntoView({ block: 'nearest' })
    const words = list.suggestionsFor(word)
    offers.replaceChildren(
      ...(words.length > 0 ? words : ['(No suggestions)']).map(offer =>
        el('option', { value: offer, disabled: words.length === 0 }, offer),
      ),
    )
    offers.selectedIndex = words.length > 0 ? 0 : -1
    by.value = words[0] ?? word
  }
  const goOn = (): void => {
    const next = check.next()
    if (next) {
      show(next)
      return
    }
    dialog.close(null)
    void app.dialogs.alert('The spelling check is complete.', 'Spelling')
  }
  const then = (does: () => void) => (): void => {
    does()
    goOn()
  }
  const change = (does: () => void) => (): void => {
    if (by.value !== '') then(does)()
  }
  const changeOnce = change(() => check.replace(found, by.value))
  offers.addEventListener('change', () => {
    by.value = offers.value
  })
  offers.addEventListener('dblclick', changeOnce)
  for (const field of [offers, by]) {
    ownKeys(field, ({ key }) => {
      if (key === 'Enter') changeOnce()
      return key === 'Enter'
    })
  }

  const body = stack(
    labelOf(text, 'Not in Dictionary:'),
    withButtons(
      text,
      button(
        'Ignore Once',
        then(() => {}),
      ),
      button(
        'Ignore All',
        then(() => check.ignoreAll(found)),
      ),
      button(
        'Add to Dictionary',
        then(() => {
          check.ignoreAll(found)
          app.addOwnWord(found.word)
        }),
      ),
    ),
    labelOf(offers, 'Suggestions:'),
    withButtons(
      stack(offers, labelOf(by, 'Change to:'), by),
      button('Change', changeOnce),
      button(
        'Change All',
        change(() => check.replaceAll(found, by.value)),
      ),
    ),
    remark('Dictionary language: English'),
  )
  const dialog = app.dialogs.modal('Spelling: English', body, [{ label: 'Cancel' }], { width: 520 })
  show(first)
}

const operations = {
  /** Checks the selected cells, or all of the sheet from the active cell on. */
  async spelling(this: App): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    const list = await keysWaitFor(this.loadWords())
    const { dialogs, sheet, range } = this
    if (!list) {
      void dialogs.alert('The dictionary could not be loaded.')
      return
    }
    if (sheet.usedBounds().r2 < 0) {
      void dialogs.alert('There is nothing to check on this sheet.')
      return
    }
    const isWhole = isOneCell(range, sheet)
    const check = new SpellCheck(this, list, cellsToCheck(this, isWhole))
    const first = check.next()
    if (first) askAbout(this, list, check, first)
    else {
      const part = isWhole ? 'entire sheet' : 'selected cells'
      void dialogs.alert(`The spelling check is complete for the ${part}.`, 'Spelling')
    }
  },
}
type Spelling = typeof operations
declare module '../../app.ts' {
  interface App extends Spelling {}
}

export function installSpelling(app: typeof App): void {
  extend(app, operations)
}
