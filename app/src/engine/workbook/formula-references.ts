// What a reference in a formula means. People write its corners in any order, as in B9:B2, and name a sheet only where
// it is another one than the formula's own.
import { inOrder } from '../parser/index.ts'
import type { NameNode, RefNode, SheetRect } from '../types.ts'
import type { Sheet } from './sheet.ts'

/**
 * The sheet that a reference or a name belongs to in a formula of the sheet `host`; null when there is none of that
 * name.
 */
export const sheetOf = ({ sheet }: Pick<RefNode | NameNode, 'sheet'>, host: Sheet): Sheet | null =>
  sheet === undefined ? host : host.wb.getSheet(sheet)

/** The cells that a reference means in a formula of the sheet `host`; null when they are gone. */
export function cellsMeant(ref: RefNode, host: Sheet): SheetRect | null {
  const sheet = ref.deleted ? null : sheetOf(ref, host)
  if (!sheet) return null
  const { r1, c1, r2, c2 } = inOrder(ref)
  return { sheet, r1, c1, r2, c2 }
}
