// What the panes of the Format Cells dialog start from and hand over.
import type { CellValue, Style, StylePatch } from '../../../../engine/types.ts'
import type { App } from '../../../app.ts'

export interface Start {
  app: App
  /** What shows at the active cell: every field starts from it, whatever the other selected cells have. */
  style: Style
  /** The active cell's value. */
  value: CellValue
}

export interface Pane {
  element: HTMLElement
  /** The formatting that the fields stand for; a key without a value is a property that has none. */
  collect(): StylePatch
}
