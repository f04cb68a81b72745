// Check boxes that run a command.
import { el } from '../../widgets/index.ts'
import { mark } from '../../widgets/marks.ts'
import { type Drawing, follow } from './drawing.ts'
import type { Ribbon } from './index.ts'

/** Takes the place of what can't be drawn. */
export const nothing = (): HTMLElement => el('span', { hidden: true })

/** A check box that runs a command, under the command's name or another one. */
export function checkBox(ribbon: Ribbon, id: string | undefined, drawing: Drawing, label?: string): HTMLElement {
  const command = ribbon.cmds.get(id ?? '')
  if (!command) return nothing()
  const { on = () => false, enabled, tip } = command
  const box = el('input', { type: 'checkbox', ...mark('check', command.id) })
  const show = (): void => {
    const isOn = Boolean(on())
    if (box.checked !== isOn) box.checked = isOn
  }
  show()
  drawing.updates.push(show)
  box.addEventListener('change', () => {
    ribbon.exec(command.id)
    show()
  })
  if (enabled && !box.disabled) follow(drawing, enabled, now => void (box.disabled = !now))
  return el('label', { class: 'ribbonCheck', title: tip }, box, label ?? command.label)
}
