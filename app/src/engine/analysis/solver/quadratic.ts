// The nearest way down between walls: the smallest value of a bowl-shaped function under linear constraints. It begins
// at the bottom of the bowl and takes in the constraints that are broken there, one by one (the method of Goldfarb and
// Idnani).
import { dot, solveLinearSystem } from './linear-program.ts'
import { rangeOf } from './numbers.ts'

/** A constraint a · d >= b. */
export interface Wall {
  readonly a: readonly number[]
  readonly b: number
}

interface Bottom {
  d: number[]
  /** What each wall is worth; 0 for those that don't hold the point. */
  worths: number[]
}

const BROKEN = 1e-11
const FLAT = 1e-13

/**
 * Finds the smallest value of slopes · d + d · B · d / 2, given the inverse of B. Null when the walls leave no room, or
 * when rounding keeps the search from ending.
 */
export function lowestBetween(
  inverse: readonly (readonly number[])[],
  slopes: readonly number[],
  walls: readonly Wall[],
): Bottom | null {
  const times = (a: readonly number[]): number[] => inverse.map(row => dot(row, a))
  const d = times(slopes).map(value => -value)
  /** The walls that hold the point, with what they are worth and how the bowl answers to them. */
  const held: { i: number; worth: number; push: number[] }[] = []
  const missing = ({ a, b }: Wall): number => (b - dot(a, d)) / (1 + Math.abs(b))

  for (let rounds = 50 + 10 * (walls.length + d.length); rounds > 0; ) {
    let at = -1
    let most = BROKEN
    for (const [i, wall] of walls.entries()) {
      const by = missing(wall)
      if (!(by > most) || held.some(one => one.i === i)) continue
      most = by
      at = i
    }
    if (at < 0) {
      const worths = walls.map(() => 0)
      for (const { i, worth } of held) worths[i] = worth
      return { d, worths }
    }
    const { a, b } = walls[at]!
    const push = times(a)
    for (let worth = 0; rounds > 0; rounds--) {
      const normals = held.map(({ i }) => walls[i]!.a)
      const shares = solveLinearSystem(
        normals.map(normal => held.map(other => dot(normal, other.push))),
        normals.map(normal => dot(normal, push)),
      )
      if (!shares) return null
      const way = rangeOf(d.length, j => held.reduce((sum, one, k) => sum - shares[k]! * one.push[j]!, push[j]!))
      const rate = dot(a, way)
      const toWall = rate > FLAT * dot(a, push) ? (b - dot(a, d)) / rate : Number.POSITIVE_INFINITY
      let first = -1
      let step = toWall
      for (const [k, one] of held.entries()) {
        if (!(shares[k]! > 0) || one.worth / shares[k]! >= step) continue
        step = one.worth / shares[k]!
        first = k
      }
      if (!Number.isFinite(step)) return null
      if (Number.isFinite(toWall)) for (let j = 0; j < d.length; j++) d[j]! += step * way[j]!
      for (const [k, one] of held.entries()) one.worth = Math.max(0, one.worth - step * shares[k]!)
      worth += step
      if (first < 0) {
        held.push({ i: at, worth, push })
        break
      }
      held.splice(first, 1)
    }
  }
  return null
}
