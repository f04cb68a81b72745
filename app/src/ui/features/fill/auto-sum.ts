// AutoSum: a total of the numbers next to the active cell, ready to be confirmed, or totals below or beside
// the selected ones.

import { lowerBound } from '../../../engine/core/filled-rows.ts'
import { addr, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { isDateFormat } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { adoptFormat } from '../../../engine/workbook/result-format.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { isOneCell } from '../lists/data-area.ts'

const isNumber = (sheet: Sheet, r: number, c: number): boolean =>
  r >= 0 && c >= 0 && typeof sheet.getValue(r, c) === 'number'

const refTo = ({ r1, c1, r2, c2 }: Rect): string => `${addr(r1, c1)}:${addr(r2, c2)}`

/** Whether a cell holds a year, and the next one in its row (or column) the year before or after. */
function isYearInSeries(sheet: Sheet, r: number, c: number, inRow: boolean): boolean {
  const year = sheet.getValue(r, c)
  if (typeof year !== 'number' || !Number.isInteger(year) || year < 1900 || year > 2100) return false
  return [-1, 1].some(step => {
    const [r2, c2] = inRow ? [r, c + step] : [r + step, c]
    return isNumber(sheet, r2, c2) && Math.abs(Number(sheet.getValue(r2, c2)) - year) === 1
  })
}

/** Whether the first of some numbers only says what the others are: a date above or before amounts, or one of several years. */
function isHeading(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  if (r1 === r2 && c1 === c2) return false
  const isColumn = c1 === c2
  const [r, c] = isColumn ? [r1 + 1, c1] : [r1, c1 + 1]
  const isDate = (r: number, c: number): boolean => isDateFormat(sheet.getStyle(r, c).numFmt)
  if (isDate(r1, c1)) return !isDate(r, c)
  return isYearInSeries(sheet, r1, c1, isColumn) && !isYearInSeries(sheet, r, c, isColumn)
}

/** The nearest numbers above a cell, when nothing else stands between. */
function numbersAbove(sheet: Sheet, r: number, c: number): Rect | null {
  const filled = sheet.filled().column(c)
  const above = filled[lowerBound(filled, r) - 1] ?? -1
  if (!isNumber(sheet, above, c)) return null
  let top = above
  while (isNumber(sheet, top - 1, c)) top--
  const run = { r1: top, c1: c, r2: above, c2: c }
  return isHeading(sheet, run) ? { ...run, r1: top + 1 } : run
}

/** The numbers directly to the left of a cell. */
function numbersLeft(sheet: Sheet, r: number, c: number): Rect | null {
  if (!isNumber(sheet, r, c - 1)) return null
  let left = c - 1
  while (isNumber(sheet, r, left - 1)) left--
  const run = { r1: r, c1: left, r2: r, c2: c - 1 }
  return isHeading(sheet, run) ? { ...run, c1: left + 1 } : run
}

/** Opens an edit with a total, its reference selected so that pointing at cells replaces it. */
function propose(app: App, name: string): void {
  const { editor, sheet, sel } = app
  const { r, c } = sel.active
  const numbers = numbersAbove(sheet, r, c) ?? numbersLeft(sheet, r, c)
  const reference = numbers ? app.typedReference(refTo(numbers), sel.active) : ''
  if (!editor.begin({ initial: `=${name}(${reference})` })) return
  const start = name.length + 2
  editor.input.setSelectionRange(start, start + reference.length)
}

/** A total, and the cell that it goes into. */
interface Total {
  r: number
  c: number
  of: Rect
}

/** Totals for a blank row below numbers, or for a blank column to their right: one in each cell that has some. */
function totalsInBlanks(sheet: Sheet, area: Rect): Total[] {
  const { r1, c1, r2, c2 } = area
  if ((r1 !== r2 && c1 !== c2) || sheet.iterValues(area).length > 0) return []
  const numbers = r1 === r2 ? numbersAbove : numbersLeft
  const totals: Total[] = []
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const of = numbers(sheet, r, c)
      if (of) totals.push({ r, c, of })
    }
  }
  return totals
}

/**
 * Totals of a block: of a single row in its blank last cell or beside it, else of each column in the blank last row or
 * below.
 */
export function totalsOf(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Total[] {
  if (r1 === r2) {
    const end = c2 > c1 && sheet.getValue(r1, c2) === null ? c2 : c2 + 1
    return [{ r: r1, c: end, of: { r1, c1, r2, c2: end - 1 } }]
  }
  const hasRoom = sheet.iterValues({ r1: r2, c1, r2, c2 }).length === 0
  const last = hasRoom ? r2 - 1 : r2
  return Array.from({ length: c2 - c1 + 1 }, (_, i) => ({
    r: last + 1,
    c: c1 + i,
    of: { r1, c1: c1 + i, r2: last, c2: c1 + i },
  }))
}

const operations = {
  /** Adds up the numbers beside the active cell, or the selected ones; or another function of one range. */
  async autoSum(this: App, name = 'SUM'): Promise<void> {
    if (!this.editor.commit()) return
    const { sheet, wb } = this
    if (isOneCell(this)) {
      propose(this, name)
      return
    }
    const range = this.clipRange(this.range)
    const inBlanks = totalsInBlanks(sheet, range)
    const totals = inBlanks.length > 0 ? inBlanks : totalsOf(sheet, range)
    const [first, last] = [totals[0]!, totals.at(-1)!]
    if (first.r >= MAX_ROWS || first.c >= MAX_COLS) return
    const area = { r1: first.r, c1: first.c, r2: last.r, c2: last.c }
    if (sheet.iterValues(area).length > 0 && !(await this.dialogs.confirm(OCCUPIED))) return
    // The workbook may have been replaced while the question stood.
    if (this.wb !== wb || this.sheet !== sheet) return
    const added = this.act(
      'AutoSum',
      { type: 'cells', sheet, rects: [area] },
      () => {
        for (const { r, c, of } of totals) {
          wb.setInput(sheet, r, c, `=${name}(${refTo(of)})`, { recalc: false })
          adoptFormat(sheet, r, c)
        }
      },
      () => void this.autoSum(name),
    )
    if (added) this.tellOthersLeft()
  },
}
type AutoSum = typeof operations
declare module '../../app.ts' {
  interface App extends AutoSum {}
}

export function installAutoSum(app: typeof App): void {
  extend(app, operations)
}
