// Formulas that take the nearest entry of a list, such as the surcharge for a distance, need its entries to rise. When
// the list is sorted in another way, or gets a record at its end that belongs further up, they find wrong ones.
import { addr } from '../../../engine/core/index.ts'
import { sheetPrefix } from '../../../engine/parser/index.ts'
import { watchNearest } from '../../../engine/review/hints/lookups.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { tellWrong } from '../../widgets/index.ts'

/** Call what this returns once a list with some records was changed: it tells when such formulas are wrong since. */
export function noteNearest(sheet: Sheet, records: Rect): () => void {
  const misled = watchNearest(sheet, records)
  const wrong = (): string | null => {
    const cell = misled()
    if (!cell) return null
    const place = sheetPrefix(cell.sheet === sheet ? undefined : cell.sheet.name) + addr(cell.r, cell.c)
    return `The formula in ${place} finds wrong entries now, because this list is no longer sorted. Sort it from smallest to largest, or undo this.`
  }
  return () => tellWrong(wrong, 12_000)
}
