// Whole-number solutions of linear programs: solve without minding whole numbers, then split at a variable that is not
// whole, the nearer side first. A side that can't beat the best solution so far is left out.
import { dot, type LinearProgram } from './linear-program.ts'
import { type LinearResult, simplexSteps } from './simplex.ts'
import { endedBy, FREE, finish, type Steps, type Watch } from './steps.ts'

export interface WholeOptions {
  /** How near to the best a solution must come, as a share of it. */
  gap?: number
  maxNodes?: number
  watch?: Watch
  /** How far from a whole number counts as whole. */
  intTol?: number
}

export interface WholeResult extends LinearResult {
  nodes: number
}

/** Limits of all variables in one part of the search. */
export interface Part {
  readonly lb: readonly number[]
  readonly ub: readonly number[]
}

/** The variable farthest from a whole number, if that is farther than the tolerance; -1 without any. */
export function farthestFromWhole(x: readonly number[], ints: readonly number[], tolerance: number): number {
  let most = tolerance
  let at = -1
  for (const j of ints) {
    const distance = Math.abs(x[j]! - Math.round(x[j]!))
    if (distance <= most) continue
    most = distance
    at = j
  }
  return at
}

/** The two parts on both sides of a variable's value, the one to look at first last. */
export function split({ lb, ub }: Part, j: number, value: number): [Part, Part] {
  const below = Math.floor(value)
  const down = { lb, ub: ub.with(j, Math.min(ub[j]!, below)) }
  const up = { lb: lb.with(j, Math.max(lb[j]!, below + 1)), ub }
  return value - below < 0.5 ? [up, down] : [down, up]
}

export const withWhole = (x: readonly number[], ints: readonly number[]): number[] => {
  const whole = [...x]
  for (const j of ints) whole[j] = Math.round(x[j]!)
  return whole
}

/** A part in which the whole variables hold their nearest whole numbers. */
export const fixedWhole = ({ lb, ub }: Part, x: readonly number[], ints: readonly number[]): Part => {
  const fixed = { lb: [...lb], ub: [...ub] }
  for (const j of ints) fixed.lb[j] = fixed.ub[j] = Math.round(x[j]!)
  return fixed
}

/** A rounding this small changes no constraint visibly. */
const NOTHING = 1e-9

const isFeasible = ({ rows }: LinearProgram, x: readonly number[]): boolean =>
  rows.every(({ a, rel, b }) => {
    const missing = rel === '<=' ? dot(a, x) - b : rel === '>=' ? b - dot(a, x) : Math.abs(dot(a, x) - b)
    return missing <= NOTHING * Math.max(1, Math.abs(b))
  })

/** Finds the best solution in which some variables are whole. */
export function* mipSteps(
  program: LinearProgram,
  ints: readonly number[],
  options: WholeOptions = {},
): Steps<WholeResult> {
  const { gap = 0.01, maxNodes = 50_000, watch = FREE, intTol = 1e-6 } = options
  const direction = program.maximize ? 1 : -1
  const parts: Part[] = [{ lb: program.lb, ub: program.ub }]
  let best: { x: number[]; obj: number } | null = null
  let nodes = 0
  let iterations = 0
  const result = (status: WholeResult['status']): WholeResult => ({ status, nodes, iterations, ...best })
  const isWorthMore = (obj: number): boolean =>
    best === null ||
    ((obj - best.obj) * direction > 0 && Math.abs(obj - best.obj) / Math.max(1e-10, Math.abs(best.obj)) > gap)
  const take = (x: number[]): void => {
    const obj = dot(program.c, x)
    if (best === null || (obj - best.obj) * direction > 0) best = { x, obj }
  }

  for (let part = parts.pop(); part; part = parts.pop()) {
    if (++nodes > maxNodes) return result('nodes')
    const ended = endedBy(watch)
    if (ended) return result(ended)
    const solved = yield* simplexSteps({ ...program, ...part }, { watch })
    iterations += solved.iterations
    if (solved.status === 'unbounded' && best === null) return result('unbounded')
    // What is left of a part that no search could finish isn't known.
    if (solved.status === 'time' || solved.status === 'stopped' || solved.status === 'iters')
      return result(solved.status)
    const { x, obj } = solved
    if (solved.status !== 'optimal' || !x || obj === undefined || !isWorthMore(obj)) continue
    let j = farthestFromWhole(x, ints, intTol)
    if (j < 0) {
      const whole = withWhole(x, ints)
      if (isFeasible(program, whole)) {
        take(whole)
        continue
      }
      // A tiny part of a whole number can be worth a lot beside a huge factor: what is left without it?
      const fixed = yield* simplexSteps({ ...program, ...fixedWhole(part, x, ints) }, { watch })
      iterations += fixed.iterations
      if (fixed.x) take(withWhole(fixed.x, ints))
      if (fixed.obj !== undefined && Math.abs(fixed.obj - obj) <= gap * Math.max(1e-10, Math.abs(obj))) continue
      j = farthestFromWhole(x, ints, 0)
      if (j < 0) continue
    }
    parts.push(...split(part, j, x[j]!))
  }
  return result(best ? 'optimal' : 'infeasible')
}

/** The same at once. */
export const mip = (program: LinearProgram, ints: readonly number[], options?: WholeOptions): WholeResult =>
  finish(mipSteps(program, ints, options))
