// A list that is pasted or filled over a shorter one goes on over its totals. What reads them reads a record then, so a
// notice says so.
import { isSum, isTotalRow, totalsAmong } from '../../../engine/edit/lists/totals.ts'
import { someNode } from '../../../engine/parser/index.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { rectsRead } from '../../../engine/workbook/indexing.ts'
import { currentRegion } from '../../../engine/workbook/region.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { toastOfChange } from '../../widgets/index.ts'

const holdsNumber = (sheet: Sheet, { c1, c2 }: Rect, r: number): boolean =>
  sheet.iterValues({ r1: r, c1, r2: r, c2 }).some(([, , value]) => typeof value === 'number')

/** Whether a row of an area holds a record. Who copies a whole column has another total there. */
const holdsRecord = (sheet: Sheet, area: Rect, r: number): boolean =>
  holdsNumber(sheet, area, r) && !cellsIn(sheet, { ...area, r1: r, r2: r }).some(({ isFormula }) => isFormula)

/**
 * Whether a row of an area holds nothing but figures, and its name stands left of them: a total of last year is written
 * beside the one of this year.
 */
function isNamedBeside(sheet: Sheet, area: Rect, r: number): boolean {
  const holdsText = (c1: number, c2: number): boolean =>
    sheet.iterValues({ r1: r, c1, r2: r, c2 }).some(([, , value]) => typeof value === 'string')
  return area.c1 > 0 && holdsText(0, area.c1 - 1) && !holdsText(area.c1, area.c2)
}

/** What gives the same of two totals as the total of its own column: the sum of products is another one than theirs. */
const OF_TOTALS: ReadonlySet<string> = new Set(['+', '-', '/'])

/** Whether a formula compares totals of other sheets, as =Actual!B6-Plan!B6 does. */
function comparesTotals(cell: Cell): boolean {
  if (!cell.f || someNode(cell.f, node => node.t === 'fn' || (node.t === 'bin' && !OF_TOTALS.has(node.op))))
    return false
  const read = rectsRead(cell)
  return (
    read.length > 0 &&
    read.every(({ sheet, r1, c1, r2, c2 }) => {
      const total = sheet.getCell(r1, c1)?.f
      return sheet !== cell.sheet && r1 === r2 && c1 === c2 && !!total && total.t !== 'ref' && isSum(total)
    })
  )
}

/** Whether the formulas in a row of an area all compare totals of other sheets. */
function areCompared(sheet: Sheet, area: Rect, r: number): boolean {
  const formulas = cellsIn(sheet, { ...area, r1: r, r2: r }).filter(({ isFormula }) => isFormula)
  return formulas.length > 0 && formulas.every(comparesTotals)
}

/**
 * The totals in the rows of an area whose sums stand in other columns of its list, as those of amounts do that are
 * calculated from what is typed. The area holds no more than their label.
 */
function totalsBeside(sheet: Sheet, area: Rect): number[] {
  const list = currentRegion(sheet, area.r1, area.c1)
  if (!list || (list.c1 >= area.c1 && list.c2 <= area.c2)) return []
  const rows = { ...area, c1: Math.min(area.c1, list.c1), c2: Math.max(area.c2, list.c2) }
  return totalsAmong(sheet, rows).filter(r => r > area.r1 && !holdsNumber(sheet, area, r))
}

/**
 * Notes the totals in an area. Who begins on a row of totals means to replace it, unless its first cell there is blank,
 * as beside a sum right below its list. Once the area is written to, call what this returns: it tells which totals are
 * gone, unless what was written ends in totals of its own, or stand between its records now.
 */
export function noteTotals(app: App, sheet: Sheet, area: Rect): () => void {
  const { r1, c1 } = area
  const isBesideTotal = sheet.getValue(r1, c1) === null && isTotalRow(sheet, r1, area)
  const totals = [...(isBesideTotal ? [r1] : []), ...totalsAmong(sheet, area).filter(r => r > r1)]
  const beside = totals.length > 0 ? [] : totalsBeside(sheet, area)
  const rowOf = (r: number): string => (app.inGroup ? `row ${r + 1} of "${sheet.name}"` : `row ${r + 1}`)
  return () => {
    const passed = beside.find(r => holdsRecord(sheet, area, r) && !isNamedBeside(sheet, area, r))
    const isGone = totals.length > 0 && totalsAmong(sheet, area).length === 0 && !isTotalRow(sheet, area.r2, area)
    const replaced = isGone ? totals.find(r => !areCompared(sheet, area, r)) : undefined
    const r = passed ?? replaced
    if (r === undefined) return
    const what = passed === undefined ? 'were replaced' : 'stand between records now'
    const text = `The totals in ${rowOf(r)} ${what}. To keep them right, undo this and insert rows above them first.`
    toastOfChange(text, 12_000)
  }
}
