// Solving the model of a sheet, from its cells to a solution with what it gives. The sheet itself stays as it is.
import { round15 } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { type EvolutionResult, evolveSteps } from './evolutionary.ts'
import { type LinearModelResult, solveLinear } from './linear-model.ts'
import type { LinearProgram } from './linear-program.ts'
import type { SolverModel, SolvingMethod } from './model.ts'
import {
  finalTolerance,
  grgSteps,
  type NonlinearProblem,
  type NonlinearResult,
  smallSizes,
  violationAt,
} from './nonlinear.ts'
import { clipped } from './numbers.ts'
import { Probe } from './probe.ts'
import { buildSolverProblem, type ModelCell, type ProblemRow, type SolverProblem } from './problem.ts'
import { FREE, finish, type Steps, type Watch } from './steps.ts'
import { grgWholeSteps, type WholeNonlinearResult } from './whole-nonlinear.ts'

/** What the user is told. */
export const MSG = {
  optimal: 'Solver found a solution. All Constraints and optimality conditions are satisfied.',
  converged: 'Solver converged to the current solution. All Constraints are satisfied.',
  intTol: 'Solver found an integer solution within tolerance. All Constraints are satisfied.',
  infeasible: 'Solver could not find a feasible solution.',
  unbounded: 'The Objective Cell values do not converge.',
  nonlinear: 'The linearity conditions required by this LP Solver are not satisfied.',
  noImprove: 'Solver cannot improve the current solution. All Constraints are satisfied.',
  time: 'Stop chosen when the maximum time limit was reached.',
  iters: 'Stop chosen when the maximum iteration limit was reached.',
  stopped: "Solver stopped at user's request.",
  error: 'An error value was found in the Objective Cell or a Constraint cell.',
  bounds: 'All variables must have both upper and lower bounds for the Evolutionary Solving Method.',
} as const

export interface SolverRun {
  model: SolverModel
  problem: SolverProblem
  /** One number for each variable, or null without a solution. */
  x: readonly number[] | null
  message: string
  /** Whether the solution is one to keep. */
  isGood: boolean
  /** Whether a limit or the user ended the search before it was done. */
  isCutShort: boolean
  secs: number
  iterations: number
  subproblems: number
  /** Points of the sheet that were tried. */
  trials: number
  origVals: readonly CellValue[]
  origObj: CellValue
  finalObj: CellValue
  /** Both sides of each row at the solution. */
  cons: readonly { row: ProblemRow; val: CellValue; rhs: CellValue }[]
  method: SolvingMethod
  /** Of a linear model without whole variables or a target. */
  lp: LinearProgram | null
  /** The last points of the evolutionary method. */
  population: readonly (readonly number[])[] | null
}

interface Outcome {
  status:
    | LinearModelResult['status']
    | NonlinearResult['status']
    | WholeNonlinearResult['status']
    | EvolutionResult['status']
    | 'bounds'
  iterations: number
  nodes?: number
  x?: readonly number[] | undefined
  lp?: LinearProgram | undefined
  population?: EvolutionResult['population']
}

// ---- the methods ----

/** The model as a function to make small, with its constraints. */
function smoothProblem(
  problem: SolverProblem,
  probe: Probe,
  start: readonly number[],
  isSquared: boolean,
): NonlinearProblem {
  const { rows, maximize, target, lb, ub } = problem
  const relations = rows.map(({ rel }) => rel)
  const aims = target !== null && !isSquared
  // A target is one more constraint, missed by as much as it was at the start.
  const firstMiss = aims ? Math.abs(probe.at(clipped(start, lb, ub)).obj - target) : 0
  const targetSize = Math.max(Math.abs(target ?? 0), Number.isFinite(firstMiss) ? firstMiss : 0) || 1
  // Where all numbers of a constraint are small, so are its misses.
  let least: readonly number[] | undefined
  const leastSizes = (): readonly number[] =>
    (least ??= probe.at(clipped(start, lb, ub)).left.map(value => Math.min(1, Math.abs(value)) || 1))
  return {
    lb,
    ub,
    relations: aims ? [...relations, '='] : relations,
    at(x) {
      const { obj, left, right } = probe.at(x)
      const g = left.map((value, i) => value - right[i]!)
      const sizes = right.map((value, i) => Math.max(leastSizes()[i]!, Math.abs(value)))
      if (target === null) return { f: maximize ? -obj : obj, g, sizes }
      if (isSquared) return { f: (obj - target) ** 2, g, sizes }
      return { f: Number.isFinite(obj) ? 0 : obj, g: [...g, obj - target], sizes: [...sizes, targetSize] }
    },
  }
}

function* runSmooth(
  problem: SolverProblem,
  probe: Probe,
  model: SolverModel,
  start: readonly number[],
  watch: Watch,
): Steps<Outcome> {
  if (problem.target === null) {
    // Most models are linear, whatever method they ask for; then the answer is exact.
    const linear = yield* solveLinear(problem, probe, model, watch)
    if (linear.status !== 'nonlinear' && linear.status !== 'error') return { ...linear, lp: undefined }
  }
  const { precision, convergence, iterations: maxIter, central, intTol, scaling } = model.opts
  const smooth = smoothProblem(problem, probe, start, false)
  const options = { x0: start, precision, convergence, maxIter, central, scaling, watch }
  const found =
    problem.ints.size > 0
      ? yield* grgWholeSteps(smooth, [...problem.ints], { ...options, gap: Math.max(0, intTol) / 100 })
      : yield* grgSteps(smooth, options)
  return found
}

function* runEvolution(
  problem: SolverProblem,
  probe: Probe,
  { opts }: SolverModel,
  start: readonly number[],
  watch: Watch,
): Steps<Outcome> {
  const { lb, ub, ints } = problem
  if (opts.requireBounds && ![...lb, ...ub].every(Number.isFinite)) return { status: 'bounds', iterations: 0 }
  return yield* evolveSteps(smoothProblem(problem, probe, start, true), {
    x0: clipped(start, lb, ub),
    ints,
    pop: Math.min(MOST_MEMBERS, Math.max(4, Math.trunc(opts.population))),
    seed: Math.trunc(opts.seed),
    noImprove: opts.noImprove * 1_000,
    precision: opts.precision,
    convergence: opts.convergence,
    watch,
  })
}
const MOST_MEMBERS = 2_000

// ---- what came of it ----

const REFUSED: ReadonlySet<Outcome['status']> = new Set(['nonlinear', 'bounds', 'error', 'infeasible', 'unbounded'])

function messageOf(status: Outcome['status'], method: SolvingMethod, hasTolerance: boolean): string {
  if (status === 'nodes') return MSG.iters
  if (status !== 'optimal' && status !== 'converged' && status !== 'noImprove') return MSG[status]
  if (method === 'evolutionary') return MSG.noImprove
  if (method === 'grg') return status === 'optimal' ? MSG.optimal : MSG.converged
  return hasTolerance ? MSG.intTol : MSG.optimal
}

/** Numbers as cells keep them, without the noise around 0. */
function tidy(x: readonly number[] | undefined, start: readonly number[]): number[] | null {
  const small = smallSizes(start)
  const isNoise = (value: number, j: number): boolean => Math.abs(value) < 1e-12 * small[j]!
  return x?.every(Number.isFinite) ? x.map((value, j) => (isNoise(value, j) ? 0 : round15(value))) : null
}

/** A run that is under way. Between two steps the caller may pause, and the workbook is then as it was. */
export interface Solving {
  readonly steps: Steps<SolverRun>
  readonly probe: Probe
}

/** Begins to solve the model of a sheet. Throws a `ModelError` when the model can't be solved as it stands. */
export function beginSolving(model: SolverModel, sheet: Sheet, watch: Watch = FREE): Solving {
  const problem = buildSolverProblem(model, sheet)
  const probe = new Probe(problem)
  return { steps: solve(model, problem, probe, watch), probe }
}

function* solve(model: SolverModel, problem: SolverProblem, probe: Probe, watch: Watch): Steps<SolverRun> {
  const { vars, obj, rows } = problem
  const { method } = model
  const read = ({ sheet, r, c }: ModelCell): CellValue => sheet.getValue(r, c)
  const origVals = vars.map(read)
  const origObj = read(obj)
  const start = origVals.map(value => (typeof value === 'number' ? value : 0))
  const began = Date.now()
  try {
    const methods = { simplex: solveLinear, grg: runSmooth, evolutionary: runEvolution }
    const outcome: Outcome =
      method === 'simplex'
        ? yield* solveLinear(problem, probe, model, watch)
        : yield* methods[method](problem, probe, model, start, watch)
    const secs = (Date.now() - began) / 1_000
    const x = tidy(outcome.x, start)
    const { status } = outcome
    const isWhole = problem.ints.size > 0 && model.opts.intTol > 0
    const isLimited = status === 'time' || status === 'iters' || status === 'stopped'
    const smooth = smoothProblem(problem, probe, start, method === 'evolutionary')
    const isBroken = isLimited && x !== null && violationAt(smooth, x) > finalTolerance(model.opts.precision)
    const final =
      x &&
      probe.reading(x, () => ({
        finalObj: read(obj),
        cons: rows.map(row => ({ row, val: read(row.lhs), rhs: row.rhs() })),
      }))
    return {
      model,
      problem,
      x,
      message: messageOf(status, method, isWhole),
      isGood: !REFUSED.has(status) && !isBroken,
      isCutShort: isLimited || status === 'nodes',
      secs,
      iterations: outcome.iterations,
      subproblems: outcome.nodes ?? 0,
      trials: probe.count,
      origVals,
      origObj,
      finalObj: final?.finalObj ?? origObj,
      cons: final?.cons ?? [],
      method,
      lp: outcome.lp ?? null,
      population: outcome.population ?? null,
    }
  } finally {
    probe.rest()
  }
}

/** Solves the model of a sheet at once. */
export const solveModel = (model: SolverModel, sheet: Sheet, watch?: Watch): SolverRun =>
  finish(beginSolving(model, sheet, watch).steps)
