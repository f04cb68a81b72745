// The box with a heading and a text that appears over the sheet: notes, what to type into a cell, points of charts.
import type { App } from '../../app.ts'
import { el } from '../../widgets/index.ts'

export class SheetTip {
  readonly box = el('div', { class: 'cellTip', role: 'tooltip', hidden: true })
  private shown = ''

  constructor(app: App) {
    app.grid.wrap.append(this.box)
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
