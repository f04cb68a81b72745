// Conditional formats: what the rules of a sheet make of each cell.
import type { Style } from '../engine/types.ts'
import type { Sheet } from '../engine/workbook/sheet.ts'
import type { App } from './app.ts'

export interface DataBar {
  /** Length as part of the cell's width. */
  pct: number
  color: string
  gradient: boolean
}
export interface CellIcon {
  set: string
  idx: number
  /** The icon stands instead of the value. */
  only?: boolean | undefined
}
/** What the rules that apply to a cell add to its own formatting. */
export interface ConditionalResult extends Style {
  readonly bar?: DataBar
  readonly icon?: CellIcon
}

export class CFEngine {
  readonly app: App
  constructor(app: App) {
    this.app = app
  }
  /** The result for one cell, or null when no rule applies. */
  eval(sheet: Sheet, r: number, c: number): ConditionalResult | null {
    return null
  }
}
