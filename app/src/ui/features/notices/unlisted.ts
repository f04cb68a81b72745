// Who enters a new record learns which other sheets list the records around it one by one: it is missing there.
import { areListing, sheetsWithout } from '../../../engine/edit/readers/unlisted.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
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
  begin: () => {},
  end({ wb }) {
    const last = toldLast.get(wb)
    const sheet = last?.notice?.isConnected && !wb.indexStale ? wb.sheetByUid(last.uid) : null
    if (last && sheet && areListing(last.others, sheet, last.r)) last.notice?.remove()
  },
})

/**
 * Says which other sheets list the records of a list without the one that was just begun. Grouped sheets get it, too.
 */
export function tellUnlisted(wb: Workbook, { uid, r, c }: CellAt, grouped: readonly Sheet[] | null): void {
  const sheet = wb.sheetByUid(uid)
  const others = sheet ? sheetsWithout(sheet, r, c).filter(other => !grouped?.includes(other)) : []
  if (others.length === 0) return
  const last = toldLast.get(wb)
  if (last?.uid === uid && last.r === r - 1) {
    toldLast.set(wb, { ...last, r })
    return
  }
  const names = new Intl.ListFormat('en').format(others.map(({ name }) => `"${name}"`))
  const notice = toastOfChange(`The new record is missing on ${names}. Add a row for it there.`, 12_000)
  toldLast.set(wb, { uid, r, others, notice })
}
