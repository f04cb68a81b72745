// Formulas that people filled right beside a report, one for each item: a margin, a share, a running total. They go on
// beside the rows that the report has now, what stands beside its total goes along with that, and what reads all of
// them reads these. Nothing else that was typed is written over or taken away.
import { numbersFrom } from '../../core/numbers.ts'
import { contains, overlaps } from '../../core/rects.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { moveContents, wipe } from '../../edit/blocks/index.ts'
import { asIn, formulaIn, refsOf, rowRead, writeFormula } from '../../edit/lists/shared-formulas.ts'
import type { Rect } from '../../types.ts'
import { Growth, growReaders } from '../../workbook/growing.ts'
import { formulasReading, rectsRead } from '../../workbook/indexing.ts'
import type { Pivot } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ReportLines } from './report-lines.ts'

/** Such formulas, where a report is about to be laid out again. */
export interface FormulasBeside {
  /** Their columns, in the rows of the items that it has so far. */
  readonly filled: Rect
  /** The fewest rows that still tell what the others calculate. */
  readonly least: number
  readonly hasTotal: boolean
  /** All cells that change, with those beside the total. */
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

/** The formulas beside a report that is about to cover `out`; null without any. */
export function formulasBeside(sheet: Sheet, pivot: Pivot, out: Rect): FormulasBeside | null {
  const { out: was, rows, stale, beside = 0 } = pivot
  if (!was || stale || rows.length === 0) return null
  const c1 = was.c2 + 1
  if (![was.r2 - 1, was.r2].some(r => sheet.getCell(r, c1)?.isFormula)) return null
  const { first, last } = new ReportLines(sheet, pivot).rows
  if (first > last) return null
  let [c2, least] = [was.c2, 1]
  for (let c = c1; ; c++) {
    const own = leastRows(sheet, c, first, last)
    // Beside a single item there may be formulas that are about this one alone.
    const isAboutAll = last > first || c < c1 + beside || isLikeAbove(sheet, last + 1, c)
    if (own === null || !isAboutAll) break
    least = Math.max(least, own)
    c2 = c
  }
  if (c2 < c1) return null
  const area = { r1: first, c1, r2: Math.max(was.r2, out.r2), c2 }
  return { filled: { r1: first, c1, r2: last, c2 }, least, hasTotal: was.r2 > last, area }
}

/** Whether cells below the formulas keep these from going on: other data, or formulas that have room for more rows. */
function isHeld(sheet: Sheet, { filled: { c1, c2, r2 }, hasTotal }: FormulasBeside, end: number): boolean {
  const below = r2 + Number(hasTotal) + 1
  const isInWay = end >= below && areaProblem(sheet, { r1: below, c1, r2: end, c2 }, null, true) !== null
  return isInWay || numbersFrom(c1, c2).some(c => isLikeAbove(sheet, below, c))
}

/** Whether anything else reads some of these cells, and not all that are filled. */
function isReadApart(sheet: Sheet, { filled, area }: FormulasBeside, cells: Rect): boolean {
  const others = [...formulasReading(sheet, cells)].filter(
    ({ sheet: own, r, c }) => own !== sheet || !overlaps(area, { r1: r, c1: c, r2: r, c2: c }),
  )
  return others.some(cell =>
    rectsRead(cell).some(
      read =>
        read.sheet === sheet && overlaps(read, cells) && !contains({ ...read, c1: filled.c1, c2: filled.c2 }, filled),
    ),
  )
}

/** Has them go on beside the rows that the report shows now. The caller recalculates. */
export function continueBeside(sheet: Sheet, beside: FormulasBeside, pivot: Pivot): void {
  const { filled, least, hasTotal } = beside
  const { r1, c1, r2, c2 } = filled
  const { first, last } = new ReportLines(sheet, pivot).rows
  const out = pivot.out!
  const isAlike = first === r1 && out.c2 + 1 === c1 && hasTotal === out.r2 > last
  if (!isAlike || last === r2 || last < r1 + least - 1 || isHeld(sheet, beside, out.r2)) return
  const gone = { r1: last + 1, c1, r2, c2 }
  if (last < r2 && isReadApart(sheet, beside, gone)) return
  const columns = numbersFrom(c1, c2).map(c => ({ c, isInTotal: hasTotal && isLikeAbove(sheet, r2 + 1, c) }))
  if (last < r2) wipe(sheet, gone)
  if (hasTotal) moveContents(sheet, { r1: r2 + 1, c1, r2: r2 + 1, c2 }, last - r2, 0)
  growReaders(new Growth(sheet, filled, { r1, r2: last }, { top: r1, hasTotals: hasTotal, isRenewed: true }))
  const example = Math.min(r2, last)
  for (const { c, isInTotal } of columns) {
    const known = { r: example, tree: formulaIn(sheet, example, c)! }
    const { style } = sheet.getCell(example, c)!
    for (const r of numbersFrom(r2 + 1, last)) {
      if (style) sheet.wb.setStyleObj(sheet, r, c, style)
      writeFormula(sheet, r, c, asIn(known, r))
    }
    if (isInTotal) writeFormula(sheet, last + 1, c, asIn(known, last + 1))
  }
  pivot.beside = c2 - c1 + 1
}
