// Opens the query editor, which loads then.
import type { Query } from '../../../../engine/data/query/index.ts'
import type { App } from '../../../app.ts'
import { extend } from '../../../compose.ts'
import { keysWaitFor } from '../../../widgets/early-keys.ts'
import type { QueryEditor } from './window.ts'

const NO_QUERIES =
  'There are no queries in this workbook yet. Use Get Data (From Text/CSV, From Web, From Table/Range and others) to start one.'

const operations = {
  /** Opens the editor on the query of the table at the active cell, or on the first one. */
  async openPowerQuery(this: App): Promise<void> {
    const query = this.queryHere() ?? this.wb.queries[0]
    if (query) await this.openQueryEditor(query)
    else await this.dialogs.alert(NO_QUERIES, 'Power Query Editor')
  },
  /**
   * Opens the editor on a query and resolves once it shows its table; null when an editor is open. `isNew`: the
   * workbook doesn't hold the query yet. `firstStep` opens the dialog of one at once.
   */
  async openQueryEditor(
    this: App,
    query: Query,
    { isNew = false, firstStep }: { isNew?: boolean; firstStep?: 'join' | 'append' } = {},
  ): Promise<QueryEditor | null> {
    const { QueryEditor } = await keysWaitFor(import('./window.ts'))
    if (this._queryEditor || (this.editor.active && !this.editor.commit())) return null
    const editor = new QueryEditor(this, query, isNew)
    this._queryEditor = editor
    await editor.refresh()
    if (firstStep) await editor.begins(firstStep)
    return editor
  },
}
type Opening = typeof operations
declare module '../../../app.ts' {
  interface App extends Opening {}
}

export function installQueryEditor(app: typeof App): void {
  extend(app, operations)
}
