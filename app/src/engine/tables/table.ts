// What a table's record says about its cells.

import type { Table } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

export interface TotalFunction {
  id: string
  label: string
  /** SUBTOTAL's number for it; null for a column without a total. */
  code: number | null
}

/** What the total row can show, in the order of its menu. All leave out hidden rows. */
export const TOTAL_FNS: readonly TotalFunction[] = [
  { id: 'none', label: 'None', code: null },
  { id: 'average', label: 'Average', code: 101 },
  { id: 'count', label: 'Count', code: 103 },
  { id: 'countNums', label: 'Count Numbers', code: 102 },
  { id: 'max', label: 'Max', code: 104 },
  { id: 'min', label: 'Min', code: 105 },
  { id: 'sum', label: 'Sum', code: 109 },
  { id: 'stdDev', label: 'StdDev', code: 107 },
  { id: 'var', label: 'Var', code: 110 },
]

/** First data row. */
export const dataR1 = (t: Pick<Table, 'r1' | 'header'>): number => t.r1 + (t.header ? 1 : 0)
/** Last data row. */
export const dataR2 = (t: Pick<Table, 'r2' | 'totals'>): number => t.r2 - (t.totals ? 1 : 0)

/** Whether a cell lies in the table, header and total row included. */
export const inTable = (t: Table, r: number, c: number): boolean => r >= t.r1 && r <= t.r2 && c >= t.c1 && c <= t.c2

/** The first table of a sheet that contains a cell. */
export const tableAt = (sheet: Sheet, r: number, c: number): Table | null =>
  sheet.tables.find(t => inTable(t, r, c)) ?? null

/** Place of a column among the table's columns, found without regard to letter case; -1 when there is none. */
export function colIndex(t: Table, name: string): number {
  const asWritten = t.columns.findIndex(column => column.name === name)
  if (asWritten >= 0) return asWritten
  const lower = name.toLowerCase()
  return t.columns.findIndex(column => column.name.toLowerCase() === lower)
}
