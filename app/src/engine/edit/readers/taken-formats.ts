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

const readersOfCell = ({ sheet, r, c }: Cell): Set<Cell> => formulasReading(sheet, { r1: r, c1: c, r2: r, c2: c })

/** Gives a formula another format, which undo takes back. */
function setFormat(cell: Cell, numFmt: string | null): void {
  const { sheet, r, c } = cell
  sheet.wb.journal?.push({ uid: sheet.uid, r, c, numFmt: formatOf(cell) ?? null })
  sheet.wb.setStyle(sheet, r, c, { numFmt })
}

/** Gives formulas the formats that they ask for now, and totals of these after them. */
function renew(takers: Set<Cell>, isTaker: (cell: Cell) => boolean): void {
  const done = new Set<Cell>()
  for (const taker of takers) {
    const numFmt = resultFormat(taker.sheet, taker.f, taker)
    if (numFmt === formatOf(taker) || done.has(taker)) continue
    done.add(taker)
    // Totals of totals come after them, also when it was their turn already.
    for (const next of [...readersOfCell(taker)].filter(isTaker)) {
      takers.delete(next)
      takers.add(next)
    }
    setFormat(taker, numFmt)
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
  renew(takers, isTaker)
  return result
}

/**
 * Makes a change that may bring decimals into some cells. Totals that show whole amounts because all of theirs were
 * whole show the cents then, and so do totals of totals: $5 and $5.50 would be $11.
 */
export function showingCents<T>(sheet: Sheet, areas: readonly Rect[], change: () => T): T {
  const isWhole = (cell: Cell): boolean => hidesDecimals(formatOf(cell) ?? '') && hasTaken(cell)
  const readers = readersOf(sheet, areas, isWhole)
  const takers = new Set(readers)
  for (const taker of takers) for (const next of readersOfCell(taker)) if (isWhole(next)) takers.add(next)
  const result = change()
  const asksForCents = (cell: Cell): boolean =>
    cell.sheet.getCell(cell.r, cell.c) === cell && !hidesDecimals(resultFormat(cell.sheet, cell.f, cell) ?? '')
  // Many are asked before any of them changes: what is known of the columns that they read is found once then.
  for (let asked = readers; asked.size > 0; ) {
    const changing = [...asked].filter(asksForCents)
    for (const cell of changing) {
      takers.delete(cell)
      setFormat(cell, withDecimals(formatOf(cell) ?? ''))
    }
    asked = new Set(changing.flatMap(cell => [...readersOfCell(cell)].filter(next => takers.has(next))))
  }
  return result
}
