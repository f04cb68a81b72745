// Sparklines: the shape of a row of numbers in a single cell. What lies where is worked out here, in pixels of the
// cell at any zoom.
import { isColor } from '../../core/colors.ts'
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import type { Rect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ReadCells, readCells } from '../chart/cells.ts'
import { checkedRef } from '../chart/checked-references.ts'
import { cornersOf, pieces } from '../chart/paths.ts'
import type { Sparkline } from '../records.ts'

export const SPARK_COLOR = '#e8772e'
export const SPARK_NEGATIVE = '#d9534f'

export type SparkType = Sparkline['type']

/** Each point stands in the place of its cell. */
const IN_ORDER = { places: null, order: null }

/** Numbers of more cells than this are remembered between two paints. */
const MANY = 500

/** Cells of a whole column. A shape of more has no room in a cell, and takes too long to read. */
const MOST = MAX_ROWS

/** The numbers that a sparkline shows, NaN for blanks; null when its cells are gone, or too many. */
export function sparkValues(home: Sheet, src: unknown): Float64Array | null {
  const ref = checkedRef(src)
  if (!ref) return null
  const size = (ref.r2 - ref.r1 + 1) * (ref.c2 - ref.c1 + 1)
  if (size > MOST) return null
  if (size > MANY) {
    const cells = readCells(home, ref)
    const { numbers } = cells ?? { numbers: null }
    cells?.watch()
    return numbers
  }
  const sheet = ref.s === null || ref.s === undefined ? home : home.wb.sheetByUid(ref.s)
  return sheet ? new ReadCells(sheet, ref).numbers : null
}

export interface SparkBar {
  x: number
  y: number
  w: number
  h: number
  isNegative: boolean
}
export interface SparkDot {
  x: number
  y: number
  color: string
}
export interface SparkShape {
  /** Colour of the line and of the bars, and that of negative ones. */
  color: string
  negative: string
  /** The line between the gaps, x and y in turn. */
  lines: number[][]
  bars: SparkBar[]
  dots: SparkDot[]
}

/** Positions of the lowest and the highest number; null when there is none. */
function extremes(values: Float64Array): { low: number; high: number } | null {
  let low = -1
  let high = -1
  for (let i = 0; i < values.length; i++) {
    const v = values[i]!
    if (Number.isNaN(v)) continue
    if (low < 0 || v < values[low]!) low = i
    if (high < 0 || v > values[high]!) high = i
  }
  return low < 0 ? null : { low, high }
}

/** A bar for each number, which goes from one value to another as `ends` says. */
function barsOf(values: Float64Array, w: number, ends: (value: number) => [from: number, to: number]): SparkBar[] {
  const each = w / values.length
  const gap = each > 3 ? Math.min(2, each * 0.25) : 0
  return Array.from(values, (value, i) => ({ value, i }))
    .filter(({ value }) => !Number.isNaN(value))
    .map(({ value, i }) => {
      const [from, to] = ends(value)
      return { x: i * each, y: Math.min(from, to), w: each - gap, h: Math.abs(to - from), isNegative: value < 0 }
    })
}

/** Where the line, bars and marked points of a sparkline lie in a box of a size. */
export function sparkShape(sparkline: Partial<Sparkline>, values: Float64Array, w: number, h: number): SparkShape {
  const { type, markers } = sparkline
  const color = isColor(sparkline.color) ? sparkline.color : SPARK_COLOR
  const negative = isColor(sparkline.negColor) ? sparkline.negColor : SPARK_NEGATIVE
  const shape: SparkShape = { color, negative, lines: [], bars: [], dots: [] }
  const found = extremes(values)
  if (!found) return shape
  if (type === 'column') {
    // Lengths are compared, so columns begin at zero.
    const bottom = Math.min(0, values[found.low]!)
    const size = Math.max(0, values[found.high]!) - bottom || 1
    const y = (v: number): number => h - ((v - bottom) / size) * h
    return { ...shape, bars: barsOf(values, w, v => [y(0), y(v)]) }
  }
  if (type === 'winloss') {
    // Wins and losses are all alike, and a draw is neither.
    const signs = values.map(v => Math.sign(v) || Number.NaN)
    return { ...shape, bars: barsOf(signs, w, sign => [h / 2, sign > 0 ? 0 : h]) }
  }
  const { low, high } = found
  const [least, most] = [values[low]!, values[high]!]
  const at = (i: number): number => (values.length === 1 ? w / 2 : (i / (values.length - 1)) * w)
  const value = (v: number): number => (most === least ? h / 2 : h - ((v - least) / (most - least)) * h)
  const dot = (i: number, own: string): SparkDot => ({ x: at(i), y: value(values[i]!), color: own })
  const runs = pieces(cornersOf(values, { slots: IN_ORDER, at, value, each: w / values.length }))
  // Between two gaps there is no line that could show a number.
  const alone = runs.flatMap(({ places }) => (places.length === 1 ? places : []))
  const marked = markers && values.length <= w ? Array.from(values.keys()) : alone
  return {
    ...shape,
    lines: runs.filter(({ places }) => places.length > 1).map(({ points }) => points),
    dots: [
      ...marked.filter(i => !Number.isNaN(values[i]!) && i !== low && i !== high).map(i => dot(i, color)),
      dot(high, color),
      ...(least === most ? [] : [dot(low, negative)]),
    ],
  }
}

/** Whole columns or rows of data, and the cells beside them, without the empty ones behind everything on the sheet. */
export function filledPart(data: SheetRef, location: Rect, { r2, c2 }: Rect): [data: SheetRef, location: Rect] {
  const isDown = data.r2 === MAX_ROWS - 1 && location.r2 - location.r1 === data.r2 - data.r1
  const isAcross = data.c2 === MAX_COLS - 1 && location.c2 - location.c1 === data.c2 - data.c1
  const rows = isDown ? data.r2 - Math.max(r2, data.r1) : 0
  const columns = isAcross ? data.c2 - Math.max(c2, data.c1) : 0
  const cut = <T extends Rect>(rect: T): T => ({ ...rect, r2: rect.r2 - rows, c2: rect.c2 - columns })
  return [cut(data), cut(location)]
}

/**
 * The cells that sparklines over some data go into, each with its part of the data: one for each row or column of it,
 * or a single cell for everything. Which of them it is tells the number of cells; where both fit, those in a column
 * show rows. Null when location and data don't fit.
 */
export function sparkPlaces(data: SheetRef, location: Rect): { r: number; c: number; src: SheetRef }[] | null {
  const { r1, c1, r2, c2 } = location
  const isDown = c1 === c2
  if (!isDown && r1 !== r2) return null
  const count = isDown ? r2 - r1 + 1 : c2 - c1 + 1
  if (count === 1) return [{ r: r1, c: c1, src: { ...data } }]
  const fitsRows = count === data.r2 - data.r1 + 1
  const fitsColumns = count === data.c2 - data.c1 + 1
  if (!fitsRows && !fitsColumns) return null
  const byRows = fitsRows && (isDown || !fitsColumns)
  return Array.from({ length: count }, (_, i) => {
    const src = byRows ? { ...data, r1: data.r1 + i, r2: data.r1 + i } : { ...data, c1: data.c1 + i, c2: data.c1 + i }
    return { r: isDown ? r1 + i : r1, c: isDown ? c1 : c1 + i, src }
  })
}
