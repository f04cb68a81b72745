// How the points of a series are marked.

import { kid, type XmlNode } from '../../../core/xml.ts'
import type { ChartSeries, MarkerShape } from '../../../drawing/records.ts'
import { numberOf, val, valOf } from './chart-parts.ts'
import { EMU } from './units.ts'

const SHAPES: ReadonlyMap<string | undefined, MarkerShape> = new Map([
  ['square', 'square'],
  ['diamond', 'diamond'],
  ['triangle', 'triangle'],
  ['x', 'cross'],
  ['plus', 'cross'],
  ['star', 'cross'],
])
/** Files say sizes in points. */
const POINT = 12_700 / EMU
const USUAL_SIZE = 5
const LARGEST = 72

/** The marks of a series, where they are not the usual ones. */
export function markerOf(series: XmlNode): Pick<ChartSeries, 'marker'> {
  const marker = kid(series, 'marker')
  const shape = SHAPES.get(valOf(marker, 'symbol'))
  const size = numberOf(marker, 'size') ?? USUAL_SIZE
  const isSized = size > 0 && size !== USUAL_SIZE
  if (!shape && !isSized) return {}
  return { marker: { ...(shape && { shape }), ...(isSized && { size: Math.round(size * POINT * 100) / 100 }) } }
}

export function markerXml({ shape, size }: NonNullable<ChartSeries['marker']> = {}): string {
  const points = size === undefined ? USUAL_SIZE : Math.min(LARGEST, Math.max(2, Math.round(size / POINT)))
  return val('c:symbol', shape === 'cross' ? 'x' : (shape ?? 'circle')) + val('c:size', points)
}
