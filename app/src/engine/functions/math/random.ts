// Random numbers, and arrays of numbers in even steps.
import { ERR, isErr, Matrix, wholeAbove, wholeBelow, wholePart } from '../../core/index.ts'
import { def, deref1, finite, MAX_ENTRIES, num, numberIfGiven } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** The four numbers that an array is made from, or null when one of them is none. */
function readFour(args: readonly Value[], defaults: readonly [number, number, number, number]) {
  const read = defaults.map((d, i) => numberIfGiven(d)(args[i]))
  const numbers = read.filter(n => typeof n === 'number')
  return numbers.length === 4 ? (numbers as [number, number, number, number]) : null
}

/** A random whole number between two, both included. */
const pick = (low: number, high: number) => low + Math.floor(Math.random() * (high - low + 1))

def('RAND', () => Math.random(), { max: 0, volatile: true })
def(
  'RANDBETWEEN',
  args => {
    const low = num(args[0])
    const high = num(args[1])
    if (isErr(low) || isErr(high)) return ERR.VALUE
    const [first, last] = [wholeAbove(low), wholeBelow(high)]
    return first > last ? ERR.NUM : finite(pick(first, last))
  },
  { lift: 'all', volatile: true },
)
def(
  'RANDARRAY',
  args => {
    const numbers = readFour(args, [1, 1, 0, 1])
    if (!numbers) return ERR.VALUE
    const [rows, cols, min, max] = numbers
    if (rows < 1 || cols < 1 || min > max) return ERR.VALUE
    const [height, width] = [wholeAbove(rows), wholeAbove(cols)]
    if (height * width > MAX_ENTRIES) return ERR.NUM
    const whole = deref1(args[4])
    const wholeOnly = !(whole === undefined || whole === null || whole === 0 || whole === false || whole === '')
    const next = wholeOnly ? () => pick(wholeAbove(min), wholeBelow(max)) : () => min + Math.random() * (max - min)
    return Matrix.fill(height, width, next)
  },
  { volatile: true },
)
def(
  'SEQUENCE',
  args => {
    const numbers = readFour(args, [1, 1, 1, 1])
    if (!numbers) return ERR.VALUE
    const [rows, cols, start, step] = numbers
    if (rows < 1 || cols < 1) return ERR.CALC
    if (rows * cols > MAX_ENTRIES) return ERR.NUM
    const width = wholePart(cols)
    return Matrix.fill(wholePart(rows), width, (r, c) => start + (r * width + c) * step)
  },
  { min: 1, max: 4 },
)
