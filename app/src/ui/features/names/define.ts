// The dialog that defines a name or edits one. Formulas are shown and taken as the active cell sees them.

import { quoteSheet } from '../../../engine/core/index.ts'
import { type DefinedName, nameFormulaAt, nameFormulaFrom, nameKey, validName } from '../../../engine/workbook/names.ts'
import { changeName } from '../../../engine/workbook/rename-name.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { complain, Dialogs, field, fields, inp, refPicker, sel } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { mistakeIn } from '../entry/typed-text.ts'
import { nameFromLabel } from './labels.ts'

/** The name that the cell left of the selection gives it, or the one above it. */
function guess({ sheet, range: { r1, c1 } }: App): string {
  const left = c1 > 0 ? sheet.getValue(r1, c1 - 1) : null
  const label = left ?? (r1 > 0 ? sheet.getValue(r1 - 1, c1) : null)
  return typeof label === 'string' ? nameFromLabel(label) : ''
}

const operations = {
  /** Defines a name for the selection, or edits one. */
  async defineName(this: Dialogs, existing?: DefinedName): Promise<void> {
    const { app } = this
    const { wb, sheet } = app
    const { r, c } = app.sel.active
    const formula = existing ? nameFormulaAt(existing, r, c) : `${quoteSheet(sheet.name)}!${this.selText()}`
    const name = inp(existing ? existing.name : guess(app))
    const scopes = [['', 'Workbook'] as const, ...wb.sheets.map(own => [own.name, own.name] as const)]
    const scope = sel(scopes, existing?.sheet?.name ?? '')
    const comment = el('textarea', { rows: 3 })
    comment.value = existing?.comment ?? ''
    const [refersTo, refersToBox] = refPicker(app, `=${formula}`, { formula: true, withSheet: true })
    const body = fields(
      field('Name:', name),
      field('Scope:', scope),
      field('Comment:', comment),
      field('Refers to:', refersTo),
    )

    const scopeSheet = () => (scope.value === '' ? null : wb.getSheet(scope.value))
    const check = (): boolean => {
      const text = name.value.trim()
      const other = wb.names.get(nameKey(text, scopeSheet())) ?? wb.getTable(text)
      const mistake = mistakeIn(refersToBox.value)
      if (!validName(text)) return complain(name, 'The name that you entered is not valid.')
      if (other && other !== existing) return complain(name, 'This name is already in use. Enter another one.')
      return mistake === null || complain(refersToBox, mistake)
    }
    if (!(await this.form(existing ? 'Edit Name' : 'New Name', body, { width: 420, check }))) return
    const entry = {
      name: name.value.trim(),
      formula: nameFormulaFrom(refersToBox.value, r, c),
      sheet: scopeSheet(),
      comment: comment.value,
    }
    if (existing) app.act('Edit Name', WORKBOOK, () => changeName(wb, existing, entry))
    else app.act('Define Name', WORKBOOK, () => wb.defineName(entry.name, entry.formula, entry.sheet, entry.comment))
  },
}
type NameDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends NameDialog {}
}

export function installNameDialog(): void {
  extend(Dialogs, operations)
}
