// Interest rates turned into each other, and the time that money takes to grow.
import { ERR, wholePart } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'
import { growthMinus1, logRatio } from '../dist/elementary.ts'

const ALL = { lift: 'all' } as const

/** Registers a conversion between a yearly rate and one that is credited several times a year. */
function conversion(name: string, convert: (rate: number, times: number) => number): void {
  const f = ofNumbers([REQUIRED, REQUIRED], (rate, perYear) => {
    const times = wholePart(perYear)
    return rate > 0 && times >= 1 ? convert(rate, times) : ERR.NUM
  })
  def(name, f, ALL)
}
conversion('EFFECT', (nominal, times) => growthMinus1(nominal / times, times))
conversion('NOMINAL', (effective, times) => times * growthMinus1(effective, 1 / times))

def(
  'RRI',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED], (nper, pv, fv) =>
    nper > 0 && pv !== 0 ? growthMinus1((fv - pv) / pv, 1 / nper) : ERR.NUM,
  ),
  ALL,
)
def(
  'PDURATION',
  ofNumbers([REQUIRED, REQUIRED, REQUIRED], (rate, pv, fv) =>
    rate > 0 && pv > 0 && fv > 0 ? logRatio(fv, pv) / Math.log1p(rate) : ERR.NUM,
  ),
  ALL,
)
