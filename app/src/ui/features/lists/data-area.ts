// Which cells a command on data means: those that are selected, or with a single cell the data around it.
import { colToName } from '../../../engine/core/index.ts'
import { listAt, listIn } from '../../../engine/edit/lists.ts'
import { formatValue } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'

/** Whether the current range is one cell; a merged area counts as one. */
export function isOneCell({ sheet, range }: App): boolean {
  const { r1, c1, r2, c2 } = sheet.mergeAt(range.r1, range.c1) ?? { ...range, r2: range.r1, c2: range.c1 }
  return r1 === range.r1 && c1 === range.c1 && r2 === range.r2 && c2 === range.c2
}

/**
 * The list that a command on data means, without its title and totals; null when nothing is selected and nothing is
 * around.
 */
export function dataArea(app: App): Rect | null {
  const { sheet, sel } = app
  const { r, c } = sel.active
  return isOneCell(app) ? listAt(sheet, r, c) : listIn(sheet, app.clipRange(app.range))
}

/** The columns of a block with what lists call them: their headers when it has any, else their letters. */
export const columnsOf = (sheet: Sheet, { r1, c1, c2 }: Rect, hasHeaders: boolean): [column: number, name: string][] =>
  Array.from({ length: c2 - c1 + 1 }, (_, i) => {
    const c = c1 + i
    const header = hasHeaders ? formatValue(sheet.getValue(r1, c), sheet.getStyle(r1, c).numFmt).text.trim() : ''
    return [c, header || `Column ${colToName(c)}`]
  })
