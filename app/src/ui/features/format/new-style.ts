// The dialog that names the look of the active cell.
import { isSameName } from '../../../engine/core/index.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, fields, inp, remark } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'

const operations = {
  /** Keeps the formatting of the active cell as a cell style of the workbook. */
  async newCellStyle(this: Dialogs): Promise<void> {
    const { app } = this
    const style = app.activeStyle()
    const box = inp('Style 1')
    const body = fields(field('Style name:', box), remark('The new style uses the formatting of the active cell.'))
    const name = (): string => box.value.trim()
    if (!(await this.form('Style', body, { check: () => name() !== '' }))) return
    const known = app.wb.props.customStyles?.find(own => isSameName(own.name, name()))
    const question = `There is a cell style "${known?.name}". Replace it? Cells that have it keep their look.`
    if (known && !(await this.confirm(question, 'Style', 'Replace'))) return
    if (known) box.value = known.name
    app.addCustomStyle(name(), style)
    toast(`Cell style "${name()}" added.`)
  },
}
type NewStyle = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends NewStyle {}
}

export function installNewStyle(): void {
  extend(Dialogs, operations)
}
