// The method for any formulas: a population of points, each of which is replaced when a mixture of others does better.
// Its random numbers come from a seed, so that a run can be repeated.
import { clamp } from '../../core/numbers.ts'
import { randomFrom } from '../random-numbers.ts'
import { missOf } from './descent.ts'
import type { NonlinearProblem } from './nonlinear.ts'
import { endedBy, FREE, type Steps, type Watch } from './steps.ts'

export interface EvolutionOptions {
  x0: readonly number[]
  /** Variables that must be whole. */
  ints?: ReadonlySet<number>
  /** At least 4. */
  pop?: number
  /** Milliseconds without a better point after which the search ends. */
  noImprove?: number
  precision?: number
  convergence?: number
  /** None, or 0, begins with the clock. */
  seed?: number
  watch?: Watch
}

export interface EvolutionResult {
  status: 'noImprove' | 'time' | 'stopped' | 'infeasible'
  x: readonly number[]
  obj: number
  iterations: number
  /** The misses of all constraints together. */
  violation: number
  /** The points at the end. */
  population: (readonly number[])[]
}

interface Member {
  readonly x: readonly number[]
  readonly obj: number
  readonly violation: number
}

/** How often only a few cells change, where all variables are whole, and how often they change places then. */
const MOST_MOVES = 0.8
const MOST_SWAPS = 0.8
const MOST_TRIES = 20
/** How often a member goes on from another one. */
const SHARED = 0.1
/** How many such changes lead from the best point to others that may do better. */
const SHAKES = 8
/** Generations without any better member after which others are drawn. */
const MOST_CALM = 20
/** How often a coordinate comes from the mixture. */
const CROSSOVER = 0.9
/** Where a variable has no limit, the first points lie within this many times its start. */
const REACH = 1_000

const convergenceOf = ({ convergence = 1e-4 }: EvolutionOptions): number => convergence

const finiteOr = (value: number): number => (Number.isFinite(value) ? value : Number.POSITIVE_INFINITY)

/** The points that are known so far, and how new ones are made of them. */
class Population {
  readonly members: Member[]
  best: Member
  /** When the best point became clearly better. */
  improved = Date.now()
  /** How often only a few whole cells change. */
  readonly moveShare: number
  private readonly problem: NonlinearProblem
  private readonly options: EvolutionOptions
  private readonly random: () => number
  private readonly wholes: readonly number[]
  /** Where the first points lie: all the room that there is. */
  private readonly spans: readonly (readonly [low: number, high: number])[]

  constructor(problem: NonlinearProblem, options: EvolutionOptions) {
    const { x0, ints = new Set(), seed = 0 } = options
    const { lb, ub } = problem
    this.problem = problem
    this.options = options
    this.random = randomFrom(seed || Date.now())
    this.wholes = [...ints]
    this.moveShare = ints.size > 1 ? (MOST_MOVES * ints.size) / x0.length : 0
    this.spans = x0.map((value, j) => {
      const reach = REACH * Math.max(1, Math.abs(value))
      const low = Number.isFinite(lb[j]!) ? lb[j]! : Math.min(value, ub[j]!) - reach
      const high = Number.isFinite(ub[j]!) ? ub[j]! : Math.max(value, lb[j]!) + reach
      return [low, high]
    })
    this.best = this.at(x0)
    this.members = [this.best]
  }

  /** The point within the limits of all variables that is next to some numbers. */
  private at(numbers: readonly number[]): Member {
    const { lb, ub, relations } = this.problem
    const { ints } = this.options
    const x = numbers.map((value, j) => {
      const inside = clamp(value, lb[j]!, ub[j]!)
      return ints?.has(j) ? clamp(Math.floor(inside + 0.5), lb[j]!, ub[j]!) : inside
    })
    const { f, g } = this.problem.at(x)
    const violation = g.reduce((sum, value, i) => sum + finiteOr(missOf(relations[i]!, value)), 0)
    return { x, obj: finiteOr(f), violation }
  }

  isFeasible({ violation }: Member): boolean {
    return violation <= (this.options.precision ?? 1e-6)
  }
  beats(a: Member, b: Member): boolean {
    return this.isFeasible(a) && this.isFeasible(b) ? a.obj < b.obj : a.violation < b.violation
  }
  /** Whether all members do about as well as the best one. */
  areAlike(): boolean {
    const values = this.members.map(({ obj }) => obj)
    const spread = Math.max(...values) - Math.min(...values)
    return (
      this.members.every(member => this.isFeasible(member)) &&
      spread <= convergenceOf(this.options) * Math.max(1e-10, Math.abs(this.best.obj))
    )
  }
  /** Puts a member in a place, and remembers it if it is the best one. */
  put(i: number, member: Member): void {
    const { best } = this
    this.members[i] = member
    if (!this.beats(member, best)) return
    const isBetterOnly = this.isFeasible(member) && this.isFeasible(best)
    const gain = isBetterOnly ? Math.abs(best.obj - member.obj) / Math.max(1e-10, Math.abs(best.obj)) : 1
    if (gain > convergenceOf(this.options) * 1e-3) this.improved = Date.now()
    this.best = member
  }

  /** A point anywhere. */
  drawn(): Member {
    return this.at(this.spans.map(([low, high]) => low + this.random() * (high - low)))
  }
  /** A point near the best one. */
  shaken(): Member {
    let { x } = this.best
    for (let i = 0; i < SHAKES; i++) x = this.moved(x)
    return this.at(x)
  }
  /** A point that may take the place of a member. */
  next(i: number): Member {
    const { members, random } = this
    if (random() >= this.moveShare) return this.at(this.mixed(i))
    return this.at(this.moved(members[random() < SHARED ? this.other([i]) : i]!.x))
  }

  private other(taken: readonly number[]): number {
    for (;;) {
      const i = Math.floor(this.random() * this.members.length)
      if (!taken.includes(i)) return i
    }
  }
  /** A mixture of three others, as far as it doesn't keep what the member has. */
  private mixed(i: number): number[] {
    const { members, random } = this
    const a = this.other([i])
    const b = this.other([i, a])
    const c = this.other([i, a, b])
    const weight = 0.5 + 0.3 * random()
    const [from, plus, minus] = [members[a]!.x, members[b]!.x, members[c]!.x]
    const forced = Math.floor(random() * from.length)
    return members[i]!.x.map((own, j) =>
      random() < CROSSOVER || j === forced ? from[j]! + weight * (plus[j]! - minus[j]!) : own,
    )
  }
  /** The same point except for a few whole cells. */
  private moved(x: readonly number[]): readonly number[] {
    const { random, wholes } = this
    if (random() < MOST_SWAPS) return swapped(x, wholes, random)
    const j = wholes[Math.floor(random() * wholes.length)]!
    const [low, high] = this.spans[j]!
    return x.with(j, random() < 0.5 ? low + random() * (high - low) : x[j]! + (random() < 0.5 ? 1 : -1))
  }
}

/** Searches for the smallest value, with a step for each point that is tried. */
export function* evolveSteps(problem: NonlinearProblem, options: EvolutionOptions): Steps<EvolutionResult> {
  const { pop = 100, noImprove = 30_000, watch = FREE } = options
  const known = new Population(problem, options)
  const { members, moveShare } = known
  /** The members among which the best point was found, when they had become alike. */
  let settled: readonly Member[] | null = null
  const result = (status: EvolutionResult['status'], iterations: number): EvolutionResult => ({
    ...known.best,
    status: known.isFeasible(known.best) || status === 'stopped' ? status : 'infeasible',
    iterations,
    population: (settled ?? members).map(({ x }) => x),
  })
  while (members.length < pop) {
    const ended = endedBy(watch)
    if (ended) return result(ended, 0)
    known.put(members.length, known.drawn())
    yield
  }

  let calm = 0
  let isNear = true
  for (let generation = 0; ; generation++) {
    const ended = endedBy(watch)
    if (ended) return result(ended, generation)
    if (Date.now() - known.improved > noImprove) return result('noImprove', generation)
    calm++
    for (const [i, member] of members.entries()) {
      const trial = known.next(i)
      if (known.beats(trial, member)) calm = 0
      if (!known.beats(member, trial)) known.put(i, trial)
      yield
      if (watch.stopped) return result('stopped', generation)
    }
    // Members that are alike, or find nothing more, make room for others; the best one stays.
    if (calm < MOST_CALM && !known.areAlike()) continue
    calm = 0
    if (!settled || members.some(({ obj }) => obj === known.best.obj)) settled = [...members]
    // Plans of whole numbers are also sought around the best one, in turn with others that know nothing of it.
    isNear = moveShare > 0 && !isNear
    if (moveShare === 0) members[0] = known.best
    for (let i = moveShare === 0 ? 1 : 0; i < pop; i++) {
      known.put(i, isNear ? known.shaken() : known.drawn())
      yield
    }
  }
}

/**
 * A point in which one or two pairs of whole cells have changed places: a plan in which each person has one task stays
 * one. The second pair lies as far apart as the first, so that two persons may exchange their tasks.
 */
function swapped(x: readonly number[], wholes: readonly number[], random: () => number): number[] {
  const next = [...x]
  const any = (): number => Math.floor(random() * wholes.length)
  const swap = (a: number, b: number): boolean => {
    const [j, k] = [wholes[a], wholes[b]]
    if (j === undefined || k === undefined || next[j] === next[k]) return false
    ;[next[j], next[k]] = [next[k]!, next[j]!]
    return true
  }
  // Cells of one row or column of a plan are near each other.
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const far = Math.ceil(wholes.length ** random()) * (random() < 0.5 ? 1 : -1)
    const first = any()
    if (!swap(first, first + far)) continue
    if (random() < 0.5) return next
    for (let more = 0; more < MOST_TRIES; more++) {
      const second = any()
      if (swap(second, second - far)) return next
    }
    return next
  }
  return next
}
