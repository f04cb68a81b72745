// Numbers that the totals beside them leave out, though they are no record of a list: further columns before a total,
// and what stands between two totals.
import { colToName, MAX_COLS, nameOfColumns, nameOfRows } from '../../core/index.ts'
import { holdsCell } from '../../core/rects.ts'
import { rememberingValues } from '../../core/remembering.ts'
import { type List, listAt } from '../../edit/lists/list.ts'
import { isSingle, isSum, repeats, TOTALS } from '../../edit/lists/totals.ts'
import { isComparison, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { inPlainReferences } from '../../workbook/table-operations.ts'
import { endOfSeries, isOfPart } from './series-columns.ts'

type Columns = Pick<Rect, 'c1' | 'c2'>

/** Rows at the top of written cells that are looked at: titles, headings and an opening balance may come first. */
const TOP_ROWS = 20
/** Formulas beside them that are looked at: those of one list are alike. */
const MOST_BESIDE = 3

/** What counts entries such as the crosses of a list of who was there. */
const COUNTING_TEXTS: ReadonlySet<string> = new Set(['COUNTA', 'COUNTIF', 'SUMPRODUCT'])

/**
 * The columns that a total in some row takes, which reads what stands left of some columns, but not all of these; or
 * null.
 */
function columnsOfTotal(total: Node, r: number, { c1, c2 }: Columns, names = TOTALS): Columns | null {
  let taken: Columns | null = null
  // COUNT(B2:C2)=2 only asks whether there is something to calculate; COUNTIF(B2:C2,"x")=0 is about the crosses.
  const isAsked = (call: Node): boolean =>
    !(names === COUNTING_TEXTS && call.t === 'fn' && call.name === 'COUNTIF') &&
    someNode(total, node => isComparison(node) && (node.a === call || node.b === call))
  const endsBefore = (ref: Node): boolean => {
    if (ref.t !== 'ref' || ref.deleted || ref.kind !== 'range' || ref.sheet !== undefined) return false
    // Who writes the whole list again knows what its totals leave out.
    const isMissed = ref.r1 === r && ref.r2 === r && ref.c1 < c1 && ref.c2 >= c1 - 1 && ref.c2 < c2
    if (isMissed) taken = { c1: ref.c1, c2: ref.c2 }
    return isMissed
  }
  // An average may be weighted or rounded.
  const isTotal = (node: Node): boolean => node.t === 'fn' && names.has(node.name) && !isAsked(node)
  someNode(total, node => isTotal(node) && node.t === 'fn' && node.args.some(arg => someNode(arg, endsBefore)))
  // Hours may need both times to be there, and take the break off by itself.
  const isRead = (ref: Node): boolean =>
    ref.t === 'ref' && !ref.deleted && ref.sheet === undefined && ref.r1 === r && ref.r2 === r && ref.c2 === c2
  return someNode(total, isRead) ? null : taken
}

/** Rows above and below an entry in which others of its kind are looked for: many of a list may have none. */
const ROWS_AROUND = 50

/**
 * The columns that such a total takes, for what was written last in its row: a number, or a text that the totals of the
 * list count further left, too. It may be the first one of its row.
 */
function takenBefore({ sheet, r }: Cell, total: Node | null, cells: Columns): Columns | null {
  const value = sheet.getValue(r, cells.c2)
  if (!total || (typeof value !== 'number' && typeof value !== 'string')) return null
  if (typeof value === 'number') return columnsOfTotal(total, r, cells)
  const counted = columnsOfTotal(total, r, cells, COUNTING_TEXTS)
  if (!counted) return null
  const around = { ...counted, r1: Math.max(0, r - ROWS_AROUND), r2: r + ROWS_AROUND }
  return sheet.iterValues(around).some(([, , v]) => v === value) ? counted : null
}

/**
 * Says which totals of a row leave some columns out: one, and those after it that end where it does, such as the average
 * beside the sum. Those of a part, such as Q1, are meant so.
 */
function sayColumns(total: Cell, row: readonly Cell[], cells: Columns, left: Columns): string {
  const { sheet, r } = total
  const end = left.c1 - 1
  const list = listAt(sheet, r, cells.c1)
  const alike = row.filter(
    other =>
      other.c > total.c &&
      takenBefore(other, inPlainReferences(other), cells)?.c2 === end &&
      !(list && isOfPart(sheet, list, other.c, end)),
  )
  const names = new Intl.ListFormat('en').format([total, ...alike].map(({ c }) => colToName(c)))
  const columns = alike.length > 0 ? 'columns' : 'column'
  return `The totals in ${columns} ${names} don't include ${nameOfColumns(left.c1, left.c2)}.`
}

/** Whether a formula reads a cell of its own row, alone or with others there: it is accounted for. */
const readsInRow = (formula: Cell, c: number): boolean =>
  rectsRead(formula).some(
    ({ sheet, r1, c1, r2, c2 }) => sheet === formula.sheet && r1 === formula.r && r2 === r1 && c1 <= c && c2 >= c,
  )

/**
 * Whether the record above has a number in a column, too, which its total leaves out: the column is no part of the
 * totals, as the age beside the marks.
 */
function isLeftOutAbove({ sheet, r, c }: Cell, cells: Columns): boolean {
  const total = r > 0 ? sheet.getCell(r - 1, c) : undefined
  if (!total?.f || typeof sheet.getValue(r - 1, cells.c2) !== 'number') return false
  return columnsOfTotal(total.f, r - 1, cells) !== null
}

/** Says which totals right beside some cells end before the last column of these; null when none does. */
function leftOutColumns(sheet: Sheet, cells: Rect): string | null {
  const { r1, r2, c2 } = cells
  const last = Math.min(r2, r1 + TOP_ROWS - 1)
  const beside = cellsIn(sheet, { r1, c1: c2 + 1, r2: last, c2: c2 + 1 }).filter(({ isFormula }) => isFormula)
  for (const total of beside.slice(0, MOST_BESIDE)) {
    const taken = takenBefore(total, total.f, cells)
    if (!taken) continue
    const { r } = total
    const others = cellsIn(sheet, { r1: r, c1: c2 + 2, r2: r, c2: MAX_COLS - 1 }).filter(({ isFormula }) => isFormula)
    if (others.some(other => readsInRow(other, c2)) || isLeftOutAbove(total, cells)) continue
    return sayColumns(total, others, cells, { c1: taken.c2 + 1, c2 })
  }
  return null
}

/**
 * Says which totals anywhere in the row end before a column that goes on with those that they take, as April does after
 * March: what is due may stand between. Null when none does.
 */
function leftOutOfSeries(sheet: Sheet, cells: Rect): string | null {
  const { r1, c1, r2 } = cells
  // Who types the heading last has the amounts below it.
  const last = Math.min(r2, r1 + TOP_ROWS - 1) + 1
  let list: List | null = null
  for (let r = r1; r <= last; r++) {
    if (sheet.getValue(r, cells.c2) === null) continue
    const formulas = cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).filter(({ isFormula }) => isFormula)
    // Many totals of a row may end in the same column.
    const isRead = rememberingValues((c: number) => formulas.some(other => readsInRow(other, c)))
    for (const total of formulas) {
      const taken = takenBefore(total, inPlainReferences(total), cells)
      if (!taken || isRead(taken.c2 + 1)) continue
      list ??= listAt(sheet, r, c1)
      if (!list || (r > r2 && list.r1 !== r2)) return null
      // Of several new months the first amount is typed before the others.
      const added = { c1: taken.c2 + 1, c2: cells.c2 }
      const isOpen = (c: number): boolean => c <= list!.c2 && !sheet.getCell(r, c)?.isFormula && !isRead(c)
      while (isOpen(added.c2 + 1)) added.c2++
      const end = endOfSeries(sheet, list, taken.c1, added)
      if (end !== null && !isOfPart(sheet, list, total.c, taken.c2)) {
        return sayColumns(total, formulas, cells, { ...added, c2: end })
      }
    }
  }
  return null
}

/** Whether a cell adds up others of its column, as the totals of chapters do. */
const sumsUpColumn = (cell: Cell | undefined): cell is Cell =>
  !!cell?.f &&
  cell.f.t !== 'ref' &&
  isSum(cell.f) &&
  isSingle(cell) &&
  rectsRead(cell).some(rect => rect.sheet === cell.sheet && rect.c1 === cell.c && rect.c2 === cell.c)

/** Rows below a discount in which the total may stand: the tax comes between. */
const TO_TOTAL = 3

/** Numbers between two totals that are looked at. */
const MOST_BETWEEN = 50

/** The total right above some typed numbers, the last of which stands in a row; what is calculated right above that. */
function calculatedAbove(sheet: Sheet, r: number, c: number): number | null {
  let row = r - 1
  while (row > r - MOST_BETWEEN && typeof sheet.getValue(row, c) === 'number' && !sheet.getCell(row, c)?.isFormula)
    row--
  const above = sheet.getCell(row, c)
  return (row === r - 1 ? above?.isFormula : sumsUpColumn(above)) ? row : null
}

/**
 * Says that numbers stand between two totals, of which the lower one adds up the upper one, and are in neither; or
 * that something is taken off between the parts of a total, which goes on without it.
 */
function leftOutBetween(sheet: Sheet, r: number, c: number): string | null {
  const value = sheet.getValue(r, c)
  const upper = typeof value === 'number' ? calculatedAbove(sheet, r, c) : null
  if (typeof value !== 'number' || upper === null) return null
  const isTyped = !sheet.getCell(r, c)?.isFormula
  /** The first of the rows down to this one that a total leaves out, though it reads the upper one; or null. */
  const firstLeftOut = (row: number): number | null => {
    const total = sheet.getCell(row, c)
    if (!total?.f || total.f.t === 'ref' || !isSum(total.f) || repeats(total, 1)) return null
    const rects = rectsRead(total)
    const reads = (other: number): boolean => rects.some(rect => rect.sheet === sheet && holdsCell(rect, other, c))
    if (!reads(upper) || reads(r)) return null
    let first = r
    while (!reads(first - 1)) first--
    return first
  }
  const last = value < 0 ? r + TO_TOTAL : isTyped ? r + 1 : r
  for (let row = r + 1; row <= last; row++) {
    const first = firstLeftOut(row)
    if (first === null) continue
    return `The totals in row ${row + 1} don't include ${nameOfRows(first, r)}.`
  }
  return null
}

// ---- chapters ----

/** Rows of a chapter that are looked at. */
const MOST_ITEMS = 200

/** The nearest total above or below some rows of a column. */
function totalBeside(sheet: Sheet, from: number, by: 1 | -1, c: number): Cell | null {
  for (let r = from; r >= 0 && Math.abs(r - from) < MOST_ITEMS; r += by) {
    const cell = sheet.getCell(r, c)
    if (sumsUpColumn(cell)) return cell
  }
  return null
}

/** Whether a cell is calculated from another one of its column, also through others there. */
function isMadeFrom({ sheet, r, c }: Pick<Cell, 'sheet' | 'r' | 'c'>, row: number, seen = new Set<number>()): boolean {
  if (r === row) return true
  const cell = seen.has(r) || seen.size > MOST_ITEMS ? undefined : sheet.getCell(r, c)
  seen.add(r)
  if (!cell?.f) return false
  return rectsRead(cell).some(rect => {
    if (rect.sheet !== sheet || rect.c1 > c || rect.c2 < c) return false
    if (holdsCell(rect, row, c)) return true
    const parts = Array.from({ length: Math.min(rect.r2 - rect.r1 + 1, MOST_ITEMS) }, (_, i) => rect.r1 + i)
    return parts.some(part => isMadeFrom({ sheet, r: part, c }, row, seen))
  })
}

/** Says that a chapter has a total which a sum of those beside it leaves out; null otherwise. */
function leftOutChapter(sheet: Sheet, r: number, c: number): string | null {
  const chapter = sheet.getCell(r, c)
  if (!sumsUpColumn(chapter) || sheet.wb.indexStale) return null
  const inColumn = (cell: Cell): Rect[] =>
    rectsRead(cell).filter(rect => rect.sheet === sheet && rect.c1 <= c && rect.c2 >= c)
  const own = inColumn(chapter)
  const first = Math.min(r, ...own.map(({ r1 }) => r1))
  const last = Math.max(r, ...own.map(({ r2 }) => r2))
  const leavesOut = (whole: Cell): boolean => {
    if (whole.sheet !== sheet || whole.c !== c || !sumsUpColumn(whole)) return false
    const parts = inColumn(whole)
    const isMissed = parts.every(({ r1, r2 }) => r1 > last || r2 < first)
    // The total of a chapter stands below its items, or above them.
    if (!isMissed || !parts.some(({ r1, r2 }) => [r1, r2].some(row => sumsUpColumn(sheet.getCell(row, c)))))
      return false
    // A price is calculated step by step: each sum goes on from the one before.
    return !isMadeFrom(whole, r) && !isMadeFrom(chapter, whole.r)
  }
  for (const beside of [totalBeside(sheet, first - 1, -1, c), totalBeside(sheet, last + 1, 1, c)]) {
    const readers = beside ? formulasReading(sheet, { r1: beside.r, c1: c, r2: beside.r, c2: c }) : []
    const whole = [...readers].find(leavesOut)
    if (whole) return `The totals in row ${whole.r + 1} don't include row ${r + 1}.`
  }
  return null
}

/** Columns of written cells in which totals of chapters are looked for. */
const MOST_COLUMNS = 20

function leftOutChapters(sheet: Sheet, { r1, c1, r2, c2 }: Rect): string | null {
  for (let c = c1; c <= Math.min(c2, c1 + MOST_COLUMNS - 1); c++) {
    // A chapter is copied with the blank row below it.
    const last = r1 < r2 && sheet.getValue(r2, c) === null ? r2 - 1 : r2
    const found = leftOutChapter(sheet, last, c) ?? (r1 < last ? leftOutChapter(sheet, r1, c) : null)
    if (found) return found
  }
  return null
}

/** Says which totals leave out numbers among some cells that were just written; null when none does. */
export const unsummedIn = (sheet: Sheet, cells: Rect): string | null =>
  leftOutColumns(sheet, cells) ??
  leftOutOfSeries(sheet, cells) ??
  leftOutBetween(sheet, cells.r1, cells.c1) ??
  leftOutChapters(sheet, cells)
