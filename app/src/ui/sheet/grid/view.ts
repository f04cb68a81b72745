// What the painting of cells asks of where they are painted: the grid on the screen, or a page on paper.
import type { Style } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import type { GridTheme } from './colors.ts'
import type { CellDisplay } from './display.ts'
import type { Box } from './drag.ts'
import type { GridLayout } from './layout.ts'
import type { Painter } from './painter.ts'

export interface CellView {
  readonly app: App
  readonly sheet: Sheet
  /** Zoom factor: 1 at 100%. */
  readonly z: number
  readonly theme: GridTheme
  readonly painter: Painter
  readonly layout: Pick<GridLayout, 'pl' | 'fc'> | null
  /** Colour of the gridlines; null where none are drawn. */
  readonly gridlines: string | null
  /** People work here: what the editor holds is left out, and the sheet's picture lies under the cells. */
  readonly isScreen: boolean
  /** Asks for another painting, because something has become ready. */
  readonly repaint: () => void
  cellDisplay(r: number, c: number, style: Style): CellDisplay | null
  rectOf(r1: number, c1: number, r2: number, c2: number): Box
}
