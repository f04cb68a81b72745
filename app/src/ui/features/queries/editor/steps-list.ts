// The applied steps. Clicking one shows the table after it; a double click renames it. By keyboard, the arrow keys go
// through the list, Enter opens a step's settings, F2 renames it and Delete removes it.
import { stepName } from '../../../../engine/data/query/index.ts'
import { inp, ownKeys } from '../../../widgets/dialogs.ts'
import { icon } from '../../../widgets/icons/index.ts'
import { $, el, type MenuItems, showMenu, showMenuBelow } from '../../../widgets/index.ts'
import { dialogOf } from './editing.ts'
import type { QueryEditor } from './window.ts'

export class StepsList {
  readonly element = el('div', { class: 'qe-steps', role: 'grid', tabindex: 0, 'aria-label': 'Applied Steps' })
  private readonly editor: QueryEditor
  private isRenaming = false

  constructor(editor: QueryEditor) {
    this.editor = editor
    ownKeys(this.element, ({ key, shiftKey }) => {
      const does = this.keys(key === 'F10' && shiftKey ? 'ContextMenu' : key)
      does?.()
      return Boolean(does)
    })
  }
  private keys(key: string): (() => void) | null {
    const { editor } = this
    const { cur, draft } = editor
    const last = draft.steps.length
    const k = cur - 1
    const goTo = (place: number) => () => void (place >= 0 && place <= last && editor.step(place))
    switch (key) {
      case 'ArrowUp':
        return goTo(cur - 1)
      case 'ArrowDown':
        return goTo(cur + 1)
      case 'Home':
        return goTo(0)
      case 'End':
        return goTo(last)
      case 'Enter':
        return () => void (k < 0 ? editor.editSource() : editor.editStep(k))
      case 'F2':
        return () => k >= 0 && this.rename(k)
      case 'Delete':
        return () => k >= 0 && void this.delete(k)
      case 'ContextMenu':
        return () => k >= 0 && showMenuBelow(this.menu(k), this.item(cur))
      default:
        return null
    }
  }
  private item(place: number): HTMLElement | null {
    return $(`[data-place="${place}"]`, this.element)
  }

  render(): void {
    const { draft, cur, view } = this.editor
    if (!this.isRenaming) {
      this.element.replaceChildren(
        this.row(0, 'Source'),
        ...draft.steps.map((step, k) => this.row(k + 1, stepName(step))),
      )
    }
    const failed = view.errStep === null ? -1 : view.errStep + 1
    for (const [place, item] of [...this.element.children].entries()) {
      item.ariaSelected = String(place === cur)
      item.classList.toggle('failed', place === failed)
    }
    const current = this.item(cur)
    if (current) this.element.setAttribute('aria-activedescendant', current.id)
    current?.scrollIntoView({ block: 'nearest' })
  }

  private row(place: number, name: string): HTMLElement {
    const { editor } = this
    const k = place - 1
    const step = editor.draft.steps[k]
    const act = (label: string, picture: string, run: () => unknown): HTMLElement =>
      el('button', {
        type: 'button',
        class: 'tool',
        tabindex: -1,
        title: label,
        'aria-label': label,
        html: icon(picture),
        onClick: (event: Event) => {
          event.stopPropagation()
          void run()
        },
      })
    return el(
      'div',
      {
        class: 'qe-step',
        role: 'row',
        id: `qe-step${place}`,
        'data-place': place,
        title: name,
        onClick: ({ detail }: MouseEvent) => {
          if (detail === 2 && step) this.rename(k)
          else if (place !== editor.cur) void editor.step(place)
        },
        onContextmenu: (event: MouseEvent) => {
          event.preventDefault()
          if (step) showMenu(this.menu(k), event.clientX, event.clientY)
        },
      },
      el('span', { class: 'qe-stepName', role: 'gridcell' }, name),
      el(
        'span',
        { class: 'qe-stepTools', role: 'gridcell' },
        step
          ? dialogOf(step) && act('Settings', 'gear', () => editor.editStep(k))
          : act('Settings', 'gear', () => editor.editSource()),
        step && act('Delete step', 'close', () => this.delete(k)),
      ),
    )
  }

  private menu(k: number): MenuItems {
    const { editor } = this
    const { steps } = editor.draft
    const step = steps[k]!
    return [
      { label: 'Edit Settings', icon: 'gear', disabled: !dialogOf(step), run: () => void editor.editStep(k) },
      { label: 'Rename', icon: 'rename', run: () => this.rename(k) },
      { label: 'Delete', icon: 'clear', run: () => void this.delete(k) },
      { label: 'Delete Until End', run: () => void this.deleteFrom(k) },
      { sep: true },
      { label: 'Move Before', disabled: k === 0, run: () => editor.change(edit => edit.move(k, -1)) },
      { label: 'Move After', disabled: k === steps.length - 1, run: () => editor.change(edit => edit.move(k, 1)) },
    ]
  }
  private async delete(k: number): Promise<void> {
    const { editor } = this
    const { steps } = editor.draft
    const text = `Delete the step "${stepName(steps[k]!)}"? The steps after it may stop working.`
    if (k < steps.length - 1 && !(await editor.app.dialogs.confirm(text, 'Delete Step', 'Delete'))) return
    editor.change(edit => edit.remove(k))
  }
  private async deleteFrom(k: number): Promise<void> {
    const { editor } = this
    const { steps } = editor.draft
    const text = `Delete "${stepName(steps[k]!)}" and every step after it?`
    if (!(await editor.app.dialogs.confirm(text, 'Delete Steps', 'Delete'))) return
    editor.change(edit => edit.remove(k, steps.length - k))
  }

  /** Lets the user type another name in place of a step's. */
  private rename(k: number): void {
    const label = $('.qe-stepName', this.item(k + 1) ?? this.element)
    const step = this.editor.draft.steps[k]
    if (!label || !step || this.isRenaming) return
    const old = stepName(step)
    const box = inp(old, { 'aria-label': 'Name of the step' })
    const end = (name: string): void => {
      if (!this.isRenaming) return
      this.isRenaming = false
      if (name !== '' && name !== old) this.editor.renameStep(k, name)
      const hadFocus = document.activeElement === box || document.activeElement === document.body
      this.render()
      if (hadFocus) this.element.focus()
    }
    this.isRenaming = true
    label.replaceChildren(box)
    box.addEventListener('click', event => event.stopPropagation())
    box.addEventListener('blur', () => end(box.value.trim()))
    ownKeys(box, ({ key }) => {
      if (key === 'Enter') end(box.value.trim())
      else if (key === 'Escape') end('')
      return key === 'Enter' || key === 'Escape'
    })
    box.focus()
    box.select()
  }
}
