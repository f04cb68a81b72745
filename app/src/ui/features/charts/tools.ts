// The buttons beside the selected chart: its elements, its colours and its type, a click away.
import type { App } from '../../app.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, showMenu } from '../../widgets/index.ts'
import { isChartMoving } from './dragging.ts'

const BUTTONS = [
  ['elements', 'addChartPart', 'Chart Elements'],
  ['style', 'fill', 'Chart Colors'],
  ['type', 'chartCol', 'Change Chart Type'],
] as const

/** Pixels between the chart and its buttons. */
const BESIDE = 10

const state: { chartTools: HTMLElement | null } = { chartTools: null }

function toolsOf(app: App): HTMLElement {
  const open = (kind: string, button: HTMLElement): void => {
    const chart = app.findChart(app.selChart)
    if (!chart) return
    const { right, top } = button.getBoundingClientRect()
    showMenu(app.chartMenuItems(kind, chart), right + 4, top)
  }
  const box = el(
    'div',
    { class: 'chartTools', role: 'toolbar', 'aria-label': 'Chart' },
    BUTTONS.map(([kind, name, label]) => {
      const button = el('button', {
        type: 'button',
        title: label,
        'aria-label': label,
        'aria-haspopup': 'menu',
        html: icon(name),
        // The grid keeps the keyboard.
        onMousedown: (event: MouseEvent) => event.preventDefault(),
        onClick: () => open(kind, button),
      })
      return button
    }),
  )
  app.grid.wrap.append(box)
  return box
}

export const tools = {
  ...state,

  /** Shows the buttons beside the selected chart, and hides them while there is none or while it is dragged. */
  placeChartTools(this: App): void {
    this.placeChartTitle()
    const { grid } = this
    const chart = this.capturing ? null : this.findChart(this.selChart)
    const { layout, drag } = grid
    if (!chart || chart.hidden || !layout || isChartMoving(drag)) {
      if (this.chartTools) this.chartTools.hidden = true
      return
    }
    this.chartTools ??= toolsOf(this)
    const tools = this.chartTools
    const { x, y, w, h } = grid.chartRect(chart)
    tools.hidden = x + w < layout.hdrW || y + h < layout.hdrH || x > layout.W || y > layout.H
    if (tools.hidden) return
    const { offsetWidth, offsetHeight } = tools
    // Without room at the right they stand at the left, and without any inside the chart.
    const right = x + w + BESIDE
    const left = x - BESIDE - offsetWidth
    const at = right + offsetWidth <= layout.W ? right : left >= layout.hdrW ? left : layout.W - offsetWidth - 4
    const top = Math.min(Math.max(y, layout.hdrH + 4), layout.H - offsetHeight - 4)
    Object.assign(tools.style, { left: `${Math.round(at)}px`, top: `${Math.round(top)}px` })
  },
}
