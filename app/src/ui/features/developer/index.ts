// Tools of the Developer tab: properties of objects and sheets, the workbook's UserForms, XML maps, and the Document
// Panel. They load when they are first used.
import type { App } from '../../app.ts'
import { extendLater, wrap } from '../../compose.ts'
import { installXml } from '../xml/index.ts'

/** The Document Panel among the panes. */
export const DOCUMENT_PANEL = 'document'

export function installDevTools(app: typeof App): void {
  installXml(app)
  extendLater(app, ['devPropsDialog', 'runDialog', 'toggleDocPanel'], async () =>
    (await import('./windows.ts')).installDevWindows(app),
  )
  wrap(
    app,
    'loadWorkbook',
    load =>
      async function (...args) {
        await load.apply(this, args)
        if (this.isPaneOpen(DOCUMENT_PANEL)) await this.toggleDocPanel(true)
      },
  )
}
