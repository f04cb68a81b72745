// Which charts and objects are on the canvas, and where. Thousands may lie on a sheet: their places are summed up
// once for each change of the workbook, and a frame looks closely only at those near the part that shows.

import { clamp } from '../../../engine/core/numbers.ts'
import { chartAbs, heightBefore, widthBefore } from '../../../engine/drawing/pixel-places.ts'
import type { Drawn } from '../../../engine/drawing/records.ts'
import { around, type Box, boxesOverlap } from '../../../engine/drawing/shape/boxes.ts'
import { type Drawing, inOrder, isShown } from '../../../engine/drawing/shape/order.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { Grid, Pane, Point } from '../../sheet/grid/index.ts'
import { kindOf, turnOf } from './kinds.ts'

interface Placed {
  drawing: Drawing
  /** What it covers of the sheet, turned as it is, in pixels at 100% zoom. */
  cover: Box
}
interface Scene {
  sheet: Sheet
  version: number
  placed: Placed[]
}
const scenes = new WeakMap<Grid, Scene>()

/** Pixels around a drawing's frame for lines, arrowheads, tips of callouts and shadows. */
export const reachOf = (o: Drawn): number => kindOf(o).reach?.(o) ?? 40 + Math.max(o.w, o.h) / 4

/** Remembers the tops of rows and left edges of columns that many anchors share. */
function edgesOf(sheet: Sheet): (axis: 'r' | 'c', index: number) => number {
  const known = { r: new Map<number, number>(), c: new Map<number, number>() }
  return (axis, index) => {
    let edge = known[axis].get(index)
    if (edge === undefined) {
      edge = axis === 'r' ? heightBefore(sheet, index) : widthBefore(sheet, index)
      known[axis].set(index, edge)
    }
    return edge
  }
}

function sceneOf(grid: Grid): Scene {
  const { sheet, app } = grid
  const known = scenes.get(grid)
  if (known?.sheet === sheet && known.version === app.version) return known
  const edge = edgesOf(sheet)
  const placed = inOrder(sheet).map(drawing => {
    const { anchor, w, h } = drawing.o
    const box = { x: edge('c', anchor.c) + anchor.dx, y: edge('r', anchor.r) + anchor.dy, w, h }
    const { x, y, w: wide, h: high } = around(box, turnOf(drawing.o))
    const more = reachOf(drawing.o)
    return { drawing, cover: { x: x - more, y: y - more, w: wide + 2 * more, h: high + 2 * more } }
  })
  const scene = { sheet, version: app.version, placed }
  scenes.set(grid, scene)
  return scene
}

/** Everything on the active sheet, the lowest first. */
export const drawingsOf = (grid: Grid): Drawing[] => sceneOf(grid).placed.map(({ drawing }) => drawing)

/** Where the cells of a pane begin on the canvas, and on the sheet at 100% zoom. */
function originOf(grid: Grid, pane: Pane | null): { x: number; y: number; left: number; top: number } {
  const layout = grid.layout ?? grid.computeLayout()
  const { sheet, view } = grid
  const { c0, r0 } = pane ?? { c0: view.left, r0: view.top }
  return {
    x: (pane ?? layout).colMap.get(c0)?.x ?? pane?.x ?? layout.hdrW,
    y: (pane ?? layout).rowMap.get(r0)?.y ?? pane?.y ?? layout.hdrH,
    left: widthBefore(sheet, c0),
    top: heightBefore(sheet, r0),
  }
}

const distanceTo = ({ x, y, w, h }: Box, at: Point): number =>
  Math.hypot(Math.max(x - at.x, 0, at.x - x - w), Math.max(y - at.y, 0, at.y - y - h))

/**
 * The pane that positions at a point count in: the current one or, where the sheet is shown as pages,
 * the cells of the nearest page.
 */
export function paneFor(grid: Grid, point: Point): Pane | null {
  if (grid.pane || !grid.layout?.pl) return grid.pane
  const [first, ...others] = grid.plPages()
  if (!first) return null
  return others.reduce(
    (best, page) => (distanceTo(page.paper, point) < distanceTo(best.paper, point) ? page : best),
    first,
  ).pane
}

/** A point of the canvas as pixels of the whole sheet at 100% zoom. Beside a page, its cells go on. */
export function sheetPoint(grid: Grid, point: Point): Point {
  const origin = originOf(grid, paneFor(grid, point))
  return { x: origin.left + (point.x - origin.x) / grid.z, y: origin.top + (point.y - origin.y) / grid.z }
}

/** The same for something that begins or ends there: in the margins of a page it is the nearest point of its cells. */
export function pagePoint(grid: Grid, point: Point): Point {
  const pane = grid.layout?.pl ? paneFor(grid, point) : null
  if (!pane) return sheetPoint(grid, point)
  const x = clamp(point.x, pane.x, pane.x + pane.w - 1)
  return sheetPoint(grid, { x, y: clamp(point.y, pane.y, pane.y + pane.h - 1) })
}

/** Where a box of the sheet lies on the canvas, in the pane that is being painted. */
export function canvasBox(grid: Grid, { x, y, w, h }: Box): Box {
  const { z } = grid
  const origin = originOf(grid, grid.pane)
  return { x: origin.x + (x - origin.left) * z, y: origin.y + (y - origin.top) * z, w: w * z, h: h * z }
}

/** What may show in the pane that is being painted or was pressed, the lowest first; hidden ones are left out. */
export function shown(grid: Grid): Drawing[] {
  const { placed } = sceneOf(grid)
  if (placed.length === 0) return []
  const layout = grid.layout ?? grid.computeLayout()
  const visible = placed.filter(({ drawing }) => isShown(drawing))
  const { pane, z } = grid
  // Between pages there is room that the sheet itself does not have.
  if (layout.pl && !pane) return visible.map(({ drawing }) => drawing)
  const origin = originOf(grid, pane)
  const part = { x: origin.left, y: origin.top, w: (pane?.w ?? layout.W) / z, h: (pane?.h ?? layout.H) / z }
  // A row or column that is being dragged may already have moved what lies behind it.
  const reach = { x: part.x - 400, y: part.y - 400, w: part.w + 800, h: part.h + 800 }
  return visible.filter(({ cover }) => boxesOverlap(cover, reach)).map(({ drawing }) => drawing)
}

/** The sheet's rectangle that an object covers, in pixels at 100% zoom. */
export const placeOf = (sheet: Sheet, o: Drawing['o']): Box => chartAbs(sheet, o)
