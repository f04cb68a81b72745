// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { installAutoSum } from './auto-sum.ts'
import { installBorders } from './borders.ts'
import { installCellDialogs } from './cell-dialogs.ts'
import { installCellLists } from './cell-lists.ts'
import { installClearing } from './clear.ts'
import { installClipboard } from './clipboard.ts'
import { installFilling } from './fill/index.ts'
import { installFilters } from './filter/index.ts'
import { installFlashFill } from './flash-fill.ts'
import { installFormatCommands } from './format-commands.ts'
import { installFormatting } from './formats.ts'
import { installFreezing } from './freeze.ts'
import { installHiding } from './hiding.ts'
import { installInsertNow } from './insert-now.ts'
import { installLines } from './lines.ts'
import { installMerging } from './merge.ts'
import { installNotes } from './notes.ts'
import { installOpening } from './open.ts'
import { installRunning } from './run.ts'
import { installSaving } from './save.ts'
import { installSelected } from './selected.ts'
import { installShifting } from './shifting.ts'
import { installSizes } from './sizes.ts'
import { installSorting } from './sort/index.ts'
import { installSplitting } from './split.ts'

export function installActions(app: typeof App): void {
  installRunning(app)
  installSelected(app)
  installOpening(app)
  installSaving(app)
  installFormatting(app)
  installFormatCommands(app)
  installBorders(app)
  installClearing(app)
  installMerging(app)
  installSizes(app)
  installHiding(app)
  installLines(app)
  installShifting(app)
  installFreezing(app)
  installSplitting(app)
  installNotes(app)
  installCellLists(app)
  installCellDialogs()
  installClipboard(app)
  installInsertNow(app)
  installFilling(app)
  installFlashFill(app)
  installAutoSum(app)
  installSorting(app)
  installFilters(app)
}
