// PERCENTOF: the share that some numbers have in the sum of others; by itself, or as the function of
// a summary.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { def, eachArg, finite } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** Sum of the numbers among an argument's values, or the first error among them. */
function sumOfNumbers(v: Value): number | XLError {
  let sum = 0
  let failed: XLError | null = null
  eachArg(v, value => {
    if (typeof value === 'number') sum += value
    if (isErr(value)) failed = value
    return failed !== null
  })
  return failed ?? sum
}

def(
  'PERCENTOF',
  ([subset, everything]) => {
    const part = sumOfNumbers(subset)
    if (isErr(part)) return part
    const whole = sumOfNumbers(everything)
    if (isErr(whole)) return whole
    return whole === 0 ? ERR.DIV0 : finite(part / whole)
  },
  { min: 2, max: 2 },
)
