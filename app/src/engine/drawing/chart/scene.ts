// A chart laid out: the shapes and texts to paint, from the bottom to the top, in pixels of the chart at 100%
// zoom. Each says what it belongs to, so that a press or the resting mouse finds it.
import type { MarkerShape } from '../records.ts'

/** A part of a chart that can be selected by itself. */
export type PartKind =
  | 'title'
  | 'legend'
  | 'xTitle'
  | 'yTitle'
  | 'categoryAxis'
  | 'valueAxis'
  | 'secondAxis'
  | 'series'
  | 'trend'
  | 'errors'
  | 'labels'
  | 'plot'
export interface Part {
  readonly kind: PartKind
  /** Position of the series in the chart's record. */
  readonly series?: number
  /** Position of the point; of a pie's legend entry too. Of a trend line, its place among those of its series. */
  readonly point?: number
  /** What a tip at the mouse says, where the series' name and number don't say it. */
  readonly says?: string
}

export interface Box {
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

interface Owned {
  readonly of?: Part | undefined
}
export interface BoxMark extends Box, Owned {
  readonly t: 'box'
  readonly fill?: string
  readonly line?: string
  /** Of the line; 1 when missing. */
  readonly width?: number
}
/** Points joined by lines; a NaN breaks the line. */
export interface PathMark extends Owned {
  readonly t: 'path'
  /** x and y in turn. */
  readonly points: ArrayLike<number>
  /** Position of the point that each corner shows. */
  readonly places?: ArrayLike<number> | undefined
  readonly line?: string
  readonly width?: number
  readonly dash?: readonly number[]
  readonly fill?: string
  /** 0 to 1. */
  readonly alpha?: number
  /** Where the path shows; what lies beyond is cut off. */
  readonly within?: Box | undefined
}
/** A part of a disc or ring; angles clockwise from the top, in radians. */
export interface SliceMark extends Owned {
  readonly t: 'slice'
  readonly x: number
  readonly y: number
  readonly inner: number
  readonly outer: number
  readonly from: number
  readonly to: number
  readonly fill: string
  readonly line: string
}
export interface DotsMark extends Owned {
  readonly t: 'dots'
  readonly points: ArrayLike<number>
  readonly places?: ArrayLike<number> | undefined
  /** Where dots show; those whose middle lies beyond are left out. */
  readonly within?: Box | undefined
  /** Diameter. */
  readonly size: number
  readonly fill: string
  readonly line?: string
  readonly shape?: MarkerShape | undefined
}
export interface TextMark extends Owned {
  readonly t: 'text'
  readonly text: string
  /** The text's left end, middle or right end, and the middle of its height. */
  readonly x: number
  readonly y: number
  readonly size: number
  readonly color: string
  readonly align: 'left' | 'center' | 'right'
  /** Degrees clockwise about (x, y). */
  readonly turn?: number
  /** Colour of an edge around the letters, where they stand over lines. */
  readonly halo?: string
  readonly bold?: boolean
}
export type Mark = BoxMark | PathMark | SliceMark | DotsMark | TextMark

export interface Scene {
  readonly w: number
  readonly h: number
  readonly marks: readonly Mark[]
  /** The area of the points. */
  readonly plot: Box
  /** Nothing is painted behind the chart. */
  readonly isClear?: boolean
}

/** Width of a text in pixels, in the chart's font at a size in pixels. */
export type Measure = (text: string, size: number) => number

/** Colours of what is not data. */
export interface Look {
  readonly area: string
  readonly border: string
  readonly title: string
  readonly text: string
  readonly grid: string
  readonly axis: string
}
export const LIGHT: Look = {
  area: '#ffffff',
  border: '#d9d9d9',
  title: '#404040',
  text: '#595959',
  grid: '#d9d9d9',
  axis: '#bfbfbf',
}
export const DARK: Look = {
  area: '#25282f',
  border: '#454a55',
  title: '#e6e7ea',
  text: '#b9bdc7',
  grid: '#3b3f49',
  axis: '#666c79',
}

/** Pixels of 9, 10 and 14 points. */
export const TEXT = 12
export const AXIS_TITLE = 13.33
export const TITLE = 18.67
export const LINE_HEIGHT = 1.25

// ---- finding what lies under a point ----

export const inBox = ({ x, y, w, h }: Box, px: number, py: number, around = 0): boolean =>
  px >= x - around && px <= x + w + around && py >= y - around && py <= y + h + around

/** Nearest corner of a path to a point, and its distance. */
function nearest(points: ArrayLike<number>, px: number, py: number): { at: number; distance: number } {
  let at = -1
  let distance = Number.POSITIVE_INFINITY
  for (let i = 0; i < points.length; i += 2) {
    const d = Math.hypot(points[i]! - px, points[i + 1]! - py)
    if (d < distance) {
      distance = d
      at = i / 2
    }
  }
  return { at, distance }
}

/** Distance from a point to the line between two others. */
function toSegment(px: number, py: number, x1: number, y1: number, x2: number, y2: number): number {
  const length = (x2 - x1) ** 2 + (y2 - y1) ** 2
  const along = length === 0 ? 0 : Math.min(1, Math.max(0, ((px - x1) * (x2 - x1) + (py - y1) * (y2 - y1)) / length))
  return Math.hypot(px - x1 - along * (x2 - x1), py - y1 - along * (y2 - y1))
}

function onLine(points: ArrayLike<number>, px: number, py: number, most: number): boolean {
  for (let i = 2; i < points.length; i += 2) {
    if (toSegment(px, py, points[i - 2]!, points[i - 1]!, points[i]!, points[i + 1]!) <= most) return true
  }
  return false
}

/** Whether a point lies inside a closed path. */
function inside(points: ArrayLike<number>, px: number, py: number): boolean {
  let isIn = false
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    const [x1, y1, x2, y2] = [points[i]!, points[i + 1]!, points[j]!, points[j + 1]!]
    if (y1 > py !== y2 > py && px < ((x2 - x1) * (py - y1)) / (y2 - y1) + x1) isIn = !isIn
  }
  return isIn
}

const TURN = 2 * Math.PI

function inSlice({ x, y, inner, outer, from, to }: SliceMark, px: number, py: number): boolean {
  const distance = Math.hypot(px - x, py - y)
  if (distance > outer || distance < inner) return false
  const angle = (Math.atan2(px - x, y - py) + TURN) % TURN
  return (angle >= from && angle <= to) || (angle + TURN >= from && angle + TURN <= to)
}

/** Pixels around lines and points where they are still meant. */
const REACH = 7

function textBox({ text, x, y, size, align, turn }: TextMark): Box {
  const w = text.length * size * 0.55
  const h = size * LINE_HEIGHT
  if (turn) return { x: x - h / 2, y: y - w / 2, w: h, h: w }
  return { x: align === 'left' ? x : align === 'right' ? x - w : x - w / 2, y: y - h / 2, w, h }
}

/** What a mark has under a point; null when it is not there. */
function under(mark: Mark, px: number, py: number): Part | null {
  const { of } = mark
  if (!of) return null
  switch (mark.t) {
    case 'box':
      // Bars too thin to hit are found beside them.
      return inBox(mark, px, py, Math.min(mark.w, mark.h) < 3 ? 2 : 0) ? of : null
    case 'slice':
      return inSlice(mark, px, py) ? of : null
    case 'text':
      return inBox(textBox(mark), px, py, 2) ? of : null
    case 'dots':
    case 'path': {
      if (mark.within && !inBox(mark.within, px, py, REACH)) return null
      const { at, distance } = nearest(mark.points, px, py)
      // Error bars are thin lines over the points that are usually meant.
      const reach = of.kind === 'errors' ? 2 : REACH
      if (distance <= reach) return mark.places ? { ...of, point: mark.places[at]! } : of
      const isHit =
        mark.t === 'path' && (mark.fill ? inside(mark.points, px, py) : onLine(mark.points, px, py, reach / 2))
      return isHit ? { ...of, ...(mark.places && mark.fill && { point: mark.places[at]! }) } : null
    }
  }
}

/** The part of a chart under a point, the topmost first; null over its bare area. */
export function partAt({ marks }: Scene, x: number, y: number): Part | null {
  for (let i = marks.length - 1; i >= 0; i--) {
    const part = under(marks[i]!, x, y)
    if (part) return part
  }
  return null
}
