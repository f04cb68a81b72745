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

/** Rates from −99 % to 1,000 %, each period's growth 5 % above the one before. */
const RATES = Array.from({ length: 145 }, (_, i) => Math.min(10, 0.01 * 1.05 ** i - 1))

/**
 * The rate nearest to a guess at which a worth changes its sign, between −99 % and 1,000 %; not a number without one.
 */
export function rateAtZero(guess: number, worth: (rate: number) => number): number {
  let nearest = Number.NaN
  let before = worth(RATES[0]!)
  for (let i = 1; i < RATES.length; i++) {
    const now = worth(RATES[i]!)
    if (now === 0 || before * now < 0) {
      const rate = between(RATES[i - 1]!, RATES[i]!, before < 0, worth)
      if (!(Math.abs(rate - guess) >= Math.abs(nearest - guess))) nearest = rate
    }
    before = now
  }
  return nearest
}

/** Halves the stretch between two rates until nothing is left between them. */
function between(low: number, high: number, rising: boolean, worth: (rate: number) => number): number {
  for (;;) {
    const middle = (low + high) / 2
    if (middle <= low || middle >= high) return middle
    if (worth(middle) < 0 === rising) low = middle
    else high = middle
  }
}
