// Writing what a sheet shows as delimited text.
import { numToText, parseInput } from '../../core/index.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type TextSigns, withComma } from './signs.ts'

/** In larger areas, rows end at their last value and the text ends at the last row with one. */
const MOST_FIELDS = 3_000_000

/**
 * A value as text that reads back as the same value, as far as its format lets it. General would round long
 * numbers to fit a column, and a format that came with a typed number, as with 10:30:45, may hide digits of
 * it: such a number is written as it was typed. What people formatted themselves is written as it shows.
 */
function fieldOf(value: CellValue, sheet: Sheet, r: number, c: number): string {
  const { numFmt } = sheet.getStyle(r, c)
  if (typeof value !== 'number') return formatValue(value, numFmt).text
  if (numFmt === undefined || numFmt === 'General') return numToText(value)
  const cell = sheet.getCell(r, c)
  const typed = cell && !cell.f ? cell.input : null
  return typed && parseInput(typed).fmt === numFmt ? typed : formatValue(value, numFmt).text
}

/** What a sheet shows, from A1 to the end of its used area, with a decimal sign. */
export function textRows(sheet: Sheet, decimal: TextSigns['decimal'] = '.'): string[][] {
  const { r2, c2 } = sheet.usedBounds()
  const rows: string[][] = []
  const rowAt = (r: number): string[] => {
    while (rows.length <= r) rows.push([])
    return rows[r]!
  }
  const fill = (row: string[], length: number): void => {
    while (row.length < length) row.push('')
  }
  sheet.eachValue({ r1: 0, c1: 0, r2, c2 }, (value, r, c) => {
    const row = rowAt(r)
    fill(row, c)
    const field = fieldOf(value, sheet, r, c)
    const hasDecimals = typeof value === 'number' && !isDateFormat(sheet.getStyle(r, c).numFmt)
    row.push(decimal === ',' && hasDecimals ? withComma(field) : field)
    return undefined
  })
  if (r2 >= 0 && (r2 + 1) * (c2 + 1) <= MOST_FIELDS) {
    rowAt(r2)
    for (const row of rows) fill(row, c2 + 1)
  }
  return rows
}
