// Whole-number solutions of smooth models: the same search by parts as for linear ones, with the nonlinear method in
// each part.
import { farthestFromWhole, fixedWhole, type Part, split, withWhole } from './branch-and-bound.ts'
import {
  finalTolerance,
  grgSteps,
  type NonlinearOptions,
  type NonlinearProblem,
  type NonlinearResult,
  violationAt,
} from './nonlinear.ts'
import { endedBy, FREE, type Steps } from './steps.ts'

const MOST_PARTS = 2_000
const TOLERANCE = 1e-6

export interface WholeNonlinearResult extends Omit<NonlinearResult, 'status'> {
  status: NonlinearResult['status'] | 'optimal' | 'nodes'
  nodes: number
}

/** Finds the best point in which some variables are whole; `gap` is how near to the best it must come. */
export function* grgWholeSteps(
  problem: NonlinearProblem,
  ints: readonly number[],
  options: NonlinearOptions & { gap: number },
): Steps<WholeNonlinearResult> {
  const { gap, watch = FREE, precision = 1e-6 } = options
  const parts: Part[] = [{ lb: problem.lb, ub: problem.ub }]
  let best: { x: readonly number[]; obj: number; violation: number } | null = null
  let nodes = 0
  let iterations = 0
  let trouble: NonlinearResult['status'] | null = null
  const result = (status: WholeNonlinearResult['status']): WholeNonlinearResult => ({
    status,
    nodes,
    iterations,
    violation: 0,
    ...best,
  })
  const isWorthMore = (obj: number): boolean => !best || obj < best.obj - gap * Math.max(1e-10, Math.abs(best.obj))
  const solve = function* (part: Part): Steps<(NonlinearResult & { x: readonly number[]; obj: number }) | null> {
    const found = yield* grgSteps({ ...problem, ...part }, options)
    iterations += found.iterations
    const { x, obj } = found
    if (found.status === 'unbounded' || found.status === 'error') trouble ??= found.status
    const isUsable = found.status !== 'unbounded' && found.violation <= finalTolerance(precision)
    return isUsable && x && obj !== undefined ? { ...found, x, obj } : null
  }

  for (let part = parts.pop(); part; part = parts.pop()) {
    const ended = endedBy(watch)
    if (ended) return result(ended)
    if (++nodes > MOST_PARTS) return result('nodes')
    const found = yield* solve(part)
    if (trouble === 'unbounded' && !best) return result('unbounded')
    if (!found || !isWorthMore(found.obj)) continue
    const j = farthestFromWhole(found.x, ints, TOLERANCE)
    if (j >= 0) {
      parts.push(...split(part, j, found.x[j]!))
      continue
    }
    const x = withWhole(found.x, ints)
    const violation = violationAt(problem, x)
    // The other variables may fit the whole ones only nearly.
    const point =
      violation <= finalTolerance(precision)
        ? { x, obj: problem.at(x).f, violation }
        : yield* solve(fixedWhole(part, x, ints))
    if (point && (!best || point.obj < best.obj)) best = { x: point.x, obj: point.obj, violation: point.violation }
  }
  const ended = best ? null : endedBy(watch)
  if (ended) return result(ended)
  return result(best ? 'optimal' : trouble === 'error' ? 'error' : 'infeasible')
}
