// Everything of queries that isn't needed before their first use; it loads together.
import type { App } from '../../app.ts'
import { installQueryEditor } from './editor/index.ts'
import { installGetData } from './get-data.ts'
import { installQueryLoading } from './loading.ts'
import { installQueryManagement } from './managing.ts'
import { installQueriesPane } from './pane.ts'
import { installQueryRefresh } from './refresh.ts'
import { installQueryRunning } from './running.ts'

export function installQueryWindows(app: typeof App): void {
  for (const install of [
    installQueryRunning,
    installGetData,
    installQueryLoading,
    installQueryRefresh,
    installQueryManagement,
    installQueriesPane,
    installQueryEditor,
  ]) {
    install(app)
  }
}
