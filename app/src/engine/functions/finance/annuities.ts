// Loans and savings with equal payments. Money received is positive, money paid out negative. Every
// formula is written with (1 + rate)^−n, which cannot overflow, and keeps its digits near rate 0.
import { ERR, wholePart } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'
import { growth, growthMinus1, logRatio } from '../dist/elementary.ts'
import { solveRate } from './solve-rate.ts'

/** What turns a payment at the end of a period into one at its beginning: any type but 0 asks for that. */
const advance = (rate: number, type: number): number => (type === 0 ? 1 : 1 + rate)

/** Worth today of 1 at the end of each of n periods. */
const annuity = (rate: number, n: number): number => (rate === 0 ? n : -growthMinus1(rate, -n) / rate)

const payment = (rate: number, nper: number, pv: number, fv: number, type: number): number =>
  -(pv + fv * growth(rate, -nper)) / annuity(rate, nper) / advance(rate, type)

const futureValue = (rate: number, nper: number, pmt: number, pv: number, type: number): number =>
  -pv * growth(rate, nper) - pmt * advance(rate, type) * (rate === 0 ? nper : growthMinus1(rate, nper) / rate)

const presentValue = (rate: number, nper: number, pmt: number, fv: number, type: number): number =>
  -fv * growth(rate, -nper) - pmt * advance(rate, type) * annuity(rate, nper)

/** Interest in the payment of a period. Nothing is owed yet when the first payment comes at once. */
function interest(rate: number, per: number, nper: number, pv: number, fv: number, type: number): number {
  if (rate === 0 || (per === 1 && type !== 0)) return 0
  const left = nper - per + 1
  const owed = pv * growthMinus1(rate, -left) - fv * growth(rate, -left) * growthMinus1(rate, 1 - per)
  return ((-owed / growthMinus1(rate, -nper)) * rate) / advance(rate, type)
}

/** The part of a period's payment that pays the loan back. */
function principal(rate: number, per: number, nper: number, pv: number, fv: number, type: number): number {
  if (rate === 0 || (per === 1 && type !== 0)) return payment(rate, nper, pv, fv, type)
  return (-(pv + fv) * growth(rate, per - 1 - nper)) / annuity(rate, nper) / advance(rate, type)
}

const ALL = { lift: 'all' } as const
const VALUE_OF_PAYMENTS = { ...ALL, min: 3, max: 5 }
const PART_OF_PAYMENT = { ...ALL, min: 4, max: 6 }

def(
  'PMT',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED, 0, 0], (rate, nper, pv, fv, type) =>
    nper === 0 ? ERR.NUM : payment(rate!, nper!, pv!, fv!, type!),
  ),
  VALUE_OF_PAYMENTS,
)
def('FV', ofNumbers([REQUIRED, REQUIRED, REQUIRED, 0, 0], futureValue), VALUE_OF_PAYMENTS)
def('PV', ofNumbers([REQUIRED, REQUIRED, REQUIRED, 0, 0], presentValue), VALUE_OF_PAYMENTS)
def(
  'NPER',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED, 0, 0], (rate, pmt, pv, fv, type) => {
    if (rate === 0) return -(pv + fv) / pmt
    const perpetuity = (pmt * advance(rate, type)) / rate
    return logRatio(perpetuity - fv, perpetuity + pv, -(fv + pv)) / Math.log1p(rate)
  }),
  VALUE_OF_PAYMENTS,
)

/** Registers a part of the payments, for periods from 1 to the last. */
function partOfPayment(name: string, part: typeof interest): void {
  const f = ofNumbers([REQUIRED, REQUIRED, REQUIRED, REQUIRED, 0, 0], (rate, per, nper, pv, fv, type) =>
    per < 1 || per > nper ? ERR.NUM : part(rate, per, nper, pv, fv, type),
  )
  def(name, f, PART_OF_PAYMENT)
}
partOfPayment('IPMT', interest)
partOfPayment('PPMT', principal)

/** Registers a sum over periods start, start + 1, … up to end, of which there are `count`. */
function cumulative(
  name: string,
  sum: (rate: number, nper: number, pv: number, start: number, count: number, type: number) => number,
): void {
  const f = ofNumbers(
    [REQUIRED, REQUIRED, REQUIRED, REQUIRED, REQUIRED, REQUIRED],
    (rate, nper, pv, start, end, type) =>
      rate > 0 && nper > 0 && pv > 0 && start >= 1 && end >= start && end <= nper
        ? sum(rate, nper, pv, start, wholePart(end - start) + 1, type)
        : ERR.NUM,
  )
  def(name, f, ALL)
}

/** Principal parts grow by the rate from period to period, so their sum needs no loop. */
function sumPrincipal(rate: number, nper: number, pv: number, start: number, count: number, type: number): number {
  const atEnd = (-pv * growth(rate, start - 1 + count - nper) * growthMinus1(rate, -count)) / growthMinus1(rate, -nper)
  if (type === 0) return atEnd
  return (atEnd - (start === 1 ? pv * rate : 0)) / (1 + rate)
}

/** Above this many periods interest is what the principal leaves of the payments. */
const MANY_PERIODS = 10_000

function sumInterest(rate: number, nper: number, pv: number, start: number, count: number, type: number): number {
  if (count > MANY_PERIODS) {
    return count * payment(rate, nper, pv, 0, type) - sumPrincipal(rate, nper, pv, start, count, type)
  }
  let sum = 0
  for (let i = 0; i < count; i++) sum += interest(rate, start + i, nper, pv, 0, type)
  return sum
}
cumulative('CUMIPMT', sumInterest)
cumulative('CUMPRINC', sumPrincipal)

def(
  'RATE',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED, 0, 0, 0.1], (nper, pmt, pv, fv, type, guess) => {
    const h = 1e-7
    const search = (missing: (rate: number) => number): number =>
      solveRate(guess, rate => {
        const now = missing(rate)
        return rate - (now * h) / (missing(rate + h) - now)
      })
    const found = search(rate => fv - futureValue(rate, nper, pmt, pv, type))
    // High rates blow the future out of proportion: what is missing today leads to them.
    return Number.isNaN(found) ? search(rate => pv - presentValue(rate, nper, pmt, fv, type)) : found
  }),
  { ...ALL, min: 3, max: 6 },
)
