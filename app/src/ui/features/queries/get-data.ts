// Get Data: from a file, an address, a database or a table of this workbook to a new query. Each flow reads its source
// once, shows what it holds, and makes a query that isn't part of the workbook before its user says so.
import { counted, messageOf } from '../../../engine/core/texts.ts'
import {
  autoWork,
  baseName,
  decodeText,
  ENCODINGS,
  finish,
  htmlTables,
  jsonDocument,
  jsonLists,
  jsonTable,
  newId,
  newQueryName,
  numberedName,
  paced,
  pageTable,
  parseJson,
  type Query,
  QueryError,
  type QuerySource,
  type QueryTable,
  quotedName,
  sourceTable,
  stem,
  textTable,
  type WebAnswer,
  type WrittenAs,
  webText,
  withFound,
  workbookItem,
  workbookItems,
} from '../../../engine/data/query/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { field, fields, labelOf, sel, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { type UndoStep, WORKBOOK } from '../../window/undo/index.ts'
import { enterData } from './enter-data.ts'
import { begunWith } from './loading.ts'
import { type NavigatorItem, navigator, type Picked, sourceDialog } from './navigator.ts'
import { choosePlace, chooseSource, webPlace } from './outside-places.ts'
import { Preview } from './preview.ts'
import { wasStopped } from './running.ts'
import { writtenFields } from './written-fields.ts'

type GetDataKind = 'text' | 'workbook' | 'json' | 'web' | 'sqlite' | 'table' | 'enter'

const TITLE = 'Get Data'
/** Lines of a text and rows of a workbook that a preview reads. */
const PREVIEW_LINES = 220

const FILES = {
  text: ['Text Files', 'csv', 'txt', 'tsv', 'prn'],
  workbook: ['Workbooks', 'xlsx', 'xlsm', 'xls', 'quinta'],
  json: ['JSON Files', 'json'],
  sqlite: ['SQLite Databases', 'db', 'sqlite', 'sqlite3', 'db3'],
} as const

const pickFile = (app: App, kind: keyof typeof FILES): Promise<string | null> => {
  const [name, ...extensions] = FILES[kind]
  const all = { name: 'All Files', extensions: ['*'] }
  return app.api.dataPick({ title: 'Import Data', filters: [{ name, extensions }, all] })
}

// ---- files ----

/** The beginning of a text, as far as its preview reads it; quoted fields may go on over several lines. */
function startOf(text: string): string {
  let end = 0
  for (let line = 0; line < PREVIEW_LINES; line++) {
    const next = text.indexOf('\n', end)
    if (next < 0) return text
    end = next + 1
  }
  return text.slice(0, end)
}

const startTable = (text: string, chosen?: WrittenAs): QueryTable => finish(textTable(startOf(text), chosen))

async function fromText(app: App, path: string): Promise<Picked | null> {
  const bytes = await app.queryBusy(`Reading ${baseName(path)}...`, ({ env }) => env.readBytes(path))
  app.rememberSource({ kind: 'text', path }, baseName(path))
  const preview = new Preview(app)
  const encodings = sel(ENCODINGS, 'auto')
  const written = writtenFields()
  const show = (): void => {
    try {
      preview.show(startTable(decodeText(bytes, encodings.value), written.chosen))
    } catch (failure) {
      preview.say(messageOf(failure))
    }
  }
  for (const list of [encodings, ...written.lists]) list.addEventListener('change', show)
  show()
  const [delimiter, ...others] = written.fields
  const body = el(
    'div',
    { class: 'textSource' },
    el(
      'div',
      { class: 'textSettings' },
      ...[delimiter, field('Encoding', encodings), ...others].map(one => fields(one)),
    ),
    preview.element,
  )
  return sourceDialog(app, baseName(path), body, async () => {
    const encoding = encodings.value === 'auto' ? {} : { encoding: encodings.value }
    const source: QuerySource = { kind: 'text', path, ...encoding, ...written.chosen }
    return preview.apply(await app.newQuery(stem(path), source))
  })
}

async function fromWorkbook(app: App, path: string): Promise<Picked | null> {
  const wb = await app.queryBusy(`Reading ${baseName(path)}...`, ({ env }) => env.readWorkbook(path))
  const items = workbookItems(wb)
  if (items.length === 0) throw new QueryError('This workbook has no tables or sheets with data.')
  app.rememberSource({ kind: 'workbook', path }, baseName(path))
  return navigator(
    app,
    baseName(path),
    items.map(({ kind, name, sheet }): NavigatorItem => {
      const item = kind === 'table' ? { table: name } : { sheet: name }
      return {
        label: name,
        sub: kind === 'table' ? `Table on ${sheet}` : 'Sheet',
        icon: kind === 'table' ? 'table' : 'workbookFile',
        load: () => workbookItem(wb, item, PREVIEW_LINES),
        make: () => app.newQuery(name, { kind: 'workbook', path, item }),
      }
    }),
  )
}

async function fromJson(app: App, path: string): Promise<Picked | null> {
  const bytes = await app.queryBusy(`Reading ${baseName(path)}...`, ({ env }) => env.readBytes(path))
  const document = jsonDocument(decodeText(bytes))
  app.rememberSource({ kind: 'json', path }, baseName(path))
  return jsonNavigator(app, baseName(path), document, (json, label) => {
    const name = json === '' || json === '$record' ? stem(path) : label.split('.').at(-1)!
    return app.newQuery(name, { kind: 'json', path, item: { json } })
  })
}

function jsonNavigator(
  app: App,
  title: string,
  document: unknown,
  make: (path: string, label: string) => Promise<Query | null>,
): Promise<Picked | null> {
  const lists = jsonLists(document)
  if (lists.length === 0) throw new QueryError('There are no lists of records in this JSON.')
  return navigator(
    app,
    title,
    lists.map(({ path, label, count }) => ({
      label,
      sub: counted(count, 'record'),
      icon: 'jsonFile',
      load: () => jsonTable(document, path),
      make: () => make(path, label),
    })),
  )
}

// ---- the web ----

/** A name for the query of an address: its last part, or the site. */
function pageName(address: string): string {
  try {
    const { pathname, host } = new URL(address)
    const name = decodeURIComponent(pathname.split('/').filter(Boolean).at(-1) ?? '') || host
    return name === host ? name : name.replace(/\.[a-z\d]+$/i, '')
  } catch {
    return 'Web'
  }
}

async function askAddress(app: App): Promise<string | null> {
  const { recentSources = [] } = app.settings
  const last = recentSources.find(({ src }) => src.kind === 'web')?.src.url
  const answer = (await app.dialogs.prompt('From Web', 'URL', last ?? 'https://', { width: 520 }))?.trim()
  return answer && answer !== 'https://' ? answer : null
}

/** The document of a JSON answer; undefined when the answer is something else. */
function jsonAnswer({ contentType }: WebAnswer, text: string): unknown {
  if (!/json/i.test(contentType) && !/^\s*[[{]/.test(text)) return undefined
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}

const isCsv = ({ contentType }: WebAnswer, url: string): boolean =>
  /csv|text\/plain/i.test(contentType) || /\.csv(?:[?#]|$)/i.test(url)

const NO_TABLES =
  "Quintabel didn't find any tables on that page. Pages that build their tables with scripts after they load can't be read."

async function fromWeb(app: App, address: string): Promise<Picked | null> {
  const url = /^https?:\/\//i.test(address.trim()) ? address.trim() : `https://${address.trim()}`
  choosePlace(app, webPlace(url))
  const answer = await app.queryBusy(`Reading ${url}...`, ({ env }) => env.fetchUrl(url))
  if ('error' in answer) {
    await app.dialogs.alert(answer.error, 'From Web')
    return null
  }
  app.rememberSource({ kind: 'web', url }, url)
  const text = webText(answer)
  const name = pageName(url)
  const document = jsonAnswer(answer, text)
  if (document !== undefined) {
    return jsonNavigator(app, url, document, json => app.newQuery(name, { kind: 'web', url, item: { json } }))
  }
  if (isCsv(answer, url)) {
    const preview = new Preview(app)
    preview.show(startTable(text))
    const body = el('div', { class: 'textSource' }, preview.element)
    return sourceDialog(app, url, body, async () =>
      preview.apply(await app.newQuery(name, { kind: 'web', url, item: { csv: true } })),
    )
  }
  const tables = htmlTables(text)
  if (tables.length === 0) {
    await app.dialogs.alert(NO_TABLES, 'From Web')
    return null
  }
  return navigator(
    app,
    url,
    tables.map(({ name: number, caption, rows }, table) => ({
      label: caption ? `${number}: ${caption.slice(0, 60)}` : number,
      sub: counted(rows.length, 'row'),
      load: () => pageTable(text, tables[table]!),
      make: () => app.newQuery(caption?.slice(0, 40) || `${name} ${number}`, { kind: 'web', url, item: { table } }),
    })),
  )
}

// ---- databases ----

const PREVIEW_RECORDS = 200

async function fromSqlite(app: App, path: string): Promise<Picked | null> {
  const answer = await app.queryBusy(`Reading ${baseName(path)}...`, () => app.api.dataSqliteTables(path))
  const problem = (answer && 'error' in answer && answer.error) || (!answer && 'The database could not be read.')
  if (problem || 'error' in answer || answer.tables.length === 0) {
    await app.dialogs.alert(problem || 'This database has no tables.', 'From SQLite Database')
    return null
  }
  app.rememberSource({ kind: 'sqlite', path }, baseName(path))
  const statement = el('textarea', { rows: 3, placeholder: 'Like: SELECT * FROM jobs WHERE amount > 100' })
  const env = app.queryEnv()
  const load = async (name: string): Promise<QueryTable> => {
    const rows = await env.sqlite(path, `SELECT * FROM ${quotedName(name)} LIMIT ${PREVIEW_RECORDS}`)
    if ('error' in rows) throw new QueryError(rows.error)
    return { cols: rows.columns.map(column => ({ name: column, type: 'any' })), rows: rows.rows, named: true }
  }
  return navigator(
    app,
    baseName(path),
    answer.tables.map(({ name, view }) => ({
      label: name,
      sub: view ? 'View' : 'Table',
      icon: 'database',
      load: () => load(name),
      make: () => app.newQuery(name, { kind: 'sqlite', path, item: name }),
    })),
    {
      extra: stack(labelOf(statement, 'SQL statement (optional, used instead of the table)'), statement),
      override: () => {
        const sql = statement.value.trim()
        return sql === '' ? null : () => app.newQuery(stem(path), { kind: 'sqlite', path, sql })
      },
    },
  )
}

// ---- this workbook ----

async function fromTable(app: App): Promise<void> {
  let table = app.tableHere()
  let made: UndoStep | undefined
  if (!table) {
    const answer = await app.createTable('TableStyleMedium2')
    if (!answer) return
    table = typeof answer === 'object' ? answer : app.tableHere()
    made = app.undo.undos.at(-1)
  }
  const query = table && (await app.newQuery(table.name, { kind: 'table', item: { table: table.name } }))
  if (!query) return
  if (made) begunWith.set(query.id, made)
  app.openQueryEditor(query, { isNew: true })
}

const FLOWS = { text: fromText, workbook: fromWorkbook, json: fromJson, web: fromWeb, sqlite: fromSqlite } as const

async function pickSource(app: App, kind: keyof typeof FLOWS, given?: string): Promise<Picked | null> {
  const source = given ?? (kind === 'web' ? await askAddress(app) : await pickFile(app, kind))
  if (!source) return null
  choosePlace(app, source)
  return FLOWS[kind](app, source)
}

const operations = {
  /** Makes a new query from a source; `given` is its path or address, which isn't asked for then. */
  async getData(this: App, kind: GetDataKind, given?: string): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    try {
      if (kind === 'table') await fromTable(this)
      else if (kind === 'enter') await this.enterData()
      else if (Object.hasOwn(FLOWS, kind)) {
        const picked = await pickSource(this, kind, given)
        if (picked) await this.finishNewQuery(picked)
      }
    } catch (failure) {
      if (!wasStopped(failure)) await this.dialogs.alert(messageOf(failure), TITLE)
    }
  },

  /**
   * A query over a source, with the steps that find its headers and types. Not part of the workbook yet; null when the
   * source can't be read, and the user was told.
   */
  async newQuery(this: App, name: string, source: QuerySource): Promise<Query | null> {
    chooseSource(this, source)
    try {
      return await this.queryBusy('Reading the data...', async ({ env }) => {
        const table = await sourceTable(this.wb, { source }, env)
        const steps = await paced(autoWork(table, newId), env.pause)
        return { id: newId(), name: newQueryName(this.wb, name), source: withFound(source, table), steps, load: null }
      })
    } catch (failure) {
      if (!wasStopped(failure)) await this.dialogs.alert(messageOf(failure), TITLE)
      return null
    }
  },

  /** Does with a new query what its user chose. */
  async finishNewQuery(this: App, { query, how }: Picked): Promise<void> {
    if (how === 'transform') {
      this.openQueryEditor(query, { isNew: true })
      return
    }
    const load = how === 'loadTo' ? await this.loadToDialog(null) : ({ to: 'table' } as const)
    if (load) await this.commitQuery({ ...query, load }, { isNew: true })
  },

  /** Asks for typed or pasted data. Gives the changed source of a query that has some; makes a new query otherwise. */
  async enterData(this: App, old?: Query): Promise<QuerySource | null> {
    const entered = await enterData(this, old)
    if (!entered) return null
    if (old) return entered.source
    const query = await this.newQuery(entered.name, entered.source)
    if (query) this.openQueryEditor(query, { isNew: true })
    return null
  },

  /** Starts a query that merges another with a third, or appends one to it, in the query editor. */
  async combineQueries(this: App, kind: 'join' | 'append', first?: string): Promise<void> {
    const [title, verb, question] =
      kind === 'join'
        ? (['Merge', 'merge', 'Start from the rows of:'] as const)
        : (['Append', 'append', 'Add rows below the rows of:'] as const)
    const names = this.wb.queries.map(({ name }) => name)
    if (names.length < 2) {
      await this.dialogs.alert(`You need two queries to ${verb}. Use Get Data to make them first.`, title)
      return
    }
    let from = first
    if (from === undefined) {
      const list = sel(names, this.queryHere()?.name ?? names[0])
      if (!(await this.dialogs.form(title, stack(labelOf(list, question), list), { width: 360 }))) return
      from = list.value
    }
    const query: Query = {
      id: newId(),
      name: numberedName(this.wb, title),
      source: { kind: 'query', query: from },
      steps: [],
      load: null,
    }
    this.openQueryEditor(query, { isNew: true, firstStep: kind })
  },
}
type GetData = typeof operations
declare module '../../app.ts' {
  interface App extends GetData {}
}

export function installGetData(app: typeof App): void {
  extend(app, operations)
}
