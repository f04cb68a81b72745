// Linear models on a sheet. Formulas don't tell their coefficients, so each variable is raised once to see what
// changes; further points, and the solution itself, must then come out as the coefficients say.
import { clamp } from '../../core/numbers.ts'
import { mipSteps, type WholeResult } from './branch-and-bound.ts'
import { dot, type LinearProgram, type LinearRow } from './linear-program.ts'
import type { SolverModel } from './model.ts'
import { difference, rangeOf } from './numbers.ts'
import type { Probe, Shown } from './probe.ts'
import type { SolverProblem } from './problem.ts'
import { type LinearResult, simplexSteps } from './simplex.ts'
import { endedBy, type Steps, type Watch } from './steps.ts'

export interface LinearModelResult {
  status: LinearResult['status'] | 'nonlinear' | 'error'
  iterations: number
  nodes?: number
  x?: readonly number[]
  /** What was solved, unless variables are whole or the objective has a target. */
  lp?: LinearProgram
}

/** Results may differ from the coefficients by this share. */
const TOLERANCE = 1e-6
const FAR = 1_000_000

const isShown = ({ obj, left, right }: Shown): boolean =>
  Number.isFinite(obj) && left.every(Number.isFinite) && right.every(Number.isFinite)

/** Changes of objective, left and right sides, each for one more of a variable. */
interface Slope {
  readonly obj: number
  readonly left: readonly number[]
  readonly right: readonly number[]
}

const slopeOf = (now: Shown, before: Shown, by: number): Slope => ({
  obj: difference(now.obj, before.obj) / by,
  left: now.left.map((value, i) => difference(value, before.left[i]!) / by),
  right: now.right.map((value, i) => difference(value, before.right[i]!) / by),
})

/** Moves from the base that stay between the limits, and whole where a variable must be. */
class Moves {
  readonly base: readonly number[]
  private readonly problem: SolverProblem

  constructor(problem: SolverProblem) {
    this.problem = problem
    const { lb, ub, ints } = problem
    this.base = lb.map((low, j) => {
      const inside = clamp(0, low, ub[j]!)
      return ints.has(j) ? (inside > 0 ? Math.ceil(inside) : Math.floor(inside)) : inside
    })
  }

  /** The wanted move of a variable as far as there is room: upward, else downward, else none. */
  of(j: number, wanted: number): number {
    const { lb, ub, ints } = this.problem
    const room = (by: number): number => Math.max(0, ints.has(j) ? Math.floor(by) : by)
    const up = Math.min(wanted, room(ub[j]! - this.base[j]!))
    return up > 0 ? up : -Math.min(wanted, room(this.base[j]! - lb[j]!))
  }

  /** Whether a whole variable can only hold two numbers. */
  isChoice(j: number): boolean {
    const { lb, ub, ints } = this.problem
    return ints.has(j) && Math.floor(ub[j]!) - Math.ceil(lb[j]!) === 1
  }

  /** Two points away from the base, in each of which all variables have moved by something else. */
  testPoints(): number[][] {
    const away = (
      whole: (j: number) => number,
      choice: (j: number) => number,
      plain: (j: number) => number,
    ): number[] =>
      this.base.map((from, j) => {
        const wanted = this.isChoice(j) ? choice(j) : this.problem.ints.has(j) ? whole(j) : plain(j)
        return from + (wanted > 0 ? this.of(j, wanted) : 0)
      })
    return [
      away(
        j => 2 + (j % 3),
        j => j % 2,
        j => 0.5 + 0.75 * (j % 5),
      ),
      away(
        j => 5 + (j % 4),
        j => 1 - (j % 2),
        j => 2.5 + (j % 3),
      ),
    ]
  }
}

/** What was measured around the base. */
class Measured {
  readonly base: readonly number[]
  readonly shown: Shown
  readonly slopes: readonly Slope[]

  constructor(base: readonly number[], shown: Shown, slopes: readonly Slope[]) {
    this.base = base
    this.shown = shown
    this.slopes = slopes
  }

  /** Whether a point shows what the slopes say. */
  predicts(x: readonly number[], now: Shown): boolean {
    const moves = x.map((value, j) => value - this.base[j]!)
    const agrees = (value: number, before: number, slope: (of: Slope) => number): boolean => {
      let expected = before
      let moved = 0
      for (const [j, by] of moves.entries()) {
        if (by === 0) continue
        const change = slope(this.slopes[j]!) * by
        expected += change
        moved += Math.abs(change)
      }
      return Math.abs(value - expected) <= TOLERANCE * Math.max(Math.abs(value), Math.abs(expected), moved)
    }
    const { obj, left, right } = this.shown
    return (
      agrees(now.obj, obj, slope => slope.obj) &&
      left.every((value, i) => agrees(now.left[i]!, value, slope => slope.left[i]!)) &&
      right.every((value, i) => agrees(now.right[i]!, value, slope => slope.right[i]!))
    )
  }

  programOf({ rows, lb, ub, maximize, target }: SolverProblem): LinearProgram {
    const { obj, left, right } = this.shown
    const aim = this.slopes.map(slope => slope.obj)
    const constraints = rows.map(({ rel }, i): LinearRow => {
      const a = this.slopes.map(slope => slope.left[i]! - slope.right[i]!)
      return { a, rel, b: right[i]! - left[i]! + dot(a, this.base) }
    })
    if (target === null) return { c: aim, rows: constraints, lb, ub, maximize }
    const onTarget: LinearRow = { a: aim, rel: '=', b: target - obj + dot(aim, this.base) }
    return { c: aim.map(() => 0), rows: [...constraints, onTarget], lb, ub, maximize: false }
  }
}

/** Solves a program as its model asks. */
function* lpRun(
  program: LinearProgram,
  { ints }: SolverProblem,
  { opts }: SolverModel,
  watch: Watch,
): Steps<LinearResult | WholeResult> {
  if (ints.size === 0) return yield* simplexSteps(program, { maxIter: opts.iterations, watch })
  const gap = Math.max(0, opts.intTol) / 100
  return yield* mipSteps(program, [...ints], { gap, maxNodes: opts.maxSubproblems, watch })
}

/** Solves a linear model on its sheet; "nonlinear" when it isn't one. */
export function* solveLinear(
  problem: SolverProblem,
  probe: Probe,
  model: SolverModel,
  watch: Watch,
): Steps<LinearModelResult> {
  const result = (status: LinearModelResult['status']): LinearModelResult => ({ status, iterations: 0 })
  const moves = new Moves(problem)
  const { base } = moves
  const before = probe.at(base)
  if (!isShown(before)) return result('error')
  const still: Slope = { obj: 0, left: before.left.map(() => 0), right: before.right.map(() => 0) }
  const slopes: Slope[] = []
  for (const [j, from] of base.entries()) {
    yield
    const ended = endedBy(watch)
    if (ended) return result(ended)
    const by = moves.of(j, 1)
    const now = by === 0 ? before : probe.at(base.with(j, from + by))
    if (!isShown(now)) return result('nonlinear')
    slopes.push(by === 0 ? still : slopeOf(now, before, by))
  }
  const measured = new Measured(base, before, slopes)
  const isAsMeasured = (x: readonly number[]): boolean => measured.predicts(x, probe.at(x))
  if (!moves.testPoints().every(isAsMeasured)) return result('nonlinear')

  const program = measured.programOf(problem)
  const solved = yield* lpRun(program, problem, model, watch)
  const { status } = solved
  // Far out the formulas may say something else, and then there may be a solution.
  const far = rangeOf(base.length, j => base[j]! + moves.of(j, FAR * (1 + (j % 3))))
  const proof = solved.x ?? (status === 'infeasible' || status === 'unbounded' ? far : null)
  if (proof && !isAsMeasured(proof)) return result('nonlinear')
  const isPlain = problem.ints.size === 0 && problem.target === null
  return isPlain && status === 'optimal' ? { ...solved, lp: program } : solved
}
