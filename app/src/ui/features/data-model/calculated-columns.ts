// Calculated columns of the data model: a formula for each row of one of its tables.
import { isSameName } from '../../../engine/core/index.ts'
import {
  addCalcColumn,
  type CalculatedColumn,
  checkDax,
  columnNameError,
  type DataModel,
  modelFor,
  renameModelColumn,
} from '../../../engine/data/model/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { complain, field, fields, inp, remark, sel, stack, textIn } from '../../widgets/dialogs.ts'
import { formulaBox } from './formula-box.ts'

const EXAMPLE =
  'For example =[Hours]*[Rate], or =RELATED(Customers[Town]) to bring a column over from a related table. The column lives in the Data Model, not on the sheet.'

const operations = {
  /** Asks for a new calculated column, or for another name or formula of one; `table` is the one chosen at first. */
  async calcColumnDialog(this: App, table?: string, existing?: CalculatedColumn): Promise<void> {
    const { wb, dialogs } = this
    const { names } = modelFor(wb)
    if (names.length === 0) {
      await dialogs.alert('Add a table to the Data Model first.', 'Calculated Column')
      return
    }
    const home = names.find(name => isSameName(name, existing?.table ?? table ?? '')) ?? names[0]
    const tables = sel(names, home, { disabled: existing !== undefined })
    const nameBox = inp(existing?.name, { placeholder: 'For example Town', autofocus: true })
    const box = formulaBox(
      wb,
      { caption: 'Formula (worked out for each row):', formula: existing?.expr ?? '', lines: 3 },
      formula => {
        const checked = checkDax(wb, formula, { table: tables.value, column: true })
        return checked.ok ? { ok: true, text: 'No errors in formula.' } : { ok: false, text: checked.error }
      },
    )
    const body = stack(fields(field('Table:', tables), field('Column name:', nameBox)), box.element, remark(EXAMPLE))

    const isOwn = (column: CalculatedColumn): boolean =>
      existing !== undefined && isSameName(column.table, existing.table) && isSameName(column.name, existing.name)
    const change = (model: DataModel): true => {
      const typed = textIn(nameBox).trim()
      const own = model.cols.find(isOwn)
      if (!own) {
        addCalcColumn(wb, { table: tables.value, name: typed, expr: box.formula })
        return true
      }
      own.expr = box.formula
      if (typed && typed !== own.name) {
        renameModelColumn(wb, own.table, own.name, typed)
        own.name = typed
      }
      return true
    }
    const store = (): undefined | false => {
      const typed = textIn(nameBox).trim()
      const own = wb.model?.cols.find(isOwn)
      const problem = own && !typed ? null : columnNameError(wb, tables.value, typed, own)
      if (problem) return complain(nameBox, problem)
      if (!box.check()) return false
      return this.modelChanged(own ? 'Edit Calculated Column' : 'Add Calculated Column', change) ? undefined : false
    }
    const remove = (): void => {
      this.modelChanged('Delete Calculated Column', model => {
        model.cols = model.cols.filter(column => !isOwn(column))
      })
    }
    const buttons = [
      { label: 'OK', primary: true, run: store },
      ...(existing ? [{ label: 'Delete', run: remove }] : []),
      { label: 'Cancel' },
    ]
    const title = existing ? 'Edit Calculated Column' : 'Add Calculated Column'
    await dialogs.modal(title, body, buttons, { width: 520 }).promise
  },
}
type CalculatedColumns = typeof operations
declare module '../../app.ts' {
  interface App extends CalculatedColumns {}
}

export function installCalculatedColumns(app: typeof App): void {
  extend(app, operations)
}
