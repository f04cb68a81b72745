// Analyze Data: what the pane knows of the list it looked at, the questions asked about it, and what its cards insert.
import {
  type AnalyzeAnswer,
  aiPrompt,
  findInsights,
  fromAi,
  type InsertSpec,
  type Insight,
  parseQuestion,
  profile,
  runQuery,
  type TableProfile,
} from '../../../engine/analysis/insights/index.ts'
import { rangeToString } from '../../../engine/core/index.ts'
import { type PivotSource, type PivotSrc, pivotSource } from '../../../engine/data/pivot/index.ts'
import { newChartId } from '../../../engine/drawing/chart/new-chart.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import { cellsOf, listAt, listIn } from '../../../engine/edit/lists/list.ts'
import type { Rect, SheetRef } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { toast } from '../../widgets/index.ts'
import { drawingsOf, followPaused } from '../../window/undo/index.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { isOneCell } from '../lists/data-area.ts'
import { AnalyzePane } from './analyze-pane.ts'

export const PANE = 'analyze'
const WIDTH = 320
const NOTICE_SHOWN = 2200

/** The list that the pane looks at. */
export interface AnalyzeSource {
  ref: PivotSrc
  name: string
  src: PivotSource
  /** It is the list around a cell, not cells that the user selected, nor a table, which knows its own size. */
  isWhole: boolean
}

/** An answer and how it came about. */
export type Answered = AnalyzeAnswer & {
  question: string
  /** The language model that understood the question. */
  by?: string
}

export interface AnalyzeState extends AnalyzeSource {
  prof: TableProfile
  insights: Insight[]
  question: string
  answer: Answered | null
  /** What the pane is waiting for. */
  busy: string | null
}

/** What the user chose about language models. */
interface AnalyzeAi {
  on?: boolean
  model?: string
}
declare module '../../window/options.ts' {
  interface Settings {
    analyzeAi?: AnalyzeAi
  }
}

const state: {
  analyzePane: AnalyzePane | null
  azState: AnalyzeState | { empty: true }
  /** Language models on this computer; null until they were asked for. */
  _aiModels: string[] | null
} = { analyzePane: null, azState: { empty: true }, _aiModels: null }

const CHANGED = 'The list has changed or moved. Click a cell in it and look again.'

const ASK_AGAIN = 'The data has changed. Ask again.'
/** Milliseconds without a change before the pane looks at the changed list again. */
const PAUSE = 400

const nameOf = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): string => `${sheet.name}!${rangeToString(r1, c1, r2, c2)}`

/** The records of a list as they are now; null when it is gone. */
const readRecords = ({ wb }: App, src: PivotSrc): PivotSource | null => pivotSource(wb, { src })

/**
 * Has the state go on with a list that grew or shrank where it stands. Cells that the user selected stay as they are.
 */
function grow({ wb }: App, state: AnalyzeState): void {
  const { ref, src, isWhole } = state
  const { range } = src
  // Undo replaces sheets.
  const sheet = src.sheet && wb.sheetByUid(src.sheet.uid)
  const list = isWhole && sheet && range && listAt(sheet, range.r1, range.c1)
  if (!list || list.r1 !== range.r1 || list.c1 !== range.c1) return
  state.ref = { ...ref, ...cellsOf(list) }
  state.name = nameOf(sheet, list)
}

/**
 * Has the state follow records that were changed or added since the pane looked at the list; false when its columns are
 * no longer where they were.
 */
function follow(app: App, state: AnalyzeState): boolean {
  const { src, prof } = state
  const isHere = src.sheet?.wb === app.wb
  if (isHere) grow(app, state)
  const now = isHere ? readRecords(app, state.ref) : null
  if (!now || now.size === 0 || now.fields.some((name, i) => name !== src.fields[i])) return false
  // The same source as long as no cell of it changed.
  if (now !== src) {
    state.src = now
    state.prof = profile(now, prof.title)
    state.insights = findInsights(now, state.prof)
  }
  return true
}

/** What can be said here to a question. */
function answerTo({ src, prof }: AnalyzeState, question: string): Answered {
  const read = parseQuestion(question, prof)
  return { ...('error' in read ? { error: read.error } : runQuery(src, prof, read)), question }
}

/** Whether an answer says nothing. */
const isUnanswered = (answer: AnalyzeAnswer): boolean =>
  'error' in answer || (answer.kind === 'groups' ? answer.labels.length === 0 : answer.value === undefined)

const CHARTS = {
  bar: ['bar', { sub: 'clustered', legend: 'none' }],
  pie: ['pie', { sub: 'clustered', legend: 'right', dataLabels: true }],
  line: ['line', { sub: 'markers', legend: 'none', markers: true }],
  stacked: ['column', { sub: 'stacked', legend: 'right' }],
} as const satisfies { [chart: string]: readonly [Chart['type'], Partial<Chart>] }

/** A chart of columns of the source, beside it. */
function chartBeside({ src, ref }: AnalyzeState, insert: Exclude<InsertSpec, { as: 'pivot' }>): Chart | null {
  const { range, fields } = src
  if (!range) return null
  const last = src.size > 0 ? src.rowOf(src.size - 1) : range.r2
  const first = ref.table === undefined ? range.r1 + 1 : src.rowOf(0)
  const column = (i: number): SheetRef => ({ r1: first, c1: range.c1 + i, r2: last, c2: range.c1 + i })
  const [cat, value] = insert.as === 'scatter' ? [insert.x, insert.y] : [insert.label, insert.value]
  const text = fields[value]!
  return {
    id: newChartId(),
    type: insert.as,
    sub: insert.as === 'scatter' ? 'plain' : 'clustered',
    anchor: { r: range.r1, c: range.c2 + 2, dx: 4, dy: 4 },
    w: 480,
    h: 288,
    series: [{ name: { text }, cat: cat === null ? null : column(cat), val: column(value) }],
    title: insert.as === 'scatter' ? `${fields[insert.x]} and ${text}` : text,
    axisTitles: insert.as === 'scatter' ? { x: fields[insert.x]!, y: text } : null,
    palette: 'theme',
    legend: 'none',
    dataLabels: false,
  }
}

const operations = {
  ...state,

  async toggleAnalyzePane(this: App): Promise<void> {
    if (this.isPaneOpen(PANE)) this.closeAnalyzePane()
    else await this.openAnalyzePane()
  },
  async openAnalyzePane(this: App): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    this.analyzePane ??= new AnalyzePane(this)
    const { element } = this.analyzePane
    this.openPane({ id: PANE, element, width: WIDTH, group: 'data', onClose: () => this.grid.invalidate() })
    this.analyzeLook()
    this.grid.invalidate()
    this.refreshUI()
    if (this._aiModels === null) void this.askForModels()
  },
  closeAnalyzePane(this: App): void {
    this.leavePane(PANE)
  },

  /** The list at the active cell, or in the selection; without its title and its total. */
  analyzeSource(this: App): AnalyzeSource | null {
    const { wb, sheet } = this
    const { r, c } = this.sel.active
    const table = wb.tableAt(sheet, r, c)
    const list = table ? null : isOneCell(this) ? listAt(sheet, r, c) : listIn(sheet, this.clipRange(this.range))
    if (!table && (!list || list.r1 === list.r2)) return null
    const ref: PivotSrc = table ? { table: table.name } : { s: sheet.uid, ...cellsOf(list!) }
    const src = readRecords(this, ref)
    if (!src || src.size === 0) return null
    const name = table ? table.name : nameOf(sheet, list!)
    return { ref, name, src, isWhole: !table && isOneCell(this) }
  },
  /** Looks at the list at the active cell, again or for the first time. */
  analyzeLook(this: App): void {
    const found = this.analyzeSource()
    if (found) {
      const prof = profile(found.src, found.ref.table ?? this.sheet.name)
      const insights = findInsights(found.src, prof)
      this.azState = { ...found, prof, insights, question: '', answer: null, busy: null }
    } else this.azState = { empty: true }
    this.renderAnalyzePane()
  },
  /** Brings what the pane says up to date with its list, if that was changed. */
  analyzeAgain(this: App): void {
    const state = this.azState
    // A question that is being typed is answered from the cells as they are then.
    if ('empty' in state || state.busy || !this.isPaneOpen(PANE) || this.analyzePane?.isTyping) return
    const { src, answer } = state
    if (!follow(this, state)) this.azState = { empty: true }
    else if (state.src === src) return
    else if (answer) {
      state.answer = 'by' in answer ? { question: answer.question, error: ASK_AGAIN } : answerTo(state, answer.question)
    }
    this.renderAnalyzePane()
  },
  renderAnalyzePane(this: App): void {
    if (this.isPaneOpen(PANE)) this.analyzePane?.render()
  },

  // ---- questions ----

  /** Answers a question about the list; one that isn't understood here may go to a language model. */
  async analyzeAsk(this: App, text: string): Promise<void> {
    const state = this.azState
    if ('empty' in state) return
    const question = text.trim()
    state.question = question
    state.busy = null
    state.answer = null
    if (question && !follow(this, state)) state.answer = { question, error: CHANGED }
    else if (question) {
      const answer = answerTo(state, question)
      state.answer = answer
      const { on = true, model = '' } = this.settings.analyzeAi ?? {}
      const models = this._aiModels ?? []
      const [first] = models
      if (first !== undefined && on && isUnanswered(answer)) {
        await this.askModel(state, answer, models.includes(model) ? model : first)
        return
      }
    }
    this.renderAnalyzePane()
  },
  /** Has a language model say what a question asks, and answers that. */
  async askModel(this: App, state: AnalyzeState, local: Answered, model: string): Promise<void> {
    const { question } = local
    state.busy = `Asking ${model}...`
    state.answer = null
    this.renderAnalyzePane()
    const reply = await this.api.aiAsk({ model, prompt: aiPrompt(state.prof, question) })
    // Another list or another question has taken its place.
    if (this.azState !== state || state.question !== question) return
    const read = 'text' in reply ? fromAi(reply.text, state.prof) : null
    const answer = read && runQuery(state.src, state.prof, read)
    state.busy = null
    if (answer && !('error' in answer)) state.answer = { ...answer, question, by: model }
    else {
      state.answer = local
      if ('error' in reply && reply.error === 'offline') this._aiModels = []
      else if ('error' in local) {
        state.answer = { ...local, error: `${local.error} (${model} couldn't answer it either.)` }
      }
    }
    this.renderAnalyzePane()
    // The list may have changed meanwhile.
    this.analyzeAgain()
  },
  /** Asks once which language models there are. */
  async askForModels(this: App): Promise<void> {
    this._aiModels = []
    const reply = await this.api.aiModels()
    if (!('models' in reply) || reply.models.length === 0) return
    this._aiModels = reply.models
    this.renderAnalyzePane()
  },

  // ---- inserting ----

  /** Puts what a card shows into the workbook. */
  analyzeInsert(this: App, insert: InsertSpec | null | undefined, title = ''): void {
    const state = this.azState
    if ('empty' in state || !insert) return
    if (!follow(this, state)) {
      toast(CHANGED)
      return
    }
    if (insert.as === 'pivot') {
      const [type, options] = insert.chart ? CHARTS[insert.chart] : []
      const chart = type && { ...options, type, title: insert.name ?? (title || 'auto') }
      this.createPivot(state.ref, null, { fields: insert.spec, chart })
      return
    }
    const { sheet } = state.src
    const chart = chartBeside(state, insert)
    if (!sheet || !chart) return
    chart.anchor = this.placeBeside(state.src.range, chart.w, chart.h, sheet)
    const isDone = this.act('Insert Chart', drawingsOf(sheet), () => {
      sheet.charts.push(chart)
      return true
    })
    if (!isDone) return
    if (this.sheet !== sheet) this.activateSheet(sheet)
    this.showWhole(chart)
    this.selectChart(chart.id)
    toast('The chart is next to the data.', NOTICE_SHOWN)
  },
}
type Analyzing = typeof operations
declare module '../../app.ts' {
  interface App extends Analyzing {}
}

export function installAnalyze(): void {
  extend(App, operations)
  followPaused(
    PAUSE,
    app => app.isPaneOpen(PANE),
    app => app.analyzeAgain(),
  )
  hearOfWorkbooks('analyzePane', {
    after(app) {
      if (app.isPaneOpen(PANE)) app.analyzeLook()
      else app.azState = { empty: true }
    },
  })
}
