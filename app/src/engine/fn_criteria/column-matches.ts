// What COUNTIF, SUMIF and their kin want to know of the rows where all criteria are met, found the
// quickest way that gives the same result as looking at each row.
import { Matrix, type RangeRef, type XLError } from '../core/index.ts'
import { cellsDown, lineOf } from '../fn_lookup/line.ts'
import { lowerBound } from '../workbook/filled-rows.ts'
import { type Comparison, countCompared, readComparison, totalCompared } from './comparisons.ts'
import type { Condition } from './conditions.ts'
import { type ColumnCondition, eachRow, keptRows, type Summary, summaryBeside, type Total } from './found-rows.ts'

/** Conditions over columns of equal height. */
export class ColumnMatches {
  private readonly conditions: readonly ColumnCondition[]
  private readonly height: number
  /** Set for a single comparison with a number in a long column. */
  private readonly comparison: Comparison | null

  /** Reads the first rows of the conditions' one-column areas. */
  constructor(conditions: readonly Condition[], height: number) {
    this.height = height
    this.conditions = conditions.map(condition => {
      const { area } = condition
      const line =
        area instanceof Matrix ? lineOf(area, 0, false) : cellsDown(area.sheet, area.c1, area.r1, area.r1 + height - 1)
      return { ...condition, line }
    })
    const [{ criterion, line }] = this.conditions as [ColumnCondition]
    this.comparison = conditions.length === 1 && line.shared ? readComparison(criterion) : null
  }

  /** Visits the matching rows in order; ends early when `visit` returns true. */
  each(visit: (r: number) => boolean | undefined): void {
    eachRow(this.conditions, 0, this.height, visit)
  }

  count(): number {
    const { conditions, height, comparison } = this
    const compared = comparison && countCompared(conditions[0]!.line, height, comparison)
    if (compared !== null) return compared
    const found = comparison ? null : keptRows(conditions, height)
    if (found) return lowerBound(found.rows, height)
    let count = 0
    this.each(() => {
      count++
      return undefined
    })
    return count
  }

  /**
   * Sum and count of the numbers beside the matching rows, in the first column of a reference, or the
   * first error there; null when nothing is known yet that is quicker than visiting each row.
   */
  total(values: RangeRef): Total | XLError | null {
    const { conditions, height, comparison } = this
    const compared = comparison && totalCompared(conditions[0]!.line, height, comparison, values)
    return compared ?? this.summary(values)
  }

  /** As `total`, with the smallest and the largest number. */
  summary(values: RangeRef): Summary | XLError | null {
    const found = keptRows(this.conditions, this.height)
    return found && summaryBeside(found, lowerBound(found.rows, this.height), values)
  }
}
