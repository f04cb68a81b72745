// A bar that may be longer than the window is wide, such as a row of tabs: the wheel scrolls it, and arrows stand at
// the ends behind which there is more.

import { el } from './elements.ts'
import { icon } from './icons/index.ts'

/** Part of its width by which an arrow scrolls a bar. */
const STEP = 0.7

/** Has the wheel scroll a bar sideways. */
export function scrollWithWheel(bar: HTMLElement): void {
  bar.addEventListener('wheel', event => {
    bar.scrollLeft += event.deltaX || event.deltaY
  })
}

/** Puts a bar into an element that has the arrows, to be placed where the bar would be. */
export function longBar(bar: HTMLElement): HTMLElement {
  const arrow = (side: 'start' | 'end', picture: string, direction: 1 | -1): HTMLElement =>
    el('button', {
      type: 'button',
      class: `barArrow ${side}`,
      title: 'Show more',
      // The keyboard goes along the bar itself, which follows it.
      tabindex: -1,
      'aria-hidden': 'true',
      hidden: true,
      html: icon(picture),
      onMousedown: (event: MouseEvent) => event.preventDefault(),
      onClick: () => bar.scrollBy({ left: direction * STEP * bar.clientWidth }),
    })
  const [start, end] = [arrow('start', 'chevLeft', -1), arrow('end', 'chevRight', 1)]
  const follow = (): void => {
    start.hidden = bar.scrollLeft < 1
    end.hidden = bar.scrollLeft + bar.clientWidth > bar.scrollWidth - 1
  }
  bar.classList.add('barContent')
  scrollWithWheel(bar)
  bar.addEventListener('scroll', follow)
  new ResizeObserver(follow).observe(bar)
  new MutationObserver(follow).observe(bar, { childList: true, subtree: true, characterData: true })
  return el('div', { class: 'longBar' }, bar, start, end)
}
