// What typed entries, tables and the grid tell each other.
import type { SheetRect } from '../../../engine/types.ts'

/** An arrow between a formula and what it reads. */
export interface TraceArrow {
  from: SheetRect
  to: SheetRect
  offSheet: boolean
}
