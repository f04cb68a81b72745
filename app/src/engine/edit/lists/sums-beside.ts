// What people keep right beside a list without a blank column between: sums of it in a row or two, what these are
// compared with, as a budget is, and the labels of both. It is no column of the list.
import { lowerBound } from '../../core/filled-rows.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { goesWithRecord, isSingle, readHere } from './totals.ts'

/** Cells that such a column has at most. */
const MOST_CELLS = 8

function countIn(sheet: Sheet, { r1, r2 }: Rect, c: number): number {
  const rows = sheet.filled().column(c)
  return lowerBound(rows, r2 + 1) - lowerBound(rows, r1)
}

/** What was entered into a column of some cells; null when it is too much for sums. */
const fewCells = (sheet: Sheet, area: Rect, c: number): Cell[] | null =>
  countIn(sheet, area, c) > MOST_CELLS
    ? null
    : cellsIn(sheet, { ...area, c1: c, c2: c }).filter(({ hasInput }) => hasInput)

/** Whether a formula is the only one of its kind, and sums up several rows of the columns before it. */
const sumsUpLeft = (cell: Cell, { c1 }: Rect): boolean =>
  !!cell.f && isSingle(cell) && readHere(cell).some(area => area.c1 >= c1 && area.c2 < cell.c && area.r2 > area.r1)

/**
 * Whether a formula also reads the record in its row. A label beside a sum, which may name what it sums up, stands in a
 * column without records.
 */
const isOfRecord = (cell: Cell, columns: Rect): boolean =>
  readHere(cell).some(
    ({ r1, c1, r2, c2 }) =>
      r1 === cell.r &&
      r2 === cell.r &&
      c1 >= columns.c1 &&
      c2 < cell.c &&
      countIn(cell.sheet, columns, c1) > countIn(cell.sheet, columns, cell.c),
  )

/** Whether labels stand before some cells of a column, one for each. */
function areLabelled(sheet: Sheet, area: Rect, c: number, cells: readonly Cell[]): boolean {
  const labels = c > area.c1 + 1 ? fewCells(sheet, area, c - 1) : null
  return (
    labels?.length === cells.length &&
    labels.every(({ r, value, isFormula }, i) => typeof value === 'string' && !isFormula && r === cells[i]!.r)
  )
}

/** Whether some cells of a column go on from a sum of what stands before them: a budget, and what is left of it. */
function areOfSum(cells: readonly Cell[], area: Rect): boolean {
  const isOwn = (cell: Cell): boolean =>
    typeof cell.sheet.getValue(cell.r, cell.c) === 'number' &&
    readHere(cell).every(({ c1, c2 }) => c1 === cell.c && c2 === cell.c)
  return (
    cells.some(cell => sumsUpLeft(cell, area) && !isOfRecord(cell, area)) &&
    cells.every(cell => sumsUpLeft(cell, area) || isOwn(cell))
  )
}

/**
 * The last column of some cells without such ones at their end. What checks a single record goes with it if it can, and
 * a remark beside that always does.
 */
export function withoutSums(sheet: Sheet, area: Rect): number {
  const { c1 } = area
  let last = area.c2
  while (last > c1) {
    const sums = fewCells(sheet, area, last)
    if (!sums?.length) break
    if (!sums.every(cell => sumsUpLeft(cell, area))) {
      return areLabelled(sheet, area, last, sums) && areOfSum(sums, area) ? last - 2 : last
    }
    const checks = sums.filter(cell => isOfRecord(cell, area))
    if (checks.some(goesWithRecord)) break
    last--
    if (checks.length > 0) continue
    const rows = new Set(sums.map(({ r }) => r))
    const labels = last > c1 ? fewCells(sheet, area, last) : null
    if (labels?.every(cell => typeof cell.value === 'string' && !cell.isFormula && rows.has(cell.r))) last--
  }
  return last
}
