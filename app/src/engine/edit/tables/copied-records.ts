// Copies of records that a table takes in calculate what its others do: their share is one of all records, the new ones
// among them, and a balance goes on from the records above.
import { numbersFrom } from '../../core/index.ts'
import { isSameDown, mapRefs, shiftAst } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { Node, Rect, Table } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { holdsRecordsOf } from '../../workbook/table-size.ts'
import { WITHOUT_RECALC } from '../blocks/index.ts'
import { readsOthers, shapeOf } from '../lists/shared-formulas.ts'

/** A formula without the rows that are the same in all records. */
const withoutFixedRows = (tree: Node): Node =>
  mapRefs(tree, ref => ({ ...ref, r1: ref.ar1 ? 0 : ref.r1, r2: ref.ar2 ? 0 : ref.r2 }))

/** First records that may calculate otherwise: a year's average begins with as many that have fewer days. */
const MOST_OPENING = 400

/**
 * The formulas of the first records in a column that differ from the last one's, as what goes on from others begins
 * with.
 */
function openingOf(sheet: Sheet, table: Table, c: number, last: Node): { r: number; tree: Node }[] {
  const [first, r] = [dataR1(table), dataR2(table)]
  const opening: { r: number; tree: Node }[] = []
  if (!readsOthers({ r, tree: last }, table)) return opening
  for (let at = first; at < Math.min(r, first + MOST_OPENING); at++) {
    const tree = sheet.getCell(at, c)?.f
    if (!tree || isSameDown(tree, last, r - at)) break
    // Records that calculate with another rate do so wherever they are copied.
    if (at > first && shapeOf(tree) !== shapeOf(last)) break
    opening.push({ r: at, tree })
  }
  return opening
}

/**
 * Copies of records are read before the table grows, what they calculate over all of them with it. Call it then, and
 * what it returns when the others have followed; the result of that makes what was written into an area read what they
 * do. A copy of one of the first records goes on from those above it, as the last one does.
 */
export function followOthers(sheet: Sheet, table: Table): () => (area: Rect) => void {
  const [first, r] = [dataR1(table), dataR2(table)]
  const formulas = numbersFrom(table.c1, table.c2).flatMap(c => {
    const was = sheet.getCell(r, c)?.f
    return was ? [{ c, was, opening: openingOf(sheet, table, c, was) }] : []
  })
  return () => {
    const changed = formulas.flatMap(({ c, opening, was }) => {
      const now = sheet.getCell(r, c)?.f
      if (!now) return []
      // One that reads the row below its own may read the one behind the new records for now.
      const isGrown = was !== now && isSameDown(withoutFixedRows(was), withoutFixedRows(now), 0)
      const earlier = [...(isGrown ? [{ r, tree: was }] : []), ...opening]
      return earlier.length > 0 ? [{ c, now: isGrown ? now : was, earlier, opening }] : []
    })
    return ({ r1, c1, r2, c2 }) => {
      for (const { c, now, earlier, opening } of changed) {
        if (c < c1 || c > c2) continue
        for (const cell of cellsIn(sheet, { r1: Math.max(r1, first), c1: c, r2, c2: c })) {
          const isLike = (tree: Node, row: number): boolean => !!cell.f && isSameDown(tree, cell.f, cell.r - row)
          const begins = cell.r === first ? opening.find(one => one.r === first) : undefined
          // Also one that still reads the sheet from which it came has nothing to go on from there.
          const isOther = begins
            ? cell.f && shapeOf(cell.f) === shapeOf(now)
            : cell.r > first && earlier.some(one => isLike(one.tree, one.r))
          const tree = begins?.tree ?? shiftAst(now, cell.r - r, 0)
          if (isOther) sheet.wb.setFormulaAst(sheet, cell.r, c, tree, WITHOUT_RECALC)
        }
      }
    }
  }
}

/**
 * The same for copies of whole records that are written over others of a table; null for all other cells.
 */
export function followingOthers(sheet: Sheet, area: Rect): ((area: Rect) => void) | null {
  const table = sheet.tables.find(own => holdsRecordsOf(own, area))
  return table ? followOthers(sheet, table)() : null
}
