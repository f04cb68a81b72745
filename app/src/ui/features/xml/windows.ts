// Everything of XML that isn't needed before its first use; it loads together.
import type { App } from '../../app.ts'
import { installXmlDialogs } from './dialogs.ts'
import { installXmlFiles } from './files.ts'
import { installXmlPane } from './pane.ts'

export function installXmlWindows(app: typeof App): void {
  installXmlFiles(app)
  installXmlDialogs(app)
  installXmlPane(app)
}
