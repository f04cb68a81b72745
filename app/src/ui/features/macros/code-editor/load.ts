// The code editor with all that features add to it. It loads when the editor is first opened.
import type { MacroModule } from '../../../../engine/workbook/macro-project.ts'
import { extendForNow } from '../../../compose.ts'
import { installUserForms } from '../../forms/designer.ts'
import { Vbe } from './window.ts'

/** What the designer of forms brings. */
const designer = {
  /** Adds a form and shows it. */
  insertUserForm(): void {},
  /** Shows the current form as a form or as code. */
  showFormView(_view: 'object' | 'code'): void {},
  /** Called with each module that is loaded, or null: shows the designer in place of the code, or the code. */
  formDesignerFor(_module: MacroModule | null): void {},
  /** What stands in the box of properties for a form that is being designed; null for all others. */
  formProps(_module: MacroModule): HTMLElement | null {
    return null
  },
  /** Shows a form as macros would. */
  runForm(_module: MacroModule): void {},
}
type Designer = typeof designer
declare module './window.ts' {
  interface Vbe extends Designer {}
}
extendForNow(Vbe, designer)
installUserForms(Vbe)

export { Vbe }
