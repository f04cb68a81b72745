// What the pages of the File view are made of.
import { icon } from '../../widgets/icons/index.ts'
import { type Child, el } from '../../widgets/index.ts'

/** A part of a page under a heading. */
export const section = (heading: string, ...children: Child[]): HTMLElement =>
  el('section', null, el('h2', null, heading), children)

export const action = (label: string, onClick: (event: MouseEvent) => unknown, isMain = false): HTMLButtonElement =>
  el('button', { type: 'button', class: isMain ? 'action primary' : 'action', onClick }, label)

/** A card that tells what something is for, with its buttons below. */
export const card = (iconName: string, title: string, text: Child, ...buttons: Child[]): HTMLElement =>
  el(
    'div',
    { class: 'card' },
    el('span', { class: 'cardIcon', html: icon(iconName) }),
    el(
      'div',
      null,
      el('h3', null, title),
      el('p', null, text),
      buttons.length > 0 && el('div', { class: 'actions' }, buttons),
    ),
  )

/** When something happened, as people say it. */
export function timeText(time: number): string {
  const now = new Date()
  const date = new Date(time)
  const clock = date.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
  const days = Math.round((new Date(now).setHours(0, 0, 0, 0) - new Date(date).setHours(0, 0, 0, 0)) / 86_400_000)
  if (days === 0) return `Today, ${clock}`
  if (days === 1) return `Yesterday, ${clock}`
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric'
  return date.toLocaleDateString('en-US', { month: 'long', day: 'numeric', year })
}

export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} bytes`
  const [size, unit] = bytes < 1024 ** 2 ? [bytes / 1024, 'KB'] : [bytes / 1024 ** 2, 'MB']
  return `${size < 10 ? size.toFixed(1) : Math.round(size)} ${unit}`
}
