// Commands that write records: a table that they come below, or are too many for, takes them in as part of the same
// step.
import { contains, holdsCell, overlaps } from '../../../engine/core/rects.ts'
import { areTyped } from '../../../engine/edit/blocks/own-entries.ts'
import { tableOfColumns, tablesIn } from '../../../engine/edit/blocks/tables.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { areasOfPassing, goOnFromNew, recordsPassing } from '../../../engine/edit/passed-over.ts'
import { isFilled } from '../../../engine/edit/room.ts'
import { fillRecords } from '../../../engine/edit/tables/calculated.ts'
import {
  endsInTotals,
  followingOthers,
  isEmptied,
  mayHave,
  type Taking,
  tableTaking,
  takeIn,
  type WriteRecords,
} from '../../../engine/edit/tables/growing.ts'
import { tableOfRecords } from '../../../engine/edit/tables/records.ts'
import { keepingTaken } from '../../../engine/edit/taken-formats.ts'
import { dataR1, dataR2, tableAt } from '../../../engine/tables/index.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import { formulasReading } from '../../../engine/workbook/indexing.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import { recordsOf } from '../../../engine/workbook/table-size.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Done } from '../../window/act.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { watchWriting } from '../notices/index.ts'

/** Records that a command writes, and what else it changes. */
export interface Writing {
  /** Cells that the records come from. They are emptied, unless the records are copied. */
  from?: { sheet: Sheet; rect: Rect; isCopied?: boolean }
  /** The first cells of the area go on through the rest of it. */
  isFill?: boolean
  /** They are whole columns, which may have much below that is no record. */
  areCols?: boolean
  /** The command itself, for Repeat. */
  repeat?: () => void
}

/** What a change touches that writes into an area, with the rows and columns that a table gets. */
function scopeOf(sheet: Sheet, area: Rect, { from }: Writing, taking: Taking | null): Scope {
  const emptied = from?.isCopied ? undefined : from
  const isHere = !emptied || emptied.sheet === sheet
  const { changes = [] } = cellsOf(sheet, emptied && isHere ? [emptied.rect, area] : [area])
  if (!isHere || (taking && (taking.moves || taking.cols > 0))) return { ...WORKBOOK, changes }
  const { rects } = changes[0] as { rects: readonly Rect[] }
  if (!taking) return { type: 'cells', sheet, rects, changes }
  // The last record may go on from new ones.
  const { r2, c1, c2 } = taking.table
  return { type: 'cells', sheet, rects: [...rects, { r1: r2, c1, r2: r2 + taking.rows, c2 }], changes }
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
 * Whether cells of a table's records are a new one when they go below the last one: whole records are, and typed entries
 * with which they calculate.
 */
function areRecords(table: Table, { sheet, rect }: { sheet: Sheet; rect: Rect }, area: Rect): boolean {
  const records = recordsOf(table)
  if (!contains(records, rect)) return false
  if (tableOfRecords(sheet, rect) === table) return true
  const isRead = ({ sheet: on, r, c }: Cell): boolean => on === sheet && holdsCell(records, r, c)
  return rect.c1 === area.c1 && areTyped(sheet, rect) && [...formulasReading(sheet, rect)].some(isRead)
}

/**
 * The table that takes in what is written into an area. Tables that move beside it are no new records, and neither are
 * cells of its own, unless whole records go to its end.
 */
function takingOf(
  app: App,
  sheet: Sheet,
  area: Rect,
  { from, isFill = false, areCols = false }: Writing,
): Taking | null {
  const isTable = from && !tableAt(sheet, area.r1, area.c1) && tablesIn(from.sheet, from.rect).length > 0
  if (app.autoCorrectOptions().tableGrow === false || isTable || areCols) return null
  const asRows = takingRows(sheet, area, { from })
  if (asRows) return asRows
  const taking = tableTaking(sheet, area, {
    areRecords: from?.isCopied === true && tableOfRecords(from.sheet, from.rect) !== undefined,
    withTotals: from !== undefined && endsInTotals(from.sheet, from.rect),
  })
  const isMoved = taking && from?.sheet === sheet && !from.isCopied && overlaps(from.rect, taking.table)
  const isOverEnd = taking !== null && taking.rows > 0 && (!taking.moves || area.r1 <= dataR2(taking.table))
  const isNew = isMoved && isOverEnd && areRecords(taking.table, from, area)
  const isOwn = isMoved && !isNew
  // Totals that go on below themselves bring no records, and neither does what stands below them.
  const isOfTotals = isFill && taking !== null && taking.rows > 0 && area.r1 >= taking.table.r2 && taking.table.totals
  return isOwn || isOfTotals ? null : taking
}

/** The table beyond whose last column some of its own are moved, without a gap; undefined for other cells. */
function tableOfMoved(app: App, sheet: Sheet, area: Rect, { from }: Writing): Table | undefined {
  if (!from || from.isCopied || from.sheet !== sheet || sheet.protection) return undefined
  if (app.autoCorrectOptions().tableGrow === false) return undefined
  const table = tableOfColumns(sheet, from.rect)
  const isBeyond = table && area.r1 === from.rect.r1 && area.c1 <= table.c2 + 1 && area.c2 > table.c2
  if (!isBeyond) return undefined
  const added = { ...table, c1: table.c2 + 1, c2: area.c2 }
  if (unseenRows(sheet).hasAny(table.r1, table.r2)) return undefined
  return mayHave(sheet, table, added) && !isFilled(sheet, added) ? table : undefined
}

/** Records of a table that were emptied and are written again now, over all its columns; null for all other cells. */
function emptiedRecords(app: App, sheet: Sheet, { r1, c1, r2 }: Rect): Rect | null {
  const table = tableAt(sheet, r1, c1)
  if (!table || r1 < dataR1(table) || app.autoCorrectOptions().tableFill === false) return null
  const last = Math.min(r2, dataR2(table))
  return r1 <= last && isEmptied(sheet, table, r1, last) ? { r1, c1: table.c1, r2: last, c2: table.c2 } : null
}

const operations = {
  /**
   * Runs a change that writes records into an area of a sheet, as `act` does. A table takes them in where they belong
   * to it, unless AutoCorrect is told to leave tables alone; `write` is told the area where they go then. For other
   * lists the user is asked afterwards.
   */
  writeRecords<T>(
    this: App,
    label: string,
    sheet: Sheet,
    area: Rect,
    write: WriteRecords<T>,
    writing: Writing = {},
  ): Done<T> | undefined {
    const own = tableOfMoved(this, sheet, area, writing)
    if (own) {
      const change = (): T => {
        sheet.wb.resizeTable(sheet, own, { ...own, c2: area.c2 })
        return write(area, rect => rect)
      }
      return this.act(
        label,
        { ...WORKBOOK, changes: scopeOf(sheet, area, writing, null).changes },
        change,
        writing.repeat,
      )
    }
    const taking = takingOf(this, sheet, area, writing)
    const emptied = emptiedRecords(this, sheet, area)
    const isMove = writing.from?.sheet === sheet && !writing.from.isCopied
    const below = taking || isMove ? [] : recordsPassing(sheet, area)
    const tell = watchWriting(this, sheet, area, writing)
    const store = (): T => {
      if (!taking) {
        const { from } = writing
        const isNew = from?.isCopied || (from && from.sheet !== sheet)
        const writeLikeOthers = isNew ? followingOthers(sheet, area) : null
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
    const change = (): T => {
      const result = keepingTaken(sheet, [area], store)
      const table = emptied && tableAt(sheet, emptied.r1, emptied.c1)
      if (table) fillRecords(sheet, table, emptied.r1, emptied.r2 - emptied.r1 + 1)
      goOnFromNew(sheet, below)
      return result
    }
    const scope = scopeOf(sheet, area, writing, taking)
    const others = [...(emptied ? [emptied] : []), ...areasOfPassing(below)]
    const whole = scope.type === 'cells' ? { ...scope, rects: [...scope.rects, ...others] } : scope
    const done = this.act(label, whole, change, writing.repeat)
    if (done !== undefined) tell(taking?.area ?? null)
    return done
  },
}
type Growing = typeof operations
declare module '../../app.ts' {
  interface App extends Growing {}
}

export function installTableGrowing(app: typeof App): void {
  extend(app, operations)
}
