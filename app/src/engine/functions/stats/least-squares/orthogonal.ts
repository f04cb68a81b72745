// Columns of numbers as orthogonal ones: each is centred, scaled to length 1 and freed of the earlier ones. Unlike sums
// of squares and products this keeps the digits of dates, years and other columns that hardly vary.
import { mean } from '../sums.ts'

export type Column = Float64Array

/** Sum of the products of two columns, with what each addition left out. */
export function dot(a: Column, b: Column): number {
  let sum = 0
  let rest = 0
  for (let i = 0; i < a.length; i++) {
    const x = a[i]! * b[i]!
    const next = sum + x
    rest += Math.abs(sum) >= Math.abs(x) ? sum - next + x : x - next + sum
    sum = next
  }
  return Number.isFinite(rest) ? sum + rest : sum
}

/** Adds a multiple of another column to a column. */
export function addTimes(to: Column, times: number, column: Column): void {
  for (let i = 0; i < to.length; i++) to[i]! += times * column[i]!
}

/** Takes orthogonal columns out of a column, twice for what rounding left; returns how much of each it had. */
function free(column: Column, basis: readonly Column[]): number[] {
  const parts = basis.map(() => 0)
  for (let pass = 0; pass < 2; pass++) {
    basis.forEach((other, i) => {
      const part = dot(other, column)
      parts[i]! += part
      addTimes(column, -part, other)
    })
  }
  return parts
}

/** The numbers of a list, counted from a middle. */
export function centred(list: readonly number[] | Column, middle: number): Column {
  const result = new Float64Array(list.length)
  for (let i = 0; i < list.length; i++) result[i] = list[i]! - middle
  return result
}

export class OrthogonalColumns {
  /** Means of the columns, which a fit without an intercept leaves at 0. */
  readonly middles: readonly number[]
  readonly basis: Column[] = []
  /** Lengths of the centred columns. */
  readonly #lengths: number[] = []
  /** For each column how much of the earlier orthogonal ones it had, and last what was left of it. */
  readonly #triangle: number[][] = []

  private constructor(middles: readonly number[]) {
    this.middles = middles
  }

  /** Null when a column is constant or depends on the others. */
  static of(columns: readonly (readonly number[])[], hasIntercept: boolean): OrthogonalColumns | null {
    const made = new OrthogonalColumns(columns.map(list => (hasIntercept ? mean(list) : 0)))
    return columns.every((list, j) => made.#add(list, made.middles[j]!)) ? made : null
  }

  #add(list: readonly number[], middle: number): boolean {
    const column = centred(list, middle)
    const length = Math.sqrt(dot(column, column))
    if (!(length > 0)) return false
    let largest = 0
    for (let i = 0; i < column.length; i++) {
      column[i]! /= length
      largest = Math.max(largest, Math.abs(list[i]!))
    }
    const parts = this.free(column)
    const left = Math.sqrt(dot(column, column))
    const noise = 4 * 2 ** -52 * Math.sqrt(column.length) * (largest / length)
    if (!(left > 1e-12 && left > noise)) return false
    for (let i = 0; i < column.length; i++) column[i]! /= left
    this.#lengths.push(length)
    this.basis.push(column)
    this.#triangle.push([...parts, left])
    return true
  }

  /** The smallest share of a column that the earlier ones don't explain. */
  get leastLeft(): number {
    return Math.min(1, ...this.#triangle.map(column => column.at(-1)!))
  }

  /** Leaves of a column what these ones can't explain; returns how much it had of each in the basis. */
  free(column: Column): number[] {
    return free(column, this.basis)
  }

  /** The slopes that give a column with these parts of the basis. */
  slopes(parts: readonly number[]): number[] {
    const x = [...parts]
    for (let j = x.length - 1; j >= 0; j--) {
      x[j]! /= this.#triangle[j]![j]!
      for (let i = 0; i < j; i++) x[i]! -= this.#triangle[j]![i]! * x[j]!
    }
    return x.map((value, j) => value / this.#lengths[j]!)
  }

  /** The parts of the basis in a column whose products with the centred columns are these. */
  partsOf(products: readonly number[]): number[] {
    const parts: number[] = []
    products.forEach((product, j) => {
      const column = this.#triangle[j]!
      const known = parts.reduce((sum, part, i) => sum + part * column[i]!, 0)
      parts.push((product / this.#lengths[j]! - known) / column[j]!)
    })
    return parts
  }
}
