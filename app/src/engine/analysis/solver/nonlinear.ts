// The method for smooth models. A quick search comes first; where formulas jump or have corners, a patient one goes on.
// Amounts, aim and constraints may differ in size by millions, so each search runs in units of its own and is repeated
// with better ones; and it begins where the formulas react.
import { type Descent, type DescentOptions, descend, missOf, type Smooth } from './descent.ts'
import type { Comparison } from './linear-program.ts'
import { clipped, largest } from './numbers.ts'
import { sequential } from './sequential.ts'
import { FREE, finish, type Steps, type Watch } from './steps.ts'

/** What a model gives at a point. */
export interface ModelValues {
  /** To be made small. */
  readonly f: number
  /** Of each constraint, left side less right side. */
  readonly g: readonly number[]
  /** What a miss of each constraint is measured by. */
  readonly sizes: readonly number[]
}

export interface NonlinearProblem {
  readonly lb: readonly number[]
  readonly ub: readonly number[]
  readonly relations: readonly Comparison[]
  at(x: readonly number[]): ModelValues
}

/** A problem with the smallest numbers that count in it. */
interface Measured extends NonlinearProblem {
  /** For each variable, the size below which it is small. */
  readonly small: readonly number[]
  /** The same for the aim. */
  readonly smallAim: number
}

export interface NonlinearOptions {
  x0: readonly number[]
  precision?: number
  convergence?: number
  maxIter?: number
  watch?: Watch
  /** Slopes from both sides of a point. */
  central?: boolean
  /** Small numbers at the start say what is small: a model in millionths is solved as one in millions is. */
  scaling?: boolean
}

export interface NonlinearResult {
  status: Descent['status'] | 'infeasible' | 'error'
  iterations: number
  x?: readonly number[]
  obj?: number
  /** The largest miss of a constraint, relative to its size. */
  violation: number
}

/** The usual step of slopes, and one for formulas that round. */
const FINE = 2 ** -26
const COARSE = 2 ** -7
/** Units come from steps of this length. */
const LOOK = 0.01
const MOST_RUNS = 10
/** Variables that pass this many times their start have no end. */
const FAR = 1e9
/** With more variables a single step of the quick search would hold up the window. */
const MOST_QUICK = 250
/** No real result is as large as this: the aim has no end, even if its formula stops at the largest number. */
const ENDLESS = 1e30

/** An aim is upset by a change of this many times its size. */
const UPSET = 100
const LEAST = 1e-20
/** An aim that has fallen to this share of what was small is solved again, at most so often. */
const FALLEN = 1e-6
const MOST_AGAIN = 8

/** What counts as feasible in the end, for a constraint precision. */
export const finalTolerance = (precision: number): number => 10 * Math.max(precision, 1e-6)

const isUsable = ({ f, g }: ModelValues): boolean => Number.isFinite(f) && g.every(Number.isFinite)

const worstMiss = (relations: readonly Comparison[], { g, sizes }: ModelValues): number =>
  largest(g.map((value, i) => missOf(relations[i]!, value) / sizes[i]!))

/** The largest miss of a constraint at a point, relative to its size; infinite where something is no number. */
export function violationAt({ relations, at }: NonlinearProblem, x: readonly number[]): number {
  const values = at(x)
  return isUsable(values) ? worstMiss(relations, values) : Number.POSITIVE_INFINITY
}

/**
 * For each variable the size below which it is small: its start, or for a start of 0 that of the
 * smallest other one, and at most 1.
 */
export function smallSizes(x0: readonly number[]): number[] {
  const sizes = x0.map(Math.abs)
  const least = Math.min(1, ...sizes.filter(size => size > 0))
  return sizes.map(size => Math.min(1, size || least))
}

/** How much the aim changes when one variable holds another number, relative to the aim. */
function changeOf({ at }: NonlinearProblem, x: readonly number[], j: number, value: number): number {
  const { f } = at(x)
  return Math.abs(at(x.with(j, value)).f - f) / Math.abs(f)
}

/** Finds out what is small around a point. The start may say it; numbers that a search has found say nothing yet. */
function measured(problem: NonlinearProblem, x0: readonly number[], isStart: boolean): Measured {
  const { lb, ub, at } = problem
  const sizes = isStart ? smallSizes(x0) : x0.map(() => 1)
  const start = clipped(x0, lb, ub)
  const { f } = at(start)
  const size = Math.abs(f)
  const smallAim = size > 0 && size < 1 ? size : 1
  if (!(size > 0)) return { ...problem, small: sizes, smallAim }
  // A cell that begins at 0 doesn't tell its size, but the aim does: it is upset by numbers that are too large.
  const small = sizes.map((least, j) => {
    let own = least
    while (!(isStart && x0[j]) && own > LEAST && changeOf(problem, start, j, own) > UPSET) own /= 10
    return own
  })
  return { ...problem, small, smallAim }
}

/** The same where numbers that do next to nothing to the aim count as small, too; null when there are none. */
function raised(problem: Measured, x0: readonly number[]): Measured | null {
  const start = clipped(x0, problem.lb, problem.ub)
  const small = problem.small.map((least, j) => {
    const isLost = (by: number): boolean => {
      const change = changeOf(problem, start, j, by)
      return change > 0 && change < 1 / UPSET
    }
    let own = least
    while (own < 1 / LEAST && isLost(own)) own *= 10
    return own
  })
  return small.some((own, j) => own !== problem.small[j]) ? { ...problem, small } : null
}

/** How many things react to a step of some variable: the aim, and constraints that don't hold. */
function reactions({ lb, ub, relations, at, small }: Measured, x: readonly number[], step: number): number {
  const here = at(x)
  const reacting = new Set<number>()
  for (const [j, own] of x.entries()) {
    const by = step * Math.max(small[j]!, Math.abs(own))
    const next = own + by <= ub[j]! ? own + by : Math.max(lb[j]!, own - by)
    if (next === own) continue
    const there = at(x.with(j, next))
    if (there.f !== here.f) reacting.add(-1)
    for (const [i, value] of there.g.entries()) {
      if (value !== here.g[i] && missOf(relations[i]!, here.g[i]!) > 0) reacting.add(i)
    }
  }
  return reacting.size
}

/** The step that slopes need at a point; null when nothing reacts there. */
function stepAt(problem: Measured, x: readonly number[]): number | null {
  const [fine, coarse] = [reactions(problem, x, FINE), reactions(problem, x, COARSE)]
  if (fine >= coarse) return fine > 0 ? FINE : null
  return COARSE
}

interface Beginning {
  x: readonly number[]
  /** How far slopes look; null when nothing reacts. */
  step: number | null
}

/**
 * Points to begin at: the cells as they are, then with 1 in place of each 0, then with each moved by something else:
 * where two variables play the same part, a search that begins with equal numbers can't tell them apart.
 */
function* beginningsOf(problem: Measured, x0: readonly number[]): Generator<Beginning> {
  const { lb, ub, small } = problem
  const first = clipped(x0, lb, ub)
  const candidates = [
    first,
    first.map((value, j) => value || small[j]!),
    first.map((value, j) => value + (Math.max(small[j]!, Math.abs(value)) * (1 + (j % 5))) / 7),
    small,
  ].map(x => clipped(x, lb, ub))
  let numbersOnly: readonly number[] | null = null
  let hasBegun = false
  for (const [i, x] of candidates.entries()) {
    if (candidates.slice(0, i).some(other => other.every((value, j) => value === x[j]))) continue
    if (!isUsable(problem.at(x))) continue
    numbersOnly ??= x
    const step = stepAt(problem, x)
    if (step === null) continue
    hasBegun = true
    yield { x, step }
  }
  if (numbersOnly && !hasBegun) yield { x: numbersOnly, step: null }
}

/** A problem in units in which a step at a point changes everything by about as much. */
function inUnits(problem: Measured, x: readonly number[]): { smooth: Smooth; units: readonly number[] } {
  const { lb, ub, relations, small, smallAim } = problem
  const units = x.map((value, j) => Math.max(small[j]!, Math.abs(value)))
  const here = problem.at(x)
  let aim = 0
  const steepness = relations.map(() => 0)
  for (const [j, unit] of units.entries()) {
    const ahead = x[j]! + LOOK * unit <= ub[j]!
    const there = problem.at(x.with(j, ahead ? x[j]! + LOOK * unit : Math.max(lb[j]!, x[j]! - LOOK * unit)))
    const steep = (now: number, before: number): number =>
      Number.isFinite(now - before) ? Math.abs(now - before) / LOOK : 0
    aim = Math.max(aim, steep(there.f, here.f))
    for (const i of steepness.keys()) steepness[i] = Math.max(steepness[i]!, steep(there.g[i]!, here.g[i]!))
  }
  const ordinary = (value: number, size: number): number => (value < 1e-8 * size ? size : value)
  const aimUnit = ordinary(aim, smallAim)
  const rowUnits = steepness.map((value, i) => ordinary(value, Math.min(1, here.sizes[i]!)))
  const smooth: Smooth = {
    lb: lb.map((limit, j) => limit / units[j]!),
    ub: ub.map((limit, j) => limit / units[j]!),
    relations,
    at(z) {
      const values = problem.at(z.map((value, j) => value * units[j]!))
      return {
        f: values.f / aimUnit,
        g: values.g.map((value, i) => value / rowUnits[i]!),
        miss: worstMiss(relations, values),
      }
    },
  }
  return { smooth, units }
}

/** One of the two searches, repeated with better units until it finds nothing more. */
function* searchFrom(
  problem: Measured,
  { x: start, step: firstStep }: Beginning,
  search: (smooth: Smooth, from: readonly number[], options: DescentOptions) => Steps<Descent & { isSure?: boolean }>,
  options: NonlinearOptions,
): Steps<NonlinearResult & { isSure: boolean }> {
  const { precision = 1e-6, convergence = 1e-4, maxIter = 1_000, watch = FREE, central = false } = options
  const { lb, ub, small, smallAim } = problem
  const far = start.map(value => FAR * Math.max(1, Math.abs(value)))
  let x = start
  let before = Number.NaN
  let status: NonlinearResult['status'] = 'converged'
  let iterations = 0
  let isSure = false
  let step = firstStep
  for (let run = 0; run < MOST_RUNS && status === 'converged'; run++) {
    const { smooth, units } = inUnits(problem, x)
    // Once near, a constraint that was missed by millions may react to fine steps, too.
    if (run > 0 && step === COARSE) step = stepAt(problem, x) ?? COARSE
    const found = yield* search(
      smooth,
      x.map((value, j) => value / units[j]!),
      {
        precision,
        convergence,
        maxIter: maxIter - iterations,
        watch,
        step: step ?? FINE,
        central: central || step === COARSE,
        horizon: far.map((value, j) => value / units[j]!),
      },
    )
    iterations += found.iterations
    status = found.status
    isSure = found.isSure ?? false
    x = clipped(
      found.x.map((value, j) => value * units[j]!),
      lb,
      ub,
    )
    const { f } = problem.at(x)
    if (Math.abs(f - before) <= (convergence / 100) * Math.max(1e-10 * smallAim, Math.abs(f))) break
    before = f
  }
  const violation = violationAt(problem, x)
  const { f: obj } = problem.at(x)
  if (status === 'converged' && !(violation <= finalTolerance(precision))) status = 'infeasible'
  else if (status === 'converged' && obj < -ENDLESS) status = 'unbounded'
  // A search that never left its start may stand on a top instead of in a valley.
  const hasMoved = x.some((value, j) => Math.abs(value - start[j]!) > 1e-6 * Math.max(small[j]!, Math.abs(value)))
  return { status, x, obj, iterations, violation, isSure: isSure && hasMoved }
}

/** The better of two results: one that holds, then the one with the smaller value. */
function betterOf(known: NonlinearResult | null, next: NonlinearResult): NonlinearResult {
  if (!known || known.status === 'infeasible') return next
  return next.status !== 'infeasible' && next.obj! < known.obj! ? next : known
}

/** Both searches from every beginning that is needed. */
function* searchAll(problem: Measured, options: NonlinearOptions): Steps<NonlinearResult> {
  const { x0, maxIter = 1_000 } = options
  let best: NonlinearResult | null = null
  let iterations = 0
  for (const beginning of beginningsOf(problem, x0)) {
    yield
    for (const search of x0.length <= MOST_QUICK ? [sequential, descend] : [descend]) {
      const found = yield* searchFrom(problem, beginning, search, { ...options, maxIter: maxIter - iterations })
      iterations += found.iterations
      best = betterOf(best, found)
      if (found.status !== 'infeasible' && (found.status !== 'converged' || found.isSure)) break
    }
    if (!best?.x || best.status === 'infeasible') continue
    // Where nothing changes the aim, such as a product of several zeros, another beginning may lead further.
    if (best.status !== 'converged' || reactions(problem, best.x, COARSE) > 0) break
  }
  return best ? { ...best, iterations } : { status: 'error', iterations, violation: Number.POSITIVE_INFINITY }
}

/** Finds the smallest value near the start, with a step for each point that is tried. */
export function* grgSteps(problem: NonlinearProblem, options: NonlinearOptions): Steps<NonlinearResult> {
  const { x0, maxIter = 1_000, convergence = 1e-4, scaling = true } = options
  if (!scaling) return yield* searchAll({ ...problem, small: x0.map(() => 1), smallAim: 1 }, options)
  let known = measured(problem, x0, true)
  let best = yield* searchAll(known, options)
  const other = best.status === 'converged' ? raised(known, x0) : null
  if (other) {
    const next = yield* searchAll(other, { ...options, maxIter: maxIter - best.iterations })
    const iterations = best.iterations + next.iterations
    best = { ...(next.status === 'converged' ? betterOf(best, next) : best), iterations }
  }
  // What the start has called small may still have been large: then the numbers found say it.
  for (let again = 0; again < MOST_AGAIN; again++) {
    const { x, obj, status, iterations } = best
    if (status !== 'converged' || !x || !obj || Math.abs(obj) > FALLEN * known.smallAim) break
    const from = { ...options, x0: x, maxIter: maxIter - iterations }
    known = measured(problem, x, false)
    const next = yield* searchAll(known, from)
    const isBetter = next.status === 'converged' && next.obj! < obj - convergence * Math.abs(obj)
    best = { ...(isBetter ? next : best), iterations: iterations + next.iterations }
    if (!isBetter) break
  }
  return best
}

/** The same at once. */
export const grg = (problem: NonlinearProblem, options: NonlinearOptions): NonlinearResult =>
  finish(grgSteps(problem, options))
