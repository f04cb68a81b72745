// When the PivotTable Fields pane and the ribbon's tabs for pivot tables show: they come with the active cell into a
// pivot table and go with it, unless the user has closed the pane.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { FieldsPane, PANE, WIDTH } from './fields-pane.ts'

const state: {
  /** The pane with the fields of a pivot table, once it has been open. */
  pivotPane: FieldsPane | null
  /** The user closed the pane: it no longer opens by itself. */
  pivotPaneHidden: boolean
  /** Whether the active cell was in a pivot table when this was looked at last. */
  wasInPivot: boolean
} = { pivotPane: null, pivotPaneHidden: false, wasInPivot: false }

/** Milliseconds within which a second click makes a double click. */
const DOUBLE_CLICK = 500

/** Whether a second click may follow where the pane would be: it would take a field out of the report. */
function awaitsClick({ grid }: App): boolean {
  const { x, time } = grid.pressed
  return Date.now() - time < DOUBLE_CLICK && x > grid.canvas.clientWidth - WIDTH
}

const operations = {
  ...state,

  openPivotPane(this: App): void {
    this.pivotPane ??= new FieldsPane(this)
    if (this.isPaneOpen(PANE)) this.pivotPane.render()
    else {
      const { grid, sel } = this
      const { r, c } = sel.active
      const isSeen = grid.isInSight({ r1: r, c1: c, r2: r, c2: c })
      this.pivotPane.open(() => grid.invalidate())
      // It takes the right side of the sheet, where that cell may be.
      if (isSeen) grid.scrollIntoView(r, c)
      grid.invalidate()
    }
  },
  /** Closes the pane as its user does: it stays closed until that user opens it again. */
  closePivotPane(this: App): void {
    this.pivotPaneHidden = true
    this.leavePane(PANE)
  },
  togglePivotPane(this: App): void {
    if (this.isPaneOpen(PANE)) {
      this.closePivotPane()
      return
    }
    this.pivotPaneHidden = false
    this.openPivotPane()
    this.refreshUI()
  },
  /** Shows the fields of the pivot table at the active cell, if the pane is open. */
  renderPivotPane(this: App): void {
    if (this.isPaneOpen(PANE)) this.pivotPane?.render()
  },

  /**
   * Has the pane and the ribbon follow the active cell into a pivot table and out of it. The grid calls it at the end
   * of every paint; `force` acts although nothing changed. Cells don't move under a pressed mouse: it would select
   * others.
   */
  refreshPivotTabs(this: App, force = false): void {
    if (this.grid.drag && !force) return
    const isIn = this.pivotHere() !== null
    if (isIn === this.wasInPivot && !force) return
    if (isIn && !force && !this.pivotPaneHidden && awaitsClick(this)) {
      setTimeout(() => this.grid.invalidate(), DOUBLE_CLICK)
      return
    }
    this.wasInPivot = isIn
    if (isIn && !this.pivotPaneHidden) this.openPivotPane()
    else if (!isIn) this.closePane(PANE)
    this.ribbon.followSelection()
  },
}
type PivotPane = typeof operations
declare module '../../app.ts' {
  interface App extends PivotPane {}
}

export function installPivotPane(app: typeof App): void {
  extend(app, operations)
}
