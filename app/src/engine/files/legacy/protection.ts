// Protection of sheets and of the workbook. It hides nothing, so it is kept: what its owner locked stays locked.
import type { ForeignRecord, SheetProtection } from '../../workbook/records.ts'
import { SP_ALLOW } from '../package/sheet/protection.ts'
import type { Globals } from './globals.ts'
import type { Fields } from './records.ts'
import type { Lock, RecordReaders } from './sheet-reading.ts'

/** Kind of the record that says what a protected sheet allows, and what its flags are for, in their order. */
const ALLOWANCES = 2
const ALLOWED =
  `editObjects editScenarios formatCells formatCols formatRows insertCols insertRows insertLinks deleteCols
  deleteRows selectLocked sort filter pivotTables selectUnlocked`.split(/\s+/)

function readAllowances(fields: Fields, lock: Lock): void {
  if (fields.skip(12).u16() !== ALLOWANCES || fields.skip(5).left < 4) return
  const flags = fields.u32()
  lock.allowed = Object.fromEntries(ALLOWED.map((name, i) => [name, ((flags >> i) & 1) === 1]))
}

export const LOCK_RECORDS: RecordReaders = [
  [0x0012, (fields, { lock }) => (lock.isOn = fields.u16() === 1)],
  [0x0013, (fields, { lock }) => (lock.password = fields.u16())],
  [0x0063, (fields, { lock }) => (lock.objects = fields.u16() === 1)],
  [0x00dd, (fields, { lock }) => (lock.scenarios = fields.u16() === 1)],
  [0x0867, (fields, { lock }) => readAllowances(fields, lock)],
]

/** A digest as packages write it. */
export const hex4 = (digest: number): string => digest.toString(16).toUpperCase().padStart(4, '0')

/** The password's digest as protection records have it. */
const passwordOf = (digest: number): ForeignRecord => (digest ? { legacy: hex4(digest) } : {})

/** The protection of a sheet; null without one. */
export const sheetProtection = ({ isOn, objects, scenarios, password, allowed }: Lock): SheetProtection | null =>
  isOn
    ? {
        selectLocked: true,
        selectUnlocked: true,
        ...Object.fromEntries(SP_ALLOW.map(([name]) => [name, false])),
        ...allowed,
        editObjects: !objects,
        editScenarios: !scenarios,
        ...passwordOf(password),
      }
    : null

/** The protection of the workbook's structure and windows; null without one. */
export const bookProtection = ({ structure, windows, password }: Globals['lock']): ForeignRecord | null =>
  structure || windows ? { structure, ...(windows && { windows }), ...passwordOf(password) } : null
