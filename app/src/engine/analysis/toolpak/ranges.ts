// Reads the data of a tool from a sheet.
import { isErr } from '../../core/index.ts'
import { formatValue, isDateFormat, isTimeFormat } from '../../format/index.ts'
import type { SheetRect } from '../../types.ts'
import type { InputData, InputValue } from './inputs.ts'

/** Where labels stand in a range: in its first row, its first column, or both. */
export type LabelPlace = 'row' | 'column' | 'both' | null

const dateFormat = ({ sheet }: SheetRect, r: number, c: number): string | undefined => {
  const { numFmt } = sheet.getStyle(r, c)
  return isDateFormat(numFmt) || isTimeFormat(numFmt) ? numFmt : undefined
}

/** The values of a range, row by row. Labels that are dates come as they are shown. */
export function readRange(range: SheetRect, labels: LabelPlace): InputData {
  const { sheet, r1, c1, r2, c2 } = range
  const width = c2 - c1 + 1
  // Whole columns have few values: rows without any share one list.
  const blanks: InputValue[] = Array.from({ length: width }, () => null)
  const rows: InputValue[][] = Array.from({ length: r2 - r1 + 1 }, () => blanks)
  sheet.eachValue(range, (value, r, c) => {
    const isLabel = (r === r1 && labels !== 'column') || (c === c1 && labels !== 'row')
    const format = labels && isLabel && typeof value === 'number' ? dateFormat(range, r, c) : undefined
    if (rows[r - r1] === blanks) rows[r - r1] = [...blanks]
    rows[r - r1]![c - c1] = isErr(value) ? 'error' : format ? formatValue(value, format).text : value
    return undefined
  })
  return rows
}

/** Tells how the cells of a range show dates and times, by their place in it. */
export const formatsOf =
  (range: SheetRect) =>
  (r: number, c: number): string | undefined =>
    dateFormat(range, range.r1 + r, range.c1 + c)
