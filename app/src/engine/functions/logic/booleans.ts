// AND, OR, XOR, NOT and the two constants.
import { ERR, isErr, toBool, type XLError } from '../../core/index.ts'
import { def, eachArg } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/**
 * How many truth values the arguments hold and how many of them are true, or the first error. Texts
 * and blanks in references and arrays are passed over.
 */
function countTrue(args: readonly Value[]): { all: number; yes: number } | XLError {
  let all = 0
  let yes = 0
  let error: XLError | null = null
  for (const arg of args) {
    eachArg(arg, (v, inRef) => {
      if (inRef && !isErr(v) && typeof v !== 'boolean' && typeof v !== 'number') return undefined
      const truth = toBool(v)
      if (isErr(truth)) {
        error = truth
        return true
      }
      all++
      if (truth) yes++
      return undefined
    })
    if (error) return error
  }
  return all === 0 ? ERR.VALUE : { all, yes }
}

function defCount(name: string, test: (count: { all: number; yes: number }) => boolean): void {
  def(
    name,
    args => {
      const count = countTrue(args)
      return isErr(count) ? count : test(count)
    },
    { min: 1 },
  )
}
defCount('AND', ({ all, yes }) => yes === all)
defCount('OR', ({ yes }) => yes > 0)
defCount('XOR', ({ yes }) => yes % 2 === 1)

def(
  'NOT',
  ([v]) => {
    const truth = toBool(v)
    return isErr(truth) ? truth : !truth
  },
  { min: 1, max: 1, lift: 'all' },
)
def('TRUE', () => true, { max: 0 })
def('FALSE', () => false, { max: 0 })
