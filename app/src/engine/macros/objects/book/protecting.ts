// Protect and Unprotect of sheets and of the workbook.
import {
  checkProtectionPassword,
  hasProtectionPassword,
  newProtectionPassword,
} from '../../../encryption/protection.ts'
import type { ForeignRecord, SheetProtection } from '../../../workbook/records.ts'
import type { MacroArgs, Runtime } from '../../language/index.ts'
import { arg, bool, err1004, str } from '../model-object.ts'

/** What Protect may allow, by the places of its arguments. */
const ALLOWED: readonly (readonly [place: number, name: string, permission: string])[] = [
  [5, 'allowformattingcells', 'formatCells'],
  [6, 'allowformattingcolumns', 'formatCols'],
  [7, 'allowformattingrows', 'formatRows'],
  [8, 'allowinsertingcolumns', 'insertCols'],
  [9, 'allowinsertingrows', 'insertRows'],
  [10, 'allowinsertinghyperlinks', 'insertLinks'],
  [11, 'allowdeletingcolumns', 'deleteCols'],
  [12, 'allowdeletingrows', 'deleteRows'],
  [13, 'allowsorting', 'sort'],
  [14, 'allowfiltering', 'filter'],
  [15, 'allowusingpivottables', 'pivotTables'],
]

const HASH_FIELDS = ['algorithmName', 'hashValue', 'saltValue', 'spinCount', 'legacy', 'hash']

/** The password of a protection: the one it has stays until it is removed with that password. */
export function passwordFields(before: ForeignRecord | null, args: MacroArgs, rt: Runtime): ForeignRecord {
  if (before && hasProtectionPassword(before)) {
    return Object.fromEntries(HASH_FIELDS.filter(field => field in before).map(field => [field, before[field]]))
  }
  return { ...newProtectionPassword(str(arg(args, 0, 'password'), rt)) }
}

export function sheetProtection(before: SheetProtection | null, args: MacroArgs, rt: Runtime): SheetProtection {
  const isOn = (place: number, name: string, otherwise: boolean): boolean =>
    bool(arg(args, place, name) ?? otherwise, rt)
  return {
    selectLocked: true,
    selectUnlocked: true,
    editObjects: !isOn(1, 'drawingobjects', true),
    ...Object.fromEntries(ALLOWED.map(([place, name, permission]) => [permission, isOn(place, name, false)])),
    ...passwordFields(before, args, rt),
    userInterfaceOnly: isOn(4, 'userinterfaceonly', false),
  }
}

/** Raises an error unless the password takes a protection off. */
export function checkPassword(record: ForeignRecord | null, args: MacroArgs, rt: Runtime): void {
  if (!hasProtectionPassword(record)) return
  if (!checkProtectionPassword(record, str(arg(args, 0, 'password'), rt))) {
    throw err1004('The password you supplied is not correct.')
  }
}
