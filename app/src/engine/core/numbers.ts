// Numbers as text and the rounding to 15 significant digits that keeps binary fractions out of sight.

/** The whole numbers from one up to another; none when that is smaller. */
export const numbersFrom = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

/** Whole numbers as runs of those side by side, in order: 7, 1, 2 and 3 are the runs from 1 to 3 and from 7 to 7. */
export function runsOf(numbers: Iterable<number>): [first: number, last: number][] {
  const runs: [number, number][] = []
  for (const n of [...numbers].sort((a, b) => a - b)) {
    const run = runs.at(-1)
    if (run && n <= run[1] + 1) run[1] = n
    else runs.push([n, n])
  }
  return runs
}

/** Whether a value is a number with decimals. */
export const isDecimal = (value: unknown): boolean => typeof value === 'number' && !Number.isInteger(value)

/** A number brought within limits. */
export const clamp = (value: number, low: number, high: number): number => Math.min(high, Math.max(low, value))
/** The same as a whole number: macros may have set others where files hold none. */
export const wholeWithin = (value: number, low: number, high: number): number => Math.round(clamp(value, low, high))

/**
 * A number rounded to 15 significant digits, ties away from zero; what "+", "-", SUM and the
 * rounding functions return, so that 0.1+0.2 is 0.3.
 */
export function round15(n: number): number {
  if (Number.isInteger(n) && n < 1e15 && n > -1e15) return n
  return Number.isFinite(n) ? Number(n.toPrecision(15)) : n
}

/** Times are smaller than this, and sums of money below it are exact to more than a cent anyway. */
const MOST_TIME = 1e7
const SECONDS = 86_400
/** How many parts of one a result can still tell, by the size of what it is left of: shares, measures and cents. */
const PARTS: readonly (readonly [size: number, parts: number])[] = [
  [1e4, 1e8],
  [MOST_TIME, 1e5],
  [1e10, 100],
]
/** The part of a number that a few operations leave as noise. */
const NOISE = 2e-15
/** Smaller numbers have fewer digits. */
const SMALLEST = 1e-300

/**
 * The whole second or number of few decimals that is meant by what is left of numbers of a size: these have taken
 * digits from its fraction. Null where it is neither.
 */
export function meantBy(left: number, size: number): number | null {
  const lost = size * 2 * Number.EPSILON
  if (size < MOST_TIME) {
    const time = Math.round(left * SECONDS) / SECONDS
    if (Math.abs(time - left) <= lost) return time
  }
  for (const [most, parts] of PARTS) {
    if (size >= most) continue
    const short = Math.round(left * parts) / parts
    return Math.abs(short - left) <= lost ? short : null
  }
  return null
}

/**
 * The sum or difference n of two numbers, the larger one of a size, without what binary fractions leave: 0.1+0.2 is
 * 0.3, and 16:00 less 8:00 is 8:00 to the last digit, with days before them, too.
 */
export function withoutNoise(n: number, size: number): number {
  const own = Math.abs(n)
  if (own >= MOST_TIME) return round15(n)
  if (Number.isInteger(n) || own < SMALLEST) return n
  const meant = own < size ? meantBy(n, size) : null
  if (meant !== null) return meant
  // Thirds of a day have digits without end, and keep them all.
  const short = Number(n.toPrecision(13))
  return Math.abs(short - n) <= own * NOISE ? short : n
}

/** The canonical text of a number: General display, formula constants, concatenation. */
export function numToText(n: number): string {
  if (n === 0) return '0'
  if (!Number.isFinite(n)) return '#NUM!'
  const size = Math.abs(n)
  if (size >= 1e21 || size < 1e-19) return n.toExponential().replace('e', 'E')
  const rounded = round15(n)
  if (Math.abs(rounded) >= 1e-6) return String(rounded).replace('e', 'E')
  const [mantissa, exponent] = rounded.toExponential().split('e-') as [string, string]
  return `${mantissa}E-${exponent.padStart(2, '0')}`
}

/** The number a text in plain decimal notation stands for, or null: no separators, currency or dates. */
export function decimalNumber(s: string): number | null {
  if (!/^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?$/.test(s)) return null
  const n = Number(s)
  return Number.isFinite(n) ? n : null
}
