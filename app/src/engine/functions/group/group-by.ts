// GROUPBY: a table's rows grouped by key columns, every value column summarised by a function, with
// subtotals and a grand total.
import { ERR, isErr, Matrix } from '../../core/index.ts'
import { def, sizeOf, toMatrices } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { aggregateOf, asFunction, compareBy, compareKeys, type Group, groupRows, sameKey, shownRow } from './groups.ts'
import { headerMode, keptRows, type SortKey, sortKeys, wholeOption } from './options.ts'

interface SummarisedGroup extends Group {
  totals: readonly Value[]
}

type Summarise = (rows: readonly number[]) => Value[]

/** Groups by the keys of their columns and their totals. */
const sortBy = (groups: SummarisedGroup[], keys: readonly SortKey[], keyColumns: number): SummarisedGroup[] =>
  groups.sort((a, b) =>
    compareBy(keys, column =>
      column < keyColumns
        ? compareKeys(a.keys[column], b.keys[column])
        : compareKeys(a.totals[column - keyColumns], b.totals[column - keyColumns]),
    ),
  )

/**
 * Groups of a hierarchy in order, from one level of keys inwards: what shares an outer key stays together, and where a
 * value column decides, it stands by its own total.
 */
function inHierarchy(
  groups: SummarisedGroup[],
  keys: readonly SortKey[],
  keyColumns: number,
  summarise: Summarise,
  level = 0,
): SummarisedGroup[] {
  if (level === keyColumns - 1) return sortBy(groups, keys, keyColumns)
  const own = keys.filter(({ column }) => column === level || column >= keyColumns)
  const byTotals = own.some(({ column }) => column >= keyColumns)
  const outer = groupRows(
    groups.map(group => [group.keys[level]]),
    [...groups.keys()],
  ).map(({ rows }) => {
    const inside = rows.map(i => groups[i]!)
    return {
      keys: inside[0]!.keys,
      rows,
      totals: byTotals ? summarise(inside.flatMap(group => group.rows)) : [],
    }
  })
  sortBy(outer, [...own, { column: level, direction: 1 }], keyColumns)
  return outer.flatMap(({ rows }) =>
    inHierarchy(
      rows.map(i => groups[i]!),
      keys,
      keyColumns,
      summarise,
      level + 1,
    ),
  )
}

/** Rows for sorted groups, with a subtotal row for every run of groups that share their outer keys. */
function withSubtotals(
  groups: readonly SummarisedGroup[],
  levels: number,
  onTop: boolean,
  summarise: (rows: readonly number[]) => Value[],
): Value[][] {
  const walk = (from: number, to: number, level: number): Value[][] => {
    if (level === levels) return groups.slice(from, to).map(({ keys, totals }) => [...keys, ...totals])
    const out: Value[][] = []
    for (let start = from; start < to; ) {
      const { keys } = groups[start]!
      let end = start + 1
      while (end < to && sameKey(groups[end]!.keys[level], keys[level])) end++
      const subtotal = [
        ...keys.map((key, column) => (column <= level ? key : '')),
        ...summarise(groups.slice(start, end).flatMap(group => group.rows)),
      ]
      if (onTop) out.push(subtotal)
      for (const row of walk(start, end, level + 1)) out.push(row)
      if (!onTop) out.push(subtotal)
      start = end
    }
    return out
  }
  return walk(0, groups.length, 0)
}

def(
  'GROUPBY',
  ([rowFields, valueFields, reducer, fieldHeaders, totalDepth, sortOrder, filterArray, relationship], ctx) => {
    const [keyBlock, valueBlock, filter] = toMatrices([rowFields, valueFields, filterArray])
    const fn = asFunction(reducer)
    if (!fn || sizeOf(keyBlock).rows !== sizeOf(valueBlock).rows || valueBlock.rows === 0) return ERR.VALUE

    const headers = headerMode(fieldHeaders, valueBlock)
    if (isErr(headers)) return headers
    const depth = wholeOption(totalDepth, 1)
    if (isErr(depth)) return depth
    const relation = wholeOption(relationship, 0)
    if (isErr(relation)) return relation
    const headerRows = headers.inInput ? 1 : 0
    const keys = keyBlock.data.slice(headerRows)
    const values = valueBlock.data.slice(headerRows)
    const kept = keptRows(filterArray, filter, values.length, headerRows)
    if (isErr(kept)) return kept
    const everyKey = Array.from({ length: keyBlock.cols }, (_, column) => ({ column, direction: 1 }))
    const order = sortKeys(sortOrder, everyKey)
    if (isErr(order)) return order

    const aggregate = aggregateOf(fn, values, ctx)
    const valueColumns = Array.from({ length: valueBlock.cols }, (_, column) => column)
    const summarise = (rows: readonly number[]) => valueColumns.map(column => aggregate(rows, column, kept))
    const found = groupRows(keys, kept).map(group => ({ ...group, totals: summarise(group.rows) }))
    const hierarchy = relation === 0 && keyBlock.cols >= 2
    // A key beyond the last column ends the comparison.
    const beyond = order.findIndex(({ column }) => column >= keyBlock.cols + valueBlock.cols)
    const sortedBy = beyond < 0 ? order : order.slice(0, beyond)
    const groups = hierarchy
      ? inHierarchy(found, sortedBy, keyBlock.cols, summarise)
      : sortBy(found, sortedBy, keyBlock.cols)

    const levels = hierarchy ? Math.min(Math.max(Math.abs(depth) - 1, 0), keyBlock.cols - 1) : 0
    const out = withSubtotals(groups, levels, depth < 0, summarise)
    const total = () => ['Total', ...everyKey.slice(1).map(() => ''), ...summarise(kept)]
    if (depth > 0) out.push(total())
    if (depth < 0) out.unshift(total())
    if (headers.shown) {
      out.unshift(
        headers.inInput
          ? [...keyBlock.data[0]!, ...valueBlock.data[0]!]
          : [...everyKey.map((_, i) => `Row Field ${i + 1}`), ...valueNames(valueBlock.cols)],
      )
    }
    return out.length === 0 ? ERR.CALC : new Matrix(out.map(shownRow))
  },
  { min: 3, max: 8 },
)

/** Names for value columns that have no headers. */
export const valueNames = (count: number): string[] =>
  count === 1 ? ['Value'] : Array.from({ length: count }, (_, i) => `Value ${i + 1}`)
