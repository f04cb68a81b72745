// What a total beside some numbers adds up, so that each counts once. Some of the numbers may be totals of others: of
// the chapters of an estimate, of quarters among months, or those that Data > Subtotal made.
import { isErr } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { tableAt } from '../../tables/index.ts'
import type { Rect } from '../../types.ts'
import { type Cell, testOfFormulas } from '../../workbook/cell.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { addedOfRow, isSum, readHere, totalsAcross, totalsAmong } from '../lists/totals.ts'
import { Line } from './line.ts'

/** The cells that a total adds up. */
export interface Addends {
  readonly areas: readonly Rect[]
  /** SUBTOTAL must add them up: it passes over others of its kind, and over rows that a filter hides. */
  readonly bySubtotal: boolean
}

/** The totals among some numbers of a line, and what they add up of them. */
export class Totals {
  readonly at = new Set<number>()
  readonly covered = new RowSet()
  /** Some of them read the place of the total that they are for, such as the totals of chapters by conditions. */
  readonly readsTarget: boolean = false

  /** The total that they are for stands at `target`. */
  constructor(line: Line, from: number, to: number, target: number) {
    const { sheet, isColumn } = line
    const found = isColumn ? totalsAmong(sheet, line.part(from, to)) : totalsAcross(sheet, line.part(from, to))
    for (const i of found) {
      const read = line.readIn(i).filter(([first, last]) => last >= from && first <= to)
      if (read.length === 0) continue
      this.at.add(i)
      this.readsTarget ||= read.some(([first, last]) => first <= target && target <= last)
      for (const [first, last] of read) this.covered.add(Math.max(first, from), Math.min(last, to))
    }
  }

  /** Whether a number is none of the totals, and no total has it. */
  isLoose(i: number): boolean {
    return !this.at.has(i) && !this.covered.has(i)
  }
}

// ---- all of some numbers ----

/**
 * Some positions as cells; those with nothing between them that counts elsewhere are one area. `counted` are the cells
 * that others of these add up, also where they are still blank.
 */
function areasOf(
  line: Line,
  numbers: readonly number[],
  isMeant: (i: number) => boolean,
  counted: RowSet | null,
): Rect[] {
  const runs: [from: number, to: number][] = []
  let isOpen = false
  for (const i of numbers) {
    const run = isOpen ? runs.at(-1) : undefined
    if (!isMeant(i)) isOpen = false
    else if (run && !(run[1] + 1 < i && counted?.hasAny(run[1] + 1, i - 1))) run[1] = i
    else {
      runs.push([i, i])
      isOpen = true
    }
  }
  return runs.map(([from, to]) => line.part(from, to))
}

/** Functions whose result is no sum, though it may be as large: an average of one number, a count of ones. */
const NO_SUM = /^(?:AVERAGE|COUNT|MAX|MIN|MEDIAN)/
const isNoSum = (line: Line, i: number): boolean => {
  const tree = line.formulaAt(i)
  return tree?.t === 'fn' && NO_SUM.test(tree.name)
}

const isSubtotal = (line: Line, i: number): boolean => {
  const tree = line.formulaAt(i)
  return tree?.t === 'fn' && tree.name === 'SUBTOTAL'
}

/**
 * Whether SUBTOTAL adds up the chapter before some numbers. A total of all chapters then passes over those of its kind
 * only, and would count another one twice.
 */
function followsSubtotal(line: Line, from: number): boolean {
  if (!line.isColumn) return false
  const isHeading = from > 0 && line.numberAt(from - 1) === null
  const above = from - (isHeading ? 2 : 1)
  return above >= 0 && isSubtotal(line, above)
}

/**
 * The numbers of some cells, each once. Other functions than SUM get no totals among them. In a block all columns have
 * their totals in the same rows, and all rows in the same columns.
 */
export function addendsIn(sheet: Sheet, cells: Rect, addsUp: boolean): Addends {
  if (cells.r1 === cells.r2 || cells.c1 === cells.c2) return addendsOfLine(sheet, cells, addsUp)
  const [r, c] = sheet.iterValues(cells).find(([, , value]) => typeof value === 'number') ?? [cells.r1, cells.c1]
  const down = addendsOfLine(sheet, { ...cells, c1: c, c2: c }, addsUp)
  const across = addendsOfLine(sheet, { ...cells, r1: r, r2: r }, addsUp)
  const areas = down.areas.flatMap(({ r1, r2 }) => across.areas.map(({ c1, c2 }) => ({ r1, c1, r2, c2 })))
  return { areas, bySubtotal: down.bySubtotal }
}

/** Whether a table's total row comes right below some cells: what stands there follows the table's filter. */
function areAboveTotalRow(sheet: Sheet, { r2, c1 }: Rect): boolean {
  const table = tableAt(sheet, r2, c1)
  return table?.totals === true && table.r2 === r2 + 1
}

function addendsOfLine(sheet: Sheet, cells: Rect, addsUp: boolean): Addends {
  const isColumn = cells.c1 === cells.c2
  const line = new Line(sheet, isColumn, isColumn ? cells.c1 : cells.r1)
  const [from, to] = isColumn ? [cells.r1, cells.r2] : [cells.c1, cells.c2]
  const isFiltered = isColumn && (sheet.filteredRows.hasAny(from, to) || areAboveTotalRow(sheet, cells))
  const totals = new Totals(line, from, to, to + 1)
  // The first chapter may be there by its total alone, over which another SUBTOTAL would pass.
  const isWhole = totals.at.size === 0 || totals.at.has(from) || !isSubtotal(line, from)
  if (isWhole && [...totals.at].every(i => isSubtotal(line, i))) {
    return { areas: [cells], bySubtotal: isFiltered || totals.at.size > 0 || (addsUp && followsSubtotal(line, from)) }
  }

  const numbers = sheet
    .iterValues(cells)
    .flatMap(([r, c, value]) => (typeof value === 'number' || isErr(value) ? [isColumn ? r : c] : []))
  const sumOf = (isMeant: (i: number) => boolean): number =>
    numbers.reduce((sum, i) => (isMeant(i) ? sum + (line.numberAt(i) ?? 0) : sum), 0)
  const isItem = (i: number): boolean => !totals.at.has(i)
  const isTop = (i: number): boolean => !totals.covered.has(i)
  const [items, tops] = [sumOf(isItem), sumOf(isTop)]
  // Totals that leave something out, or add up only what meets a condition, don't stand for all.
  const isComplete = Math.abs(items - tops) <= 1e-9 * Math.max(1, Math.abs(items))
  // What reads a total can't be a part of it.
  const addsTops =
    addsUp && !isFiltered && isComplete && !totals.readsTarget && ![...totals.at].some(i => isNoSum(line, i))
  const areas = addsTops ? areasOf(line, numbers, isTop, totals.covered) : areasOf(line, numbers, isItem, null)
  return { areas, bySubtotal: isFiltered }
}

/**
 * Whether a formula, as in one of its cells, adds up others in an area: of its row, or with SUM a block of cells, as
 * the total of all totals does.
 */
function addsUpOthers(cell: Cell, area: Rect): boolean {
  const { c, f } = cell
  if (!f || !isSum(f)) return false
  const own = f.t === 'fn' && f.name === 'SUM' ? readHere(cell) : addedOfRow(cell)
  const width = own.reduce((cells, rect) => cells + rect.c2 - rect.c1 + 1, 0)
  return width > 1 && own.some(rect => overlaps(rect, area) && (rect.c1 !== c || rect.c2 !== c))
}

/**
 * The rows of a column whose cells are totals of others in a rectangle around it, above or below them or in their row.
 */
export function totalsInColumn(sheet: Sheet, area: Rect, c: number): Set<number> {
  const { r1, r2 } = area
  const rows = r1 < r2 ? new Totals(new Line(sheet, true, c), r1, r2, -1).at : new Set<number>()
  if (area.c1 === area.c2) return rows
  const isTotal = testOfFormulas(cell => addsUpOthers(cell, area))
  sheet.cells.eachDown(c, r1, r2, cell => {
    if (isTotal(cell)) rows.add(cell.r)
  })
  return rows
}
