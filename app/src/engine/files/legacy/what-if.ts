// What people try out on a sheet: scenarios, and tables of results for several inputs.
import { addr } from '../../core/index.ts'
import type { DataTable, Scenario } from '../../workbook/records.ts'
import { encodeRange } from '../package/references.ts'
import { dataTableFrom } from '../package/sheet/data-tables.ts'
import { valueIn } from '../package/sheet/scenarios.ts'
import type { Fields } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

const OF_ROW = 0x04
const OF_BOTH = 0x08
const IS_LOST = 0x30

/** A table of results; null when its input cells are gone. */
export function readDataTable(fields: Fields): DataTable | null {
  const [r1, r2, c1, c2, flags] = [fields.u16(), fields.u16(), fields.u8(), fields.u8(), fields.u16()]
  const [first, second] = [addr(fields.u16(), fields.u16()), addr(fields.u16(), fields.u16())]
  if (flags & IS_LOST) return null
  const attributes = {
    ref: encodeRange({ r1, c1, r2, c2 }),
    dt2D: flags & OF_BOTH ? '1' : '0',
    dtr: flags & OF_ROW ? '1' : '0',
    r1: first,
    r2: second,
  }
  return dataTableFrom(new Map(Object.entries(attributes)))
}

const UNREAD = 'Some scenarios in this .xls file could not be read and were left out.'

/** Reads the cells of a scenario with their values, behind its name, its author and its comment. */
function readScenario(fields: Fields): Scenario | null {
  const count = fields.u16()
  const nameLength = fields.skip(2).u8()
  const [commentLength, authorLength] = [fields.u8(), fields.u8()]
  const name = fields.characters(nameLength, (fields.u8() & 1) === 1)
  if (authorLength > 0) fields.text()
  const comment = commentLength > 0 ? fields.text() : ''
  const places = Array.from({ length: Math.min(count, fields.left) }, () => ({ r: fields.u16(), c: fields.u16() }))
  const cells = places.map(place => ({ ...place, v: valueIn(fields.text()) }))
  return cells.every(({ c }) => c < 256) ? { name, comment, cells } : null
}

function addScenario(fields: Fields, { data, globals }: SheetReading): void {
  const read = globals.warnings.guard(UNREAD, () => readScenario(fields))
  if (read) data.scenarios = [...(data.scenarios ?? []), read]
}

export const WHAT_IF_RECORDS: RecordReaders = [[0x00af, addScenario]]
