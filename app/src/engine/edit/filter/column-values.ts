// What a filtered column shows, as the list of its drop-down offers it.
import { compareValues } from '../../core/index.ts'
import { formatValue } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type FilterTarget, recordsShown } from './rows.ts'

export interface ColumnValues {
  /** Each displayed text once, in the order of the values behind them. */
  texts: string[]
  hasBlanks: boolean
  /** Most cells that hold something hold numbers. */
  isNumeric: boolean
}

interface Entry {
  text: string
  value: CellValue
}

/** The values of a column in the rows that the filter's other columns let through. */
export function columnValues(sheet: Sheet, target: FilterTarget, c: number): ColumnValues {
  const entries = new Map<string, Entry>()
  let hasBlanks = false
  let [numbers, others] = [0, 0]
  for (const r of recordsShown(sheet, target, c)) {
    const value = sheet.getValue(r, c)
    const text = value === null ? '' : formatValue(value, sheet.getStyle(r, c).numFmt).text
    if (text === '') {
      hasBlanks = true
      continue
    }
    if (typeof value === 'number') numbers++
    else others++
    if (!entries.has(text)) entries.set(text, { text, value })
  }
  const sorted = [...entries.values()].sort((a, b) => compareValues(a.value, b.value))
  return { texts: sorted.map(({ text }) => text), hasBlanks, isNumeric: numbers > others }
}
