// COUNTIF, SUMIF, AVERAGEIF, MINIFS and their kin: what is counted or added up where criteria are met.
// A criterion given as an array or a range gives one result per criterion.
import { ERR, isErr, Matrix, RangeRef, type XLError } from '../core/index.ts'
import { def } from '../evaluate/services.ts'
import type { Value } from '../types.ts'
import { ColumnMatches } from './column-matches.ts'
import {
  type Area,
  areaSize,
  type Condition,
  condition,
  filledPart,
  isArea,
  readConditions,
  type Size,
  valueAt,
} from './conditions.ts'
import type { Summary, Total } from './found-rows.ts'

const isColumn = (area: Area) => areaSize(area).cols === 1

/** Visits the places within a size where all conditions hold, row by row; ends early on true. */
function eachPlace(
  conditions: readonly Condition[],
  { rows, cols }: Size,
  visit: (r: number, c: number) => boolean | undefined,
): void {
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < cols; c++) {
      if (conditions.every(({ area, test }) => test(valueAt(area, r, c))) && visit(r, c)) return
    }
  }
}

/** The conditions as conditions over single columns, where they are and hold anything. */
const columnMatches = (conditions: readonly Condition[], { rows }: Size): ColumnMatches | null =>
  isColumn(conditions[0]!.area) && rows > 0 ? new ColumnMatches(conditions, rows) : null

/** The size that lies within all of some sizes, or that covers them all. */
const combined = (sizes: readonly Size[], pick: (...n: number[]) => number): Size => ({
  rows: pick(...sizes.map(size => size.rows)),
  cols: pick(...sizes.map(size => size.cols)),
})

// ---- counting ----

/** Places that COUNTIFS looks at before it gives up. */
const MAX_PLACES = 3_000_000

function countMatches(conditions: readonly Condition[]): number {
  const size = areaSize(conditions[0]!.area)
  const strict = conditions.filter(({ takesBlanks }) => !takesBlanks)
  // Where one criterion refuses blanks, only its filled part can match. Where none does, everything
  // beyond the filled parts matches.
  const part = combined(
    (strict.length > 0 ? strict : conditions).map(({ area }) => filledPart(area, size)),
    strict.length > 0 ? Math.min : Math.max,
  )
  let count = columnMatches(conditions, part)?.count() ?? 0
  if (!isColumn(conditions[0]!.area)) {
    eachPlace(conditions, part, () => {
      count++
      return undefined
    })
  }
  return strict.length > 0 ? count : count + size.rows * size.cols - part.rows * part.cols
}

/** COUNTIF over many columns: only cells that hold something are looked at. */
function countFilled(area: RangeRef, { test, takesBlanks }: Condition): number {
  let filled = 0
  let count = 0
  area.sheet.eachValue(area, v => {
    filled++
    if (test(v)) count++
    return undefined
  })
  return takesBlanks ? count + area.size - filled : count
}

def(
  'COUNTIF',
  ([range, criterion]) => {
    if (range === undefined) return 0
    if (isErr(range)) return range
    const area = isArea(range) ? range : new Matrix([[range]])
    const only = condition(area, criterion)
    return area instanceof RangeRef && !isColumn(area) ? countFilled(area, only) : countMatches([only])
  },
  { min: 2, max: 2, lift: [1] },
)

/** Positions of the criteria in a list of pairs that begins at an argument. */
const criteriaFrom = (first: number) => Array.from({ length: 127 }, (_, i) => first + 1 + i * 2)

def(
  'COUNTIFS',
  args => {
    const conditions = readConditions(args, 0)
    if (isErr(conditions)) return conditions
    const [{ area }] = conditions as [Condition]
    const size = areaSize(area)
    const visited = conditions.some(({ takesBlanks }) => takesBlanks) ? size : filledPart(area, size)
    return visited.rows * visited.cols > MAX_PLACES ? ERR.NUM : countMatches(conditions)
  },
  { min: 2, lift: criteriaFrom(0) },
)

// ---- adding up ----

/** What one value comes to that stands beside each of some places. */
function repeated(v: Value, places: number): Summary {
  const count = typeof v === 'number' ? places : 0
  const n = typeof v === 'number' ? v : 0
  return { sum: n * count, count, min: n, max: n }
}

/** The values beside the places where all conditions hold. */
class Chosen {
  private readonly conditions: readonly Condition[]
  private readonly values: Value
  private readonly size: Size
  private readonly columns: ColumnMatches | null

  constructor(conditions: readonly Condition[], values: Value) {
    this.conditions = conditions
    this.values = values
    const full = areaSize(conditions[0]!.area)
    // Blank cells add nothing, so only the filled part of the values counts; it may reach further
    // down than the criteria do, where these take blanks.
    const parts = conditions.filter(({ takesBlanks }) => !takesBlanks).map(({ area }) => filledPart(area, full))
    if (isArea(values)) parts.push(filledPart(values, full))
    this.size = combined([full, ...parts], Math.min)
    this.columns = columnMatches(conditions, this.size)
  }

  /** Sum and count of the chosen numbers, or the first error among the chosen values. */
  total(): Total | XLError {
    return (this.values instanceof RangeRef && this.columns?.total(this.values)) || this.visited()
  }

  /** As `total`, with the smallest and the largest number. */
  summary(): Summary | XLError {
    return (this.values instanceof RangeRef && this.columns?.summary(this.values)) || this.visited()
  }

  private visited(): Summary | XLError {
    const { values, columns, conditions, size } = this
    if (!isArea(values)) return repeated(values, countMatches(conditions))
    const summary = { sum: 0, count: 0, min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY }
    let error: XLError | null = null
    const visit = (r: number, c: number): boolean => {
      const v = valueAt(values, r, c)
      if (typeof v === 'number') {
        summary.sum += v
        summary.count++
        summary.min = Math.min(summary.min, v)
        summary.max = Math.max(summary.max, v)
      } else if (isErr(v)) error = v
      return error !== null
    }
    if (columns) columns.each(r => visit(r, 0))
    else eachPlace(conditions, size, visit)
    return error ?? summary
  }
}

type Answer = (chosen: Chosen) => Value

/** Registers a function whose pairs begin the argument list, with the values (if any) at its end. */
function defSingle(name: string, answer: Answer): void {
  def(
    name,
    ([range, criterion, values]) => {
      const conditions = readConditions([range, criterion], 0)
      return isErr(conditions) ? conditions : isErr(values) ? values : answer(new Chosen(conditions, values ?? range))
    },
    { min: 2, max: 3, lift: [1] },
  )
}
/** Registers a function with the values first and any number of pairs behind them. */
function defSeveral(name: string, answer: Answer): void {
  def(
    name,
    ([values, ...pairs]) => {
      if (isErr(values)) return values
      const conditions = readConditions(pairs, 0)
      return isErr(conditions) ? conditions : answer(new Chosen(conditions, values))
    },
    { min: 3, lift: criteriaFrom(1) },
  )
}

const sum: Answer = chosen => {
  const total = chosen.total()
  return isErr(total) ? total : total.sum
}
const average: Answer = chosen => {
  const total = chosen.total()
  if (isErr(total)) return total
  return total.count === 0 ? ERR.DIV0 : total.sum / total.count
}
/** The smallest or largest number chosen; 0 without any. */
const extreme =
  (which: 'min' | 'max'): Answer =>
  chosen => {
    const summary = chosen.summary()
    if (isErr(summary)) return summary
    return summary.count === 0 ? 0 : summary[which]
  }

defSingle('SUMIF', sum)
defSingle('AVERAGEIF', average)
defSeveral('SUMIFS', sum)
defSeveral('AVERAGEIFS', average)
defSeveral('MINIFS', extreme('min'))
defSeveral('MAXIFS', extreme('max'))
