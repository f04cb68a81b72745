// Taking things out of cells: contents, formats, links, notes. Rows that are hidden by a filter or a folded
// group, are spared: the user doesn't mean them.
import { KR } from '../../../engine/core/index.ts'
import { contains, holdsKey } from '../../../engine/core/rects.ts'
import { unmergeWhere } from '../../../engine/edit/blocks/index.ts'
import { Formatter } from '../../../engine/edit/formatter.ts'
import { keepsFormats } from '../../../engine/edit/locked.ts'
import { clearConditions, clearRules } from '../../../engine/rules/placing.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { usualStyle } from '../../../engine/workbook/sheets.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { deleting } from '../../window/hidden-cells.ts'

const WITHOUT_RECALC = { recalc: false }

function clearInputs(sheet: Sheet, area: Rect): void {
  const unseen = unseenRows(sheet)
  for (const cell of cellsIn(sheet, area)) {
    if (cell.hasInput && !unseen.has(cell.r)) sheet.wb.setLiteral(sheet, cell.r, cell.c, null, null, WITHOUT_RECALC)
  }
}

/** Takes the entries of cells in a rectangle out of a map by cell keys, except for hidden ones. */
export function clearKeys(sheet: Sheet, byKey: Map<number, unknown>, area: Rect): void {
  const unseen = unseenRows(sheet)
  for (const key of [...byKey.keys()]) {
    if (holdsKey(area, key) && !unseen.has(KR(key))) byKey.delete(key)
  }
}

/** Removes the links of the cells in a rectangle, except for hidden ones. */
export const clearLinks = (sheet: Sheet, area: Rect): void => clearKeys(sheet, sheet.links, area)

/** Plain cells, rows and columns, in the font of the workbook. */
function clearLooks(sheet: Sheet, range: Rect): void {
  const unseen = unseenRows(sheet)
  const plain = usualStyle(sheet.wb)
  new Formatter(sheet, (style, r) => (r >= 0 && unseen.has(r) ? style : plain)).format(range)
  unmergeWhere(sheet, area => contains(range, area))
}

const operations = {
  /** Clears the contents and links of the selected cells; formats, notes and merged areas stay. */
  clearContents(this: App): void {
    const { sheet } = this
    const clear = (): void => {
      for (const range of this.sel.ranges) {
        const area = this.clipRange(range)
        clearInputs(sheet, area)
        clearLinks(sheet, area)
      }
    }
    deleting(this, this.sel.ranges, () => this.act('Clear', this.selScope(), clear, () => this.clearContents()))
  },
  /** Makes the selected cells plain: their formats, merged areas and conditional formats go. */
  clearFormats(this: App): void {
    const { sheet } = this
    const clear = (): void => {
      for (const range of this.sel.ranges) {
        clearLooks(sheet, range)
        clearConditions(sheet, range)
      }
    }
    this.act('Clear Formats', this.selScope('formats'), clear, () => this.clearFormats())
  },
  /**
   * Empties the selected cells and takes their rules away; the sheet's own format stays. Fields of forms are only
   * emptied.
   */
  clearAll(this: App): void {
    const { sheet } = this
    if (keepsFormats(sheet)) {
      this.clearContents()
      return
    }
    const clear = (): void => {
      for (const range of this.sel.ranges) {
        const { allStyle } = sheet
        clearInputs(sheet, this.clipRange(range))
        clearLooks(sheet, range)
        sheet.allStyle = allStyle
        clearKeys(sheet, sheet.comments, range)
        clearLinks(sheet, range)
        clearRules(sheet, range)
      }
    }
    deleting(this, this.sel.ranges, () => this.act('Clear All', this.selScope(), clear, () => this.clearAll()))
  },
  /** Removes the links of the selected cells; what they show stays. */
  removeLinks(this: App): void {
    const { sheet } = this
    const clear = (): void => {
      for (const range of this.sel.ranges) clearLinks(sheet, range)
    }
    this.act('Remove Hyperlinks', this.selScope('links'), clear, () => this.removeLinks())
  },
}
type Clearing = typeof operations
declare module '../../app.ts' {
  interface App extends Clearing {}
}

export function installClearing(app: typeof App): void {
  extend(app, operations)
}
