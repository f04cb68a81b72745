// Sums that keep the digits a plain running total loses, and the mean and spread built on them.
import { meantBy } from '../../core/index.ts'

/** A sum as the number nearest to it and what that number leaves out (the method of A. Neumaier, 1974). */
export interface ExactSum {
  sum: number
  /** Not a number when the sum is none, or infinite. */
  rest: number
}

export const NOTHING: ExactSum = { sum: 0, rest: 0 }

/** What the sum of two numbers leaves out once it is rounded. */
export const roundedOff = (a: number, b: number, sum: number): number =>
  Math.abs(a) >= Math.abs(b) ? a - sum + b : b - sum + a

/** A sum with what its numbers come to without their signs. */
export interface SizedSum extends ExactSum {
  size: number
}

/** A sum is nothing when it is smaller than this part of all that went into it: 0.1, 0.2 and -0.3 leave such a rest. */
const LEFT_OVER = 1e-15

/** Whether a sum is 0 except for what its numbers miss as binary fractions. */
export function isNothing({ sum, rest, size }: SizedSum): boolean {
  return Number.isFinite(size) && Math.abs(sum + rest) <= size * LEFT_OVER
}

/**
 * What a sum comes to, without what its numbers miss as binary fractions: 100.1 and -99.9 are 0.2. `plain` is the
 * result where no number of few decimals is meant.
 */
export const amountOf = (total: SizedSum, plain: number): number =>
  isNothing(total) ? 0 : (meantBy(total.sum + total.rest, total.size) ?? plain)

/** A sum without any number yet, to be added to. */
export const emptySum = (): SizedSum => ({ sum: 0, rest: 0, size: 0 })

/** Adds a number to a sum. */
export function include(total: SizedSum, n: number): void {
  const { sum } = total
  total.sum = sum + n
  total.rest += roundedOff(sum, n, total.sum)
  total.size += Math.abs(n)
}

/** A sum with one more number in it. */
export function plusNumber({ sum, rest, size }: SizedSum, n: number): SizedSum {
  const total = { sum, rest, size }
  include(total, n)
  return total
}

/** Adds term(x, i) of list[from] up to list[to], that one left out, to a sum. */
function addTerms(
  { sum, rest }: ExactSum,
  list: readonly number[],
  from: number,
  to: number,
  term: (x: number, i: number) => number,
): ExactSum {
  for (let i = from; i < to; i++) {
    const x = term(list[i]!, i)
    const next = sum + x
    rest += roundedOff(sum, x, next)
    sum = next
  }
  return { sum, rest }
}

/** Adds list[from] up to list[to], that one left out, to a sum. */
export const addExactly = (before: ExactSum, list: readonly number[], from: number, to: number): ExactSum =>
  addTerms(before, list, from, to, x => x)

/** The sum of two sums. */
export function joined(a: ExactSum, b: ExactSum): ExactSum {
  const sum = a.sum + b.sum
  return { sum, rest: a.rest + b.rest + roundedOff(a.sum, b.sum, sum) }
}

/** The same for sums that know their size. */
export function addSized(before: SizedSum, list: readonly number[], from: number, to: number): SizedSum {
  let { size } = before
  for (let i = from; i < to; i++) size += Math.abs(list[i]!)
  return { ...addExactly(before, list, from, to), size }
}
export const joinedSized = (a: SizedSum, b: SizedSum): SizedSum => ({ ...joined(a, b), size: a.size + b.size })

/** Sum of term(x, i) over a list. */
export function total(list: readonly number[], term: (x: number, i: number) => number): number {
  const { sum, rest } = addTerms(NOTHING, list, 0, list.length, term)
  return Number.isFinite(rest) ? sum + rest : sum
}

/**
 * The mean of n numbers with a sum, rounded once: three times 0.1 has the mean 0.1, and that of 0.1, 0.2 and -0.3 is 0
 * where the sum knows its size. Not a number for none.
 */
export function meanOf(total: ExactSum & Partial<SizedSum>, n: number): number {
  const { sum, rest, size } = total
  if (n > 0 && size !== undefined && isNothing({ sum, rest, size })) return 0
  const known = Number.isFinite(rest) ? rest : 0
  const quotient = (sum + known) / n
  // What the division left over, with the quotient split so that both products are exact.
  const high = Math.fround(quotient)
  const left = sum - high * n - (quotient - high) * n + known
  return Number.isFinite(left) ? quotient + left / n : quotient
}

export const mean = (list: readonly number[]): number => meanOf(addExactly(NOTHING, list, 0, list.length), list.length)

/** Sum of the squared deviations from the mean. */
export function squaredDeviations(list: readonly number[]): number {
  const middle = mean(list)
  return total(list, x => (x - middle) ** 2)
}

/** Variance of a sample; not a number or infinite for fewer than two numbers. */
export const sampleVariance = (list: readonly number[]): number => squaredDeviations(list) / (list.length - 1)
