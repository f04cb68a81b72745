// Small helpers for lists of numbers.
import { clamp } from '../../core/numbers.ts'

/** A list of `n` numbers, made from their places. */
export const rangeOf = (n: number, make: (i: number) => number): number[] => {
  const list = new Array<number>(n)
  for (let i = 0; i < n; i++) list[i] = make(i)
  return list
}

/** A point brought within limits. */
export const clipped = (x: readonly number[], lb: readonly number[], ub: readonly number[]): number[] =>
  x.map((value, j) => clamp(value, lb[j]!, ub[j]!))

export const largest = (values: Iterable<number>): number => {
  let most = 0
  for (const value of values) if (!(value <= most)) most = value
  return most
}

/** The unit of the 15th digit of a number: a cell can't show a smaller difference. */
const lastDigit = (value: number): number =>
  value === 0 || !Number.isFinite(value) ? 0 : 10 ** (Math.floor(Math.log10(Math.abs(value))) - 14)

/** The difference of two results, without the digits that both have lost. */
export function difference(now: number, before: number): number {
  if (now === before) return 0
  const unit = lastDigit(Math.max(Math.abs(now), Math.abs(before)))
  const plain = now - before
  return unit === 0 ? plain : roundTo(plain, unit)
}

/** A number as the nearest multiple of a power of ten, without the noise of binary fractions. */
function roundTo(value: number, unit: number): number {
  if (unit >= 1) return Math.round(value / unit) * unit
  const parts = Math.round(1 / unit)
  return Number.isFinite(parts) ? Math.round(value * parts) / parts : value
}
