// The bar that shows what the computer hears while someone dictates.
import type { App } from '../../app.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el } from '../../widgets/index.ts'

const STARTING = 'Starting Windows speech recognition...'
const HELP = `What you say is typed into the active cell, or into the box that you are typing in. Your speech stays on this computer and needs no internet.

Say these on their own:
next cell, or enter: goes down
next column, or tab: goes right
go up, go left: goes there
new line: starts a line in the same cell
scratch that: takes back what you said last
clear cell: empties the cell
cancel: leaves the cell as it was
stop listening: turns dictation off

Say signs as words: period, comma, question mark, colon, dash, percent sign, open and close parenthesis.

Numbers and money come out as digits: "twenty five dollars" is typed as $25.

To have your voice understood better, train it in the Control Panel under Speech Recognition.`

/** Pixels between the bar and a cell that it makes room for. */
const GAP = 8

/** How sure a line is: heard in part, typed, followed as a command, or a problem. */
export type BarStyle = 'plain' | 'partial' | 'said' | 'command' | 'warning'

export class DictationBar {
  private readonly app: App
  private readonly element: HTMLElement
  private readonly status = el('span', { class: 'dictationStatus' }, STARTING)
  private readonly ring = el('span', { class: 'dictationLevel' })

  constructor(app: App) {
    this.app = app
    this.element = el('div', { class: 'dictationBar', role: 'status' }, [
      el('span', { class: 'dictationMark' }, this.ring, el('span', { html: icon('dictate') })),
      this.status,
      iconButton('help', 'What you can say', () => void app.dialogs.alert(HELP, 'Dictate')),
      iconButton('close', 'Stop dictation (Alt+`)', () => void app.stopDictate()),
    ])
    document.body.append(this.element)
    this.keepOffCell()
  }

  /** Stands above the active cell where it would hide what is typed there. */
  private keepOffCell(): void {
    const { element, app } = this
    element.style.bottom = ''
    const { r, c } = app.sel.active
    const cell = app.grid.rectOf(r, c, r, c)
    const sheet = app.grid.canvas.getBoundingClientRect()
    const bar = element.getBoundingClientRect()
    const [left, top] = [sheet.left + cell.x, sheet.top + cell.y]
    const isOver = left < bar.right && left + cell.w > bar.left && top < bar.bottom && top + cell.h > bar.top
    if (isOver) element.style.bottom = `${innerHeight - top + GAP}px`
  }

  show(text: string, style: BarStyle = 'plain'): void {
    this.status.textContent = text
    this.status.dataset['style'] = style
    this.keepOffCell()
  }
  /** Shows how loud it is, from 0 to 100. */
  level(level: number): void {
    this.ring.style.transform = `scale(${1 + Math.min(100, level) / 70})`
  }
  remove(): void {
    this.element.remove()
  }
}
