// Which cells a link of a file leads from. Here each cell has its own, so that a link over whole columns is one of the
// cells that hold something.
import { areaOf, KC, KR } from '../../../core/index.ts'
import type { Rect } from '../../../types.ts'
import type { SheetData } from '../../../workbook/record.ts'

/** Areas of so few cells keep their link on all of them. */
const FEW_CELLS = 1000

const known = new WeakMap<SheetData, { r2: number; c2: number }>()

/** The last row and column in which a sheet that was read has cells. */
function lastUsed(data: SheetData): { r2: number; c2: number } {
  let last = known.get(data)
  if (last) return last
  last = { r2: -1, c2: -1 }
  for (const key of data.block?.keys ?? []) {
    last.r2 = Math.max(last.r2, KR(key))
    last.c2 = Math.max(last.c2, KC(key))
  }
  known.set(data, last)
  return last
}

/** The cells of a link's area that have the link here: of a large area those where the sheet is in use. */
export function linkedArea(area: Rect, data: SheetData): Rect {
  if (areaOf(area) <= FEW_CELLS) return area
  const { r1, c1, r2, c2 } = area
  const last = lastUsed(data)
  return { r1, c1, r2: Math.max(r1, Math.min(r2, last.r2)), c2: Math.max(c1, Math.min(c2, last.c2)) }
}
