// Colours in the text of a formula, each reference in that of its frame on the grid, and single words with a look of
// their own. A text box has one colour for all of its text, so a copy of the text lies exactly over it and the box's
// own letters turn invisible; caret, selection and typing stay the box's.
import { el } from '../../widgets/index.ts'

/** A part of the text and its look, which must not make it wider or narrower. */
export interface ColoredPart {
  start: number
  end: number
  css: Partial<CSSStyleDeclaration>
}

/** The colour of letters for a frame's: they are thinner, and in the plain colour some of them could hardly be read. */
export const inkFor = (color: string): string => `color-mix(in srgb, ${color} 60%, currentcolor)`

/** What makes two texts run alike. */
const SHARED = [
  'font',
  'textAlign',
  'whiteSpace',
  'overflowWrap',
  'tabSize',
  'color',
  'paddingTop',
  'paddingLeft',
  'paddingRight',
] as const

export class ReferenceColors {
  private readonly box: HTMLTextAreaElement
  private readonly copy = el('div', { class: 'reference-colors', 'aria-hidden': 'true', hidden: true })

  constructor(box: HTMLTextAreaElement) {
    this.box = box
    box.after(this.copy)
    box.addEventListener('scroll', () => this.follow())
  }

  /** Colours parts of the text, in their order; without any the box shows its text itself. */
  show(parts: readonly ColoredPart[]): void {
    const { box, copy } = this
    copy.hidden = parts.length === 0
    box.classList.toggle('coloredText', parts.length > 0)
    if (parts.length === 0) return
    const text = box.value
    const pieces: (string | HTMLElement)[] = []
    let at = 0
    for (const { start, end, css } of parts) {
      pieces.push(text.slice(at, start), el('span', { style: css }, text.slice(start, end)))
      at = end
    }
    copy.replaceChildren(...pieces, text.slice(at))
    this.place()
  }

  /** Covers the box again after it moved or changed its size. */
  place(): void {
    const { box, copy } = this
    if (copy.hidden) return
    const look = getComputedStyle(box)
    for (const property of SHARED) copy.style[property] = look[property]
    Object.assign(copy.style, {
      left: `${box.offsetLeft + box.clientLeft}px`,
      top: `${box.offsetTop + box.clientTop}px`,
      width: `${box.clientWidth}px`,
      height: `${box.clientHeight}px`,
      clipPath: look.clipPath,
      visibility: box.hidden ? 'hidden' : 'visible',
    })
    this.follow()
  }

  private follow(): void {
    this.copy.scrollLeft = this.box.scrollLeft
    this.copy.scrollTop = this.box.scrollTop
  }
}
