// Sums that keep the digits a plain running total loses, and the mean and spread built on them.

/**
 * Sum of term(x, i) over a list, as the number nearest to it and what that number leaves out
 * (the method of A. Neumaier, 1974).
 */
function exactTotal(list: readonly number[], term: (x: number, i: number) => number): [sum: number, rest: number] {
  let sum = 0
  let rest = 0
  for (let i = 0; i < list.length; i++) {
    const x = term(list[i]!, i)
    const next = sum + x
    rest += Math.abs(sum) >= Math.abs(x) ? sum - next + x : x - next + sum
    sum = next
  }
  return Number.isFinite(rest) ? [sum, rest] : [sum, 0]
}

/** Sum of term(x, i) over a list. */
export function total(list: readonly number[], term: (x: number, i: number) => number): number {
  const [sum, rest] = exactTotal(list, term)
  return sum + rest
}

/** The mean, rounded once: three times 0.1 has the mean 0.1. Not a number for an empty list. */
export function mean(list: readonly number[]): number {
  const n = list.length
  const [sum, rest] = exactTotal(list, x => x)
  const quotient = (sum + rest) / n
  // What the division left over, with the quotient split so that both products are exact.
  const high = Math.fround(quotient)
  const left = sum - high * n - (quotient - high) * n + rest
  return Number.isFinite(left) ? quotient + left / n : quotient
}

/** Sum of the squared deviations from the mean. */
export function squaredDeviations(list: readonly number[]): number {
  const middle = mean(list)
  return total(list, x => (x - middle) ** 2)
}

/** Variance of a sample; not a number or infinite for fewer than two numbers. */
export const sampleVariance = (list: readonly number[]): number => squaredDeviations(list) / (list.length - 1)
