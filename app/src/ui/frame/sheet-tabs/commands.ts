// Commands on whole sheets: inserting, deleting, moving, copying, hiding and colouring them.
import { copySheetCode } from '../../../engine/macros/project/documents.ts'
import { codeChanged } from '../../../engine/workbook/macro-project.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { LAST_VISIBLE } from '../../../engine/workbook/sheets.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, labelOf, listBox, stack } from '../../widgets/dialogs.ts'
import { besideCells, SHEETS } from '../../window/undo/index.ts'

const LAST_SHEET_HIDES = `${LAST_VISIBLE} To hide, delete, or move the selected sheet(s), you must first insert a new sheet or unhide a sheet that is already hidden.`

export const visibleSheets = (app: App): Sheet[] => app.wb.sheets.filter(sheet => !sheet.hidden)

/** Changes one sheet's own settings as one step, which is repeated on the sheet that is active then. */
function change(
  app: App,
  label: string,
  sheet: Sheet,
  how: (sheet: Sheet) => void,
  repeat = (): void => change(app, label, app.sheet, how),
): void {
  const apply = (): void => {
    const current = app.wb.sheetByUid(sheet.uid)
    if (current) how(current)
  }
  app.act(label, { ...besideCells(sheet), changes: SHEETS.changes }, apply, repeat)
}

const operations = {
  /** Inserts an empty sheet after the active one, or before it, and goes there. */
  insertSheet(this: App, before = false): void {
    const at = this.wb.sheets.indexOf(this.sheet) + (before ? 0 : 1)
    const added = this.act(
      'Insert Sheet',
      SHEETS,
      () => this.wb.addSheet(undefined, at),
      () => this.insertSheet(before),
    )
    if (added) this.activateSheet(added)
  },
  /** Deletes a sheet; one that holds cells only after a question. */
  async deleteSheet(this: App, sheet: Sheet): Promise<void> {
    const { wb, dialogs } = this
    if (this.structureLocked()) return
    if (visibleSheets(this).length <= 1) {
      await dialogs.alert(LAST_VISIBLE)
      return
    }
    const question = `Quintabel will permanently delete "${sheet.name}". Do you want to continue?`
    if (sheet.cells.size > 0 && !(await dialogs.confirm(question, 'Quintabel', 'Delete'))) return
    const doomed = wb.sheetByUid(sheet.uid)
    if (!doomed || wb !== this.wb) return
    const next = this.act(
      'Delete Sheet',
      SHEETS,
      () => {
        const at = wb.sheets.indexOf(doomed)
        const pivots = this.pivotsFilteredBy(doomed.objects).filter(({ sheet }) => sheet !== doomed)
        wb.deleteSheet(doomed)
        // What its slicers have hidden elsewhere shows again.
        this.layoutPivots(pivots)
        const visible = visibleSheets(this)
        const neighbour = visible[at] ?? visible.at(-1) ?? wb.sheets[0]!
        if (this.sheet === doomed) this.sheet = neighbour
        return neighbour
      },
      () => void this.deleteSheet(this.sheet),
    )
    if (next) this.activateSheet(next)
  },
  /** Moves a sheet to a position in the list of all sheets, or puts a copy there, and goes to it. */
  moveSheet(this: App, sheet: Sheet, index: number, copy = false): void {
    const { uid } = sheet
    const placed = this.act(
      copy ? 'Copy Sheet' : 'Move Sheet',
      SHEETS,
      () => {
        const current = this.wb.sheetByUid(uid)
        if (!current) return false
        if (!copy) this.wb.moveSheet(current, index)
        else if (copySheetCode(this.wb, current, this.wb.copySheet(current, index))) codeChanged(this.wb.vba!)
        return this.wb.sheets[Math.min(index, this.wb.sheets.length - 1)]!
      },
      () => this.moveSheet(this.sheet, index, copy),
    )
    if (placed) this.activateSheet(placed)
  },
  /** Puts a copy of a sheet right after it. */
  duplicateSheet(this: App, sheet: Sheet): void {
    this.moveSheet(sheet, this.wb.sheets.indexOf(sheet) + 1, true)
  },
  hideSheet(this: App, sheet: Sheet): void {
    if (this.structureLocked()) return
    if (visibleSheets(this).length <= 1) {
      void this.dialogs.alert(LAST_SHEET_HIDES)
      return
    }
    const hide = (hidden: Sheet): void => {
      hidden.hidden = true
    }
    change(this, 'Hide Sheet', sheet, hide, () => this.hideSheet(this.sheet))
    this.activateSheet(visibleSheets(this)[0]!)
  },
  /** Shows a hidden sheet again and goes to it. */
  unhideSheet(this: App, sheet: Sheet): void {
    if (this.structureLocked()) return
    change(this, 'Unhide Sheet', sheet, shown => {
      shown.hidden = false
      shown.veryHidden = false
    })
    this.activateSheet(sheet)
  },
  setTabColor(this: App, sheet: Sheet, color: string | null): void {
    change(this, 'Tab Color', sheet, colored => {
      colored.tabColor = color
    })
  },
}
type SheetCommands = typeof operations
declare module '../../app.ts' {
  interface App extends SheetCommands {}
}

/** Rows of a list of sheets that always show. */
const rowsFor = (count: number): number => Math.max(4, Math.min(10, count))

const sheetDialogs = {
  /** Lets the user pick the hidden sheet that is to be shown again. */
  async unhideSheet(this: Dialogs): Promise<void> {
    const { app } = this
    const hidden = app.wb.sheets.filter(sheet => sheet.hidden && !sheet.veryHidden)
    if (hidden.length === 0) {
      await this.alert('There are no hidden sheets.')
      return
    }
    const names = hidden.map(({ uid, name }) => [uid, name] as const)
    const list = listBox(names, hidden[0]!.uid, rowsFor(hidden.length))
    if (!(await this.form('Unhide', stack(labelOf(list, 'Unhide sheet:'), list), { width: 300 }))) return
    const sheet = app.wb.sheetByUid(Number(list.value))
    if (sheet) app.unhideSheet(sheet)
  },
  /** Asks where a sheet is to stand, or a copy of it. */
  async moveCopySheet(this: Dialogs, sheet: Sheet): Promise<void> {
    const { app } = this
    const { sheets } = app.wb
    const places = [...sheets.map(({ name }, i) => [i, name] as const), [sheets.length, '(move to end)'] as const]
    const list = listBox(places, 0, rowsFor(places.length))
    const [copy, isCopy] = chk('Create a copy')
    const body = stack(`Move selected sheet "${sheet.name}"`, labelOf(list, 'Before sheet:'), list, copy)
    if (!(await this.form('Move or Copy', body, { width: 320 }))) return
    const at = Number(list.value)
    if (isCopy.checked) app.moveSheet(sheet, at, true)
    // The sheet leaves its place first.
    else app.moveSheet(sheet, at > sheets.indexOf(sheet) ? at - 1 : at)
  },
}
type SheetDialogs = typeof sheetDialogs
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends SheetDialogs {}
}

export function installSheetCommands(app: typeof App): void {
  extend(app, operations)
  extend(Dialogs, sheetDialogs)
}
