// What people do with the queries of a workbook: renaming, deleting, copying, loading them
// elsewhere, and their settings.
import {
  hasQuery,
  loadedTable,
  newId,
  newQueryName,
  type Query,
  queryUses,
  renameQueryRefs,
  sourceText,
} from '../../../engine/data/query/index.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, complain, field, fields, group, inp, remark, rowList, stack } from '../../widgets/dialogs.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, type MenuItem } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const NAME_TAKEN = 'A query with that name already exists.'
const SELECT_TABLE =
  'Select a cell in a table that a query loads, or right-click a query in the Queries & Connections pane.'

/** Changes the queries as one step. */
function change(app: App, label: string, make: () => void): void {
  if (app.act(label, WORKBOOK, make)) app.queriesChanged()
}

/** Gives a query another name, and has those that use it follow. */
function rename({ wb }: App, query: Query, name: string): void {
  if (name === query.name) return
  renameQueryRefs(wb.queries, query.name, name)
  query.name = name
}

const remove = ({ wb }: App, query: Query): void => {
  wb.queries = wb.queries.filter(({ id }) => id !== query.id)
}

/** Sets a field or takes it away. */
function setOrDrop<K extends keyof Query>(query: Query, name: K, value: Query[K] | undefined): void {
  if (value === undefined) delete query[name]
  else query[name] = value
}

export const queryIcon = ({ load }: Query): string => (load?.to === 'table' ? 'table' : 'connections')

const operations = {
  async renameQuery(this: App, query: Query): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const check = (answer: string): string | null => (hasQuery(this.wb, answer.trim(), query.id) ? NAME_TAKEN : null)
    const name = (await this.dialogs.prompt('Rename Query', 'Name', query.name, { check }))?.trim()
    const own = this.findQuery(query.id)
    if (name && own && name !== own.name) change(this, 'Rename Query', () => rename(this, own, name))
  },

  async deleteQuery(this: App, query: Query): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const { wb } = this
    const users = wb.queries.filter(other => other.id !== query.id && queryUses(other).includes(query.name))
    const table = loadedTable(wb, query)?.t
    const verb = users.length === 1 ? 'uses' : 'use'
    const text = [
      `Delete the query "${query.name}"?`,
      users.length > 0 && `${users.map(({ name }) => name).join(', ')} ${verb} it and will show an error.`,
      table && `Its table (${table.name}) stays on the sheet with its data, but won't refresh any more.`,
    ]
    if (!(await this.dialogs.confirm(text.filter(Boolean).join('\n\n'), 'Delete Query', 'Delete'))) return
    change(this, 'Delete Query', () => remove(this, query))
  },

  /** Makes the table at the active cell one of its own. */
  async unlinkQueryTable(this: App): Promise<void> {
    const query = this.queryHere()
    if (!query || this.refusesChange(WORKBOOK)) return
    const text = `The table will keep its data, but the query "${query.name}" will be removed from the workbook, so the table can't be refreshed any more.`
    if (await this.dialogs.confirm(text, 'Unlink', 'Unlink')) change(this, 'Unlink', () => remove(this, query))
  },

  /** Opens a copy of a query in the query editor, or a query that starts from its result. */
  duplicateQuery(this: App, query: Query, reference = false): void {
    const { id: _, load, rows, errors, sum, lost, gone, error, lastRefresh, ...copy } = copyOf(query)
    const own = { id: newId(), name: newQueryName(this.wb, query.name), load: null }
    const made: Query = reference
      ? { ...own, source: { kind: 'query', query: query.name }, steps: [] }
      : { ...copy, ...own }
    this.openQueryEditor(made, { isNew: true })
  },

  /** Asks where the result of a query goes, and loads it there. */
  async changeQueryLoad(this: App, query: Query): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const load = await this.loadToDialog(query.load)
    if (!load || (load.to === 'none' && query.load?.to !== 'table')) return
    await this.commitQuery({ ...query, load }, { label: 'Load To' })
  },

  queryMenuItems(this: App, query: Query): MenuItem[] {
    const item = (label: string, name: string, run: () => unknown): MenuItem => ({
      label,
      icon: name,
      run: () => void run(),
    })
    return [
      item('Edit', 'queries', () => this.openQueryEditor(query)),
      item('Delete', 'clear', () => this.deleteQuery(query)),
      item('Rename', 'rename', () => this.renameQuery(query)),
      { ...item('Refresh', 'refresh', () => this.refreshQueries([query])), disabled: query.load?.to !== 'table' },
      item('Load To...', 'table', () => this.changeQueryLoad(query)),
      item('Duplicate', 'dupCol', () => this.duplicateQuery(query)),
      item('Reference', 'connections', () => this.duplicateQuery(query, true)),
      item('Merge...', 'mergeQ', () => this.combineQueries('join', query.name)),
      item('Append...', 'appendQ', () => this.combineQueries('append', query.name)),
      { sep: true },
      item('Properties...', 'properties', () => this.queryProperties(query)),
    ]
  },

  /** Name, description and refresh settings of a query. */
  async queryProperties(this: App, query: Query): Promise<void> {
    const name = inp(query.name)
    const description = el('textarea', { rows: 3 })
    description.value = query.desc ?? ''
    const last = query.lastRefresh ? new Date(query.lastRefresh).toLocaleString() : 'Never'
    const [onOpen, refreshesOnOpen] = chk('Refresh data when opening the file', query.refreshOnOpen)
    const [withAll, refreshesWithAll] = chk('Refresh this query with Refresh All', query.refreshAll !== false)
    const [width, adjustsWidth] = chk('Adjust column width', query.adjustWidth !== false)
    const [format, keepsFormat] = chk('Preserve cell formatting', query.keepFormat !== false)
    const check = (): boolean => {
      const wanted = name.value.trim()
      if (wanted === '') return false
      return hasQuery(this.wb, wanted, query.id) ? complain(name, NAME_TAKEN) : true
    }
    const body = stack(
      fields(field('Query name', name), field('Description', description)),
      remark(`Source: ${sourceText(query.source)}`),
      remark(`Last refreshed: ${last}`),
      group('Refresh control', onOpen, withAll),
      group('Data formatting and layout', width, format),
    )
    if (!(await this.dialogs.form('Query Properties', body, { check, width: 460 }))) return
    const own = this.findQuery(query.id)
    if (!own) return
    change(this, 'Query Properties', () => {
      rename(this, own, name.value.trim())
      setOrDrop(own, 'desc', description.value.trim() || undefined)
      setOrDrop(own, 'refreshOnOpen', refreshesOnOpen.checked || undefined)
      setOrDrop(own, 'refreshAll', refreshesWithAll.checked ? undefined : false)
      setOrDrop(own, 'adjustWidth', adjustsWidth.checked ? undefined : false)
      setOrDrop(own, 'keepFormat', keepsFormat.checked ? undefined : false)
    })
  },

  /** The settings of the query at the active cell, or of the only one there is. */
  async dataProperties(this: App): Promise<void> {
    const { queries } = this.wb
    const query = this.queryHere() ?? (queries.length === 1 ? queries[0]! : null)
    if (query) await this.queryProperties(query)
    else {
      const text = queries.length > 0 ? SELECT_TABLE : 'This workbook has no queries yet. Use Get Data to make one.'
      await this.dialogs.alert(text, 'Properties')
    }
  },

  /** Lists the queries of the workbook; opening one shows its table, or asks where to load it. */
  async existingConnections(this: App): Promise<void> {
    const { queries } = this.wb
    const title = 'Existing Connections'
    const [first] = queries
    if (!first) {
      const text = 'This workbook has no queries or connections yet. Use Get Data to make one.'
      await this.dialogs.alert(text, title)
      return
    }
    const row = (query: Query) =>
      [
        query,
        el(
          'div',
          { class: 'sourceItem' },
          el('span', { html: icon(queryIcon(query)) }),
          el('div', null, el('div', null, query.name), el('div', { class: 'muted' }, sourceText(query.source))),
        ),
      ] as const
    const list = rowList(queries.map(row), first, () => {}, {
      class: 'connectionList',
      'aria-label': title,
      onDblclick: () => this.dialogs.topButtons[0]?.click(),
    })
    const body = stack(remark('Connections in this workbook'), list.element)
    if (!(await this.dialogs.form(title, body, { ok: 'Open', width: 480 })) || !list.value) return
    if (loadedTable(this.wb, list.value)) await this.afterQueryLoad(list.value)
    else await this.changeQueryLoad(list.value)
  },
}
type Managing = typeof operations
declare module '../../app.ts' {
  interface App extends Managing {}
}

export function installQueryManagement(app: typeof App): void {
  extend(app, operations)
}
