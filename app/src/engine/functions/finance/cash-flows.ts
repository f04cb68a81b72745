// Worth and return of money that comes and goes at regular or at given dates.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { def, deref1, finite, num, nums, optNum, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { growth, growthMinus1 } from '../dist/elementary.ts'
import { total } from '../stats/sums.ts'
import { rateAtZero, solveRate } from './solve-rate.ts'

/** What payments are worth at time 0, each with its time in periods. */
const worth = (values: readonly number[], times: readonly number[], rate: number): number =>
  total(values, (v, i) => v * growth(rate, -times[i]!))

/**
 * The rate at which payments are worth nothing; not a number when none is found. Newton's method is
 * quick but misses some, mostly of projects that lose money, and stops where the worth changes by less
 * than `flat` times the rate's change: then every usual rate is looked at.
 */
function returnRate(values: readonly number[], times: readonly number[], guess: number, flat: number): number {
  const found = solveRate(guess, rate => {
    let now = 0
    let slope = 0
    values.forEach((v, i) => {
      const discounted = v * growth(rate, -times[i]!)
      now += discounted
      slope -= (times[i]! * discounted) / (1 + rate)
    })
    return Math.abs(slope) < flat ? Number.NaN : rate - now / slope
  })
  return Number.isNaN(found) ? rateAtZero(guess, rate => worth(values, times, rate)) : found
}

/** Payments with their times in years after the first date. Each needs both: headings and blank rows are left out. */
function datedPayments(values: Value, dates: Value): { amounts: number[]; years: number[] } | XLError {
  const [paid, dated] = [toMatrix(values).flat(), toMatrix(dates).flat()]
  const failed = [...paid, ...dated].find(isErr)
  if (failed) return failed
  const amounts: number[] = []
  const days: number[] = []
  for (let i = 0; i < Math.max(paid.length, dated.length); i++) {
    const [amount, day] = [paid[i], dated[i]]
    if (typeof amount === 'number' && typeof day === 'number') {
      amounts.push(amount)
      days.push(day)
    } else if (typeof amount === 'number' || typeof day === 'number') return ERR.NUM
  }
  return amounts.length > 0 ? { amounts, years: days.map(day => (day - days[0]!) / 365) } : ERR.NUM
}

/** Without money that goes out and money that comes back there is no rate. */
const hasReturn = (amounts: readonly number[]): boolean => amounts.some(v => v > 0) && amounts.some(v => v < 0)

def(
  'NPV',
  ([rate, ...values]) => {
    const r = num(rate)
    if (isErr(r)) return r
    const amounts = nums(values)
    if (isErr(amounts)) return amounts
    const times = amounts.map((_, i) => i + 1)
    return finite(worth(amounts, times, r))
  },
  { min: 2, lift: [0] },
)

def(
  'XNPV',
  ([rate, values, dates]) => {
    const r = num(rate)
    if (isErr(r)) return r
    const payments = datedPayments(values, dates)
    return isErr(payments) ? payments : finite(worth(payments.amounts, payments.years, r))
  },
  { min: 3, max: 3, lift: [0] },
)

const readGuess = (guess: Value): number | XLError => optNum(deref1(guess), 0.1)

def(
  'IRR',
  ([values, guess]) => {
    const amounts = nums([values])
    if (isErr(amounts)) return amounts
    const start = readGuess(guess)
    if (isErr(start)) return start
    if (!hasReturn(amounts)) return ERR.NUM
    const times = amounts.map((_, i) => i)
    return finite(returnRate(amounts, times, start, 1e-15))
  },
  { min: 1, max: 2 },
)

def(
  'XIRR',
  ([values, dates, guess]) => {
    const payments = datedPayments(values, dates)
    if (isErr(payments)) return payments
    const start = readGuess(guess)
    if (isErr(start)) return start
    return hasReturn(payments.amounts) ? finite(returnRate(payments.amounts, payments.years, start, 0)) : ERR.NUM
  },
  { min: 2, max: 3 },
)

def('MIRR', ([values, financeRate, reinvestRate]) => {
  const amounts = nums([values])
  if (isErr(amounts)) return amounts
  const finance = num(financeRate)
  if (isErr(finance)) return finance
  const reinvest = num(reinvestRate)
  if (isErr(reinvest)) return reinvest
  const last = amounts.length - 1
  const paid = total(amounts, (v, t) => (v < 0 ? v * growth(finance, -t) : 0))
  const received = total(amounts, (v, t) => (v < 0 ? 0 : v * growth(reinvest, last - t)))
  if (paid === 0 || received === 0) return ERR.DIV0
  return finite(growthMinus1(-received / paid - 1, 1 / last))
})
