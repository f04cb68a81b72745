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

/** A point that was tried, and what formulas gave there. */
interface Tried {
  x: number[]
  now: Reading
}

/** One search: where it is, and what it has learned so far. */
class Search {
  private readonly problem: Smooth
  private readonly options: DescentOptions
  private readonly bowl: Bowl
  private x: number[]
  private here: Reading
  private slopes: Slopes = { f: [], g: [] }
  private price = PRICE
  private iterations = 0
  private step: number
  /** Slopes are taken from both sides. */
  private central: boolean
  /** Promises in a row that were not kept. */
  private broken = 0
  /** The last steps, once the picture promises nothing more. */
  private polished = 0

  constructor(problem: Smooth, start: readonly number[], options: DescentOptions) {
    this.problem = problem
    this.options = options
    this.bowl = new Bowl(start.length)
    this.x = clipped(start, problem.lb, problem.ub)
    this.here = problem.at(this.x)
    this.step = options.step
    this.central = options.central
  }

  *run(): Steps<Found> {
    this.slopes = yield* this.slopesAt(this.x, this.here)
    while (this.iterations++ < STEPS) {
      const found = yield* this.advance()
      if (found) return found
    }
    return { status: 'converged', x: this.x, iterations: STEPS, isSure: false }
  }

  private result(status: Descent['status'], isSure = false): Found {
    return { status, x: this.x, iterations: this.iterations, isSure }
  }
  private missed({ g }: Reading): number {
    const { relations } = this.problem
    return largest(g.map((value, i) => missOf(relations[i]!, value)))
  }
  private costOf(now: Reading): number {
    const cost = now.f + this.price * this.missed(now)
    return Number.isFinite(cost) ? cost : Number.POSITIVE_INFINITY
  }

  private *slopesAt(z: readonly number[], now: Reading): Steps<Slopes> {
    const { problem, step, central } = this
    const { lb, ub, relations } = problem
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
  /** Goes on with slopes from both sides, which have more digits. */
  private *lookCloser(): Steps<void> {
    this.central = true
    this.step = Math.max(this.step, EXACT)
    this.slopes = yield* this.slopesAt(this.x, this.here)
  }

  /** The best point of the picture, when the constraints are missed by `g` here. */
  private planFrom(g: readonly number[]): Plan | null {
    const { x, slopes, price, bowl } = this
    const { lb, ub, relations } = this.problem
    const n = x.length
    const walls: (Wall & { i: number; sign: 1 | -1 })[] = []
    for (const [i, rel] of relations.entries()) {
      const row = slopes.g[i]!
      if (rel !== '>=') walls.push({ a: [...row.map(value => -value), 1], b: g[i]!, i, sign: 1 })
      if (rel !== '<=') walls.push({ a: [...row, 1], b: -g[i]!, i, sign: -1 })
    }
    const limits: Wall[] = [{ j: n, sign: 1, b: 0 }]
    const reach = this.iterations <= CAREFUL ? 0.9 : 1
    for (const [j, own] of x.entries()) {
      if (Number.isFinite(lb[j]!)) limits.push({ j, sign: 1, b: reach * (lb[j]! - own) })
      if (Number.isFinite(ub[j]!)) limits.push({ j, sign: -1, b: reach * (own - ub[j]!) })
    }
    const found = lowestBetween(bowl.inverseWith(price), [...slopes.f, price], [...walls, ...limits])
    if (!found) return null
    const worths = relations.map(() => 0)
    for (const [k, { i, sign }] of walls.entries()) worths[i]! += sign * found.worths[k]!
    return { d: found.d.slice(0, n), left: Math.max(0, found.d[n]!), worths }
  }
  /**
   * The plan from here. Constraints that could hold are not given up for a better aim: missing them costs more then.
   */
  private planHere(): Plan | null {
    const { g } = this.here
    const least = 1e-9 * Math.max(1, this.missed(this.here))
    let plan = this.planFrom(g)
    while (plan && plan.left > least && this.price < MOST_PRICE) {
      this.price *= 10
      plan = this.planFrom(g)
    }
    return plan
  }

  /** One step; gives what was found when it was the last. */
  private *advance(): Steps<Found | null> {
    const { maxIter, watch } = this.options
    if (this.iterations > maxIter) return this.result('iters')
    const ended = endedBy(watch)
    if (ended) return this.result(ended)
    const plan = this.planHere()
    if (!plan) return this.result('converged')
    const promised = dot(this.slopes.f, plan.d) + this.price * (plan.left - this.missed(this.here))
    const size = Math.max(1, Math.abs(this.here.f))
    if (this.polished === 0 && !(promised < -NOTHING * size)) {
      this.polished = 1
      yield* this.lookCloser()
      return null
    }
    if (this.polished > 0 && this.polished++ > LAST_STEPS) return this.result('converged', true)
    const next = yield* this.betterAlong(plan, promised, size)
    if (next) return yield* this.goTo(next, plan, promised)
    // What is promised here may be less than a rounding error; otherwise better slopes may lead on.
    const isSure = this.polished > 0 || -promised <= LITTLE * size
    if (isSure || this.central) return this.result('converged', isSure)
    yield* this.lookCloser()
    return null
  }

  /** A point on the way to the plan's that keeps enough of the promise; null when there is none. */
  private *betterAlong({ d }: Plan, promised: number, size: number): Steps<Tried | null> {
    const { lb, ub } = this.problem
    // The last steps change the aim by less than its digits show.
    const most = this.costOf(this.here) + (this.polished > 0 ? NOTHING * size : 0)
    const tryAt = (way: readonly number[], t: number): Tried => {
      const ahead = this.x.map((own, j) => own + t * way[j]!)
      const x = clipped(ahead, lb, ub)
      return { x, now: this.problem.at(x) }
    }
    const isBetter = ({ now }: Tried, t: number): boolean => this.costOf(now) <= most + 1e-4 * t * promised
    for (let k = 0, t = 1; k < TRIES; k++, t /= 2) {
      let tried = tryAt(d, t)
      let isFound = isBetter(tried, t)
      const { g } = tried.now
      if (k === 0 && !isFound && g.length > 0 && g.every(Number.isFinite)) {
        // Along a curved constraint a straight step misses it: aim again with what the first one has shown.
        const again = this.planFrom(g.map((value, i) => value - dot(this.slopes.g[i]!, d)))
        if (again) {
          tried = tryAt(again.d, 1)
          isFound = isBetter(tried, 1)
        }
      }
      yield
      if (isFound) return tried
    }
    return null
  }

  /** Makes a better point the current one, and learns from the way there. */
  private *goTo({ x, now }: Tried, { worths }: Plan, promised: number): Steps<Found | null> {
    const { x: from, here: before, slopes } = this
    const { precision, horizon } = this.options
    // Where the aim has a corner, picture after picture promises what no step holds.
    this.broken = this.costOf(before) - this.costOf(now) < KEPT * -promised ? this.broken + 1 : 0
    const nextSlopes = yield* this.slopesAt(x, now)
    const bent = (of: Slopes, j: number): number =>
      worths.reduce((sum, worth, i) => sum + worth * of.g[i]![j]!, of.f[j]!)
    this.bowl.learn(
      x.map((own, j) => own - from[j]!),
      from.map((_, j) => bent(nextSlopes, j) - bent(slopes, j)),
    )
    this.x = x
    this.here = now
    this.slopes = nextSlopes
    const holds = Math.max(now.miss, before.miss) <= 10 * precision
    if (holds && now.f < before.f && leadsAway(x, from, horizon)) return this.result('unbounded')
    if (this.polished > 0 || this.broken <= MOST_BROKEN) return null
    if (this.central) return this.result('converged')
    yield* this.lookCloser()
    this.broken = 0
    return null
  }
}

/** Searches from a point inside the limits. It may end before it found the best: the caller tests that. */
export function* sequential(problem: Smooth, start: readonly number[], options: DescentOptions): Steps<Found> {
  return yield* new Search(problem, start, options).run()
}
