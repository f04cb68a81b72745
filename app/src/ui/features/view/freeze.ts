// Frozen rows and columns: they stay in place at the top and at the left while the rest scrolls.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { besideCells, fitLook } from '../../window/undo/index.ts'

type Kind = 'panes' | 'row' | 'col' | 'unfreeze'

/** How many rows and columns a command freezes. */
function frozenBy(app: App, kind: Kind): { rows: number; cols: number } {
  const { rows, cols } = app.sheet.freeze
  const { top, left } = app.grid.view
  // Where something is frozen already, the first row or column shown is that of the sheet.
  if (kind === 'row') return { rows: rows > 0 ? 1 : top + 1, cols: 0 }
  if (kind === 'col') return { rows: 0, cols: cols > 0 ? 1 : left + 1 }
  if (kind === 'unfreeze' || rows > 0 || cols > 0) return { rows: 0, cols: 0 }
  const { r, c } = app.startOfRange()
  return { rows: r, cols: c }
}

const operations = {
  /**
   * Freezes the rows above and the columns left of the active cell, or the rows or columns from the sheet's
   * first to the first one shown. "panes" frees what is frozen already.
   */
  freeze(this: App, kind: Kind): void {
    const { sheet } = this
    const change = (): boolean => {
      const before = sheet.freeze
      const { rows, cols } = frozenBy(this, kind)
      if (rows === before.rows && cols === before.cols) return false
      sheet.freeze = { rows, cols }
      fitLook(sheet, before)
      if (kind === 'row') this.grid.view.top = rows
      if (kind === 'col') this.grid.view.left = cols
      return true
    }
    this.act('Freeze Panes', besideCells(sheet), change, () => this.freeze(kind))
  },
}
type Freezing = typeof operations
declare module '../../app.ts' {
  interface App extends Freezing {}
}

export function installFreezing(app: typeof App): void {
  extend(app, operations)
}
