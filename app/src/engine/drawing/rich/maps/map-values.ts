// Reads the names and values that a map shows from their cells.
import { isErr } from '../../../core/index.ts'
import { parseMapRef } from '../../../workbook/map-reference.ts'
import type { Sheet } from '../../../workbook/sheet.ts'

/** A name with its value. A filter may leave it out: then it only helps to tell which map is meant. */
export type MapRow = readonly [name: string, value: unknown, isLeftOut?: true]

/**
 * The rows of a map's cells: names in the first column, values in the next. `home` is the sheet that the map lies on.
 * Nothing comes from cells that are not there.
 */
export function mapRows(home: Sheet, ref: string): MapRow[] {
  const cells = parseMapRef(ref)
  if (!cells) return []
  const sheet = cells.sheet === null ? home : home.wb.sheets.find(({ name }) => name === cells.sheet)
  const used = sheet?.usedBounds()
  if (!sheet || !used) return []
  const { r1, c1, r2, c2 } = cells.rect
  const rows: MapRow[] = []
  for (let r = r1; r <= Math.min(r2, used.r2); r++) {
    const name = sheet.getValue(r, c1)
    if (name === null || name === '' || isErr(name)) continue
    const value = sheet.getValue(r, Math.min(c1 + 1, c2))
    rows.push(sheet.filteredRows.has(r) ? [String(name), value, true] : [String(name), value])
  }
  return rows
}
