// The pairs of a range and a criterion that COUNTIFS, SUMIFS and similar functions take: all ranges have the
// same size, and a place counts where every pair's criterion is met.
import { ERR, isErr, MAX_COLS, MAX_ROWS, Matrix, RangeRef, type XLError } from '../../core/index.ts'
import { deref1, sizeOf } from '../../evaluate/services.ts'
import { criterionKey, makeCriteria, type Test } from '../../filters/index.ts'
import type { CellValue, Value } from '../../types.ts'
import { cellValue, type Line } from '../lookup/line.ts'

/** Cells or array elements, by their places from the top-left corner. */
export type Area = RangeRef | Matrix

export interface Size {
  rows: number
  cols: number
}

/** What a criterion asks for, of whatever range. */
interface Meaning {
  criterion: CellValue
  test: Test
  /** What the values that meet an equality criterion are filed under; null for other criteria. */
  key: number | string | null
  /** The numbers that a comparison with a number accepts, and nothing else; null for other criteria. */
  accepts: 'smaller' | 'larger' | null
  /** Blank cells meet the criterion. */
  takesBlanks: boolean
}

export interface Condition extends Meaning {
  area: Area
}

/** A condition over one column of values. */
export interface ColumnCondition extends Condition {
  line: Line
}

export const isArea = (v: Value): v is Area => v instanceof RangeRef || v instanceof Matrix

/** The size of a reference as written, and of an array. */
export const areaSize = (area: Area): Size => (area instanceof Matrix ? sizeOf(area) : area)

function readMeaning(criterion: Value): Meaning {
  const test = makeCriteria(criterion)
  const smallest = test(Number.NEGATIVE_INFINITY)
  return {
    criterion: cellValue(criterion),
    test,
    key: criterionKey(criterion),
    accepts: smallest === test(Number.POSITIVE_INFINITY) ? null : smallest ? 'smaller' : 'larger',
    takesBlanks: test(null),
  }
}

/** Texts whose meaning is remembered, and others that are met before these make room for them. */
const MAX_MEANINGS = 5_000
const MAX_OTHERS = 100_000
const meanings = new Map<string, Meaning>()
let others = 0
/** Texts such as 1/31 mean a day of this year. */
const year = { from: 0, to: 0 }

/** What a criterion's text asks for. Formulas down a table ask for the same few names again and again. */
function meaningOf(text: string): Meaning {
  // Comparisons are quickly read, and most have a number of their own.
  if (text[0] === '>' || text[0] === '<') return readMeaning(text)
  const now = Date.now()
  if (now < year.from || now >= year.to) {
    const thisYear = new Date(now).getFullYear()
    year.from = new Date(thisYear, 0, 1).getTime()
    year.to = new Date(thisYear + 1, 0, 1).getTime()
    meanings.clear()
  }
  const known = meanings.get(text)
  if (known) return known
  const meaning = readMeaning(text)
  if (meanings.size < MAX_MEANINGS) meanings.set(text, meaning)
  else if (++others > MAX_OTHERS) {
    meanings.clear()
    others = 0
  }
  return meaning
}

/** A range with its criterion. A blank cell as criterion means 0; an argument left out means blanks. */
export function condition(area: Area, given: Value): Condition {
  const single = deref1(given)
  const criterion = single === null ? 0 : single
  return { ...(typeof criterion === 'string' ? meaningOf(criterion) : readMeaning(criterion)), area }
}

/** Reads the pairs; #VALUE! when sizes differ or a range is none. */
export function readConditions(args: readonly Value[]): Condition[] | XLError {
  const conditions: Condition[] = []
  for (let i = 0; i < args.length; i += 2) {
    const area = args[i]
    if (!isArea(area)) return isErr(area) ? area : ERR.VALUE
    conditions.push(condition(area instanceof Matrix ? area.complete() : area, args[i + 1]))
  }
  const { rows, cols } = areaSize(conditions[0]!.area)
  const sameSize = conditions.every(({ area }) => areaSize(area).rows === rows && areaSize(area).cols === cols)
  return sameSize ? conditions : ERR.VALUE
}

/**
 * How far from its top-left corner an area holds anything, in a rectangle of the given size: what a
 * sheet has not used is blank, and so is what lies beyond an array.
 */
export function filledPart(area: Area, { rows, cols }: Size): Size {
  if (area instanceof Matrix) return { rows: Math.min(rows, area.rows), cols: Math.min(cols, area.cols) }
  const { sheet, r1, c1 } = area
  const last = { r: Math.min(r1 + rows, MAX_ROWS) - 1, c: Math.min(c1 + cols, MAX_COLS) - 1 }
  return new RangeRef(sheet, r1, c1, last.r, last.c).clipped() ?? { rows: 0, cols: 0 }
}

/** The value at a place, also outside a reference's own size. */
export function valueAt(area: Area, r: number, c: number): CellValue {
  return area instanceof Matrix ? cellValue(area.data[r]?.[c]) : area.value(r, c)
}
