// Goal Seek: finds the value of one cell for which a formula gives a wanted result.
import { numToText, round15 } from '../core/index.ts'
import type { CellValue, SheetRect } from '../types.ts'
import { markDependents } from '../workbook/marking.ts'
import { Trials } from '../workbook/trials.ts'

const MOST_ROUNDS = 100
/** A result agrees with the goal in nine digits. */
const TOLERANCE = 1e-9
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

/** Goes along the line through the last two trials until the error is gone; null when a trial gives no number. */
function search(start: number, goal: number, errorAt: (x: number) => number): Found | null {
  const tried = (x: number): Trial => ({ x, error: errorAt(x) })
  let before = tried(start)
  let now = tried(start === 0 ? 1 : start * 1.1)
  // A goal of 0 has no digits of its own: what the errors were at first tells how small they must get.
  const size = Math.abs(goal) || Math.max(Math.abs(before.error), Math.abs(now.error))
  const isGone = ({ error }: Trial, most = size): boolean => Math.abs(error) <= TOLERANCE * most
  // Where nothing changes the result, the cell keeps its value.
  let best = Math.abs(now.error) < Math.abs(before.error) || !Number.isFinite(before.error) ? now : before
  for (let round = 0; round < MOST_ROUNDS && Number.isFinite(now.error); round++) {
    // Other digits may still come right, where the goal is a large number.
    if (isGone(best, Math.min(1, size))) break
    const slope = now.error - before.error
    if (slope === 0 && isGone(best)) break
    const next = tried(slope === 0 ? now.x + (Math.abs(start) || 1) : now.x - (now.error * (now.x - before.x)) / slope)
    before = now
    now = next
    if (Math.abs(now.error) < Math.abs(best.error)) best = now
  }
  if (!Number.isFinite(now.error) && !isGone(best)) return null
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
  wb.setValue(sheet, r, c, Number(numToText(round15(found.x))), { recalc: false, keepFormat: true })
  markDependents(wb)
  return { ok: found.ok, value: read() }
}
