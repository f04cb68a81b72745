// How values are summed up. Numbers count; texts, booleans and blanks are passed by unless it says otherwise.
import { amountOf, emptySum, include, meanOf, type SizedSum } from '../../functions/stats/sums.ts'
import type { DaxValue } from './model-values.ts'
import { cmp, isBlank, keyOf } from './model-values.ts'

type Aggregate = (values: readonly DaxValue[]) => DaxValue

const numbersIn = (values: readonly DaxValue[]): number[] => values.filter(value => typeof value === 'number')
const orBlank = (count: number): number | null => count || null

function total(values: readonly DaxValue[]): { sum: SizedSum; count: number } {
  const sum = emptySum()
  let count = 0
  for (let i = 0; i < values.length; i++) {
    const value = values[i]
    if (typeof value !== 'number') continue
    include(sum, value)
    count++
  }
  return { sum, count }
}

type OfTotal = (sum: SizedSum, count: number) => number | null

/** Aggregates that need nothing but what the numbers add up to, and how many there are. */
export const TOTALS = {
  SUM: (sum, count) => (count > 0 ? amountOf(sum, sum.sum) : null),
  AVERAGE: (sum, count) => (count > 0 ? meanOf(sum, count) : null),
  COUNT: (_, count) => orBlank(count),
} satisfies { readonly [name: string]: OfTotal }

const ofTotal =
  (resultOf: OfTotal): Aggregate =>
  values => {
    const { sum, count } = total(values)
    return resultOf(sum, count)
  }

/** The first or last value; texts compare where there are no numbers. */
const extreme =
  (sign: 1 | -1): Aggregate =>
  values => {
    const isText = (value: DaxValue): boolean => typeof value === 'string' && value !== ''
    let best: DaxValue = null
    for (const value of values) {
      if (typeof value === 'number' && (best === null || (value - Number(best)) * sign > 0)) best = value
    }
    if (best !== null) return best
    for (const value of values) if (isText(value) && (best === null || cmp(value, best) * sign > 0)) best = value
    return best
  }

function median(values: readonly DaxValue[]): DaxValue {
  const numbers = Float64Array.from(numbersIn(values)).sort()
  const middle = numbers.length >> 1
  if (numbers.length === 0) return null
  return numbers.length % 2 === 1 ? numbers[middle]! : (numbers[middle - 1]! + numbers[middle]!) / 2
}

export const AGGREGATES = {
  SUM: ofTotal(TOTALS.SUM),
  AVERAGE: ofTotal(TOTALS.AVERAGE),
  MIN: extreme(-1),
  MAX: extreme(1),
  COUNT: ofTotal(TOTALS.COUNT),
  COUNTA: values => orBlank(values.reduce<number>((count, value) => (isBlank(value) ? count : count + 1), 0)),
  COUNTBLANK: values => orBlank(values.reduce<number>((count, value) => (isBlank(value) ? count + 1 : count), 0)),
  DISTINCTCOUNT: values => orBlank(new Set(values.map(keyOf)).size),
  PRODUCT(values) {
    const numbers = numbersIn(values)
    return numbers.length > 0 ? numbers.reduce((product, value) => product * value, 1) : null
  },
  MEDIAN: median,
} satisfies { [name: string]: Aggregate }

export type AggregateName = keyof typeof AGGREGATES

/** Sums values up; blank when none counts. */
export const agg = (name: AggregateName, values: readonly DaxValue[]): DaxValue => AGGREGATES[name](values)
