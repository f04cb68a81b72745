// Goal Seek: finds the value of one cell for which a formula gives a wanted result.
import { numToText, round15 } from '../core/index.ts'
import type { CellValue, SheetRect } from '../types.ts'
import { writeCalculated } from '../workbook/formats-of-cells.ts'
import { Trials } from '../workbook/trials.ts'

const MOST_ROUNDS = 100
/** A result agrees with the goal in nine digits. */
const TOLERANCE = 1e-9
/** How much further away each look around goes, and how often: to a trillion times the start. */
const STRIDE = 4
const MOST_STRIDES = 20
/** Digits of a round result. */
const ROUND_DIGITS = 10

export interface GoalSeekResult {
  ok: boolean
  /** What the formula gives in the end. */
  value: CellValue
}
/** One cell of a sheet. */
export type CellRef = Pick<SheetRect, 'sheet' | 'r1' | 'c1'>

interface Trial {
  x: number
  error: number
}
interface Found extends Trial {
  /** Whether the error is as small as none. */
  ok: boolean
}

interface Search {
  start: number
  /** What a value of the changing cell comes to. */
  tried(x: number): Trial
  /** Whether the result agrees with the goal. */
  isGone(trial: Trial): boolean
  /** Whether it can't agree better: where the goal is a large number, other digits may still come right. */
  isExact(trial: Trial): boolean
}

/** Goes along the line through the last two trials until the error is gone, or as near as that leads. */
function alongLine({ start, tried, isGone, isExact }: Search, first: readonly [Trial, Trial]): Trial {
  let [before, now] = first
  // Where nothing changes the result, the cell keeps its value.
  let best = Math.abs(now.error) < Math.abs(before.error) || !Number.isFinite(before.error) ? now : before
  for (let round = 0; round < MOST_ROUNDS && Number.isFinite(now.error); round++) {
    if (isExact(best)) break
    const slope = now.error - before.error
    if (slope === 0 && isGone(best)) break
    const next = tried(slope === 0 ? now.x + (Math.abs(start) || 1) : now.x - (now.error * (now.x - before.x)) / slope)
    before = now
    now = next
    if (Math.abs(now.error) < Math.abs(best.error)) best = now
  }
  return best
}

/** Closes in on the goal between two values that miss it to either side. */
function between({ tried, isExact }: Search, low: Trial, high: Trial): Trial {
  let best = low
  for (let round = 0; round < MOST_ROUNDS && !isExact(best); round++) {
    const share = round % 2 === 0 ? low.error / (low.error - high.error) : 0.5
    const next = tried(low.x + share * (high.x - low.x))
    if (!Number.isFinite(next.error) || next.x === low.x || next.x === high.x) break
    if (next.error < 0 === low.error < 0) low = next
    else high = next
    best = Math.abs(low.error) < Math.abs(high.error) ? low : high
  }
  return best
}

/**
 * Looks further and further away from the start, to both sides and on both sides of 0, for two neighbours with the goal
 * between them. Curves lead the way along the line astray, or to where the formula has no number.
 */
function allAround(search: Search): Trial | null {
  const unit = search.start || 1
  const ways = [unit, -unit].flatMap(from => {
    const last = search.tried(from)
    return [STRIDE, 1 / STRIDE].map(stride => ({ stride, last }))
  })
  for (let round = 0; round < MOST_STRIDES; round++) {
    for (const way of ways) {
      const next = search.tried(way.last.x * way.stride)
      const isCrossed = next.error * way.last.error <= 0
      const found = isCrossed ? between(search, way.last, next) : null
      if (found && search.isGone(found)) return found
      way.last = next
    }
  }
  return null
}

/** Seeks the goal from a start; null when the trials give no number. */
function search(start: number, goal: number, errorAt: (x: number) => number): Found | null {
  const tried = (x: number): Trial => ({ x, error: errorAt(x) })
  const first = [tried(start), tried(start === 0 ? 1 : start * 1.1)] as const
  // A goal of 0 has no digits of its own: what the errors were at first tells how small they must get.
  const size = Math.abs(goal) || Math.max(...first.map(({ error }) => Math.abs(error)))
  const isWithin = ({ error }: Trial, most: number): boolean => Math.abs(error) <= TOLERANCE * most
  const isGone = (trial: Trial): boolean => isWithin(trial, size)
  const ways: Search = { start, tried, isGone, isExact: trial => isWithin(trial, Math.min(1, size)) }
  const near = alongLine(ways, first)
  const best = isGone(near) ? near : (allAround(ways) ?? near)
  if (!Number.isFinite(best.error)) return null
  // The search ends beside the number that people expect: 499.9999999999 for 500.
  const round = tried(Number(best.x.toPrecision(ROUND_DIGITS)))
  const found = Math.abs(round.error) <= Math.abs(best.error) ? round : best
  return { ...found, ok: isGone(found) }
}

/**
 * Changes one cell until another one reaches the goal, or comes as near as the search gets. Null when the formula gives
 * no number for a trial: then the cell is as it was.
 */
export function seekGoal(target: CellRef, changing: CellRef, goal: number): GoalSeekResult | null {
  const { sheet, r1: r, c1: c } = changing
  const { wb } = sheet
  const read = (): CellValue => target.sheet.getValue(target.r1, target.c1)
  const trials = new Trials(wb, [{ sheet, r, c }])
  const errorAt = (x: number): number => {
    trials.write([x])
    const result = read()
    return typeof result === 'number' ? result - goal : Number.NaN
  }
  const start = sheet.getValue(r, c)
  let found: ReturnType<typeof search>
  try {
    found = search(typeof start === 'number' ? start : 0, goal, errorAt)
  } finally {
    trials.end()
  }
  if (!found) return null
  writeCalculated(sheet, r, c, Number(numToText(round15(found.x))))
  wb.finishResults(true)
  return { ok: found.ok, value: read() }
}
