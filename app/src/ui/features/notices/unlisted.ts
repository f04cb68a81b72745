// Who enters a new record learns which other sheets list the records around it one by one: it is missing there.
import { sheetsWithout } from '../../../engine/edit/readers/unlisted.ts'
import type { CellAt } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import { toastOfChange } from '../../widgets/index.ts'

/** The record that a window spoke of last. Who goes on with the next one knows it. */
const toldLast = new WeakMap<Workbook, { uid: number; r: number }>()

/**
 * Says which other sheets list the records of a list without the one that was just begun. Grouped sheets get it, too.
 */
export function tellUnlisted(wb: Workbook, { uid, r, c }: CellAt, grouped: readonly Sheet[] | null): void {
  const sheet = wb.sheetByUid(uid)
  const others = sheet ? sheetsWithout(sheet, r, c).filter(other => !grouped?.includes(other)) : []
  if (others.length === 0) return
  const last = toldLast.get(wb)
  toldLast.set(wb, { uid, r })
  if (last?.uid === uid && last.r === r - 1) return
  const names = new Intl.ListFormat('en').format(others.map(({ name }) => `"${name}"`))
  toastOfChange(`The new record is missing on ${names}. Add a row for it there.`, 12_000)
}
