// Formulas that take a column of a range by its number, such as VLOOKUP(A2,Prices!A:D,3), or a row, as HLOOKUP does.
// References follow when columns or rows come or go; numbers don't.
import { isErr } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { resolveSref } from '../../tables/resolve.ts'
import type { Node, Rect, SheetRect } from '../../types.ts'
import { type Cell, formulasOf, testOfFormulas } from '../../workbook/cell.ts'
import { cellsMeant, sheetOf } from '../../workbook/formula-references.ts'
import type { OutlineAxis } from '../../workbook/outline.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Where functions have the range and the number; CHOOSECOLS may have further numbers behind it. */
const ARGUMENTS = new Map<string, { axis: OutlineAxis; range: number; number: number }>([
  ['VLOOKUP', { axis: 'col', range: 1, number: 2 }],
  ['HLOOKUP', { axis: 'row', range: 1, number: 2 }],
  ['INDEX', { axis: 'col', range: 0, number: 2 }],
  ['SORT', { axis: 'col', range: 0, number: 1 }],
  ['CHOOSECOLS', { axis: 'col', range: 0, number: 1 }],
])
/** Functions whose result has the columns of their first argument. */
const KEEP_COLUMNS: ReadonlySet<string> = new Set(['FILTER', 'SORT', 'SORTBY', 'UNIQUE'])

/** The cells whose columns, or rows, an argument has; null when only a calculation tells. */
function rangeOf(cell: Cell, node: Node | undefined, axis: OutlineAxis): SheetRect | null {
  const { wb } = cell.sheet
  if (node?.t === 'fn') return axis === 'col' && KEEP_COLUMNS.has(node.name) ? rangeOf(cell, node.args[0], axis) : null
  if (node?.t === 'name') {
    const named = wb.getName(node.name, sheetOf(node, cell.sheet))?.ast
    return named?.t === 'ref' ? rangeOf(cell, named, axis) : null
  }
  if (node?.t === 'sref') {
    const area = resolveSref(wb, node, cell.sheet, cell.r, cell.c)
    return isErr(area) ? null : area
  }
  return node?.t === 'ref' ? cellsMeant(node, cell.sheet) : null
}

/**
 * The formulas that read another column than before, or another row, because some came or went inside their range.
 * `from` are the cells from that place on. Ask afterwards.
 */
export function misledByNumber(sheet: Sheet, from: Rect, axis: OutlineAxis): Cell[] {
  const at = axis === 'row' ? from.r1 : from.c1
  const isMisled = (cell: Cell, node: Node): boolean => {
    const places = node.t === 'fn' ? ARGUMENTS.get(node.name) : undefined
    if (node.t !== 'fn' || places?.axis !== axis) return false
    const end = node.name === 'CHOOSECOLS' ? node.args.length : places.number + 1
    const most = node.args
      .slice(places.number, end)
      .reduce((max, arg) => (arg.t === 'num' ? Math.max(max, arg.v) : max), 0)
    const range = most > 0 ? rangeOf(cell, node.args[places.range], axis) : null
    if (range?.sheet !== sheet || !overlaps(range, from)) return false
    const first = axis === 'row' ? range.r1 : range.c1
    return first < at && first + most - 1 >= at
  }
  return formulasOf(sheet.wb.sheets).filter(
    testOfFormulas((cell, { tree }) => someNode(tree, node => isMisled(cell, node))),
  )
}
