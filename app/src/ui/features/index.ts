// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { extendLater } from '../compose.ts'
import { installSelected } from '../sheet/selection/selected.ts'
import { installRunning } from '../window/act.ts'
import { installGate } from '../window/gate.ts'
import { installGoalSeeking } from './analysis/index.ts'
import { installClipboard } from './clipboard/index.ts'
import { installSystemClipboard } from './clipboard/system.ts'
import { installRules } from './conditional-formats/index.ts'
import { installCellLists } from './entry/cell-lists.ts'
import { installClearing } from './entry/clear.ts'
import { installFunctionInserting } from './entry/insert-into-formula.ts'
import { installInsertNow } from './entry/insert-now.ts'
import { installOpening } from './files/open.ts'
import { installSaving } from './files/save.ts'
import { installFilling } from './fill/index.ts'
import { installFinding } from './find/index.ts'
import { installGoToSpecial } from './find/special.ts'
import { installFormats } from './format/index.ts'
import { installAuditing } from './formulas/auditing.ts'
import { installCalculation } from './formulas/calculation.ts'
import { installLater } from './later.ts'
import { installLegalDialogs } from './legal/index.ts'
import { installLists } from './lists/index.ts'
import { installPageCommands } from './page/index.ts'
import { installNotes } from './review/notes.ts'
import { installRowsAndColumns } from './rows-columns/index.ts'
import { installCurrentTheme } from './themes/current.ts'
import { installViews } from './view/index.ts'

export function installActions(app: typeof App): void {
  installLater()
  installGate(app)
  installRunning(app)
  installSelected(app)
  installOpening(app)
  installSaving(app)
  installFormats(app)
  installRules(app)
  installClearing(app)
  installRowsAndColumns(app)
  installViews(app)
  installNotes(app)
  installCellLists(app)
  installClipboard(app)
  installSystemClipboard(app)
  installInsertNow(app)
  installFilling(app)
  installLists(app)
  installFinding(app)
  installCalculation(app)
  installGoToSpecial(app)
  installPageCommands(app)
  extendLater(app, ['buildTemplate'], async () => (await import('./templates/index.ts')).installTemplates(app))
  installCurrentTheme(app)
  installLegalDialogs()
  installAuditing(app)
  installGoalSeeking(app)
  installFunctionInserting(app)
}
