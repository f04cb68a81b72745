// Data Analysis: its dialogs and tools load when they are first asked for. A window that another one opened for the
// results of a tool finds its workbook here.
import { App } from '../../../app.ts'
import { extendLater, wrap } from '../../../compose.ts'

const STASH = 'stash:'

export function installToolPak(app: typeof App): void {
  extendLater(app, ['dataAnalysisDialog', 'toolDialog', 'toolHelp'], async () =>
    (await import('./dialog.ts')).installToolDialogs(App),
  )
  wrap(
    app,
    'openPath',
    previous =>
      async function (path) {
        if (!path.startsWith(STASH)) return previous.call(this, path)
        const { openStashed } = await import('./stash.ts')
        return openStashed(this, path.slice(STASH.length))
      },
  )
}
