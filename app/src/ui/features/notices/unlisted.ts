// Who enters a new record learns which other sheets list the records around it one by one: it is missing there.
import { areListing, newPart, noteNewRecords, sheetsWithout } from '../../../engine/edit/readers/unlisted.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { toastOfChange } from '../../widgets/index.ts'
import { changeFollowers } from '../../window/undo/index.ts'

/** The record that a window spoke of last. Who goes on with the next one knows it. */
interface Told {
  readonly uid: number
  readonly r: number
  readonly others: readonly Sheet[]
  readonly notice: HTMLElement | null
}
const toldLast = new WeakMap<Workbook, Told>()

// Who has added it there need not read it again.
changeFollowers.push({
  end({ wb }) {
    const last = toldLast.get(wb)
    const sheet = last?.notice?.isConnected && !wb.indexStale ? wb.sheetByUid(last.uid) : null
    if (last && sheet && areListing(last.others, sheet, last.r)) last.notice?.remove()
  },
})

/** Says that other sheets lack some new records, unless it was just said of the one above them. */
function tell(wb: Workbook, { uid }: Sheet, { r1, r2 }: Pick<Rect, 'r1' | 'r2'>, others: readonly Sheet[]): void {
  if (others.length === 0) return
  const last = toldLast.get(wb)
  if (last?.uid === uid && last.r === r1 - 1) {
    toldLast.set(wb, { ...last, r: r2 })
    return
  }
  const names = new Intl.ListFormat('en').format(others.map(({ name }) => `"${name}"`))
  const text =
    r1 === r2
      ? `The new record is missing on ${names}. Add a row for it there.`
      : `The new records are missing on ${names}. Add rows for them there.`
  toldLast.set(wb, { uid, r: r2, others, notice: toastOfChange(text, 12_000) })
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
