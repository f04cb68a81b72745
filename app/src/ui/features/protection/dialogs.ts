// Protecting a sheet's cells and the workbook's sheets, with or without a password, and taking that off again.

import { isStructureProtected } from '../../../engine/edit/obstacles.ts'
import {
  hasProtectionPassword,
  isProtectionPassword,
  newProtectionPassword,
} from '../../../engine/encryption/protection.ts'
import type { ForeignRecord, SheetProtection } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, complain, Dialogs, inp, labelOf, remark, stack } from '../../widgets/dialogs.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { el, toast } from '../../widgets/index.ts'
import { besideCells, WORKBOOK } from '../../window/undo/index.ts'

/** What people may do on a protected sheet, and what they may do unless told otherwise. */
const PERMISSIONS = [
  ['selectLocked', 'Select locked cells', true],
  ['selectUnlocked', 'Select unlocked cells', true],
  ['formatCells', 'Format cells', false],
  ['formatCols', 'Format columns', false],
  ['formatRows', 'Format rows', false],
  ['insertCols', 'Insert columns', false],
  ['insertRows', 'Insert rows', false],
  ['insertLinks', 'Insert hyperlinks', false],
  ['deleteCols', 'Delete columns', false],
  ['deleteRows', 'Delete rows', false],
  ['sort', 'Sort', false],
  ['filter', 'Use AutoFilter', false],
  ['editObjects', 'Edit objects', false],
] as const

/** Asked only where there are pivot tables, whose slicers and filters need it. */
const OF_PIVOTS = ['pivotTables', 'Use PivotTables and their slicers', false] as const

const WRONG = 'The password you supplied is not correct.'
/** What is said of a wrong password for a sheet. */
export const WRONG_FOR_SHEET = `${WRONG} Verify that the CAPS LOCK key is off and be sure to use the correct capitalization.`
const STRUCTURE_NOTE =
  "People can't add, delete, rename, move, copy, hide or unhide sheets while the structure is protected."

const passwordBox = (): HTMLInputElement => inp('', { type: 'password', autocomplete: 'off', autofocus: true })

/**
 * Asks for the password that a protection has; whether it may be taken off. Testing it takes a moment, in
 * which people type on for the cells.
 */
export async function unlock(dialogs: Dialogs, title: string, record: ForeignRecord, wrong: string): Promise<boolean> {
  if (!hasProtectionPassword(record)) return true
  const check = async (password: string): Promise<string | null> =>
    (await keysWaitFor(isProtectionPassword(record, password))) ? null : wrong
  return (await dialogs.password(title, 'Password:', { check })) !== null
}

/** Has a new password typed a second time, in case of a typing mistake. */
async function confirmed(dialogs: Dialogs, box: HTMLInputElement): Promise<boolean> {
  if (box.value === '') return true
  const again = await dialogs.password('Confirm Password', 'Reenter password to proceed.')
  if (again === null) {
    box.focus()
    return false
  }
  return again === box.value || complain(box, 'Confirmation password is not identical.')
}

/** Changes a sheet's protection as one step, which its protection does not forbid. */
function setProtection(app: App, label: string, protection: SheetProtection | null): void {
  const { sheet } = app
  app.allowProtected = true
  try {
    app.act(label, besideCells(sheet), () => {
      sheet.protection = protection
    })
  } finally {
    app.allowProtected = false
  }
}

const operations = {
  /** Protects the active sheet: asks what people may still do, and for a password. */
  async protectSheet(this: Dialogs): Promise<void> {
    const { app } = this
    const { protection } = app.sheet
    if (protection && !(await unlock(this, 'Unprotect Sheet', protection, WRONG_FOR_SHEET))) return
    const box = passwordBox()
    const offered = app.sheet.pivots.length > 0 ? [...PERMISSIONS, OF_PIVOTS] : PERMISSIONS
    const permissions = offered.map(([flag, label, isUsual]) => [flag, ...chk(label, isUsual)] as const)
    const list = el(
      'div',
      { class: 'checkList' },
      permissions.map(([, label]) => label),
    )
    const body = stack(
      labelOf(box, 'Password to unprotect sheet (optional):'),
      box,
      remark('Allow all users of this worksheet to:'),
      list,
    )
    if (!(await this.form('Protect Sheet', body, { width: 356, check: () => confirmed(this, box) }))) return
    const allowed = Object.fromEntries(permissions.map(([flag, , isAllowed]) => [flag, isAllowed.checked]))
    setProtection(app, 'Protect Sheet', { ...newProtectionPassword(box.value), ...allowed })
  },
  async unprotectSheet(this: Dialogs): Promise<void> {
    const { app } = this
    const { protection } = app.sheet
    if (!protection || !(await unlock(this, 'Unprotect Sheet', protection, WRONG_FOR_SHEET))) return
    setProtection(app, 'Unprotect Sheet', null)
  },

  /** Keeps people from changing the workbook's sheets as such, or lets them again. This is no step to undo. */
  async protectWorkbook(this: Dialogs): Promise<void> {
    const { app } = this
    const { wb } = app
    if (app.refusesChange(WORKBOOK)) return
    if (wb.protection && isStructureProtected(wb)) {
      if (!(await unlock(this, 'Unprotect Workbook', wb.protection, WRONG))) return
      wb.protection = null
    } else {
      const box = passwordBox()
      const [structure] = chk('Structure', true, { disabled: true })
      const body = stack(structure, remark(STRUCTURE_NOTE), labelOf(box, 'Password (optional):'), box)
      const options = { width: 356, check: () => confirmed(this, box) }
      if (!(await this.form('Protect Structure and Windows', body, options))) return
      wb.protection = { ...newProtectionPassword(box.value), structure: true }
      toast('The workbook structure is protected.')
    }
    app.markDirty()
    app.refreshUI()
  },
}
type ProtectionDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ProtectionDialogs {}
}

export function installProtectionDialogs(): void {
  extend(Dialogs, operations)
}
