// The box with a heading and a text that appears over the sheet: notes, what to type into a cell, points of charts.
import type { App } from '../../app.ts'
import { el } from '../../widgets/index.ts'

/** Pixels that a text may be wide, the usual first. */
const WIDTHS = [260, 400, 560, 720, 900]
/** Pixels of a line that a wheel turns. */
const LINE = 20

export class SheetTip {
  readonly box = el('div', { class: 'cellTip', role: 'tooltip', hidden: true })
  private shown = ''

  constructor(app: App) {
    const { wrap } = app.grid
    wrap.append(this.box)
    // What is longer than the window is read with the wheel, while the pointer stays on its cell.
    const turn = (event: WheelEvent): void => {
      const { box } = this
      if (box.hidden || event.ctrlKey || box.scrollHeight <= box.clientHeight) return
      event.preventDefault()
      event.stopPropagation()
      box.scrollTop += event.deltaMode === WheelEvent.DOM_DELTA_LINE ? event.deltaY * LINE : event.deltaY
    }
    wrap.addEventListener('wheel', turn, { capture: true, passive: false })
  }
  hide(): void {
    this.box.hidden = true
  }
  show(heading: string, text: string): void {
    const content = JSON.stringify([heading, text])
    if (content !== this.shown) {
      this.box.replaceChildren(heading && el('b', null, heading), heading && text ? '\n' : '', text)
      this.shown = content
    }
    this.box.hidden = false
    this.fit()
  }
  /** Makes a long text as wide as it needs to show whole. */
  private fit(): void {
    const { style, offsetParent } = this.box
    const { clientWidth, clientHeight } = offsetParent ?? document.body
    style.maxHeight = ''
    for (const width of WIDTHS) {
      style.maxWidth = `${Math.min(width, clientWidth)}px`
      if (this.box.offsetHeight <= clientHeight || width >= clientWidth) break
    }
    style.maxHeight = `${clientHeight}px`
  }
  /** Places the box; where it would leave the grid, at the other position as far as that is needed. */
  place(left: number, top: number, other: { left?: number; top?: number }): void {
    const { offsetWidth, offsetHeight, offsetParent } = this.box
    const room = offsetParent ?? document.body
    const within = (at: number, instead: number, most: number): number => (at <= most ? at : Math.min(instead, most))
    const x = within(left, other.left ?? left, room.clientWidth - offsetWidth)
    const y = within(top, other.top ?? top, room.clientHeight - offsetHeight)
    Object.assign(this.box.style, { left: `${Math.max(0, x)}px`, top: `${Math.max(0, y)}px` })
  }
}
