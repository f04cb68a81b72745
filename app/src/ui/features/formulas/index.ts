// The dialogs that help to write formulas.

import { installArgumentsDialog } from './arguments.ts'
import { installFunctionDialog } from './insert-function.ts'

export function installFunctionDialogs(): void {
  installFunctionDialog()
  installArgumentsDialog()
}
