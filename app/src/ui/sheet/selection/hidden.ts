// The active cell when its rows or columns are hidden. Who hides what is selected by hand can show it
// again at once, so the selection stays. But what is typed or done next must not change hidden cells,
// unless the user went there by name.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { holdsCell, shownCell } from '../../../engine/core/rects.ts'
import { filterBottom } from '../../../engine/edit/filter/rows.ts'
import type { Rect } from '../../../engine/types.ts'
import { type OutlineAxis, outlineGroups } from '../../../engine/workbook/outline.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'

/** Whether a cell of an area shows. */
const isInSight = (sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean =>
  nextShownRow(sheet, r1) <= r2 && nextShownCol(sheet, c1) <= c2

/** Whether a cell shows, or the merged area that it stands for. */
const shows = (sheet: Sheet, { r, c }: CellPos): boolean => isInSight(sheet, shownCell(sheet, r, c))

/** The row or column that sums up the folded group around another one; -1 without any. */
const summaryOf = (sheet: Sheet, axis: OutlineAxis, i: number): number =>
  outlineGroups(sheet, axis).find(({ a, b, collapsed }) => collapsed && a <= i && i <= b)?.summary ?? -1

/**
 * The row nearest to a hidden one: the one that sums it up, else the next that shows, but the last record of a list
 * rather than what lies below it.
 */
function shownRowNear(app: App, { r, c }: CellPos): number {
  const { sheet } = app
  const summary = summaryOf(sheet, 'row', r)
  if (summary >= 0 && !sheet.isRowHidden(summary)) return summary
  const next = nextShownRow(sheet, r)
  const before = previousShownRow(sheet, r)
  const list = app.filterAt(r, c) ?? sheet.filter
  const isLast = list !== null && next > filterBottom(sheet, list) && before > list.r1
  return before >= 0 && (isLast || next >= MAX_ROWS) ? before : Math.min(next, MAX_ROWS - 1)
}

function shownColNear(sheet: Sheet, c: number): number {
  const summary = summaryOf(sheet, 'col', c)
  if (summary >= 0 && sheet.colWidth(summary) > 0) return summary
  const next = nextShownCol(sheet, c)
  return next < MAX_COLS ? next : Math.max(0, previousShownCol(sheet, c))
}

const HIDDEN = 'The selected cells are hidden, so they stay as they are. Select others, or show these first.'

export const hiddenCells = {
  /** Makes the nearest cell that shows the active one when that is hidden, so that what is typed is seen. */
  leaveHidden(this: App): void {
    const { sheet, sel } = this
    if (sel.isSought || shows(sheet, sel.active)) return
    const near = { r: shownRowNear(this, sel.active), c: shownColNear(sheet, sel.active.c) }
    const { r1: r, c1: c } = shownCell(sheet, near.r, near.c)
    if (sel.ranges.some(range => holdsCell(range, r, c))) {
      sel.active = { r, c }
      this.afterSelect()
    } else this.selectCell(r, c)
  },
  /**
   * Whether a command can't be meant, because all selected cells are hidden; the user is told. One that writes
   * from another cell on gives that.
   */
  refusesHidden(this: App, from?: CellPos): boolean {
    const { sheet, sel } = this
    if (sel.isSought || (from && shows(sheet, from)) || sel.ranges.some(range => isInSight(sheet, range))) return false
    toast(HIDDEN, 6000)
    return true
  },
  /** Notes that the user went to these cells by name or by a search: they can be changed although they are hidden. */
  noteSought(this: App): void {
    if (!shows(this.sheet, this.sel.active)) this.sel.isSought = true
  },
}
type HiddenCells = typeof hiddenCells
declare module '../../app.ts' {
  interface App extends HiddenCells {}
}
