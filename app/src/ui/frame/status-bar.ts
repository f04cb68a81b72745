// The status bar: what the window is doing, figures of the selection, the view and the zoom.
import { addr, round15 } from '../../engine/core/index.ts'
import { summaryFormat, uncoloredText } from '../../engine/format/index.ts'
import { formatOfAny, formatOfCells, formatsOfCells, withoutPlain } from '../../engine/workbook/formats-of-cells.ts'
import { mistakenCircle } from '../../engine/workbook/recalc.ts'
import type { App, ViewMode } from '../app.ts'
import { iconButton } from '../widgets/buttons.ts'
import { $$, byId } from '../widgets/index.ts'
import { mark } from '../widgets/marks.ts'
import { dialog, perform } from '../window/calls.ts'
import { countValues, type Statistics, showsMoments } from './statistics.ts'

/** Writes a text where it differs: most refreshes change nothing. */
function setText(id: string, text: string): void {
  const element = byId(id)
  if (element.textContent !== text) element.textContent = text
}

// ---- figures of the selection ----

const FIELDS = ['statAverage', 'statCount', 'statSum'] as const

/** What was counted last, or is being counted. */
let counted: { key: string; figures: Statistics | null } = { key: '', figures: null }

function showFigures(app: App, { count, numbers, moments, sum, sumOfTotals }: Statistics): void {
  const { sheet, sel } = app
  const { c } = sel.active
  const main = formatOfCells(sheet, { ...sel.ranges.at(-1)!, c1: c, c2: c })
  // Amounts selected elsewhere may have cents.
  const all = sel.ranges.flatMap(area => formatsOfCells({ sheet, ...area }))
  const own = main && withoutPlain(formatOfAny([main, ...all]))
  // Beside other numbers, days and hours aren't known by their format.
  const format = (moments !== null) === showsMoments(own) ? own : moments
  const inFormat = (value: number, code: string | null): string =>
    uncoloredText(round15(value), code, { maxLen: 15 }).trim()
  const shown = (value: number, summary: string): string => {
    const text = inFormat(value, summaryFormat(summary, format))
    // Dates add up to none.
    return text.startsWith('##') ? inFormat(value, null) : text
  }
  setText('statAverage', numbers > 0 ? `Average: ${shown(sum / numbers, 'average')}` : '')
  setText('statCount', count > 1 ? `Count: ${count}` : '')
  const once = sumOfTotals !== 0 ? ` (${shown(sum - sumOfTotals, 'sum')} without totals)` : ''
  setText('statSum', numbers > 0 ? `Sum: ${shown(sum, 'sum')}${once}` : '')
}

/** Counts on, after the next paint where there is more, as long as the same cells are selected. */
function countOn(app: App, key: string, counting: Generator<undefined, Statistics>): void {
  if (counted.key !== key) return
  const { done, value } = counting.next()
  if (!done) {
    requestAnimationFrame(() => setTimeout(countOn, 0, app, key, counting))
    return
  }
  counted = { key, figures: value }
  showFigures(app, value)
}

export function updateStatistics(app: App): void {
  const { ranges } = app.sel
  const [first] = ranges
  if (ranges.length === 1 && first!.r1 === first!.r2 && first!.c1 === first!.c2) {
    counted = { key: '', figures: null }
    for (const field of FIELDS) setText(field, '')
    return
  }
  const key = [app.sheet.uid, app.version, ...ranges.map(({ r1, c1, r2, c2 }) => `${r1},${c1},${r2},${c2}`)].join()
  if (counted.key === key) {
    if (counted.figures) showFigures(app, counted.figures)
    return
  }
  counted = { key, figures: null }
  countOn(app, key, countValues(app.sheet, structuredClone(ranges)))
}

// ---- calculation ----

export function updateCalcBadge({ wb }: App): void {
  const circular = mistakenCircle(wb)
  const warning = circular ? `Circular References: ${addr(circular.r, circular.c)}` : ''
  setText('calcBadge', wb.needsCalc ? 'Calculate' : warning)
}

// ---- view and zoom ----

const VIEWS: readonly (readonly [mode: ViewMode, title: string, icon: string, command: string])[] = [
  ['normal', 'Normal', 'normalView', 'viewNormal'],
  ['pagelayout', 'Page Layout', 'pageLayoutView', 'viewPageLayout'],
  ['pagebreak', 'Page Break Preview', 'pageBreakView', 'viewPageBreak'],
]

export function buildStatusBar(app: App): void {
  byId('viewButtons').append(
    ...VIEWS.map(([mode, title, name, command]) => {
      return iconButton(name, title, () => app.setViewMode(mode), mark('command', command))
    }),
  )
  const slider = byId<HTMLInputElement>('zoomSlider')
  slider.addEventListener('input', () => app.setZoom(Number(slider.value)))
  // The arrow keys belong to the cells again.
  slider.addEventListener('pointerup', () => app.grid.canvas.focus())

  const buttons = [
    ['zoomIn', () => app.setZoom(Math.ceil((app.sheet.zoom + 1) / 10) * 10)],
    ['zoomOut', () => app.setZoom(Math.floor((app.sheet.zoom - 1) / 10) * 10)],
    ['zoomPercent', () => perform(app, dialog('zoom'))],
  ] as const
  for (const [id, run] of buttons) byId(id).addEventListener('click', run)
}

export function updateView(app: App): void {
  const { zoom } = app.sheet
  $$('button', byId('viewButtons')).forEach((button, i) => {
    button.setAttribute('aria-pressed', String(VIEWS[i]![0] === app.viewMode))
  })
  const slider = byId<HTMLInputElement>('zoomSlider')
  if (slider.value !== String(zoom)) slider.value = String(zoom)
  setText('zoomPercent', `${zoom}%`)
}
