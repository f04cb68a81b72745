// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { installClearing } from './clear.ts'
import { installClipboard } from './clipboard.ts'
import { installFormatting } from './formats.ts'
import { installInsertNow } from './insert-now.ts'
import { installOpening } from './open.ts'
import { installRunning } from './run.ts'
import { installSaving } from './save.ts'
import { installSelected } from './selected.ts'

export function installActions(app: typeof App): void {
  installRunning(app)
  installSelected(app)
  installOpening(app)
  installSaving(app)
  installFormatting(app)
  installClearing(app)
  installClipboard(app)
  installInsertNow(app)
}
