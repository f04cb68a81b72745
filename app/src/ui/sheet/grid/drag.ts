// A mouse drag in progress: what was pressed, and what letting go would do.
import type { Placement } from '../../../engine/drawing/shape/placement.ts'
import type { Rect } from '../../../engine/types.ts'
import type { CellTarget } from '../../widgets/dialogs.ts'
import type { Grid } from './grid.ts'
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
  /** Where it was pressed; null once the mouse has moved far enough to mean it. */
  from: Point | null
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
/** Belongs to what lies over the cells, and acts for itself. */
export interface ObjectDrag extends Started {
  type: `obj${string}`
  /** Shows what letting go at a point of the canvas would do. */
  move(point: Point, event: MouseEvent): void
  /** Makes the change. The grid has forgotten the drag by then. */
  up(event: MouseEvent): void
  /** Paints over the drawings what else the drag shows. */
  paint?(grid: Grid): void
  /** Frames that letting go would give to objects, by id: they are painted there. */
  frames?: ReadonlyMap<string, Placement> | null
  /** The objects stay, and copies of them get these frames. */
  copies?: boolean
}

export type GridDrag =
  FillDrag | MoveDrag | ResizeColDrag | ResizeRowDrag | SplitBarDrag | SelectDrag | PointDrag | ObjectDrag
