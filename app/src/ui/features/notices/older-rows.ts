// A new edition of a list, such as next month's prices, that is pasted over a longer one leaves the last rows of that
// below itself. They would count on as records, so a notice says so. Others tell when what people noted beside the old
// records stands beside other ones now, and when formulas elsewhere read other ones.
import { typedBeside } from '../../../engine/edit/lists/entries-beside.ts'
import { isTotalRow } from '../../../engine/edit/lists/totals.ts'
import { namesIn, noteReadersByPlace } from '../../../engine/edit/readers/by-place.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import { dataR2, tableAt } from '../../../engine/tables/index.ts'
import type { CellValue, Rect } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { dataBottom } from '../../../engine/workbook/region.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { tellWrong } from '../../widgets/index.ts'

/** What stands in a row of an area, blanks apart. */
const valuesIn = (sheet: Sheet, r: number, { c1, c2 }: Rect): CellValue[] =>
  Array.from(sheet.iterValues({ r1: r, c1, r2: r, c2 }), ([, , value]): CellValue => value)

/** The headings in the first row of an area; null when something else stands there, too. */
function headingsOf(sheet: Sheet, area: Rect): string | null {
  const values = valuesIn(sheet, area.r1, area)
  return values.length > 0 && values.every(value => typeof value === 'string') ? values.join('\n') : null
}

/** Whether an area begins below the headings of its list, or further down: its first row holds a record then. */
const isBelowHeadings = (sheet: Sheet, area: Rect): boolean =>
  area.r1 > 0 && valuesIn(sheet, area.r1 - 1, area).length > area.c2 - area.c1

/** The last record below an area in its columns, before any totals. */
function lastRecord(sheet: Sheet, area: Rect): number {
  const table = tableAt(sheet, area.r2 + 1, area.c1)
  let last = table ? dataR2(table) : dataBottom(sheet, area)
  while (last > area.r2 && isTotalRow(sheet, last, area)) last--
  return last
}

/** Records without their headings are a new edition from this many on, when they replace most of the list. */
const MANY = 10

/** Whether an area holds the first records of a list, and most of them. */
function areMostRecords(sheet: Sheet, area: Rect): boolean {
  const { r1, c1, r2, c2 } = area
  // A single column may be one more field of the records that stay.
  if (r1 === 0 || c1 === c2 || r2 - r1 + 1 < MANY || headingsOf(sheet, { r1: r1 - 1, c1, r2, c2 }) === null)
    return false
  return sheet.filled().span(area)?.r2 === r2 && lastRecord(sheet, area) - r2 < r2 - r1 + 1
}

/**
 * Some records with the columns left of them that name them: where each has an entry of its own there, as numbered
 * samples and items of a price list have, new values beside these make no other records.
 */
function withNames(sheet: Sheet, records: Rect, entries: readonly Cell[]): Rect {
  const count = namesIn(sheet, records).size
  const columns = Map.groupBy(entries, ({ c }) => c)
  const areNames = (cells: readonly Cell[]): boolean =>
    new Set(cells.map(({ r, c }) => sheet.getValue(r, c))).size >= count
  const naming = [...columns].flatMap(([c, cells]) => (c < records.c1 && areNames(cells) ? [c] : []))
  return { ...records, c1: Math.min(records.c1, ...naming) }
}

/** A single record may have got another name. */
const FEW_RECORDS = 2

/**
 * Notes what people typed beside the records of an area; what it returns says so when these are others now, else null.
 */
function noteEntriesBeside(sheet: Sheet, area: Rect, headingRow: number): () => string | null {
  const records = { ...area, r1: headingRow + 1 }
  const entries = typedBeside(sheet, records)
  if (entries.length === 0) return () => null
  const named = withNames(sheet, records, entries)
  const before = namesIn(sheet, named)
  return () => {
    const now = namesIn(sheet, named)
    const strayed = entries.filter(({ r }) => before.has(r) && before.get(r) !== now.get(r))
    if (new Set(strayed.map(({ r }) => r)).size < FEW_RECORDS) return null
    const heading = sheet.getValue(headingRow, strayed[0]!.c)
    const where = typeof heading === 'string' ? `in "${heading}"` : 'beside the list'
    return `The entries ${where} stayed in their rows, and stand beside other records now. Undo brings the old list back.`
  }
}

/**
 * Says on which sheets formulas show other records of a list now than the entries beside them name; null without any.
 */
export function noLongerMatch(sheets: readonly Sheet[], rows = 'these rows'): string | null {
  if (sheets.length === 0) return null
  const names = new Intl.ListFormat('en').format(sheets.map(({ name }) => `"${name}"`))
  return `Formulas on ${names} read ${rows} by their place, so they show other records now. Undo this. XLOOKUP finds records by name, wherever they stand.`
}

/** Says which rows below an area, up to `end`, are left of a longer list that stood there; null without any. */
function rowsLeft({ r2 }: Rect, end: number): string | null {
  const [first, last] = [r2 + 2, end + 1]
  if (last < first) return null
  const rows = first === last ? `Row ${first} is` : `Rows ${first} to ${last} are`
  return `${rows} left over from the longer list that stood here. Delete what no longer counts.`
}

/**
 * Notes what stands in an area. Once it is written to, call what this returns: when that was a new edition of the list
 * there, with the same headings or right below them, it tells which records of the list before are left, which entries
 * beside it belonged to others, and where formulas read others now.
 */
export function noteOlderRows(sheet: Sheet, area: Rect): () => void {
  const headings = area.r2 > area.r1 && !isBelowHeadings(sheet, area) ? headingsOf(sheet, area) : null
  const areRecords = areMostRecords(sheet, area)
  if (!areRecords && headings === null) return () => {}
  const headingRow = areRecords ? area.r1 - 1 : area.r1
  const entriesNow = noteEntriesBeside(sheet, area, headingRow)
  const readers = noteReadersByPlace(sheet, { ...area, r1: headingRow + 1 })
  return () => {
    if (!areRecords && headingsOf(sheet, area) !== headings) return
    let end = Infinity
    const [last] = cellsIn(sheet, { ...area, r1: area.r2 })
    const wrong = (): string | null => {
      // Other rows have come or gone above: the notice names places.
      if (last && last.r !== area.r2) return null
      // What is written below them later is new.
      end = Math.min(end, lastRecord(sheet, area))
      const said = [entriesNow(), noLongerMatch(readers()), rowsLeft(area, end)].filter(text => text !== null)
      return said.join(' ') || null
    }
    tellWrong(wrong, 12_000)
  }
}
