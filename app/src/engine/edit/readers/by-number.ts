// Formulas that take a column of a range by its number, such as VLOOKUP(A2,Prices!A:D,3), or a row, as HLOOKUP does.
// References follow when columns or rows come or go; numbers don't.
import { isErr } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { resolveSref } from '../../tables/resolve.ts'
import type { Node, Rect, SheetRect } from '../../types.ts'
import { type Cell, formulasOf, testOfFormulas } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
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

/** The range in which a function takes columns, or rows, by numbers, and these numbers; null for all other nodes. */
function takenIn(cell: Cell, node: Node, axis: OutlineAxis): { range: SheetRect; numbers: number[] } | null {
  const places = node.t === 'fn' ? ARGUMENTS.get(node.name) : undefined
  if (node.t !== 'fn' || places?.axis !== axis) return null
  const end = node.name === 'CHOOSECOLS' ? node.args.length : places.number + 1
  const numbers = node.args.slice(places.number, end).flatMap(arg => (arg.t === 'num' && arg.v > 0 ? [arg.v] : []))
  const range = numbers.length > 0 ? rangeOf(cell, node.args[places.range], axis) : null
  return range && { range, numbers }
}

/**
 * The formulas that read another column than before, or another row, because some came or went inside their range.
 * `from` are the cells from that place on. Ask afterwards.
 */
export function misledByNumber(sheet: Sheet, from: Rect, axis: OutlineAxis): Cell[] {
  const at = axis === 'row' ? from.r1 : from.c1
  const isMisled = (cell: Cell, node: Node): boolean => {
    const taken = takenIn(cell, node, axis)
    if (taken?.range.sheet !== sheet || !overlaps(taken.range, from)) return false
    const first = axis === 'row' ? taken.range.r1 : taken.range.c1
    return first < at && first + Math.max(...taken.numbers) - 1 >= at
  }
  return formulasOf(sheet.wb.sheets).filter(
    testOfFormulas((cell, { tree }) => someNode(tree, node => isMisled(cell, node))),
  )
}

/** Tells which columns of an area formulas take by their numbers, in the order in which a formula names them. */
export function readerOfNumbers(sheet: Sheet, area: Rect): (cell: Cell) => readonly number[] {
  const known = new Map<Formula, readonly number[]>()
  return cell => {
    const { formula } = cell
    if (!formula) return []
    let columns = known.get(formula)
    if (!columns) {
      const found: number[] = []
      someNode(formula.tree, node => {
        const taken = takenIn(cell, node, 'col')
        if (taken?.range.sheet === sheet && overlaps(taken.range, area)) {
          found.push(...taken.numbers.map(number => taken.range.c1 + number - 1))
        }
        return false
      })
      known.set(formula, (columns = found))
    }
    return columns
  }
}

/** The columns of a sheet that formulas take out of an area by their numbers. */
export function columnsByNumber(sheet: Sheet, area: Rect): Set<number> {
  return new Set(formulasOf(sheet.wb.sheets).flatMap(readerOfNumbers(sheet, area)))
}

/**
 * Notes which columns of a table formulas take by their numbers. Asked once its columns stand elsewhere, it gives the
 * formulas that take another one now: `from` says for each column where it stood, both counted from the table's first.
 */
export function noteColumnsByNumber(sheet: Sheet, table: Rect): (now: Rect, from: readonly number[]) => Cell[] {
  const columnsOf = readerOfNumbers(sheet, table)
  const before = new Map<Cell, readonly number[]>()
  for (const cell of formulasOf(sheet.wb.sheets)) {
    const columns = columnsOf(cell)
    if (columns.length > 0) before.set(cell, columns)
  }
  const { c1 } = table
  return (now, from) => {
    const columnsNow = readerOfNumbers(sheet, now)
    const isMisled = (cell: Cell, columns: readonly number[]): boolean => {
      const others = columnsNow(cell)
      return columns.some((c, i) => from.includes(c - c1) && from[(others[i] ?? -1) - now.c1] !== c - c1)
    }
    return [...before].flatMap(([cell, columns]) => (isMisled(cell, columns) ? [cell] : []))
  }
}
