// Going to a place that is named by a text: an address, a defined name, whole rows or columns, on this
// sheet or another one. A text that could be a new name becomes the name of what is selected.
import {
  addr,
  inOrdinarySigns,
  MAX_COLS,
  MAX_ROWS,
  nameToCol,
  parseArea,
  quoteSheet,
  RangeRef,
} from '../../../engine/core/index.ts'
import { contains, isWholeCol, isWholeRow, rectBetween, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { CellContext, evaluate } from '../../../engine/evaluate/index.ts'
import { dataR1, dataR2 } from '../../../engine/tables/index.ts'
import type { Rect, SheetRect } from '../../../engine/types.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { expectsReference } from '../../sheet/editor/formula-text.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { mayShow } from '../review/finding-places.ts'

/** The cells that a defined name stands for, as a cell sees them; null when it stands for something else. */
function cellsOfName(sheet: Sheet, name: string, { r, c }: CellPos): SheetRect | null {
  if (!sheet.wb.getName(name, sheet)) return null
  try {
    const value = evaluate({ t: 'name', name }, new CellContext(sheet.wb, sheet, r, c))
    if (!(value instanceof RangeRef)) return null
    const { r1, c1, r2, c2 } = value
    return { sheet: value.sheet, r1, c1, r2, c2 }
  } catch {
    return null
  }
}

/** Two row or column numbers in any order, on all of the other axis. */
const wholeRows = (a: number, b: number): Rect => rectBetween({ r: a, c: 0 }, { r: b, c: MAX_COLS - 1 })
const wholeCols = (a: number, b: number): Rect => rectBetween({ r: 0, c: a }, { r: MAX_ROWS - 1, c: b })

/** The rectangle of an address: B2, B2:D9, C:E, 3:5 or R2C3, also in the signs of Japanese input methods. */
function rectOfAddress(typed: string): Rect | null {
  const text = inOrdinarySigns(typed)
  const area = parseArea(text)
  if (area) return area

  const cols = /^\$?([A-Z]{1,3}):\$?([A-Z]{1,3})$/i.exec(text)
  const rows = /^\$?(\d+):\$?(\d+)$/.exec(text)
  const r1c1 = /^R(\d+)C(\d+)$/i.exec(text)
  let rect: Rect | null = null
  if (cols) rect = wholeCols(nameToCol(cols[1]!), nameToCol(cols[2]!))
  else if (rows) rect = wholeRows(Number(rows[1]) - 1, Number(rows[2]) - 1)
  else if (r1c1) {
    const cell = { r: Number(r1c1[1]) - 1, c: Number(r1c1[2]) - 1 }
    rect = rectBetween(cell, cell)
  }
  return rect && contains(WHOLE_SHEET, rect) ? rect : null
}

/** What is said of a text that names no cells. */
export const NO_PLACE = "Reference isn't valid."

/** The data cells of a table. */
function cellsOfTable({ wb }: App, name: string): SheetRect | null {
  const { sheet, t } = wb.getTable(name) ?? {}
  return sheet && t ? { sheet, r1: dataR1(t), c1: t.c1, r2: dataR2(t), c2: t.c2 } : null
}

/** Whether a text could be a name: names have no blanks, and no cell has such an address. */
const looksLikeName = (text: string): boolean =>
  /^[\p{L}_\\][\p{L}\p{M}\p{N}_.]*$/u.test(text) && !/^[A-Za-z]{1,3}\d+$/.test(text)

/** Stores an open entry; a formula that waits for a reference stays open. False when the entry was refused. */
function leaveEntry({ editor }: App): boolean {
  const waits = editor.active && editor.isFormula() && expectsReference(editor.text, editor.input.selectionStart)
  return waits || editor.commit()
}

const state: {
  /** The reference gone to last, as it was typed. */
  lastGoto: string
} = { lastGoto: '' }

const operations = {
  ...state,

  /**
   * Activates the sheet, selects the cell and scrolls to it; says so when the sheet is hidden. Stores an open entry
   * first.
   */
  goToCell(this: App, sheet: Sheet, r: number, c: number): void {
    if (!leaveEntry(this)) return
    if (sheet !== this.sheet) {
      if (!mayShow(sheet)) return
      this.activateSheet(sheet)
    }
    this.selectCell(r, c)
    // A search must get on also where protection keeps people from selecting cells.
    if (sheet.protection && !this.inSelection(r, c)) this.setSelection({ r1: r, c1: c, r2: r, c2: c })
    this.noteSought()
    this.grid.scrollIntoView(r, c)
  },
  /** The cells that a typed reference or defined name means, or null. */
  parseRefText(this: App, text: string): SheetRect | null {
    text = text.trim()
    const bang = text.lastIndexOf('!')
    const name = text.slice(0, Math.max(0, bang)).replace(/^'|'$/g, '').replaceAll("''", "'")
    const sheet = bang > 0 ? this.wb.getSheet(name) : this.sheet
    if (!sheet) return null
    const reference = bang > 0 ? text.slice(bang + 1) : text
    const named = cellsOfName(sheet, reference, this.sel.active)
    if (named) return named
    const rect = rectOfAddress(reference)
    return rect && { sheet, ...rect }
  },
  /** Selects what a text refers to; false when that is nothing. */
  goToPlace(this: App, text: string): boolean {
    text = text.trim()
    const target = this.parseRefText(text) ?? cellsOfTable(this, text)
    if (!target) return false
    const { sheet, ...rect } = target
    if (sheet !== this.sheet) this.activateSheet(sheet)
    // Under a merged area a cell is hidden, and what is typed there, too.
    const shown = isWholeRow(rect) || isWholeCol(rect) ? rect : this.expandMerges(rect)
    this.setSelection(shown)
    this.noteSought()
    this.grid.scrollIntoView(shown.r1, shown.c1)
    this.lastGoto = text
    return true
  },
  /** Selects what a text refers to. A new name is given to the current range instead. Stores an open entry first. */
  goToReference(this: App, text: string): void {
    if (!leaveEntry(this)) return
    text = text.trim()
    if (this.goToPlace(text)) return
    if (looksLikeName(text) && !this.wb.getName(text, this.sheet)) {
      if (this.refusesCells()) return
      const { r1, c1, r2, c2 } = this.range
      const cells = r1 === r2 && c1 === c2 ? '' : `:${addr(r2, c2, true, true)}`
      const formula = `=${quoteSheet(this.sheet.name)}!${addr(r1, c1, true, true)}${cells}`
      this.act('Define Name', WORKBOOK, () => this.wb.defineName(text, formula))
      return
    }
    void this.dialogs.alert(NO_PLACE)
    this.refreshUI()
  },
}
type GoTo = typeof operations
declare module '../../app.ts' {
  interface App extends GoTo {}
}

export function installGoTo(app: typeof App): void {
  extend(app, operations)
}
