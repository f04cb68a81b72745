// The cells of a protected sheet that people may select, and those that they may fill in: Tab leads from one such field
// to the next. In a form that lets them select only its fields, arrows pass over what lies between.
import { MAX_ROWS } from '../../../engine/core/index.ts'
import { hasLockedCell, isLocked } from '../../../engine/edit/locked.ts'
import type { Rect, Style } from '../../../engine/types.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'

/** After this many cells, it is worth finding out which rows have no field at all. */
const MANY_TRIED = 1000

/** Whether the sheet's protection lets people select a range. */
export function maySelect(sheet: Sheet, range: Rect): boolean {
  const { protection } = sheet
  if (protection?.selectLocked !== false) return true
  return protection.selectUnlocked !== false && !hasLockedCell(sheet, [range])
}

/** The rows that have no open cell, or none in one column, and those that don't show. */
function rowsWithout(sheet: Sheet, column: number | null): RowSet {
  const isUnlocked = (style: Style | undefined): boolean => style?.locked === false
  const isMeant = (c: number): boolean => column === null || c === column
  const passed = new RowSet()
  if (!isUnlocked(sheet.allStyle) && ![...sheet.colStyles].some(([c, style]) => isMeant(c) && isUnlocked(style))) {
    passed.add(0, MAX_ROWS - 1)
    for (const [r, style] of sheet.rowStyles) if (isUnlocked(style)) passed.delete(r)
    for (const { range } of sheet.allowRanges) passed.delete(range.r1, range.r2)
    const open = new Set<number>()
    sheet.cells.each(({ r, c, style }) => void (isUnlocked(style) && isMeant(c) && open.add(r)))
    for (const r of [...open].sort((a, b) => a - b)) passed.delete(r)
  }
  for (const { runs } of [sheet.hiddenRows, sheet.filteredRows]) {
    for (let i = 0; i < runs.length; i += 2) passed.add(runs[i]!, runs[i + 1]! - 1)
  }
  return passed
}

/**
 * The first cell that may be selected from one on, in the direction of a step; null without one in the used area. With
 * `byRows` the search goes on in the rows after it, and from the end to the start, or the other way round.
 */
export function openCellFrom(
  sheet: Sheet,
  from: CellPos,
  dr: number,
  dc: number,
  byRows: boolean,
  isOpen = (r: number, c: number): boolean => maySelect(sheet, { r1: r, c1: c, r2: r, c2: c }),
): CellPos | null {
  const { r2, c2 } = sheet.usedBounds()
  const [down, right] = [Math.sign(dr), Math.sign(dc)]
  const forward = (down || right) > 0
  let { r, c } = from
  let passed: RowSet | null = null
  let isBeforeStart = false
  for (let tried = 1; ; tried++) {
    if (byRows && (c < 0 || c > c2)) {
      c = right > 0 ? 0 : c2
      r += right
    }
    if (tried === MANY_TRIED && (byRows || down !== 0)) passed = rowsWithout(sheet, byRows ? null : c)
    if (passed?.has(r)) {
      r = forward ? passed.nextOutside(r) : passed.previousOutside(r)
      if (byRows) c = right > 0 ? 0 : c2
    }
    if (byRows && (r < 0 || r > r2)) {
      // Once round is enough.
      if (isBeforeStart) return null
      isBeforeStart = true
      r = right > 0 ? 0 : r2
      continue
    }
    if (r < 0 || c < 0 || r > r2 || c > c2) return null
    const isShown = sheet.rowHeight(r) > 0 && sheet.colWidth(c) > 0
    if (isShown && isOpen(r, c)) return { r, c }
    r += down
    c += right
  }
}

/**
 * The field of a protected sheet that Tab goes to from a cell (1), or Shift+Tab (-1); null when the sheet is not
 * protected or has no cells to fill in.
 */
export function nextField(sheet: Sheet, from: CellPos, dc: number): CellPos | null {
  if (!sheet.protection || sheet.protection.selectUnlocked === false) return null
  const isField = (r: number, c: number): boolean => {
    if (isLocked(sheet, r, c)) return false
    const merged = sheet.mergeAt(r, c)
    return !merged || (merged.r1 === r && merged.c1 === c)
  }
  const { r2, c2 } = sheet.usedBounds()
  // Beyond the form it begins again.
  const start = from.r <= r2 ? { r: from.r, c: from.c + dc } : dc > 0 ? { r: 0, c: 0 } : { r: r2, c: c2 }
  return openCellFrom(sheet, start, 0, dc, true, isField)
}
