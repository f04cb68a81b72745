// References of a chart's record with usable values.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import type { SheetRef } from '../../types.ts'
import { isIndex } from '../../workbook/plain-data.ts'
import type { OwnValues } from '../records.ts'

const isCell = (cell: unknown): cell is [number, number] =>
  Array.isArray(cell) && isIndex(cell[0], MAX_ROWS) && isIndex(cell[1], MAX_COLS)

export const isObject = (value: unknown): value is { readonly [field: string]: unknown } =>
  typeof value === 'object' && value !== null

/** A reference whose rectangle lies on a sheet, corners in order; null for anything else. */
export function checkedRef(ref: unknown): SheetRef | null {
  if (!isObject(ref)) return null
  const { s, r1, c1, r2, c2, cells } = ref
  const sheet = typeof s === 'number' ? s : null
  const listed = Array.isArray(cells) ? cells.filter(isCell) : undefined
  if (listed && listed.length > 0) {
    const [r, c] = listed[0]!
    return { s: sheet, r1: r, c1: c, r2: r, c2: c, cells: listed }
  }
  if (!isIndex(r1, MAX_ROWS) || !isIndex(r2, MAX_ROWS) || !isIndex(c1, MAX_COLS) || !isIndex(c2, MAX_COLS)) return null
  return { s: sheet, r1: Math.min(r1, r2), c1: Math.min(c1, c2), r2: Math.max(r1, r2), c2: Math.max(c1, c2) }
}

const isValue = (value: unknown): value is string | number =>
  typeof value === 'string' || (typeof value === 'number' && Number.isFinite(value))

/** Levels of names that a chart can show. */
export const MOST_LEVELS = 6

/** Values that stand in a chart itself; null without any. */
export function checkedValues(data: unknown): OwnValues | null {
  if (!isObject(data) || !Array.isArray(data.values)) return null
  const values = Array.from(data.values, value => (isValue(value) ? value : null))
  const { format, levels } = data
  const hasLevels = isIndex(levels, MOST_LEVELS + 1) && levels > 1 && values.length % levels === 0
  return { values, ...(typeof format === 'string' && { format }), ...(hasLevels && { levels }) }
}
