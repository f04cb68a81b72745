// Rounding, remainders and quotients. Binary fractions must not show: 1.005 is stored a little below
// 1.005 and still rounds to 1.01, so products and quotients are reduced to 15 digits before the cut.
import { ERR, round15, wholePart, withoutNoise } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'

/** Without the noise of binary fractions; numbers too large for decimals keep every digit. */
const tidy = (n: number) => (Math.abs(n) < 1e15 ? round15(n) : n)

/**
 * Rounds to a number of decimals, or of zeros before the point, with `cut` deciding between two
 * neighbours of a size. Decimals beyond those that a number has leave it as it is.
 */
export function roundWith(cut: (size: number) => number, x: number, digits: number): number {
  const places = wholePart(digits)
  const size = Math.abs(x)
  const scale = Number(`1e${Math.abs(places)}`)
  if (places < 0) {
    const tens = cut(tidy(size / scale))
    return tens === 0 ? 0 : Math.sign(x) * tens * scale
  }
  const scaled = size * scale
  return scaled < 1e15 ? (Math.sign(x) * cut(round15(scaled))) / scale : x
}

/** A number moved to a multiple of a step. */
const steps = (cut: (n: number) => number, x: number, step: number) => tidy(cut(tidy(x / step)) * step)

const rounds = { min: 1, lift: 'all' } as const
def(
  'ROUND',
  ofNumbers([REQUIRED, 0], (x, digits) => tidy(roundWith(Math.round, x, digits))),
  rounds,
)
def(
  'ROUNDUP',
  ofNumbers([REQUIRED, 0], (x, digits) => roundWith(Math.ceil, x, digits)),
  rounds,
)
def(
  'ROUNDDOWN',
  ofNumbers([REQUIRED, 0], (x, digits) => roundWith(Math.floor, x, digits)),
  rounds,
)
def(
  'TRUNC',
  ofNumbers([REQUIRED, 0], (x, digits) => roundWith(Math.floor, x, digits)),
  { lift: 'all' },
)

def(
  'MROUND',
  ofNumbers([REQUIRED, REQUIRED], (x, multiple) => {
    if (multiple === 0) return 0
    if (Math.sign(x) * Math.sign(multiple) < 0) return ERR.NUM
    return steps(Math.round, x, multiple)
  }),
  { lift: 'all' },
)

def(
  'CEILING',
  ofNumbers([REQUIRED, 1], (x, step) => {
    if (step === 0) return 0
    return x > 0 && step < 0 ? ERR.NUM : steps(Math.ceil, x, step)
  }),
  { lift: 'all' },
)
def(
  'FLOOR',
  ofNumbers([REQUIRED, 1], (x, step) => {
    if (step === 0) return x === 0 ? 0 : ERR.DIV0
    return x > 0 && step < 0 ? ERR.NUM : steps(Math.floor, x, step)
  }),
  { lift: 'all' },
)
def(
  'CEILING.PRECISE ISO.CEILING',
  ofNumbers([REQUIRED, 1], (x, step) => (step === 0 ? 0 : steps(Math.ceil, x, Math.abs(step)))),
  { lift: 'all' },
)
def(
  'FLOOR.PRECISE',
  ofNumbers([REQUIRED, 1], (x, step) => {
    if (step === 0) return x === 0 ? 0 : ERR.DIV0
    return steps(Math.floor, x, Math.abs(step))
  }),
  { lift: 'all' },
)
// With a mode, negative numbers round the other way: away from zero up, toward zero down.
def(
  'CEILING.MATH',
  ofNumbers([REQUIRED, 1, 0], (x, step, mode) =>
    step === 0 ? 0 : steps(x < 0 && mode !== 0 ? Math.floor : Math.ceil, x, Math.abs(step)),
  ),
  { lift: 'all' },
)
def(
  'FLOOR.MATH',
  ofNumbers([REQUIRED, 1, 0], (x, step, mode) =>
    step === 0 ? 0 : steps(x < 0 && mode !== 0 ? Math.ceil : Math.floor, x, Math.abs(step)),
  ),
  { lift: 'all' },
)

def(
  'QUOTIENT',
  ofNumbers([REQUIRED, REQUIRED], (x, y) => (y === 0 ? ERR.DIV0 : Math.trunc(round15(x / y)))),
  { lift: 'all' },
)

/** Quotients from here on have no decimals left that could tell a whole number from a near one. */
const COARSE_QUOTIENT = 1e13

/** What is left of x after taking y as often as it goes, with the sign of y. */
function remainder(x: number, y: number): number {
  const quotient = x / y
  const rest = x % y
  const left = rest !== 0 && rest < 0 !== y < 0 ? rest + y : rest
  // 0.2 goes into 0.6 three times, although their stored values differ from that by a rounding error.
  const hair = Math.abs(x) * 1e-15
  const goesInto = Math.abs(quotient) < COARSE_QUOTIENT && Number.isInteger(round15(quotient))
  if (goesInto && (Math.abs(left) <= hair || Math.abs(y - left) <= hair)) return 0
  return withoutNoise(left, Math.max(Math.abs(x), Math.abs(y)))
}
def(
  'MOD',
  ofNumbers([REQUIRED, REQUIRED], (x, y) => (y === 0 ? ERR.DIV0 : remainder(x, y))),
  { min: 2, lift: 'all' },
)
