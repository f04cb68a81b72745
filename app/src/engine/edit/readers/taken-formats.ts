// Totals take the number format of what they add up. When hours that were times become numbers, 8.5 in place of 8:30,
// their total goes along: it would show 38.5 hours as 924:00.
import { holdsCell } from '../../core/rects.ts'
import { kindOfFormat, showsDays, showsTimes, withDecimals } from '../../format/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import type { Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { hidesDecimals } from '../../workbook/formats-of-cells.ts'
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
const hasTaken = (cell: Cell): boolean => resultFormat(cell.sheet, cell.f, cell) === formatOf(cell)

/** The format that a formula asks for instead of its own; undefined for none. */
type Renewed = (cell: Cell) => string | null | undefined

/** Gives formulas the formats that they ask for now, and totals of these after them. */
function renew(takers: Set<Cell>, isTaker: (cell: Cell) => boolean, renewed: Renewed): void {
  const done = new Set<Cell>()
  for (const taker of takers) {
    const { sheet, r, c } = taker
    const numFmt = renewed(taker)
    if (numFmt === undefined || numFmt === formatOf(taker) || done.has(taker)) continue
    done.add(taker)
    // Totals of totals come after them, also when it was their turn already.
    for (const next of [...formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })].filter(isTaker)) {
      takers.delete(next)
      takers.add(next)
    }
    sheet.wb.journal?.push({ uid: sheet.uid, r, c, numFmt: formatOf(taker) ?? null })
    sheet.wb.setStyle(sheet, r, c, { numFmt })
  }
}

/** Formulas that read some areas. */
const readersOf = (sheet: Sheet, areas: readonly Rect[], isTaker: (cell: Cell) => boolean): Set<Cell> =>
  new Set(areas.flatMap(area => [...formulasReading(sheet, area)].filter(isTaker)))

/**
 * Makes a change to some cells. Formulas elsewhere that have their number format from what formulas showed there take
 * the one that these have then.
 */
export function keepingTaken<T>(sheet: Sheet, areas: readonly Rect[], change: () => T): T {
  const isChanged = ({ sheet: own, r, c }: Cell): boolean => own === sheet && areas.some(area => holdsCell(area, r, c))
  const read = areas.filter(area => cellsIn(sheet, area).some(showsOther))
  const isTaker = (cell: Cell): boolean => showsOther(cell) && hasTaken(cell)
  const takers = readersOf(sheet, read, cell => !isChanged(cell) && isTaker(cell))
  const result = change()
  renew(takers, isTaker, cell => resultFormat(cell.sheet, cell.f, cell))
  return result
}

/**
 * Makes a change that may bring decimals into some cells. Totals that show whole amounts because all of theirs were
 * whole show the cents then, and so do totals of totals: $5 and $5.50 would be $11.
 */
export function showingCents<T>(sheet: Sheet, areas: readonly Rect[], change: () => T): T {
  const isWhole = (cell: Cell): boolean => hidesDecimals(formatOf(cell) ?? '') && hasTaken(cell)
  const takers = readersOf(sheet, areas, isWhole)
  for (const { sheet: own, r, c } of takers) {
    for (const next of formulasReading(own, { r1: r, c1: c, r2: r, c2: c })) if (isWhole(next)) takers.add(next)
  }
  const whole = new Set(takers)
  const result = change()
  const isStill = (cell: Cell): boolean => whole.has(cell) && cell.sheet.getCell(cell.r, cell.c) === cell
  renew(takers, isStill, cell => {
    const asked = isStill(cell) ? resultFormat(cell.sheet, cell.f, cell) : undefined
    return asked === undefined || (asked && hidesDecimals(asked)) ? undefined : withDecimals(formatOf(cell) ?? '')
  })
  return result
}
