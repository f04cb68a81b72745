// Commands that write records: a table that they come below, or are too many for, takes them in as part of the same step.
import { areaOf } from '../../../engine/core/rects.ts'
import { type Taking, tableTaking, takeIn, type WriteRecords } from '../../../engine/edit/tables/growing.ts'
import { insertRecords } from '../../../engine/edit/tables/records.ts'
import { besideRecord } from '../../../engine/edit/tables/typing.ts'
import { dataR2, inTable } from '../../../engine/tables/index.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import type { Done } from '../../window/act.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'

/** Cells that a table's new records and columns take, with those that are written. */
function scopeOf(sheet: Sheet, rects: readonly Rect[], { table, rows, cols, moves }: Taking): Scope {
  const { changes = [] } = cellsOf(sheet, rects)
  if (moves || cols > 0) return { ...WORKBOOK, changes }
  const { r2, c1, c2 } = table
  return { type: 'cells', sheet, rects: [...rects, { r1: r2 + 1, c1, r2: r2 + rows, c2 }], changes }
}

/** The last record at the active cell's row, when the cell is its last. */
function lastRecordHere({ sheet, sel }: App): Table | undefined {
  const { r, c } = sel.active
  return sheet.tables.find(table => inTable(table, r, c) && c === table.c2 && r === dataR2(table))
}

const operations = {
  /**
   * Runs a change that writes records into an area of a sheet, as `act` does. A table takes them in where they belong to
   * it, unless AutoCorrect shall leave tables alone; the change is told the area where they go then. `others` are cells
   * elsewhere on the sheet that change, too.
   */
  writeRecords<T>(
    this: App,
    label: string,
    sheet: Sheet,
    area: Rect,
    write: WriteRecords<T>,
    { others = [], repeat }: { others?: readonly Rect[]; repeat?: () => void } = {},
  ): Done<T> | undefined {
    const rects = [...others, area]
    const taking = this.autoCorrectOptions().tableGrow === false ? null : tableTaking(sheet, area)
    if (!taking) return this.act(label, cellsOf(sheet, rects), () => write(area, rect => rect), repeat)
    const change = (): T => {
      const result = takeIn(sheet, taking, write)
      this.computeFilteredRows(sheet)
      return result
    }
    return this.act(label, scopeOf(sheet, rects, taking), change, repeat)
  },

  /** Begins a record below the last one of the table at the active cell; false when there is none or it can't get one. */
  beginRecord(this: App): boolean {
    const { sheet } = this
    const table = lastRecordHere(this)
    if (!table || sheet.protection) return false
    const r = dataR2(table) + 1
    const insert = (): true => {
      insertRecords(sheet, table, r)
      this.computeFilteredRows(sheet)
      return true
    }
    if (this.act('Insert Record', WORKBOOK, insert)) this.selectCell(r, table.c1)
    return true
  },
}
type Growing = typeof operations
declare module '../../app.ts' {
  interface App extends Growing {}
}

export function installTableGrowing(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'moveActive',
    previous =>
      function (dr, dc, extending = false, tabMode = false) {
        const isTab = tabMode && dc > 0 && !extending && this.sel.ranges.length === 1 && areaOf(this.range) === 1
        // Where the row below is blank, an entry there begins the record.
        const isFree = isTab && besideRecord(this.sheet, this.sel.active, dc) !== null
        if (!isTab || isFree || !this.beginRecord()) previous.call(this, dr, dc, extending, tabMode)
      },
  )
}
