// The proofing tools that load when one of them is first called: `proofing.ts` has their names.
import { App } from '../../app.ts'
import { installAutoCorrectDialog } from './autocorrect-dialog.ts'
import { installSpelling } from './spelling.ts'

export function installProofingTools(): void {
  installSpelling(App)
  installAutoCorrectDialog(App)
}
