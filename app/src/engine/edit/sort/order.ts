// The order of rows and columns under the keys of a sort. What they are compared by is read once, before
// anything moves.
import {
  compareTexts,
  compareValues,
  compareWithCase,
  foldCase,
  isBlank,
  isErr,
  parseInput,
  toStr,
} from '../../core/index.ts'
import { colorsShown } from '../../rules/shown-color.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** One level of a sort. */
export interface SortKey {
  /** Absolute column, or the row when columns are sorted. */
  col?: number
  row?: number
  /** 1 ascending (the default), -1 descending. */
  dir?: 1 | -1
  /** Sorts by fill or font colour instead of by value; `color` goes first. */
  by?: 'fill' | 'color'
  color?: string | null
  /** Entries in their own order, in any letter case. */
  list?: string[]
}

/** Compares two lines by their places in a list. */
type Comparison = (a: number, b: number) => number

/** Blanks come last in both directions. */
function byValue(values: readonly CellValue[], direction: number, caseSensitive: boolean): Comparison {
  const compare = caseSensitive ? compareWithCase : compareTexts
  const blanks = values.map(isBlank)
  return (i, j) => {
    if (blanks[i] || blanks[j]) return Number(blanks[i]) - Number(blanks[j])
    const a = values[i]!
    const b = values[j]!
    if (typeof a === 'string' && typeof b === 'string') return compare(a, b) * direction
    return isErr(a) && isErr(b) ? 0 : compareValues(a, b) * direction
  }
}

/** What is not in the list comes after it, as if all of it stood at one place. */
function byList(values: readonly CellValue[], direction: number, list: readonly string[]): Comparison {
  const keyOf = (value: CellValue): string => foldCase(String(toStr(value)))
  // An entry such as 14:15 or 5% stands for the number, too.
  const typed = list.map((text, place) => [keyOf(parseInput(text).value), place] as const)
  const places = new Map([...typed, ...list.map((text, place) => [keyOf(text), place] as const)])
  const own = values.map(value => places.get(keyOf(value)) ?? list.length)
  return (i, j) => (own[i]! - own[j]!) * direction
}

/** One colour comes first, whatever the direction. */
function byColor(colors: readonly (string | null)[], first: string | null): Comparison {
  return (i, j) => Number(colors[j] === first) - Number(colors[i] === first)
}

function rowComparison(sheet: Sheet, rows: readonly number[], key: SortKey, caseSensitive: boolean): Comparison {
  const { col = 0, dir = 1, by, color = null, list } = key
  if (by) {
    const shownColor = colorsShown(sheet)
    return byColor(
      rows.map(r => shownColor(r, col, by)),
      color?.toLowerCase() ?? null,
    )
  }
  const values = rows.map(r => sheet.getValue(r, col))
  return list ? byList(values, dir, list) : byValue(values, dir, caseSensitive)
}

/** Sorts a list by several comparisons: the first that tells two lines apart decides, and equal ones stay in order. */
function sortBy(lines: readonly number[], comparisons: readonly Comparison[]): number[] {
  const compare: Comparison = (i, j) => {
    for (const comparison of comparisons) {
      const result = comparison(i, j)
      if (result !== 0) return result
    }
    return 0
  }
  return Array.from(lines.keys())
    .sort(compare)
    .map(i => lines[i]!)
}

/** Rows in the order of some keys. */
export const sortedRows = (
  sheet: Sheet,
  rows: readonly number[],
  keys: readonly SortKey[],
  caseSensitive: boolean,
): number[] =>
  sortBy(
    rows,
    keys.map(key => rowComparison(sheet, rows, key, caseSensitive)),
  )

/** Columns in the order of the values in some rows. */
export const sortedCols = (sheet: Sheet, cols: readonly number[], keys: readonly SortKey[]): number[] =>
  sortBy(
    cols,
    keys.map(({ row, col = 0, dir = 1 }) => {
      const values = cols.map(c => sheet.getValue(row ?? col, c))
      return byValue(values, dir, false)
    }),
  )
