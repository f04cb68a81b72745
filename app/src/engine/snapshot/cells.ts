// What stands in some cells, as undo remembers it: inputs together with their values, so that nothing is
// read again, and formulas as trees, so that nothing is parsed.
import { KEY } from '../core/index.ts'
import { areaOf, holdsCell } from '../edit/rects.ts'
import type { Workbook } from '../index.ts'
import type { CellValue, Rect, Style } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import type { Formula } from '../workbook/formula.ts'
import { setFormula } from '../workbook/input.ts'
import type { Sheet } from '../workbook/sheet.ts'

/** The stored cells inside a rectangle. Costs the smaller of its area and the sheet's stored cells. */
export function cellsIn(sheet: Sheet, rect: Rect): Cell[] {
  const found: Cell[] = []
  const { r1, c1, r2, c2 } = rect
  if (areaOf(rect) < sheet.cells.size) {
    for (let r = r1; r <= r2; r++) {
      for (let c = c1; c <= c2; c++) {
        const cell = sheet.getCell(r, c)
        if (cell) found.push(cell)
      }
    }
    return found
  }
  for (const cell of sheet.cells.values()) {
    if (holdsCell(rect, cell.r, cell.c)) found.push(cell)
  }
  return found
}

export interface SavedCell {
  readonly r: number
  readonly c: number
  /** A formula, or else the input of a literal and its value. */
  readonly formula: Formula | null
  readonly input: string | null
  readonly value: CellValue
  readonly style: Style | undefined
}

const savedCell = (cell: Cell): SavedCell => {
  const { r, c, formula, value, style } = cell
  return { r, c, formula, input: formula ? null : cell.input, value, style }
}

const isStored = (cell: Cell): boolean => cell.hasInput || cell.style !== undefined

/** Whether a cell still is as it was saved. */
const isSame = (cell: Cell, saved: SavedCell): boolean =>
  cell.r === saved.r &&
  cell.c === saved.c &&
  cell.formula === saved.formula &&
  cell.style === saved.style &&
  (cell.formula !== null || (cell.value === saved.value && cell.input === saved.input))

/** The contents and formats of the cells inside some rectangles. */
export const saveCells = (sheet: Sheet, rects: readonly Rect[]): SavedCell[] =>
  rects.flatMap(rect => cellsIn(sheet, rect).filter(isStored).map(savedCell))

/** All cells of a sheet in groups, so that saving them again shares the groups in which nothing changed. */
export type SavedCells = readonly (readonly SavedCell[])[]

const GROUP = 1024

/** All cells of a sheet, sharing with an earlier saving whatever is the same. */
export function saveAllCells(sheet: Sheet, earlier: SavedCells = []): SavedCells {
  const groups: (readonly SavedCell[])[] = []
  let group: SavedCell[] = []
  let changed = false
  const close = (): void => {
    const before = earlier[groups.length]
    groups.push(before && !changed && before.length === group.length ? before : group)
    group = []
    changed = false
  }
  for (const cell of sheet.cells.values()) {
    if (!isStored(cell)) continue
    const before = earlier[groups.length]?.[group.length]
    const same = before !== undefined && isSame(cell, before)
    changed ||= !same
    group.push(same ? before : savedCell(cell))
    if (group.length === GROUP) close()
  }
  if (group.length > 0) close()
  return groups.length === earlier.length && groups.every((one, i) => one === earlier[i]) ? earlier : groups
}

const WITHOUT_RECALC = { recalc: false }

/** Puts the cells inside some rectangles back as they were saved; the caller recalculates. */
export function restoreCells(wb: Workbook, sheet: Sheet, rects: readonly Rect[], saved: readonly SavedCell[]): void {
  const wanted = new Map(saved.map(cell => [KEY(cell.r, cell.c), cell]))
  for (const rect of rects) {
    for (const cell of cellsIn(sheet, rect)) {
      if (wanted.has(cell.key)) continue
      cell.style = undefined
      wb.setLiteral(sheet, cell.r, cell.c, null, null, WITHOUT_RECALC)
    }
  }
  for (const { r, c, formula, input, value, style } of wanted.values()) {
    const cell = sheet.ensureCell(r, c)
    // The format first: it decides how an input reads.
    cell.style = style
    if (formula) {
      if (cell.formula !== formula) setFormula(wb, sheet, r, c, formula, WITHOUT_RECALC)
    } else if (cell.formula || cell.input !== input || cell.value !== value)
      wb.setLiteral(sheet, r, c, input, value, WITHOUT_RECALC)
  }
  sheet.invalidateBounds()
}
