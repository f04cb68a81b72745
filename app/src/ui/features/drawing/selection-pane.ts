// The Selection pane lists every chart and object of the sheet, the topmost first: to find them, name them, hide them
// and put them in another order, with the mouse or the keyboard.

import { type Drawing, inOrder, placeAbove } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { $$, el } from '../../widgets/index.ts'
import { paneHeader } from '../../widgets/panes.ts'
import { labelOf } from './objects.ts'

const PANE = 'selection'
const WIDTH = 260

/** An eye, struck through when the entry is hidden. */
const eye = (hidden: boolean): string =>
  `<svg width="18" height="18" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round"><path d="M2.5 12C5 7.5 8.5 5.5 12 5.5s7 2 9.5 6.5c-2.5 4.5-6 6.5-9.5 6.5S5 16.5 2.5 12z"/><circle cx="12" cy="12" r="3"/>${hidden ? '<path d="M4 20 20 4"/>' : ''}</svg>`

const state: { selPane: HTMLElement | null } = { selPane: null }

/** Names what has no name yet; records made by tools may lack one. */
const nameOf = ({ o }: Drawing): string => o.name || labelOf(o)

function setHidden(app: App, drawings: readonly Drawing[], hidden: boolean): void {
  if (drawings.length === 0 || app.drawingsLocked(drawings.map(({ o }) => o))) return
  const ids = new Set(drawings.map(({ o }) => o.id))
  app.drawingAct(hidden ? 'Hide' : 'Show', () => {
    for (const { o } of inOrder(app.sheet)) {
      if (!ids.has(o.id)) continue
      if (hidden) o.hidden = true
      else Reflect.deleteProperty(o, 'hidden')
    }
  })
  // What is typed next is not meant for something hidden.
  if (hidden) {
    const left = app.selObjs.filter(id => !ids.has(id))
    if (left.length < app.selObjs.length) app.selectObjs(left)
    if (app.selChart !== null && ids.has(app.selChart)) app.selectChart(null)
  }
  app.grid.invalidate()
  app.renderSelPane()
}

function rename(app: App, { o }: Drawing, label: HTMLElement): void {
  const box = el('input', { type: 'text', 'aria-label': 'Name' })
  box.value = label.textContent ?? ''
  let isDone = false
  const finish = (keep: boolean): void => {
    if (isDone) return
    isDone = true
    box.replaceWith(label)
    const name = box.value.trim()
    if (keep && name && name !== o.name && !app.drawingsLocked([o])) {
      app.drawingAct('Rename', () => {
        const now = inOrder(app.sheet).find(one => one.o.id === o.id)
        if (now) now.o.name = name
      })
    }
    app.renderSelPane()
  }
  box.addEventListener('keydown', event => {
    event.stopPropagation()
    if (event.key === 'Enter') finish(true)
    if (event.key === 'Escape') finish(false)
  })
  box.addEventListener('blur', () => finish(true))
  label.replaceWith(box)
  box.focus()
  box.select()
}

function mark(row: HTMLElement, isSelected: boolean): void {
  row.ariaSelected = String(isSelected)
  if (isSelected) row.tabIndex = 0
}

/** What the pane's rows were made of. */
let shownContent = ''

function select(app: App, { k, o }: Drawing, event: MouseEvent | KeyboardEvent): void {
  if (k === 'chart') {
    app.selectChart(o.id)
    app.renderSelPane()
    return
  }
  const isMore = event.ctrlKey || event.metaKey || event.shiftKey
  const others = app.selObjs.filter(id => id !== o.id)
  app.selectObjs(isMore ? (others.length < app.selObjs.length ? others : [...others, o.id]) : [o.id])
  app.showObj(o.id)
}

/** Moves an entry before another one of the list, which is above it on the sheet; null puts it at the end. */
function moveBefore(app: App, list: readonly Drawing[], id: string, before: string | null): void {
  const others = list.filter(({ o }) => o.id !== id)
  const at = before === null ? others.length : others.findIndex(({ o }) => o.id === before)
  const below = others[at]?.o.id ?? null
  if (app.drawingsLocked()) return
  app.drawingAct('Reorder', () => placeAbove(app.sheet, id, below))
  app.grid.invalidate()
  app.renderSelPane()
}

const DRAGGED = 'application/x-quintabel-object'

function entry(app: App, drawing: Drawing, list: readonly Drawing[]): HTMLElement {
  const { o } = drawing
  const isSelected = app.isDrawingSelected(drawing)
  const label = el('span', { class: 'name', role: 'gridcell' }, nameOf(drawing))
  const switcher = el('button', {
    type: 'button',
    class: 'tool',
    title: o.hidden ? 'Show' : 'Hide',
    'aria-label': `${o.hidden ? 'Show' : 'Hide'} ${nameOf(drawing)}`,
    html: eye(o.hidden === true),
    onClick: (event: MouseEvent) => {
      event.stopPropagation()
      setHidden(app, [drawing], !o.hidden)
    },
  })
  const row = el(
    'div',
    {
      class: o.hidden ? 'entry hiddenObject' : 'entry',
      role: 'row',
      tabindex: isSelected ? 0 : -1,
      draggable: 'true',
      'aria-selected': String(isSelected),
      onClick: (event: MouseEvent) => select(app, drawing, event),
      onDblclick: () => rename(app, drawing, label),
    },
    label,
    el('span', { role: 'gridcell' }, switcher),
  )
  row.addEventListener('dragstart', event => event.dataTransfer?.setData(DRAGGED, o.id))
  row.addEventListener('dragover', event => {
    if (event.dataTransfer?.types.includes(DRAGGED)) event.preventDefault()
  })
  row.addEventListener('drop', event => {
    const id = event.dataTransfer?.getData(DRAGGED)
    if (!id || id === o.id) return
    event.preventDefault()
    const { top, height } = row.getBoundingClientRect()
    const isLower = event.clientY > top + height / 2
    const next = list[list.findIndex(one => one.o.id === o.id) + 1]?.o.id ?? null
    moveBefore(app, list, id, isLower ? next : o.id)
  })
  return row
}

function onKey(app: App, list: readonly Drawing[], event: KeyboardEvent): void {
  const rows = $$('.entry', app.selPane ?? undefined)
  const at = rows.findIndex(row => row.matches(':focus'))
  const drawing = list[at]
  const run: { readonly [key: string]: () => void } = {
    ArrowDown: () => rows[at + 1]?.focus(),
    ArrowUp: () => rows[at - 1]?.focus(),
    Enter: () => drawing && select(app, drawing, event),
    ' ': () => drawing && select(app, drawing, event),
    F2: () => drawing && rename(app, drawing, $$('.name', rows[at])[0]!),
    Delete: () => {
      if (!drawing) return
      select(app, drawing, event)
      app.deleteDrawings()
    },
    Escape: () => app.grid.canvas.focus(),
  }
  if (!run[event.key] || event.target instanceof HTMLInputElement) return
  event.preventDefault()
  event.stopPropagation()
  run[event.key]!()
}

const operations = {
  /** The Selection pane while it is open. */
  ...state,

  toggleSelPane(this: App): void {
    if (this.selPane) {
      this.closePane(PANE)
      return
    }
    const element = el('section', { class: 'selectionPane', 'aria-label': 'Selection' })
    this.selPane = element
    this.openPane({
      id: PANE,
      element,
      width: WIDTH,
      onClose: () => {
        this.selPane = null
        this.grid.canvas.focus()
        this.grid.invalidate()
      },
    })
    this.renderSelPane()
    this.grid.invalidate()
  },
  /** Refreshes the pane when it is open. */
  renderSelPane(this: App): void {
    const pane = this.selPane
    if (!pane || $$('input', pane).length > 0) return
    const list = inOrder(this.sheet).reverse()
    const content = JSON.stringify(list.map(drawing => [drawing.o.id, nameOf(drawing), drawing.o.hidden === true]))
    if (pane.hasChildNodes() && content === shownContent && $$('.entry', pane).length === list.length) {
      // The same rows, so that a double click finds the one that its first click chose.
      for (const [i, row] of $$('.entry', pane).entries()) mark(row, this.isDrawingSelected(list[i]!))
      return
    }
    shownContent = content
    const focused = $$('.entry', pane).findIndex(row => row.matches(':focus'))
    const all = (label: string, hidden: boolean): HTMLElement =>
      el(
        'button',
        {
          type: 'button',
          onClick: () =>
            setHidden(
              this,
              list.filter(({ o }) => (o.hidden === true) !== hidden),
              hidden,
            ),
        },
        label,
      )
    pane.replaceChildren(
      paneHeader('Selection', () => this.toggleSelPane()),
      el('div', { class: 'buttons' }, all('Show All', false), all('Hide All', true)),
      el(
        'div',
        {
          class: 'entries',
          role: list.length > 0 ? 'grid' : 'group',
          'aria-label': 'Charts and objects',
          onKeydown: (event: KeyboardEvent) => onKey(this, list, event),
        },
        list.map(drawing => entry(this, drawing, list)),
        list.length === 0 && el('p', { class: 'muted' }, 'Charts, pictures and shapes of this sheet are listed here.'),
      ),
    )
    const rows = $$('.entry', pane)
    if (!rows.some(row => row.tabIndex === 0) && rows[0]) rows[0].tabIndex = 0
    if (focused >= 0) rows[Math.min(focused, rows.length - 1)]?.focus()
  },
}
type SelectionPane = typeof operations
declare module '../../app.ts' {
  interface App extends SelectionPane {}
}

export function installSelectionPane(app: typeof App): void {
  extend(app, operations)
}
