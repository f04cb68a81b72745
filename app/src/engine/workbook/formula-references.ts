// What a reference in a formula means. People write its corners in any order, as in B9:B2, and name a sheet only where
// it is another one than the formula's own.
import { isErr, type XLError } from '../core/index.ts'
import { holdsCell } from '../core/rects.ts'
import { inOrder, someNode } from '../parser/index.ts'
import { resolveSref } from '../tables/index.ts'
import type { NameNode, Node, Rect, RefNode, SheetRect } from '../types.ts'
import type { CellPos } from './selection.ts'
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

/** Whether a formula reads a cell of some column in its own row, as one of its record. */
export function readsOwn(
  { sheet, tree, r, c }: CellPos & { readonly sheet: Sheet; readonly tree: Node },
  column: number,
): boolean {
  const meant = (node: Node): Rect | XLError | null => {
    if (node.t === 'sref') return node.items.includes('#This Row') ? resolveSref(sheet.wb, node, sheet, r, c) : null
    return node.t === 'ref' && !node.ar1 && !node.ar2 && node.sheet === undefined ? cellsMeant(node, sheet) : null
  }
  return someNode(tree, node => {
    const cells = meant(node)
    return cells !== null && !isErr(cells) && cells.r2 === r && holdsCell(cells, r, column)
  })
}
