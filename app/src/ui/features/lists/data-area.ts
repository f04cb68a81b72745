// Which cells a command on data means: those that are selected, or with a single cell the data around it.
import { colToName } from '../../../engine/core/index.ts'
import { gapBelow, type List, listBesideTables, listIn } from '../../../engine/edit/lists/list.ts'
import { subtotalsHoldMore } from '../../../engine/edit/lists/subtotals.ts'
import { formatValue } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { tellWrong } from '../../widgets/index.ts'
import { type Scope, WORKBOOK } from '../../window/undo/index.ts'

/** Said when records of a table have come or gone without the entries beside it; what helps follows. */
export const ENTRIES_STAYED = 'Entries right beside the table stayed where they were, and no longer match its records.'

/** Whether the current range is one cell; a merged area counts as one. */
export function isOneCell({ sheet, range }: App): boolean {
  const { r1, c1, r2, c2 } = sheet.mergeAt(range.r1, range.c1) ?? { ...range, r2: range.r1, c2: range.c1 }
  return r1 === range.r1 && c1 === range.c1 && r2 === range.r2 && c2 === range.c2
}

/**
 * The list that a command on data means, without its title and totals; null when nothing is selected and nothing is
 * around.
 */
export function dataArea(app: App): List | null {
  const { sheet, sel } = app
  const { r, c } = sel.active
  if (!isOneCell(app)) return listIn(sheet, app.clipRange(app.range))
  return listBesideTables(sheet, r, c)
}

/** Rows of headings at most that name a column together. */
const MOST_HEADINGS = 4

/** What the headings of a list call a column: the last of them that says something. */
function headingOf(sheet: Sheet, r1: number, c: number): string {
  for (let r = r1; r >= 0 && r > r1 - MOST_HEADINGS; r--) {
    const value = sheet.getValue(r, c)
    // Higher up, numbers say something else, such as the points of a test.
    const isName = value !== null && (r === r1 || typeof value === 'string')
    const text = isName ? formatValue(value, sheet.getStyle(r, c).numFmt).text.trim() : ''
    if (text !== '') return text
  }
  return ''
}

/** The columns of a block with what lists call them: their headers when it has any, else their letters. */
export const columnsOf = (sheet: Sheet, { r1, c1, c2 }: Rect, hasHeaders: boolean): [column: number, name: string][] =>
  Array.from({ length: c2 - c1 + 1 }, (_, i) => {
    const c = c1 + i
    return [c, (hasHeaders && headingOf(sheet, r1, c)) || `Column ${colToName(c)}`]
  })

/** Says that a list ended at a blank row, though records follow. */
export function tellGap({ sheet }: App, list: Rect, done: string): void {
  const parted = (): string | null => {
    const gap = gapBelow(sheet, list)
    return gap === null
      ? null
      : `Only the rows above the blank row ${gap + 1} are ${done}. Delete the blank row to have one list.`
  }
  tellWrong(parted, 8000)
}

// ---- lists whose subtotals go ----

const HOLD_MORE =
  'Some rows with subtotals hold other data beside the list. It will be deleted with them. Do you want to continue?'

/** The scope of rows that come and go among those of a list. */
export const rowsOf = (sheet: Sheet, list: Rect): Scope => ({
  ...WORKBOOK,
  changes: [
    { type: 'contents', sheet, rects: [list] },
    { type: 'insertRows', sheet, rect: { ...list, r1: list.r1 + 1 } },
    { type: 'deleteRows', sheet, rect: { ...list, r1: list.r1 + 1 } },
  ],
})

/** Whether the rows of old subtotals may go; asks when they hold other data, too. */
export const mayRemove = async ({ sheet, dialogs }: App, region: Rect): Promise<boolean> =>
  !subtotalsHoldMore(sheet, region) || (await dialogs.confirm(HOLD_MORE))
