// Plain data from outside: copies that share nothing with their source, and tests that tell usable
// parts from damaged ones.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import type { Rect } from '../types.ts'

/** Records nested deeper than this are damage, not data; what lies deeper is left out. */
const MAX_DEPTH = 200

/** A deep copy of lists and records. Texts are shared, so long ones cost nothing. */
export function copyOf<T>(data: T): T
export function copyOf(data: unknown): unknown {
  return copyAt(data, 0)
}

function copyAt(data: unknown, depth: number): unknown {
  if (typeof data !== 'object' || data === null) return data
  if (depth > MAX_DEPTH) return null
  if (Array.isArray(data)) return data.map(item => copyAt(item, depth + 1))
  const copy: { [field: string]: unknown } = {}
  for (const [field, value] of Object.entries(data)) {
    if (value !== undefined && field !== '__proto__') copy[field] = copyAt(value, depth + 1)
  }
  return copy
}

export const isRecord = (data: unknown): data is { [field: string]: unknown } =>
  typeof data === 'object' && data !== null && !Array.isArray(data)

export const hasEntries = (data: unknown): boolean => Array.isArray(data) && data.length > 0

/** A whole number from 0 up to, but not including, a limit. */
export const isIndex = (data: unknown, limit: number): data is number =>
  typeof data === 'number' && data >= 0 && data < limit && Number.isInteger(data)
export const isRow = (data: unknown): data is number => isIndex(data, MAX_ROWS)
export const isCol = (data: unknown): data is number => isIndex(data, MAX_COLS)

/** Corners in order, all on the sheet. */
export const isRect = (data: unknown): data is Rect =>
  isRecord(data) && isRow(data.r2) && isIndex(data.r1, data.r2 + 1) && isCol(data.c2) && isIndex(data.c1, data.c2 + 1)

/** A copy of the usable entries of a list; an empty list for anything else. */
export function listOf<T>(data: unknown, isUsable: (item: unknown) => item is T): T[] {
  return Array.isArray(data) ? data.filter(isUsable).map(item => copyOf(item)) : []
}
