// How a table gets room for new rows: what stands below it gives way in its columns. Nothing is torn apart: what is
// wider than the table moves whole, with the sheet, or a sentence says what is in the way. So it is with columns.
import { lowerBound } from '../../core/filled-rows.ts'
import { addr, MAX_COLS, MAX_ROWS, rangeToString } from '../../core/index.ts'
import { contains, overlaps } from '../../core/rects.ts'
import { dataR2 } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import { shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { shiftCells } from '../blocks/index.ts'
import { hasRoomForRows, isFilled } from '../room.ts'

/** Why nothing can be inserted where cells would be lost. */
export const NO_ROOM = "Cells that aren't empty would be pushed off the sheet. Delete something at its end first."

/** The table's columns from a row of the sheet on. */
export const below = ({ c1, c2 }: Pick<Rect, 'c1' | 'c2'>, r: number): Rect => ({ r1: r, c1, r2: MAX_ROWS - 1, c2 })

// ---- what stands below ----

/** What lies over several cells and can only move whole, as people call it. */
export function* wholeThings(sheet: Sheet, table: Table): Iterable<{ area: Rect; name: string }> {
  for (const other of sheet.tables) if (other !== table) yield { area: other, name: `the table ${other.name}` }
  for (const pivot of sheet.pivots) for (const area of shownRects(pivot)) yield { area, name: pivot.name }
  for (const area of sheet.merges)
    yield { area, name: `the merged cells ${rangeToString(area.r1, area.c1, area.r2, area.c2)}` }
}

/** The rows below one that hold something in a column, ascending. */
const filledBelow = (sheet: Sheet, c: number, r: number): readonly number[] => {
  const rows = c >= 0 && c < MAX_COLS ? sheet.filled().column(c) : []
  return rows.slice(lowerBound(rows, r + 1))
}

/** What would be torn apart if all below a table moved in its columns alone; null when nothing is. */
export function tornBelow(sheet: Sheet, table: Table): string | null {
  const { r2, c1, c2 } = table
  const moving = below(table, r2 + 1)
  for (const { area, name } of wholeThings(sheet, table)) {
    if (overlaps(area, moving) && !contains(moving, area)) return name
  }
  for (const [inside, outside] of [
    [c1, c1 - 1],
    [c2, c2 + 1],
  ] as const) {
    const beside = new Set(filledBelow(sheet, outside, r2))
    const r = beside.size > 0 ? filledBelow(sheet, inside, r2).find(row => beside.has(row)) : undefined
    if (r !== undefined) return `the list around ${addr(r, inside)}`
  }
  return null
}

/** Whether a list goes on over the upper edge of a row in a column. */
function goesOn(sheet: Sheet, c: number, r: number): boolean {
  const rows = sheet.filled().column(c)
  const i = lowerBound(rows, r - 1)
  return rows[i] === r - 1 && rows[i + 1] === r
}

/** Whether rows that are inserted at a place would part something beside a table. */
function cutsBeside(sheet: Sheet, table: Table, r: number): boolean {
  const isBeside = (c: number): boolean => c < table.c1 || c > table.c2
  for (const { area } of wholeThings(sheet, table)) {
    if (area.r1 < r && area.r2 >= r && (isBeside(area.c1) || isBeside(area.c2))) return true
  }
  return sheet
    .filled()
    .filledColumns()
    .some(c => isBeside(c) && goesOn(sheet, c, r))
}

/** What would be torn apart if all to the right of a table moved in its rows alone; null when nothing is. */
export function tornBeside(sheet: Sheet, table: Table): string | null {
  const { r1, c2, r2 } = table
  const moving = { r1, c1: c2 + 1, r2, c2: MAX_COLS - 1 }
  for (const { area, name } of wholeThings(sheet, table)) {
    if (overlaps(area, moving) && !contains(moving, area)) return name
  }
  const isLonger = (c: number): boolean => c > c2 && (goesOn(sheet, c, r1) || goesOn(sheet, c, r2 + 1))
  const c = sheet.filled().filledColumns().find(isLonger)
  return c === undefined ? null : `the list around ${addr(r2, c)}`
}

/**
 * Whether a column that is inserted into the whole sheet would part something above or below a table, or a deleted one
 * take something away. What merged areas show stays.
 */
export function cutsAround(sheet: Sheet, table: Table, c: number, insert: boolean): boolean {
  const before = insert ? c - 1 : c
  const covers = ({ c1, c2 }: Rect): boolean => c1 <= before && c2 >= c
  if (sheet.tables.some(other => other !== table && covers(other))) return true
  if (sheet.pivots.some(pivot => shownRects(pivot).some(covers))) return true
  const filled = sheet.filled()
  const besides = new Set(filled.column(before))
  const isMerged = (r: number): boolean => sheet.merges.some(area => area.r1 === r && area.c1 === c && area.c2 > c)
  return filled.column(c).some(r => (r < table.r1 || r > table.r2) && besides.has(r) && !isMerged(r))
}

/** How cells give way to new records: in the table's columns, with the whole sheet, or only its totals. */
type Way = 'columns' | 'sheet' | 'totals' | 'free'

/**
 * How a table gets room for rows at one of the sheet, from the first record's to the one behind
 * the last. Throws, for the user.
 */
function wayFor(sheet: Sheet, table: Table, r: number, count: number): Way {
  const { r2, totals, name } = table
  const things = [...wholeThings(sheet, table)]
  const isFree = (area: Rect): boolean =>
    area.r2 < MAX_ROWS && !isFilled(sheet, area) && !things.some(thing => overlaps(thing.area, area))
  if (r > r2 && isFree(below(table, r))) return 'free'
  const torn = tornBelow(sheet, table)
  if (!torn) {
    if (isFilled(sheet, below(table, MAX_ROWS - count))) throw new Error(NO_ROOM)
    return 'columns'
  }
  if (!cutsBeside(sheet, table, r) && hasRoomForRows(sheet, count)) return 'sheet'
  const endsFree = isFree({ ...table, r1: r2 + 1, r2: r2 + count })
  if (endsFree && r === dataR2(table) + 1) return totals ? 'totals' : 'free'
  const [where, advice] = endsFree
    ? ['another row here', 'Add it at the end of the table.']
    : ['another row', 'Move that further down first.']
  throw new Error(`The table ${name} has no room for ${where}: ${torn} below it is wider. ${advice}`)
}

/** Makes the room, and says how. Throws, for the user, when there is none. */
export function makeRoom(sheet: Sheet, table: Table, r: number, count: number): Way {
  const way = wayFor(sheet, table, r, count)
  const { c1, c2 } = table
  if (way === 'columns') shiftCells(sheet, { r1: r, c1, r2: r + count - 1, c2 }, 'down', true)
  else if (way === 'sheet') sheet.wb.insertRows(sheet, r, count)
  return way
}
