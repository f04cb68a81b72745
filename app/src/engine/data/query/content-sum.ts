// A number that tells whether the data of a query still are what it has loaded, in whatever order their rows and
// columns stand by now. A refresh uses it to say that it has replaced what people changed.

import { dataR1, dataR2 } from '../../tables/index.ts'
import type { CellValue, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Work } from './environment.ts'

/** Other programs keep fewer digits of a number. */
const short = new Float32Array(1)
const bits = new Uint32Array(short.buffer)

function mixed(n: number): number {
  const once = Math.imul(n ^ (n >>> 16), 0x45d9f3b)
  const twice = Math.imul(once ^ (once >>> 16), 0x45d9f3b)
  return twice ^ (twice >>> 16)
}

function sumOfCell(value: CellValue | undefined): number {
  if (value === null || value === undefined || value === '') return 0
  if (typeof value === 'number' && Number.isFinite(value)) {
    short[0] = value + 0
    return mixed(bits[0]! + 1)
  }
  const text = typeof value === 'number' ? '#NUM!' : String(value)
  let sum = text.length
  for (let i = 0; i < text.length; i++) sum = (Math.imul(sum, 31) + text.charCodeAt(i)) | 0
  return mixed(sum)
}

/** What a row adds to the sum; a blank one nothing. */
export function sumOfRow(count: number, valueAt: (i: number) => CellValue | undefined): number {
  let sum = 0
  for (let i = 0; i < count; i++) sum = (sum + sumOfCell(valueAt(i))) | 0
  return mixed(sum)
}

/** Rows that are read between two pauses. */
const ROWS_AT_ONCE = 10_000

/** The sum of some columns of a table, by their places in it. */
export function* sumOfColumns(sheet: Sheet, table: Table, places: readonly number[]): Work<number> {
  let sum = 0
  for (let r = dataR1(table); r <= dataR2(table); r++) {
    sum = (sum + sumOfRow(places.length, i => sheet.getValue(r, table.c1 + places[i]!))) | 0
    if (r % ROWS_AT_ONCE === 0) yield
  }
  return sum
}
