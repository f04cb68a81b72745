// The two popups under a formula that is typed: the list of what the word at the caret may become, and
// the tip with the arguments of the function around the caret.

import { CATALOG, signature, sigOf } from '../../../engine/functions/catalog/index.ts'
import { print } from '../../../engine/parser/index.ts'
import { icon } from '../../widgets/icons/index.ts'
import { $$, el, esc } from '../../widgets/index.ts'
import { say } from '../../widgets/spoken.ts'
import { acceptedText, type Candidate, fragmentTable, tableCandidates, wordCandidates } from './candidates.ts'
import {
  callAround,
  type OpenCall,
  parametersIn,
  type TableFragment,
  tableFragment,
  type Word,
  wordBefore,
} from './formula-text.ts'
import type { Editor } from './index.ts'

const ICONS: { readonly [kind in Candidate['kind']]: string } = {
  fn: 'fx',
  name: 'nameMgr',
  table: 'table',
  col: 'table',
  item: 'table',
}

/** Pixels between a box and its popup, and between the list and the tip beside it. */
const GAP = 2
const BESIDE = 6

const operations = {
  /** The name being typed at the caret, or null. */
  currentWord(this: Editor): Word | null {
    return wordBefore(this.text, this.input.selectionStart)
  },

  /** Offers columns and parts when the caret is in a table's brackets; false when it is not. */
  tableAC(this: Editor): boolean {
    const { app, text, input, home } = this
    const fragment = this.point ? null : tableFragment(text, input.selectionStart)
    const table = fragment && fragmentTable(app.wb, fragment, home)
    if (!table) return false
    this.showAC(tableCandidates(table, fragment), fragment)
    return true
  },

  /** Brings the list in line with the text. */
  updateAC(this: Editor): void {
    if (!this.app.options.autoComplete) {
      this.hideAC()
      return
    }
    if (this.tableAC()) return
    const word = this.point ? null : this.currentWord()
    const { wb, sheet } = this.app
    this.showAC(word ? wordCandidates(wb, word.word, wb.sheetByUid(this.home.uid) ?? sheet) : [], word)
    if (!this.ac.hidden) this.showACTip()
  },

  /** Shows the list with the first item highlighted; without items it closes. */
  showAC(this: Editor, items: Candidate[], completes: Word | TableFragment | null): void {
    this.hideAC()
    if (items.length === 0) return
    this.acItems = items
    this.acWord = completes
    this.ac.replaceChildren(
      ...items.map(({ name, kind }, i) =>
        el(
          'div',
          {
            role: 'option',
            id: `suggestion${i}`,
            'aria-selected': String(i === 0),
            // The press must not take the focus from the text.
            onMousedown: (event: MouseEvent) => {
              event.preventDefault()
              this.acIdx = i
              this.acceptAC()
            },
          },
          el('span', { html: icon(ICONS[kind], 'fx') }),
          name,
        ),
      ),
    )
    this.ac.hidden = false
    this.ac.scrollTop = 0
    this.markSuggestion()
    this.positionPopup(this.ac)
    if (!this.tip.hidden) this.placeTipBeside()
  },

  /** Tells screen readers which item is highlighted; the keyboard stays in the text. */
  markSuggestion(this: Editor): void {
    for (const box of [this.ta, this.fx]) {
      const isOpen = !this.ac.hidden && box === this.input
      if (isOpen) box.setAttribute('aria-activedescendant', `suggestion${this.acIdx}`)
      else box.removeAttribute('aria-activedescendant')
    }
  },

  hideAC(this: Editor): void {
    const wasOpen = !this.ac.hidden
    this.ac.hidden = true
    this.acItems = []
    this.acIdx = 0
    this.acWord = null
    if (wasOpen) this.markSuggestion()
  },

  /** Highlights the next (1) or previous (-1) item; after the last comes the first. */
  stepAC(this: Editor, step: 1 | -1): void {
    const rows = $$('[role=option]', this.ac)
    this.acIdx = (this.acIdx + step + rows.length) % rows.length
    rows.forEach((row, i) => {
      row.setAttribute('aria-selected', String(i === this.acIdx))
    })
    rows[this.acIdx]?.scrollIntoView({ block: 'nearest' })
    this.markSuggestion()
    this.showACTip()
  },

  /** Whether the highlighted item says more than what is typed: a name may stand there in full already. */
  completesAC(this: Editor): boolean {
    const { input, acWord } = this
    const item = this.acItems[this.acIdx]
    if (!item || !acWord) return false
    const typed = input.value.slice(acWord.start, input.selectionStart)
    return typed.toUpperCase() !== acceptedText(item, 'part' in acWord ? acWord : null).toUpperCase()
  },

  /** Writes the highlighted item in the place of what it completes. */
  acceptAC(this: Editor): void {
    const { input, acWord } = this
    const item = this.acItems[this.acIdx]
    if (!item || !acWord) return
    const text = acceptedText(item, 'part' in acWord ? acWord : null)
    input.setRangeText(text, acWord.start, input.selectionStart, 'end')
    this.hideAC()
    this.onInput(input)
    this.showCaret()
  },

  /** Describes the highlighted function beside the list. */
  showACTip(this: Editor): void {
    const item = this.acItems[this.acIdx]
    if (item?.kind !== 'fn') return
    const markup = sigOf(item.name)
    const purpose = CATALOG.get(item.name)?.desc
    if (markup === null) this.hideTip()
    else this.showTip(markup + (purpose ? `<div class="purpose">${esc(purpose)}</div>` : ''), true)
  },

  /** Shows the arguments of the function around the caret, the present one in bold. */
  updateTip(this: Editor): void {
    if (!this.ac.hidden) return
    const { active, text, input } = this
    const call = active && text.startsWith('=') ? callAround(text, input.selectionStart) : null
    const markup = call && (sigOf(call.name, call.argument) ?? this.ownSignature(call))
    if (markup) this.showTip(markup)
    else this.hideTip()
  },
  /** Name and arguments of a function that the formula or a defined name makes with LAMBDA; null for anything else. */
  ownSignature(this: Editor, { name, argument, start }: OpenCall): string | null {
    const { text, app, home } = this
    const written = text.slice(start, start + name.length)
    const inside = parametersIn(text, name)
    if (inside) return signature(written, inside, argument)
    const defined = app.wb.getName(name, app.wb.sheetByUid(home.uid))
    if (defined?.ast.t !== 'fn' || defined.ast.name !== 'LAMBDA') return null
    const parameters = defined.ast.args.slice(0, -1).map(arg => print(arg).trim())
    const comment = defined.comment ? `<div class="purpose">${esc(defined.comment)}</div>` : ''
    return signature(defined.name, parameters, argument) + comment
  },

  showTip(this: Editor, markup: string, besideList = false): void {
    const { tip, ac } = this
    tip.innerHTML = markup
    tip.hidden = false
    say(this.app, tip.textContent)
    if (besideList && !ac.hidden) this.placeTipBeside()
    else this.positionPopup(tip)
  },
  /** Puts the tip to the right of the list, or to the left where the grid ends. */
  placeTipBeside(this: Editor): void {
    const { tip, ac } = this
    // Measured where nothing narrows it.
    Object.assign(tip.style, { left: '0', maxHeight: '' })
    const right = ac.offsetLeft + ac.offsetWidth + BESIDE
    const left = ac.offsetLeft - BESIDE - tip.offsetWidth
    const fits = right + tip.offsetWidth <= this.app.grid.wrap.clientWidth
    Object.assign(tip.style, {
      left: `${fits || left < 0 ? right : left}px`,
      top: ac.style.top,
      visibility: ac.style.visibility,
    })
  },
  /** Has the open popups stay with their box while the sheet scrolls. */
  placePopups(this: Editor): void {
    const { ac, tip } = this
    if (!ac.hidden) this.positionPopup(ac)
    if (tip.hidden) return
    if (ac.hidden) this.positionPopup(tip)
    else this.placeTipBeside()
  },
  hideTip(this: Editor): void {
    this.tip.hidden = true
  },

  /** Places a popup under the box in use, or above it where there is more room; a long one scrolls. */
  positionPopup(this: Editor, popup: HTMLElement): void {
    const area = this.app.grid.wrap.getBoundingClientRect()
    const box = this.input.getBoundingClientRect()
    popup.style.maxHeight = ''
    const below = Math.max(0, box.bottom - area.top + GAP)
    const roomBelow = area.height - below
    const roomAbove = box.top - area.top - GAP
    const isBelow = popup.offsetHeight <= roomBelow || roomBelow >= roomAbove
    const room = isBelow ? roomBelow : roomAbove
    if (popup.offsetHeight > room) popup.style.maxHeight = `${room}px`
    const left = Math.max(0, Math.min(box.left - area.left, area.width - popup.offsetWidth))
    const top = isBelow ? below : roomAbove - popup.offsetHeight
    const visibility = this.inBar || this.cellBox.isInSight ? '' : 'hidden'
    Object.assign(popup.style, { left: `${left}px`, top: `${top}px`, visibility })
  },
}
type Suggestions = typeof operations
declare module './index.ts' {
  interface Editor extends Suggestions {}
}
export const suggestions: Suggestions = operations
