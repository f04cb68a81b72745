// Anchors tie drawings to cells: files name the cells under their corners, the program the one under the top-left
// corner and the size.

import { MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { clamp } from '../../../core/numbers.ts'
import { kid, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import { type Anchored, frameOf, isSideways } from '../../../drawing/covered.ts'
import { boxOf, cover, isHidden } from '../../../drawing/follow-cells.ts'
import { anchorIn, type Places, type SheetPlaces } from '../../../drawing/pixel-places.ts'
import type { CellPlacement, CellSpan, Chart, DrawingObject } from '../../../drawing/records.ts'
import type { Anchor } from '../../../types.ts'
import { isOff } from '../reading.ts'
import type { Transform } from './read-objects.ts'
import { EMU, emu, pixelsIn } from './units.ts'
import type { Box } from './write-objects.ts'

// ---- writing ----

interface Marker {
  col: number
  colOff: number
  row: number
  rowOff: number
}

const markerXml = (name: string, { col, colOff, row, rowOff }: Marker): string =>
  tag(
    name,
    {},
    `<xdr:col>${col}</xdr:col><xdr:colOff>${emu(colOff)}</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${emu(rowOff)}</xdr:rowOff>`,
  )

function markerAt({ cols, rows }: SheetPlaces, x: number, y: number): Marker {
  const col = cols.at(x)
  const row = rows.at(y)
  return { col: col.i, colOff: col.offset, row: row.i, rowOff: row.offset }
}

/** The top-left corner of a rectangle of the sheet. */
export const cornerXml = (places: SheetPlaces, { x, y }: Box): string => markerXml('xdr:from', markerAt(places, x, y))
/** Both corners of it. */
export const cornersXml = (places: SheetPlaces, box: Box): string =>
  cornerXml(places, box) + markerXml('xdr:to', markerAt(places, box.x + box.w, box.y + box.h))

/** A chart's corners: its own cell, and the one that its size leads to. */
export function chartCornersXml(
  places: SheetPlaces,
  { anchor, w, h }: { anchor: Anchor; w: number; h: number },
): string {
  const { r, c, dx, dy } = anchor
  const end = markerAt(places, places.cols.before(c) + dx + w, places.rows.before(r) + dy + h)
  return markerXml('xdr:from', { col: c, colOff: dx, row: r, rowOff: dy }) + markerXml('xdr:to', end)
}

/** A place in rows and columns as a marker; in hidden cells it counts their full size. */
function placeXml(name: string, { cols, rows }: SheetPlaces, row: number, r: number, col: number, c: number): string {
  const [colOff, rowOff] = [(c - col) * cols.fullSize(col), (r - row) * rows.fullSize(row)]
  return markerXml(name, { col, colOff, row, rowOff })
}
/** The corners of cells that are hidden, where other programs show the drawing again with them. */
export const startXml = (places: SheetPlaces, { r1, c1 }: CellSpan): string =>
  placeXml('xdr:from', places, Math.floor(r1), r1, Math.floor(c1), c1)
export function endXml(places: SheetPlaces, { r1, c1, r2, c2 }: CellSpan): string {
  const lastOf = (start: number, end: number): number => Math.max(Math.floor(start), Math.ceil(end) - 1)
  return placeXml('xdr:to', places, lastOf(r1, r2), r2, lastOf(c1, c2), c2)
}

/**
 * An anchor with its content. Other programs measure columns a little differently: drawings that say nothing of cells
 * keep their size there.
 */
export const anchorXml = (corners: string, content: string, editAs: CellPlacement = 'oneCell'): string =>
  `<xdr:twoCellAnchor editAs="${editAs}">${corners}${content}<xdr:clientData/></xdr:twoCellAnchor>`

/** The same for what says that it moves with cells and keeps its size. */
export const sizedAnchorXml = (start: string, { w, h }: Box, content: string): string =>
  `<xdr:oneCellAnchor>${start}${tag('xdr:ext', { cx: emu(w), cy: emu(h) })}${content}<xdr:clientData/></xdr:oneCellAnchor>`

/** An anchor where there are no cells. */
export const absoluteAnchorXml = ({ x, y, w, h }: Box, content: string): string =>
  `<xdr:absoluteAnchor>${tag('xdr:pos', { x: emu(x), y: emu(y) })}${tag('xdr:ext', { cx: emu(w), cy: emu(h) })}${content}<xdr:clientData/></xdr:absoluteAnchor>`

/** What the protection of a sheet and its printing mean for a drawing. */
export const clientDataXml = ({ locked, print }: ClientData): string =>
  tag('xdr:clientData', {
    fLocksWithSheet: locked === false ? '0' : undefined,
    fPrintsWithSheet: print === false ? '0' : undefined,
  })

// ---- reading ----

/** Charts of files have them, too. */
type ClientData = Pick<DrawingObject, 'locked' | 'print'>

export function clientDataIn(anchor: XmlNode): ClientData {
  const attrs = kid(anchor, 'clientData')?.attrs
  return {
    ...(isOff(attrs?.get('fLocksWithSheet')) && { locked: false }),
    ...(isOff(attrs?.get('fPrintsWithSheet')) && { print: false }),
  }
}

const numberIn = (node: XmlNode | undefined, name: string): number => Number(textOf(kid(node, name))) || 0
const indexIn = (node: XmlNode, name: string, count: number): number =>
  clamp(Math.trunc(numberIn(node, name)), 0, count - 1)

function markerOf(corner: XmlNode): Marker {
  return {
    col: indexIn(corner, 'col', MAX_COLS),
    colOff: numberIn(corner, 'colOff') / EMU,
    row: indexIn(corner, 'row', MAX_ROWS),
    rowOff: numberIn(corner, 'rowOff') / EMU,
  }
}

export interface Placed {
  anchor: Anchor
  w: number
  h: number
}

/** Charts are never taken wider or higher than this many columns or rows. */
const MOST_COLS = 500
const MOST_ROWS = 2000

const spanOf = (places: Places, from: number, to: number, most: number): number =>
  places.before(Math.min(to, from + most)) - places.before(from)

/**
 * Where a chart, slicer or ink lies: from its corners, and `whole` also from the size and place that other anchors
 * give. Without any it has the usual size of a chart at the first cell.
 */
export function placedChart(element: XmlNode, places: SheetPlaces, least = { w: 60, h: 40 }, whole = false): Placed {
  const placed: Placed = { anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 480, h: 288 }
  const [from, to] = ['from', 'to'].map(name => kid(element, name))
  const start = from && markerOf(from)
  if (start) {
    placed.anchor = { r: start.row, c: start.col, dx: Math.round(start.colOff), dy: Math.round(start.rowOff) }
  }
  if (start && to) {
    const end = markerOf(to)
    const w = spanOf(places.cols, start.col, end.col, MOST_COLS) - start.colOff + end.colOff
    const h = spanOf(places.rows, start.row, end.row, MOST_ROWS) - start.rowOff + end.rowOff
    placed.w = Math.round(Math.max(least.w, w))
    placed.h = Math.round(Math.max(least.h, h))
  } else if (whole) {
    const size = kid(element, 'ext')
    placed.w = Math.round(pixelsIn(size, 'cx')) || placed.w
    placed.h = Math.round(pixelsIn(size, 'cy')) || placed.h
  }
  const at = whole && element.name === 'absoluteAnchor' ? kid(element, 'pos') : undefined
  if (at) placed.anchor = anchorIn(places, pixelsIn(at, 'x'), pixelsIn(at, 'y'))
  return placed
}

/** Controls are never smaller than this. */
const LEAST = { w: 8, h: 8 }

/**
 * Where a control or embedded document lies, by the element with its properties; null when that doesn't say. The
 * drawing of the older format counts in pixels of the screen on which the file was saved.
 */
export function placedControl(properties: XmlNode | undefined, places: SheetPlaces): Placed | null {
  const corners = kid(properties, 'anchor')
  return corners && kid(corners, 'from') && kid(corners, 'to') ? placedChart(corners, places, LEAST) : null
}

/** Where a drawing object lies: its frame, before it is turned. */
export function placedObject(element: XmlNode, xf: Transform, places: SheetPlaces, isLine: boolean): Placed {
  const [from, to] = ['from', 'to'].map(name => kid(element, name))
  const corner = (marker: Marker): [number, number] => [
    places.cols.before(marker.col) + marker.colOff,
    places.rows.before(marker.row) + marker.rowOff,
  ]
  const at = kid(element, 'pos')
  const size = kid(element, 'ext')
  const [x, y] = from ? corner(markerOf(from)) : at ? [pixelsIn(at, 'x'), pixelsIn(at, 'y')] : [xf.x, xf.y]
  let [w, h] = size ? [pixelsIn(size, 'cx'), pixelsIn(size, 'cy')] : [xf.w, xf.h]
  if (from && to) {
    const [right, bottom] = corner(markerOf(to))
    w = right - x
    h = bottom - y
  }
  const [boxW, boxH] = !xf.w && isSideways(xf.rot) ? [h, w] : [w, h]
  const isUpright = xf.rot === 0 && w > 0 && h > 0
  // What is sized with its cells reaches from corner to corner: the size beside them may be from before those changed.
  // Anything else has its own size, however wide columns are here.
  const isStretched = isUpright && to !== undefined && (element.attrs.get('editAs') ?? 'twoCell') === 'twoCell'
  const own = isStretched ? { w, h } : { w: xf.w || boxW, h: xf.h || boxH }
  const least = isLine ? 0 : 1
  return {
    anchor: isUpright ? anchorIn(places, x, y) : anchorIn(places, x + w / 2 - own.w / 2, y + h / 2 - own.h / 2),
    w: Math.max(least, Math.round(own.w)),
    h: Math.max(least, Math.round(own.h)),
  }
}

/** What happens to a drawing when the cells under it change. `own` is set for files that this program has saved. */
export function placementIn(anchor: XmlNode, own: boolean): Pick<DrawingObject, 'placement'> {
  const editAs = anchor.attrs.get('editAs')
  if (anchor.name === 'absoluteAnchor' || editAs === 'absolute') return { placement: 'absolute' }
  if (anchor.name === 'oneCellAnchor' || (editAs === 'oneCell' && !own)) return { placement: 'oneCell' }
  // What says nothing is written as "oneCell".
  return editAs === 'oneCell' ? {} : { placement: 'twoCell' }
}

/** The same for a slicer or timeline, which keeps its size unless the file says otherwise. */
export function controlPlacement({ attrs }: XmlNode): Pick<DrawingObject, 'placement'> {
  const editAs = attrs.get('editAs') ?? 'twoCell'
  return editAs === 'absolute' || editAs === 'twoCell' ? { placement: editAs } : {}
}

/** Has a drawing lie over the cells that its anchor names when some of them are hidden: it comes back with them. */
export function placeOverHidden(drawn: Chart | DrawingObject, anchor: XmlNode, places: SheetPlaces): void {
  const from = kid(anchor, 'from')
  const to = drawn.placement === 'oneCell' ? undefined : kid(anchor, 'to')
  if (drawn.placement === 'absolute' || !from || !(to || drawn.placement)) return
  // What reaches out of its first cell still starts in it.
  const at = (axis: Places, i: number, offset: number, most = 1 - 1e-6): number =>
    i + Math.min(most, Math.max(0, offset) / (axis.fullSize(i) || 1))
  const { cols, rows } = places
  const start = markerOf(from)
  const [r1, c1] = [at(rows, start.row, start.rowOff), at(cols, start.col, start.colOff)]
  const end = to && markerOf(to)
  const span = end
    ? { r1, c1, r2: at(rows, end.row, end.rowOff, 1), c2: at(cols, end.col, end.colOff, 1) }
    : { r1, c1, r2: r1, c2: c1 }
  placeOver(drawn, span, places, !end)
}

/** The same for the cells between two corners; or only for the first corner, where a drawing keeps its size. */
export function placeOver(drawn: Chart | DrawingObject, span: CellSpan, places: SheetPlaces, keepsSize: boolean): void {
  if (span.r2 < span.r1 || span.c2 < span.c1 || !isHidden(places, span)) return
  const { w, h } = frameOf(places, drawn as Anchored).covered
  cover(drawn, keepsSize ? { ...boxOf(places, span), w, h } : boxOf(places, span), places)
  drawn.over = span
}
