// The tools of the Developer tab that load together.
import type { App } from '../../app.ts'
import { installDocumentPanel } from './document-panel.ts'
import { installProperties } from './properties.ts'
import { installRunDialog } from './run-dialog.ts'

export function installDevWindows(app: typeof App): void {
  installProperties(app)
  installRunDialog(app)
  installDocumentPanel(app)
}
