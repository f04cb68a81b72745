// The Data Table command: which cells take the values that a table tries out.
import { fillDataTable } from '../../../engine/analysis/what-if/data-tables.ts'
import { showsData } from '../../../engine/edit/room.ts'
import type { DataTable } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { complain, field, fields, refPicker, remark, stack } from '../../widgets/dialogs.ts'
import { OCCUPIED } from '../../window/messages.ts'

const TOO_SMALL =
  'Select the whole table first: the formula(s) and the values to try, with the formula in the top row or left column.'
const NO_INPUT = 'Enter a row input cell, a column input cell, or both.'
const NO_CELL = 'Enter the address or the name of a single cell.'
const ELSEWHERE = 'Input cells must be on the same sheet as the table.'
const HINT =
  'The input cell is the cell your formula uses that the table should try different values in. A table that takes long recalculates when you press F9; until then the status bar says "Calculate".'

const operations = {
  /** Makes the selected cells a data table. */
  async dataTableDialog(this: App): Promise<void> {
    const { sheet, dialogs } = this
    const area = this.clipRange(this.sel.ranges.at(-1)!)
    const { r1, c1, r2, c2 } = area
    if (r1 === r2 || c1 === c2) {
      void dialogs.alert(TOO_SMALL)
      return
    }
    const scope = { type: 'cells', sheet, rects: [{ r1, c1, r2, c2 }] } as const
    if (this.refusesChange(scope)) return
    const [rowField, rowBox] = refPicker(this, '', { single: true })
    const [colField, colBox] = refPicker(this, '', { single: true })
    rowBox.placeholder = 'For a row of values'
    colBox.placeholder = 'For a column of values'
    const body = stack(fields(field('Row input cell:', rowField), field('Column input cell:', colField)), remark(HINT))
    /** The input cell that a field names; null while it is blank, false when it names none that can be used. */
    const inputIn = (box: HTMLInputElement): { r: number; c: number } | null | false => {
      if (box.value.trim() === '') return null
      const cell = this.parseRefText(box.value)
      if (!cell) return complain(box, NO_CELL)
      return cell.sheet === sheet ? { r: cell.r1, c: cell.c1 } : complain(box, ELSEWHERE)
    }
    const read = (): { row: DataTable['row']; col: DataTable['col'] } | false => {
      const row = inputIn(rowBox)
      const col = row !== false && inputIn(colBox)
      if (row === false || col === false) return false
      return row || col ? { row, col } : complain(rowBox, NO_INPUT)
    }
    if (!(await dialogs.form('Data Table', body, { width: 360, check: read }))) return
    const inputs = read()
    if (!inputs) return
    const table = { r1, c1, r2, c2, ...inputs }
    const isAgain = sheet.dataTables.some(old => old.r1 === r1 && old.c1 === c1 && old.r2 >= r2 && old.c2 >= c2)
    const isFilled = !isAgain && showsData(sheet, { r1: r1 + 1, c1: c1 + 1, r2, c2 })
    if (isFilled && !(await dialogs.confirm(OCCUPIED))) return
    this.act('Data Table', scope, () => {
      sheet.dataTables = [...sheet.dataTables.filter(old => old.r1 !== r1 || old.c1 !== c1), table]
      fillDataTable(sheet, table)
    })
  },
}
type DataTableDialog = typeof operations
declare module '../../app.ts' {
  interface App extends DataTableDialog {}
}

export function installDataTableDialog(app: typeof App): void {
  extend(app, operations)
}
