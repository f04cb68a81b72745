// A mouse drag in progress: what was pressed, and what letting go would do.
import type { Rect } from '../../../engine/types.ts'
import type { CellTarget } from '../../widgets/dialogs.ts'
import type { Pane } from './layout.ts'

/** A point of the canvas in pixels of the page. */
export interface Point {
  x: number
  y: number
}

/** A rectangle on the canvas in pixels of the page. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

interface Started {
  /** The pane that was pressed; null with a single one. Positions keep counting in it. */
  pane?: Pane | null
}

/** Pulls the fill handle. A target marked `shrink` is what stays of the source. */
export interface FillDrag extends Started {
  type: 'fill'
  src: Rect
  target: (Rect & { shrink?: boolean }) | null
}
/** Moves the selected cells, or copies them. */
export interface MoveDrag extends Started {
  type: 'move'
  src: Rect
  /** The cell that was pressed. */
  r0: number
  c0: number
  copy: boolean
  target: Rect | null
}
/** Moves a chart or pulls one of its handles. */
export interface ChartDrag extends Started {
  type: 'chartMove' | 'chartResize'
  id: string
  /** 0 to 7 clockwise from the top-left corner, -1 for the chart itself. */
  handle: number
  x0: number
  y0: number
  /** Where the chart was at the press. */
  r0: Box
  preview: Box | null
}
export interface ResizeColDrag extends Started {
  type: 'resizeCol'
  c: number
  x0: number
  /** Pixels at 100% zoom, at the press and as last shown. */
  w0: number
  w?: number
}
export interface ResizeRowDrag extends Started {
  type: 'resizeRow'
  r: number
  y0: number
  h0: number
  h?: number
}
export interface SplitBarDrag extends Started {
  type: 'splitBar'
  axis: 'x' | 'y' | 'xy'
}
export interface SelectDrag extends Started {
  type: 'cells' | 'cols' | 'rows'
}
/** Points at cells for a formula being edited or for a dialog, or at whole rows or columns of them. */
export interface PointDrag extends Started {
  type: 'point'
  target: CellTarget
  whole?: 'row' | 'col'
}
/** Belongs to the drawing objects. */
export interface ObjectDrag extends Started {
  type: `obj${string}`
  [field: string]: unknown
}

export type GridDrag =
  FillDrag | MoveDrag | ChartDrag | ResizeColDrag | ResizeRowDrag | SplitBarDrag | SelectDrag | PointDrag | ObjectDrag
