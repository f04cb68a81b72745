// Totals take the number format of what they add up. When hours that were times become numbers, 8.5 in place of 8:30,
// their total goes along: it would show 38.5 hours as 924:00.
import { holdsCell } from '../../core/rects.ts'
import { kindOfFormat, showsDays, showsTimes } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import { resultFormat } from '../../workbook/result-format.ts'
import type { Sheet } from '../../workbook/sheet.ts'

const formatOf = ({ sheet, r, c }: Cell): string | undefined => sheet.getStyle(r, c).numFmt

/** Whether a formula shows a day, a time or a percentage: the same number without that format reads as another one. */
function showsOther(cell: Cell): boolean {
  if (!cell.isFormula) return false
  const format = formatOf(cell)
  return showsDays(format) || showsTimes(format) || kindOfFormat(format) === 'share'
}

/** Whether a formula has its number format from the cells that it reads. */
const hasTaken = (cell: Cell): boolean => showsOther(cell) && resultFormat(cell.sheet, cell.f, cell) === formatOf(cell)

/**
 * Makes a change to some cells. Formulas elsewhere that have their number format from what formulas showed there take
 * the one that these have then.
 */
export function keepingTaken<T>(sheet: Sheet, areas: readonly Rect[], change: () => T): T {
  const isChanged = ({ sheet: own, r, c }: Cell): boolean => own === sheet && areas.some(area => holdsCell(area, r, c))
  const read = areas.filter(area => cellsIn(sheet, area).some(showsOther))
  const takers = new Set(
    read.flatMap(area => [...formulasReading(sheet, area)].filter(cell => !isChanged(cell) && hasTaken(cell))),
  )
  const result = change()
  const done = new Set<Cell>()
  for (const taker of takers) {
    const { sheet: own, r, c } = taker
    const numFmt = resultFormat(own, taker.f, taker)
    if (numFmt === formatOf(taker) || done.has(taker)) continue
    done.add(taker)
    // Totals of totals come after them, also when it was their turn already.
    for (const next of [...formulasReading(own, { r1: r, c1: c, r2: r, c2: c })].filter(hasTaken)) {
      takers.delete(next)
      takers.add(next)
    }
    own.wb.journal?.push({ uid: own.uid, r, c, numFmt: formatOf(taker) ?? null })
    own.wb.setStyle(own, r, c, { numFmt })
  }
  return result
}
