// Queries in the window. What the ribbon and the cells ask at every paint stands here; Get Data, loading, refreshing,
// the pane and the dialogs load together when the first of them is used.

import { queryOfTable } from '../../../engine/data/query/references.ts'
import type { Query } from '../../../engine/workbook/query-records.ts'
import type { App } from '../../app.ts'
import { extend, extendLater, wrap } from '../../compose.ts'
import type { MenuItems } from '../../widgets/index.ts'
import { hideMessageBar, showMessageBar } from '../../widgets/message-bars.ts'
import type { RecentSource } from '../../window/options.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import type { QueryEditor } from './editor/window.ts'

export const PANE = 'queries'

/** Icons of the kinds of sources. */
const SOURCE_ICON = new Map([
  ['text', 'csv'],
  ['workbook', 'workbookFile'],
  ['web', 'web'],
  ['sqlite', 'database'],
  ['json', 'jsonFile'],
  ['table', 'table'],
  ['query', 'queries'],
  ['blank', 'table'],
])
const sourceIcon = (kind: string): string => SOURCE_ICON.get(kind) ?? 'getData'

const KINDS = ['text', 'workbook', 'json', 'web', 'sqlite'] as const
type RecentKind = (typeof KINDS)[number]
const isRecentKind = (kind: string): kind is RecentKind => KINDS.some(known => known === kind)

const MOST_RECENT = 12
const keyOf = ({ kind, path = '', url = '' }: RecentSource['src']): string => [kind, path, url].join('\n')

/** Offers to refresh the queries that want it when a workbook opens: they read from outside, so its user decides. */
function offerRefresh(app: App): void {
  const wanted = app.wb.queries.filter(({ refreshOnOpen, load }) => refreshOnOpen && load?.to === 'table')
  if (app.offersRefresh) hideMessageBar(PANE)
  app.offersRefresh = wanted.length > 0
  if (wanted.length === 0) return
  const ids = new Set(wanted.map(({ id }) => id))
  const [what, whose] = wanted.length === 1 ? ['a query', 'its source'] : [`${wanted.length} queries`, 'their sources']
  showMessageBar(PANE, {
    title: 'SECURITY WARNING',
    text: `This workbook refreshes ${what} from ${whose} when it opens. That has been turned off.`,
    button: 'Enable Content',
    run: () => void app.refreshQueries(app.wb.queries.filter(({ id }) => ids.has(id))),
  })
}

const state: {
  /** A bar has offered to refresh the queries of the workbook. */
  offersRefresh: boolean
  /** The query editor, while it is open. */
  _queryEditor: QueryEditor | null
} = { offersRefresh: false, _queryEditor: null }

const operations = {
  ...state,

  findQuery(this: App, id: string): Query | null {
    return this.wb.queries.find(query => query.id === id) ?? null
  },
  /** The query whose table holds the active cell. */
  queryHere(this: App): Query | null {
    if (this.wb.queries.length === 0) return null
    const table = this.tableHere()
    return table && queryOfTable(this.wb, table.name)
  },

  /** Puts a source at the head of Recent Sources. */
  rememberSource(this: App, src: RecentSource['src'], label: string): void {
    const { recentSources = [] } = this.settings
    const others = recentSources.filter(source => keyOf(source.src) !== keyOf(src))
    this.settings.recentSources = [{ src, label, at: Date.now() }, ...others].slice(0, MOST_RECENT)
    void this.saveSettings()
  },
  recentSourcesMenu(this: App): MenuItems {
    const { recentSources = [] } = this.settings
    if (recentSources.length === 0) return [{ label: 'No recent sources yet', disabled: true }]
    return recentSources.map(({ src: { kind, path, url }, label }) => ({
      label,
      icon: sourceIcon(kind),
      run: () => void (isRecentKind(kind) && this.getData(kind, path ?? url)),
    }))
  },

  /** Draws the Queries & Connections pane again, if it is open. */
  renderQueriesPane(this: App): void {
    if (this.isPaneOpen(PANE)) this.queriesPane?.render()
  },
  toggleQueriesPane(this: App): void {
    if (this.isPaneOpen(PANE)) this.closeQueriesPane()
    else void this.openQueriesPane()
  },
  closeQueriesPane(this: App): void {
    this.leavePane(PANE)
  },
}
type Queries = typeof operations
declare module '../../app.ts' {
  interface App extends Queries {}
}

export function installQueries(app: typeof App): void {
  extend(app, operations)
  extendLater(
    app,
    [
      'changeQueryLoad',
      'combineQueries',
      'dataProperties',
      'deleteQuery',
      'duplicateQuery',
      'existingConnections',
      'getData',
      'openPowerQuery',
      'openQueriesPane',
      'openQueryEditor',
      'queryProperties',
      'refreshAllData',
      'refreshHere',
      'refreshQueries',
      'renameQuery',
      'unlinkQueryTable',
    ],
    async () => (await import('./windows.ts')).installQueryWindows(app),
  )
  hearOfWorkbooks('queries', {
    after(app) {
      app._queryEditor?.leave()
      app.renderQueriesPane()
      offerRefresh(app)
    },
  })
  // A workbook that opens goes to another window while the editor of this one is open.
  wrap(
    app,
    'isPristine',
    isPristine =>
      function () {
        return !this._queryEditor && isPristine.call(this)
      },
  )
  // Nor does an update of the program end that work.
  wrap(
    app,
    'prepareForUpdate',
    prepare =>
      async function () {
        const prepared = await prepare.call(this)
        return prepared && this._queryEditor ? { ...prepared, notKept: true } : prepared
      },
  )
  // Steps that are not kept yet are asked about before the window closes. A computer that shuts down doesn't wait.
  wrap(
    app,
    'requestClose',
    'queries',
    close =>
      async function (atOnce) {
        if (!atOnce) await this._queryEditor?.close(null)
        if (atOnce || !this._queryEditor) await close.call(this, atOnce)
      },
  )
}
