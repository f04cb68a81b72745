// Who enters a new record learns which other sheets list the records around it one by one: it is missing there.
import { MAX_COLS } from '../../../engine/core/index.ts'
import { newPart, noteNewRecords, sheetsWithout, stillWithout } from '../../../engine/edit/readers/unlisted.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { tellWrong } from '../../widgets/index.ts'

/** The record that a window spoke of last. Who goes on with the next one knows it. */
interface Told {
  readonly uid: number
  r: number
}
const toldLast = new WeakMap<Workbook, Told>()

const isBlankRow = (sheet: Sheet, r: number): boolean =>
  sheet.filled().span({ r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }) === null

/** Says that other sheets lack some new records, unless it was just said of the one above them. */
function tell(wb: Workbook, sheet: Sheet, { r1, r2 }: Pick<Rect, 'r1' | 'r2'>, others: readonly Sheet[]): void {
  if (others.length === 0) return
  const { uid } = sheet
  const last = toldLast.get(wb)
  if (last?.uid === uid && last.r === r1 - 1) {
    last.r = r2
    return
  }
  const told = { uid, r: r2 }
  toldLast.set(wb, told)
  tellWrong(() => {
    // Who has added it there, or cleared it here, need not read it again.
    const lacking = isBlankRow(sheet, told.r) ? [] : stillWithout(others, sheet, told.r)
    if (lacking.length === 0) return null
    const names = new Intl.ListFormat('en').format(lacking.map(({ name }) => `"${name}"`))
    return r1 === r2
      ? `The new record is missing on ${names}. Add a row for it there.`
      : `The new records are missing on ${names}. Add rows for them there.`
  }, 12_000)
}

/**
 * Says which other sheets list the records of a list without the one that was just begun. Grouped sheets get it, too.
 */
export function tellUnlisted(wb: Workbook, { uid, r, c }: CellAt, grouped: readonly Sheet[] | null): void {
  const sheet = wb.sheetByUid(uid)
  if (sheet) {
    const others = sheetsWithout(sheet, r, c).filter(other => !grouped?.includes(other))
    tell(wb, sheet, { r1: r, r2: r }, others)
  }
}

/** Notes where records will be written. Call what this returns once they are there: it says which other sheets lack them. */
export function noteUnlisted(app: App, sheet: Sheet, area: Rect): () => void {
  const rows = newPart(sheet, area)
  const others = noteNewRecords(sheet, rows)
  return () => {
    const grouped = app.groupSheets()
    const lacking = others().filter(other => !grouped?.includes(other))
    tell(app.wb, sheet, rows, lacking)
  }
}
