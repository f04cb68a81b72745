// The Document Panel: a strip above the sheet in which the workbook's author, title and the like are typed.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { closeBox } from '../../widgets/buttons.ts'
import { inp, textIn } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { leaveWithEscape } from '../../widgets/panes.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { DOCUMENT_PANEL } from './index.ts'

const FIELDS = [
  ['author', 'Author:'],
  ['title', 'Title:'],
  ['subject', 'Subject:'],
  ['keywords', 'Keywords:'],
  ['category', 'Category:'],
  ['status', 'Status:'],
  ['comments', 'Comments:'],
] as const

function propertyField(app: App, name: string, label: string): HTMLElement {
  const value = app.wb.props[name]
  const box = inp(typeof value === 'string' ? value : '')
  // At once: a window may close while the caret is still here.
  box.addEventListener('input', () => {
    if (app.refusesChange(WORKBOOK)) {
      box.value = typeof value === 'string' ? value : ''
      return
    }
    app.wb.props[name] = textIn(box)
    app.markDirty()
  })
  return el('label', { class: `documentField ${name}` }, el('span', null, label), box)
}

function panel(app: App): HTMLElement {
  const close = closeBox(() => void app.toggleDocPanel(false), 'Close the Document Panel')
  const place = el('span', { class: 'muted' }, `Location: ${app.filePath ?? 'not saved yet'}`)
  const element = el(
    'section',
    { class: 'documentPanel', 'aria-label': 'Document Properties' },
    el('header', null, el('b', null, 'Document Properties'), place, close),
    FIELDS.map(([name, label]) => propertyField(app, name, label)),
  )
  leaveWithEscape(app, element)
  return element
}

const operations = {
  /** Shows the Document Panel, filled again, or removes it. */
  toggleDocPanel(this: App, on: boolean = !this.isPaneOpen(DOCUMENT_PANEL)): void {
    this.closePane(DOCUMENT_PANEL)
    if (on) this.openPane({ id: DOCUMENT_PANEL, element: panel(this), side: 'top' })
    else this.grid.canvas.focus()
    this.grid.invalidate()
    this.refreshUI()
  },
}
type Panel = typeof operations
declare module '../../app.ts' {
  interface App extends Panel {}
}

export function installDocumentPanel(app: typeof App): void {
  extend(app, operations)
}
