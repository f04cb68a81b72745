// The one rule for what a table takes in. Whatever is typed, pasted, filled or moved right below its records,
// over their end or right beside them belongs to it from then on; totals and what stands below move down. Every
// command asks here before it writes.
import { MAX_ROWS } from '../../core/index.ts'
import { contains, holdsCell, overlaps } from '../../core/rects.ts'
import { stepAside } from '../../drawing/stepping-aside.ts'
import { someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { dataR1, dataR2, inTable } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import { Growth } from '../../workbook/growing.ts'
import type { Validation } from '../../workbook/records.ts'
import { mapValidationFormulas } from '../../workbook/rule-formulas.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { coverRecords, holdsRecordsOf, recordsOf } from '../../workbook/table-size.ts'
import { moveContents, unmergeWhere } from '../blocks/index.ts'
import { nameColumns, unname } from '../blocks/tables.ts'
import { showNewRows } from '../charts/index.ts'
import { isTotalRow } from '../lists/list.ts'
import { isFilled } from '../room.ts'
import { continueFormats, fillRecords } from './calculated.ts'
import { followOthers } from './copied-records.ts'
import { type AfterInsert, insertRecords } from './records.ts'

/** What a table takes in of an area that is about to be written. */
export interface Taking {
  readonly table: Table
  /** Records that it gets at its end, and columns at most. */
  readonly rows: number
  readonly cols: number
  /** Where the area is to be written: above the totals, when these stood above it. */
  readonly area: Rect
  /** Cells move to make room, and references everywhere follow. */
  readonly moves: boolean
}

/** Whether a table may have some cells that are not its own. */
export function mayHave(sheet: Sheet, table: Table, added: Rect): boolean {
  const isTaken = (area: Rect): boolean => overlaps(area, added)
  const { tables, merges, spills } = sheet
  return (
    added.r2 < MAX_ROWS &&
    !tables.some(other => other !== table && isTaken(other)) &&
    !merges.some(isTaken) &&
    !spills.values().some(isTaken)
  )
}

/** How many columns of an area that goes on beside a table belong to it: all or none. */
function colsBeside(sheet: Sheet, table: Table, { c2 }: Rect): number {
  const beside = { ...table, c1: table.c2 + 1, c2 }
  return c2 > table.c2 && !isFilled(sheet, beside) && mayHave(sheet, table, beside) ? c2 - table.c2 : 0
}

/** Records that come right below the last one, or below the totals. */
function takingBelow(sheet: Sheet, table: Table, area: Rect): Taking | null {
  const rows = area.r2 - area.r1 + 1
  const { totals, c1, c2, r2 } = table
  if (totals) {
    // A note below the totals is no record.
    if (area.c1 === area.c2 && c1 < c2) return null
    const above = { ...area, r1: r2, r2: r2 + rows - 1 }
    return { table, rows, cols: colsBeside(sheet, table, area), area: above, moves: true }
  }
  const added = { ...table, r1: area.r1, r2: area.r2 }
  if (!mayHave(sheet, table, added) || isTotalRow(sheet, area.r1, table)) return null
  return { table, rows, cols: colsBeside(sheet, table, area), area, moves: false }
}

/**
 * Records that begin with the headings of a table, among its records or on its totals, and are more than it has rows
 * for. Totals behind them come over its own.
 */
function takingOver(sheet: Sheet, table: Table, area: Rect, withTotals: boolean): Taking | null {
  const rows = area.r2 - dataR2(table) - Number(withTotals && table.totals)
  if (rows <= 0) return null
  const added = { ...table, r1: table.r2 + 1, r2: table.r2 + rows }
  // Rows that are only completed join the table as they are; nothing is written over.
  const isCompleted = !isFilled(sheet, { ...area, r1: added.r1 }) && !isTotalRow(sheet, added.r1, table)
  const moves = table.totals || !isCompleted || !mayHave(sheet, table, added)
  return { table, rows, cols: colsBeside(sheet, table, area), area, moves }
}

/** Columns right beside a table, within its rows. */
function takingBeside(sheet: Sheet, table: Table, area: Rect): Taking | null {
  const { r1, c2, r2 } = table
  const cols = area.c2 - c2
  if (area.r1 < r1 || area.r2 > r2 || !mayHave(sheet, table, { ...table, c1: c2 + 1, c2: area.c2 })) return null
  return { table, rows: 0, cols, area, moves: false }
}

/** Whether some copied cells are records with a row of totals below them. */
export const endsInTotals = (sheet: Sheet, cells: Rect): boolean =>
  cells.r1 < cells.r2 && isTotalRow(sheet, cells.r2, cells)

/** What is known of copied cells that are about to be written: whether they are records, and the last row totals. */
interface Copied {
  areRecords?: boolean
  withTotals?: boolean
}

/** The table that takes in what is about to be written into an area, and how; null when none does. */
export function tableTaking(
  sheet: Sheet,
  area: Rect,
  { areRecords = false, withTotals = false }: Copied = {},
): Taking | null {
  const { tables } = sheet
  const around = tables.find(table => inTable(table, area.r1, area.c1))
  if (around) {
    // A single row over the totals replaces them, unless it is a copied record; more are records. Whole columns are no
    // list that comes over another one.
    const isList =
      area.r1 <= dataR2(around) ? area.r2 < MAX_ROWS - 1 : area.r2 > area.r1 || (areRecords && area.c1 === around.c1)
    return isList ? takingOver(sheet, around, area, withTotals) : null
  }
  for (const table of tables) {
    const { c1, c2, r2 } = table
    const isBelow = area.r1 === r2 + 1 && area.c1 >= c1 && area.c1 <= c2
    const taking = isBelow
      ? takingBelow(sheet, table, area)
      : area.c1 === c2 + 1
        ? takingBeside(sheet, table, area)
        : null
    if (taking) return taking
  }
  return null
}

/** Whether records that are copied into an area, from some cells of the same sheet, are new ones of their own table. */
export function staysInTable(sheet: Sheet, copied: Rect, area: Rect): boolean {
  const own = sheet.tables.find(table => holdsRecordsOf(table, copied))
  if (!own || area.c1 !== copied.c1) return false
  const records = { ...area, c1: own.c1, c2: own.c2 }
  return contains(recordsOf(own), records) || tableTaking(sheet, records)?.table === own
}

/** Whether nothing is left of some records, not even their formulas: what is written there next needs them again. */
export const isEmptied = (sheet: Sheet, { c1, c2, columns }: Table, r1: number, r2: number): boolean =>
  !sheet.protection && columns.some(({ calc }) => calc) && !isFilled(sheet, { r1, c1, r2, c2 })

/**
 * The rule for what may be typed into a cell that a table will take in: that of the records above it, which reads the
 * new one with them. None where it reads cells by a name: that may mean the records, and the new one isn't there yet.
 */
export function ruleToCome(sheet: Sheet, r: number, c: number): Validation | undefined {
  const taking = sheet.validations.length > 0 ? tableTaking(sheet, { r1: r, c1: c, r2: r, c2: c }) : null
  if (!taking || taking.rows === 0 || taking.moves) return undefined
  const records = recordsOf(taking.table)
  const growth = new Growth(sheet, records, { r1: records.r1, r2: r }, { top: records.r1, hasTotals: false })
  const known = sheet.validations.find(({ range }) => {
    const now = growth.cover(range)
    return now !== null && holdsCell(now, r, c)
  })
  if (!known) return undefined
  const rule = { ...known }
  let goesByNames = false
  mapValidationFormulas(rule, tree => {
    goesByNames ||= someNode(tree, ({ t }) => t === 'name' || t === 'sref')
    return growth.formula(tree, sheet)
  })
  return goesByNames && rule.type !== 'list' ? undefined : rule
}

/**
 * Gives records that were written below a table the formulas of the others, and has charts there make room for them.
 */
export function completeRecords(sheet: Sheet, table: Table, r: number, count: number): void {
  fillRecords(sheet, table, r, count)
  const records = { ...table, r1: r, r2: r + count - 1 }
  showNewRows(sheet, { r1: dataR1(table), r2: records.r2 }, records)
  stepAside(sheet, [{ ...table, r2: r - 1 }], [table])
}

/** Writes into an area; the second argument tells where other cells are once there is room for it. */
export type WriteRecords<T> = (area: Rect, moved: AfterInsert) => T

/**
 * Writes into an area and has the table take that in, as `tableTaking` has said. Throws, for the user, when what stands
 * below the table can't move. The caller makes it a step, of the whole workbook where cells move, and recalculates.
 */
export function takeIn<T>(sheet: Sheet, { table, rows, cols, area, moves }: Taking, write: WriteRecords<T>): T {
  const { wb } = sheet
  const first = dataR2(table) + 1
  const before = recordsOf(table)
  const follow = followOthers(sheet, table)
  const moved = moves ? insertRecords(sheet, table, first, rows) : (rect: Rect) => rect
  if (!moves && rows > 0) {
    continueFormats(sheet, table, rows)
    // Formulas that refer to the table without its name must find it around them.
    wb.resizeTable(sheet, table, { ...table, r2: table.r2 + rows })
  }
  const writeLikeOthers = follow()
  const result = write(area, moved)
  writeLikeOthers(area)
  // New headings name their columns once they are there. What was written there blank needs none.
  const wide = cols > 0 ? cellsIn(sheet, { ...area, c1: table.c2 + 1, c2: table.c2 + cols }) : []
  const c2 = wide.reduce((last, { c, hasInput }) => (hasInput ? Math.max(last, c) : last), table.c2)
  if (c2 > table.c2) wb.resizeTable(sheet, table, { ...table, c2 })
  // What was written may have brought merged cells, which tables can't have.
  unmergeWhere(sheet, merged => overlaps(merged, table))
  // What was pasted may have brought rules of its own in the place of the table's.
  coverRecords(sheet, table, before)
  if (moves) fillRecords(sheet, table, first, rows)
  else if (rows > 0) completeRecords(sheet, table, first, rows)
  return result
}

/**
 * Has a table take in what was just written right below its records, over their end or beside them, as it stands:
 * nothing moves, because macros that write cell by cell go by their places. Totals stay where they are.
 */
export function takeWritten(sheet: Sheet, area: Rect): void {
  const taking = tableTaking(sheet, area)
  if (!taking) return
  const { table, cols } = taking
  const { r2, c1, c2 } = table
  if (taking.rows === 0) {
    const isNamed = !table.header || !sheet.getCell(table.r1, c2 + 1)?.isFormula
    if (isNamed && isFilled(sheet, area)) sheet.wb.resizeTable(sheet, table, { ...table, c2: c2 + cols })
    return
  }
  const below = { r1: r2 + 1, c1, r2: area.r2, c2 }
  if (table.totals || isTotalRow(sheet, below.r1, table) || !mayHave(sheet, table, below)) return
  // Cells that were emptied, or written blank, are no records.
  const filled = cellsIn(sheet, below).filter(({ hasInput }) => hasInput)
  const last = filled.reduce((most, { r }) => Math.max(most, r), 0)
  const isNext = filled.some(({ r }) => r === below.r1)
  if (!isNext) return
  const rows = last - r2
  continueFormats(sheet, table, rows)
  sheet.wb.resizeTable(sheet, table, { ...table, r2: last })
  for (const { r, c, isFormula } of filled) if (isFormula) unname(table, sheet.getCell(r, c))
  // They may have come before the table did.
  nameColumns(sheet, below)
  completeRecords(sheet, table, r2 + 1, rows)
}

/** The table below whose totals some cells stand, in its columns. */
export const tableAboveTotals = (sheet: Sheet, { r1, c1, c2 }: Readonly<Rect>): Table | undefined =>
  sheet.tables.find(table => table.totals && r1 === table.r2 + 1 && c1 >= table.c1 && c2 <= table.c2)

/** Makes rows that stand right below the totals of a table records of it. The caller makes it a step. */
export function takeAboveTotals(sheet: Sheet, table: Table, { r1, r2 }: Readonly<Rect>): void {
  const { r2: at, c1, c2 } = table
  const rows = { r1, c1, r2, c2 }
  const from = insertRecords(sheet, table, at, r2 - r1 + 1)(rows) ?? rows
  for (const { r, c, hasInput, style } of cellsIn(sheet, from)) {
    const to = at + r - from.r1
    // Where the other records have no format, a date goes on showing as one.
    const look = sheet.getCell(to, c)?.style ?? style
    if (hasInput) moveContents(sheet, { r1: r, c1: c, r2: r, c2: c }, to - r, 0)
    if (hasInput && look) sheet.wb.setStyleObj(sheet, to, c, look)
    if (style) sheet.wb.setStyleObj(sheet, r, c, null)
  }
}
