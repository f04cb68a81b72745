// What stands in some cells, as undo remembers it: inputs together with their values, so that nothing is
// read anew, and formulas as trees, so that nothing is parsed.
import type { Workbook } from '../../engine/index.ts'
import type { CellValue, Node, Rect, Style } from '../../engine/types.ts'
import type { Cell } from '../../engine/workbook/cell.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'

/** The stored cells inside a rectangle. Costs the smaller of its area and the sheet's stored cells. */
export function cellsIn(sheet: Sheet, rect: Rect): Cell[] {
  const found: Cell[] = []
  const { r1, c1, r2, c2 } = rect
  if ((r2 - r1 + 1) * (c2 - c1 + 1) < sheet.cells.size) {
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        const cell = sheet.getCell(r, c)
        if (cell) found.push(cell)
      }
    }
    return found
  }
  for (const cell of sheet.cells.values()) {
    if (cell.r >= r1 && cell.r <= r2 && cell.c >= c1 && cell.c <= c2) found.push(cell)
  }
  return found
}

export interface SavedCell {
  readonly r: number
  readonly c: number
  /** A formula, or else the input of a literal and its value. */
  readonly f: Node | null
  readonly input: string | null
  readonly value: CellValue
  readonly style: Style | undefined
}

/** The contents and formats of the cells inside some rectangles. */
export function saveCells(sheet: Sheet, rects: readonly Rect[]): SavedCell[] {
  const saved: SavedCell[] = []
  for (const rect of rects) {
    for (const { r, c, f, input, value, style, hasInput } of cellsIn(sheet, rect).map(stateOf)) {
      if (hasInput || style) saved.push({ r, c, f, input, value, style })
    }
  }
  return saved
}

/** A formula's input is left alone: printing it would cost more than the tree says. */
function stateOf(cell: Cell): SavedCell & { hasInput: boolean } {
  const { r, c, f, value, style, hasInput } = cell
  return { r, c, f, input: f ? null : cell.input, value, style, hasInput }
}

const LATER = { recalc: false }

/** Puts the cells inside some rectangles back as they were saved; the caller recalculates. */
export function restoreCells(wb: Workbook, sheet: Sheet, rects: readonly Rect[], saved: readonly SavedCell[]): void {
  const wanted = new Map(saved.map(cell => [cell.r * 16384 + cell.c, cell]))
  for (const rect of rects) {
    for (const cell of cellsIn(sheet, rect)) {
      if (wanted.has(cell.key)) continue
      cell.style = undefined
      wb.setLiteral(sheet, cell.r, cell.c, null, null, LATER)
    }
  }
  for (const { r, c, f, input, value, style } of wanted.values()) {
    const cell = sheet.ensureCell(r, c)
    // The format first: it decides how an input reads.
    cell.style = style
    if (f) {
      if (cell.f !== f) wb.setFormulaAst(sheet, r, c, f, LATER)
    } else if (cell.f || cell.input !== input || cell.value !== value) wb.setLiteral(sheet, r, c, input, value, LATER)
  }
  sheet.invalidateBounds()
}
