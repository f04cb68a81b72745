// Rates that stand right beside a list, such as a price per hour or a tax, with no blank column between. The formulas of
// all records read them with "$", or by a name: they would read another cell if a rate went along with the record that
// happens to stand next to it.
import { isErr, type XLError } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { resolveSref } from '../../tables/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Formula } from '../../workbook/formula.ts'
import { cellsMeant } from '../../workbook/formula-references.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Rates that people keep beside a list at most: a column with more entries belongs to the records. */
const MOST_RATES = 20

/** The cells of a column among some records that hold something; null when they are more than anyone's rates. */
function fewCells(sheet: Sheet, c: number, { r1, r2 }: Rect): Cell[] | null {
  const found: (Cell | undefined)[] = []
  sheet.eachValue({ r1, c1: c, r2, c2: c }, (_, r) => found.push(sheet.getCell(r, c)) > MOST_RATES)
  const cells = found.filter(cell => cell !== undefined)
  // What spills down from one formula has no cells of its own.
  return cells.length === found.length && found.length <= MOST_RATES ? cells : null
}

/** Whether a formula reads a cell of some column in its own row, as one of its record. */
function readsOwn({ sheet, tree, r, c }: Formula, column: number): boolean {
  const meant = (node: Node): Rect | XLError | null => {
    if (node.t === 'sref') return node.items.includes('#This Row') ? resolveSref(sheet.wb, node, sheet, r, c) : null
    return node.t === 'ref' && !node.ar1 && !node.ar2 && node.sheet === undefined ? cellsMeant(node, sheet) : null
  }
  return someNode(tree, node => {
    const cells = meant(node)
    return cells !== null && !isErr(cells) && cells.r2 === r && holdsCell(cells, r, column)
  })
}

/**
 * The rows of a column in which the formulas left of it read a single cell of theirs, fixed, from other rows. Null where
 * they read it in their own: it belongs to the records, though some lack it.
 */
function rowsFixed(sheet: Sheet, c: number, { r1, c1, r2 }: Rect): Set<number> | null {
  const fixed = new Set<number>()
  const known = new Map<Formula, readonly number[]>()
  let isOfRecords = false
  const rowRead = (node: Node): number | null => {
    const ref = node.t === 'name' ? sheet.wb.getName(node.name, sheet)?.ast : node
    if (ref?.t !== 'ref' || !ref.ar1 || !ref.ar2) return null
    const read = cellsMeant(ref, sheet)
    return read?.sheet === sheet && read.c1 === c && read.c2 === c && read.r1 === read.r2 ? read.r1 : null
  }
  const rowsRead = ({ tree }: Formula): number[] => {
    const rows: number[] = []
    someNode(tree, node => {
      const row = rowRead(node)
      if (row !== null) rows.push(row)
      return false
    })
    return rows
  }
  for (let column = c1; column < c; column++) {
    sheet.cells.eachDown(column, r1, r2, ({ formula, r }) => {
      if (!formula || isOfRecords) return
      const rows = known.get(formula) ?? rowsRead(formula)
      if (!known.has(formula)) isOfRecords = readsOwn(formula, c)
      known.set(formula, rows)
      for (const row of rows) if (row !== r) fixed.add(row)
    })
  }
  return isOfRecords ? null : fixed
}

/** The columns of some records without the rates on their right, and without the names of these. */
export function withoutRates(sheet: Sheet, records: Rect): Rect {
  const { r1, c1, r2, c2 } = records
  const rates = c2 - c1 < 2 ? null : fewCells(sheet, c2, records)
  if (!rates?.length) return records
  const fixed = rowsFixed(sheet, c2, records)
  if (!fixed) return records
  const names = fewCells(sheet, c2 - 1, records)
  const isNameOf = ({ r, c, isFormula }: Cell, i: number): boolean =>
    !isFormula && r === rates[i]?.r && typeof sheet.getValue(r, c) === 'string'
  const areNamed = names?.length === rates.length && names.every(isNameOf)
  const areAllRead = rates.every(({ r }) => fixed.has(r))
  // One that no formula reads so far stands among the others.
  const isAmongOthers = areNamed && rates.length <= r2 - r1 && rates.some(({ r }) => fixed.has(r))
  if (!areAllRead && !isAmongOthers) return records
  return { ...records, c2: areNamed ? c2 - 2 : c2 - 1 }
}
