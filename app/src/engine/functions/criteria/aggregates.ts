// COUNTIF, SUMIF, AVERAGEIF, MINIFS and similar functions: what is counted or added up where criteria are met.
// A criterion given as an array or a range gives one result per criterion.
import { ERR, isErr, Matrix, RangeRef, type XLError } from '../../core/index.ts'
import { def, finite } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { amountOf, meanOf } from '../stats/sums.ts'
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
import { FoundRows } from './found-rows.ts'
import { NOTHING, type Summary, summarize, withNumber } from './summaries.ts'

const isColumn = (area: Area) => areaSize(area).cols === 1

/** The rows within a size where conditions over single columns hold; null for wider conditions. */
const foundRows = (conditions: readonly Condition[], { rows }: Size): FoundRows | null =>
  isColumn(conditions[0]!.area) ? new FoundRows(conditions, rows) : null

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

/** The size that lies within all of some sizes, or that covers them all. */
const combined = (sizes: readonly Size[], pick: (...n: number[]) => number): Size => ({
  rows: pick(...sizes.map(size => size.rows)),
  cols: pick(...sizes.map(size => size.cols)),
})

// ---- counting ----

/** Places that COUNTIFS looks at before it gives up. */
const MAX_PLACES = 100_000_000

function countMatches(conditions: readonly Condition[]): number | XLError {
  const size = areaSize(conditions[0]!.area)
  const strict = conditions.filter(({ takesBlanks }) => !takesBlanks)
  // Where one criterion refuses blanks, only its filled part can match. Where none does, everything
  // beyond the filled parts matches.
  const part = combined(
    (strict.length > 0 ? strict : conditions).map(({ area }) => filledPart(area, size)),
    strict.length > 0 ? Math.min : Math.max,
  )
  const found = foundRows(conditions, part)
  if (!found && part.rows * part.cols > MAX_PLACES) return ERR.NUM
  let count = found ? found.count() : 0
  if (!found) {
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
  { min: 2, max: 2, lift: [1], eachReference: true },
)

/** Positions of the criteria in a list of pairs that begins at an argument. */
const criteriaFrom = (first: number) => Array.from({ length: 127 }, (_, i) => first + 1 + i * 2)

def(
  'COUNTIFS',
  args => {
    const conditions = readConditions(args)
    if (isErr(conditions)) return conditions
    return countMatches(conditions)
  },
  { min: 2, lift: criteriaFrom(0), eachReference: true },
)

// ---- adding up ----

/** What one value comes to that stands beside each of some places. */
function repeated(v: Value, places: number): Summary {
  return typeof v === 'number' && places > 0
    ? { ...withNumber(NOTHING, v), sum: v * places, size: Math.abs(v * places), count: places }
    : NOTHING
}

/** What the numbers beside the places come to where all conditions hold, or the first error there. */
function summaryWhere(conditions: readonly Condition[], values: Value): Summary | XLError {
  if (!isArea(values)) {
    const places = countMatches(conditions)
    return isErr(places) ? places : repeated(values, places)
  }
  const full = areaSize(conditions[0]!.area)
  // Blank cells add nothing, so only the filled part of the values counts; it may reach further
  // down than the criteria do, where these take blanks.
  const parts = conditions.filter(({ takesBlanks }) => !takesBlanks).map(({ area }) => filledPart(area, full))
  const size = combined([full, filledPart(values, full), ...parts], Math.min)
  const found = foundRows(conditions, size)
  if (found && values instanceof RangeRef) return found.summary(values)
  return summarize(take => {
    if (found) found.each(r => take(valueAt(values, r, 0)))
    else eachPlace(conditions, size, (r, c) => take(valueAt(values, r, c)))
  })
}

type Answer = (summary: Summary) => Value
const sum: Answer = summary => finite(amountOf(summary, summary.sum + summary.rest))

/**
 * Computes a result from the values beside the places where pairs hold: without values, from the first range itself.
 */
function answerFor(pairs: readonly Value[], values: Value, answer: Answer): Value {
  const conditions = readConditions(pairs)
  if (isErr(conditions)) return conditions
  if (isErr(values)) return values
  const summary = summaryWhere(conditions, values ?? conditions[0]!.area)
  return isErr(summary) ? summary : answer(summary)
}

const average: Answer = summary => (summary.count === 0 ? ERR.DIV0 : finite(meanOf(summary, summary.count)))

// One pair, with the values (if any) behind it.
for (const [name, answer] of [
  ['SUMIF', sum],
  ['AVERAGEIF', average],
] as const) {
  def(name, ([range, criterion, values]) => answerFor([range, criterion], values, answer), {
    min: 2,
    max: 3,
    lift: [1],
    eachReference: true,
  })
}
// The values first, and any number of pairs behind them.
for (const [name, answer] of [
  ['SUMIFS', sum],
  ['AVERAGEIFS', average],
  ['MINIFS', ({ count, min }: Summary) => (count === 0 ? 0 : min)],
  ['MAXIFS', ({ count, max }: Summary) => (count === 0 ? 0 : max)],
] as const) {
  def(name, ([values, ...pairs]) => answerFor(pairs, values, answer), {
    min: 3,
    lift: criteriaFrom(1),
    eachReference: true,
  })
}
