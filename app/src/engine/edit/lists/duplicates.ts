// Rows that repeat an earlier one: found by the values of some columns, and taken out with the gaps closed.
import { foldCase, isBlank, isErr, MAX_ROWS, numbersFrom, SameNumbers } from '../../core/index.ts'
import { overlaps } from '../../core/rects.ts'
import { mapRefs } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR2 } from '../../tables/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { clearBeside } from '../blocks/beside.ts'
import { movePictures, withPicturesBeside } from '../blocks/drawings.ts'
import { clearCell } from '../blocks/index.ts'
import { Moves } from '../sort/moves.ts'
import { planSort } from '../sort/plan.ts'
import { withoutRates } from '../sort/rates-beside.ts'
import { rearrange } from '../sort/rearrange.ts'
import { takeOut } from './gone-records.ts'
import { writeFormula } from './shared-formulas.ts'
import { lastTotal, totalsAmong } from './totals.ts'

/** Numbers the values of one column: those that are alike get the same number. */
class Alike {
  /** By the texts as they are and with small letters, which saves changing most of them. */
  private readonly texts = new Map<string, number>()
  private readonly others = new Map<CellValue, number>()
  private readonly numbers = new SameNumbers()
  size = 0

  /** Texts are alike in any letter case; everything else only when kind and value are the same. */
  of(value: CellValue): number {
    if (typeof value === 'string') return this.ofText(value)
    // Two errors are alike when they read the same.
    const key = isErr(value) ? value.code : typeof value === 'number' ? this.numbers.of(value) : value
    let number = this.others.get(key)
    if (number === undefined) this.others.set(key, (number = this.size++))
    return number
  }
  private ofText(text: string): number {
    let number = this.texts.get(text)
    if (number !== undefined) return number
    const folded = foldCase(text)
    number = this.texts.get(folded) ?? this.size++
    this.texts.set(folded, number)
    this.texts.set(text, number)
    return number
  }
}

/**
 * The rows of a block whose values in some columns repeat an earlier row, each with that one, and those that stay; some
 * are not looked at.
 */
function repeatedRows(
  sheet: Sheet,
  { r1, r2 }: Rect,
  cols: readonly number[],
  isSpared: (r: number) => boolean,
): { kept: number[]; removed: Map<number, number> } {
  // Rows that were alike in all columns so far have the same number.
  const numbers = new Float64Array(r2 - r1 + 1)
  for (const c of cols) {
    const values = new Alike()
    for (let i = 0; i < numbers.length; i++) numbers[i] = numbers[i]! * MAX_ROWS + values.of(sheet.getValue(r1 + i, c))
    const rows = new Map<number, number>()
    for (let i = 0; i < numbers.length; i++) {
      let number = rows.get(numbers[i]!)
      if (number === undefined) rows.set(numbers[i]!, (number = rows.size))
      numbers[i] = number
    }
  }
  const kept: number[] = []
  const removed = new Map<number, number>()
  const known = new Map<number, number>()
  for (let i = 0; i < numbers.length; i++) {
    const r = r1 + i
    const first = isSpared(r) ? undefined : known.get(numbers[i]!)
    if (first !== undefined) {
      removed.set(r, first)
      continue
    }
    if (!isSpared(r)) known.set(numbers[i]!, r)
    kept.push(r)
  }
  return { kept, removed }
}

/** Closes the gap that removed rows leave at the end of a table, or before the totals of a list. */
function closeEnd(sheet: Sheet, block: Rect, removed: number): void {
  const gap = { ...block, r1: block.r2 - removed + 1 }
  const table = sheet.tables.find(own => dataR2(own) === block.r2 && own.c1 === block.c1 && own.c2 === block.c2)
  const last = table ? table.r2 : lastTotal(sheet, block)
  if (!table && last === block.r2) {
    // The next record comes right below the others, and not behind blank rows that the filter hides.
    const { filter } = sheet
    if (filter && filter.r2 === block.r2 && filter.c1 <= block.c2 && filter.c2 >= block.c1) filter.r2 -= removed
    return
  }
  // The last record goes on reading the row below it, as the others do.
  takeOut(sheet, numbersFrom(gap.r1, gap.r2), { ...block, first: block.r1, last: gap.r2 + 1 }, last)
  if (table) sheet.wb.tablesChanged()
}

/** Takes rows out of a list whose records, or totals among them, go on from those that are left. */
function closeUp(sheet: Sheet, block: Rect, removed: ReadonlyMap<number, number>): void {
  const rows = [...removed.keys()].sort((a, b) => a - b)
  takeOut(sheet, rows, { ...block, first: block.r1, last: block.r2 }, lastTotal(sheet, block))
  if (sheet.tables.some(table => overlaps(table, block))) sheet.wb.tablesChanged()
}

/** Has formulas in some columns that were pointed at a repeated row read the same value of the row that it repeats. */
function readFirsts(sheet: Sheet, columns: Iterable<number>, block: Rect, removed: ReadonlyMap<number, number>): void {
  const { r1, r2 } = block
  const cells = [...columns].flatMap(c => cellsIn(sheet, { r1, c1: c, r2, c2: c }))
  for (const { r, c, f } of cells) {
    if (!f || removed.has(r)) continue
    const now = mapRefs(f, ref => {
      const first = ref.deleted || ref.sheet !== undefined || ref.r1 !== ref.r2 ? undefined : removed.get(ref.r1)
      // Rates beside the records stay where they are.
      if (first === undefined || ref.c1 < block.c1 || ref.c2 > block.c2) return ref
      const isSame = (col: number): boolean => sheet.getValue(first, col) === sheet.getValue(ref.r1, col)
      return numbersFrom(ref.c1, ref.c2).every(isSame) ? { ...ref, r1: first, r2: first } : ref
    })
    if (now !== f) writeFormula(sheet, r, c, now)
  }
}

/**
 * Takes repeated rows out of a block without header, except for hidden rows and those that sum up others. A
 * table ends at its last record then, and totals move up to it; rates beside the records stay. The caller makes it a
 * step of the whole workbook.
 */
export function removeRepeatedRows(
  sheet: Sheet,
  all: Rect,
  chosen: readonly number[],
  unseen: Pick<RowSet, 'has'> = new RowSet(),
): { removed: number; kept: number } {
  const own = withoutRates(sheet, all)
  const ownCols = chosen.filter(c => c <= own.c2)
  const [block, cols] = ownCols.length > 0 ? [own, ownCols] : [all, chosen]
  const totals = new Set(totalsAmong(sheet, block))
  const { kept, removed } = repeatedRows(sheet, block, cols, r => unseen.has(r) || totals.has(r))
  const linked = removed.size > 0 ? planSort(sheet, block, false).linked : new Set<number>()
  if (linked.size > 0) readFirsts(sheet, linked, block, removed)
  if (removed.size > 0 && (totals.size > 0 || linked.size > 0)) closeUp(sheet, block, removed)
  else if (removed.size > 0) {
    for (const cell of cellsIn(sheet, block)) if (removed.has(cell.r)) clearCell(cell)
    for (const r of removed.keys()) clearBeside(sheet, { ...block, r1: r, r2: r })
    const list = withPicturesBeside(sheet, block)
    movePictures(sheet, list, ({ r1: r }) => (removed.has(r) ? null : { dr: 0, dc: 0 }))
    const places = kept.map((_, i) => block.r1 + i)
    rearrange(sheet, block, new Moves(places, kept), true)
    closeEnd(sheet, block, removed.size)
  }
  return { removed: removed.size, kept: kept.length }
}

/**
 * How many rows repeat an earlier one in all that was entered, and differ only in what formulas in some of the columns
 * make of it: running totals, for example, count on when a list is imported twice.
 */
export function repeatedEntries(
  sheet: Sheet,
  block: Rect,
  cols: readonly number[],
  unseen: Pick<RowSet, 'has'> = new RowSet(),
): number {
  // The first record of a running total may hold a typed balance.
  const entered = cols.filter(c => !sheet.getCell(block.r1 + 1, c)?.isFormula)
  if (entered.length === 0 || entered.length === cols.length) return 0
  const totals = new Set(totalsAmong(sheet, block))
  const isEmpty = (r: number): boolean => entered.every(c => isBlank(sheet.getValue(r, c)))
  return repeatedRows(sheet, block, entered, r => unseen.has(r) || totals.has(r) || isEmpty(r)).removed.size
}
