// From a query to a sheet table: asking where it goes, running the query, and writing what it gives as one step.
import { addr } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import {
  keepRecipes,
  LOAD_NOTES,
  type Loaded,
  type LoadPlan,
  loadedTable,
  loadWork,
  paced,
  planLoad,
  type Query,
  QueryError,
  type QueryLoad,
  type QueryTable,
  queryUses,
  type RunCache,
  removeLoad,
  renameQueryRefs,
  runQuery,
  shown,
} from '../../../engine/data/query/index.ts'
import { stepAside } from '../../../engine/drawing/stepping-aside.ts'
import { refilterRows } from '../../../engine/edit/filter/refilter.ts'
import { unsummedIn } from '../../../engine/review/hints/unsummed.ts'
import { dataR1, dataR2 } from '../../../engine/tables/index.ts'
import type { Table } from '../../../engine/types.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { choosesOption, complain, radio, radios, refPicker, side, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { type UndoStep, WORKBOOK } from '../../window/undo/index.ts'
import { noLongerMatch } from '../notices/index.ts'
import { placeIn } from '../pivots/create-dialog.ts'
import { textOfNumbers } from '../rows-columns/lines.ts'
import { type Busy, wasStopped } from './running.ts'

const BAD_PLACE = "The reference isn't valid. Type a cell like A1."
const STOPPED = 'Loading was stopped before it finished.'

/**
 * Steps that made the table which a new query reads, by the query's id. They are undone together with its first load.
 */
export const begunWith = new Map<string, UndoStep>()

/** The table of a run, with all results that it took; or why there is none. */
type Outcome =
  { table: QueryTable; results: RunCache; message: null } | { table: null; message: string; isStopped: boolean }

async function outcomeOf(app: App, query: Query): Promise<Outcome> {
  const results: RunCache = new Map()
  try {
    const { table, error } = await app.queryBusy(`Loading "${query.name}"...`, ({ env }) =>
      runQuery(app.wb, query, env, { cache: results }),
    )
    return table ? { table, results, message: null } : { table, message: error.message, isStopped: false }
  } catch (failure) {
    if (!wasStopped(failure)) throw failure
    return { table: null, message: STOPPED, isStopped: true }
  }
}

/** Where a result goes, or the sentence that says why it can't go there. */
export function placeFor(app: App, query: Query, table: QueryTable, before?: Query): LoadPlan | string {
  try {
    return planLoad(app.wb, query, table, before)
  } catch (failure) {
    if (failure instanceof QueryError) return failure.message
    throw failure
  }
}

// ---- column widths ----

const [NARROWEST, WIDEST] = [40, 420]
/** Pixels beside a header, where its filter button stands, and beside a value. */
const [HEADER_ROOM, VALUE_ROOM] = [30, 14]
const MEASURED_ROWS = 300

/** Makes the query's columns as wide as their headers and first rows need. */
function fitQueryColumns(
  app: App,
  sheet: Sheet,
  table: Table,
  { cols, rows }: Pick<QueryTable, 'cols' | 'rows'>,
): void {
  const first = dataR1(table)
  for (const [i, { type }] of cols.entries()) {
    const c = table.c1 + i
    const width = (r: number, text: string): number => app.grid.textWidth(text, app.cssFont(sheet.getStyle(r, c)))
    let widest = width(table.r1, table.columns[i]?.name ?? '') + HEADER_ROOM
    for (const row of rows.slice(0, MEASURED_ROWS)) {
      const value = row[i]
      if (value === null || value === undefined) continue
      for (const line of shown(value, type).split('\n')) widest = Math.max(widest, width(first, line) + VALUE_ROOM)
    }
    sheet.colWidths.set(c, Math.round(Math.min(Math.max(widest, NARROWEST), WIDEST)))
  }
}

/** Writes a planned result into its table, inside a step; columns get the width they need, unless the query says no. */
export async function writeResult(app: App, plan: LoadPlan, { breathe }: Busy): Promise<Loaded> {
  const { old } = plan
  const before = old && { ...old }
  const loaded = await paced(loadWork(plan, app.sheet), breathe)
  const { r1, r2 } = loaded.table
  // Filters read the results of columns that people added.
  app.wb.recalc()
  refilterRows(loaded.sheet, { r1, r2: Math.max(r2, before?.r2 ?? r2) })
  if (plan.query.adjustWidth !== false || loaded.isReshaped) fitQueryColumns(app, loaded.sheet, loaded.table, plan)
  if (before) stepAside(loaded.sheet, [before], [loaded.table])
  return loaded
}

/** Tells of what people added to records of a query that are elsewhere now; null when there is nothing to tell. */
function strayedText({ name }: Query, { strayed, strayedMarks }: Loaded): string | null {
  const all = strayed + strayedMarks
  if (all === 0) return null
  const entries = strayed > 0 && counted(strayed, 'entry', 'entries')
  const marks = strayedMarks > 0 && counted(strayedMarks, 'cell with a note or color', 'cells with notes or colors')
  const what = [entries, marks].filter(Boolean).join(' and ')
  const where = all === 1 ? 'stands beside another row now, or has none' : 'stand beside other rows now, or have none'
  return `The rows of "${name}" have moved, but what you added to them has not: ${what} ${where}. Undo brings the earlier rows back.`
}

/** Tells which totals leave out columns that a source has more than before, such as another test; null when none does. */
function unsummedText({ query, old, from }: LoadPlan, { sheet, table }: Loaded): string | null {
  const last = from.lastIndexOf(-1)
  if (!old || last < 0) return null
  const first = from.findLastIndex((place, i) => i < last && place >= 0) + 1
  const added = { r1: dataR1(table), c1: table.c1 + first, r2: dataR2(table), c2: table.c1 + last }
  const text = unsummedIn(sheet, added)
  return text && `There are new columns in "${query.name}". ${text}`
}

/** Tells what a new load has done to the work of people. */
export function loadedOver(plan: LoadPlan, loaded: Loaded): string[] {
  const { query } = plan
  const changed = `Changes that were made in the data of "${query.name}" are gone: its source has replaced them. Undo brings them back.`
  const misled = noLongerMatch(loaded.misled, `the rows of "${query.name}"`)
  const misnumbered = textOfNumbers(loaded.misnumbered, loaded.sheet)
  const texts = [
    loaded.wasChanged ? changed : null,
    strayedText(query, loaded),
    misled,
    misnumbered,
    unsummedText(plan, loaded),
  ]
  return texts.filter(text => text !== null)
}

/** Puts a query among those of the workbook, in the place of its earlier version, with what went wrong. */
function keepQuery(wb: Workbook, own: Query, error: string | null | undefined): void {
  const place = wb.queries.findIndex(({ id }) => id === own.id)
  const before = wb.queries[place]
  if (before) wb.queries[place] = own
  else wb.queries.push(own)
  if (before && before.name !== own.name) renameQueryRefs(wb.queries, before.name, own.name)
  delete own.error
  if (error) own.error = error
}

/** Says which other queries may go by the earlier names of some columns; null when none uses the query. */
function aboutEarlierNames({ queries }: Workbook, { name }: Query, renamed: readonly string[]): string | null {
  const users = queries.filter(query => queryUses(query).includes(name)).map(query => query.name)
  if (renamed.length === 0 || users.length === 0) return null
  const verb = users.length === 1 ? 'uses' : 'use'
  return `${users.join(', ')} ${verb} "${name}" and may go by the earlier names of its columns: ${renamed.join(', ')}. Look through the steps there, too.`
}

const operations = {
  /** Asks where a query's result goes; null when cancelled. */
  async loadToDialog(this: App, current: QueryLoad | null): Promise<QueryLoad | null> {
    const { r, c } = this.sel.active
    const isLoaded = loadedTable(this.wb, { load: current }) !== null
    const how = radios(
      [
        ['table', 'Table'],
        ['none', 'Only Create Connection'],
      ],
      current?.to ?? 'table',
    )
    const [first] = how.element.getElementsByTagName('input')
    if (first) first.autofocus = true
    const [onNew] = radio('queryPlace', 'New worksheet', true, 'new')
    const [onExisting, isExisting] = radio('queryPlace', 'Existing worksheet:', false, 'existing')
    const [place, placeBox] = refPicker(this, `=${addr(r, c, true, true)}`, { single: true, withSheet: true })
    placeBox.ariaLabel = 'Cell'
    choosesOption(place, isExisting)
    const places = el(
      'fieldset',
      { class: 'stack queryPlaces' },
      el('div', null, 'Where do you want to put the data?'),
      onNew,
      side(onExisting, place),
    )
    const follow = (): void => {
      places.disabled = how.value === 'none'
    }
    how.element.addEventListener('change', follow)
    follow()

    let load: QueryLoad = { to: 'none' }
    const check = (): boolean => {
      if (how.value === 'none') return true
      load = isLoaded && current?.to === 'table' ? current : { to: 'table' }
      if (isLoaded || !isExisting.checked) return true
      const at = placeIn(this, placeBox.value.replace(/:[^:!]*$/, ''))
      if (!at) return complain(placeBox, BAD_PLACE)
      load = { to: 'table', at: { sheet: at.sheet.uid, r: at.r, c: at.c } }
      return true
    }
    const question = el('div', null, 'Select how you want to view this data in your workbook.')
    const body = stack(question, how.element, !isLoaded && places)
    return (await this.dialogs.form('Import Data', body, { check, width: 420 })) ? load : null
  },

  /**
   * Stores a new query, or a changed copy of one that the workbook has, and loads it. False when the user decided
   * otherwise or the result has no room; then a changed query is stored all the same, with the reason as its `error`.
   */
  async commitQuery(this: App, query: Query, how: { isNew?: boolean; label?: string } = {}): Promise<boolean> {
    const { isNew = false, label = isNew ? 'Load Query' : 'Edit Query' } = how
    if ((this.editor.active && !this.editor.commit()) || this.refusesChange(WORKBOOK)) return false
    const own = copyOf(query)
    const name = `"${own.name}"`
    const stored = this.findQuery(own.id)
    const old = stored && loadedTable(this.wb, stored)
    const isRemoved = old !== null && own.load?.to !== 'table'
    if (old && isRemoved) {
      const text = `${name} will only be a connection. Its table (${old.t.name}) and the data in it will be removed from the sheet "${old.sheet.name}".`
      if (!(await this.dialogs.confirm(text, 'Possible Data Loss', 'Continue'))) return false
    }
    const outcome = own.load?.to === 'table' ? await outcomeOf(this, own) : null
    if (outcome?.message && !outcome.isStopped) {
      const text = `${name} couldn't be loaded:\n\n${outcome.message}\n\nKeep the query anyway? You can fix it in the Power Query Editor.`
      if (!(await this.dialogs.confirm(text, 'Get Data', 'Keep Query'))) return false
    }
    const found = outcome?.table ? placeFor(this, own, outcome.table, stored ?? undefined) : null
    const [plan, refusal] = typeof found === 'string' ? [null, found] : [found, null]
    if (plan && plan.missed.length > 0) {
      const columns = plan.missed.map(column => `"${column}"`).join(', ')
      const text = `Formulas, charts, PivotTables or the data model read ${columns} of the table ${plan.old?.name}, and ${name} doesn't give this any more. They will show errors or other data.`
      if (!(await this.dialogs.confirm(text, 'Possible Data Loss', 'Continue'))) return false
    }

    const over: string[] = []
    const isDone = await this.queryChange(label, async step => {
      const { wb } = this
      step.changed = true
      if (old && stored && isRemoved) {
        wb.batch(() => removeLoad(wb, stored))
        refilterRows(old.sheet, old.t)
      }
      keepQuery(wb, own, refusal ?? outcome?.message)
      if (plan) {
        const loaded = await this.queryBusy(`Loading ${name}...`, busy => writeResult(this, plan, busy))
        over.push(...loadedOver(plan, loaded))
        if (outcome?.table) keepRecipes(wb, own, outcome.results)
      }
      if (own.load?.to !== 'table') for (const field of LOAD_NOTES) delete own[field]
      return true
    })
    if (!isDone) return false
    this.undo.join(begunWith.get(own.id))
    if (refusal) void this.dialogs.alert(refusal, 'Get Data')
    if (over.length > 0) await this.dialogs.alert(over.join('\n\n'), label)
    const stale = plan && aboutEarlierNames(this.wb, own, plan.renamed)
    if (stale) await this.dialogs.alert(stale, label)
    await this.afterQueryLoad(own)
    return refusal === null
  },

  /** Goes to the table of a query and opens the Queries & Connections pane. */
  async afterQueryLoad(this: App, query: Query): Promise<void> {
    const found = loadedTable(this.wb, this.findQuery(query.id) ?? query)
    if (found) {
      const { sheet, t } = found
      if (sheet !== this.sheet) this.activateSheet(sheet)
      this.selectCell(t.r1, t.c1)
      this.grid.scrollIntoView(t.r1, t.c1)
    }
    await this.openQueriesPane()
    this.refreshUI()
  },
}
type Loading = typeof operations
declare module '../../app.ts' {
  interface App extends Loading {}
}

export function installQueryLoading(app: typeof App): void {
  extend(app, operations)
}
