// Rows and columns of a sheet: sizes, hidden ones, formats and outline levels.
import { MAX_COLS } from '../../core/index.ts'
import { standardWidth } from '../../styles/digits.ts'
import type { SheetData } from '../../workbook/record.ts'
import { DEFAULT_COL_W, DEFAULT_ROW_H } from '../../workbook/sheet.ts'
import { type Globals, USUAL_FORMAT } from './globals.ts'
import { type Fields, twipsPx } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

const LAST_COLUMN = 255

/** Pixels of a width in 256ths of a digit. */
const widthOf = (width: number, { digit }: Globals): number => Math.round((width / 256) * digit)

/** Marks a row without a height of its own. */
const USUAL_HEIGHT = 0x8000

function readRow(fields: Fields, { data, cells, shownRows }: SheetReading): void {
  const r = fields.u16()
  const size = fields.skip(4).u16()
  const height = twipsPx(size & 0x7fff)
  const flags = fields.skip(4).u16()
  const level = flags & 7
  if (level > 0) (data.rowLevels ??= []).push([r, level])
  if (flags & 0x10) (data.rowCollapsed ??= []).push(r)
  if (flags & 0x20) data.hiddenRows!.push(r)
  else shownRows.add(r)
  if (flags & 0x40) data.rowHeights!.push([r, height])
  else if (height > 0 && size < USUAL_HEIGHT && !(flags & 0x20)) {
    // Other programs found it by what the row holds. Drawings over the row have their size by it.
    data.rowHeights!.push([r, height])
    ;(data.autoRows ??= []).push(r)
  }
  const style = flags & 0x80 ? cells.styleAt(fields.u16() & 0xfff) : -1
  if (style < 0) return
  data.rowStyles!.push([r, style])
  cells.styledRows.add(r)
}

function readColumns(fields: Fields, { data, cells, knownColumns, globals }: SheetReading): void {
  const first = fields.u16()
  const last = Math.min(fields.u16(), LAST_COLUMN)
  const width = widthOf(fields.u16(), globals)
  const xf = fields.u16()
  const flags = fields.u16()
  const level = (flags >> 8) & 7
  const style = xf === USUAL_FORMAT ? -1 : cells.styleAt(xf)
  for (let c = first; c <= last; c++) {
    if (knownColumns.has(c)) continue
    knownColumns.add(c)
    if (level > 0) (data.colLevels ??= []).push([c, level])
    if (flags & 0x1000) (data.colCollapsed ??= []).push(c)
    // Sheets have more columns now: who hid all to the last one wants to see none of them.
    const end = c === LAST_COLUMN ? MAX_COLS : c + 1
    if (flags & 1) for (let i = c; i < end; i++) data.hiddenCols!.push(i)
    if (width > 0) data.colWidths!.push([c, width])
    if (style < 0) continue
    data.colStyles!.push([c, style])
    cells.styledColumns.add(c)
  }
}

/** Leaves out the sizes that columns and rows have by themselves, once the usual ones are known. */
export function finishLines(data: SheetData): void {
  const usualHeight = data.defaultRowH ?? DEFAULT_ROW_H
  const automatic = new Set(data.autoRows)
  data.rowHeights = data.rowHeights!.filter(([r, height]) => height !== usualHeight || !automatic.delete(r))
  if (data.autoRows) data.autoRows = [...automatic]
  const usual = data.defaultColW ?? DEFAULT_COL_W
  data.colWidths = data.colWidths!.filter(([, width]) => width !== usual)
}

export const LINE_RECORDS: RecordReaders = [
  [0x0208, readRow],
  [0x007d, readColumns],
  [
    0x0225,
    (fields, sheet) => {
      const { data } = sheet
      sheet.hidesOthers = (fields.u16() & 2) !== 0
      const height = twipsPx(fields.u16())
      if (height > 0 && height !== DEFAULT_ROW_H) data.defaultRowH = height
    },
  ],
  [
    0x0055,
    (fields, { data, globals }) => {
      const digits = fields.u16()
      const width = standardWidth(digits, globals.digit)
      if (digits > 0 && width !== DEFAULT_COL_W) data.defaultColW = width
    },
  ],
  [
    0x0099,
    (fields, { data, globals }) => {
      const width = widthOf(fields.u16(), globals)
      if (width > 0 && width !== DEFAULT_COL_W) data.defaultColW = width
    },
  ],
]
