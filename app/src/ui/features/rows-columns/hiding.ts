// Hiding and showing rows and columns. They keep their sizes meanwhile.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { settingOf } from '../../window/undo/index.ts'

const operations = {
  /** Hides the selected columns. */
  hideCols(this: App): void {
    const { sheet } = this
    const hide = (): void => {
      for (const c of this.selectedCols()) sheet.hiddenCols.add(c)
    }
    this.act('Hide Columns', settingOf(sheet, 'formatCols'), hide, () => this.hideCols())
  },
  hideRows(this: App): void {
    const { sheet } = this
    const hide = (): void => {
      for (const r of this.selectedRows()) sheet.hiddenRows.add(r)
      this.wb.rowsHiddenChanged(sheet)
    }
    this.act('Hide Rows', settingOf(sheet, 'formatRows'), hide, () => this.hideRows())
  },
  /** Shows the hidden columns within and right beside the selection. */
  unhideCols(this: App): void {
    const { sheet, sel } = this
    const first = Math.min(...sel.ranges.map(({ c1 }) => c1))
    const last = Math.max(...sel.ranges.map(({ c2 }) => c2))
    const show = (): boolean => {
      const before = sheet.hiddenCols.size
      for (let c = first - 1; c <= last + 1; c++) sheet.hiddenCols.delete(c)
      return sheet.hiddenCols.size < before
    }
    this.act('Unhide Columns', settingOf(sheet, 'formatCols'), show, () => this.unhideCols())
  },
  /** Shows the rows hidden by hand within and right beside the selection; those that a filter hides stay so. */
  unhideRows(this: App): void {
    const { sheet, sel } = this
    const first = Math.min(...sel.ranges.map(({ r1 }) => r1))
    const last = Math.max(...sel.ranges.map(({ r2 }) => r2))
    const show = (): boolean => {
      if (!sheet.hiddenRows.delete(first - 1, last + 1)) return false
      this.wb.rowsHiddenChanged(sheet)
      return true
    }
    this.act('Unhide Rows', settingOf(sheet, 'formatRows'), show, () => this.unhideRows())
  },
}
type Hiding = typeof operations
declare module '../../app.ts' {
  interface App extends Hiding {}
}

export function installHiding(app: typeof App): void {
  extend(app, operations)
}
