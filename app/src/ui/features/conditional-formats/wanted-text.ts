// The field for the text that a rule looks for: the text itself, or a formula for the cell that holds it.
import type { ConditionalFormat } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { refPicker } from '../../widgets/dialogs.ts'
import { checkLimit } from './rule.ts'

export interface WantedText {
  element: HTMLElement
  read(): Pick<ConditionalFormat, 'text' | 'formula'>
  /** Whether it can be found; says below the field what is wrong. */
  check(): boolean
}

/** Makes the field. It starts from the rule that is edited, or from a text. */
export function wantedText(app: App, before: ConditionalFormat | undefined, text = ''): WantedText {
  const shown = before?.formula ?? before?.text ?? text
  const [element, box] = refPicker(app, shown, { formula: true, title: 'Text' })
  box.ariaLabel = 'Text'
  const isAsBefore = (): boolean => before !== undefined && box.value === shown
  return {
    element,
    read() {
      // The text of a file may begin with "=".
      const isFormula = isAsBefore() ? before?.formula !== undefined : /^=./.test(box.value)
      return isFormula ? { formula: box.value } : { text: box.value }
    },
    check: () => isAsBefore() || checkLimit(box),
  }
}
