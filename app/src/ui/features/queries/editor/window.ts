// The query editor: a surface over the window that shows a query's table after each of its steps. It works on a copy of
// the query; the workbook changes when its user keeps the changes.

import { pause } from '../../../../engine/core/platform.ts'
import { counted } from '../../../../engine/core/texts.ts'
import {
  type ColumnType,
  describe,
  hasQuery,
  type NewStep,
  newId,
  paced,
  type Query,
  type QueryColumn,
  Stopped,
  sourceText,
  stepName,
  typesStep,
} from '../../../../engine/data/query/index.ts'
import type { App } from '../../../app.ts'
import { inp, ownKeys } from '../../../widgets/dialogs.ts'
import { icon } from '../../../widgets/icons/index.ts'
import { el, toast } from '../../../widgets/index.ts'
import { Surface } from '../../../widgets/surface.ts'
import { queryIcon } from '../managing.ts'
import { chooseSource } from '../outside-places.ts'
import { renameColumn } from './columns.ts'
import { Draft } from './draft.ts'
import { dialogOf } from './editing.ts'
import { PREVIEW_ROWS, PreviewGrid } from './grid.ts'
import { joinDialog } from './join-dialog.ts'
import { Results, type View } from './results.ts'
import { askSource } from './source-dialog.ts'
import { appendDialog } from './step-dialogs.ts'
import { StepsList } from './steps-list.ts'
import { Tools } from './tools.ts'

const TITLE = 'Power Query Editor'
const WIDTH = 1500
const NAME_TAKEN = 'That name is empty, or another query has it.'
const NOTHING: View = { table: null, error: null, errStep: null }
const TEXTS = 'input, textarea, select'

/** How the editor closes: null asks about changes. */
export type Closing = 'load' | 'loadTo' | 'discard' | null

export class QueryEditor {
  readonly app: App
  readonly results: Results
  /** What shows: the table after the selected step, or why there is none. */
  view: View = NOTHING
  /** Names of the selected columns, in the order in which they were selected. */
  selCols: readonly string[] = []
  private edit: Draft
  /** Counts the results asked for: only the latest one shows. */
  private token = 0
  private isClosing = false
  private readonly surface: Surface
  private readonly name = inp('', { 'aria-label': 'Query name' })
  private readonly queries = el('div', { class: 'qe-queries' })
  private readonly formula = el('div', { class: 'qe-formula' })
  private readonly error = el('div', { class: 'qe-error', role: 'alert', hidden: true })
  private readonly steps: StepsList
  private readonly grid: PreviewGrid
  private readonly tools: Tools

  constructor(app: App, query: Query, isNew: boolean) {
    this.app = app
    this.results = new Results(app.wb, app.queryEnv())
    this.edit = new Draft(query, isNew)
    this.steps = new StepsList(this)
    this.grid = new PreviewGrid(this)
    this.tools = new Tools(this)
    this.name.addEventListener('change', () => this.rename(this.name.value.trim()))
    ownKeys(this.name, ({ key }) => {
      if (key === 'Enter') this.surface.element.focus()
      return key === 'Enter'
    })
    this.surface = new Surface(app, {
      name: 'qe',
      title: TITLE,
      icon: 'queries',
      tools: this.tools.element,
      left: [el('h2', null, 'Queries'), this.queries],
      body: [this.formula, this.error, this.grid.element],
      right: [
        el('h2', null, 'Query Settings'),
        el('h3', null, 'Name'),
        el('div', { class: 'qe-name' }, this.name),
        el('h3', null, 'Applied Steps'),
        this.steps.element,
      ],
      maxWidth: WIDTH,
      onClose: () => void this.close(null),
      onKey: event => this.takeKey(event),
    })
    this.surface.open()
    this.begin(this.edit)
  }

  // ---- the query ----

  get draft(): Query {
    return this.edit.query
  }
  /** The selected place among the steps: 0 for the source, n for step n - 1. */
  get cur(): number {
    return this.edit.cur
  }
  get columns(): string[] {
    return this.view.table?.cols.map(({ name }) => name) ?? []
  }
  /** Columns that the steps up to the selected one filter. */
  get filteredColumns(): Set<string> {
    return new Set(this.draft.steps.slice(0, this.cur).flatMap(step => (step.type === 'filter' ? [step.col] : [])))
  }
  get otherQueries(): string[] {
    const { id, name } = this.draft
    return this.app.wb.queries.filter(other => other.id !== id && other.name !== name).map(other => other.name)
  }

  /** Starts on a query, with all its steps applied. */
  private begin(edit: Draft): void {
    this.edit = edit
    this.selCols = []
    this.results.forget()
    this.view = NOTHING
    this.showName()
    this.render()
  }
  private showName(): void {
    const { name } = this.draft
    this.name.value = name
    this.surface.setTitle(`${name} - ${TITLE}`)
  }
  private rename(name: string): void {
    const { id, name: old } = this.draft
    if (name === old) return
    if (name === '' || hasQuery(this.app.wb, name, id)) toast(NAME_TAKEN)
    else {
      this.draft.name = name
      this.edit.changed = true
    }
    this.showName()
    this.renderQueries()
  }
  /** Asks for the description of the query. */
  async describe(): Promise<void> {
    const { draft } = this
    const text = await this.app.dialogs.prompt('Query Properties', 'Description', draft.desc, { multiline: true })
    if (text === null || text.trim() === (draft.desc ?? '')) return
    if (text.trim() === '') delete draft.desc
    else draft.desc = text.trim()
    this.edit.changed = true
  }

  // ---- steps ----

  /** Changes the steps and shows what comes of it. */
  change(how: (edit: Draft) => void): void {
    how(this.edit)
    void this.refresh()
  }
  /** Adds a step after the selected one. */
  addStep(step: NewStep): void {
    this.change(edit => edit.add(step))
  }
  /** Adds a step, or puts it in the place of step `k`, which keeps its name. */
  save(step: NewStep, k?: number): void {
    this.change(edit => (k === undefined ? edit.add(step) : edit.replace(k, step)))
  }
  /**
   * Adds a step that leaves texts, and a second one with the types that these turn out to have: their numbers would be
   * loaded as texts.
   */
  async addTyped(step: NewStep, isNew: (column: QueryColumn) => boolean): Promise<void> {
    const { edit } = this
    edit.add(step)
    const place = edit.cur
    await this.refresh()
    const { table, error } = this.view
    if (!table || error !== null) return
    const places = table.cols.flatMap((column, c) => (isNew(column) ? [c] : []))
    const types = await paced(typesStep(table, places, newId), pause)
    if (types && this.edit === edit && edit.cur === place) this.addStep(types)
  }
  setTypes(names: readonly string[], type: ColumnType): void {
    this.change(edit => edit.setTypes(names, type))
  }
  renameStep(k: number, name: string): void {
    this.edit.rename(k, name)
  }
  /** Selects a place among the steps; resolves when its table shows. */
  step(place: number): Promise<void> {
    this.edit.cur = place
    return this.refresh()
  }
  /** Opens the dialog of a step over the table that the step gets. */
  async editStep(k: number): Promise<void> {
    const step = this.draft.steps[k]
    const open = step && dialogOf(step)
    if (!open) return
    await this.step(k)
    if (this.cur !== k) return
    await open(this, k)
    if (this.cur === k) await this.step(k + 1)
  }
  /** Asks where the query reads its data. */
  async editSource(): Promise<void> {
    const source = await askSource(this)
    if (!source) return
    chooseSource(this.app, source)
    this.draft.source = source
    this.edit.changed = true
    await this.readAgain()
  }

  // ---- columns ----

  /** Selects columns by their names. */
  select(names: readonly string[]): void {
    this.selCols = [...names]
    this.grid.select()
    this.tools.follow()
  }
  /** The user has selected other columns in the preview. */
  selectionChanged(names: readonly string[]): void {
    this.selCols = names
    this.tools.follow()
  }
  /** Whether enough columns are selected; says so if not. */
  needCols(count = 1): boolean {
    if (this.selCols.length >= count) return true
    toast(
      count === 1
        ? 'Select a column first (click its header).'
        : `Select ${count} or more columns first (Ctrl+click their headers).`,
    )
    return false
  }

  // ---- what shows ----

  /** Reads the source and the other queries again. */
  readAgain(): Promise<void> {
    this.results.forget()
    return this.refresh()
  }
  /** Shows the table after the selected step. */
  async refresh(): Promise<void> {
    const token = ++this.token
    this.surface.setStatus('Loading...')
    this.grid.element.ariaBusy = 'true'
    this.steps.render()
    const rest = async (): Promise<void> => {
      await pause()
      if (token !== this.token) throw new Stopped()
    }
    try {
      const view = await this.results.after(this.draft, this.cur, rest)
      if (token !== this.token) return
      this.view = view
    } catch (failure) {
      if (failure instanceof Stopped) return
      throw failure
    }
    const { columns } = this
    if (this.view.table) this.selCols = this.selCols.filter(name => columns.includes(name))
    this.grid.element.ariaBusy = 'false'
    this.render()
    this.renderStatus()
  }

  private render(): void {
    this.grid.render()
    this.steps.render()
    this.tools.follow()
    this.renderQueries()
    this.renderError()
    const step = this.draft.steps[this.cur - 1]
    const text = step ? `= ${describe(step)}` : `= Source: ${sourceText(this.draft.source)}`
    this.formula.textContent = text
    this.formula.title = text
  }
  private renderError(): void {
    const { table, error, errStep } = this.view
    this.error.hidden = error === null
    const step = this.draft.steps[errStep ?? -1]
    const where = table && step && `The table below is the data before the step "${stepName(step)}".`
    this.error.replaceChildren(
      el('div', null, `${step ? 'Expression' : 'DataSource'}.Error: ${error}`),
      ...(where ? [el('div', null, where)] : []),
    )
  }
  private renderStatus(): void {
    const { table, error } = this.view
    const { errors } = this.grid
    if (error !== null) this.surface.setStatus('This step has an error.', 'bad')
    else if (table) {
      const { cols, rows } = table
      const cut = rows.length > PREVIEW_ROWS && ` (THE PREVIEW SHOWS THE FIRST ${PREVIEW_ROWS.toLocaleString('en-US')})`
      const wrong = errors > 0 && `   ·   ${counted(errors, 'ERROR', 'ERRORS')}`
      const text = `${counted(cols.length, 'COLUMN', 'COLUMNS')}, ${counted(rows.length, 'ROW', 'ROWS')}${cut || ''}${wrong || ''}`
      this.surface.setStatus(text, errors > 0 ? 'bad' : 'plain')
    } else this.surface.setStatus('')
  }
  private renderQueries(): void {
    const { draft } = this
    const stored = this.app.wb.queries
    const all = stored.map(query => (query.id === draft.id ? draft : query))
    if (!all.includes(draft)) all.push(draft)
    this.queries.replaceChildren(
      ...all.map(query =>
        el(
          'button',
          {
            type: 'button',
            class: 'qe-query',
            'aria-current': query === draft && 'true',
            title: query === draft ? query.name : `Open ${query.name}`,
            onClick: () => query !== draft && void this.switchTo(query.id),
          },
          el('span', { class: 'toolIcon', html: icon(queryIcon(query)) }),
          el('span', null, query.name),
        ),
      ),
    )
  }

  private takeKey({ target, key, altKey, ctrlKey, shiftKey }: KeyboardEvent): boolean {
    if (!(target instanceof Element) || target.matches(TEXTS) || ctrlKey || this.selCols.length === 0) return false
    const isInGrid = this.grid.element.contains(target)
    if (key === 'Delete' && this.view.table) this.addStep({ type: 'removeCols', cols: [...this.selCols] })
    else if (isInGrid && altKey && key === 'ArrowDown') this.grid.openMenu('filter')
    else if (isInGrid && (key === 'ContextMenu' || (key === 'F10' && shiftKey))) this.grid.openMenu('columns')
    else if (isInGrid && key === 'F2') void renameColumn(this, this.selCols[0]!)
    else return false
    return true
  }

  // ---- leaving the query ----

  /** Stores the draft and loads it; false when the workbook doesn't hold it afterwards. */
  private async commit(): Promise<boolean> {
    const { query, isNew } = this.edit
    const load = query.load ?? { to: 'table' }
    if (await this.app.commitQuery({ ...query, load }, { isNew })) return true
    const stored = this.app.findQuery(query.id)
    const recipe = ({ name, source, steps }: Query): string => JSON.stringify([name, source, steps])
    return stored !== null && recipe(stored) === recipe(query)
  }

  private async switchTo(id: Query['id']): Promise<void> {
    if (this.isClosing) return
    this.isClosing = true
    try {
      if (this.edit.changed) {
        const text = `Keep the changes to "${this.draft.name}"? Keeping them loads it now.`
        const answer = await this.app.dialogs.choice(text, ['Keep', 'Discard', 'Cancel'], TITLE)
        if (answer === null || answer === 'Cancel') return
        if (answer === 'Keep' && !(await this.commit())) return
      }
      const other = this.app.findQuery(id)
      if (!other) return
      this.begin(new Draft(other, false))
    } finally {
      this.isClosing = false
    }
    await this.refresh()
  }

  /** Closes the editor, unless its user wants to go on or the changes can't be kept. */
  async close(how: Closing): Promise<void> {
    if (this.isClosing) return
    this.isClosing = true
    try {
      if (await this.mayClose(how)) this.leave()
    } finally {
      this.isClosing = false
    }
  }
  private async mayClose(how: Closing): Promise<boolean> {
    if (how === 'discard') return true
    if (how === null) {
      if (!this.edit.changed) return true
      const labels = ['Keep', 'Discard', 'Cancel'] as const
      const answer = await this.app.dialogs.choice('Do you want to keep your changes?', labels, TITLE)
      if (answer !== 'Keep') return answer === 'Discard'
    }
    if (how === 'loadTo') {
      const load = await this.app.loadToDialog(this.draft.load)
      if (!load) return false
      this.draft.load = load
    }
    return this.commit()
  }
  /** Takes the editor off the screen; what wasn't kept is lost. */
  leave(): void {
    this.token++
    this.results.forget()
    this.surface.close()
    if (this.app._queryEditor === this) this.app._queryEditor = null
  }

  /** Opens the dialog of a first step. */
  async begins(kind: 'join' | 'append'): Promise<void> {
    await (kind === 'join' ? joinDialog(this) : appendDialog(this))
  }
}
