// What a pivot table sums up: one running total per value field for each pair of a row and a column item.
import { foldCase } from '../../core/index.ts'
import type { CellValue } from '../../types.ts'

export interface Total {
  sum: number
  count: number
  /** How many of them were numbers. */
  nums: number
  min: number
  max: number
  prod: number
  /** Different values; kept only where they are asked for. */
  set: Set<string> | null
}

export const acc = (distinct = false): Total => ({
  sum: 0,
  count: 0,
  nums: 0,
  min: Infinity,
  max: -Infinity,
  prod: 1,
  set: distinct ? new Set() : null,
})

export function add(total: Total, value: CellValue): void {
  if (value === null || value === '') return
  total.count++
  total.set?.add(typeof value === 'string' ? `s${foldCase(value)}` : `${typeof value}${String(value)}`)
  if (typeof value !== 'number') return
  total.nums++
  total.sum += value
  total.prod *= value
  if (value < total.min) total.min = value
  if (value > total.max) total.max = value
}

/** What a total gives under a function; null for a blank cell. */
export function result({ sum, count, nums, min, max, prod, set }: Total, fn = 'sum'): number | null {
  switch (fn) {
    case 'count':
      return count || null
    case 'countNums':
      return nums || null
    case 'distinct':
      return set?.size || null
    case 'average':
      return nums > 0 ? sum / nums : null
    case 'max':
      return nums > 0 ? max : null
    case 'min':
      return nums > 0 ? min : null
    case 'product':
      return nums > 0 ? prod : null
    default:
      return count > 0 ? sum : null
  }
}
