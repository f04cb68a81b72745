// Bars above the formula bar: something about the workbook that its user should know and may act on.

import { icon } from './icons/index.ts'
import { byId, el } from './index.ts'
import { findMarked, mark } from './marks.ts'

export interface MessageBar {
  title: string
  text: string
  /** Label of the button; without one the bar only tells. */
  button?: string
  /** What the button does once the bar is gone. */
  run?: () => void
}

/** Puts bars on the page and takes them off. Tests without a page replace it. */
export const messageBars = {
  hide: (id: string): void => findMarked('bar', id)?.remove(),
  show(id: string, { title, text, button, run }: MessageBar): void {
    hideMessageBar(id)
    const act = (): void => {
      hideMessageBar(id)
      run?.()
    }
    const bar = el(
      'div',
      { class: 'messageBar', role: 'status', ...mark('bar', id) },
      el('span', { html: icon('info') }),
      el('b', null, title),
      el('span', { class: 'messageText' }, text),
      button && el('button', { type: 'button', onClick: act }, button),
      el('button', { type: 'button', title: 'Close', html: icon('close'), onClick: () => hideMessageBar(id) }),
    )
    byId('messageBars').append(bar)
  },
}

/** Removes the bar with an id, when there is one. */
export const hideMessageBar = (id: string): void => messageBars.hide(id)

/** Shows a bar, in the place of an earlier one with the same id. */
export const showMessageBar = (id: string, bar: MessageBar): void => messageBars.show(id, bar)

/** Has the bar with an id, when it shows, catch the eye. */
export function flashMessageBar(id: string): void {
  const bar = findMarked('bar', id)
  bar?.animate({ background: ['var(--hover)', 'var(--accent)', 'var(--hover)'] }, { duration: 600, iterations: 2 })
}
