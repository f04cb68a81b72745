// Records between or beside others that lack formulas which those share, such as the balance of a cash book.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect, RefNode } from '../../types.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isTotalRow } from '../lists/list.ts'
import {
  beyondBlank,
  type Known,
  type ListRows,
  MOST_PASSED,
  missingFormula,
  refsOf,
  rowRead,
} from '../lists/shared-formulas.ts'
import { isFilled } from '../room.ts'
import { columnsOf, goesOn, holdsRates, holdsSome, repeatsText } from './like-records.ts'

/** New rows as they are when their list reaches a few rows further at most. */
export const newRows = ({ insertedRows }: Sheet, { r1, r2 }: Rect): ListRows => ({
  at: r1,
  count: r2 - r1 + 1,
  first: Math.max(0, r1 - 3),
  last: Math.min(MAX_ROWS - 1, r2 + 3),
  isInserted: insertedRows.has(r1),
})

/**
 * Some rows with the records right above and below them that were inserted, too, and calculate nothing yet: the
 * formulas around them show only what all of them lack.
 */
function withThoseInserted(sheet: Sheet, rows: Rect): Rect {
  const isOneMore = (r: number): boolean => {
    if (!sheet.insertedRows.has(r)) return false
    const filled = cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).filter(({ hasInput }) => hasInput)
    return filled.length > 0 && filled.every(({ isFormula }) => !isFormula)
  }
  let { r1, r2 } = rows
  if (!sheet.insertedRows.has(r1) || !sheet.insertedRows.has(r2)) return rows
  while (rows.r1 - r1 < MOST_PASSED && isOneMore(r1 - 1)) r1--
  while (r2 - rows.r2 < MOST_PASSED && isOneMore(r2 + 1)) r2++
  return r1 === rows.r1 && r2 === rows.r2 ? rows : { ...rows, r1, r2 }
}

/**
 * What a shared formula of some column reads of each record. When a song starts depends on nothing but the one before:
 * then it is what the next record reads of this one.
 */
function readOfRecord({ tree, r }: Known, c: number): RefNode[] {
  const refs = refsOf(tree).filter(({ sheet, deleted }) => sheet === undefined && !deleted)
  // A running total may begin below a record that was inserted on top.
  const own = refs.filter(ref => (ref.r1 <= r && ref.r2 >= r) || rowRead(ref) === r)
  if (own.length > 0) return own
  return refs.filter(ref => rowRead(ref) === r - 1 && (ref.c1 > c || ref.c2 < c))
}

/** Records between or beside others that lack formulas which those share. */
function withoutFormulas(sheet: Sheet, written: Rect): Rect | null {
  // What closes a list may have been written together with its last records.
  const isClosed = written.r1 < written.r2 && isTotalRow(sheet, written.r2, written)
  const rows = isClosed ? { ...written, r2: written.r2 - 1 } : written
  // Inserted rows may still be blank.
  const above = sheet.insertedRows.previousOutside(rows.r1 - 1)
  const sides = [above, beyondBlank(sheet, rows.r2, rows.c1, 1)].filter(r => r >= 0 && r < MAX_ROWS)
  const columns = columnsOf(sheet, sides[0]!, sides.at(-1)!, rows)
  if (!columns) return null
  const records = { ...rows, ...columns }
  // Totals have formulas of their own.
  const others = sides.filter(r => isFilled(sheet, { ...records, r1: r, r2: r }) && !isTotalRow(sheet, r, records))
  if (others.length === 0 || isTotalRow(sheet, rows.r1, records)) return null
  const isLikeOthers = others.some(r => goesOn(sheet, r, rows.r1, records))
  for (let c = columns.c1; c <= columns.c2; c++) {
    const known = missingFormula(sheet, newRows(sheet, rows), c)
    const read = known ? readOfRecord(known, c) : []
    // Remarks may stand below records that lack some, and older records without them may get other entries.
    const isGiven = [rows.r1, rows.r2].every(r => holdsSome(sheet, { ...rows, r1: r, r2: r }, read))
    // A text of its own may as well be a heading. What came in stands in another column than what the others paid.
    const isRecord =
      isLikeOthers ||
      read.some(range => goesOn(sheet, rows.r1, rows.r1, range) || repeatsText(sheet, rows.r1, others, range))
    const isMissing = isGiven && isRecord && read.some(({ c1, c2 }) => c1 <= rows.c2 && c2 >= rows.c1)
    if (!isMissing) continue
    // Who fills a column down writes on into older records, which calculate already.
    while (records.r2 > records.r1 && sheet.getCell(records.r2, c)?.hasInput) records.r2--
    return holdsRates(sheet, records) ? null : records
  }
  return null
}

/** Parts of many written rows that are looked at. */
const MOST_PARTS = 20

/**
 * The parts of many written rows beside which nothing stands, because they were inserted before a longer edition of their
 * list came, or emptied.
 */
function partsAlone(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect[] {
  const region = r1 === r2 ? null : currentRegion(sheet, r1, c1)
  if (!region) return []
  const beside = [
    { r1, c1: region.c1, r2, c2: c1 - 1 },
    { r1, c1: c2 + 1, r2, c2: region.c2 },
  ]
  const columns = beside.flatMap(part => sheet.filled().within(part))
  // Most lists have a column without a gap.
  if (columns.some(({ rows }) => rows.length > r2 - r1)) return []
  const filled = new Set(columns.flatMap(({ rows }) => rows))
  const parts: Rect[] = []
  for (let r = r1; r <= r2 && filled.size > 0 && parts.length < MOST_PARTS; r++) {
    if (filled.has(r)) continue
    const first = r
    while (r < r2 && !filled.has(r + 1)) r++
    parts.push({ r1: first, c1, r2: r, c2 })
  }
  return parts
}

/**
 * The first among some records just written that lack formulas which others of their list share, over all columns of
 * that; null without any.
 */
export function lackingFormulas(sheet: Sheet, cells: Rect): Rect | null {
  for (const rows of new Set([withThoseInserted(sheet, cells), cells, ...partsAlone(sheet, cells)])) {
    const records = withoutFormulas(sheet, rows)
    if (records) return records
  }
  return null
}
