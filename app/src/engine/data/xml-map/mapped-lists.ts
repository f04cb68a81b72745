// Where the lists of a map stand on their sheets. An import makes a sheet table of a list; from then on people add rows
// and columns to it, and the table knows best where its data begins and ends.
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { columnOf, type XmlList, type XmlMap } from '../../workbook/xml-map-records.ts'

/** A list as it stands on its sheet. */
export interface PlacedList {
  readonly list: XmlList
  readonly sheet: Sheet
  readonly table: Table | null
  /** The columns of the sheet, one for each of the list's. */
  readonly columns: readonly number[]
  /** The first row of data, and how many there are. */
  readonly first: number
  readonly rows: number
}

const headerRow = (table: Table): number => dataR1(table) - 1

/** Whether nothing stands in the first row of data of a list's own columns. */
const isBlank = (sheet: Sheet, r: number, columns: readonly number[]): boolean =>
  columns.every(c => sheet.getValue(r, c) === null)

/** Finds a list on its sheet; null when the sheet is gone. */
function placeOf(wb: Workbook, list: XmlList): PlacedList | null {
  const sheet = wb.sheetByUid(list.sheet)
  if (!sheet) return null
  const columns = list.cols.map((_, i) => columnOf(list, i))
  const first = list.r + 1
  const isIts = (table: Table): boolean =>
    headerRow(table) === list.r && table.c1 <= columns[0]! && table.c2 >= columns[0]!
  const table = sheet.tables.find(isIts) ?? null
  const count = table ? dataR2(table) - first + 1 : list.rows
  const rows = table && count === 1 && isBlank(sheet, first, columns) ? 0 : count
  return { list, sheet, table, columns, first, rows }
}

export const listsOf = (wb: Workbook, { lists }: XmlMap): PlacedList[] => lists.flatMap(list => placeOf(wb, list) ?? [])

/** The rectangle from a list's headers down to some rows of data, with what its table holds besides. */
export function areaFor({ list, table, columns }: PlacedList, rows: number): Rect {
  const own = { c1: Math.min(...columns), c2: Math.max(...columns) }
  return {
    r1: table ? table.r1 : list.r,
    c1: Math.min(own.c1, table?.c1 ?? own.c1),
    r2: list.r + Math.max(rows, 1) + Number(table?.totals ?? false),
    c2: Math.max(own.c2, table?.c2 ?? own.c2),
  }
}
