// Changes that would replace what the user doesn't think of, because rows or columns are hidden: they ask first.
import { isWholeCol, isWholeRow } from '../../engine/core/index.ts'
import { filterBottom, targetsOf } from '../../engine/edit/filter/rows.ts'
import { hidesData, showsData } from '../../engine/edit/room.ts'
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import { foldedCols, unseenRows } from '../../engine/workbook/shown.ts'
import type { App } from '../app.ts'
import { OCCUPIED } from './messages.ts'

const IN_BETWEEN = 'Rows with data are hidden between these cells, and would lose it. Show them first, or select less.'

/**
 * Whether a change that takes an area as a whole would destroy hidden data: that in rows that a filter or a folded
 * group hides, except for whole columns. The user is told.
 */
export function losesHidden(app: App, area: Rect): boolean {
  const { sheet } = app
  const { runs } = isWholeCol(area) ? { runs: [] } : unseenRows(sheet)
  for (let i = 0; i < runs.length; i += 2) {
    const [r1, r2] = [Math.max(area.r1, runs[i]!), Math.min(area.r2, runs[i + 1]! - 1)]
    if (r1 > r2 || !showsData(sheet, { ...area, r1, r2 })) continue
    void app.dialogs.alert(IN_BETWEEN)
    return true
  }
  return false
}

const QUESTION = 'There is data in hidden columns here. Do you want to replace it, too?'

/** The cells below a filtered list that an area reaches because it passes over hidden records; null when it doesn't. */
function belowFilter(sheet: Sheet, area: Rect): Rect | null {
  const { filter, filteredRows } = sheet
  const bottom = filter && area.r1 > filter.r1 ? filterBottom(sheet, filter) : area.r2
  const isPassing = filteredRows.hasAny(area.r1, bottom)
  return area.r1 <= bottom && area.r2 > bottom && isPassing ? { ...area, r1: bottom + 1 } : null
}

/**
 * Whether a list with its headings goes over a filtered one, and on below it: hidden records stay among the new ones.
 */
function isOverFiltered(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  return targetsOf(sheet).some(target => {
    const bottom = filterBottom(sheet, target)
    const isWhole = target.r1 === r1 && target.c1 >= c1 && target.c2 <= c2 && bottom < r2
    return isWhole && sheet.filteredRows.hasAny(r1, bottom)
  })
}
const BETWEEN =
  'A filter hides rows of this list: they would stay, between the new ones. To replace the whole list, clear the filter first.\n\nDo you want to paste into the rows that show?'

/** What to ask before new data goes to the rows of a selection that show, and to those below; null for nothing. */
function questionOfRows(sheet: Sheet, area: Rect, selected: Rect): string | null {
  // Where all chosen rows are hidden, new data goes to the next ones that show.
  const other = area.r1 > selected.r2 ? area : belowFilter(sheet, area)
  if (other && showsData(sheet, other)) return OCCUPIED
  return isOverFiltered(sheet, area) ? BETWEEN : null
}

const IN_GROUP = (name: string): string =>
  `This would replace data in hidden columns of "${name}". Show them first, or ungroup the sheets.`

/**
 * Makes a change that writes into all cells of an area but its `own`, and returns what it does. Where hidden columns
 * hold data, or new data goes over what stands below a filtered list, in rows that weren't chosen or between hidden
 * records, only if the user agrees. Grouped sheets change together at once, or not at all: there it refuses and returns
 * false.
 */
export function replacing(app: App, sheet: Sheet, area: Rect, own: Rect | undefined, change: () => unknown): unknown {
  const question = hidesData(sheet, area, own) ? QUESTION : own ? null : questionOfRows(sheet, area, app.range)
  if (question === null) return change()
  if (app.inGroup) {
    void app.dialogs.alert(IN_GROUP(sheet.name))
    return false
  }
  return app.dialogs.confirm(question).then(agrees => {
    if (agrees && app.sheet === sheet) change()
  })
}

const FOLDED = 'There is data in folded columns here. Do you want to delete it, too?'

/**
 * Makes a change that deletes what some areas hold, and returns what it does. Where folded columns hold data, only if
 * the user agrees. Who selects whole rows means all of them.
 */
export function deleting(app: App, areas: readonly Rect[], change: () => unknown): unknown {
  const { sheet } = app
  const folded = [...foldedCols(sheet)]
  const holdsData = ({ r1, r2, c1, c2 }: Rect): boolean =>
    folded.some(c => c >= c1 && c <= c2 && showsData(sheet, { r1, r2, c1: c, c2: c }))
  if (app.inGroup || !areas.some(area => !isWholeRow(area) && holdsData(area))) return change()
  return app.dialogs.confirm(FOLDED).then(agrees => {
    if (agrees && app.sheet === sheet) change()
  })
}
