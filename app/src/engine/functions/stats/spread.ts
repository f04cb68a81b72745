// Spread and shape of lists of numbers, and the means that are not arithmetic.
import { ERR, type XLError } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'
import { COUNT_ALL, ofList } from './averages.ts'
import { mean, sampleVariance, squaredDeviations, total } from './sums.ts'

const variance = (list: readonly number[]): number | XLError => (list.length < 2 ? ERR.DIV0 : sampleVariance(list))
const populationVariance = (list: readonly number[]): number | XLError =>
  list.length === 0 ? ERR.DIV0 : squaredDeviations(list) / list.length
const rootOf = (measure: (list: readonly number[]) => number | XLError) => (list: readonly number[]) => {
  const result = measure(list)
  return typeof result === 'number' ? Math.sqrt(result) : result
}

ofList('VAR VAR.S', variance)
ofList('VARP VAR.P', populationVariance)
ofList('VARA', variance, COUNT_ALL)
ofList('VARPA', populationVariance, COUNT_ALL)
ofList('STDEV STDEV.S', rootOf(variance))
ofList('STDEVP STDEV.P', rootOf(populationVariance))
ofList('STDEVA', rootOf(variance), COUNT_ALL)
ofList('STDEVPA', rootOf(populationVariance), COUNT_ALL)

ofList('AVEDEV', list => {
  const middle = mean(list)
  return total(list, x => Math.abs(x - middle)) / list.length
})
ofList('DEVSQ', squaredDeviations)

const isPositive = (x: number): boolean => x > 0
ofList('GEOMEAN', list => (list.every(isPositive) ? Math.exp(total(list, Math.log) / list.length) : ERR.NUM))
ofList('HARMEAN', list => (list.every(isPositive) ? list.length / total(list, x => 1 / x) : ERR.NUM))

/** Sum of the deviations from the mean, in standard deviations, raised to a power. */
function standardMoment(list: readonly number[], power: number): number {
  const middle = mean(list)
  const deviation = Math.sqrt(sampleVariance(list))
  return total(list, x => ((x - middle) / deviation) ** power)
}
ofList('SKEW', list => {
  const n = list.length
  return n < 3 ? ERR.DIV0 : (n / ((n - 1) * (n - 2))) * standardMoment(list, 3)
})
ofList('KURT', list => {
  const n = list.length
  if (n < 4) return ERR.DIV0
  const scale = (n * (n + 1)) / ((n - 1) * (n - 2) * (n - 3))
  return scale * standardMoment(list, 4) - (3 * (n - 1) ** 2) / ((n - 2) * (n - 3))
})

def(
  'STANDARDIZE',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED], (x, middle, deviation) =>
    deviation > 0 ? (x - middle) / deviation : ERR.NUM,
  ),
  { lift: 'all' },
)
def('FISHER', ofNumbers([REQUIRED], Math.atanh), { lift: 'all' })
def('FISHERINV', ofNumbers([REQUIRED], Math.tanh), { lift: 'all' })
