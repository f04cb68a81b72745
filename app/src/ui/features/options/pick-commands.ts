// A list of all commands with a box that searches them, for those who arrange ribbon and toolbar.
import type { App } from '../../app.ts'
import { inp, rowList, stack } from '../../widgets/dialogs.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el } from '../../widgets/index.ts'

export const commandRow = (iconName: string, label: string): HTMLElement =>
  el('span', { class: 'commandRow' }, el('span', { html: iconName ? icon(iconName) : '' }), label)

export interface CommandPicker {
  element: HTMLElement
  /** Id of the chosen command. */
  readonly value: string | undefined
}

export function commandPicker(app: App): CommandPicker {
  const commands = app.ribbon.commandList()
  const rows = (wanted: string) =>
    commands
      .filter(({ label }) => label.toLowerCase().includes(wanted))
      .map(({ id, label, icon }) => [id, commandRow(icon, label)] as const)
  const list = rowList(rows(''), commands[0]?.id, () => {}, { class: 'commandList', 'aria-label': 'Commands' })
  const search = inp('', { placeholder: 'Search commands', 'aria-label': 'Search commands' })
  search.addEventListener('input', () => {
    const found = rows(search.value.trim().toLowerCase())
    if (!found.some(([id]) => id === list.value)) list.value = found[0]?.[0]
    list.show(found)
  })
  return {
    element: stack(search, list.element),
    get value() {
      return list.value
    },
  }
}
