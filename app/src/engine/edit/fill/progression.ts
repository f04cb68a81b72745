// The series of the Series dialog: from the first cell of each row or column, step by step, through the
// selected cells or as far as a given value.
import { MAX_COLS, MAX_ROWS, parseInput, round15 } from '../../core/index.ts'
import type { Rect } from '../../types.ts'
import { writeCalculated } from '../../workbook/formats-of-cells.ts'
import type { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { putStyle, showNumber } from '../blocks/index.ts'
import { keepsFormats } from '../locked.ts'
import { monthsAfter } from './continuation.ts'
import { fillAround } from './write.ts'

export interface SeriesOptions {
  /** To the right instead of downward. */
  rows: boolean
  type: 'linear' | 'growth' | 'date' | 'autofill'
  unit?: 'day' | 'weekday' | 'month' | 'year'
  /** As typed. */
  step: string
  stop: string
  /** Rows that are passed over: those that a filter hides, unless given. */
  unseen?: RowSet
}

/** A Monday, from which weeks are counted. */
const MONDAY = 2

/** The day some working days after another, or before it. */
function workdaysAfter(serial: number, days: number): number {
  const since = Math.floor(serial) - MONDAY
  const week = Math.floor(since / 7)
  const weekday = since - week * 7
  // A weekend belongs to the Friday before it, or seen backward to the Monday after it.
  const from = week * 5 + (days > 0 ? Math.min(weekday, 4) : Math.min(weekday, 5))
  const to = from + days
  const weeks = Math.floor(to / 5)
  return MONDAY + weeks * 7 + to - weeks * 5 + serial - Math.floor(serial)
}

/** The value some steps after the first one. */
type Progression = (first: number, step: number, count: number) => number

const linear: Progression = (first, step, count) => first + step * count
const PROGRESSIONS: { readonly [kind: string]: Progression } = {
  linear,
  growth: (first, step, count) => first * step ** count,
  day: linear,
  weekday: (first, step, count) => workdaysAfter(first, (Math.trunc(step) || 1) * count),
  month: (first, step, count) => monthsAfter(first, (Math.trunc(step) || 1) * count),
  year: (first, step, count) => monthsAfter(first, (Math.trunc(step) || 1) * count * 12),
}

/** A typed number, date or percentage; null for anything else. */
function numberIn(text: string): number | null {
  const { value } = parseInput(text)
  return typeof value === 'number' ? value : null
}

/** A first cell, and the values that follow it to the right or downward with the columns or rows that they go to. */
export interface SeriesLine {
  r: number
  c: number
  values: number[]
  places: number[]
}

/**
 * The values of a series, in every row or column of a range that begins with a number. Rows that a filter hides have
 * none, and a column begins with its first cell that shows.
 */
export function seriesLines(sheet: Sheet, range: Rect, options: SeriesOptions): SeriesLine[] {
  const { rows, type, unit = 'day', step: typedStep, stop: typedStop, unseen = sheet.filteredRows } = options
  const { r1, c1, r2, c2 } = range
  const next = PROGRESSIONS[type === 'date' ? unit : type] ?? linear
  const step = numberIn(typedStep) || 1
  const stop = numberIn(typedStop)

  const lines: SeriesLine[] = []
  const add = (r: number, c: number): void => {
    const first = sheet.getValue(r, c)
    if (typeof first !== 'number') return
    const direction = Math.sign(next(first, step, 1) - first)
    // A series that doesn't change never reaches a given value.
    const isEndless = stop === null || direction === 0
    const [from, inRange, onSheet] = rows ? [c, c2, MAX_COLS - 1] : [r, r2, MAX_ROWS - 1]
    const line: SeriesLine = { r, c, values: [], places: [] }
    for (let place = from + 1; place <= (isEndless ? inRange : onSheet); place++) {
      if (!rows && unseen.has(place)) continue
      const value = round15(next(first, step, line.values.length + 1))
      if (!Number.isFinite(value) || (!isEndless && (value - stop) * direction > 0)) break
      line.values.push(value)
      line.places.push(place)
    }
    if (line.values.length > 0) lines.push(line)
  }
  if (rows) {
    for (let r = r1; r <= r2; r++) if (!unseen.has(r)) add(r, c1)
    return lines
  }
  const top = unseen.nextOutside(r1)
  for (let c = c1; c <= c2 && top <= r2; c++) add(top, c)
  return lines
}

/**
 * The step from the number at one end of a gap to the one at its other end, which is a reading that a series has to
 * reach and not replace; 1 for all other cells.
 */
export function stepOver(sheet: Sheet, range: Rect): number {
  const { r1, c1, r2, c2 } = range
  if (r1 !== r2 && c1 !== c2) return 1
  const [first, last, ...others] = sheet.iterValues(range).map(([r, c, value]) => ({ r, c, value }))
  const isGap = first?.r === r1 && first.c === c1 && last?.r === r2 && last.c === c2 && others.length === 0
  if (!isGap || typeof first.value !== 'number' || typeof last.value !== 'number') return 1
  return (last.value - first.value) / (r2 - r1 + c2 - c1) || 1
}

/** Writes series to the right or downward, in the format of their first cells. */
export function writeSeries(sheet: Sheet, lines: readonly SeriesLine[], rows: boolean): void {
  for (const { r: r0, c: c0, values, places } of lines) {
    const style = sheet.getCell(r0, c0)?.style
    for (const [i, value] of values.entries()) {
      const [r, c] = rows ? [r0, places[i]!] : [places[i]!, c0]
      if (keepsFormats(sheet)) showNumber(sheet, r, c, { value, style })
      else if (style) putStyle(sheet, r, c, style)
      writeCalculated(sheet, r, c, value)
    }
    const first = { r1: r0, c1: c0, r2: r0, c2: c0 }
    const last = places.at(-1)!
    fillAround(sheet, first, rows ? { ...first, c2: last } : { ...first, r2: last })
  }
}
