// Editing commands and the file workflow. Each group of commands is a file with an installer of its own.
import type { App } from '../app.ts'
import { installSelected } from '../sheet/selection/selected.ts'
import { installRunning } from '../window/act.ts'
import { installGate } from '../window/gate.ts'
import { installGoalSeek } from './analysis/goal-seek.ts'
import { installGoalSeekDialog } from './analysis/goal-seek-dialog.ts'
import { installAuditing } from './auditing.ts'
import { installCalculation } from './calculation.ts'
import { installClearing } from './clear.ts'
import { installClipboard } from './clipboard/index.ts'
import { installPasteSpecial } from './clipboard/paste-special.ts'
import { installRuleDialogs } from './conditional-formats/index.ts'
import { installRules } from './conditional-formats/operations.ts'
import { installCellLists } from './entry/cell-lists.ts'
import { installFunctionInserting } from './entry/insert-function.ts'
import { installInsertNow } from './entry/insert-now.ts'
import { installSymbolDialog } from './entry/symbol-dialog.ts'
import { installValidationDialog } from './entry/validation-dialog.ts'
import { installOpening } from './files/open.ts'
import { installSaving } from './files/save.ts'
import { installAutoSum } from './fill/auto-sum.ts'
import { installFlashFill } from './fill/flash-fill.ts'
import { installFilling } from './fill/index.ts'
import { installJustify } from './fill/justify.ts'
import { installSeriesDialog } from './fill/series-dialog.ts'
import { installFindReplace } from './find/find-replace.ts'
import { installGoToDialogs } from './find/go-to-dialogs.ts'
import { installFinding } from './find/index.ts'
import { installGoToSpecial } from './find/special.ts'
import { installBorders } from './format/borders.ts'
import { installCellStyles } from './format/cell-styles.ts'
import { installFormatCells } from './format/format-cells/index.ts'
import { installFormatting } from './format/formats.ts'
import { installMerging } from './format/merge.ts'
import { installNewStyle } from './format/new-style.ts'
import { installFormatCommands } from './format/operations.ts'
import { installPainter } from './format/painter.ts'
import { installArgumentsDialog } from './formulas/arguments.ts'
import { installFunctionDialog } from './formulas/insert-function.ts'
import { installHelp } from './help/index.ts'
import { installLegalDialogs } from './legal/index.ts'
import { installLinkDialog } from './links.ts'
import { installDataDialogs } from './lists/data-dialogs.ts'
import { installListTools } from './lists/data-tools.ts'
import { installFilterDialogs } from './lists/filter/dialogs.ts'
import { installFilters } from './lists/filter/index.ts'
import { installSortDialog } from './lists/sort/dialog.ts'
import { installSorting } from './lists/sort/index.ts'
import { installNameDialogs } from './names/index.ts'
import { installNotes } from './notes.ts'
import { installOptionsDialog } from './options/index.ts'
import { installPageCommands } from './page/index.ts'
import { installPageDialogs } from './page/page-setup-dialog.ts'
import { installProtectionDialogs } from './protection/index.ts'
import { installCellDialogs } from './rows-columns/dialogs.ts'
import { installHiding } from './rows-columns/hiding.ts'
import { installLines } from './rows-columns/lines.ts'
import { installShifting } from './rows-columns/shifting.ts'
import { installSizes } from './rows-columns/sizes.ts'
import { installTemplates } from './templates/index.ts'
import { installFreezing } from './view/freeze.ts'
import { installSplitting } from './view/split.ts'
import { installZooming } from './view/zoom.ts'
import { installZoomDialog } from './view/zoom-dialog.ts'

export function installActions(app: typeof App): void {
  installGate(app)
  installRunning(app)
  installSelected(app)
  installOpening(app)
  installSaving(app)
  installFormatting(app)
  installFormatCommands(app)
  installFormatCells()
  installNewStyle()
  installRuleDialogs()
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
  installLinkDialog()
  installProtectionDialogs()
  installCellLists(app)
  installCellDialogs()
  installClipboard(app)
  installPasteSpecial()
  installInsertNow(app)
  installFilling(app)
  installSeriesDialog()
  installFlashFill(app)
  installAutoSum(app)
  installSorting(app)
  installSortDialog()
  installFilters(app)
  installFilterDialogs()
  installListTools(app)
  installDataDialogs()
  installFinding(app)
  installFindReplace()
  installGoToDialogs()
  installCalculation(app)
  installGoToSpecial(app)
}

export function installActions2(app: typeof App): void {
  installPainter(app)
  installCellStyles(app)
  installPageCommands(app)
  installTemplates(app)
  installPageDialogs()
  installOptionsDialog()
  installZoomDialog()
  installSymbolDialog()
  installHelp()
  installLegalDialogs()
  installJustify(app)
  installAuditing(app)
  installGoalSeek(app)
  installGoalSeekDialog()
  installRules(app)
  installValidationDialog()
  installZooming(app)
  installFunctionInserting(app)
  installFunctionDialog()
  installArgumentsDialog()
  installNameDialogs()
}
