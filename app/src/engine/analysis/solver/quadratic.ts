// The nearest way down between walls: the smallest value of a bowl-shaped function under linear constraints. It begins
// at the bottom of the bowl and takes in the constraints that are broken there, one by one (the method of Goldfarb and
// Idnani).
import { dot } from './linear-program.ts'

/** A constraint a · d >= b; a limit of one variable only says which, and with what sign. */
export type Wall = { readonly b: number } & (
  | { readonly a: readonly number[] }
  | { readonly j: number; readonly sign: 1 | -1 }
)

interface Bottom {
  d: number[]
  /** What each wall is worth; 0 for those that don't hold the point. */
  worths: number[]
}

const BROKEN = 1e-11
const FLAT = 1e-13

const along = (wall: Wall, d: readonly number[]): number => ('a' in wall ? dot(wall.a, d) : wall.sign * d[wall.j]!)

/**
 * The walls that hold a point, with the inverse of how they answer to each other, which grows and shrinks with them.
 */
class Held {
  readonly list: { i: number; wall: Wall; worth: number; push: number[] }[] = []
  private inverse: number[][] = []

  /** How the worths of these walls change with that of another one. */
  sharesOf(push: readonly number[]): number[] {
    const products = this.list.map(({ wall }) => along(wall, push))
    return this.inverse.map(row => dot(row, products))
  }

  /** `rate` is how far the new wall is from being made of the others. */
  add(one: Held['list'][number], shares: readonly number[], rate: number): void {
    const grown = this.inverse.map((row, i) => {
      const by = shares[i]! / rate
      return [...row.map((entry, k) => entry + by * shares[k]!), -by]
    })
    this.inverse = [...grown, [...shares.map(share => -share / rate), 1 / rate]]
    this.list.push(one)
  }

  drop(at: number): void {
    const row = this.inverse[at]!
    const others = (_: unknown, i: number): boolean => i !== at
    this.inverse = this.inverse.filter(others).map(other => {
      const by = other[at]! / row[at]!
      return other.map((entry, k) => entry - by * row[k]!).filter(others)
    })
    this.list.splice(at, 1)
  }
}

/**
 * Finds the smallest value of slopes · d + d · B · d / 2, given the inverse of B. Null when the walls leave no room, or
 * when rounding keeps the search from ending.
 */
export function lowestBetween(
  inverse: readonly (readonly number[])[],
  slopes: readonly number[],
  walls: readonly Wall[],
): Bottom | null {
  const pushOf = (wall: Wall): number[] =>
    inverse.map(row => ('a' in wall ? dot(row, wall.a) : wall.sign * row[wall.j]!))
  const d = inverse.map(row => -dot(row, slopes))
  const held = new Held()
  const isHeld = walls.map(() => false)

  for (let rounds = 50 + 10 * (walls.length + d.length); rounds > 0; ) {
    let at = -1
    let most = BROKEN
    for (const [i, wall] of walls.entries()) {
      const by = isHeld[i] ? 0 : (wall.b - along(wall, d)) / (1 + Math.abs(wall.b))
      if (!(by > most)) continue
      most = by
      at = i
    }
    if (at < 0) {
      const worths = walls.map(() => 0)
      for (const { i, worth } of held.list) worths[i] = worth
      return { d, worths }
    }
    const wall = walls[at]!
    const push = pushOf(wall)
    for (let worth = 0; rounds > 0; rounds--) {
      const shares = held.sharesOf(push)
      const way = [...push]
      for (const [k, one] of held.list.entries())
        for (let j = 0; j < way.length; j++) way[j]! -= shares[k]! * one.push[j]!
      const rate = along(wall, way)
      const hasRoom = rate > FLAT * along(wall, push)
      let step = hasRoom ? (wall.b - along(wall, d)) / rate : Number.POSITIVE_INFINITY
      let first = -1
      for (const [k, one] of held.list.entries()) {
        if (!(shares[k]! > 0) || one.worth / shares[k]! >= step) continue
        step = one.worth / shares[k]!
        first = k
      }
      if (!Number.isFinite(step)) return null
      if (hasRoom) for (let j = 0; j < d.length; j++) d[j]! += step * way[j]!
      for (const [k, one] of held.list.entries()) one.worth = Math.max(0, one.worth - step * shares[k]!)
      worth += step
      if (first < 0) {
        held.add({ i: at, wall, worth, push }, shares, rate)
        isHeld[at] = true
        break
      }
      isHeld[held.list[first]!.i] = false
      held.drop(first)
    }
  }
  return null
}
