// What a fitted line leaves of Y, with twice the digits of plain numbers: where columns nearly depend on each other,
// their large coefficients cancel, and plain products would lose what the fit is to be judged by.

/** Half the digits of a number, so that products of halves are exact (the method of Veltkamp and Dekker). */
function upperHalf(x: number): number {
  const wide = 134_217_729 * x
  return wide - (wide - x)
}

/** A number with more digits than one can hold: the sum of both parts. */
export interface Precise {
  high: number
  low: number
}

/** Adds a plain number. */
export function add({ high, low }: Precise, x: number): Precise {
  const sum = high + x
  const part = sum - high
  const rest = high - (sum - part) + (x - part) + low
  return { high: sum + rest, low: sum - (sum + rest) + rest }
}

/** y minus the sum of coefficient × column, the first coefficient standing alone when there is an intercept. */
export function remaining(
  y: readonly number[],
  columns: readonly (readonly number[])[],
  beta: readonly Precise[],
  hasIntercept: boolean,
): Float64Array {
  const factors = beta.map(({ high, low }) => ({ high, low, upper: upperHalf(high) }))
  const constant = hasIntercept ? factors.shift() : undefined
  const result = new Float64Array(y.length)
  for (let i = 0; i < y.length; i++) {
    let sum = y[i]!
    let rest = 0
    const take = (x: number): void => {
      const next = sum - x
      const part = next - sum
      rest += sum - (next - part) - (x + part)
      sum = next
    }
    if (constant) {
      take(constant.high)
      rest -= constant.low
    }
    for (let j = 0; j < factors.length; j++) {
      const { high, low, upper } = factors[j]!
      const x = columns[j]![i]!
      const product = high * x
      const half = upperHalf(x)
      const lower = high - upper
      const lost = lower * (x - half) - (product - upper * half - lower * half - upper * (x - half))
      take(product)
      rest -= lost + low * x
    }
    result[i] = sum + rest
  }
  return result
}
