// What stretches of one long list come to when each begins at another place: what is left to pay in every
// row of a plan, the largest number from each row on. Results are the same, to the last digit, as those of
// going through each stretch from its beginning.
import { recent, remembering } from '../core/index.ts'
import { RoundedSums } from './rounded-sums.ts'

/**
 * What list[from] up to list[to], that one left out, comes to; null where there is no quicker way than to go through
 * it.
 */
export type StretchTotal<T> = (list: readonly number[], from: number, to: number) => T | null

/** Stretches of a list that are gone through before anything is prepared for more of them. */
const FEW = 8
const BLOCK = 512

/** For totals that can be joined from those of parts: these are worked out once for each block of a list. */
export function joinedTotal<T>(
  start: T,
  add: (before: T, list: readonly number[], from: number, to: number) => T,
  join: (a: T, b: T) => T,
): StretchTotal<T> {
  const known = remembering((_: readonly number[]): { asked: number; blocks: T[] } => ({ asked: 0, blocks: [] }))
  return (list, from, to) => {
    const about = known(list)
    if (to - from < 2 * BLOCK || ++about.asked <= FEW) return null
    const { blocks } = about
    const first = Math.ceil(from / BLOCK)
    const last = Math.floor(to / BLOCK)
    let total = add(start, list, from, first * BLOCK)
    for (let b = first; b < last; b++) {
      blocks[b] ??= add(start, list, b * BLOCK, (b + 1) * BLOCK)
      total = join(total, blocks[b]!)
    }
    return add(total, list, last * BLOCK, to)
  }
}

// ---- sums ----

/** Numbers without smaller fractions than this, and below this in total, are added without any rounding. */
const FRACTION = 1 / 1024
const EXACT_BELOW = 2 ** 42

/** Sums of the first numbers of a list, as far as no digit is lost in them. */
interface FirstSums {
  asked: number
  /** For 0, 1, 2, … numbers. */
  sums: number[]
  /** The sum of all without their signs. */
  size: number
  groups: Group[]
  rounded: RoundedSums
}
const firstSums = remembering(
  (list: readonly number[]): FirstSums => ({
    asked: 0,
    sums: [0],
    size: 0,
    groups: [],
    rounded: new RoundedSums(list),
  }),
)

function isExact(about: FirstSums, list: readonly number[], to: number): boolean {
  const { sums } = about
  while (sums.length <= to) {
    const n = list[sums.length - 1]!
    if (!Number.isInteger(n / FRACTION) || about.size + Math.abs(n) >= EXACT_BELOW) return false
    about.size += Math.abs(n)
    sums.push(sums.at(-1)! + n)
  }
  return true
}

/** Sums of stretches that begin side by side and end together. */
interface Group {
  first: number
  to: number
  sums: readonly number[]
}
const GROUP = 8
/** Numbers that a group goes through in the time of one detour of the other way. */
const DETOUR = 1500

/**
 * Goes through a list once for eight sums, which begin one place after the other: the quickest way for stretches that
 * are not very long, and where sums stay small because numbers above and below zero make up for each other.
 */
function groupSums(list: readonly number[], first: number, to: number): number[] {
  const starts = Array.from({ length: GROUP }, (_, i) => {
    let sum = 0
    for (let k = first + i; k < first + GROUP; k++) sum += list[k]!
    return sum
  })
  let [a, b, c, d, e, f, g, h] = starts as [number, number, number, number, number, number, number, number]
  for (let i = first + GROUP; i < to; i++) {
    const n = list[i]!
    a += n
    b += n
    c += n
    d += n
    e += n
    f += n
    g += n
    h += n
  }
  return [a, b, c, d, e, f, g, h]
}

/** Sums that equal those of adding up each stretch from its first number on. */
export const stretchSum: StretchTotal<number> = (list, from, to) => {
  const about = firstSums(list)
  if (to - from < 2 * GROUP || ++about.asked <= FEW) return null
  if (isExact(about, list, to)) return about.sums[to]! - about.sums[from]!
  const { rounded } = about
  if (to - from > DETOUR * (rounded.detours + 1)) return rounded.sum(from, to)
  const first = from - (from % GROUP)
  const { sums } = recent(
    about.groups,
    group => group.first === first && group.to === to,
    () => ({ first, to, sums: groupSums(list, first, to) }),
  )
  return sums[from - first]!
}
