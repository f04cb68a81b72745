// Commands on whole sheets: inserting, deleting, moving, copying, hiding and colouring them.
import { countReaders } from '../../../engine/edit/readers/of-sheets.ts'
import { copySheetCode } from '../../../engine/macros/project/documents.ts'
import { codeChanged } from '../../../engine/workbook/macro-project.ts'
import { copySelection } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { LAST_VISIBLE } from '../../../engine/workbook/sheets.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, Dialogs, labelOf, listBox, stack } from '../../widgets/dialogs.ts'
import { besideCells, SHEETS } from '../../window/undo/index.ts'

const LAST_SHEET_HIDES = `${LAST_VISIBLE} To hide, delete, or move the selected sheet(s), you must first insert a new sheet or unhide a sheet that is already hidden.`

export const visibleSheets = (app: App): Sheet[] => app.wb.sheets.filter(sheet => !sheet.hidden)

/** Changes settings of a sheet, and of all that are grouped with it, as one step. Repeating it changes the active sheet. */
function change(
  app: App,
  label: string,
  sheet: Sheet,
  how: (sheet: Sheet) => void,
  repeat = (): void => change(app, label, app.sheet, how),
): void {
  const sheets = meant(app, sheet)
  const apply = (): void => {
    for (const { uid } of sheets) {
      const current = app.wb.sheetByUid(uid)
      if (current) how(current)
    }
  }
  const scope = sheets.length > 1 ? SHEETS : { ...besideCells(sheet), changes: SHEETS.changes }
  app.act(label, scope, apply, repeat)
}

/** The sheets that a command for one means: all that are grouped with it. */
function meant(app: App, sheet: Sheet): readonly Sheet[] {
  const group = app.groupSheets()
  return group?.includes(sheet) ? group : [sheet]
}

/**
 * Gives a copy what its sheet has in the window: where one was, as it is scrolled there, and code. Whether it has code.
 */
function completeCopy({ wb, selections }: App, sheet: Sheet, copy: Sheet): boolean {
  const selection = selections.get(sheet.uid)
  if (selection) selections.set(copy.uid, copySelection(selection))
  return copySheetCode(wb, sheet, copy) !== null
}

/** Asks before sheets with cells are deleted, and says what reads them. */
async function mayDelete({ dialogs }: App, sheets: readonly Sheet[]): Promise<boolean> {
  const readers = countReaders(sheets)
  if (readers.length === 0 && sheets.every(({ cells }) => cells.size === 0)) return true
  const names = inWords(sheets.map(({ name }) => `"${name}"`))
  const question = `Quintabel will permanently delete ${names}. Do you want to continue?`
  const loss = `Other sheets need ${sheets.length > 1 ? 'them' : 'it'} for ${inWords(readers)}, which will stop working.`
  return dialogs.confirm(readers.length > 0 ? `${question}\n\n${loss}` : question, 'Quintabel', 'Delete')
}
const inWords = (words: readonly string[]): string => new Intl.ListFormat('en').format(words)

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
  /** Deletes a sheet, or all that are grouped with it; those that hold something only after a question. */
  async deleteSheet(this: App, sheet: Sheet): Promise<void> {
    const { wb, dialogs } = this
    const sheets = meant(this, sheet)
    if (this.structureLocked()) return
    if (visibleSheets(this).every(other => sheets.includes(other))) {
      await dialogs.alert(LAST_VISIBLE)
      return
    }
    if (!(await mayDelete(this, sheets))) return
    const doomed = sheets.flatMap(({ uid }) => wb.sheetByUid(uid) ?? [])
    if (doomed.length === 0 || wb !== this.wb) return
    const next = this.act(
      'Delete Sheet',
      SHEETS,
      () => {
        const at = wb.sheets.indexOf(doomed[0]!)
        const objects = doomed.flatMap(({ objects }) => objects)
        const pivots = this.pivotsFilteredBy(objects).filter(({ sheet }) => !doomed.includes(sheet))
        for (const one of doomed) wb.deleteSheet(one)
        // What their slicers have hidden elsewhere shows again.
        this.layoutPivots(pivots)
        const visible = visibleSheets(this)
        const neighbour = visible[at] ?? visible.at(-1) ?? wb.sheets[0]!
        if (doomed.includes(this.sheet)) this.sheet = neighbour
        return neighbour
      },
      () => void this.deleteSheet(this.sheet),
    )
    if (next) this.activateSheet(next)
  },
  /** Moves a sheet to a position in the list of all sheets and goes to it. */
  moveSheet(this: App, sheet: Sheet, index: number): void {
    const { uid } = sheet
    const placed = this.act(
      'Move Sheet',
      SHEETS,
      () => {
        const current = this.wb.sheetByUid(uid)
        if (!current) return false
        this.wb.moveSheet(current, index)
        return current
      },
      () => this.moveSheet(this.sheet, index),
    )
    if (placed) this.activateSheet(placed)
  },
  /**
   * Puts a copy of a sheet, or copies of all that are grouped with it, at a position in the list of all sheets; without
   * one right after them.
   */
  duplicateSheet(this: App, sheet: Sheet, index?: number): void {
    const { wb } = this
    const sheets = meant(this, sheet)
    const at = index ?? wb.sheets.indexOf(sheets.at(-1)!) + 1
    const copied = this.act(
      'Copy Sheet',
      SHEETS,
      () => {
        const copies = wb.copySheets(sheets, at)
        const haveCode = copies.map((copy, i) => completeCopy(this, sheets[i]!, copy))
        if (haveCode.some(Boolean)) codeChanged(wb.vba!)
        return copies[0]!
      },
      () => this.duplicateSheet(this.sheet, index),
    )
    if (copied) this.activateSheet(copied)
  },
  /** Hides a sheet, or all that are grouped with it. */
  hideSheet(this: App, sheet: Sheet): void {
    if (this.structureLocked()) return
    const sheets = meant(this, sheet)
    if (visibleSheets(this).every(other => sheets.includes(other))) {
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
    if (app.structureLocked()) return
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
    if (app.structureLocked()) return
    const { sheets } = app.wb
    const places = [...sheets.map(({ name }, i) => [i, name] as const), [sheets.length, '(move to end)'] as const]
    const list = listBox(places, 0, rowsFor(places.length))
    const [copy, isCopy] = chk('Create a copy')
    const { length } = meant(app, sheet)
    const what = `Move selected sheet "${sheet.name}"${length > 1 ? `, or copy all ${length} that are selected` : ''}`
    const body = stack(what, labelOf(list, 'Before sheet:'), list, copy)
    if (!(await this.form('Move or Copy', body, { width: 320 }))) return
    const at = Number(list.value)
    if (isCopy.checked) app.duplicateSheet(sheet, at)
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
