// AutoSum: a total of the numbers next to the active cell, ready to be confirmed, or totals below and beside
// the selected ones.
import { addr, MAX_COLS, MAX_ROWS, numbersFrom } from '../../../engine/core/index.ts'
import { subtotalNumber } from '../../../engine/core/numbered-functions.ts'
import { type Addends, addendsIn } from '../../../engine/edit/autosum/adding-up.ts'
import { withoutHeadings } from '../../../engine/edit/autosum/naming-numbers.ts'
import {
  blankAbove,
  numbersAbove,
  numbersBeside,
  numbersLeft,
  recordAsAbove,
} from '../../../engine/edit/autosum/numbers-beside.ts'
import { hasTypedNumber, isTotalRow } from '../../../engine/edit/lists/totals.ts'
import { isFilled } from '../../../engine/edit/room.ts'
import { showsDays } from '../../../engine/format/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { adoptFormat } from '../../../engine/workbook/result-format.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenColumns } from '../../sheet/fitting/columns.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { isOneCell } from '../lists/data-area.ts'

// ---- formulas ----

/** Arguments that other programs let a function have. */
const MOST_ARGUMENTS = 255

const refTo = ({ r1, c1, r2, c2 }: Rect): string => `${addr(r1, c1)}:${addr(r2, c2)}`
const shortRefTo = (area: Rect): string =>
  area.r1 === area.r2 && area.c1 === area.c2 ? addr(area.r1, area.c1) : refTo(area)

/** A function over some cells as text: what stands before its references, these, and what stands behind them. */
function callOf(name: string, { areas, bySubtotal }: Addends): [before: string, references: string, after: string] {
  const references = areas.length === 1 ? areas.map(refTo) : areas.map(shortRefTo)
  const number = subtotalNumber(name)
  if (bySubtotal && number > 0) return [`SUBTOTAL(${number},`, references.join(), ')']
  if (name !== 'SUM' || references.length <= MOST_ARGUMENTS) return [`${name}(`, references.join(), ')']
  const parts: string[] = []
  for (let i = 0; i < references.length; i += MOST_ARGUMENTS) {
    parts.push(`SUM(${references.slice(i, i + MOST_ARGUMENTS).join()})`)
  }
  return ['SUM(', parts.join(), ')']
}

/** Opens an edit with a total, its references selected so that pointing at cells replaces them. */
function propose(app: App, name: string): void {
  const { editor, sheet, sel } = app
  const { r, c } = sel.active
  const beside = (): Addends | null => {
    const numbers = numbersBeside(sheet, r, c)
    return numbers && addendsIn(sheet, numbers, name === 'SUM')
  }
  const addends = recordAsAbove(sheet, r, c) ?? beside()
  const [before, references, after] = addends ? callOf(name, addends) : [`${name}(`, '', ')']
  const typed = references && app.typedReference(references, sel.active)
  if (!editor.begin({ initial: `=${before}${typed}${after}` })) return
  const start = before.length + 1
  editor.input.setSelectionRange(start, start + typed.length)
}

// ---- totals of selected cells ----

/** A total, and the cell that it goes into. */
interface Total {
  r: number
  c: number
  of: Rect
}

/**
 * What the sum in the corner of a block adds up: those of the rows, above it, where all have one. When these take in
 * another month, it has that, too.
 */
function sumsAbove(sheet: Sheet, { c }: Total, { areas, bySubtotal }: Addends): Rect[] | null {
  const above = areas.filter(({ c1 }) => c1 === areas[0]!.c1).map(({ r1, r2 }) => ({ r1, c1: c, r2, c2: c }))
  const haveAll = above.every(({ r1, r2 }) => numbersFrom(r1, r2).every(r => sheet.getCell(r, c)?.isFormula))
  return haveAll && !bySubtotal ? above : null
}

/** The formula of a total, in which each number counts once. */
function formulaOf(sheet: Sheet, name: string, total: Total): string {
  const { r, c, of } = total
  const addends = addendsIn(sheet, of, name === 'SUM')
  const isCorner = of.r2 < r && of.c2 < c
  const areas = (name === 'SUM' && isCorner && sumsAbove(sheet, total, addends)) || addends.areas
  return `=${callOf(name, { ...addends, areas }).join('')}`
}

const isBlank = (sheet: Sheet, area: Rect): boolean => sheet.iterValues(area).length === 0

/** Totals for a blank row below numbers, or for a blank column to their right: one in each cell that has some. */
function totalsInBlanks(sheet: Sheet, area: Rect): Total[] {
  const { r1, c1, r2, c2 } = area
  if ((r1 !== r2 && c1 !== c2) || !isBlank(sheet, area)) return []
  const above = (own: Sheet, r: number, c: number): Rect | null => numbersAbove(own, r, c) ?? blankAbove(own, r, c)
  const numbers = r1 === r2 ? above : numbersLeft
  const totals: Total[] = []
  for (let r = r1; r <= r2; r++) {
    for (let c = c1; c <= c2; c++) {
      const of = numbers(sheet, r, c)
      if (of) totals.push({ r, c, of })
    }
  }
  const [first] = totals
  if (r1 === r2 || !first) return totals
  // A record without bills in this quarter may get some.
  const known = new Set(totals.map(({ r }) => r))
  const without = numbersFrom(r1, r2).filter(r => !known.has(r) && hasTypedNumber(sheet, r))
  return [...totals, ...without.map(r => ({ ...first, r, of: { ...first.of, r1: r, r2: r } }))]
}

/** Whether some cells hold nothing but texts, as those for remarks do. */
function isOfWords(sheet: Sheet, area: Rect): boolean {
  const values = sheet.iterValues(area)
  return (
    values.length > 0 && values.every(([r, c, value]) => typeof value === 'string' && !sheet.getCell(r, c)?.isFormula)
  )
}

/** Whether a row without amounts is that of a record: before a total stands a label at most. */
const isOfRecord = (sheet: Sheet, r: number, c: number): boolean =>
  c > 1 &&
  [c - 2, c - 1].every(column => sheet.getValue(r, column) !== null) &&
  !isTotalRow(sheet, r, { c1: 0, c2: c - 1 })

/**
 * Totals of a block: of its rows in the blank last column, of its columns in the blank last row, and of all in the
 * corner between them. Headings and labels get none. Without blanks those of the columns come below it, and that of a
 * single row beside it.
 */
function totalsOf(sheet: Sheet, area: Rect): Total[] {
  const { r1, c1, r2, c2 } = withoutHeadings(sheet, area)
  // Beside a single column of numbers the blank one is for others, such as what things have cost in the end.
  const hasColumn = c2 > c1 + 1 && isBlank(sheet, { r1, c1: c2, r2, c2 })
  const hasRow = r2 > r1 && isBlank(sheet, { r1: r2, c1, r2, c2 }) && !isOfRecord(sheet, r2, c1)
  const [right, bottom] = [hasColumn ? c2 - 1 : c2, hasRow ? r2 - 1 : r2]
  const totals: Total[] = []
  if (hasColumn || r1 === r2) {
    for (let r = r1; r <= bottom; r++) totals.push({ r, c: right + 1, of: { r1: r, c1, r2: r, c2: right } })
  }
  if (hasRow || (!hasColumn && r1 < r2)) {
    for (let c = c1; c <= right; c++) {
      const of = { r1, c1: c, r2: bottom, c2: c }
      if (!isOfWords(sheet, of)) totals.push({ r: bottom + 1, c, of })
    }
  }
  if (hasRow && hasColumn) totals.push({ r: r2, c: c2, of: { r1, c1, r2: bottom, c2: right } })
  return totals
}

/** Dates beside amounts aren't added up. */
function withoutDays(sheet: Sheet, totals: readonly Total[]): readonly Total[] {
  const others = totals.filter(({ of: { r2, c2 } }) => !showsDays(sheet.getStyle(r2, c2).numFmt))
  return others.length > 0 ? others : totals
}

const operations = {
  /** Adds up the numbers beside the active cell, or the selected ones; or another function of one range. */
  async autoSum(this: App, name = 'SUM'): Promise<void> {
    if (!this.editor.commit()) return
    const { sheet, wb } = this
    const range = this.clipRange(this.range)
    if (isOneCell(this)) {
      const mayReplace = !isFilled(sheet, range) || (await this.dialogs.confirm(OCCUPIED))
      if (mayReplace && this.sheet === sheet && !this.editor.active) propose(this, name)
      return
    }
    const inBlanks = totalsInBlanks(sheet, range)
    const unseen = unseenRows(sheet)
    const all = (inBlanks.length > 0 ? inBlanks : totalsOf(sheet, range)).filter(({ r }) => !unseen.has(r))
    const totals = name === 'SUM' ? withoutDays(sheet, all) : all
    const rects = totals.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c }))
    if (rects.length === 0 || rects.some(({ r1, c1 }) => r1 >= MAX_ROWS || c1 >= MAX_COLS)) return
    if (!rects.every(cell => isBlank(sheet, cell)) && !(await this.dialogs.confirm(OCCUPIED))) return
    // The workbook may have been replaced while the question stood.
    if (this.wb !== wb || this.sheet !== sheet) return
    const add = (own: Sheet): void => {
      for (const total of totals) {
        const { r, c } = total
        wb.setInput(own, r, c, formulaOf(own, name, total), { recalc: false })
        adoptFormat(own, r, c)
      }
      for (const rect of rects) widenColumns(this, own, rect)
    }
    const again = (): void => void this.autoSum(name)
    const added = this.forGroup('AutoSum', (own = sheet) =>
      this.act('AutoSum', { type: 'cells', sheet: own, rects }, () => add(own), again),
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
