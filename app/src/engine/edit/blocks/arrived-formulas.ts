// Copied cells that came from another workbook get formulas of the list there again: people exchange records between two
// copies of a workbook, and what these calculate from other records came as values.
import { KEY, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, tableAt } from '../../tables/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ShownRows, unseenRows } from '../../workbook/shown.ts'
import { asIn, type Known, type ListRows, sharedFormula, writeFormula } from '../lists/shared-formulas.ts'
import { calculatedFormula } from '../tables/calculated.ts'
import { type Carried, textInRow } from './carried.ts'

/** The formula that a list has in a column, as one of its rows has it. */
function formulaOfList(sheet: Sheet, rows: ListRows, c: number): Known | null {
  const table = tableAt(sheet, rows.at, c)
  if (!table) return sharedFormula(sheet, rows, c)
  const tree = calculatedFormula(sheet, table, c - table.c1)
  return tree && { r: dataR1(table), tree }
}

/** The formula of a column below its heading, and perhaps a title. */
function formulaBelowTop(sheet: Sheet, { r1, r2 }: Rect, c: number): Known | null {
  for (let r = r1; r <= Math.min(r2, r1 + 2); r++) {
    const tree = sheet.getCell(r, c)?.f
    if (tree) return { r, tree }
  }
  return null
}

/** The formula that the rows right above a place share in a column; null also for one that reads only its own row. */
function formulaAbove(sheet: Sheet, r: number, c: number): Known | null {
  const known = sharedFormula(sheet, { at: r, count: 0, first: 0, last: r - 1 }, c)
  const isElsewhere = (node: Node): boolean =>
    node.t === 'ref' && (node.ar1 || node.ar2 || node.r1 !== known?.r || node.r2 !== known.r)
  return known && someNode(known.tree, isElsewhere) ? known : null
}

/** The formulas of copied cells that read only these; none for a column that begins with its heading. */
function closedFormulas({ sheet, range }: Carried): Map<number, Node> {
  const cells = range ? cellsIn(sheet, range) : []
  const begun = new Set(cells.flatMap(({ r, c, f }) => (f && r === range?.r1 ? [c] : [])))
  return new Map(cells.flatMap(cell => (cell.f && begun.has(cell.c) ? [[cell.key, cell.f]] : [])))
}

/**
 * Call it before cells are brought to a place and pasted there, and what it returns when they are. It gives those that
 * came as values the formulas of the list there, if they had the same ones: people exchange records between two copies
 * of a workbook. Records below others that came with all that they read go on from these, too: a balance doesn't begin
 * again. Returns how many values became formulas. The caller recalculates.
 */
export function takingUpFormulas(carried: Carried, sheet: Sheet, place: Rect): () => number {
  const { range, lost = [] } = carried
  if (!range) return () => 0
  const columns = numbersFrom(place.c1, place.c2)
  const closed = closedFormulas(carried)
  const above = columns.map(c => (closed.size > 0 ? formulaAbove(sheet, place.r1, c) : null))
  if (lost.length === 0 && above.every(known => known === null)) return () => 0
  const replaced = columns.map(c => formulaBelowTop(sheet, place, c))
  return () => {
    const textOf = new Map(lost.flatMap(({ text, cells }) => cells.map(key => [key, text] as const)))
    const shown = new ShownRows(unseenRows(sheet), place.r1)
    const [height, width] = [range.r2 - range.r1 + 1, range.c2 - range.c1 + 1]
    const count = shown.count(place.r1, place.r2)
    const rows = { at: place.r1, count: place.r2 - place.r1 + 1, first: 0, last: MAX_ROWS - 1 }
    /** Gives the cells of a column the formula of the list if they had the same one, as `textAt` knows. */
    const takeUp = (j: number, known: Known | null, textAt: (r: number, c: number) => string | null | undefined) => {
      const c = columns[j]!
      const text = known && textInRow(known.tree, known.r, c)
      let taken = 0
      for (let i = 0; known && text && i < count; i++) {
        if (textAt(range.r1 + (i % height), range.c1 + (j % width)) !== text) continue
        const r = shown.at(i)
        writeFormula(sheet, r, c, asIn(known, r))
        taken++
      }
      return taken
    }
    let taken = 0
    for (const [j, c] of columns.entries()) {
      takeUp(j, above[j]!, (r, from) => {
        const tree = closed.get(KEY(r, from))
        return tree && textInRow(tree, r, from)
      })
      if (lost.length === 0) continue
      taken += takeUp(j, formulaOfList(sheet, rows, c) ?? replaced[j]!, (r, from) => textOf.get(KEY(r, from)))
    }
    return taken
  }
}
