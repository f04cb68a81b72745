// The quick search of the nonlinear method. At each point the constraints are taken as straight and the aim as a bowl;
// the best point of that picture is the next one (sequential quadratic programming). It stays near the constraints, so
// an aim that is large far outside of them can't lead it astray.
import { type Descent, type DescentOptions, leadsAway, missOf, type Reading, type Smooth } from './descent.ts'
import { dot, unitRow } from './linear-program.ts'
import { clipped, largest, rangeOf } from './numbers.ts'
import { lowestBetween, type Wall } from './quadratic.ts'
import { endedBy, type Steps } from './steps.ts'

const STEPS = 200
const TRIES = 40
/**
 * This many steps stop short of the limits: at a zero many formulas, such as products, have no slope that leads away.
 */
const CAREFUL = 5
/** What a miss of a constraint costs, first and at most. */
const PRICE = 10
const MOST_PRICE = 1e8
/** A picture that promises less than this, relative to the aim, ends the search. */
const NOTHING = 1e-11
const LITTLE = 1e-7
const LAST_STEPS = 3
/** The share of a promise that a step must keep, and how many may fail to in a row. */
const KEPT = 0.01
const MOST_BROKEN = 5
/** The step that gives slopes from both sides the most digits. */
const EXACT = 2 ** -17

interface Found extends Descent {
  /** Whether the search ended where no direction promises more. */
  isSure: boolean
}

/** Slopes of the aim and of each constraint. */
interface Slopes {
  f: number[]
  g: number[][]
}

/** What the picture of a point says. */
interface Plan {
  d: number[]
  /** How far the constraints are still missed there. */
  left: number
  /** What each constraint is worth, with the sign of its slopes. */
  worths: number[]
}

const unitRows = (n: number): number[][] => rangeOf(n, j => j).map(j => unitRow(n, j))

/** How the aim bends, learned from the steps made; kept bowl-shaped (the method of Powell). */
class Bowl {
  private rows: number[][]
  private inverse: number[][]
  private isNew = true

  constructor(n: number) {
    this.rows = unitRows(n)
    this.inverse = unitRows(n)
  }

  /** The inverse, with one more variable that stands for what is missed. */
  inverseWith(price: number): number[][] {
    return [...this.inverse.map(row => [...row, 0]), [...this.rows.map(() => 0), 1 / price]]
  }

  learn(s: readonly number[], change: readonly number[]): void {
    const plain = dot(s, change)
    if (this.isNew && plain > 0) {
      const bend = dot(change, change) / plain
      this.rows = this.rows.map(row => row.map(entry => entry * bend))
      this.inverse = this.inverse.map(row => row.map(entry => entry / bend))
      this.isNew = false
    }
    const bs = this.rows.map(row => dot(row, s))
    const sbs = dot(s, bs)
    if (!(sbs > 0) || !change.every(Number.isFinite)) return
    const share = plain >= 0.2 * sbs ? 1 : (0.8 * sbs) / (sbs - plain)
    const y = change.map((value, j) => share * value + (1 - share) * bs[j]!)
    const sy = dot(s, y)
    const hy = this.inverse.map(row => dot(row, y))
    const own = (sy + dot(y, hy)) / sy ** 2
    for (const [i, row] of this.rows.entries()) {
      const inverse = this.inverse[i]!
      for (let j = 0; j < row.length; j++) {
        row[j]! += (y[i]! * y[j]!) / sy - (bs[i]! * bs[j]!) / sbs
        inverse[j]! += own * s[i]! * s[j]! - (hy[i]! * s[j]! + s[i]! * hy[j]!) / sy
      }
    }
  }
}

/** Searches from a point inside the limits. It may end before it found the best: the caller tests that. */
export function* sequential(problem: Smooth, start: readonly number[], options: DescentOptions): Steps<Found> {
  const { lb, ub, relations } = problem
  const { precision, maxIter, watch, horizon } = options
  let { step, central } = options
  const n = start.length
  const bowl = new Bowl(n)
  let x = clipped(start, lb, ub)
  let here = problem.at(x)
  let price = PRICE
  let iterations = 0

  const missed = ({ g }: Reading): number => largest(g.map((value, i) => missOf(relations[i]!, value)))
  const costOf = (now: Reading): number => {
    const cost = now.f + price * missed(now)
    return Number.isFinite(cost) ? cost : Number.POSITIVE_INFINITY
  }

  function* slopesAt(z: readonly number[], now: Reading): Steps<Slopes> {
    const slopes: Slopes = { f: [], g: relations.map(() => []) }
    for (const [j, own] of z.entries()) {
      const by = step * Math.max(1, Math.abs(own))
      const ahead = Math.min(ub[j]!, own + by)
      const behind = central || ahead === own ? Math.max(lb[j]!, own - by) : own
      const [high, low] = [
        ahead === own ? now : problem.at(z.with(j, ahead)),
        behind === own ? now : problem.at(z.with(j, behind)),
      ]
      const apart = ahead - behind || 1
      slopes.f.push((high.f - low.f) / apart)
      for (const [i, row] of slopes.g.entries()) row.push((high.g[i]! - low.g[i]!) / apart)
      yield
    }
    return slopes
  }

  /** The best point of the picture, when the constraints are missed by `g` here. */
  function planFrom({ f, g: rows }: Slopes, g: readonly number[]): Plan | null {
    const walls: (Wall & { i: number; sign: 1 | -1 })[] = []
    for (const [i, rel] of relations.entries()) {
      if (rel !== '>=') walls.push({ a: [...rows[i]!.map(value => -value), 1], b: g[i]!, i, sign: 1 })
      if (rel !== '<=') walls.push({ a: [...rows[i]!, 1], b: -g[i]!, i, sign: -1 })
    }
    const limits: Wall[] = [{ j: n, sign: 1, b: 0 }]
    const reach = iterations <= CAREFUL ? 0.9 : 1
    for (const [j, own] of x.entries()) {
      if (Number.isFinite(lb[j]!)) limits.push({ j, sign: 1, b: reach * (lb[j]! - own) })
      if (Number.isFinite(ub[j]!)) limits.push({ j, sign: -1, b: reach * (own - ub[j]!) })
    }
    const found = lowestBetween(bowl.inverseWith(price), [...f, price], [...walls, ...limits])
    if (!found) return null
    const worths = relations.map(() => 0)
    for (const [k, { i, sign }] of walls.entries()) worths[i]! += sign * found.worths[k]!
    return { d: found.d.slice(0, n), left: Math.max(0, found.d[n]!), worths }
  }

  let slopes = yield* slopesAt(x, here)
  /** Goes on with slopes from both sides, which have more digits. */
  function* lookCloser(): Steps<void> {
    central = true
    step = Math.max(step, EXACT)
    slopes = yield* slopesAt(x, here)
  }
  /** Promises in a row that were not kept. */
  let broken = 0
  /** The last steps, once the picture promises nothing more. */
  let polished = 0
  while (iterations++ < STEPS) {
    const result = (status: Descent['status'], isSure = false): Found => ({ status, x, iterations, isSure })
    if (iterations > maxIter) return result('iters')
    const ended = endedBy(watch)
    if (ended) return result(ended)
    const missedHere = missed(here)
    let plan = planFrom(slopes, here.g)
    // Constraints that could hold must not be given up for a better aim.
    while (plan && plan.left > 1e-9 * Math.max(1, missedHere) && price < MOST_PRICE) {
      price *= 10
      plan = planFrom(slopes, here.g)
    }
    if (!plan) return result('converged')
    const promised = dot(slopes.f, plan.d) + price * (plan.left - missedHere)
    const cost = costOf(here)
    const size = Math.max(1, Math.abs(here.f))
    if (polished === 0 && !(promised < -NOTHING * size)) {
      polished = 1
      yield* lookCloser()
      continue
    }
    if (polished > 0 && polished++ > LAST_STEPS) return result('converged', true)
    // The last steps change the aim by less than its digits show.
    const most = cost + (polished > 0 ? NOTHING * size : 0)
    let next: number[] | null = null
    let there = here
    const attempt = (d: readonly number[], t: number): void => {
      const point = clipped(
        x.map((own, j) => own + t * d[j]!),
        lb,
        ub,
      )
      there = problem.at(point)
      if (costOf(there) <= most + 1e-4 * t * promised) next = point
    }
    for (let k = 0, t = 1; k < TRIES && !next; k++, t /= 2) {
      attempt(plan.d, t)
      if (k === 0 && !next && there.g.length > 0 && there.g.every(Number.isFinite)) {
        // Along a curved constraint a straight step misses it: aim again with what the first one has shown.
        const { d } = plan
        const again = planFrom(
          slopes,
          there.g.map((value, i) => value - dot(slopes.g[i]!, d)),
        )
        if (again) attempt(again.d, 1)
      }
      yield
    }
    if (!next) {
      // What is promised here may be less than a rounding error; otherwise better slopes may lead on.
      const isSure = polished > 0 || -promised <= LITTLE * size
      if (isSure || central) return result('converged', isSure)
      yield* lookCloser()
      continue
    }
    // Where the aim has a corner, picture after picture promises what no step holds.
    broken = cost - costOf(there) < KEPT * -promised ? broken + 1 : 0
    const reached: number[] = next
    const nextSlopes = yield* slopesAt(reached, there)
    const { worths } = plan
    const bent = (of: Slopes, j: number): number =>
      worths.reduce((sum, worth, i) => sum + worth * of.g[i]![j]!, of.f[j]!)
    bowl.learn(
      reached.map((own, j) => own - x[j]!),
      x.map((_, j) => bent(nextSlopes, j) - bent(slopes, j)),
    )
    const [from, before] = [x, here]
    x = reached
    here = there
    slopes = nextSlopes
    const holds = Math.max(here.miss, before.miss) <= 10 * precision
    if (holds && here.f < before.f && leadsAway(x, from, horizon)) return result('unbounded')
    if (polished > 0 || broken <= MOST_BROKEN) continue
    if (central) return result('converged')
    yield* lookCloser()
    broken = 0
  }
  return { status: 'converged', x, iterations: STEPS, isSure: false }
}
