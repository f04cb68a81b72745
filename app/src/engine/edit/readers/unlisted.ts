// Lists of other sheets that show the records of a list one below the other, by formulas such as =Products!A2. A new
// record isn't among them until it is added there.
import { MAX_ROWS } from '../../core/index.ts'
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

/** Whether a row has just become a record: a single entry below others that have several may be a remark. */
const isBegun = (sheet: Sheet, r: number, columns: Pick<Rect, 'c1' | 'c2'>): boolean =>
  entriesIn(sheet, r, columns) === (entriesIn(sheet, r > 0 ? r - 1 : r + 1, columns) > 1 ? 2 : 1)

/** Whether a row beside a list has room for one more record: nothing stands there yet but headings or totals. */
function hasRoom({ sheet, r, c }: Cell, down: 1 | -1): boolean {
  const at = r + down
  if (at < 0 || at >= MAX_ROWS) return true
  const cell = sheet.getCell(at, c)
  const region = cell?.hasInput ? currentRegion(sheet, at, c) : null
  return !region || (down === 1 ? isTotalRow(sheet, at, region) : !cell!.isFormula)
}

/** The other sheets that list the records right above or below a new one, but not this one itself. */
export function sheetsWithout(sheet: Sheet, r: number, c: number): Sheet[] {
  if (sheet.wb.sheets.length === 1 || sheet.getCell(r, c)?.isFormula) return []
  const columns = currentRegion(sheet, r, c)
  if (!columns || !isBegun(sheet, r, columns) || isTotalRow(sheet, r, columns)) return []
  const own = readersOfRow(sheet, r, columns)
  const listing = (by: 1 | -1): Sheet[] => {
    const rows = Array.from({ length: ENOUGH }, (_, i) => r + by * (i + 1))
    if (rows.some(row => row < 0 || row >= MAX_ROWS)) return []
    // Beside the records stands a remark.
    if (sheet.getValue(r + by, c) === null) return []
    const [nearest, ...others] = rows.map(row => readersOfRow(sheet, row, columns))
    // What was inserted between two records is missing between them there.
    const beyond = r - by < 0 || r - by >= MAX_ROWS ? null : readersOfRow(sheet, r - by, columns)
    return [...nearest!].flatMap(([other, cell]) =>
      !own.has(other) &&
      others.every((readers, i) => readers.get(other)?.r === cell.r + by * (i + 1)) &&
      (beyond?.get(other)?.r === cell.r - by || hasRoom(cell, by === 1 ? -1 : 1))
        ? other
        : [],
    )
  }
  return [...new Set([...listing(-1), ...listing(1)])]
}
