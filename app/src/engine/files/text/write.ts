// Writing what a sheet shows as delimited text.
import { numToText, parseInput } from '../../core/index.ts'
import { type TextSigns, withComma } from '../../core/text-signs.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { toDelimited } from './delimited.ts'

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

/** Rows that are written between two pauses. */
const ROWS_A_STEP = 1000

/**
 * What a sheet shows, from A1 to the end of its used area, as delimited text. Pauses tell the share that is done; the
 * sheet must stay as it is until the end.
 */
export function* writingText(sheet: Sheet, { separator, decimal }: TextSigns): Generator<number, string> {
  const { r2, c2 } = sheet.usedBounds()
  const isFull = (r2 + 1) * (c2 + 1) <= MOST_FIELDS
  const pieces: string[] = []
  let written = 0
  for (let r1 = 0; r1 <= r2; r1 += ROWS_A_STEP) {
    const last = Math.min(r1 + ROWS_A_STEP - 1, r2)
    const rows: string[][] = []
    const rowAt = (r: number): string[] => {
      while (written + rows.length <= r) rows.push([])
      return rows[r - written]!
    }
    const fill = (row: string[], length: number): void => {
      while (row.length < length) row.push('')
    }
    sheet.eachValue({ r1, c1: 0, r2: last, c2 }, (value, r, c) => {
      const row = rowAt(r)
      fill(row, c)
      const field = fieldOf(value, sheet, r, c)
      const hasDecimals = typeof value === 'number' && !isDateFormat(sheet.getStyle(r, c).numFmt)
      row.push(decimal === ',' && hasDecimals ? withComma(field) : field)
      return undefined
    })
    if (isFull) {
      rowAt(last)
      for (const row of rows) fill(row, c2 + 1)
    }
    if (rows.length > 0) pieces.push(toDelimited(rows, separator))
    written += rows.length
    if (last < r2) yield last / r2
  }
  return pieces.join('\r\n')
}
