// Paste Name: a defined name for the formula that is being written, or a list of all of them on the sheet.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { showsData } from '../../../engine/edit/room.ts'
import { type DefinedName, nameFormulaAt, nameSeenFrom, shownNames } from '../../../engine/workbook/names.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, labelOf, listBox, stack } from '../../widgets/dialogs.ts'
import { OCCUPIED } from '../../window/messages.ts'

/** Writes names and their formulas as texts, from the active cell down; asks before data is replaced. */
async function listNames(app: App, names: readonly DefinedName[]): Promise<void> {
  const { wb, sheet } = app
  const { r, c } = app.sel.active
  const area = { r1: r, c1: c, r2: Math.min(r + names.length, MAX_ROWS) - 1, c2: Math.min(c + 1, MAX_COLS - 1) }
  if (showsData(sheet, area) && !(await app.dialogs.confirm(OCCUPIED))) return
  if (app.sheet !== sheet) return
  const write = (): void => {
    for (const [i, defined] of names.slice(0, area.r2 - r + 1).entries()) {
      wb.setValue(sheet, r + i, c, defined.name, { recalc: false })
      if (area.c2 > c) wb.setValue(sheet, r + i, c + 1, `=${nameFormulaAt(defined, r, c)}`, { recalc: false })
    }
  }
  app.act('Paste List', { type: 'cells', sheet, rects: [area] }, write, () => void listNames(app, names))
}

const operations = {
  /** Has the user choose a name, which goes into the formula. */
  async pasteNames(this: Dialogs): Promise<void> {
    const { app } = this
    const names = shownNames(app.wb)
    const list = listBox(
      names.map((defined, i) => [i, nameSeenFrom(app.sheet, defined)]),
      0,
      8,
    )
    const buttons = [
      { label: 'Paste List' },
      { label: 'OK', primary: true, run: () => (names.length === 0 ? false : undefined) },
      { label: 'Cancel', value: null },
    ]
    list.addEventListener('dblclick', () => {
      if (list.value) close('OK')
    })
    const body = stack(labelOf(list, 'Paste name:'), list)
    const { promise, close } = this.modal('Paste Name', body, buttons, { width: 360 })
    const answer = await promise
    if (answer === 'OK') app.insertText(nameSeenFrom(app.sheet, names[Number(list.value)]!))
    if (answer === 'Paste List' && names.length > 0) await listNames(app, names)
  },
}
type PasteNames = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends PasteNames {}
}

export function installPasteNames(): void {
  extend(Dialogs, operations)
}
