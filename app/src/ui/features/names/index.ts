// Defined names: the dialogs that define, list and use them.
import { installCreateNames } from './create.ts'
import { installNameDialog } from './define.ts'
import { installNameManager } from './manager.ts'
import { installPasteNames } from './paste.ts'

export function installNameDialogs(): void {
  installNameDialog()
  installNameManager()
  installCreateNames()
  installPasteNames()
}
