// A row that is inserted into a list that is no table comes blank, and the row below it goes on reading the one above
// it: a balance, the days since the last payment, the time of the next stop. Once the new row has got its own formulas
// the row below goes on from it. Without that its amounts would be missing in all that follows. Only inserted rows
// count: who passes over any other row, or over a column, such as a budget between two years, means it.
import { MAX_COLS, MAX_ROWS, numbersFrom } from '../../core/index.ts'
import { isWholeCol, joined } from '../../core/rects.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { tableAt } from '../../tables/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isOwnDay } from './own-values.ts'
import {
  ALL_COLUMNS,
  asIn,
  beyondBlank,
  goesOnFrom,
  goesOnSurely,
  goingOnFrom,
  isAlike,
  isRepeated,
  type Known,
  knownAt,
  MOST_PASSED,
  readsOthers,
  refsOf,
  rowRead,
  writeFormula,
} from './shared-formulas.ts'

/** A formula that passes over inserted rows right above it. */
interface Passing extends CellPos {
  /** The last of these rows that is written; those below it are blank. */
  readonly line: number
  /** The rows before these from which it may go on so far. */
  readonly sources: readonly number[]
  /** Whether that one lacks its formula so far, or something that this or the passing one reads there. */
  readonly isOpen: boolean
}

/** The formulas of a record that pass over inserted rows right above it. */
export interface PassingRecord {
  readonly formulas: readonly Passing[]
  /** The first row that is written: those above it stay as they are. */
  readonly from: number
}

/** The rows from which a formula may go on past others up to one: none when it reads that one. */
function sourcesOf(tree: Node, line: number, most: number): number[] {
  const rows = new Set(refsOf(tree).map(rowRead))
  return rows.has(line) ? [] : ([...rows].filter(r => r !== null && r < line && line - r <= most) as number[])
}

/** Whether something stands in all cells of a row that a formula reads, there or in another row. */
const readsFilled = (sheet: Sheet, tree: Node, row: number, line = row): boolean =>
  !someNode(tree, node => node.t === 'ref' && rowRead(node) === row && !sheet.getCell(line, node.c2)?.hasInput)

/** Whether the formula of a cell is still to come, or something that it reads in its row. */
function isOpen(sheet: Sheet, r: number, c: number): boolean {
  const cell = sheet.getCell(r, c)
  return !cell?.hasInput || (cell.f !== null && !readsFilled(sheet, cell.f, r))
}

/** What a formula would say if it went on from the row above it. */
const linked = ({ r, tree }: Known, source: number): Known => ({ r, tree: goingOnFrom(tree, source, r - 1) })

/** Whether a formula reads what its list has it read, except for the rows that came between. */
const isOfList = (sheet: Sheet, { r, c, sources }: Passing): boolean =>
  sources.some(source => {
    const own = knownAt(sheet, r, c)!
    const usual = linked(own, source)
    return [r + 1, source].some(row => isRepeated(sheet, usual, row, c)) || goesOnSurely(sheet, own, source, c)
  })

/** The first row from another one on that isn't inserted and blank. */
function pastBlank(sheet: Sheet, from: number): number {
  const end = sheet.insertedRows.nextOutside(from)
  return sheet.filled().span({ r1: from, c1: 0, r2: end - 1, c2: MAX_COLS - 1 })?.r1 ?? end
}

/**
 * The records below some cells that may pass over the last row of these, as long as something is blank there: they can
 * go on from it when it is complete. A record of which one formula was changed by hand stays as it is: its
 * formulas would read different rows. Ask before the cells are written.
 */
export function recordsPassing(sheet: Sheet, area: Rect): PassingRecord[] {
  // Whole columns end with what is filled.
  const line = isWholeCol(area) ? sheet.usedBounds().r2 : area.r2
  const r = pastBlank(sheet, line + 1)
  const most = Math.min(MOST_PASSED, line - sheet.insertedRows.previousOutside(line))
  if (most <= 0 || r >= MAX_ROWS || sheet.protection) return []
  const filled = cellsIn(sheet, { r1: r, c1: 0, r2: r, c2: MAX_COLS - 1 }).filter(({ hasInput }) => hasInput)
  const records: Passing[][] = []
  let last = -2
  for (const { c, f } of filled.sort((a, b) => a.c - b.c)) {
    if (c > last + 1) records.push([])
    last = c
    if (!f || tableAt(sheet, r, c) || isOwnDay(sheet, { tree: f, r, c })) continue
    const sources = sourcesOf(f, line, most)
    // What a van had on the clock at the end of a trip is typed after what it had at the beginning.
    const awaits = (): boolean => sources.some(source => !readsFilled(sheet, f, source, line))
    if (sources.length > 0) records.at(-1)!.push({ r, c, line, sources, isOpen: isOpen(sheet, line, c) || awaits() })
  }
  return records
    .filter(record => record.some(one => one.isOpen) && record.every(one => isOfList(sheet, one)))
    .map(formulas => ({ formulas, from: area.r1 }))
}

/** The cells whose formulas may change, for undo. */
export const areasOfPassing = (records: readonly PassingRecord[]): Rect[] =>
  joined(
    records.flatMap(({ formulas, from }) =>
      formulas.map(({ r, c, sources }) => ({ r1: Math.max(from, Math.min(...sources) + 1), c1: c, r2: r, c2: c })),
    ),
  )

/**
 * Whether a new record is a copy of the one with which a balance begins: it reads its own row alone, as that one does
 * before all that go on from one another up to a source.
 */
function isCopyOfFirst(sheet: Sheet, copy: Known, usual: Known, source: number, c: number): boolean {
  if (readsOthers(copy, ALL_COLUMNS)) return false
  let first = source
  while (isRepeated(sheet, usual, first, c)) first--
  return isRepeated(sheet, copy, first, c)
}

/**
 * What a formula that passes over new rows says once it goes on from them, and where it went on from; null when the
 * rows around it don't say the same. The new row may have a copy of it, which passes over one, too, or of the first
 * record, or an entry.
 */
function usualFor(sheet: Sheet, { r, c, line, sources }: Passing): { usual: Known; source: number } | null {
  const [own, above] = [knownAt(sheet, r, c), knownAt(sheet, line, c)]
  if (!own) return null
  for (const source of sources) {
    const usual = linked(own, source)
    const others = [r + 1, source].filter(row => isRepeated(sheet, usual, row, c)).length
    const isOfList = others > 0 || goesOnSurely(sheet, own, source, c)
    const isUsual = !above || isAlike(own, above) || isAlike(usual, linked(above, source))
    if (isOfList && (isUsual || isCopyOfFirst(sheet, above, usual, source, c))) return { usual, source }
  }
  return null
}

/**
 * Has records that pass over the rows before theirs go on from the last one, where that has formulas now as the list
 * has them, and what these read. All formulas of a record do, or none. The caller recalculates.
 */
export function goOnFromNew(sheet: Sheet, records: readonly PassingRecord[]): void {
  for (const { formulas, from } of records) {
    if (!formulas.some(({ c, line }) => knownAt(sheet, line, c))) continue
    const found = formulas.map(one => ({ ...one, now: usualFor(sheet, one) }))
    if (found.some(({ now }) => now === null)) continue
    for (const { r, c, line, isOpen, now } of found) {
      if (!isOpen) continue
      const { usual, source } = now!
      const own = knownAt(sheet, r, c)!
      const isNew = (row: number): boolean => {
        const copy = knownAt(sheet, row, c)
        return (
          copy !== null &&
          ([own, usual].some(one => isAlike(one, copy)) || isCopyOfFirst(sheet, copy, usual, source, c))
        )
      }
      const rows = numbersFrom(Math.max(source + 1, from), line).filter(isNew)
      if (readsFilled(sheet, usual.tree, r - 1, line)) rows.push(r)
      // Rows between them that are still blank are passed over.
      for (const row of rows) {
        writeFormula(sheet, row, c, goingOnFrom(asIn(usual, row), row - 1, beyondBlank(sheet, row, c, -1)))
      }
    }
  }
}

/** Writes into some cells, and has the formulas below them go on from what came there. */
export function writeBetween<T>(sheet: Sheet, area: Rect, write: () => T): T {
  const records = recordsPassing(sheet, area)
  const result = write()
  goOnFromNew(sheet, records)
  return result
}

/**
 * Has the formulas of new records, and those of the record that follows them, pass over rows between them that were
 * inserted and are still blank: a balance goes on from the last one there is. The caller recalculates.
 */
export function goOnOverBlank(sheet: Sheet, { r1, c1, r2, c2 }: Rect): void {
  for (const c of numbersFrom(c1, c2)) {
    const own = knownAt(sheet, r1, c)
    if (!own) continue
    const [above, below] = [beyondBlank(sheet, r1, c, -1), beyondBlank(sheet, r2, c, 1)]
    const next = knownAt(sheet, below, c)
    const isPassing = next && goesOnFrom(next.tree, above) && isAlike(own, linked(next, above))
    if (isPassing && !isOwnDay(sheet, { ...next, c })) {
      writeFormula(sheet, below, c, goingOnFrom(next.tree, above, r2))
    }
    if (above < r1 - 1 && knownAt(sheet, above, c)) writeFormula(sheet, r1, c, goingOnFrom(own.tree, r1 - 1, above))
  }
}
