// What sorting a list does to its own formulas: they may read other sheets by their place.
import { isElsewhere, print, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect, RefNode } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { repeats } from '../lists/totals.ts'
import { isInOrder, type Sorted } from './sort-block.ts'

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

/** The first reference of a cell to rows of another sheet that aren't fixed with "$". */
function readingOf({ sheet, f }: Cell): Reading | null {
  let found: Reading | null = null
  if (!f) return null
  someNode(f, node => {
    if (node.t !== 'ref' || node.sheet === undefined || node.deleted || !goesAlong(node)) return false
    if (sheet.wb.getSheet(node.sheet) === sheet) return false
    found = { moving: print(node), fixed: print({ ...node, ar1: true, ac1: true, ar2: true, ac2: true }) }
    return true
  })
  return found
}

/**
 * The first such reference among some records that have moved since. One that stayed on top reads what it read, and so
 * does the opening balance of whichever record is the first one. Records that consist of such formulas look as if they
 * had not moved: then their order tells whether they had to.
 */
export function readingByPlace(sheet: Sheet, { r1, c1, r2, c2 }: Rect): (sorted: Sorted) => Reading | null {
  const top = { r1, c1, r2: Math.min(r2, r1 + LOOKED_AT - 1), c2 }
  const shown = (r: number): string =>
    cellsIn(sheet, { r1: r, c1, r2: r, c2 }).reduce((all, { c, input }) => `${all}\n${c} ${input}`, '')
  const before = new Map<number, string>()
  const found = cellsIn(sheet, top).flatMap(cell => {
    const reading = readingOf(cell)
    if (!reading) return []
    const { r, c, input } = cell
    if (!before.has(r)) before.set(r, shown(r))
    return { r, c, reading, own: repeats(cell, 1) || repeats(cell, -1) ? null : input }
  })
  const hasMoved = ({ r, c, own }: (typeof found)[number]): boolean =>
    shown(r) !== before.get(r) && (own === null || sheet.getCell(r, c)?.input !== own)
  return sorted => {
    const moved = found.find(hasMoved) ?? found.find(({ own }) => own === null)
    return moved && (hasMoved(moved) || !isInOrder(sheet, sorted)) ? moved.reading : null
  }
}
