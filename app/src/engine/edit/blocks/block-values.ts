// Many values at once: what a pivot table, a query or a macro writes into a rectangle, and what they read from
// one. Values go into the cells as they are, and everything that reads the cells hears of it once.
import { ERR } from '../../core/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { CellValue, Rect, Style } from '../../types.ts'
import { clearFormula, dropIfBare } from '../../workbook/input.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** More cells than this are not noted one by one as filled or blank. */
const MANY = 1000

/** What a cell holds for a value that was worked out. */
const storable = (value: CellValue): CellValue => {
  if (value === '') return null
  return typeof value === 'number' && !Number.isFinite(value) ? ERR.NUM : value
}

/** Empties a rectangle: its cells lose contents and formats. The caller recalculates, or its batch does. */
export function wipe(sheet: Sheet, rect: Rect): void {
  const { wb } = sheet
  const cells = cellsIn(sheet, rect)
  if (cells.length === 0) return
  if (cells.length > MANY) sheet.dropFilled()
  sheet.dropColCache(rect.c1, rect.c2, rect.r1, rect.r2)
  for (const cell of cells) {
    wb.overwritten?.note(cell)
    clearFormula(wb, cell)
    cell.input = null
    cell.value = null
    cell.style = undefined
    dropIfBare(cell)
  }
  wb._changed(sheet, rect.r1, rect.c1, rect.r2, rect.c2)
}

/**
 * Writes values from a cell on, row after row of this many columns; null and a text without characters leave a cell
 * blank. No text is read as a number, date or formula. `styleOf` gives the shared style of the value at a place
 * of the list; without it, cells keep their formats. Recalculates, or its batch does.
 */
export function writeValues(
  sheet: Sheet,
  { r: r1, c: c1 }: CellPos,
  cols: number,
  values: readonly CellValue[],
  styleOf?: (i: number) => Style | undefined,
): void {
  if (values.length === 0) return
  const { wb, cells } = sheet
  const r2 = r1 + Math.ceil(values.length / cols) - 1
  const c2 = c1 + cols - 1
  wb.writeMany(values.length, () => {
    if (values.length > MANY) sheet.dropFilled()
    sheet.dropColCache(c1, c2, r1, r2)
    let i = 0
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2 && i < values.length; c++, i++) {
        const value = storable(values[i]!)
        const style = styleOf?.(i)
        const known = cells.at(r, c)
        if (!known && value === null && !style) continue
        const cell = known ?? sheet.ensureCell(r, c)
        wb.overwritten?.note(cell)
        if (known) clearFormula(wb, known)
        cell.value = value
        cell.input = null
        if (styleOf) cell.style = style
        dropIfBare(cell)
      }
    }
    wb._changed(sheet, r1, c1, r2, c2)
  })
}

/** The values of a rectangle, a list for each column from its first row to its last. */
export function readColumns(sheet: Sheet, { r1, c1, r2, c2 }: Rect): CellValue[][] {
  sheet.wb.finishResults()
  const columns: CellValue[][] = []
  for (let c = c1; c <= c2; c++) {
    const column = new Array<CellValue>(r2 - r1 + 1)
    for (let r = r1; r <= r2; r++) column[r - r1] = sheet.getValue(r, c)
    columns.push(column)
  }
  return columns
}

/** The same as one list, row after row. */
export function readValues(sheet: Sheet, rect: Rect): CellValue[] {
  const columns = readColumns(sheet, rect)
  const rows = rect.r2 - rect.r1 + 1
  const values = new Array<CellValue>(rows * columns.length)
  for (const [c, column] of columns.entries()) {
    for (let r = 0; r < rows; r++) values[r * columns.length + c] = column[r]!
  }
  return values
}
