// What lies under a point of the grid's canvas: first where on the layout it falls, then, on the cells,
// which of the small controls that cells carry.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { type FilterTarget, showsButton } from '../../../engine/edit/filter/rows.ts'
import type { Grid } from './grid.ts'
import type { GridLayout, LayoutCol, LayoutRow } from './layout.ts'
import { listStrip } from './marks.ts'

/** A header or footer of a page in the Page Layout view. */
export interface PageZone {
  kind: 'header' | 'footer'
  /** 0 to 2 for its left, centre and right third. */
  part: number
  /** First row and column of the page. */
  r1: number
  c1: number
}

interface HitAt {
  /** Row and column, -1 where the area has none. */
  r: number
  c: number
}
export interface CellHit extends HitAt {
  area: 'cell'
  /** On the small square that fills cells by dragging. */
  fillHandle?: boolean
  /** On the edge by which the selected cells are moved. */
  onEdge?: boolean
  /** On a filter's button, and which filter's. */
  filterTarget?: FilterTarget
  /** On the button that opens the active cell's list. */
  validationBtn?: boolean
}
export type Hit =
  | CellHit
  | (HitAt & { area: 'ruler' | 'corner' })
  | (HitAt & { area: 'hf'; zone: PageZone })
  | (HitAt & { area: 'outlineLevel'; axis: 'row' | 'col'; level: number })
  | (HitAt & { area: 'outlineRow' | 'outlineCol'; level: number })
  /** With the column or row whose edge is near enough to be dragged. */
  | (HitAt & { area: 'colHeader'; resizeCol?: number })
  | (HitAt & { area: 'rowHeader'; resizeRow?: number })

/** Pixels on both sides of a header's edge where it can be taken. */
const EDGE = 3

/** The columns of the pane at x: in a split window the last one of the left pane runs on under the right one. */
function colsAt({ cols, hdrW, frozenW, splitC }: GridLayout, x: number): readonly LayoutCol[] {
  const inSplit = x < hdrW + frozenW
  return splitC ? cols.filter(({ split = false }) => split === inSplit) : cols
}
function rowsAt({ rows, hdrH, frozenH, splitR }: GridLayout, y: number): readonly LayoutRow[] {
  const inSplit = y < hdrH + frozenH
  return splitR ? rows.filter(({ split = false }) => split === inSplit) : rows
}

/** The column under x. In pages a column begins behind the one before it, so gaps belong to it. */
function colAt(layout: GridLayout, x: number): LayoutCol | undefined {
  const { cols, hdrW, pl } = layout
  const found = colsAt(layout, x).find(col => x < col.x + col.w && x >= (pl ? hdrW : col.x))
  return found ?? (x >= hdrW ? cols.at(-1) : undefined)
}
function rowAt(layout: GridLayout, y: number): LayoutRow | undefined {
  const { rows, hdrH, pl } = layout
  const found = rowsAt(layout, y).find(row => y < row.y + row.h && y >= (pl ? hdrH : row.y))
  return found ?? (y >= hdrH ? rows.at(-1) : undefined)
}

/** Where on the layout a point falls, `zone` being the page header or footer that is there. */
export function hitLayout(layout: GridLayout, x: number, y: number, zone: PageZone | null = null): Hit {
  const { hdrW, hdrH, olW, olH, rul, z } = layout
  const at = { r: -1, c: -1 }
  const levelAt = (offset: number): number => Math.floor((offset - 2) / (14 * z)) + 1

  if (rul > 0 && (x < rul || y < rul)) return { ...at, area: 'ruler' }
  if (zone && x >= hdrW && y >= hdrH) return { ...at, area: 'hf', zone }
  if (x < olW && y < hdrH) return { ...at, area: 'outlineLevel', axis: 'row', level: levelAt(x) }
  if (y < olH && x < hdrW) return { ...at, area: 'outlineLevel', axis: 'col', level: levelAt(y) }
  if (y < hdrH && x < hdrW) return { ...at, area: 'corner' }

  const c = colAt(layout, x)?.c ?? 0
  const r = rowAt(layout, y)?.r ?? 0
  if (olH > 0 && y >= rul && y < olH + rul) return { r: -1, c, area: 'outlineCol', level: levelAt(y) }
  if (olW > 0 && x >= rul && x < olW + rul) return { r, c: -1, area: 'outlineRow', level: levelAt(x) }
  if (y < hdrH) {
    const edge = colsAt(layout, x).find(col => Math.abs(col.x + col.w - x) <= EDGE * Math.max(1, z))
    return { r: -1, c, area: 'colHeader', ...(edge && { resizeCol: edge.c }) }
  }
  if (x < hdrW) {
    const edge = rowsAt(layout, y).find(row => Math.abs(row.y + row.h - y) <= EDGE)
    return { r, c: -1, area: 'rowHeader', ...(edge && { resizeRow: edge.r }) }
  }
  return { r, c, area: 'cell' }
}

/** Pixels at 100% zoom of the square buttons in cells. */
const BUTTON = 18
/** Pixels around the corner of the selection where the fill handle can be taken. */
const HANDLE = 4

const operations = {
  /** What lies under a point of the canvas. */
  hit(this: Grid, x: number, y: number): Hit {
    const layout = this.layout ?? this.computeLayout()
    const hit = hitLayout(layout, x, y, layout.pl ? this.plHitZone(x, y) : null)
    return hit.area === 'cell' ? this.cellControls(hit, x, y) : hit
  },

  /** Adds to a hit on the cells which control of a cell the point is on. */
  cellControls(this: Grid, hit: CellHit, x: number, y: number): CellHit {
    const { app, sheet, z } = this
    const { r, c } = hit
    const { ranges } = app.sel
    const button = BUTTON * z

    if (ranges.length === 1 && !app.editor.active && !app.hasSelectedDrawing()) {
      const { r1, c1, r2, c2 } = ranges[0]!
      const box = this.rectOf(r1, c1, Math.min(r2, MAX_ROWS - 1), Math.min(c2, MAX_COLS - 1))
      hit.fillHandle = Math.abs(box.x + box.w - x) <= HANDLE && Math.abs(box.y + box.h - y) <= HANDLE
    }
    hit.onEdge = this.isNearSelectionEdge({ x, y })
    for (const target of app.filterTargets(sheet)) {
      if (!showsButton(target, r, c)) continue
      const right = this.xOf(c) + sheet.colWidth(c) * z
      const bottom = this.yOf(r) + sheet.rowHeight(r) * z
      if (x > right - button && y > bottom - button) hit.filterTarget = target
    }
    // A filter's button lies in the cell and takes its corner; a list's lies beside it and leaves the fill handle free.
    if (hit.filterTarget) hit.fillHandle = false
    const list = hit.fillHandle ? null : listStrip(this)
    if (list) hit.validationBtn = x >= list.x && x < list.x + list.w && y >= list.y && y < list.y + list.h
    return hit
  },
}
export type HitOperations = typeof operations
export const hitTesting: HitOperations = operations
