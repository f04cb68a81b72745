// What kind of value an argument is. Error values are ordinary arguments here.
import { ERR, isErr, Matrix, RangeRef, wholePart, type XLError } from '../../core/index.ts'
import { def, deref1, lift1, num, takes } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** Tests of one value; over a reference to several cells or an array, one test per element. */
const TESTS: [string, (v: Value) => boolean][] = [
  ['ISBLANK', v => v === null],
  ['ISNUMBER', v => typeof v === 'number'],
  ['ISTEXT', v => typeof v === 'string'],
  ['ISNONTEXT', v => typeof v !== 'string'],
  ['ISLOGICAL', v => typeof v === 'boolean'],
  ['ISERROR', isErr],
  ['ISERR', v => isErr(v) && v !== ERR.NA],
  ['ISNA', v => v === ERR.NA],
]
for (const [name, test] of TESTS) def(name, ([value]) => lift1(value, test), { min: 1, max: 1 })

const isOdd = (n: number): boolean => wholePart(Math.abs(n)) % 2 === 1
def(
  'ISODD',
  takes([num], ([n]) => isOdd(n)),
  { lift: 'all' },
)
def(
  'ISEVEN',
  takes([num], ([n]) => !isOdd(n)),
  { lift: 'all' },
)

def('NA', () => ERR.NA, { min: 0, max: 0 })

/** Numbers of the error values; #CIRC! has none. */
const ERROR_NUMBERS: ReadonlyMap<Value, number> = new Map<XLError, number>([
  [ERR.NULL, 1],
  [ERR.DIV0, 2],
  [ERR.VALUE, 3],
  [ERR.REF, 4],
  [ERR.NAME, 5],
  [ERR.NUM, 6],
  [ERR.NA, 7],
  [ERR.SPILL, 9],
  [ERR.CALC, 14],
])
def('ERROR.TYPE', ([value]) => ERROR_NUMBERS.get(value) ?? ERR.NA, { lift: 'all' })

const ARRAY_OR_OTHER = 64

def('TYPE', ([arg]) => {
  if (arg instanceof Matrix || (arg instanceof RangeRef && !arg.isCell)) return ARRAY_OR_OTHER
  const value = deref1(arg)
  if (value === null || typeof value === 'number') return 1
  if (typeof value === 'string') return 2
  if (typeof value === 'boolean') return 4
  return isErr(value) ? 16 : ARRAY_OR_OTHER
})

def('N', ([arg]) =>
  lift1(arg, value => {
    if (typeof value === 'number' || isErr(value)) return value
    return value === true ? 1 : 0
  }),
)
