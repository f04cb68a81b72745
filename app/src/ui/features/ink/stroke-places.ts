// Ink objects keep their strokes in a frame of their own; drawing, joining and erasing count in pixels of the sheet.
import { boundsOf, strokesOf } from '../../../engine/drawing/ink/strokes.ts'
import { anchorAt } from '../../../engine/drawing/pixel-places.ts'
import type { InkObject, InkStroke } from '../../../engine/drawing/records.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import { objectsOf } from '../../../engine/drawing/shape/order.ts'
import type { App } from '../../app.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { placeOf, sheetPoint } from '../drawing/scene.ts'

/** The ink of the active sheet that shows. */
export const inkOf = (app: App): InkObject[] =>
  objectsOf(app.sheet).filter((o): o is InkObject => o.kind === 'ink' && !o.hidden && strokesOf(o).length > 0)

/** Paints over the cells in pixels of the sheet. */
export function paintOnSheet(grid: Grid, paint: (context: CanvasRenderingContext2D, zoom: number) => void): void {
  const { ctx, z } = grid
  const zero = sheetPoint(grid, { x: 0, y: 0 })
  ctx.save()
  ctx.scale(z, z)
  ctx.translate(-zero.x, -zero.y)
  paint(ctx, z)
  ctx.restore()
}

/** Whether ink lies as it was drawn, so that strokes in pixels of the sheet can join it. */
export const isUpright = ({ rot, flipH, flipV }: InkObject): boolean => !rot && !flipH && !flipV

/** Ink around strokes that lie in pixels of the sheet. */
export function inkAround(app: App, strokes: readonly InkStroke[]): Omit<InkObject, 'id'> & { kind: 'ink' } {
  const bounds = boundsOf(strokes)
  const rim = Math.max(...strokes.map(({ width }) => width)) / 2 + 1
  const x = Math.max(0, Math.floor(bounds.x - rim))
  const y = Math.max(0, Math.floor(bounds.y - rim))
  const w = Math.ceil(bounds.x + bounds.w + rim) - x
  const h = Math.ceil(bounds.y + bounds.h + rim) - y
  return {
    kind: 'ink',
    anchor: anchorAt(app.sheet, x, y),
    w,
    h,
    iw: w,
    ih: h,
    strokes: strokes.map(stroke => ({ ...stroke, points: stroke.points.map((at, i) => at - (i % 2 === 0 ? x : y)) })),
  }
}

/** Strokes of an ink object in pixels of the sheet. */
export function onSheet(app: App, ink: InkObject): InkStroke[] {
  const { x, y, w, h } = placeOf(app.sheet, ink)
  const [across, down] = [ink.iw > 0 ? w / ink.iw : 1, ink.ih > 0 ? h / ink.ih : 1]
  return strokesOf(ink).map(stroke => ({
    ...stroke,
    points: stroke.points.map((at, i) => (i % 2 === 0 ? x + at * across : y + at * down)),
  }))
}

/** Whether boxes touch or are no farther apart than a distance. */
export const near = (a: Box, b: Box, reach: number): boolean =>
  a.x - reach < b.x + b.w && b.x - reach < a.x + a.w && a.y - reach < b.y + b.h && b.y - reach < a.y + a.h
