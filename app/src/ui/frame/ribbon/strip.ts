// The row of tabs above the ribbon, with the File button before them and the ribbon's own switches behind.
import type { App } from '../../app.ts'
import { icon } from '../../widgets/icons/index.ts'
import { byId, el } from '../../widgets/index.ts'
import { longBar } from '../../widgets/long-bar.ts'
import { mark } from '../../widgets/marks.ts'
import type { Ribbon } from './index.ts'
import type { RibbonTab } from './items.ts'

/** The strip keeps its elements: a double click needs the same tab under both of its presses. */
export class TabStrip {
  private readonly ribbon: Ribbon
  private readonly tabs = new Map<string, HTMLButtonElement>()
  private readonly list = el('div', { class: 'tabList', role: 'tablist', 'aria-label': 'Ribbon' })
  private readonly fold: HTMLButtonElement

  constructor(ribbon: Ribbon) {
    this.ribbon = ribbon
    const { app } = ribbon
    const file = el('button', {
      type: 'button',
      class: 'fileButton',
      onClick: () => app.backstage.open('home'),
    })
    file.append('File')
    const notes = el('button', {
      type: 'button',
      class: 'notesButton',
      title: 'Notes',
      html: icon('comment'),
      onClick: () => ribbon.exec('showAllNotes'),
    })
    notes.append('Notes')
    this.fold = el('button', {
      type: 'button',
      class: 'foldButton',
      title: 'Collapse or expand the ribbon (Ctrl+F1)',
      'aria-label': 'Collapse or expand the ribbon',
      html: icon('chevDown'),
      onClick: () => ribbon.toggleCollapsed(),
    })
    this.list.addEventListener('keydown', event => this.onKey(event))
    new ResizeObserver(() => this.reveal()).observe(this.list)
    byId('ribbonTabs').replaceChildren(file, longBar(this.list), notes, this.fold)
  }

  /** Shows some tabs, one of them as the active one. */
  draw(app: App, tabs: readonly RibbonTab[], active: string, isExpanded: boolean): void {
    const shown = tabs.map(tab => this.tabOf(tab))
    const { list } = this
    if (shown.length !== list.children.length || shown.some((tab, i) => tab !== list.children[i])) {
      list.replaceChildren(...shown)
    }
    const current = tabs.some(({ id }) => id === active) ? active : tabs[0]?.id
    for (const [i, { id, label, labelFn }] of tabs.entries()) {
      const element = shown[i]!
      const text = labelFn?.(app) ?? label
      if (element.textContent !== text) element.textContent = text
      element.ariaSelected = String(id === current)
      element.tabIndex = id === current ? 0 : -1
    }
    this.reveal()
    this.fold.ariaExpanded = String(isExpanded)
  }
  focus(): void {
    this.active()?.focus()
  }

  private active(): HTMLElement | null {
    return this.list.querySelector<HTMLElement>('[aria-selected="true"]')
  }
  /** Scrolls to the active tab where the window is too narrow for all. */
  private reveal(): void {
    this.active()?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }

  private tabOf({ id, ctx }: RibbonTab): HTMLButtonElement {
    let element = this.tabs.get(id)
    if (!element) {
      element = el('button', {
        type: 'button',
        role: 'tab',
        class: ctx ? 'contextTab' : null,
        'aria-controls': 'ribbon',
        ...mark('tab', id),
        onClick: () => {
          this.ribbon.choose(id)
          // The keyboard goes on at the tab that shows.
          if (this.list.matches(':focus-within')) this.focus()
        },
        onDblclick: () => this.ribbon.toggleCollapsed(),
      })
      this.tabs.set(id, element)
    }
    return element
  }
  /** Arrow keys go along the tabs and down to the commands. */
  private onKey(event: KeyboardEvent): void {
    const tabs = [...this.list.children]
    const at = tabs.findIndex(tab => tab.matches(':focus'))
    const steps = new Map([
      ['ArrowLeft', at - 1],
      ['ArrowRight', at + 1],
      ['Home', 0],
      ['End', tabs.length - 1],
    ])
    const to = steps.get(event.key)
    if (to === undefined && event.key !== 'ArrowDown') return
    event.preventDefault()
    if (to === undefined) {
      this.ribbon.focusCommands()
      return
    }
    const tab = tabs[(to + tabs.length) % tabs.length]
    if (!(tab instanceof HTMLElement)) return
    tab.click()
  }
}
