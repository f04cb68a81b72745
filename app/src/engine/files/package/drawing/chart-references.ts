// References of charts to the cells that they show, as texts of a file.
import { addr, colToName, MAX_ROWS, quoteSheet } from '../../../core/index.ts'
import type { SheetRef } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { decodeRange, decodeRef, splitAreas, splitSheet } from '../references.ts'

/** A reference that names its sheet, which becomes the sheet's number when all sheets are there. */
export type NamedRef = SheetRef & {
  sheetName: string
  /** What a title showed when it was saved; it stays where there is no such sheet. */
  shown?: string
}

/** The sheet of a reference; null when it is gone. */
export function sheetOfRef(home: Sheet, { s }: SheetRef): Sheet | null {
  return s === null || s === undefined || s === home.uid ? home : home.wb.sheetByUid(s)
}

function areaText(sheet: string, { r1, c1, r2, c2 }: SheetRef): string {
  const first = addr(r1, c1, true, true)
  const isColumns = r1 === 0 && r2 === MAX_ROWS - 1
  const area = isColumns ? `$${colToName(c1)}:$${colToName(c2)}` : `${first}:${addr(r2, c2, true, true)}`
  return `${quoteSheet(sheet)}!${r1 === r2 && c1 === c2 ? first : area}`
}

/** The text of a reference on a sheet. */
export function refText(sheet: string, ref: SheetRef): string {
  if (!ref.cells) return areaText(sheet, ref)
  return `(${ref.cells.map(([r, c]) => areaText(sheet, { r1: r, c1: c, r2: r, c2: c })).join(',')})`
}

/** The cells of a text: one rectangle, whole columns, or single cells of one sheet. */
export function parseRef(text: string | undefined): NamedRef | null {
  const areas = splitAreas(text ?? '').map(splitSheet)
  const [first] = areas
  if (!first || !/^\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?$|^\$?[A-Z]{1,3}:\$?[A-Z]{1,3}$/i.test(first.range))
    return null
  const rect = decodeRange(first.range)
  if (!rect) return null
  const ref: NamedRef = { ...rect, sheetName: first.sheet ?? '' }
  const cells = areas.map(({ range }) => decodeRef(range))
  const isList = areas.length > 1 && areas.every(({ sheet }) => sheet === first.sheet)
  if (isList && cells.every(cell => cell !== null)) ref.cells = cells.map(({ r, c }) => [r, c])
  return ref
}
