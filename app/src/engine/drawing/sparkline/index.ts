// Sparklines: the shape of a row of numbers in a single cell. What lies where is worked out here, in pixels of the
// cell at any zoom.
import type { Rect, SheetRef } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { ReadCells, readCells } from '../chart/cells.ts'
import { checkedRef } from '../chart/checked.ts'
import { isColor } from '../chart/palettes.ts'
import type { Sparkline } from '../records.ts'

export const SPARK_COLOR = '#e8772e'
export const SPARK_NEGATIVE = '#d9534f'

export type SparkType = Sparkline['type']

/** Numbers of more cells than this are remembered between two paints. */
const MANY = 500

/** The numbers that a sparkline shows, NaN for blanks; null when its cells are gone. */
export function sparkValues(home: Sheet, src: unknown): Float64Array | null {
  const ref = checkedRef(src)
  if (!ref) return null
  const size = (ref.r2 - ref.r1 + 1) * (ref.c2 - ref.c1 + 1)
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
  color: string
}
export interface SparkDot {
  x: number
  y: number
  color: string
}
export interface SparkShape {
  /** Lines between the gaps, x and y in turn. */
  lines: number[][]
  bars: SparkBar[]
  dots: SparkDot[]
}

/** Where the line, bars and marked points of a sparkline lie in a box of a size. */
export function sparkShape(sparkline: Partial<Sparkline>, values: Float64Array, w: number, h: number): SparkShape {
  const color = isColor(sparkline.color) ? sparkline.color : SPARK_COLOR
  const negative = isColor(sparkline.negColor) ? sparkline.negColor : SPARK_NEGATIVE
  const shape: SparkShape = { lines: [], bars: [], dots: [] }
  let low = -1
  let high = -1
  for (let i = 0; i < values.length; i++) {
    const v = values[i]!
    if (Number.isNaN(v)) continue
    if (low < 0 || v < values[low]!) low = i
    if (high < 0 || v > values[high]!) high = i
  }
  if (low < 0) return shape
  const { type } = sparkline
  if (type === 'column' || type === 'winloss') {
    const isWinLoss = type === 'winloss'
    // Lengths are compared, so columns begin at zero.
    const bottom = isWinLoss ? -1 : Math.min(0, values[low]!)
    const top = isWinLoss ? 1 : Math.max(0, values[high]!)
    const each = w / values.length
    const gap = each > 3 ? Math.min(2, each * 0.25) : 0
    const yOf = (v: number): number => (top === bottom ? h : h - ((v - bottom) / (top - bottom)) * h)
    for (let i = 0; i < values.length; i++) {
      const v = isWinLoss ? Math.sign(values[i]!) : values[i]!
      if (Number.isNaN(v) || (isWinLoss && v === 0)) continue
      const [y1, y2] = [yOf(Math.max(0, v)), yOf(Math.min(0, v))]
      shape.bars.push({ x: i * each, y: y1, w: each - gap, h: y2 - y1, color: v < 0 ? negative : color })
    }
    return shape
  }
  const [least, most] = [values[low]!, values[high]!]
  const place = (i: number): [number, number] => [
    values.length === 1 ? w / 2 : (i / (values.length - 1)) * w,
    most === least ? h / 2 : h - ((values[i]! - least) / (most - least)) * h,
  ]
  let line: number[] = []
  for (let i = 0; i < values.length; i++) {
    if (Number.isNaN(values[i]!)) {
      if (line.length > 0) shape.lines.push(line)
      line = []
      continue
    }
    const [x, y] = place(i)
    // Points closer than a pixel are only kept where the line turns.
    const [before, last] = [line.at(-4), line.at(-2)]
    const isCrowded = last !== undefined && before !== undefined && x - before < 0.5
    if (isCrowded && i !== low && i !== high && i < values.length - 1 && line.length > 4) {
      line[line.length - 1] = Math.abs(y - line.at(-3)!) > Math.abs(line.at(-1)! - line.at(-3)!) ? y : line.at(-1)!
      continue
    }
    line.push(x, y)
  }
  if (line.length > 0) shape.lines.push(line)
  const dot = (i: number, own: string): void => {
    const [x, y] = place(i)
    shape.dots.push({ x, y, color: own })
  }
  if (sparkline.markers && values.length <= w) {
    for (let i = 0; i < values.length; i++) if (!Number.isNaN(values[i]!) && i !== low && i !== high) dot(i, color)
  }
  dot(high, color)
  if (least !== most) dot(low, negative)
  return shape
}

/**
 * The cells that sparklines over some data go into, each with its part of the data: one for each row or column of it,
 * or a single cell for everything. Null when location and data don't fit.
 */
export function sparkPlaces(data: SheetRef, location: Rect): { r: number; c: number; src: SheetRef }[] | null {
  const rows = location.r2 - location.r1 + 1
  const columns = location.c2 - location.c1 + 1
  const { r1, c1, r2, c2 } = location
  if (rows === 1 && columns === 1) return [{ r: r1, c: c1, src: { ...data } }]
  if (columns === 1 && rows === data.r2 - data.r1 + 1) {
    return Array.from({ length: rows }, (_, i) => ({
      r: r1 + i,
      c: c1,
      src: { ...data, r1: data.r1 + i, r2: data.r1 + i },
    }))
  }
  if (rows === 1 && columns === data.c2 - data.c1 + 1) {
    return Array.from({ length: c2 - c1 + 1 }, (_, i) => ({
      r: r2,
      c: c1 + i,
      src: { ...data, c1: data.c1 + i, c2: data.c1 + i },
    }))
  }
  return null
}
