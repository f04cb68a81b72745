// What look-ups work out once from a long list of values: where each value stands, the nearest
// number above each place, the numbers in order. Lists grow at their end, and their indexes with them.
import { foldCase, hasTwoKeys, numberKey, remembering, typeRank } from '../core/index.ts'
import type { Value } from '../types.ts'

type Values = readonly Value[]

/** Something that is added to for each list of values as long as the list is in use. */
export const perList = <T>(make: () => T): ((values: Values) => T) => remembering(make)

const NOWHERE: readonly number[] = []

/** Ascending positions by key. Most keys have one, which is kept without a list. */
export class Positions<K> {
  private readonly byKey = new Map<K, number | number[]>()
  add(key: K, position: number): void {
    const found = this.byKey.get(key)
    if (found === undefined) this.byKey.set(key, position)
    else if (typeof found === 'number') this.byKey.set(key, [found, position])
    else found.push(position)
  }
  of(key: K): readonly number[] {
    const found = this.byKey.get(key)
    return found === undefined ? NOWHERE : typeof found === 'number' ? [found] : found
  }
}

/** What a value is filed under, with all that a look-up takes for the same. */
const keyOf = (v: Value): Value => (typeof v === 'number' ? numberKey(v) : typeof v === 'string' ? foldCase(v) : v)

const positionIndex = perList(() => ({ searches: 0, known: 0, positions: new Positions<Value>() }))
/** Searches of a list after which it is indexed; a few are faster without. */
const SEARCHES_UNINDEXED = 2

/**
 * Ascending positions that hold every value equal to one, letter case ignored, and perhaps numbers close to it; null as
 * long as looking at each value is faster.
 */
export function positionsOf(values: Values, value: Value): readonly number[] | null {
  if (typeof value === 'number' && hasTwoKeys(value)) return null
  const index = positionIndex(values)
  if (++index.searches <= SEARCHES_UNINDEXED) return null
  for (; index.known < values.length; index.known++) {
    index.positions.add(keyOf(values[index.known]!), index.known)
  }
  return index.positions.of(keyOf(value))
}

const kindIndex = perList((): number[][] => [])

/** The last position up to i that holds a value of the kind that `typeRank` numbers so, or -1. */
export function latestOfKind(values: Values, rank: number, i: number): number {
  const kinds = kindIndex(values)
  kinds[rank] ??= []
  const latest = kinds[rank]
  for (let k = latest.length; k <= i; k++) {
    latest.push(typeRank(values[k]) === rank ? k : k === 0 ? -1 : latest[k - 1]!)
  }
  return latest[i]!
}

interface Sorted {
  from: number
  to: number
  numbers: Float64Array | null
}
const sortedIndex = perList((): Sorted => ({ from: 0, to: 0, numbers: null }))

/**
 * The numbers between two positions, the second one excluded, in ascending order. Null the first time
 * a stretch is asked for: sorting costs more than looking at each value once.
 */
export function sortedNumbers(values: Values, from: number, to: number): Float64Array | null {
  const index = sortedIndex(values)
  if (index.from !== from || index.to !== to) {
    Object.assign(index, { from, to, numbers: null })
    return null
  }
  index.numbers ??= Float64Array.from(values.slice(from, to).filter(v => typeof v === 'number')).sort()
  return index.numbers
}
