// What the File view shows: the list of its pages, and the one that was chosen.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { icon } from '../../widgets/icons/index.ts'
import { $, $$, byId, closeMenus, el } from '../../widgets/index.ts'
import { homePage, newPage, openPage } from './files.ts'
import { Backstage } from './index.ts'
import { infoPage } from './info.ts'
import { accountPage, exportPage, feedbackPage, savePage, sharePage } from './others.ts'
import { printPage } from './print-view.ts'
import { recoverDialog } from './recover.ts'

/** A line of the view's list: one of its pages, or a command. */
interface Entry {
  label: string
  icon: string
  /** Builds the page; what it returns stands below the title. */
  page?: (view: Backstage) => HTMLElement
  /** Id of a command. */
  command?: string
  does?: (app: App) => void
  /** Stands at the foot of the list. */
  isLow?: boolean
}

const ENTRIES: { readonly [id: string]: Entry } = {
  home: { label: 'Home', icon: 'home', page: homePage },
  new: { label: 'New', icon: 'newDoc', page: newPage },
  open: { label: 'Open', icon: 'open', page: openPage },
  info: { label: 'Info', icon: 'info', page: infoPage },
  save: { label: 'Save', icon: 'save', command: 'fileSave' },
  saveAs: { label: 'Save As', icon: 'saveAs', page: savePage },
  print: { label: 'Print', icon: 'print', page: printPage },
  share: { label: 'Share', icon: 'share', page: sharePage },
  export: { label: 'Export', icon: 'export', page: exportPage },
  close: { label: 'Close', icon: 'close', does: app => void app.requestClose() },
  account: { label: 'Account', icon: 'account', page: accountPage, isLow: true },
  feedback: { label: 'Feedback', icon: 'feedback', page: feedbackPage, isLow: true },
  options: { label: 'Options', icon: 'options', command: 'options', isLow: true },
}

function list(view: Backstage): HTMLElement {
  const back = el(
    'button',
    { type: 'button', class: 'backstageBack', title: 'Back to the workbook (Esc)', onClick: () => view.close() },
    el('span', { html: icon('back') }),
  )
  const line = ([id, entry]: [string, Entry]): HTMLElement =>
    el(
      'button',
      {
        type: 'button',
        // Narrow windows have room for the icon only.
        title: entry.label,
        'aria-current': id === view.page ? 'page' : null,
        onClick: () => choose(view, id, entry),
        onKeydown: (event: KeyboardEvent) => step(event),
      },
      el('span', { html: icon(entry.icon) }),
      entry.label,
    )
  const entries = Object.entries(ENTRIES)
  return el(
    'nav',
    { 'aria-label': 'File' },
    back,
    entries.filter(([, { isLow }]) => !isLow).map(line),
    el('div', { class: 'gap' }),
    entries.filter(([, { isLow }]) => isLow).map(line),
  )
}

function choose(view: Backstage, id: string, { command, does }: Entry): void {
  if (command) view.app.ribbon.exec(command)
  else if (does) does(view.app)
  else view.open(id)
}

/** Arrow keys go through the list. */
function step(event: KeyboardEvent): void {
  const by = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
  if (by === 0 || !(event.target instanceof HTMLElement)) return
  event.preventDefault()
  const all = [...byId('backstage').querySelectorAll<HTMLElement>('nav button')]
  all[(all.indexOf(event.target) + by + all.length) % all.length]!.focus()
}

const operations = {
  /** Opens a page of the File view; stays closed when an open cell edit is refused. */
  open(this: Backstage, page = 'home'): void {
    const { app } = this
    if (app.editor.active && !app.editor.commit()) return
    closeMenus()
    this.isOpen = true
    this.page = ENTRIES[page]?.page ? page : 'home'
    byId('backstage').hidden = false
    // Dialogs beside the cells wait with these.
    for (const dialog of $$('.dialogMask.modeless')) dialog.hidden = true
    this.refresh()
    const first =
      $<HTMLElement>('main [autofocus]', byId('backstage')) ?? $<HTMLElement>('[aria-current]', byId('backstage'))
    first?.focus()
  },
  /** Builds the page that shows again, after something on it has changed. */
  refresh(this: Backstage): void {
    if (!this.isOpen) return
    const { page, label } = ENTRIES[this.page]!
    const title = el('h1', null, label)
    const content = el('main', { class: `backstagePage ${this.page}Page` }, title, page!(this))
    const control = document.activeElement?.getAttribute('aria-label')
    byId('backstage').replaceChildren(list(this), content)
    // After a change with the keyboard, the focus stays on the same control.
    const same = control ? $$<HTMLElement>(`[aria-label="${CSS.escape(control)}"]`, content) : []
    if (same.length === 1) same[0]!.focus()
  },

  /** Lists the kept copies of unsaved work, to open or to delete them. */
  async recoverView(this: Backstage): Promise<void> {
    await recoverDialog(this.app)
  },
}
type FileView = typeof operations
declare module './index.ts' {
  interface Backstage extends FileView {}
}

export function installFileView(): void {
  extend(Backstage, operations)
}
