// Column widths and row heights, in pixels at 100% zoom. While a header's border is dragged, sizes are written
// straight into the sheet; the command at the end of the drag takes that back first, so that its undo step
// starts from the sizes before.

import { isWholeCol, MAX_ROWS } from '../../../engine/core/index.ts'
import { sizeColumns, sizeRows } from '../../../engine/edit/sizes.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { measureColumns } from '../../sheet/fitting/columns.ts'
import { settingOf } from '../../window/undo/index.ts'

type Axis = 'col' | 'row'

/** Rows that follow a drag on the screen; those below could not be seen. */
const MOST_PREVIEWED = 5000
const WIDEST = 1700

const sizesOf = (sheet: Sheet, axis: Axis): Map<number, number> => (axis === 'col' ? sheet.colWidths : sheet.rowHeights)

/** Columns or rows being dragged, and the sizes that some of them had. */
interface Preview {
  sheet: Sheet
  axis: Axis
  index: number
  targets: readonly number[]
  before: ReadonlyMap<number, number | undefined>
}
const previews = new WeakMap<App, Preview>()

/** What a change at one header reaches: all selected columns or rows when it is one of those, else itself. */
function targetsAt(app: App, axis: Axis, index: number): readonly number[] {
  const isWhole = axis === 'col' ? app.isWholeCol(app.range) : app.isWholeRow(app.range)
  const selected = isWhole ? (axis === 'col' ? app.selectedCols() : app.selectedRows()) : []
  return selected.includes(index) ? selected : [index]
}

function startPreview(app: App, axis: Axis, index: number): Preview {
  const { sheet } = app
  const targets = targetsAt(app, axis, index)
  const top = app.grid.view.top
  const shown = axis === 'col' ? targets : targets.filter(r => r === index || r < sheet.freeze.rows || r >= top)
  const sizes = sizesOf(sheet, axis)
  const before = new Map(shown.slice(0, MOST_PREVIEWED).map(i => [i, sizes.get(i)]))
  before.set(index, sizes.get(index))
  return { sheet, axis, index, targets, before }
}

function preview(app: App, axis: Axis, index: number, size: number): void {
  let dragged = previews.get(app)
  if (dragged?.sheet !== app.sheet || dragged.axis !== axis || dragged.index !== index) {
    app.endSizePreview()
    dragged = startPreview(app, axis, index)
    previews.set(app, dragged)
  }
  const sizes = sizesOf(dragged.sheet, axis)
  for (const i of dragged.before.keys()) sizes.set(i, size)
  app.grid.invalidate()
}

/** Gives the rows of the whole sheet a height, those too that nothing stands in. */
function sizeAllRows(app: App, sheet: Sheet, height: number): void {
  if (height === 0) {
    sizeRows(sheet, app.selectedRows(), 0)
    return
  }
  sheet.defaultRowH = height
  sizeRows(sheet, new Set([...app.selectedRows(), ...sheet.rowHeights.keys(), ...sheet.hiddenRows]), height)
}

const isWholeSheet = (app: App): boolean => app.isWholeCol(app.range) && app.isWholeRow(app.range)

const operations = {
  /** Shows a width while a column's border is dragged. */
  previewColWidth(this: App, c: number, width: number): void {
    preview(this, 'col', c, width)
  },
  previewRowHeight(this: App, r: number, height: number): void {
    preview(this, 'row', r, height)
  },
  /** Puts the sizes back that were there before a drag. */
  endSizePreview(this: App): void {
    const dragged = previews.get(this)
    if (!dragged) return
    previews.delete(this)
    const sizes = sizesOf(dragged.sheet, dragged.axis)
    for (const [i, size] of dragged.before) {
      if (size === undefined) sizes.delete(i)
      else sizes.set(i, size)
    }
  },
  /** Gives a column a width, or all selected columns when it is one of them; 0 hides them. */
  setColWidths(this: App, c: number, width: number): void {
    const { sheet } = this
    this.endSizePreview()
    const targets = targetsAt(this, 'col', c)
    const resize = (): void => {
      sizeColumns(sheet, targets, width)
      if (width === 0) for (const col of targets) sheet.colWidths.delete(col)
    }
    this.act('Column Width', settingOf(sheet, 'formatCols'), resize, () => this.colWidthSet(width))
  },
  setRowHeights(this: App, r: number, height: number): void {
    const { sheet } = this
    this.endSizePreview()
    const resize = (): void => {
      if (isWholeSheet(this) && height > 0) {
        sizeAllRows(this, sheet, height)
        return
      }
      const targets = targetsAt(this, 'row', r)
      sizeRows(sheet, targets, height)
      if (height > 0) return
      for (const row of targets) {
        sheet.rowHeights.delete(row)
        sheet.autoRows.delete(row)
      }
    }
    this.act('Row Height', settingOf(sheet, 'formatRows'), resize, () => this.rowHeightSet(height))
  },
  /** Gives the selected columns a width; 0 hides them. */
  colWidthSet(this: App, width: number): void {
    const { sheet } = this
    const resize = (): void => sizeColumns(sheet, this.selectedCols(), width)
    this.act('Column Width', settingOf(sheet, 'formatCols'), resize, () => this.colWidthSet(width))
  },
  rowHeightSet(this: App, height: number): void {
    const { sheet } = this
    const resize = (): void => {
      if (this.sel.ranges.some(isWholeCol)) sizeAllRows(this, sheet, height)
      else sizeRows(sheet, this.selectedRows(), height)
    }
    this.act('Row Height', settingOf(sheet, 'formatRows'), resize, () => this.rowHeightSet(height))
  },

  /** Pixels that the contents of a column need between two rows; 0 when there is nothing in it. */
  measureColWidth(this: App, c: number, r1 = 0, r2 = MAX_ROWS - 1): number {
    return measureColumns(this, this.sheet, new Set([c]), r1, r2).get(c) ?? 0
  },
  /** Makes a column, or the selected ones, as wide as their contents. */
  autofitCols(this: App, c?: number): void {
    const { sheet, range } = this
    const fit = (): void => {
      const targets = new Set(c === undefined ? this.selectedCols() : targetsAt(this, 'col', c))
      const isWhole = c !== undefined || this.isWholeCol(range)
      const needed = measureColumns(this, sheet, targets, isWhole ? 0 : range.r1, isWhole ? MAX_ROWS - 1 : range.r2)
      for (const col of targets) {
        const width = needed.get(col)
        sheet.hiddenCols.delete(col)
        if (width) sheet.colWidths.set(col, Math.min(width / this.wb.widening, WIDEST))
        else sheet.colWidths.delete(col)
        sheet.autoCols.add(col)
      }
    }
    this.act('AutoFit Column Width', settingOf(sheet, 'formatCols'), fit, () => this.autofitCols())
  },
  /** Makes a row, or the selected ones, as high as their contents. */
  autofitRows(this: App, r?: number): void {
    const { sheet } = this
    const fit = (): void => {
      const targets = r === undefined ? this.selectedRows() : targetsAt(this, 'row', r)
      for (const row of targets) {
        sheet.hiddenRows.delete(row)
        sheet.rowHeights.delete(row)
        sheet.autoRows.delete(row)
        sheet.unfit(row)
      }
      this.wb.rowsHiddenChanged(sheet)
    }
    this.act('AutoFit Row Height', settingOf(sheet, 'formatRows'), fit, () => this.autofitRows())
  },
}
type SizeCommands = typeof operations
declare module '../../app.ts' {
  interface App extends SizeCommands {}
}

export function installSizes(app: typeof App): void {
  extend(app, operations)
}
