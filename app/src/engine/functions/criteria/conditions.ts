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

export interface Condition {
  area: Area
  criterion: CellValue
  test: Test
  /** What the values that meet an equality criterion are filed under; null for other criteria. */
  key: number | string | null
  /** The numbers that a comparison with a number accepts, and nothing else; null for other criteria. */
  accepts: 'smaller' | 'larger' | null
  /** Blank cells meet the criterion. */
  takesBlanks: boolean
}

/** A condition over one column of values. */
export interface ColumnCondition extends Condition {
  line: Line
}

export const isArea = (v: Value): v is Area => v instanceof RangeRef || v instanceof Matrix

/** The size of a reference as written, and of an array. */
export const areaSize = (area: Area): Size => (area instanceof Matrix ? sizeOf(area) : area)

/** A range with its criterion. A blank cell as criterion means 0; an argument left out means blanks. */
export function condition(area: Area, given: Value): Condition {
  const criterion = deref1(given) === null ? 0 : given
  const test = makeCriteria(criterion)
  const smallest = test(Number.NEGATIVE_INFINITY)
  return {
    area,
    criterion: cellValue(deref1(criterion)),
    test,
    key: criterionKey(criterion),
    accepts: smallest === test(Number.POSITIVE_INFINITY) ? null : smallest ? 'smaller' : 'larger',
    takesBlanks: test(null),
  }
}

/** Reads the pairs; #VALUE! when sizes differ or a range is none. */
export function readConditions(args: readonly Value[]): Condition[] | XLError {
  const conditions: Condition[] = []
  for (let i = 0; i < args.length; i += 2) {
    const area = args[i]
    if (!isArea(area)) return isErr(area) ? area : ERR.VALUE
    conditions.push(condition(area, args[i + 1]))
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
