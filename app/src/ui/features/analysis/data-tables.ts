// Data tables fill themselves again: once the window is idle after a change, and before the workbook is saved or
// printed. None of it is an undo step.
import { fillDataTable, followDataTables, refreshDataTables } from '../../../engine/analysis/what-if/data-tables.ts'
import type { DataTable } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { Printer } from '../printing/index.ts'

/** Milliseconds after a change until the tables follow. */
const IDLE_AFTER = 60
/** Milliseconds; a table that last took longer waits for Calculate Now, and the status bar says so. */
const LONGEST = 300
/** In place of that number where all tables wait for Calculate Now. */
const NONE = -1

/** Workbooks whose tables follow soon, or are being filled. */
const busy = new WeakSet<Workbook>()

const operations = {
  /** Computes a data table and writes its results. */
  fillDataTable(sheet: Sheet, table: DataTable): void {
    fillDataTable(sheet, table)
  },
  /** Fills every data table again; whether there was any. */
  refreshDataTables(this: App): boolean {
    return refreshDataTables(this.wb)
  },
  /**
   * Fills the data tables that no longer show what their formulas give, except for those that take longer than allowed.
   */
  followDataTables(this: App, longest?: number): void {
    const { wb } = this
    if (wb.batchDepth > 0 || wb.sheets.every(({ dataTables }) => dataTables.length === 0)) return
    const isAutomatic = wb.calcMode === 'auto' && wb.calcModeDetail !== 'semi'
    busy.add(wb)
    try {
      followDataTables(wb, isAutomatic ? longest : NONE)
    } finally {
      busy.delete(wb)
    }
  },
}
type DataTables = typeof operations
declare module '../../app.ts' {
  interface App extends DataTables {}
}

export function installDataTables(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'setWorkbook',
    previous =>
      function (wb, uid) {
        previous.call(this, wb, uid)
        const follow = (): void => {
          busy.delete(wb)
          if (this.wb !== wb) return
          this.followDataTables(LONGEST)
          this.updateCalcBadge()
        }
        const followSoon = (): void => {
          if (busy.has(wb) || wb.sheets.every(({ dataTables }) => dataTables.length === 0)) return
          busy.add(wb)
          setTimeout(follow, IDLE_AFTER)
        }
        wb.onChange(followSoon)
        followSoon()
      },
  )
  wrap(
    app,
    'readyToLeave',
    'dataTables',
    previous =>
      async function (request) {
        const isReady = await previous.call(this, request)
        if (isReady) this.followDataTables()
        return isReady
      },
  )
  wrap(
    Printer,
    'exportPdf',
    previous =>
      function (...args) {
        this.app.followDataTables()
        return previous.apply(this, args)
      },
  )
  wrap(
    Printer,
    'print',
    previous =>
      function (...args) {
        this.app.followDataTables()
        return previous.apply(this, args)
      },
  )
}
