// PIVOTBY: a table's rows grouped down the side by some of its columns and across the top by others,
// with a function's result where they meet.
import { ERR, isErr, Matrix } from '../../core/index.ts'
import { def, MAX_ENTRIES, sizeOf, toMatrices } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { valueNames } from './group-by.ts'
import {
  type Aggregate,
  aggregateOf,
  asFunction,
  compareBy,
  compareKeys,
  type Group,
  groupRows,
  shownRow,
} from './groups.ts'
import { type HeaderMode, headerMode, keptRows, type SortKey, sortKeys, wholeOption } from './options.ts'

/** Groups in order of the sort keys; keys beyond the key columns sort by the first value column's result. */
function sorted(groups: Group[], order: readonly SortKey[], aggregate: Aggregate, all: readonly number[]): Group[] {
  const keyColumns = groups[0]?.keys.length ?? 0
  const byResult = order.some(key => key.column >= keyColumns)
  const results = new Map(groups.map(group => [group, byResult ? aggregate(group.rows, 0, all) : null]))
  const everyKey = Array.from({ length: keyColumns }, (_, column) => ({ column, direction: 1 }))
  return groups.sort((a, b) =>
    compareBy([...order, ...everyKey], column =>
      column < keyColumns ? compareKeys(a.keys[column], b.keys[column]) : compareKeys(results.get(a), results.get(b)),
    ),
  )
}

/** The rows of each row group, split up by the column group that each row belongs to. */
function splitRows(group: Group, columnOf: ReadonlyMap<number, Group>): Map<Group, number[]> {
  const parts = new Map<Group, number[]>()
  for (const row of group.rows) {
    const column = columnOf.get(row)!
    const part = parts.get(column)
    if (part) part.push(row)
    else parts.set(column, [row])
  }
  return parts
}

/** What a two-argument function compares a cell with: its row, everything, or else its column. */
function comparison(relativeTo: number, row: readonly number[], column: readonly number[], all: readonly number[]) {
  if (relativeTo === 1 || relativeTo === 4) return row
  return relativeTo === 2 ? all : column
}

const NO_ROWS: readonly number[] = []
const empty = (count: number): string[] => Array.from({ length: count }, () => '')

/** The rows above the data: the titles of the column groups, and the names of the values where they say something. */
function titleRows(
  rowBlock: Matrix,
  colBlock: Matrix,
  valueBlock: Matrix,
  colGroups: readonly Group[],
  { inInput, shown }: HeaderMode,
  withTotals: boolean,
): Value[][] {
  const width = valueBlock.cols
  const rows = Array.from({ length: colBlock.cols }, (_, level) => {
    const isLast = level === colBlock.cols - 1
    const corner = isLast && inInput && shown ? rowBlock.data[0]! : empty(rowBlock.cols)
    const titles = colGroups.map(group => group.keys[level])
    if (withTotals) titles.push(level === 0 ? 'Total' : '')
    return [...corner, ...titles.flatMap(title => [title, ...empty(width - 1)])]
  })
  if (width > 1 || (shown && !inInput)) {
    const names = inInput && shown ? valueBlock.data[0]! : valueNames(width)
    const blocksAcross = colGroups.length + (withTotals ? 1 : 0)
    rows.push([...empty(rowBlock.cols), ...Array.from({ length: blocksAcross }, () => names).flat()])
  }
  return rows
}

def(
  'PIVOTBY',
  (args, ctx) => {
    const [rowFields, colFields, valueFields, reducer, fieldHeaders] = args
    const [rowDepth, rowOrder, colDepth, colOrder, filterArray, relativeTo] = args.slice(5)
    const [rowBlock, colBlock, valueBlock, filter] = toMatrices([rowFields, colFields, valueFields, filterArray])
    const height = sizeOf(valueBlock).rows
    const fn = asFunction(reducer)
    if (!fn || sizeOf(rowBlock).rows !== height || sizeOf(colBlock).rows !== height || height === 0) return ERR.VALUE

    const headers = headerMode(fieldHeaders, valueBlock)
    if (isErr(headers)) return headers
    const rowTotals = wholeOption(rowDepth, 1)
    if (isErr(rowTotals)) return rowTotals
    const colTotals = wholeOption(colDepth, 1)
    if (isErr(colTotals)) return colTotals
    const relative = wholeOption(relativeTo, 0)
    if (isErr(relative)) return relative
    const headerRows = headers.inInput ? 1 : 0
    const values = valueBlock.data.slice(headerRows)
    const all = keptRows(filterArray, filter, values.length, headerRows)
    if (isErr(all)) return all
    const firstKey = [{ column: 0, direction: 1 }]
    const rowKeys = sortKeys(rowOrder, firstKey)
    if (isErr(rowKeys)) return rowKeys
    const colKeys = sortKeys(colOrder, firstKey)
    if (isErr(colKeys)) return colKeys

    const aggregate = aggregateOf(fn, values, ctx)
    const rowGroups = sorted(groupRows(rowBlock.data.slice(headerRows), all), rowKeys, aggregate, all)
    const colGroups = sorted(groupRows(colBlock.data.slice(headerRows), all), colKeys, aggregate, all)
    const width = valueBlock.cols
    if ((rowGroups.length + 1) * (colGroups.length + 1) * width > MAX_ENTRIES) return ERR.NUM

    const columnOf = new Map(colGroups.flatMap(group => group.rows.map(row => [row, group] as const)))
    const cells = (rows: readonly number[], comparedWith: readonly number[]): Value[] =>
      Array.from({ length: width }, (_, column) => (rows.length === 0 ? '' : aggregate(rows, column, comparedWith)))

    /** The cells of one row: a block per column group, then the total over all of them. */
    const line = (label: readonly Value[], own: readonly number[], parts: (column: Group) => readonly number[]) => {
      const out = [...label]
      for (const group of colGroups) out.push(...cells(parts(group), comparison(relative, own, group.rows, all)))
      if (colTotals !== 0) out.push(...cells(own, comparison(relative, own, all, all)))
      return out
    }
    const out = titleRows(rowBlock, colBlock, valueBlock, colGroups, headers, colTotals !== 0)
    const total = () => line(['Total', ...empty(rowBlock.cols - 1)], all, column => column.rows)
    if (rowTotals < 0) out.push(total())
    for (const group of rowGroups) {
      const parts = splitRows(group, columnOf)
      out.push(line(group.keys, group.rows, column => parts.get(column) ?? NO_ROWS))
    }
    if (rowTotals > 0) out.push(total())
    return new Matrix(out.map(shownRow))
  },
  { min: 4, max: 11 },
)
