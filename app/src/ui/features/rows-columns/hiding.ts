// Hiding and showing rows and columns. They keep their sizes meanwhile.
import { MAX_ROWS } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { keepTrue, type NoticeAction, notices, toast } from '../../widgets/index.ts'
import { settingOf } from '../../window/undo/index.ts'

/** Milliseconds: long enough to read a notice and to go to its button. */
const SHOWN = 10_000

/** Says where the hidden rows or columns are when none were found at the selection, and offers to show all. */
function tellHidden(app: App, lines: 'rows' | 'columns', count: number, showAll: () => void): void {
  const { sheet } = app
  const tellWhile = (isTrue: () => boolean, text: string, action?: NoticeAction): void =>
    keepTrue(notices.show(text, SHOWN, action), () => (isTrue() ? text : null))
  if (count > 0) {
    const run = (): void => {
      if (app.sheet === sheet) showAll()
      app.grid.canvas.focus()
    }
    const text = `No ${lines} are hidden here, but ${count} elsewhere on this sheet.`
    const countNow = (): number => (lines === 'rows' ? sheet.hiddenRows : sheet.hiddenCols).size
    tellWhile(() => countNow() === count, text, { label: 'Show all', run })
  } else if (lines === 'rows' && sheet.filteredRows.size > 0) {
    const text = 'A filter hides these rows. To see them all, click Clear on the Data tab.'
    tellWhile(() => sheet.filteredRows.size > 0, text)
  } else toast(`No ${lines} are hidden on this sheet.`)
}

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
    const show = (columns: readonly number[]): void => {
      const unhide = (): void => {
        for (const c of columns) sheet.hiddenCols.delete(c)
      }
      this.act('Unhide Columns', settingOf(sheet, 'formatCols'), unhide, () => this.unhideCols())
    }
    const all = [...sheet.hiddenCols]
    const here = all.filter(c => c >= first - 1 && c <= last + 1)
    if (here.length > 0) show(here)
    else tellHidden(this, 'columns', all.length, () => show([...sheet.hiddenCols]))
  },
  /** Shows the rows hidden by hand within and right beside the selection; those that a filter hides stay so. */
  unhideRows(this: App): void {
    const { sheet, sel } = this
    const first = Math.min(...sel.ranges.map(({ r1 }) => r1))
    const last = Math.max(...sel.ranges.map(({ r2 }) => r2))
    const show = (from: number, to: number): void => {
      const unhide = (): void => {
        sheet.hiddenRows.delete(from, to)
        this.wb.rowsHiddenChanged(sheet)
      }
      this.act('Unhide Rows', settingOf(sheet, 'formatRows'), unhide, () => this.unhideRows())
    }
    const { hiddenRows } = sheet
    if (hiddenRows.hasAny(first - 1, last + 1)) show(first - 1, last + 1)
    else tellHidden(this, 'rows', hiddenRows.size, () => show(0, MAX_ROWS - 1))
  },
}
type Hiding = typeof operations
declare module '../../app.ts' {
  interface App extends Hiding {}
}

export function installHiding(app: typeof App): void {
  extend(app, operations)
}
