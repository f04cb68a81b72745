// COUNTIF, SUMIF, AVERAGEIF, MINIFS and their kin: what is counted or added up where criteria are met.
// A criterion given as an array or a range gives one result per criterion.
import { ERR, isErr, Matrix, RangeRef, type XLError } from '../core/index.ts'
import { def } from '../evaluate/services.ts'
import type { CellValue, Value } from '../types.ts'
import { ColumnMatches, type Total } from './column-matches.ts'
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

const isColumn = (area: Area) => areaSize(area).cols === 1

/** Visits the places within a size where all conditions hold, row by row; ends early on true. */
function eachMatch(
  conditions: readonly Condition[],
  { rows, cols }: Size,
  visit: (r: number, c: number) => boolean | undefined,
): void {
  if (rows === 0 || cols === 0) return
  if (isColumn(conditions[0]!.area)) {
    new ColumnMatches(conditions, rows).each(r => visit(r, 0))
    return
  }
  for (let r = 0; r < rows; r++) {
    for (let c = 0; c < cols; c++) {
      if (conditions.every(({ area, test }) => test(valueAt(area, r, c))) && visit(r, c)) return
    }
  }
}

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
  let count = 0
  if (isColumn(conditions[0]!.area)) count = part.rows > 0 ? new ColumnMatches(conditions, part.rows).count() : 0
  else {
    eachMatch(conditions, part, () => {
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

/** What is added up beside the matching places. */
class Chosen {
  private readonly conditions: readonly Condition[]
  private readonly values: Value
  private readonly size: Size

  constructor(conditions: readonly Condition[], values: Value) {
    this.conditions = conditions
    this.values = values
    const full = areaSize(conditions[0]!.area)
    // Blank cells add nothing, so only the filled part of the values counts; it may reach further
    // down than the criteria do, where these take blanks.
    const parts = conditions.filter(({ takesBlanks }) => !takesBlanks).map(({ area }) => filledPart(area, full))
    if (isArea(values)) parts.push(filledPart(values, full))
    this.size = combined([full, ...parts], Math.min)
  }

  /** Visits the numbers chosen; answers the first error among the chosen values. */
  each(visit: (n: number) => void): XLError | null {
    let error: XLError | null = null
    const { values } = this
    eachMatch(this.conditions, this.size, (r, c) => {
      const v: Value | CellValue = isArea(values) ? valueAt(values, r, c) : values
      if (typeof v === 'number') visit(v)
      else if (isErr(v)) error = v
      return error !== null
    })
    return error
  }

  total(): Total | XLError {
    const { conditions, values, size } = this
    if (values instanceof RangeRef && size.rows > 0 && size.cols > 0 && isColumn(conditions[0]!.area)) {
      const known = new ColumnMatches(conditions, size.rows).total(values)
      if (known) return known
    }
    const total = { sum: 0, count: 0 }
    const error = this.each(n => {
      total.sum += n
      total.count++
    })
    return error ?? total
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
  (pick: (a: number, b: number) => number): Answer =>
  chosen => {
    let found: number | null = null
    const error = chosen.each(n => {
      found = found === null ? n : pick(found, n)
    })
    return error ?? found ?? 0
  }

defSingle('SUMIF', sum)
defSingle('AVERAGEIF', average)
defSeveral('SUMIFS', sum)
defSeveral('AVERAGEIFS', average)
defSeveral('MINIFS', extreme(Math.min))
defSeveral('MAXIFS', extreme(Math.max))
