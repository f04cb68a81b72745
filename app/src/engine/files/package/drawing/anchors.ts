// Anchors tie drawings to cells: files name the cells under their corners, the program the one under the top-left
// corner and the size.

import { MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { inCircle } from '../../../drawing/shape/boxes.ts'
import type { Anchor } from '../../../types.ts'
import { kid, tag, textOf, type XmlNode } from '../../../xml.ts'
import type { Places, SheetPlaces } from './places.ts'
import type { Transform } from './read-objects.ts'
import { EMU, emu } from './units.ts'
import type { Box } from './write-objects.ts'

/** Drawings turned by about a quarter cover cells as if their frame were turned. */
export function isSideways(degrees: number | undefined): boolean {
  const turn = inCircle(degrees ?? 0)
  return (turn >= 45 && turn < 135) || (turn >= 225 && turn < 315)
}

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

/** The corners of a rectangle of the sheet. */
export const cornersXml = (places: SheetPlaces, { x, y, w, h }: Box): string =>
  markerXml('xdr:from', markerAt(places, x, y)) + markerXml('xdr:to', markerAt(places, x + w, y + h))

/** Where a drawing's frame lies on the sheet, and the rectangle that its corners stand for. */
export function frameOf(
  { cols, rows }: SheetPlaces,
  { anchor, w, h, rot }: { anchor: Anchor; w: number; h: number; rot?: number },
): { frame: Box; covered: Box } {
  const frame = { x: cols.before(anchor.c) + anchor.dx, y: rows.before(anchor.r) + anchor.dy, w, h }
  if (!isSideways(rot)) return { frame, covered: { ...frame, x: Math.max(0, frame.x), y: Math.max(0, frame.y) } }
  const x = Math.max(0, frame.x + (w - h) / 2)
  const y = Math.max(0, frame.y + (h - w) / 2)
  return { frame, covered: { x, y, w: h, h: w } }
}

/** A chart's corners: its own cell, and the one that its size leads to. */
export function chartCornersXml(
  places: SheetPlaces,
  { anchor, w, h }: { anchor: Anchor; w: number; h: number },
): string {
  const { r, c, dx, dy } = anchor
  const end = markerAt(places, places.cols.before(c) + dx + w, places.rows.before(r) + dy + h)
  return markerXml('xdr:from', { col: c, colOff: dx, row: r, rowOff: dy }) + markerXml('xdr:to', end)
}

export const anchorXml = (corners: string, content: string): string =>
  `<xdr:twoCellAnchor editAs="oneCell">${corners}${content}<xdr:clientData/></xdr:twoCellAnchor>`

// ---- reading ----

const numberIn = (node: XmlNode | undefined, name: string): number => Number(textOf(kid(node, name))) || 0
const clamp = (i: number, count: number): number => Math.min(count - 1, Math.max(0, Math.trunc(i)))

function markerOf(corner: XmlNode): Marker {
  return {
    col: clamp(numberIn(corner, 'col'), MAX_COLS),
    colOff: numberIn(corner, 'colOff') / EMU,
    row: clamp(numberIn(corner, 'row'), MAX_ROWS),
    rowOff: numberIn(corner, 'rowOff') / EMU,
  }
}

const attributeOf = (node: XmlNode | undefined, name: string): number => (Number(node?.attrs.get(name)) || 0) / EMU

function anchorAt({ cols, rows }: SheetPlaces, x: number, y: number): Anchor {
  const col = cols.at(Math.max(0, x))
  const row = rows.at(Math.max(0, y))
  return { r: row.i, c: col.i, dx: Math.round(col.offset), dy: Math.round(row.offset) }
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
    placed.w = Math.round(attributeOf(size, 'cx')) || placed.w
    placed.h = Math.round(attributeOf(size, 'cy')) || placed.h
  }
  const at = whole && element.name === 'absoluteAnchor' ? kid(element, 'pos') : undefined
  if (at) placed.anchor = anchorAt(places, attributeOf(at, 'x'), attributeOf(at, 'y'))
  return placed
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
  const [x, y] = from ? corner(markerOf(from)) : at ? [attributeOf(at, 'x'), attributeOf(at, 'y')] : [xf.x, xf.y]
  let [w, h] = size ? [attributeOf(size, 'cx'), attributeOf(size, 'cy')] : [xf.w, xf.h]
  if (from && to) {
    const [right, bottom] = corner(markerOf(to))
    w = right - x
    h = bottom - y
  }
  const [boxW, boxH] = !xf.w && isSideways(xf.rot) ? [h, w] : [w, h]
  const own = { w: xf.w || boxW, h: xf.h || boxH }
  const least = isLine ? 0 : 1
  return {
    anchor: anchorAt(places, x + w / 2 - own.w / 2, y + h / 2 - own.h / 2),
    w: Math.max(least, Math.round(own.w)),
    h: Math.max(least, Math.round(own.h)),
  }
}
