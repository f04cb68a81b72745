// Charts, sparklines, drawing objects, ink and pages, as the grid, keys and the clipboard call them.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { Point } from '../../sheet/grid/index.ts'

/** One of the user's pens. */
export interface Pen {
  id: string
  tool: 'pen' | 'pencil' | 'highlighter'
  color: string
  /** Pixels. */
  width: number
}

export interface DrawTool {
  tool: 'pen' | 'pencil' | 'highlighter' | 'lasso' | 'eraser' | 'pointEraser'
  penId?: string
}

const state: {
  /** What the Eraser button erases with. */
  eraserKind: 'eraser' | 'pointEraser'
} = { eraserKind: 'eraser' }

export const drawing = {
  ...state,

  // objects
  /** A picture of cells is being taken: nothing that belongs to the window is drawn. */
  capturing: false,
  /** The picture is to look as printed: without the sheet's background. */
  withoutBackground: false,
  /** A press on the body of a control that is not selected; true when it acted. */
  controlMouseDown(control: DrawingObject, point: Point, event: MouseEvent): boolean {
    return false
  },
}
