// The search for an interest rate, shared by RATE, IRR and XIRR.

/**
 * Repeats `step`, which leads from one rate to a better one, until it settles. Not a number when
 * that takes more than 100 steps. A rate below −100 % means nothing: a step beyond goes halfway there.
 */
export function solveRate(guess: number, step: (rate: number) => number): number {
  let rate = guess
  for (let round = 0; round < 100; round++) {
    const next = step(rate)
    if (!Number.isFinite(next)) return Number.NaN
    if (next > -1 && Math.abs(next - rate) < 1e-10 * Math.max(1, next)) {
      const last = step(next)
      const result = Number.isFinite(last) ? last : next
      return Math.abs(result) < 1e-15 ? 0 : result
    }
    rate = next > -1 ? next : (rate - 1) / 2
  }
  return Number.NaN
}
