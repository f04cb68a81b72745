// Typing into the selected title of a chart: a field lies over the title until Enter or a press elsewhere keeps the
// text.
import type { Part, TextMark } from '../../../engine/drawing/chart/scene.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import type { BarText } from '../../sheet/editor/index.ts'
import { endComposing, focusText } from '../../sheet/editor/input-method.ts'
import type { Typing } from '../../sheet/keys/target.ts'
import { el, toast } from '../../widgets/index.ts'
import { giveUpTyped, openText, storeTyped } from '../../window/open-texts.ts'
import { chartFont } from './paint-marks.ts'
import { laidOutOnSheet } from './screen.ts'
import { setTitle, type TitlePart, titleComplaint, titleIn, titleOfPart } from './titles.ts'

interface TitleField {
  chart: string
  part: TitlePart
  field: HTMLInputElement
}

const state: { titleTyping: TitleField | null } = { titleTyping: null }

/** The title that a part of a chart is; null for all other parts. */
export const titlePartOf = (part: Part | null): TitlePart | null =>
  part?.kind === 'title' || part?.kind === 'xTitle' || part?.kind === 'yTitle' ? part.kind : null

/** Lays the field over the middle of its title, however many lines that has. */
function place(app: App, chart: Chart, { part, field }: TitleField): void {
  const { grid, sheet } = app
  const { scene, font } = laidOutOnSheet(app, chart, sheet)
  const lines = scene.marks.filter((mark): mark is TextMark => mark.t === 'text' && mark.of?.kind === part)
  const [line] = lines
  if (!line) return
  const { x, y } = grid.chartRect(chart)
  const middle = (side: 'x' | 'y'): number => lines.reduce((sum, mark) => sum + mark[side], 0) / lines.length
  Object.assign(field.style, {
    left: `${x + middle('x') * grid.z}px`,
    top: `${y + middle('y') * grid.z}px`,
    font: chartFont(font, line.size * grid.z),
    transform: `translate(-50%, -50%) rotate(${line.turn ?? 0}deg)`,
  })
}

/** Takes a typed text as the title; false when it can't be one, which the user is told if they asked. */
function keep(app: App, chart: string, part: TitlePart, typed: string, isAside = false): boolean {
  const complaint = titleComplaint(app, typed)
  if (complaint !== null) {
    if (!isAside) toast(complaint)
    return false
  }
  const title = titleIn(app, typed)
  const record = app.findChart(chart)
  if (record && title !== null && typed.trim() !== titleOfPart(app, record, part)) {
    app.chartAct(part === 'title' ? 'Chart Title' : 'Axis Title', found => setTitle(found, part, title))
  }
  return true
}

/** The selected title of a chart, for the formula bar; null when no title is selected. */
export function titleBarText(app: App, chart: Chart): BarText | null {
  const part = titlePartOf(app.chartPart)
  if (!part) return null
  return { text: titleOfPart(app, chart, part), store: text => keep(app, chart.id, part, text) }
}

export const titleTyping = {
  /** The title that is being typed. */
  ...state,

  /** Starts to type the selected title of the selected chart: all of it again after a first character. */
  typeChartTitle(this: App, initial?: string): Typing | null {
    const chart = this.findChart(this.selChart)
    const part = titlePartOf(this.chartPart)
    if (!chart || !part || this.drawingsLocked([chart])) return null
    this.endChartTitle()
    const field = el('input', { type: 'text', class: 'chartTitle', 'aria-label': 'Title', spellcheck: 'false' })
    const before = titleOfPart(this, chart, part)
    field.value = initial ?? before
    const typing: TitleField = { chart: chart.id, part, field }
    const store = (): boolean => storeTyped(this, field, () => keep(this, chart.id, part, field.value))
    field.addEventListener('keydown', event => {
      event.stopPropagation()
      const { key, isComposing } = event
      if ((key !== 'Enter' && key !== 'Escape') || isComposing) return
      event.preventDefault()
      if (key === 'Enter' && !store()) return
      this.endChartTitle()
      if (key === 'Escape') giveUpTyped(this, field, () => keep(this, chart.id, part, before))
      this.grid.canvas.focus()
    })
    field.addEventListener('blur', () => {
      if (this.titleTyping !== typing) return
      this.titleTyping = null
      store()
      field.remove()
    })
    this.grid.wrap.append(field)
    this.titleTyping = typing
    openText(this, field, isAside => keep(this, chart.id, part, field.value, isAside))
    place(this, chart, typing)
    focusText(field)
    if (initial === undefined) field.select()
    return { box: field, cancel: () => this.endChartTitle() }
  },
  /** Takes the field away without keeping what was typed. */
  endChartTitle(this: App): void {
    const typing = this.titleTyping
    if (!typing) return
    this.titleTyping = null
    endComposing(this.grid.canvas)
    typing.field.remove()
  },
  /** Keeps the field over its title while the sheet scrolls. */
  placeChartTitle(this: App): void {
    const typing = this.titleTyping
    const chart = typing && this.findChart(typing.chart)
    if (chart) place(this, chart, typing)
    else this.endChartTitle()
  },
}
