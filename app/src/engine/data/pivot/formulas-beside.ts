// Formulas that people filled right beside a report, one for each item: a margin, a share, a running total. They go on
// beside the rows that the report has now, what stands beside its total goes along with that, and what reads all of
// them reads these. Nothing else that was typed is written over or taken away.
import { numbersFrom } from '../../core/numbers.ts'
import { areaOf, holdsCell, joined, movedBy, overlaps, rectAround, without } from '../../core/rects.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { moveContents, writeValues } from '../../edit/blocks/index.ts'
import { sidesOf, typedBeside } from '../../edit/lists/entries-beside.ts'
import { asIn, formulaIn, refsOf, rowRead, writeFormula } from '../../edit/lists/shared-formulas.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { Growth, growReaders } from '../../workbook/growing.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import { type FilledBeside, type Pivot, shownRects } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { itemRows, ReportLines } from './report-lines.ts'

interface ColumnBeside extends FilledBeside {
  /** The fewest rows that still tell what the others calculate. */
  readonly least: number
  /** The last row with its formula, which may be that of the total. */
  readonly end: number
}

/** Such formulas, where a report is about to be laid out again. */
export interface FormulasBeside {
  readonly columns: readonly ColumnBeside[]
  /** The first row of the report's headings: those of the columns stand beside them. */
  readonly head: number
  /** All cells that may change, with those beside the total. */
  readonly area: Rect
}

/** Whether a column has the same formula in some rows. */
function isFilled(sheet: Sheet, c: number, first: number, last: number): boolean {
  const tree = formulaIn(sheet, first, c)
  if (!tree) return false
  for (let r = first + 1; r <= last; r++) if (!sheet.getCell(r, c)?.formula?.isAt(first, tree)) return false
  return true
}
/**
 * The fewest rows of a column that tell what all calculate; null when these don't share a formula. The first one may
 * begin otherwise: it has no month before it. A single one must be about its row.
 */
function leastRows(sheet: Sheet, c: number, first: number, last: number): number | null {
  const tree = formulaIn(sheet, last, c)
  if (tree && refsOf(tree).some(ref => rowRead(ref) === last) && isFilled(sheet, c, first, last)) return 1
  return last - first > 1 && isFilled(sheet, c, first + 1, last) ? 3 : null
}

const isLikeAbove = (sheet: Sheet, r: number, c: number): boolean => {
  const above = formulaIn(sheet, r - 1, c)
  return above !== null && sheet.getCell(r, c)?.formula?.isAt(r - 1, above) === true
}

/**
 * A column that is filled as one that goes along; null for others. Where its formulas go on below the total it has room
 * for more rows already. A formula beside a single item may be about this one alone, unless it `isKnown`.
 */
function goingAlong(sheet: Sheet, column: FilledBeside, isKnown: boolean): ColumnBeside | null {
  const { c1, r1, r2, hasTotal } = column
  const least = leastRows(sheet, c1, r1, r2)
  const end = isLikeAbove(sheet, r2 + 1, c1) ? r2 + 1 : r2
  const isAboutAll = r2 > r1 || isKnown || end > r2
  const hasRoom = hasTotal ? isLikeAbove(sheet, r2 + 2, c1) : end > r2
  return least === null || !isAboutAll || hasRoom ? null : { ...column, least, end }
}

/** Whether a column names something else in each row: formulas beside it are about that, and not about the report. */
function hasLabels(sheet: Sheet, c: number, first: number, last: number): boolean {
  const texts = numbersFrom(first, last).map(r => (sheet.getCell(r, c)?.isFormula ? null : sheet.getValue(r, c)))
  return texts.length > 1 && texts.every(text => typeof text === 'string') && new Set(texts).size === texts.length
}

/** The columns right beside a report that hold something, up to the first blank one or another table. */
const columnsBeside = (sheet: Sheet, out: Rect): number[] =>
  sidesOf(sheet, out, area => !overlaps(area, out))
    .filter(({ c1 }) => c1 > out.c2)
    .flatMap(({ c1, c2 }) => numbersFrom(c1, c2))

/** The formulas beside a report that is about to cover `out`; null without any. Remarks may stand among them. */
export function formulasBeside(sheet: Sheet, pivot: Pivot, out: Rect): FormulasBeside | null {
  const { out: was, stale, beside = [] } = pivot
  if (!was) return null
  const touching = columnsBeside(sheet, was)
  const isCalculated = touching.some(c => [was.r2 - 1, was.r2].some(r => sheet.getCell(r, c)?.isFormula))
  if (!isCalculated && beside.length === 0) return null
  // While the report shows less, or something else, they are where they were.
  const columns = beside.flatMap(column => goingAlong(sheet, column, true) ?? [])
  const rows = stale ? null : itemRows(sheet, pivot)
  for (const c of rows ? touching : []) {
    if (columns.some(({ c1 }) => c1 === c)) continue
    if (hasLabels(sheet, c, rows!.r1, rows!.r2)) break
    const column = goingAlong(sheet, { ...rows!, c1: c, c2: c, hasTotal: was.r2 > rows!.r2 }, false)
    if (column) columns.push(column)
  }
  if (columns.length === 0) return null
  const { c1, r2, c2 } = rectAround(columns)
  const head = shownRects(pivot).at(-1)!.r1
  return { columns, head, area: { r1: Math.min(head, out.r1), c1, r2: Math.max(r2, was.r2, out.r2) + 1, c2 } }
}

/** A column with its heading and what stands beside the total. */
const wholeOf = ({ c1, r2, c2, hasTotal }: ColumnBeside, head: number): Rect => ({
  r1: head,
  c1,
  r2: hasTotal ? r2 + 1 : r2,
  c2,
})

/**
 * How many rows further down a report has its first item now, as a filter above it has it move; 0 where the formulas
 * have no room to go along.
 */
export function rowsDown(sheet: Sheet, { columns, head }: FormulasBeside, pivot: Pivot): number {
  const { r1 = -1 } = itemRows(sheet, pivot) ?? {}
  const by = r1 - columns[0]!.r1
  const isFree = (column: ColumnBeside): boolean => {
    const whole = wholeOf(column, head)
    const parts = without(movedBy(whole, by, 0), whole)
    return column.c1 > pivot.out!.c2 && parts.every(part => !areaProblem(sheet, part, null, true))
  }
  return r1 >= 0 && columns.every(column => column.r1 + by === r1 && isFree(column)) ? by : 0
}

/** Has the formulas go along with a report by some rows. They read the cells beside which they come to stand. */
export function moveBeside(sheet: Sheet, { columns, head, area }: FormulasBeside, by: number): FormulasBeside {
  for (const column of columns) moveContents(sheet, wholeOf(column, head), by, 0)
  const moved = columns.map(column => ({ ...column, ...movedBy(column, by, 0), end: column.end + by }))
  return { columns: moved, head: head + by, area }
}

/** The column of such formulas that has a cell; they are about the row beside which they stand, whatever it shows. */
export const columnOf = ({ columns }: FormulasBeside, { r, c }: Pick<Cell, 'r' | 'c'>): FilledBeside | undefined =>
  columns.find(({ r1, c1, end }) => c === c1 && r >= r1 && r <= end)

/** Has them go on beside the rows that the report shows now. The caller recalculates. */
export function continueBeside(sheet: Sheet, { columns }: FormulasBeside, pivot: Pivot): void {
  const out = pivot.out!
  const rows = itemRows(sheet, pivot)
  /** The last row of a column that can go along; else the one that it has. */
  const endOf = ({ r1, r2, c1, hasTotal, least }: ColumnBeside): number => {
    if (rows?.r1 !== r1 || rows.r2 - r1 + 1 < least) return r2
    const below = { r1: r2 + (hasTotal ? 2 : 1), c1, r2: rows.r2 + (hasTotal ? 1 : 0), c2: c1 }
    return below.r1 <= below.r2 && areaProblem(sheet, below, null, true) ? r2 : rows.r2
  }
  const free = columns.filter(({ c1 }) => c1 > out.c2)
  const groups = Map.groupBy(free, column => [column.r1, column.r2, column.hasTotal, endOf(column)].join())
  pivot.beside = [...groups.values()].flatMap(alike => {
    const { hasTotal = false } = alike[0]!
    const end = endOf(alike[0]!)
    return joined(alike).flatMap(filled => {
      const r2 = end === filled.r2 || follow(sheet, filled, end, hasTotal) ? end : filled.r2
      return numbersFrom(filled.c1, filled.c2).map(c => ({ r1: filled.r1, c1: c, r2, c2: c, hasTotal }))
    })
  })
}

/** Whether anything else reads some cells of the formulas, and not all of these. */
function isReadApart(sheet: Sheet, filled: Rect, cells: Rect): boolean {
  const own = { ...filled, r2: filled.r2 + 1 }
  const isAll = (read: Rect): boolean => read.r1 <= filled.r1 && read.r2 >= filled.r2
  return [...formulasReading(sheet, cells)].some(
    cell =>
      !(cell.sheet === sheet && holdsCell(own, cell.r, cell.c)) &&
      rectsRead(cell).some(read => read.sheet === sheet && overlaps(read, cells) && !isAll(read)),
  )
}

/**
 * Has the formulas of some columns end with another row, and what stands beside the total go there; false where they
 * have to stay.
 */
function follow(sheet: Sheet, filled: Rect, end: number, hasTotal: boolean): boolean {
  const { r1, c1, r2, c2 } = filled
  const gone = { r1: end + 1, c1, r2, c2 }
  if (end < r2 && isReadApart(sheet, filled, gone)) return false
  const columns = numbersFrom(c1, c2).map(c => ({ c, isInTotal: hasTotal && isLikeAbove(sheet, r2 + 1, c) }))
  // Their formats stay for those that come back.
  if (end < r2) writeValues(sheet, { r: gone.r1, c: c1 }, c2 - c1 + 1, new Array<null>(areaOf(gone)).fill(null))
  if (hasTotal) moveContents(sheet, { r1: r2 + 1, c1, r2: r2 + 1, c2 }, end - r2, 0)
  growReaders(new Growth(sheet, filled, { r1, r2: end }, { top: r1, hasTotals: hasTotal, isRenewed: true }))
  const example = Math.min(r2, end)
  for (const { c, isInTotal } of columns) {
    const known = { r: example, tree: formulaIn(sheet, example, c)! }
    const { style } = sheet.getCell(example, c)!
    for (const r of numbersFrom(r2 + 1, end)) {
      if (style && !sheet.getCell(r, c)?.style) sheet.wb.setStyleObj(sheet, r, c, style)
      writeFormula(sheet, r, c, asIn(known, r))
    }
    if (isInTotal) writeFormula(sheet, end + 1, c, asIn(known, end + 1))
  }
  return true
}

/**
 * Notes what was typed right beside the rows of a report. Once this was laid out again, the answer tells how many of
 * these entries stand beside another row then, or beside none: they stay in their cells.
 */
export function noteRemarks(sheet: Sheet, pivot: Pivot): () => number {
  // Headings of their columns stay where they are.
  const { r1 = Infinity } = itemRows(sheet, pivot) ?? {}
  const typed = pivot.out ? typedBeside(sheet, pivot.out).filter(({ r }) => r >= r1) : []
  if (typed.length === 0) return () => 0
  const rowsNow = () => new ReportLines(sheet, pivot).rows.keys
  const keys = rowsNow()
  const noted = typed.map(({ r, c }) => ({ r, c, key: keys[r] }))
  return () => {
    const now = rowsNow()
    return noted.filter(({ r, c, key }) => sheet.getCell(r, c)?.hasInput && now[r] !== key).length
  }
}
