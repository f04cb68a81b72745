// The Analyze Data pane: a question box with its answer, and cards for what stands out in the list.
import { type Insight, suggestQuestions } from '../../../engine/analysis/insights/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import type { App } from '../../app.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { button, inp, sel } from '../../widgets/dialogs.ts'
import { $, el } from '../../widgets/index.ts'
import { leaveWithEscape, paneHeader } from '../../widgets/panes.ts'
import type { AnalyzeState, Answered } from './analyze.ts'
import { miniChart } from './mini-chart.ts'

const MOST_BARS = 6

const EMPTY = 'Click a cell in a list or table that has a header row, then click Analyze Data again.'
const MODEL_NOTE =
  'It runs in Ollama on this PC. Only the question and the column names (with a few examples) go to it.'

export class AnalyzePane {
  readonly element = el('section', { id: 'analyzePane', 'aria-label': 'Analyze Data' })
  private readonly app: App

  constructor(app: App) {
    this.app = app
    leaveWithEscape(app, this.element)
    this.element.addEventListener('focusout', () => app.analyzeAgain())
  }

  get isTyping(): boolean {
    const { activeElement } = document
    return activeElement instanceof HTMLInputElement && this.element.contains(activeElement)
  }

  render(): void {
    const { app, element } = this
    const isAsking = element.contains(document.activeElement)
    const state = app.azState
    const header = paneHeader('Analyze Data', () => app.closeAnalyzePane())
    if ('empty' in state) {
      const look = button('Analyze the list at the active cell', () => app.analyzeLook(), { class: 'az-look' })
      element.replaceChildren(header, el('p', { class: 'az-note' }, EMPTY), look)
      return
    }
    const { insights, answer, busy } = state
    element.replaceChildren(
      header,
      this.source(state),
      this.questionBox(state),
      ...(answer || busy ? [] : [this.suggestions(state)]),
      ...(busy
        ? [el('div', { class: 'az-card az-busy', role: 'status' }, el('span', { class: 'spinner' }), busy)]
        : []),
      ...(answer ? [this.answerCard(answer)] : []),
      insights.length > 0
        ? el('h3', null, 'What stands out')
        : el('p', { class: 'az-note' }, 'Nothing stands out in this data yet. Try asking a question.'),
      ...insights.map(insight => this.card(insight)),
      ...this.modelChoice(),
      el('p', { class: 'az-note' }, 'Quintabel works this out on your PC. Check anything important against the data.'),
    )
    if (isAsking) $<HTMLInputElement>('.az-q', element)?.focus()
  }

  private source({ name, src, prof }: AnalyzeState): HTMLElement {
    const columns = prof.cols.filter(({ kind }) => kind !== 'skip').length
    return el(
      'div',
      { class: 'az-source' },
      el('span', { title: name }, `${name} · ${counted(src.size, 'row')} · ${counted(columns, 'column')}`),
      iconButton('refresh', 'Look again (after the data or the active cell changes)', () => this.app.analyzeLook()),
    )
  }

  private questionBox({ question }: AnalyzeState): HTMLElement {
    const box = inp(question, {
      class: 'az-q',
      placeholder: 'Ask a question about your data',
      'aria-label': 'Ask a question about your data',
      spellcheck: 'true',
    })
    const ask = (): void => void this.app.analyzeAsk(box.value)
    box.addEventListener('keydown', event => {
      if (event.key === 'Escape') return
      event.stopPropagation()
      if (event.key === 'Enter' && !event.isComposing) ask()
    })
    return el('div', { class: 'az-ask' }, box, button('Ask', ask))
  }

  private suggestions({ prof }: AnalyzeState): HTMLElement {
    const questions = suggestQuestions(prof).map(question =>
      el('button', { type: 'button', onClick: () => void this.app.analyzeAsk(question) }, question),
    )
    return el('div', { class: 'az-try' }, questions)
  }

  private insertButton(label: string, onClick: () => void): HTMLElement {
    return button(label, onClick, { class: 'az-ins' })
  }

  private answerCard(answer: Answered): HTMLElement {
    const { app } = this
    const card = (...parts: Parameters<typeof el>[2][]): HTMLElement =>
      el('article', { class: 'az-card az-answer', 'aria-live': 'polite' }, ...parts)
    if ('error' in answer) {
      return card(el('strong', null, answer.question), el('p', { class: 'az-error' }, answer.error))
    }
    const { title, text, unread = [], note, by, insert } = answer
    const parts: HTMLElement[] = [el('strong', null, title)]
    const count = answer.kind === 'groups' ? answer.labels.length : 1
    if (answer.kind === 'value') parts.push(el('p', { class: 'az-value' }, text ?? ''))
    else {
      if (text) parts.push(el('p', { class: 'az-says' }, text))
      if (count > 0) {
        const { longLabels, labels, values, chartType: type = 'bar', fmt = 'General', firsts = 0 } = answer
        const highlight = text ? Array.from({ length: firsts }, (_, k) => k) : []
        const chart = { type, labels: longLabels ?? labels, values, fmt, highlight }
        parts.push(el('div', { html: miniChart(chart) }))
        if (type === 'bar' && count > MOST_BARS) {
          parts.push(el('p', null, `Showing ${MOST_BARS} of ${count}. Insert it to see them all.`))
        }
      }
    }
    if (unread.length > 0) parts.push(el('p', null, `Not used: ${unread.map(word => `"${word}"`).join(', ')}`))
    if (note) parts.push(el('p', null, note))
    if (by) parts.push(el('p', null, `Answered with ${by} on this PC.`))
    const label = answer.kind === 'value' ? 'Insert PivotTable' : 'Insert PivotChart'
    const clear = button('Clear', () => void app.analyzeAsk(''))
    const buttons = el(
      'div',
      { class: 'az-buttons' },
      insert && count > 0 && this.insertButton(label, () => app.analyzeInsert(insert, title)),
      clear,
    )
    return card(...parts, buttons)
  }

  private card({ title, sub, chart, insert }: Insight): HTMLElement {
    const label = insert?.as === 'pivot' ? 'Insert PivotChart' : 'Insert Chart'
    return el(
      'article',
      { class: 'az-card' },
      el('strong', null, title),
      el('p', null, sub),
      el('div', { html: miniChart(chart) }),
      insert &&
        el(
          'div',
          { class: 'az-buttons' },
          this.insertButton(label, () => this.app.analyzeInsert(insert, title)),
        ),
    )
  }

  /** Whether a language model may help, and which one. */
  private modelChoice(): HTMLElement[] {
    const { app } = this
    const models = app._aiModels ?? []
    if (models.length === 0) return []
    const { on = true, model = '' } = app.settings.analyzeAi ?? {}
    const chosen = models.includes(model) ? model : models[0]!
    const list = sel(
      models.map(name => [name, name] as const),
      chosen,
    )
    list.setAttribute('aria-label', 'Language model')
    const box = el('input', { type: 'checkbox' })
    box.checked = on
    const store = (): void => {
      app.settings.analyzeAi = { on: box.checked, model: list.value }
      void app.saveSettings()
    }
    for (const control of [box, list]) control.addEventListener('change', store)
    const label = "Ask a local AI model when Quintabel doesn't understand a question"
    return [
      el(
        'div',
        { class: 'az-model' },
        el('label', null, box, ` ${label}`),
        list,
        el('p', { class: 'az-note' }, MODEL_NOTE),
      ),
    ]
  }
}
