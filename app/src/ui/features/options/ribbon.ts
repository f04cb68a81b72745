// Which tabs the ribbon shows, and tabs of the user's own with groups of commands.
import type { App } from '../../app.ts'
import type { CustomTab } from '../../frame/ribbon/custom-tabs.ts'
import { button, rowList, stack } from '../../widgets/dialogs.ts'
import { type Child, el } from '../../widgets/index.ts'
import type { OptionSection } from './index.ts'
import { addCommand, addGroup, addTab, moveAt, type Place, removeAt } from './own-tabs.ts'
import { commandPicker, commandRow } from './pick-commands.ts'

/** Part of the section. `store` puts what was chosen into the options. */
interface Part {
  element: HTMLElement
  store(): void
}

const keyOf = (place: Place): string | undefined => (place.length > 0 ? place.join('.') : undefined)
const placeOf = (key: string | undefined): Place => (key === undefined ? [] : key.split('.').map(Number))

/** The built-in tabs, each with a box that shows or hides it. */
function builtInTabs({ ribbon, options }: App): Part & { reset(): void } {
  const hidden = new Set(options.ribbon?.hidden ?? [])
  let showDeveloper = options.showDeveloper === true
  const element = el('div', { class: 'checkList builtInTabs' })
  const show = (): void => {
    const lines = ribbon.tabs
      .filter(({ ctx }) => !ctx)
      .map(({ id, label }) => {
        const isDeveloper = id === 'developer'
        const box = el('input', { type: 'checkbox' })
        box.checked = isDeveloper ? showDeveloper : !hidden.has(id)
        box.addEventListener('change', () => {
          if (isDeveloper) showDeveloper = box.checked
          else if (box.checked) hidden.delete(id)
          else hidden.add(id)
        })
        return el('label', { class: 'check' }, box, label)
      })
    element.replaceChildren(...lines)
  }
  show()
  return {
    element,
    reset() {
      hidden.clear()
      show()
    },
    store() {
      options.ribbon = { ...options.ribbon, hidden: [...hidden] }
      options.showDeveloper = showDeveloper
    },
  }
}

/** The user's own tabs with their groups and commands, beside all commands. `resetOthers` follows the Reset button. */
function ownTabs(app: App, resetOthers: () => void): Part {
  const { ribbon, options, dialogs } = app
  const tabs: CustomTab[] = structuredClone(options.ribbon?.custom ?? [])
  const line = (place: Place, content: Child): readonly [string, HTMLElement] => [
    place.join('.'),
    el('span', { style: { paddingLeft: `${(place.length - 1) * 16}px` } }, content),
  ]
  const rows = () =>
    tabs.flatMap((tab, t) => [
      line([t], el('b', null, tab.label || 'New Tab')),
      ...tab.groups.flatMap((group, g) => [
        line([t, g], group.label || 'New Group'),
        ...group.cmds.map((id, c) => {
          const command = ribbon.cmds.get(id)
          return line([t, g, c], commandRow(command?.icon ?? '', command?.label ?? id))
        }),
      ]),
    ])
  const picker = commandPicker(app)
  const list = rowList(rows(), tabs.length > 0 ? '0' : undefined, () => {}, {
    class: 'commandList',
    'aria-label': 'Your tabs',
  })
  const show = (place: Place): void => {
    list.value = keyOf(place)
    list.show(rows())
  }
  /** A button that changes the tabs at the chosen place. */
  const changing = (label: string, change: (place: Place) => Place): HTMLElement =>
    button(label, () => show(change(placeOf(list.value))))
  const rename = async (): Promise<void> => {
    const [t, g, c] = placeOf(list.value)
    if (t === undefined || c !== undefined) return
    const named = g === undefined ? tabs[t]! : tabs[t]!.groups[g]!
    const name = await dialogs.prompt('Rename', 'Name:', named.label)
    if (name?.trim()) named.label = name.trim()
    show(g === undefined ? [t] : [t, g])
  }
  const reset = (): void => {
    tabs.length = 0
    show([])
    resetOthers()
  }
  const add = (place: Place): Place => (picker.value === undefined ? place : addCommand(tabs, place, picker.value))
  const element = el(
    'div',
    { class: 'arranging' },
    picker.element,
    el(
      'div',
      { class: 'buttonColumn' },
      changing('Add', add),
      changing('Remove', place => removeAt(tabs, place)),
    ),
    list.element,
    el(
      'div',
      { class: 'buttonColumn' },
      changing('New Tab', () => addTab(tabs)),
      changing('New Group', place => addGroup(tabs, place)),
      button('Rename', rename),
      changing('Up', place => moveAt(tabs, place, -1)),
      changing('Down', place => moveAt(tabs, place, 1)),
      button('Reset', reset),
    ),
  )
  return {
    element,
    store() {
      options.ribbon = { ...options.ribbon, custom: tabs }
    },
  }
}

export function ribbonSection(app: App): OptionSection {
  const builtIn = builtInTabs(app)
  const own = ownTabs(app, builtIn.reset)
  return {
    name: 'Customize Ribbon',
    body: stack(el('b', null, 'Tabs that show'), builtIn.element, el('b', null, 'Your own tabs'), own.element),
    store() {
      builtIn.store()
      own.store()
    },
  }
}
