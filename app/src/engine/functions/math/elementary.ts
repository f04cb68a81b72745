// Functions of one or two numbers: powers, logarithms and trigonometry.
import { ERR, wholeAbove, wholeBelow, type XLError } from '../../core/index.ts'
import { def, ofNumbers, REQUIRED } from '../../evaluate/services.ts'

type OneNumber = (x: number) => number | XLError

/** Logarithm to any base; whole powers of the base give whole numbers. */
function log(x: number, base: number): number {
  if (base === 10) return Math.log10(x)
  if (base === 2) return Math.log2(x)
  const y = Math.log(x) / Math.log(base)
  const whole = Math.round(y)
  return base ** whole === x ? whole : y
}

/** A power; powers of ten are exact. */
const power = (x: number, y: number): number => (x === 10 && Number.isInteger(y) ? Number(`1e${y}`) : x ** y)

/** A smallest even or odd whole number not below a size, with the sign of x. */
const evenOrOdd =
  (parity: 0 | 1): OneNumber =>
  x => {
    const size = wholeAbove(Math.abs(x))
    const next = size % 2 === parity ? size : size + 1
    return x < 0 ? -next : next
  }

const within =
  (test: (x: number) => boolean, f: (x: number) => number): OneNumber =>
  x =>
    test(x) ? f(x) : ERR.NUM
const notAtZero =
  (f: (x: number) => number): OneNumber =>
  x =>
    x === 0 ? ERR.DIV0 : f(x)
const positive = (x: number) => x > 0
const notNegative = (x: number) => x >= 0

const ONE_NUMBER: Record<string, OneNumber> = {
  SQRTPI: within(notNegative, x => Math.sqrt(x * Math.PI)),
  EXP: Math.exp,
  LN: within(positive, Math.log),
  LOG10: within(positive, Math.log10),
  INT: wholeBelow,
  DEGREES: x => (x * 180) / Math.PI,
  RADIANS: x => (x * Math.PI) / 180,
  EVEN: evenOrOdd(0),
  ODD: evenOrOdd(1),
  SIN: Math.sin,
  COS: Math.cos,
  TAN: Math.tan,
  SINH: Math.sinh,
  COSH: Math.cosh,
  TANH: Math.tanh,
  ATAN: Math.atan,
  ASINH: Math.asinh,
  ASIN: within(x => Math.abs(x) <= 1, Math.asin),
  ACOS: within(x => Math.abs(x) <= 1, Math.acos),
  ACOSH: within(x => x >= 1, Math.acosh),
  ATANH: within(x => Math.abs(x) < 1, Math.atanh),
  COT: notAtZero(x => 1 / Math.tan(x)),
  CSC: notAtZero(x => 1 / Math.sin(x)),
  SEC: x => 1 / Math.cos(x),
}
for (const [name, f] of Object.entries(ONE_NUMBER)) def(name, ofNumbers([REQUIRED], f), { lift: 'all' })

def('ABS', ofNumbers([REQUIRED], Math.abs), { min: 1, max: 1, lift: 'all' })
def('SIGN', ofNumbers([REQUIRED], Math.sign), { min: 1, max: 1, lift: 'all' })
def('SQRT', ofNumbers([REQUIRED], within(notNegative, Math.sqrt)), { min: 1, max: 1, lift: 'all' })
def('PI', () => Math.PI, { max: 0 })

def(
  'LOG',
  ofNumbers([REQUIRED, 10], (x, base) => {
    if (x <= 0 || base <= 0) return ERR.NUM
    return base === 1 ? ERR.DIV0 : log(x, base)
  }),
  { lift: 'all', emptyIsZero: true },
)
def(
  'POWER',
  ofNumbers([REQUIRED, REQUIRED], (x, y) => (x === 0 && y < 0 ? ERR.DIV0 : power(x, y))),
  { min: 2, lift: 'all' },
)
// A minus zero would point to the other end of the half circle.
def(
  'ATAN2',
  ofNumbers([REQUIRED, REQUIRED], (x, y) => (x === 0 && y === 0 ? ERR.DIV0 : Math.atan2(y + 0, x))),
  { lift: 'all' },
)
