// Depreciation of things that lose their worth over a number of periods. The worth after n periods is
// a power, so that no period is too far away.
import { ERR, wholePart } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'

const ALL = { lift: 'all' } as const
const COST_SALVAGE_LIFE = [REQUIRED, REQUIRED, REQUIRED]

def(
  'SLN',
  ofNumbers(COST_SALVAGE_LIFE, (cost, salvage, life) => (life === 0 ? ERR.DIV0 : (cost - salvage) / life)),
  ALL,
)
def(
  'SYD',
  ofNumbers(
    [...COST_SALVAGE_LIFE, REQUIRED],
    (cost, salvage, life, per) => ((cost - salvage) * (life - per + 1) * 2) / (life * (life + 1)),
  ),
  ALL,
)

/** The declining balance takes the same share of what is left every period, but never goes below the salvage. */
def(
  'DDB',
  ofNumbers([...COST_SALVAGE_LIFE, REQUIRED, 2], (cost, salvage, life, period, factor) => {
    const n = wholePart(period)
    if (n < 1) return 0
    const share = factor / life
    const left = cost * Math.max(0, 1 - share) ** (n - 1)
    return Math.min(left * share, Math.max(0, left - salvage))
  }),
  ALL,
)

/**
 * The fixed declining balance, at a rate of three decimals: the first year has `month` months, and the
 * year after the last one the rest of them.
 */
def(
  'DB',
  ofNumbers([...COST_SALVAGE_LIFE, REQUIRED, 12], (cost, salvage, life, period, month) => {
    const n = wholePart(period)
    if (n < 1) return 0
    const rate = Math.floor((1 - (salvage / cost) ** (1 / life)) * 1000 + 0.5) / 1000
    const first = (rate * month) / 12
    if (n === 1) return cost * first
    const extra = (rate * (12 - month)) / 12
    const afterFirst = cost * (1 - first)
    if (n === life + 1) return afterFirst * (1 - rate) ** (n - 2) * extra
    const extraYearPassed = Number.isInteger(life) && life >= 1 && life + 1 < n
    return extraYearPassed
      ? afterFirst * (1 - rate) ** (n - 3) * (1 - extra) * rate
      : afterFirst * (1 - rate) ** (n - 2) * rate
  }),
  ALL,
)
