// Lists of other sheets that show the records of a list one below the other, by formulas such as =Products!A2. A new
// record isn't among them until it is added there.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRow } from '../../workbook/indexing.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isTotalRow } from '../lists/totals.ts'

/** This many records in a row tell a list from formulas that happen to read two of them. */
const ENOUGH = 3

const entriesIn = (sheet: Sheet, r: number, columns: Pick<Rect, 'c1' | 'c2'>): number =>
  cellsIn(sheet, { ...columns, r1: r, r2: r }).filter(cell => cell.hasInput && !cell.isFormula).length

/** The entries that make a row a record: a single one below others that have several may be a remark. */
const entriesOfRecord = (sheet: Sheet, r: number, columns: Pick<Rect, 'c1' | 'c2'>): number =>
  entriesIn(sheet, r > 0 ? r - 1 : r + 1, columns) > 1 ? 2 : 1

/** Whether a row beside a list has room for one more record: nothing stands there yet but headings or totals. */
function hasRoom({ sheet, r, c }: Cell, down: 1 | -1): boolean {
  const at = r + down
  if (at < 0 || at >= MAX_ROWS) return true
  const cell = sheet.getCell(at, c)
  const region = cell?.hasInput ? currentRegion(sheet, at, c) : null
  return !region || (down === 1 ? isTotalRow(sheet, at, region) : !cell!.isFormula)
}

/** How another sheet lists the records above or below a row: where the nearest one is, and how many are in a row. */
interface Listing {
  readonly nearest: Cell
  readonly length: number
}

function listingsBeside(sheet: Sheet, r: number, columns: Pick<Rect, 'c1' | 'c2'>, by: 1 | -1): Map<Sheet, Listing> {
  const rows = Array.from({ length: ENOUGH }, (_, i) => r + by * (i + 1)).filter(row => row >= 0 && row < MAX_ROWS)
  const [first = new Map<Sheet, Cell>(), ...others] = rows.map(row => readersOfRow(sheet, row, columns))
  const listingOf = (other: Sheet, nearest: Cell): Listing => {
    const end = others.findIndex((readers, i) => readers.get(other)?.r !== nearest.r + by * (i + 1))
    return { nearest, length: end < 0 ? rows.length : end + 1 }
  }
  return new Map(Array.from(first, ([other, nearest]) => [other, listingOf(other, nearest)]))
}

/** The other sheets that list the records right above and below new ones, but not these. */
function sheetsAround(sheet: Sheet, { r1, c1: c, r2 }: Rect, columns: Rect): Sheet[] {
  if (isTotalRow(sheet, r2, columns)) return []
  const own = readersOfRow(sheet, r1, columns)
  const above = listingsBeside(sheet, r1, columns, -1)
  const below = listingsBeside(sheet, r2, columns, 1)
  const top = readersOfRow(sheet, columns.r1, columns)
  const names = readersOfRow(sheet, r1 > columns.r1 ? r1 - 1 : r2 + 1, { c1: columns.c1, c2: columns.c1 })
  // Who reads the values from the first row on, but not their names, fills in a letter, and lists no records.
  const isLetter = (other: Sheet): boolean => top.has(other) && !names.has(other)
  // Beside records that have nothing in the column of the entry stands a remark.
  const isLike = (row: number): boolean => row >= 0 && row < MAX_ROWS && sheet.getValue(row, c) !== null
  const [isLikeAbove, isLikeBelow] = [isLike(r1 - 1), isLike(r2 + 1)]
  const isRecordBelow = isLikeBelow && !isTotalRow(sheet, r2 + 1, columns)
  const lacksIt = (other: Sheet): boolean => {
    const [upper, lower] = [above.get(other), below.get(other)]
    // What was inserted between two records is missing between them there.
    if (upper && lower && lower.nearest.r === upper.nearest.r + 1)
      return upper.length + lower.length >= ENOUGH && (isLikeAbove || isLikeBelow)
    const endsAt = (listing: Listing | undefined, down: 1 | -1): boolean =>
      listing !== undefined && listing.length >= ENOUGH && hasRoom(listing.nearest, down)
    // Where the next record isn't listed either, only the first ones are meant to be.
    return (isLikeAbove && !isRecordBelow && endsAt(upper, 1)) || (isLikeBelow && endsAt(lower, -1))
  }
  return [...new Set([...above.keys(), ...below.keys()])].filter(
    other => !own.has(other) && !isLetter(other) && lacksIt(other),
  )
}

/** The other sheets that list the records right above or below one that an entry has just begun, but not this one. */
export function sheetsWithout(sheet: Sheet, r: number, c: number): Sheet[] {
  if (sheet.wb.sheets.length === 1 || sheet.getCell(r, c)?.isFormula) return []
  const list = currentRegion(sheet, r, c)
  const isBegun = list !== null && entriesIn(sheet, r, list) === entriesOfRecord(sheet, r, list)
  return isBegun ? sheetsAround(sheet, { r1: r, c1: c, r2: r, c2: c }, list) : []
}

/**
 * The part of an area in which written records will be new: where it begins on a list, as the next edition of that does,
 * they are those beyond its end.
 */
export function newPart(sheet: Sheet, area: Rect): Rect {
  const list = sheet.wb.sheets.length > 1 ? currentRegion(sheet, area.r1, area.c1) : null
  const isOnList = list !== null && list.r2 < area.r2 && entriesIn(sheet, area.r1, list) > 0
  return isOnList ? { ...area, r1: list.r2 + 1 } : area
}

/**
 * Notes whether records have room in an area. Call what this returns once they are written there: it gives the other
 * sheets that list those around them, but not these.
 */
export function noteNewRecords(sheet: Sheet, area: Rect): () => Sheet[] {
  const { r1, c1 } = area
  const listNow = (r: number): Rect | null =>
    sheet.wb.sheets.length > 1 && r >= 0 ? currentRegion(sheet, r, c1) : null
  const before = listNow(r1 - 1) ?? listNow(r1)
  if (!before || cellsIn(sheet, { ...before, r1, r2: r1 }).some(({ hasInput }) => hasInput)) return () => []
  return () => {
    const list = listNow(r1)
    const isRecord = list !== null && entriesIn(sheet, r1, list) >= entriesOfRecord(sheet, r1, list)
    return isRecord ? sheetsAround(sheet, area, list) : []
  }
}

/** Those of some sheets that still don't list a record. */
export function stillWithout(others: readonly Sheet[], sheet: Sheet, r: number): Sheet[] {
  const readers = readersOfRow(sheet, r, { c1: 0, c2: MAX_COLS - 1 })
  return others.filter(other => !readers.has(other))
}
