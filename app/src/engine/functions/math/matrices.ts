// Matrix algebra. Elimination works on copies; a pivot counts as zero when nothing of it is left but
// the rounding of what was subtracted from it, whatever the scale of the numbers.
import { ERR, isErr, Matrix, toNum, wholePart, type XLError } from '../../core/index.ts'
import { def, deref1, finite, MAX_ENTRIES, plainNumber, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'

/** An array's entries as numbers, or the error that stands in place of the array. */
function entries(v: Value): number[][] | XLError {
  if (isErr(v)) return v
  return toMatrix(v).data.map(row => row.map(plainNumber))
}

const isSquare = (m: readonly number[][]) => m.length === m[0]?.length

/** Rounding errors per step of a sum, relative to the largest number in it. */
const NOISE = 2 ** -51

/**
 * Clears the column below (or all around) each pivot, largest pivot first. Returns the determinant;
 * null, and stops, where a column has no pivot left.
 */
function eliminate(m: number[][], around: boolean): number | null {
  const n = m.length
  // The largest number that took part in each entry so far.
  const sizes = m.map(row => row.map(Math.abs))
  let product = 1
  for (let i = 0; i < n; i++) {
    let p = i
    for (let r = i + 1; r < n; r++) if (Math.abs(m[r]![i]!) > Math.abs(m[p]![i]!)) p = r
    const pivot = m[p]![i]!
    if (Math.abs(pivot) <= sizes[p]![i]! * NOISE * i) return null
    if (p !== i) {
      ;[m[p], m[i]] = [m[i]!, m[p]!]
      ;[sizes[p], sizes[i]] = [sizes[i]!, sizes[p]!]
      product = -product
    }
    product *= pivot
    const row = m[i]!
    const rowSizes = sizes[i]!
    for (let r = around ? 0 : i + 1; r < n; r++) {
      if (r === i) continue
      const other = m[r]!
      const otherSizes = sizes[r]!
      const factor = other[i]! / pivot
      if (factor === 0) continue
      const size = Math.abs(factor)
      for (let c = i; c < row.length; c++) {
        other[c] = other[c]! - factor * row[c]!
        if (size * rowSizes[c]! > otherSizes[c]!) otherSizes[c] = size * rowSizes[c]!
      }
    }
  }
  return product
}

/** Whether all minors of an array are whole numbers that elimination can only miss by a little. */
function hasWholeMinors(m: readonly number[][]): boolean {
  const bound = m.reduce((product, row) => product * Math.hypot(...row), 1)
  return bound < 1e14 && m.every(row => row.every(Number.isInteger))
}

def('MDETERM', args => {
  const m = entries(args[0])
  if (isErr(m)) return m
  if (!isSquare(m)) return ERR.VALUE
  const whole = hasWholeMinors(m)
  const determinant = eliminate(m, false) ?? 0
  return finite(whole ? Math.round(determinant) : determinant)
})

def('MINVERSE', args => {
  const m = entries(args[0])
  if (isErr(m)) return m
  if (!isSquare(m)) return ERR.VALUE
  const n = m.length
  const extended = m.map((row, r) => [...row, ...row.map((_, c) => (c === r ? 1 : 0))])
  const whole = hasWholeMinors(m)
  const determinant = eliminate(extended, true)
  if (determinant === null) return ERR.NUM
  const divisor = Math.round(determinant)
  return Matrix.fill(n, n, (r, c) => {
    const entry = extended[r]![n + c]! / extended[r]![r]!
    return finite(whole ? Math.round(entry * divisor) / divisor : entry)
  })
})

def('MMULT', args => {
  const x = entries(args[0])
  const y = entries(args[1])
  if (isErr(x)) return x
  if (isErr(y)) return y
  const cols = y[0]?.length ?? 0
  if (x[0]?.length !== y.length) return ERR.VALUE
  if (x.length * cols > MAX_ENTRIES) return ERR.NUM
  return Matrix.fill(x.length, cols, (r, c) => {
    const row = x[r]!
    let total = 0
    for (let k = 0; k < row.length; k++) total += row[k]! * y[k]![c]!
    return finite(total)
  })
})

def('MUNIT', args => {
  const size = toNum(deref1(args[0]))
  const n = isErr(size) ? 0 : wholePart(size)
  if (n < 1) return ERR.VALUE
  return n * n > MAX_ENTRIES ? ERR.NUM : Matrix.fill(n, n, (r, c) => (r === c ? 1 : 0))
})
