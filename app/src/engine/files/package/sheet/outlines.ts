// Groups of rows and columns. Some programs hide what a group folds, and leave out the mark that says so.
import { targetsOf } from '../../../edit/filter/rows.ts'
import { type OutlineAxis, type OutlineGroup, outlineGroups } from '../../../workbook/outline.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { BookFeature } from '../features.ts'

/**
 * The groups whose lines are all hidden, by `areHidden`. Inside such a group nothing tells whether others are folded
 * but their marks: what was open there opens again with the group around it.
 */
function foldedGroups(
  sheet: Sheet,
  axis: OutlineAxis,
  areHidden: (group: OutlineGroup) => boolean,
): readonly OutlineGroup[] {
  let folded: OutlineGroup[] = []
  const levels = Map.groupBy(outlineGroups(sheet, axis), ({ level }) => level)
  for (const groups of levels.values()) {
    let at = 0
    const found = groups.filter(group => {
      while (at < folded.length && folded[at]!.b < group.a) at++
      const isInside = at < folded.length && folded[at]!.a <= group.a
      return !isInside && group.summary >= 0 && areHidden(group)
    })
    folded = [...folded, ...found].sort((one, other) => one.a - other.a)
  }
  return folded
}

function markFolded(sheet: Sheet): void {
  /** Whether a filter may have hidden the rows. */
  const isFiltered = (a: number, b: number): boolean =>
    [...targetsOf(sheet), sheet.advFilter].some(target => target && a <= target.r2 && b > target.r1)
  const rows = foldedGroups(sheet, 'row', ({ a, b }) => sheet.hiddenRows.nextOutside(a) > b && !isFiltered(a, b))
  for (const { summary } of rows) sheet.rowCollapsed.add(summary)
  const columns = foldedGroups(sheet, 'col', ({ a, b }) => {
    for (let c = a; c <= b; c++) if (!sheet.hiddenCols.has(c)) return false
    return true
  })
  for (const { summary } of columns) sheet.colCollapsed.add(summary)
}

export const outlines: BookFeature = {
  read({ wb }) {
    for (const sheet of wb.sheets) if (sheet.rowLevels.size + sheet.colLevels.size > 0) markFolded(sheet)
  },
}
