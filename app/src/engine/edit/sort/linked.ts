// What sorting a list does to formulas between sheets: other sheets may show its records by their place, with entries of
// their own beside them, and its own formulas may read other sheets by theirs.
import { isElsewhere, print, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { readersOfRow } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Whether something was typed into the row of a formula. */
const hasEntries = ({ sheet, r }: Cell): boolean =>
  cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: sheet.usedBounds().c2 }).some(cell => cell.hasInput && !cell.isFormula)

/**
 * The sheets whose entries stand beside formulas that read the records one by one. When the records change places, the
 * entries no longer match them. Two records tell: one alone may be read for its own sake.
 */
export function sheetsBeside(sheet: Sheet, records: Rect): Sheet[] {
  if (records.r2 === records.r1) return []
  const second = readersOfRow(sheet, records.r1 + 1, records)
  return [...readersOfRow(sheet, records.r1, records)].flatMap(([other, reader]) => {
    const next = second.get(other)
    return next && next.r !== reader.r && hasEntries(reader) && hasEntries(next) ? other : []
  })
}

/** Records that are looked at: lists with such formulas are short, as each of them was pointed at. */
const LOOKED_AT = 200

/** A reference to another sheet that reads other cells once its record moves, and how it would stay. */
export interface Reading {
  readonly moving: string
  readonly fixed: string
}

/** Whether it is another one in each row. References to other workbooks stay what they are. */
const goesAlong = ({ kind, ar1, ar2, sheet }: RefNode): boolean =>
  kind !== 'cols' && !(ar1 && ar2) && !isElsewhere(sheet)

/**
 * The first reference among some records to rows of another sheet that aren't fixed with "$". Tells of it only if the
 * records that are looked at have moved since.
 */
export function readingByPlace(sheet: Sheet, { r1, c1, r2, c2 }: Rect): () => Reading | null {
  const top = { r1, c1, r2: Math.min(r2, r1 + LOOKED_AT - 1), c2 }
  const shown = (): string => cellsIn(sheet, top).reduce((all, { r, c, input }) => `${all}\n${r} ${c} ${input}`, '')
  let found: Reading | null = null
  for (const { f } of cellsIn(sheet, top)) {
    if (!f) continue
    someNode(f, node => {
      if (node.t !== 'ref' || node.sheet === undefined || node.deleted || !goesAlong(node)) return false
      if (sheet.wb.getSheet(node.sheet) === sheet) return false
      found = { moving: print(node), fixed: print({ ...node, ar1: true, ac1: true, ar2: true, ac2: true }) }
      return true
    })
    if (found) break
  }
  if (!found) return () => null
  const before = shown()
  return () => (shown() === before ? null : found)
}
