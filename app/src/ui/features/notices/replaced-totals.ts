// A list that is pasted or filled over a shorter one goes on over its totals. What reads them reads a record then, so a
// notice says so.
import { isTotalRow, totalsAmong } from '../../../engine/edit/lists/totals.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { toastOfChange } from '../../widgets/index.ts'

/**
 * Notes the totals in an area. Who begins on a row of totals means to replace it, unless its first cell there is blank,
 * as beside a sum right below its list. Once the area is written to, call what this returns: it tells which totals are
 * gone, unless what was written ends in totals of its own.
 */
export function noteTotals(app: App, sheet: Sheet, area: Rect): () => void {
  const { r1, c1 } = area
  const isBesideTotal = sheet.getValue(r1, c1) === null && isTotalRow(sheet, r1, area)
  const totals = [...(isBesideTotal ? [r1] : []), ...totalsAmong(sheet, area).filter(r => r > r1)]
  return () => {
    const [first] = totals
    if (first === undefined || totalsAmong(sheet, area).length > 0 || isTotalRow(sheet, area.r2, area)) return
    const where = app.inGroup ? `row ${first + 1} of "${sheet.name}"` : `row ${first + 1}`
    toastOfChange(
      `The totals in ${where} were replaced. To keep them, undo this and insert rows above them first.`,
      12_000,
    )
  }
}
