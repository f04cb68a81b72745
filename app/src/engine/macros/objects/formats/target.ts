// What Font, Interior and Borders format: cells of a range, or a record that holds a format of its own, such as a
// conditional format.
import type { Side } from '../../../edit/shared-edges.ts'
import type { Rect, Style, StylePatch } from '../../../types.ts'
import type { PatchOf } from '../cells.ts'
import type { ModelObject } from '../model-object.ts'

export interface StyleTarget extends ModelObject {
  /** The format that is read: of a range that of its first cell. */
  readonly style: Style
  /** The format of the first of those cells that show an edge; undefined where there are none. */
  styleAt?(cellsOf: (area: Readonly<Rect>) => Rect): Style | undefined
  /** Changes formats. A function is asked for the patch of each cell; a record of its own calls it once. */
  format(patch: StylePatch | PatchOf): void
  /** Changes the formats of those cells of each area that show an edge. */
  formatEdge(cellsOf: (area: Readonly<Rect>) => Rect, patch: PatchOf): void
  /** Takes away what the neighbours of cells say of an edge that was changed. */
  settleEdge?(side: Side): void
}
