// Rules for cells, and the dialogs that make, edit and order conditional formats.
import type { App } from '../../app.ts'
import { installRuleOperations } from './operations.ts'

export function installRules(app: typeof App): void {
  installRuleOperations(app)
}
