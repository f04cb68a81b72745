// Goal Seek: finds the value of one cell for which a formula gives a wanted result.
import { numToText, round15 } from '../core/index.ts'
import type { CellValue, SheetRect } from '../types.ts'
import { markDependents } from '../workbook/marking.ts'
import { Trials } from '../workbook/trials.ts'

const MOST_ROUNDS = 100
const FOUND = 1e-9
/** Digits of a round result. */
const ROUND_DIGITS = 10
/** How far from the goal a result may end, for a goal of 1. */
const TOLERANCE = 1e-6

export interface GoalSeekResult {
  ok: boolean
  /** What the formula gives in the end. */
  value: CellValue
}
/** One cell of a sheet. */
export type CellRef = Pick<SheetRect, 'sheet' | 'r1' | 'c1'>

/** Goes along the line through the last two trials until the error is gone; null when a trial gives no number. */
function search(start: number, errorAt: (x: number) => number): { x: number; error: number } | null {
  let x0 = start
  let x = start === 0 ? 1 : start * 1.1
  let e0 = errorAt(x0)
  let e = errorAt(x)
  for (let round = 0; round < MOST_ROUNDS && Number.isFinite(e) && Math.abs(e) >= FOUND; round++) {
    const slope = e - e0
    const next = slope === 0 ? x + 1 : x - (e * (x - x0)) / slope
    x0 = x
    e0 = e
    x = next
    e = errorAt(x)
  }
  if (!Number.isFinite(e)) return null
  // The search ends beside the number that people expect: 499.9999999999 for 500.
  const round = Number(x.toPrecision(ROUND_DIGITS))
  const error = round === x ? e : errorAt(round)
  return Math.abs(error) <= Math.abs(e) ? { x: round, error } : { x, error: e }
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
    found = search(typeof start === 'number' ? start : 0, errorAt)
  } finally {
    trials.end()
  }
  if (!found) return null
  wb.setValue(sheet, r, c, Number(numToText(round15(found.x))), { recalc: false, keepFormat: true })
  markDependents(wb)
  return { ok: Math.abs(found.error) < TOLERANCE * Math.max(1, Math.abs(goal)), value: read() }
}
