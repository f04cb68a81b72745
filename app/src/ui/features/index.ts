// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { installSelected } from '../sheet/selection/selected.ts'
import { installRunning } from '../window/act.ts'
import { installGate } from '../window/gate.ts'
import { installGoalSeeking } from './analysis/index.ts'
import { installAuditing } from './auditing.ts'
import { installCalculation } from './calculation.ts'
import { installClearing } from './clear.ts'
import { installClipboard } from './clipboard/index.ts'
import { installRules } from './conditional-formats/index.ts'
import { installCellLists } from './entry/cell-lists.ts'
import { installFunctionInserting } from './entry/insert-function.ts'
import { installInsertNow } from './entry/insert-now.ts'
import { installSymbolDialog } from './entry/symbol-dialog.ts'
import { installValidationDialog } from './entry/validation-dialog.ts'
import { installOpening } from './files/open.ts'
import { installSaving } from './files/save.ts'
import { installFilling } from './fill/index.ts'
import { installFindReplace } from './find/find-replace.ts'
import { installGoToDialogs } from './find/go-to-dialogs.ts'
import { installFinding } from './find/index.ts'
import { installGoToSpecial } from './find/special.ts'
import { installFormats } from './format/index.ts'
import { installFunctionDialogs } from './formulas/index.ts'
import { installHelp } from './help/index.ts'
import { installLegalDialogs } from './legal/index.ts'
import { installLinkDialog } from './links.ts'
import { installLists } from './lists/index.ts'
import { installNameDialogs } from './names/index.ts'
import { installNotes } from './notes.ts'
import { installOptionsDialog } from './options/index.ts'
import { installPageCommands } from './page/index.ts'
import { installProtectionDialogs } from './protection/index.ts'
import { installRowsAndColumns } from './rows-columns/index.ts'
import { installTemplates } from './templates/index.ts'
import { installCurrentTheme } from './themes/current.ts'
import { installViews } from './view/index.ts'

export function installActions(app: typeof App): void {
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
  installLinkDialog()
  installProtectionDialogs()
  installCellLists(app)
  installClipboard(app)
  installInsertNow(app)
  installFilling(app)
  installLists(app)
  installFinding(app)
  installFindReplace()
  installGoToDialogs()
  installCalculation(app)
  installGoToSpecial(app)
}

export function installActions2(app: typeof App): void {
  installPageCommands(app)
  installTemplates(app)
  installCurrentTheme(app)
  installOptionsDialog()
  installSymbolDialog()
  installHelp()
  installLegalDialogs()
  installAuditing(app)
  installGoalSeeking(app)
  installValidationDialog()
  installFunctionInserting(app)
  installFunctionDialogs()
  installNameDialogs()
}
