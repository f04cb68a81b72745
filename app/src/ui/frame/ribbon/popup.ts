// A group without room on the ribbon opens below its button, complete.
import { el } from '../../widgets/index.ts'
import { groupContents } from './band.ts'
import type { Drawing } from './drawing.ts'
import type { Ribbon } from './index.ts'
import type { RibbonGroup } from './items.ts'
import { moveWithKeys, setTabStop } from './keyboard.ts'
import { onPressOutside } from './presses.ts'

/** Pixels between the panel and the edges of the window. */
const MARGIN = 4

export interface Popup extends Drawing {
  group: RibbonGroup
  element: HTMLElement
  anchor: HTMLElement
  close: () => void
}

export function showPopup(ribbon: Ribbon, group: RibbonGroup, anchor: HTMLElement): Popup {
  const drawing: Drawing = { updates: [] }
  const element = el('div', { class: 'ribbonGroup ribbonPopup', role: 'group', 'aria-label': group.label })
  element.append(...groupContents(ribbon, group, drawing, () => ribbon.closePop()))
  setTabStop(element)
  moveWithKeys(element)
  // After the button has done its work, which may open a menu below it.
  element.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest('.ribbonButton, .runHalf') : null
    const isOpener = target instanceof Element && target.closest('.menuHalf')
    if (button && !isOpener) setTimeout(() => ribbon.closePop())
  })
  document.body.append(element)
  const { left, bottom } = anchor.getBoundingClientRect()
  // Where it would be wider than the window, its items stand in two lines.
  const width = Math.min(Math.ceil(element.getBoundingClientRect().width), innerWidth - 2 * MARGIN)
  const x = Math.max(MARGIN, Math.min(left, innerWidth - MARGIN - width))
  Object.assign(element.style, { left: `${x}px`, top: `${bottom + 2}px`, width: `${width}px` })
  const stop = onPressOutside(
    () => [element, anchor],
    () => ribbon.closePop(),
  )
  const close = (): void => {
    stop()
    element.remove()
  }
  return { ...drawing, group, element, anchor, close }
}
