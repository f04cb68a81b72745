// Buttons that show only an icon, in bars, panes and title bars.
import { type Attributes, el } from './elements.ts'
import { icon } from './icons/index.ts'

/** A button that shows only an icon; its title says what it does. `run` is given the button, for menus below it. */
export function iconButton(
  name: string,
  title: string,
  run: (button: HTMLElement) => void,
  attributes: Attributes = {},
): HTMLButtonElement {
  const shown = { type: 'button', class: 'tool', title, 'aria-label': title, html: icon(name), ...attributes }
  const button = el('button', shown)
  button.addEventListener('click', () => run(button))
  return button
}

/** The cross in the corner of what can be closed. */
export const closeBox = (close: () => void, title = 'Close'): HTMLButtonElement =>
  iconButton('close', title, close, { class: 'closeBox' })
