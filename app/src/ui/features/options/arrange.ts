// Which commands stand on the Quick Access Toolbar, and in what order.
import type { App } from '../../app.ts'
import { button, remark, rowList, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import type { OptionSection } from './index.ts'
import { commandPicker, commandRow } from './pick-commands.ts'

export function arrangeSection(app: App): OptionSection {
  const { cmds } = app.ribbon
  let own = (app.options.qat ?? []).filter(id => cmds.has(id))
  const picker = commandPicker(app)
  const rows = () => own.map(id => [id, commandRow(cmds.get(id)!.icon, cmds.get(id)!.label)] as const)
  const list = rowList(rows(), own[0], () => {}, { class: 'commandList', 'aria-label': 'Quick Access Toolbar' })
  const show = (chosen: string | undefined): void => {
    list.value = chosen
    list.show(rows())
  }
  const add = (): void => {
    const { value } = picker
    if (value === undefined) return
    if (!own.includes(value))
      own = own.toSpliced(list.value === undefined ? own.length : own.indexOf(list.value) + 1, 0, value)
    show(value)
  }
  const remove = (): void => {
    if (list.value === undefined) return
    const at = own.indexOf(list.value)
    own = own.toSpliced(at, 1)
    show(own[at] ?? own.at(-1))
  }
  const move = (by: number) => (): void => {
    const { value } = list
    const at = value === undefined ? -1 : own.indexOf(value)
    if (value === undefined || at + by < 0 || at + by >= own.length) return
    own = own.toSpliced(at, 1).toSpliced(at + by, 0, value)
    show(value)
  }
  const reset = (): void => {
    own = []
    show(undefined)
  }
  return {
    name: 'Quick Access Toolbar',
    body: stack(
      remark('These commands appear at the top of the window, after Save, Undo and Redo.'),
      el(
        'div',
        { class: 'arranging' },
        picker.element,
        el('div', { class: 'buttonColumn' }, button('Add', add), button('Remove', remove)),
        list.element,
        el('div', { class: 'buttonColumn' }, button('Up', move(-1)), button('Down', move(1)), button('Reset', reset)),
      ),
    ),
    store() {
      app.options.qat = own
    },
  }
}
