// Showing one of the workbook's UserForms.
import type { MacroModule } from '../../../engine/workbook/macro-project.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { listBox, stack } from '../../widgets/dialogs.ts'

const TITLE = 'Run Dialog'
const NO_FORMS = 'This workbook has no UserForms. Make one in Visual Basic (Alt+F11) with Insert UserForm.'
const MOST_ROWS = 8

/** A form's name, with its caption when that says something else. */
function labelOf({ name, form }: MacroModule): string {
  const caption = form?.['caption']
  return typeof caption === 'string' && caption !== '' && caption !== name ? `${name} (${caption})` : name
}

const operations = {
  /** Shows the workbook's UserForm; asks which one where there are several. */
  async runDialog(this: App): Promise<void> {
    const forms = this.vbaModules().filter(({ kind }) => kind === 'form')
    let [form] = forms
    if (!form) {
      await this.dialogs.alert(NO_FORMS, TITLE)
      return
    }
    if (forms.length > 1) {
      const list = listBox(
        forms.map(own => [own.name, labelOf(own)] as const),
        form.name,
        Math.min(forms.length, MOST_ROWS),
        { 'aria-label': 'Forms' },
      )
      const body = stack('Dialog to run:', list)
      if (!(await this.dialogs.form(TITLE, body, { ok: 'Run', width: 320 }))) return
      form = forms[list.selectedIndex] ?? form
    }
    await this.connectMacros()
    if (!this.macrosBlocked(form.name)) await this.showUserForm(form.name)
  },
}
type RunDialog = typeof operations
declare module '../../app.ts' {
  interface App extends RunDialog {}
}

export function installRunDialog(app: typeof App): void {
  extend(app, operations)
}
