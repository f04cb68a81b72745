// Tools of the Developer tab: properties of objects and sheets, the workbook's UserForms, XML maps, and the Document
// Panel. They load when they are first used.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { installXml } from '../xml/index.ts'

/** The Document Panel among the panes. */
export const DOCUMENT_PANEL = 'document'

export function installDevTools(app: typeof App): void {
  installXml(app)
  extendLater(app, ['devPropsDialog', 'runDialog', 'toggleDocPanel'], async () =>
    (await import('./windows.ts')).installDevWindows(app),
  )
  hearOfWorkbooks('documentPanel', {
    async after(app) {
      if (app.isPaneOpen(DOCUMENT_PANEL)) await app.toggleDocPanel(true)
    },
  })
}
