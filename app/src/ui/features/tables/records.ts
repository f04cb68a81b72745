// Whole records and columns of the table that is selected: inserted and deleted without touching what stands beside it.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { areaOf, contains, sharedPart } from '../../../engine/core/rects.ts'
import { refilter } from '../../../engine/edit/filter/refilter.ts'
import { withColumnsBeside } from '../../../engine/edit/lists/entries-beside.ts'
import type { LineChange } from '../../../engine/edit/obstacles.ts'
import { isFilled } from '../../../engine/edit/room.ts'
import { insertColumn, insertRecords, removeColumn, removeRecords } from '../../../engine/edit/tables/records.ts'
import { besideRecord } from '../../../engine/edit/tables/typing.ts'
import { dataR1, dataR2 } from '../../../engine/tables/index.ts'
import type { Rect, Table } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { previousShownRow } from '../../../engine/workbook/shown.ts'
import { recordsOf } from '../../../engine/workbook/table-size.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { toastOfChange } from '../../widgets/index.ts'
import { cellsOf, placesOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { ENTRIES_STAYED } from '../lists/data-area.ts'
import { holdsRecords, shownRows, tellOfNumbers } from '../rows-columns/lines.ts'

/** The table that holds the whole selection. */
const tableAround = ({ sheet, sel, range }: App): Table | undefined =>
  sel.ranges.length === 1 ? sheet.tables.find(table => contains(table, range)) : undefined

/** Everything from a row or column of a table on moves, which a protected sheet must permit. */
const movingFrom = ({ sheet }: App, rect: Rect, permission: LineChange): Scope => {
  const isAllowed = sheet.protection?.[permission] === true
  return isAllowed ? { ...WORKBOOK, changes: cellsOf(sheet, [rect]).changes ?? [] } : placesOf(sheet, [rect])
}

const STAYED = `${ENTRIES_STAYED} To keep them together, undo this and choose "Entire row".`

/**
 * Call it before records below a row come or go, and what it returns afterwards: entries beside them may have stayed.
 */
function watchBeside(sheet: Sheet, { c1, r2, c2 }: Table, r1: number): () => void {
  const more = withColumnsBeside(sheet, { r1, c1, r2, c2 })
  if (!more) return () => {}
  const lastRow = (): number | undefined =>
    sheet
      .filled()
      .column(more.c1 < c1 ? c1 - 1 : c2 + 1)
      .at(-1)
  const before = lastRow()
  return () => {
    if (lastRow() === before) toastOfChange(STAYED, 12_000)
  }
}

const operations = {
  /** Whether the selection lies in one table, so that its records and columns come and go as a whole. */
  isInRecords(this: App): boolean {
    return tableAround(this) !== undefined
  },
  /** Inserts as many records as rows are selected, above them; on headings above the first one. False when refused. */
  insertTableRows(this: App): boolean {
    const { sheet, range, sel } = this
    const table = tableAround(this)
    if (!table) return false
    const count = range.r2 - range.r1 + 1
    const r = Math.min(Math.max(range.r1, dataR1(table)), dataR2(table) + 1)
    const insert = (): true => {
      insertRecords(sheet, table, r, count)
      refilter(sheet, { r1: r, r2: r + count - 1 })
      return true
    }
    const repeat = (): unknown => this.insertTableRows()
    const tellBeside = watchBeside(sheet, table, r - 1)
    if (!this.act('Insert Table Rows', movingFrom(this, { ...table, r1: r }, 'insertRows'), insert, repeat))
      return false
    tellBeside()
    tellOfNumbers(sheet, { ...table, r1: r, r2: MAX_ROWS - 1 }, 'row')
    this.setSelection({ ...range, r1: r, r2: r + count - 1 }, { r, c: sel.active.c })
    return true
  },
  /** Deletes the records that are selected, except for those that a filter hides. */
  deleteTableRows(this: App): boolean {
    const { sheet, range, sel } = this
    const table = tableAround(this)
    const [records] = table ? sharedPart(recordsOf(table), range) : []
    if (!table || !records) return false
    const remove = (): true => {
      removeRecords(sheet, table, shownRows(sheet, records))
      this.computeFilteredRows(sheet)
      return true
    }
    const repeat = (): unknown => this.deleteTableRows()
    const tellBeside = watchBeside(sheet, table, records.r1)
    const areMissed = isFilled(sheet, records)
    if (!this.act('Delete Table Rows', movingFrom(this, { ...table, r1: records.r1 }, 'deleteRows'), remove, repeat))
      return false
    tellBeside()
    if (areMissed) tellOfNumbers(sheet, { ...table, r1: records.r1, r2: MAX_ROWS - 1 }, 'row')
    this.selectCell(Math.min(records.r1, table.r2), sel.active.c)
    this.leaveHidden()
    return true
  },
  /** Inserts as many columns as are selected, to the left of them. */
  insertTableCols(this: App): boolean {
    const { sheet, range } = this
    const table = tableAround(this)
    if (!table) return false
    const insert = (): true => {
      for (let c = range.c1; c <= range.c2; c++) insertColumn(sheet, table, range.c1 - table.c1)
      return true
    }
    const repeat = (): unknown => this.insertTableCols()
    if (!this.act('Insert Table Columns', movingFrom(this, { ...table, c1: range.c1 }, 'insertCols'), insert, repeat))
      return false
    tellOfNumbers(sheet, { ...table, c1: range.c1, c2: MAX_COLS - 1 })
    this.setSelection(range)
    return true
  },
  deleteTableCols(this: App): boolean {
    const { sheet, range } = this
    const table = tableAround(this)
    if (!table) return false
    const remove = (): true => {
      for (let c = range.c1; c <= range.c2; c++) removeColumn(sheet, table, range.c1 - table.c1)
      this.computeFilteredRows(sheet)
      return true
    }
    const repeat = (): unknown => this.deleteTableCols()
    const areMissed = holdsRecords(sheet, { ...table, c1: range.c1, c2: range.c2 })
    if (!this.act('Delete Table Columns', movingFrom(this, { ...table, c1: range.c1 }, 'deleteCols'), remove, repeat))
      return false
    if (areMissed) tellOfNumbers(sheet, { ...table, c1: range.c1, c2: MAX_COLS - 1 })
    this.selectCell(range.r1, Math.min(range.c1, table.c2))
    return true
  },
}
type TableRecords = typeof operations
declare module '../../app.ts' {
  interface App extends TableRecords {}
}

/** Adds a record to the table that is selected, if the active cell is in its last one that shows. */
function addRecord(app: App): boolean {
  const { sheet, sel } = app
  const table = tableAround(app)
  if (!table || sheet.protection || sel.active.r !== previousShownRow(sheet, dataR2(table))) return false
  const r = dataR2(table) + 1
  const insert = (): true => {
    insertRecords(sheet, table, r)
    refilter(sheet, { r1: r, r2: r })
    return true
  }
  return app.act('Insert Table Rows', WORKBOOK, insert) === true
}

/** Tab in the last cell of the last record that shows begins a new one; false where it only goes on. */
function beginsRecord(app: App): boolean {
  const { sheet, sel, range } = app
  const { r, c } = sel.active
  const table = sel.ranges.length === 1 && areaOf(range) === 1 ? tableAround(app) : undefined
  if (!table || c !== table.c2 || sheet.protection) return false
  if (r < dataR1(table) || r !== previousShownRow(sheet, dataR2(table))) return false
  // Where the row below is blank, an entry there begins the record.
  if (besideRecord(sheet, sel.active, 1)) return false
  const at = { r: dataR2(table) + 1, c: table.c1 }
  if (app.forWholeGroup('Insert Table Rows', () => addRecord(app))) {
    app.selectCell(at.r, at.c)
    app.grid.scrollIntoView(at.r, at.c)
  }
  return true
}

export function installTableRecords(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'moveActive',
    'tables',
    previous =>
      function (dr, dc, extending = false, tabMode = false) {
        if (tabMode && dc > 0 && !extending && beginsRecord(this)) return
        previous.call(this, dr, dc, extending, tabMode)
      },
  )
}
