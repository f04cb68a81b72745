// Records that are filled, pasted or moved into a sheet, by a person or a macro: a table that they come below, or are
// too many for, takes them in as part of the same change, and the records around them go on from them.
import { isWholeCol, numbersFrom } from '../../core/index.ts'
import { contains, holdsCell, overlaps } from '../../core/rects.ts'
import { dataR1, dataR2, tableAt } from '../../tables/index.ts'
import type { Rect, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { formulasReading } from '../../workbook/indexing.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type ShownRows, unseenRows } from '../../workbook/shown.ts'
import { recordsOf } from '../../workbook/table-size.ts'
import { type Block, closeUp, moveBlock, movePicked, type Picked } from '../blocks/index.ts'
import { areTyped } from '../blocks/own-entries.ts'
import { goOnInNewOrder } from '../blocks/swapped-records.ts'
import { tableOfColumns, tablesIn } from '../blocks/tables.ts'
import { refilter } from '../filter/refilter.ts'
import { goOnAmongOthers } from '../readers/strayed.ts'
import { keepingTaken, showingCents } from '../readers/taken-formats.ts'
import { isFilled } from '../room.ts'
import { fillRecords, settleRecords } from '../tables/calculated.ts'
import { followingOthers } from '../tables/copied-records.ts'
import {
  endsInTotals,
  isEmptied,
  mayHave,
  staysInTable,
  type Taking,
  tableTaking,
  takeIn,
  type WriteRecords,
} from '../tables/growing.ts'
import { tableOfRecords } from '../tables/records.ts'
import { readPastMoved } from './gone-records.ts'
import { areasOfPassing, goOnFromNew, recordsPassing } from './passed-over.ts'

/** What is known of records before they are written. */
export interface Writing {
  /** Cells that the records come from. They are emptied, unless the records are copied. */
  from?: { sheet: Sheet; rect: Rect; isCopied?: boolean }
  /** The first cells of the area go on through the rest of it. */
  isFill?: boolean
  /** Their rows become columns. */
  isTransposed?: boolean
  /** They are whole columns, which may have much below that is no record. */
  areCols?: boolean
}

/** What tables do by themselves, as AutoCorrect is told: take in what comes beside them, and fill their columns. */
export interface TableHabits {
  readonly grow: boolean
  readonly fill: boolean
}

/** What writing records will do. */
export interface RecordsPlan {
  /** The table that takes them in, and how. */
  readonly taking: Taking | null
  /** The table that some of its own columns are moved beyond. */
  readonly widened: Table | undefined
  /** Cells outside the area whose formulas may change, for undo. */
  readonly others: readonly Rect[]
  /**
   * Writes them; `write` is told the area where they go then. The caller makes it a step, of the whole workbook where
   * cells move, and recalculates.
   */
  run<T>(write: WriteRecords<T>): T
}

/**
 * The table whose records go right below its last one together with the rest of their rows; null for all other cells.
 */
function takingRows(sheet: Sheet, area: Rect, { from }: Writing): Taking | null {
  if (from?.sheet !== sheet || from.rect.c1 !== area.c1) return null
  const { r1, c1, r2, c2 } = from.rect
  const [table, other] = sheet.tables.filter(t => r1 >= dataR1(t) && r2 <= dataR2(t) && t.c1 <= c2 && t.c2 >= c1)
  if (!table || other || c1 > table.c1 || c2 < table.c2 || (c1 === table.c1 && c2 === table.c2)) return null
  const taking = tableTaking(sheet, { ...area, c1: table.c1, c2: table.c2 })
  if (!taking || taking.table !== table || taking.rows === 0 || taking.moves) return null
  return { ...taking, cols: 0, area }
}

/**
 * Whether cells of a table's records are a new one when they go below the last one: whole records are, and typed
 * entries with which they calculate.
 */
function areRecords(table: Table, { sheet, rect }: { sheet: Sheet; rect: Rect }, area: Rect): boolean {
  const records = recordsOf(table)
  if (!contains(records, rect)) return false
  if (tableOfRecords(sheet, rect) === table) return true
  const isRead = ({ sheet: on, r, c }: Cell): boolean => on === sheet && holdsCell(records, r, c)
  return rect.c1 === area.c1 && areTyped(sheet, rect) && [...formulasReading(sheet, rect)].some(isRead)
}

/** How many rows are blank at the end of what is written into an area once, row by row. */
function blankAtEnd(area: Rect, { from, isTransposed = false }: Writing): number {
  if (!from || isTransposed) return 0
  const { sheet, rect } = from
  const rows = rect.r2 - rect.r1 + 1
  if (area.r2 - area.r1 + 1 !== rows) return 0
  const end = sheet.filledEnd(rect)
  return end ? rect.r2 - end.r : rows
}

/**
 * The table that takes in what is written into an area, whatever that is. Blank rows at its end are no records, unless
 * they would come over totals.
 */
function tableTakingFilled(sheet: Sheet, area: Rect, writing: Writing): Taking | null {
  const { from } = writing
  const takingUpTo = (blank: number): Taking | null => {
    const cells = from && { ...from.rect, r2: from.rect.r2 - blank }
    return tableTaking(
      sheet,
      { ...area, r2: area.r2 - blank },
      {
        areRecords: from?.isCopied === true && tableOfRecords(from.sheet, cells!) !== undefined,
        withTotals: from !== undefined && endsInTotals(from.sheet, cells!),
      },
    )
  }
  const taking = takingUpTo(0)
  const blank = taking && taking.rows > 0 ? blankAtEnd(area, writing) : 0
  if (!taking || blank === 0) return taking
  const end = area.r2 - blank
  const filled = end < area.r1 ? null : takingUpTo(blank)
  const isInWay = taking.moves && isFilled(sheet, { ...area, r1: end + 1 })
  return filled?.moves || isInWay ? taking : filled && { ...filled, area }
}

/**
 * The table that takes in what is written into an area. Tables that move beside it are no new records, and neither are
 * cells of its own, unless whole records go to its end.
 */
function takingOf(sheet: Sheet, area: Rect, writing: Writing): Taking | null {
  const { from, isFill = false, areCols = false } = writing
  const isTable = from && !tableAt(sheet, area.r1, area.c1) && tablesIn(from.sheet, from.rect).length > 0
  if (isTable || areCols) return null
  const asRows = takingRows(sheet, area, { from })
  if (asRows) return asRows
  const taking = tableTakingFilled(sheet, area, writing)
  const isMoved = taking && from?.sheet === sheet && !from.isCopied && overlaps(from.rect, taking.table)
  const isOverEnd = taking !== null && taking.rows > 0 && (!taking.moves || area.r1 <= dataR2(taking.table))
  const isNew = isMoved && isOverEnd && areRecords(taking.table, from, area)
  const isOwn = isMoved && !isNew
  // Totals that go on below themselves bring no records, and neither does what stands below them.
  const isOfTotals = isFill && taking !== null && taking.rows > 0 && area.r1 >= taking.table.r2 && taking.table.totals
  return isOwn || isOfTotals ? null : taking
}

/** The table beyond whose last column some of its own are moved, without a gap; undefined for other cells. */
function tableOfMoved(sheet: Sheet, area: Rect, { from }: Writing): Table | undefined {
  if (!from || from.isCopied || from.sheet !== sheet || sheet.protection) return undefined
  const table = tableOfColumns(sheet, from.rect)
  const isBeyond = table && area.r1 === from.rect.r1 && area.c1 <= table.c2 + 1 && area.c2 > table.c2
  if (!isBeyond) return undefined
  const added = { ...table, c1: table.c2 + 1, c2: area.c2 }
  if (unseenRows(sheet).hasAny(table.r1, table.r2)) return undefined
  return mayHave(sheet, table, added) && !isFilled(sheet, added) ? table : undefined
}

/** Records of a table that were emptied and are written again now, over all its columns; null for all other cells. */
function emptiedRecords(sheet: Sheet, { r1, c1, r2 }: Rect): Rect | null {
  const table = tableAt(sheet, r1, c1)
  if (!table || r1 < dataR1(table)) return null
  const last = Math.min(r2, dataR2(table))
  return r1 <= last && isEmptied(sheet, table, r1, last) ? { r1, c1: table.c1, r2: last, c2: table.c2 } : null
}

/** Records of a table with those right above and below them, whose formulas may go on from them. */
function withNeighbours(sheet: Sheet, { r1, c1, r2, c2 }: Rect): Rect {
  const table = tableAt(sheet, r1, c1)!
  return { r1: Math.max(dataR1(table), r1 - 1), c1, r2: Math.min(dataR2(table), r2 + 1), c2 }
}

/** Tells what writing records into an area will do, before anything changes. */
export function planRecords(sheet: Sheet, area: Rect, writing: Writing, { grow, fill }: TableHabits): RecordsPlan {
  const { from } = writing
  const widened = grow ? tableOfMoved(sheet, area, writing) : undefined
  if (widened) {
    const run = <T>(write: WriteRecords<T>): T => {
      sheet.wb.resizeTable(sheet, widened, { ...widened, c2: area.c2 })
      return write(area, rect => rect)
    }
    return { taking: null, widened, others: [], run }
  }
  const taking = grow ? takingOf(sheet, area, writing) : null
  const emptied = fill ? emptiedRecords(sheet, area) : null
  const isMove = from?.sheet === sheet && !from.isCopied
  const below = taking || isMove ? [] : recordsPassing(sheet, area)
  const store = <T>(write: WriteRecords<T>): T => {
    if (!taking) {
      const writeLikeOthers = from && !isMove ? followingOthers(sheet, area) : null
      const result = write(area, rect => rect)
      writeLikeOthers?.(area)
      return result
    }
    const { table } = taking
    const last = dataR2(table)
    const result = takeIn(sheet, taking, write)
    refilter(sheet, { r1: last + 1, r2: dataR2(table) })
    return result
  }
  const run = <T>(write: WriteRecords<T>): T => {
    const result = showingCents(sheet, [area], () => keepingTaken(sheet, [area], () => store(write)))
    const table = emptied && tableAt(sheet, emptied.r1, emptied.c1)
    if (table) fillRecords(sheet, table, emptied.r1, emptied.r2 - emptied.r1 + 1)
    goOnFromNew(sheet, below)
    return result
  }
  return {
    taking,
    widened,
    others: [...(emptied ? [withNeighbours(sheet, emptied)] : []), ...areasOfPassing(below)],
    run,
  }
}

/**
 * Copied cells as they go into an area: without the rows that weren't picked, if only some were. Formulas that read
 * other rows than their own become values then, unless they stay in their table.
 */
export const copiedInto = (block: Block, picked: Picked | null, sheet: Sheet, area: Rect): Block =>
  picked
    ? closeUp(block, picked, block.sheet === sheet && staysInTable(sheet, block.rect, area) ? 'all' : 'complete')
    : block

/** Cells that are moved: whole, or only some rows of them, counted from the first. */
export interface Moving {
  readonly sheet: Sheet
  readonly rect: Rect
  readonly rows: readonly number[] | null
}

/**
 * Moves cells to a place, as `planRecords` has said, or into the rows that show there. Records that come from
 * another sheet go on from those around them, and those that stay go on from one another. False when the cells
 * would come to lie on each other.
 */
export function moveRecords({ sheet: from, rect, rows }: Moving, to: Sheet, place: Rect, shown?: ShownRows): boolean {
  const comeFromOther = from !== to && !isWholeCol(rect)
  const moving = shown || comeFromOther ? (rows ?? numbersFrom(0, rect.r2 - rect.r1)) : []
  const going = moving.map(row => rect.r1 + row)
  const settle = comeFromOther ? readPastMoved(from, rect, going, to, place) : undefined
  const goOn = from === to && !isWholeCol(rect) ? goOnInNewOrder(to, rect, place) : undefined
  if (!shown) moveBlock(from, rect, to, { r: place.r1, c: place.c1 })
  else if (!movePicked(from, rect, moving, to, shown, place.c1)) return false
  settle?.()
  settleRecords(to, place)
  if (comeFromOther) goOnAmongOthers(to, place)
  goOn?.()
  return true
}
