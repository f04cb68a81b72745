// The proofing tools that load when one of them is first called: `proofing.ts` has their names.
import { App } from '../../app.ts'
import { installAccessibilityCheck } from './accessibility.ts'
import { installAutoCorrectDialog } from './autocorrect-dialog.ts'
import { installEditLinks } from './edit-links.ts'
import { installLanguagePane } from './language-pane.ts'
import { installSpelling } from './spelling.ts'
import { installTrackingDialogs } from './tracking-dialogs.ts'
import { installTranslator } from './translator.ts'

export function installProofingTools(): void {
  installSpelling(App)
  installAccessibilityCheck(App)
  installTrackingDialogs(App)
  installEditLinks(App)
  installLanguagePane(App)
  installTranslator(App)
  installAutoCorrectDialog(App)
}
