// Conditional formats: the dialogs that make, edit and order their rules.
import { installFormatPicker } from './format-picker.ts'
import { installRulesManager } from './manager.ts'
import { installQuickRules } from './quick.ts'
import { installRuleEditor } from './rule-editor.ts'

export function installRuleDialogs(): void {
  installFormatPicker()
  installRuleEditor()
  installQuickRules()
  installRulesManager()
}
