// Pages on the screen, as they will come out of the printer.
import { el } from '../../widgets/index.ts'
import type { PrintedPages } from './printing.ts'

const LOOK = `:host{display:block;background:#fff;color:#000}
svg.page{display:block;width:100%;height:auto}
a{display:none}
svg.shared{position:absolute;width:0;height:0}
text{white-space:pre}`

/**
 * A page as an element that is as wide as its place. Pages of one `PrintedPages` share pictures: show only one of them.
 */
export function pageElement(pages: PrintedPages, i: number): HTMLElement {
  const { w, h } = pages.layout.size
  const page = el('div', {
    class: 'sheetPage',
    role: 'img',
    'aria-label': `Page ${i + 1} of ${pages.count}`,
    style: { aspectRatio: `${w} / ${h}` },
  })
  const markup = pages.page(i)
  // A tree of its own keeps the styles of the page and those of the window apart.
  page.attachShadow({ mode: 'open' }).innerHTML = `<style>${LOOK}${pages.styles()}</style>${markup}`
  return page
}
