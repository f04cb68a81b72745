// Rules for cells, and the dialogs that make, edit and order conditional formats.
import type { App } from '../../app.ts'
import { installFormatPicker } from './format-picker.ts'
import { installRulesManager } from './manager.ts'
import { installRuleOperations } from './operations.ts'
import { installQuickRules } from './quick.ts'
import { installRuleEditor } from './rule-editor.ts'

export function installRules(app: typeof App): void {
  installRuleOperations(app)
  installFormatPicker()
  installRuleEditor()
  installQuickRules()
  installRulesManager()
}
