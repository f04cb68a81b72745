// Which tabs the ribbon shows, and tabs of the user's own with groups of commands.
import type { App } from '../../app.ts'
import type { CustomTab } from '../../frame/ribbon/custom-tabs.ts'
import { button, rowList, stack } from '../../widgets/dialogs.ts'
import { type Child, el } from '../../widgets/index.ts'
import type { OptionSection } from './index.ts'
import { commandPicker, commandRow } from './pick-commands.ts'

/** Where something stands in the user's tabs: the tab, a group in it, a command in that. */
type Place = readonly number[]
const keyOf = (place: Place): string => place.join('.')
const placeOf = (key: string | undefined): Place => (key === undefined || key === '' ? [] : key.split('.').map(Number))

const moved = <T>(list: readonly T[], at: number, by: number): T[] => {
  const to = Math.min(list.length - 1, Math.max(0, at + by))
  return list.toSpliced(at, 1).toSpliced(to, 0, list[at]!)
}

export function ribbonSection(app: App): OptionSection {
  const { ribbon, options } = app
  const hidden = new Set(options.ribbon?.hidden ?? [])
  let tabs: CustomTab[] = structuredClone(options.ribbon?.custom ?? [])
  let showDeveloper = options.showDeveloper === true

  // ---- built-in tabs ----

  const boxes = el('div', { class: 'checkList builtInTabs' })
  const showBuiltIn = (): void => {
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
    boxes.replaceChildren(...lines)
  }

  // ---- own tabs ----

  const picker = commandPicker(app)
  const line = (place: Place, content: Child): readonly [string, HTMLElement] => [
    keyOf(place),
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
  const list = rowList(rows(), tabs.length > 0 ? '0' : undefined, () => {}, {
    class: 'commandList',
    'aria-label': 'Your tabs',
  })
  const show = (place: Place): void => {
    list.value = place.length > 0 ? keyOf(place) : undefined
    list.show(rows())
  }
  const chosen = (): Place => placeOf(list.value)

  const addTab = (): Place => {
    tabs.push({ label: 'New Tab', groups: [{ label: 'New Group', cmds: [] }] })
    const place = [tabs.length - 1]
    show(place)
    return place
  }
  const addGroup = (): Place => {
    const [t = addTab()[0]!] = chosen()
    tabs[t]!.groups.push({ label: 'New Group', cmds: [] })
    const place = [t, tabs[t]!.groups.length - 1]
    show(place)
    return place
  }
  const addCommand = (): void => {
    const { value } = picker
    if (value === undefined) return
    let [t = addTab()[0]!, g, c] = chosen()
    if (tabs[t]!.groups.length === 0) g = addGroup()[1]!
    g ??= tabs[t]!.groups.length - 1
    const { cmds } = tabs[t]!.groups[g]!
    const at = c === undefined ? cmds.length : c + 1
    if (cmds.includes(value)) {
      show([t, g, cmds.indexOf(value)])
      return
    }
    cmds.splice(at, 0, value)
    show([t, g, at])
  }
  const remove = (): void => {
    const [t, g, c] = chosen()
    if (t === undefined) return
    if (g === undefined) tabs.splice(t, 1)
    else if (c === undefined) tabs[t]!.groups.splice(g, 1)
    else tabs[t]!.groups[g]!.cmds.splice(c, 1)
    const before = chosen().slice(0, -1)
    show(before.length > 0 ? before : tabs.length > 0 ? [Math.min(t, tabs.length - 1)] : [])
  }
  const move = (by: number) => (): void => {
    const [t, g, c] = chosen()
    if (t === undefined) return
    const to = (at: number, length: number): number => Math.min(length - 1, Math.max(0, at + by))
    if (g === undefined) {
      tabs = moved(tabs, t, by)
      show([to(t, tabs.length)])
      return
    }
    const tab = tabs[t]!
    if (c === undefined) {
      tab.groups = moved(tab.groups, g, by)
      show([t, to(g, tab.groups.length)])
      return
    }
    const group = tab.groups[g]!
    group.cmds = moved(group.cmds, c, by)
    show([t, g, to(c, group.cmds.length)])
  }
  const rename = async (): Promise<void> => {
    const [t, g, c] = chosen()
    if (t === undefined || c !== undefined) return
    const named = g === undefined ? tabs[t]! : tabs[t]!.groups[g]!
    const name = await app.dialogs.prompt('Rename', 'Name:', named.label)
    if (name?.trim()) named.label = name.trim()
    show(g === undefined ? [t] : [t, g])
  }
  const reset = (): void => {
    hidden.clear()
    tabs = []
    showBuiltIn()
    show([])
  }
  showBuiltIn()

  return {
    name: 'Customize Ribbon',
    body: stack(
      el('b', null, 'Tabs that show'),
      boxes,
      el('b', null, 'Your own tabs'),
      el(
        'div',
        { class: 'arranging' },
        picker.element,
        el('div', { class: 'buttonColumn' }, button('Add', addCommand), button('Remove', remove)),
        list.element,
        el(
          'div',
          { class: 'buttonColumn' },
          button('New Tab', addTab),
          button('New Group', addGroup),
          button('Rename', rename),
          button('Up', move(-1)),
          button('Down', move(1)),
          button('Reset', reset),
        ),
      ),
    ),
    store() {
      options.ribbon = { hidden: [...hidden], custom: tabs }
      options.showDeveloper = showDeveloper
    },
  }
}
