// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { installOpening } from './open.ts'
import { installRunning } from './run.ts'
import { installSaving } from './save.ts'
import { installSelected } from './selected.ts'

export function installActions(app: typeof App): void {
  installRunning(app)
  installSelected(app)
  installOpening(app)
  installSaving(app)
}
