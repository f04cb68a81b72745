// Sums of products with twice the digits of plain numbers: where columns nearly depend on each other, their large
// coefficients cancel, and plain products would lose what a fit is to be judged by.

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

/** Half the digits of a number, so that products of halves are exact (the method of Veltkamp and Dekker). */
function upperHalf(x: number): number {
  const wide = 134_217_729 * x
  return wide - (wide - x)
}

/** What a product leaves out once it is rounded. */
function lost(a: number, b: number, product: number): number {
  const [upperA, upperB] = [upperHalf(a), upperHalf(b)]
  const [lowerA, lowerB] = [a - upperA, b - upperB]
  return lowerA * lowerB - (product - upperA * upperB - lowerA * upperB - upperA * lowerB)
}

/** A sum that keeps what each addition leaves out. */
class Sum {
  sum = 0
  rest = 0
  add(x: number): void {
    const next = this.sum + x
    const part = next - this.sum
    this.rest += this.sum - (next - part) + (x - part)
    this.sum = next
  }
  addProduct(a: number, b: number): void {
    const product = a * b
    this.add(product)
    this.rest += lost(a, b, product)
  }
}

/** Sum of the products of a column and a list; without a list, of the column alone. */
export function exactProduct(column: Float64Array, list: readonly number[] | null): number {
  const sum = new Sum()
  for (let i = 0; i < column.length; i++) {
    if (list) sum.addProduct(column[i]!, list[i]!)
    else sum.add(column[i]!)
  }
  return sum.sum + sum.rest
}

/**
 * What coefficients and residuals leave of y: y − residual − sum of coefficient × column. With an intercept the first
 * coefficient stands alone.
 */
export function remaining(
  y: readonly number[],
  columns: readonly (readonly number[])[],
  beta: readonly Precise[],
  hasIntercept: boolean,
  residuals: Float64Array,
): Float64Array {
  const [constant, slopes] = hasIntercept ? [beta[0], beta.slice(1)] : [undefined, beta]
  return residuals.map((residual, i) => {
    const sum = new Sum()
    sum.add(y[i]!)
    sum.add(-residual)
    if (constant) {
      sum.add(-constant.high)
      sum.rest -= constant.low
    }
    slopes.forEach(({ high, low }, j) => {
      const x = columns[j]![i]!
      sum.addProduct(-high, x)
      sum.rest -= low * x
    })
    return sum.sum + sum.rest
  })
}
