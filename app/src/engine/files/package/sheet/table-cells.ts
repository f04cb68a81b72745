// Rules in files can't name tables: their formulas read the cells that a reference to one means. These follow the table
// when it grows.
import { isErr } from '../../../core/index.ts'
import { overlaps } from '../../../core/rects.ts'
import { dataR1 } from '../../../tables/index.ts'
import { resolveSref } from '../../../tables/resolve.ts'
import type { Node, Rect, SrefNode } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'

/**
 * What a reference to a table means in a rule over some cells of a sheet, written for a row. Without a name it means
 * the table that the rule lies in.
 */
export function tableCells(sref: SrefNode, sheet: Sheet, ranges: readonly Rect[], row: number): Node {
  const own = sheet.tables.find(table => ranges.some(range => overlaps(range, table)))
  const found = sref.table === undefined ? own && { sheet, t: own } : sheet.wb.getTable(sref.table)
  const area =
    found && resolveSref(sheet.wb, { ...sref, table: found.t.name }, found.sheet, dataR1(found.t), found.t.c1)
  if (!area || isErr(area)) return { t: 'err', v: '#REF!' }
  const isOwnRow = sref.items.includes('#This Row')
  const { c1, c2 } = area
  const [r1, r2] = isOwnRow ? [row, row] : [area.r1, area.r2]
  return {
    t: 'ref',
    ...(found.sheet !== sheet && { sheet: found.sheet.name }),
    ...{ r1, c1, r2, c2, ar1: !isOwnRow, ac1: true, ar2: !isOwnRow, ac2: true },
    kind: r1 === r2 && c1 === c2 ? 'cell' : 'range',
  }
}
