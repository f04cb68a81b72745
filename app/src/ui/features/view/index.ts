// How the window shows a sheet: frozen and split panes, and zoom.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { installClipHistory } from '../clipboard/history.ts'
import { installFormulaToolsLater } from '../review/later.ts'
import { installWindows } from '../windows/index.ts'
import { installFreezing } from './freeze.ts'
import { installSplitting } from './split.ts'
import { installZooming } from './zoom.ts'

export function installViews(app: typeof App): void {
  installFreezing(app)
  installSplitting(app)
  installZooming(app)
  extendLater(app, ['addView', 'addViewDialog', 'customViewsDialog', 'sheetBackground', 'showView'], async () =>
    (await import('./tools.ts')).installViewDialogs(),
  )
}

/** Tools that help to see more at once: other windows, watched cells, what was copied before. */
export function installViewTools(app: typeof App): void {
  installWindows(app)
  installFormulaToolsLater(app)
  installClipHistory(app)
}
