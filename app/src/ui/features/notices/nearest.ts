// Formulas that take the nearest entry of a list, such as the surcharge for a distance, need its entries to rise. When
// the list is sorted in another way, or gets a record at its end that belongs further up, they find wrong ones.
import { addr } from '../../../engine/core/index.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import { watchNearest } from '../../../engine/review/hints/lookups.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import { toastOfChange } from '../../widgets/index.ts'
import { changeFollowers } from '../../window/undo/index.ts'

/** What was said last in a workbook, and whether it is still true. */
const toldLast = new WeakMap<Workbook, { readonly notice: HTMLElement; readonly isTrue: () => boolean }>()

// Who has sorted the list since need not read it again.
changeFollowers.push({
  end({ wb }) {
    const last = toldLast.get(wb)
    if (last?.notice.isConnected && !wb.indexStale && !last.isTrue()) last.notice.remove()
  },
})

/** Call what this returns once a list with some records was changed: it tells when such formulas are wrong since. */
export function noteNearest(sheet: Sheet, records: Rect): () => void {
  const misled = watchNearest(sheet, records)
  return () => {
    const cell = misled()
    if (!cell) return
    const place = sheetPrefix(cell.sheet === sheet ? undefined : cell.sheet.name) + addr(cell.r, cell.c)
    const notice = toastOfChange(
      `The formula in ${place} finds wrong entries now, because this list is no longer sorted. Sort it from smallest to largest, or undo this.`,
      12_000,
    )
    if (notice) toldLast.set(sheet.wb, { notice, isTrue: () => misled() !== null })
  }
}
