// Typing headers and footers where they stand on the page: three boxes, and buttons for what only the printed page
// knows, such as its number.
import { clamp } from '../../../engine/core/numbers.ts'
import { HEADER_CODES, headerParts, joinParts } from '../../../engine/pages/header-texts.ts'
import type { App } from '../../app.ts'
import type { PageZone } from '../../sheet/grid/hit.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { el, toast } from '../../widgets/index.ts'
import { giveUpTyped, openText, storeTyped } from '../../window/open-texts.ts'

interface HeaderEdit {
  zone: PageZone
  /** The boxes of the left, centre and right text. */
  inputs: HTMLTextAreaElement[]
  /** Moves the boxes to where their page now is. */
  follow(): void
  /** Ends the editing and keeps the texts, unless it is cancelled. */
  close(cancel?: boolean): void
}

const state: {
  _hfEdit: HeaderEdit | null
  /** Rises when pages are to be laid out again. */
  pageStamp: number
} = { _hfEdit: null, pageStamp: 0 }

/** About as many pixels as boxes and buttons take. */
const HEIGHT = 64
/** Pixels that they need at least. */
const LEAST_WIDTH = 300
const SIDES = ['Left', 'Center', 'Right']

const operations = {
  /** The header or footer that is being typed. */
  ...state,

  /** Opens a page's header or footer for typing, at one of its three parts. */
  editHeaderFooter(this: App, zone: PageZone, part = 1): void {
    this.endHeaderFooter()
    const { grid } = this
    if (!grid.plZoneBox(zone)) return
    const { kind } = zone
    const texts = headerParts(this.pageSetup()[kind])
    const rows = Math.max(...texts.map(text => text.split('\n').length))
    const inputs = texts.map((text, i) =>
      el('textarea', { rows, 'aria-label': `${SIDES[i]} ${kind}`, spellcheck: 'false' }, text),
    )
    let current = inputs[part] ?? inputs[1]!
    const insert = (code: string): void => {
      current.setRangeText(code, current.selectionStart ?? 0, current.selectionEnd ?? 0, 'end')
      current.focus()
    }
    const codes = HEADER_CODES.map(([code, label]) =>
      el(
        'button',
        { type: 'button', onMousedown: (event: MouseEvent) => event.preventDefault(), onClick: () => insert(code) },
        label,
      ),
    )
    const editor = el(
      'div',
      { class: `headerEditor ${kind}`, role: 'group', 'aria-label': kind === 'header' ? 'Header' : 'Footer' },
      el('div', { class: 'headerBoxes' }, inputs),
      el('div', { class: 'headerCodes' }, codes),
    )
    const follow = (): void => {
      const box = grid.plZoneBox(zone)
      const isSeen = box !== null && box.y + box.h > (grid.layout?.hdrH ?? 0)
      // Out of sight it keeps the focus, and what was typed.
      const top = isSeen ? box.y + Math.max(0, (box.h - HEIGHT) / 2) : -1000
      Object.assign(editor.style, { top: `${top}px` })
      if (!box || !grid.layout) return
      // As much of the page as the window shows.
      const { hdrW, W } = grid.layout
      const left = clamp(box.x, hdrW, Math.max(hdrW, W - LEAST_WIDTH))
      const width = Math.max(LEAST_WIDTH, Math.min(box.x + box.w, W) - left)
      Object.assign(editor.style, { left: `${left}px`, width: `${width}px` })
    }
    follow()

    const before = this.pageSetup()[kind]
    const store = (text = joinParts(inputs.map(({ value }) => value))): void => {
      if (text !== this.pageSetup()[kind]) this.setPageSetup({ [kind]: text })
    }
    const close = (cancel = false): void => {
      if (this._hfEdit !== edit) return
      this._hfEdit = null
      editor.remove()
      if (cancel) giveUpTyped(this, editor, () => store(before))
      else storeTyped(this, editor, store)
      grid.invalidate()
    }
    const edit: HeaderEdit = { zone, inputs, follow, close }
    this._hfEdit = edit
    for (const input of inputs) input.addEventListener('focus', () => (current = input))
    editor.addEventListener('keydown', event => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      // With Shift or Alt, Enter begins another line.
      if (event.isComposing || (event.key === 'Enter' && event.shiftKey)) return
      if (event.key === 'Enter' && event.altKey) {
        event.preventDefault()
        insert('\n')
        return
      }
      event.preventDefault()
      close(event.key === 'Escape')
      grid.canvas.focus()
    })
    editor.addEventListener('focusout', event => {
      const to = event.relatedTarget
      // Another window takes the focus away for a while only.
      if (document.hasFocus() && !(to instanceof Node && editor.contains(to))) close()
    })
    grid.wrap.append(editor)
    openText(this, editor, () => {
      store()
      return true
    })
    current.focus()
    current.select()
    grid.invalidate()
  },
  /** Ends the editing of a header or footer, keeping what was typed. */
  endHeaderFooter(this: App): void {
    this._hfEdit?.close()
  },
  /** Opens the header of the page at the active cell for typing. */
  insertHeaderFooter(this: App): void {
    if (this.editor.active && !this.editor.commit()) return
    const { grid } = this
    if (this.viewMode !== 'pagelayout') this.setViewMode('pagelayout')
    const { r, c } = this.sel.active
    const bands = grid.plBands()
    if (!bands) return
    const zone: PageZone = { kind: 'header', part: 1, r1: bands.rows.pageOf(r).first, c1: bands.cols.pageOf(c).first }
    grid.setTop(zone.r1)
    grid.setLeft(zone.c1)
    grid.invalidate()
    const isPainted = new Promise<void>(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))
    void keysWaitFor(isPainted).then(() => {
      this.editHeaderFooter(zone, 1)
      if (!this._hfEdit) toast('Scroll to the top of a page to type in its header.')
    })
  },
  /** Has the Page Layout view lay out its pages again. */
  pagesChanged(this: App): void {
    this.pageStamp++
    this.grid.invalidate()
  },
}
type HeaderEditing = typeof operations
declare module '../../app.ts' {
  interface App extends HeaderEditing {}
}
export const headerEditing: HeaderEditing = operations
