// Inserting and deleting cells: those below or to the right in the same columns or rows make room or close the gap.
// Whatever refers to these columns or rows alone follows as it does when whole ones come and go; what is wider stays.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { areaOf, contains, overlaps } from '../../core/rects.ts'
import { isControlObject, linkOf } from '../../drawing/controls.ts'
import type { DrawingObject } from '../../drawing/records.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect, Table } from '../../types.ts'
import { followInFormulas, followInRecords } from '../../workbook/following.ts'
import { NotedRows } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { Shift } from '../../workbook/shift.ts'
import { cellFollowers, countCriteria } from '../../workbook/structure.ts'
import { followNewRecords } from '../../workbook/table-size.ts'
import { keepWindows } from '../../workbook/windows.ts'
import { refilter } from '../filter/refilter.ts'
import { targetsOf } from '../filter/rows.ts'
import { clearBeside } from './beside.ts'
import { homeWhereCellsShift, keepInRows, movePictures, withPicturesBeside } from './drawings.ts'
import { unmergeWhere } from './merges.ts'
import { carryCells, clearCell } from './move.ts'
import { keepUnnamed, leaveRows } from './tables.ts'

/** Takes cells away with all that belongs to them. */
function removeCells(sheet: Sheet, area: Rect): void {
  for (const cell of cellsIn(sheet, area)) clearCell(cell)
  clearBeside(sheet, area)
  unmergeWhere(sheet, merged => overlaps(merged, area))
}

/**
 * Has the pictures that belong to moving cells go with these. Those beside the records of a table belong to these, too.
 */
function followWithPictures(shift: Shift, moving: Rect): void {
  const { sheet } = shift
  if (sheet.objects.length === 0) return
  const { r1: first, c1: left, c2: right } = moving
  const table = sheet.tables.find(t => t.c1 === left && t.c2 === right && first > t.r1 && first <= t.r2)
  const records = table ? withPicturesBeside(sheet, { ...moving, r2: Math.min(moving.r2, table.r2) }) : moving
  const keep = keepInRows(sheet)
  const keepsCell = (o: DrawingObject): boolean => {
    const link = isControlObject(o) ? linkOf(o, sheet) : null
    return link !== null && (link.sheet !== sheet || shift.cell(link.r, link.c) !== null)
  }
  const move = (under: Rect, o: DrawingObject): { dr: number; dc: number } | null => {
    if (!contains(moving, under) && !contains(records, under)) return { dr: 0, dc: 0 }
    const c = Math.min(Math.max(under.c1, left), right)
    const now = shift.cell(under.r1, c)
    if (now) return { dr: now.r - under.r1, dc: now.c - c }
    return keepsCell(o) ? { dr: 0, dc: 0 } : null
  }
  movePictures(sheet, { ...moving, c1: records.c1, c2: records.c2 }, move, homeWhereCellsShift)
  keep(sheet)
}

/** Tells those who keep places of cells outside the workbook where these are now; `moving` is all that could move. */
function tellMoved(shift: Shift, moving: Rect): void {
  const now = (rect: Rect): Rect | null => {
    if (!overlaps(moving, rect)) return rect
    const moved = contains(moving, rect) ? shift.rect(rect) : null
    return moved && areaOf(moved) === areaOf(rect) ? moved : null
  }
  for (const follow of cellFollowers) follow(shift.sheet, now)
}

/**
 * Has filters hide the same records after these have moved in their columns: call what it returns then. New records
 * show, wherever they come.
 */
function keepHidden(shift: Shift, moving: Rect, added: Rect | undefined): () => void {
  const { sheet } = shift
  const { advFilter, filteredRows } = sheet
  const lists = filteredRows.size === 0 ? [] : [...targetsOf(sheet), ...(advFilter ? [advFilter] : [])]
  const following = lists.filter(list => shift.takes(list) && overlaps(list, moving))
  if (following.length === 0) return () => {}
  const hidden = new NotedRows()
  const { runs } = filteredRows
  for (let i = 0; i < runs.length; i += 2) {
    const [r1, r2] = [runs[i]!, runs[i + 1]! - 1]
    // The headings of a list always show: hidden rows that stand together are of one.
    const own = following.findLast(list => list.r1 < r1)
    const now = own ? shift.rect({ r1, c1: own.c1, r2, c2: own.c1 }) : { r1, r2 }
    if (now) hidden.add(now.r1, now.r2)
  }
  return () => {
    const { rows } = hidden
    if (added) rows.delete(added.r1, added.r2)
    if (rows.equals(sheet.filteredRows)) return
    sheet.filteredRows = rows
    sheet.wb.rowsHiddenChanged(sheet)
  }
}

/** Rectangles that go, one below the other in the same columns. */
export type Gaps = readonly [Readonly<Rect>, ...Readonly<Rect>[]]

const heightOf = ({ r1, r2 }: Readonly<Rect>): number => r2 - r1 + 1

function shiftOf(sheet: Sheet, { r1, c1, r2, c2 }: Rect, direction: 'down' | 'right', insert: boolean): Shift {
  const down = direction === 'down'
  const size = down ? r2 - r1 + 1 : c2 - c1 + 1
  const places = [{ at: down ? r1 : c1, count: insert ? size : -size }]
  return new Shift(sheet.wb, sheet, down ? 'row' : 'col', places, down ? [c1, c2] : [r1, r2])
}

/** Whether `shiftCells` would move a table onto another one, which is wider and stays. */
export function tablesWouldMeet(sheet: Sheet, area: Rect, direction: 'down' | 'right', insert: boolean): boolean {
  const shift = shiftOf(sheet, area, direction, insert)
  const tables = sheet.tables.flatMap(table => shift.rect(table) ?? [])
  return tables.some((table, i) => tables.slice(i + 1).some(other => overlaps(table, other)))
}

/** Whether `shiftCells` would move some columns of a rectangle only, or some of its rows. */
const isTorn = (torn: Rect, { r1, c1, r2, c2 }: Rect, direction: 'down' | 'right'): boolean =>
  direction === 'down'
    ? torn.r2 >= r1 && torn.c1 <= c2 && torn.c2 >= c1 && (torn.c1 < c1 || torn.c2 > c2)
    : torn.c2 >= c1 && torn.r1 <= r2 && torn.r2 >= r1 && (torn.r1 < r1 || torn.r2 > r2)

/** A table of which `shiftCells` would move a part only, so that its records were torn apart. */
export const tornTable = (sheet: Sheet, area: Rect, direction: 'down' | 'right'): Table | undefined =>
  sheet.tables.find(table => isTorn(table, area, direction))

/** The merged cells of which `shiftCells` would move a part only: they may be single cells afterwards. */
export const tornMerges = (sheet: Sheet, area: Rect, direction: 'down' | 'right'): Rect[] =>
  sheet.merges.filter(merged => isTorn(merged, area, direction))

/**
 * Takes some rectangles away and has all that refers to the cells behind them follow while these move, as `carry` does
 * it. `moving` is all that could move.
 */
function moveBehind(
  shift: Shift,
  moving: Rect,
  gone: readonly Readonly<Rect>[],
  carry: () => void,
  added?: Rect,
): void {
  const { sheet } = shift
  const criteria = countCriteria(sheet)
  const hideSame = shift.axis === 'row' ? keepHidden(shift, moving, added) : null
  // Tables may end before these cells afterwards.
  const moveTables = sheet.tables.some(table => overlaps(table, moving))
  const straighten = keepWindows(shift)
  for (const area of gone) removeCells(sheet, area)
  if (shift.axis === 'row') leaveRows(sheet, moving)
  followInFormulas(shift, moving)
  followWithPictures(shift, moving)
  carry()
  hideSame?.()
  straighten()
  if (moveTables) sheet.wb.tablesChanged()
  sheet.invalidateBounds()
  tellMoved(shift, moving)
  if (countCriteria(sheet) < criteria) refilter(sheet)
}

/** Moves the cells from a rectangle on down. */
function openRows(sheet: Sheet, area: Rect): void {
  const shift = shiftOf(sheet, area, 'down', true)
  const block = { ...area, r2: sheet.usedBounds().r2 }
  const carry = (): void => {
    const growTables = followNewRecords(shift)
    // Formulas that refer to their table without its name must find it around them where they go.
    followInRecords(shift)
    if (block.r1 <= block.r2) carryCells(sheet, block, heightOf(area), 0)
    growTables()
    sheet.insertedRows.add(area.r1, area.r2)
  }
  moveBehind(shift, { ...area, r2: MAX_ROWS - 1 }, [], carry, area)
}

/** Moves the cells from a rectangle on to the right, or those behind it to the left over it. */
function shiftAcross(sheet: Sheet, area: Rect, insert: boolean): void {
  const { c1, c2 } = area
  const shift = shiftOf(sheet, area, 'right', insert)
  const block = { ...area, c1: insert ? c1 : c2 + 1, c2: sheet.usedBounds().c2 }
  const by = (c2 - c1 + 1) * (insert ? 1 : -1)
  moveBehind(shift, { ...area, c2: MAX_COLS - 1 }, insert ? [] : [area], () => {
    const nameless = keepUnnamed(sheet, block, by)
    if (block.c1 <= block.c2) carryCells(sheet, block, 0, by)
    followInRecords(shift)
    nameless()
  })
}

/**
 * Takes rectangles away and has the cells below them move up in their columns, or only those up to the row `last`: what
 * stands further down stays then. The caller makes it a step of the whole workbook and recalculates.
 */
export function closeRows(sheet: Sheet, gaps: Gaps, last = MAX_ROWS - 1): void {
  const [{ r1, c1, c2 }] = gaps
  const places = gaps.map(gap => ({ at: gap.r1, count: -heightOf(gap) }))
  const count = gaps.reduce((sum, gap) => sum + heightOf(gap), 0)
  const stays = last < MAX_ROWS - 1 ? [{ at: last + 1, count }] : []
  const shift = new Shift(sheet.wb, sheet, 'row', [...places, ...stays], [c1, c2])
  const end = Math.min(last, sheet.usedBounds().r2)
  moveBehind(shift, { r1, c1, r2: last, c2 }, gaps, () => {
    let up = 0
    for (const [i, gap] of gaps.entries()) {
      up += heightOf(gap)
      const block = { ...gap, r1: gap.r2 + 1, r2: (gaps[i + 1]?.r1 ?? end + 1) - 1 }
      if (block.r1 <= block.r2) carryCells(sheet, block, -up, 0)
    }
    followInRecords(shift)
  })
}

/**
 * Makes room for cells at a rectangle by moving those from there on down or to the right, or takes the rectangle away
 * and has those behind it move up or to the left. The caller makes it a step of the whole workbook and recalculates.
 */
export function shiftCells(sheet: Sheet, area: Rect, direction: 'down' | 'right', insert: boolean): void {
  if (direction === 'right') shiftAcross(sheet, area, insert)
  else if (insert) openRows(sheet, area)
  else closeRows(sheet, [area])
}
