// Taking things out of cells.
import { KC, KR } from '../../engine/core/index.ts'
import type { Rect } from '../../engine/types.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { cellsIn } from '../undo/index.ts'

const LATER = { recalc: false }

/** Removes the links of the cells in a rectangle, but for those that a filter hides. */
export function clearLinks(sheet: Sheet, { r1, c1, r2, c2 }: Rect): void {
  for (const key of [...sheet.links.keys()]) {
    const r = KR(key)
    const c = KC(key)
    if (r >= r1 && r <= r2 && c >= c1 && c <= c2 && !sheet.isRowFiltered(r)) sheet.links.delete(key)
  }
}

const operations = {
  /** Clears the contents and links of the selected cells; formats, notes and merged areas stay. */
  clearContents(this: App): void {
    const { wb, sheet } = this
    if (this.pivotBlocks(sheet, this.sel.ranges)) {
      this.pivotWarning()
      return
    }
    const clear = (): void => {
      for (const range of this.sel.ranges) {
        const area = this.clipRange(range)
        // What a filter hides is not meant.
        for (const cell of cellsIn(sheet, area)) {
          if (cell.hasInput && !sheet.isRowFiltered(cell.r)) wb.setLiteral(sheet, cell.r, cell.c, null, null, LATER)
        }
        clearLinks(sheet, area)
      }
    }
    this.act('Clear', this.selScope(), clear, () => this.clearContents())
  },
}
type Clearing = typeof operations
declare module '../app.ts' {
  interface App extends Clearing {}
}

export function installClearing(app: typeof App): void {
  extend(app, operations)
}
