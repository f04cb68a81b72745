// The dialogs of all features: a part of the program that loads after the start. `later.ts` has their names.
import { installGoalSeekDialog } from './analysis/goal-seek-dialog.ts'
import { installPasteSpecial } from './clipboard/paste-special.ts'
import { installFormatPicker } from './conditional-formats/format-picker.ts'
import { installRulesManager } from './conditional-formats/manager.ts'
import { installQuickRules } from './conditional-formats/quick.ts'
import { installRuleEditor } from './conditional-formats/rule-editor.ts'
import { installLinkDialog } from './entry/links.ts'
import { installSymbolDialog } from './entry/symbol-dialog.ts'
import { installValidationDialog } from './entry/validation-dialog.ts'
import { installSeriesDialog } from './fill/series-dialog.ts'
import { installFindReplace } from './find/find-replace.ts'
import { installGoToDialogs } from './find/go-to-dialogs.ts'
import { installFormatCells } from './format/format-cells/index.ts'
import { installNewStyle } from './format/new-style.ts'
import { installFunctionDialogs } from './formulas/index.ts'
import { installHelp } from './help/index.ts'
import { installDataDialogs } from './lists/data-dialogs.ts'
import { installFilterDialogs } from './lists/filter/dialogs.ts'
import { installSortDialog } from './lists/sort/dialog.ts'
import { installNameDialogs } from './names/index.ts'
import { installOptionsDialog } from './options/index.ts'
import { installPageDialogs } from './page/page-setup-dialog.ts'
import { installProtectionDialogs } from './protection/dialogs.ts'
import { installCellDialogs } from './rows-columns/dialogs.ts'
import { installZoomDialog } from './view/zoom-dialog.ts'

/** Gives the dialogs their code. */
export function installDialogs(): void {
  installGoalSeekDialog()
  installFormatPicker()
  installRuleEditor()
  installQuickRules()
  installRulesManager()
  installPasteSpecial()
  installSeriesDialog()
  installFormatCells()
  installNewStyle()
  installSortDialog()
  installFilterDialogs()
  installDataDialogs()
  installCellDialogs()
  installZoomDialog()
  installPageDialogs()
  installLinkDialog()
  installProtectionDialogs()
  installFindReplace()
  installGoToDialogs()
  installOptionsDialog()
  installSymbolDialog()
  installHelp()
  installValidationDialog()
  installFunctionDialogs()
  installNameDialogs()
}
