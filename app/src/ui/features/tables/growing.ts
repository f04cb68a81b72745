// Commands that write records: a table that they come below, or are too many for, takes them in as part of the same step.
import { type Taking, tableTaking, takeIn, type WriteRecords } from '../../../engine/edit/tables/growing.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { Done } from '../../window/act.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'

/** Cells that a table's new records and columns take, with those that are written. */
function scopeOf(sheet: Sheet, rects: readonly Rect[], { table, rows, cols, moves }: Taking): Scope {
  const { changes = [] } = cellsOf(sheet, rects)
  if (moves || cols > 0) return { ...WORKBOOK, changes }
  const { r2, c1, c2 } = table
  return { type: 'cells', sheet, rects: [...rects, { r1: r2 + 1, c1, r2: r2 + rows, c2 }], changes }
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
}
type Growing = typeof operations
declare module '../../app.ts' {
  interface App extends Growing {}
}

export function installTableGrowing(app: typeof App): void {
  extend(app, operations)
}
