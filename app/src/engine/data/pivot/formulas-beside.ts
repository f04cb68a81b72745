// Formulas that people filled right beside a report, one for each item: a margin, a share, a running total. They go on
// beside the rows that the report has now, what stands beside its total goes along with that, and what reads all of
// them reads these. Nothing else that was typed is written over or taken away.
import { MAX_COLS } from '../../core/index.ts'
import { numbersFrom } from '../../core/numbers.ts'
import { holdsCell, joined, overlaps } from '../../core/rects.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { moveContents, wipe } from '../../edit/blocks/index.ts'
import { asIn, formulaIn, refsOf, rowRead, writeFormula } from '../../edit/lists/shared-formulas.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { Growth, growReaders } from '../../workbook/growing.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import type { Pivot } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type Lines, ReportLines } from './report-lines.ts'

/** Such formulas, where a report is about to be laid out again. */
export interface FormulasBeside {
  /** The rows of the items that it has so far. */
  readonly first: number
  readonly last: number
  readonly hasTotal: boolean
  /** Their columns, each with the fewest rows that still tell what the others calculate. */
  readonly columns: ReadonlyMap<number, number>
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

/** Whether a column names something else in each row: formulas beside it are about that, and not about the report. */
function hasLabels(sheet: Sheet, c: number, first: number, last: number): boolean {
  const texts = numbersFrom(first, last).map(r => (sheet.getCell(r, c)?.isFormula ? null : sheet.getValue(r, c)))
  return texts.every(text => typeof text === 'string') && new Set(texts).size === texts.length
}

/** The columns right beside a report that hold something, up to the first blank one. */
function columnsBeside(sheet: Sheet, out: Rect): number[] {
  const c1 = out.c2 + 1
  const filled = sheet.filled().columnsIn({ ...out, c1, c2: MAX_COLS - 1 })
  const end = filled.findIndex((c, i) => c !== c1 + i)
  return end < 0 ? filled : filled.slice(0, end)
}

/** The formulas beside a report that is about to cover `out`; null without any. Remarks may stand among them. */
export function formulasBeside(sheet: Sheet, pivot: Pivot, out: Rect): FormulasBeside | null {
  const { out: was, rows, stale, beside = [] } = pivot
  if (!was || stale || rows.length === 0) return null
  const c1 = was.c2 + 1
  const touching = columnsBeside(sheet, was)
  if (!touching.some(c => [was.r2 - 1, was.r2].some(r => sheet.getCell(r, c)?.isFormula))) return null
  const { first, last } = new ReportLines(sheet, pivot).rows
  const columns = new Map<number, number>()
  for (const c of first <= last ? touching : []) {
    if (last > first && hasLabels(sheet, c, first, last)) break
    const least = leastRows(sheet, c, first, last)
    // Beside a single item there may be formulas that are about this one alone.
    const isAboutAll = last > first || beside.includes(c - c1) || isLikeAbove(sheet, last + 1, c)
    if (least !== null && isAboutAll) columns.set(c, least)
  }
  if (columns.size === 0) return null
  const area = { r1: first, c1, r2: Math.max(was.r2, out.r2), c2: Math.max(...columns.keys()) }
  return { first, last, hasTotal: was.r2 > last, columns, area }
}

/** Whether a formula is about the row beside which it stands, whatever the report shows there. */
export const isBeside = ({ first, last, columns }: FormulasBeside, { r, c }: Pick<Cell, 'r' | 'c'>): boolean =>
  columns.has(c) && r >= first && r <= last

/** Has them go on beside the rows that the report shows now. The caller recalculates. */
export function continueBeside(sheet: Sheet, beside: FormulasBeside, pivot: Pivot): void {
  const { first, last, hasTotal, columns, area } = beside
  const out = pivot.out!
  const now = new ReportLines(sheet, pivot).rows
  const isAlike = now.first === first && out.c2 + 1 === area.c1 && hasTotal === out.r2 > now.last
  if (!isAlike || now.last === last) return
  const below = last + Number(hasTotal) + 1
  /** Whether other data stands below a column, or it has room for more rows already. */
  const isHeld = (c: number): boolean =>
    isLikeAbove(sheet, below, c) ||
    (out.r2 >= below && areaProblem(sheet, { r1: below, c1: c, r2: out.r2, c2: c }, null, true) !== null)
  const going = [...columns].flatMap(([c, least]) => (now.last - first + 1 < least || isHeld(c) ? [] : c))
  for (const { c1, c2 } of joined(going.map(c => ({ r1: first, c1: c, r2: last, c2: c })))) {
    follow(sheet, { r1: first, c1, r2: last, c2 }, now.last, hasTotal)
  }
  pivot.beside = going.map(c => c - area.c1)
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

/** Has the formulas of some columns end with another row, and what stands beside the total go there. */
function follow(sheet: Sheet, filled: Rect, end: number, hasTotal: boolean): void {
  const { r1, c1, r2, c2 } = filled
  const gone = { r1: end + 1, c1, r2, c2 }
  if (end < r2 && isReadApart(sheet, filled, gone)) return
  const columns = numbersFrom(c1, c2).map(c => ({ c, isInTotal: hasTotal && isLikeAbove(sheet, r2 + 1, c) }))
  if (end < r2) wipe(sheet, gone)
  if (hasTotal) moveContents(sheet, { r1: r2 + 1, c1, r2: r2 + 1, c2 }, end - r2, 0)
  growReaders(new Growth(sheet, filled, { r1, r2: end }, { top: r1, hasTotals: hasTotal, isRenewed: true }))
  const example = Math.min(r2, end)
  for (const { c, isInTotal } of columns) {
    const known = { r: example, tree: formulaIn(sheet, example, c)! }
    const { style } = sheet.getCell(example, c)!
    for (const r of numbersFrom(r2 + 1, end)) {
      if (style) sheet.wb.setStyleObj(sheet, r, c, style)
      writeFormula(sheet, r, c, asIn(known, r))
    }
    if (isInTotal) writeFormula(sheet, end + 1, c, asIn(known, end + 1))
  }
}

/**
 * Notes what was typed right beside the rows of a report. Once this was laid out again, the answer tells how many of
 * these entries stand beside another row then, or beside none: they stay in their cells.
 */
export function noteRemarks(sheet: Sheet, pivot: Pivot): () => number {
  const { out } = pivot
  const columns = out ? columnsBeside(sheet, out) : []
  if (!out || columns.length === 0) return () => 0
  const rowsNow = (): Lines => new ReportLines(sheet, pivot).rows
  const { keys, first } = rowsNow()
  if (first > out.r2) return () => 0
  const remarks = cellsIn(sheet, { r1: first, c1: columns[0]!, r2: out.r2, c2: columns.at(-1)! }).filter(
    cell => cell.hasInput && !cell.isFormula,
  )
  const noted = remarks.map(({ r, c }) => ({ r, c, key: keys[r] }))
  return () => {
    const now = noted.length > 0 ? rowsNow().keys : []
    return noted.filter(({ r, c, key }) => sheet.getCell(r, c)?.hasInput && now[r] !== key).length
  }
}
