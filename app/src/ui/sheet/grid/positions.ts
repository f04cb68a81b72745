// From cells to places on the canvas. Within a pane (`withPane`) positions count in that pane, since
// a row or column of a split window can show twice.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { Anchor } from '../../../engine/types.ts'
import { nextShownRow, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { Box } from './drag.ts'
import type { Grid } from './grid.ts'
import type { Pane } from './layout.ts'

/** Positions farther off the canvas than this are only known to be off it. */
const BEYOND = 5000

interface Walk {
  /** A line whose position is known, and that position. */
  from: number
  at: number
  /** Size of the canvas along the axis. */
  end: number
  /** Size of a line on the canvas, with what stands between it and the next one. */
  sizeOf(index: number): number
  /** Skips lines without a size, towards larger or smaller indexes. */
  next(index: number): number
  previous(index: number): number
}

/** Position of any line, found from one whose position is known. */
function walkTo(index: number, { from, at, end, sizeOf, next, previous }: Walk): number {
  if (index >= from) {
    for (let i = next(from); i < index && at <= end + BEYOND; i = next(i + 1)) at += sizeOf(i)
  } else {
    for (let i = previous(from - 1); i >= index && at >= -BEYOND; i = previous(i - 1)) at -= sizeOf(i)
  }
  return at
}

const each = (index: number): number => index

const operations = {
  /** The pane under a point; null outside the panes, or when there is only one. */
  paneAt(this: Grid, x: number, y: number): Pane | null {
    const panes = this.layout?.panes ?? []
    if (panes.length < 2) return null
    return panes.find(p => x >= p.x && x < p.x + p.w && y >= p.y && y < p.y + p.h) ?? null
  },
  /** The pane that the current drag began in, as it shows now: the sheet may have scrolled since. */
  paneOfDrag(this: Grid): Pane | null {
    const pane = this.drag?.pane
    return pane ? (this.computeLayout().panes.find(({ x, y }) => x === pane.x && y === pane.y) ?? pane) : null
  },
  /** Runs something with positions measured in one pane. */
  withPane<T>(this: Grid, pane: Pane | null, run: () => T): T {
    const before = this.pane
    this.pane = pane
    try {
      return run()
    } finally {
      this.pane = before
    }
  },

  /** Left edge of a column on the canvas, visible or not. */
  xOf(this: Grid, c: number): number {
    const layout = this.layout ?? this.computeLayout()
    const { sheet, pane } = this
    const { z } = layout
    const known = pane ? pane.colMap.get(c) : layout.colMap.get(c)
    if (known) return known.x
    const axis = { end: layout.W, next: each, previous: each }
    const sizeOf = (col: number): number => sheet.colWidth(col) * z
    if (pane) return walkTo(c, { ...axis, from: pane.c0, at: pane.cols[0]?.x ?? pane.x, sizeOf })
    const frozen = c < layout.fc && layout.cols.find(col => col.frozen)
    if (frozen) return walkTo(c, { ...axis, from: frozen.c, at: frozen.x, sizeOf })
    const { left } = this.view
    const from = { ...axis, from: left, at: layout.colMap.get(left)?.x ?? layout.hdrW + layout.frozenW }
    if (!layout.pl) return walkTo(c, { ...from, sizeOf })
    return walkTo(c, { ...from, sizeOf: col => sizeOf(col) + this.plPreCol(col + 1) })
  },
  /** Top edge of a row on the canvas, visible or not. */
  yOf(this: Grid, r: number): number {
    const layout = this.layout ?? this.computeLayout()
    const { sheet, pane } = this
    const { z } = layout
    const known = pane ? pane.rowMap.get(r) : layout.rowMap.get(r)
    if (known) return known.y
    const axis = {
      end: layout.H,
      next: (row: number) => nextShownRow(sheet, row),
      previous: (row: number) => previousShownRow(sheet, row),
    }
    const sizeOf = (row: number): number => sheet.rowHeight(row) * z
    if (pane) return walkTo(r, { ...axis, from: pane.r0, at: pane.rows[0]?.y ?? pane.y, sizeOf })
    const frozen = r < layout.fr && layout.rows.find(row => row.frozen)
    if (frozen) return walkTo(r, { ...axis, from: frozen.r, at: frozen.y, sizeOf })
    const { top } = this.view
    const from = { ...axis, from: top, at: layout.rowMap.get(top)?.y ?? layout.hdrH + layout.frozenH }
    if (!layout.pl) return walkTo(r, { ...from, sizeOf })
    return walkTo(r, { ...from, next: each, previous: each, sizeOf: row => sizeOf(row) + this.plPreRow(row + 1) })
  },

  /** The rectangle of cells on the canvas; its last row and column must lie on the sheet. */
  rectOf(this: Grid, r1: number, c1: number, r2: number, c2: number): Box {
    const { sheet, z } = this
    const x = this.xOf(c1)
    const y = this.yOf(r1)
    const right = c2 === c1 ? x : this.xOf(c2)
    const bottom = r2 === r1 ? y : this.yOf(r2)
    return { x, y, w: right + sheet.colWidth(c2) * z - x, h: bottom + sheet.rowHeight(r2) * z - y }
  },
  /** The place of a chart or drawing object. */
  chartRect(this: Grid, record: { anchor: Anchor; w: number; h: number }): Box {
    const { z } = this
    const { r, c, dx, dy } = record.anchor
    return { x: this.xOf(c) + dx * z, y: this.yOf(r) + dy * z, w: record.w * z, h: record.h * z }
  },
}
export type PositionOperations = typeof operations
export const positions: PositionOperations = operations

/** A rectangle of cells cut to the sheet: selections of whole rows and columns may end beyond it. */
export const onSheet = <T extends { r2: number; c2: number }>(range: T): T => ({
  ...range,
  r2: Math.min(range.r2, MAX_ROWS - 1),
  c2: Math.min(range.c2, MAX_COLS - 1),
})
