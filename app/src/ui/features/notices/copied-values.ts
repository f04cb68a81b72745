// A formula that can't be calculated here, such as one that reads another workbook, has no value for other cells: its
// copies hold that of its own cell. A notice says so, because they would have had other ones.
import { addr } from '../../../engine/core/index.ts'
import { lastCopiedValue } from '../../../engine/edit/blocks/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { toastOfChange } from '../../widgets/index.ts'

/** Call what this returns once cells were copied: it tells when such a formula was among them. */
export function noteCopiedValues({ wb }: Sheet): () => void {
  const before = lastCopiedValue(wb)
  return () => {
    const copied = lastCopiedValue(wb)
    if (!copied || copied === before) return
    const { r, c } = copied
    toastOfChange(
      `The formula in ${addr(r, c)} can't be calculated here. Its copies hold the same value, not their own.`,
      12_000,
    )
  }
}
