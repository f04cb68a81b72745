// The values of a table's columns as slicers list them: one item for each text that its cells show. A column
// is read once until one of its cells changes, for all slicers together; whatever is filtered later only
// compares the numbers of items.
import { columnFilter } from '../../filters/index.ts'
import { formatValue } from '../../format/index.ts'
import { dataR1, dataR2 } from '../../tables/index.ts'
import type { CellValue, FilterCriterion, Table } from '../../types.ts'
import type { ColumnCache, ColumnWatch } from '../../workbook/column-cache.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { cmpSort } from '../pivot/index.ts'

/** Numbers, then texts, then FALSE and TRUE, then blank cells. */
type SortKey = readonly [group: 0 | 1 | 2 | 3, by: number | string]

interface ColumnItem {
  /** What the cells show; empty for blank ones. */
  text: string
  /** The first row with it. */
  row: number
  sort: SortKey
}

interface Column {
  watch: ColumnWatch
  /** When the sheet was last seen without a change here. */
  stamp: number
  formatStamp: number
  cache: ColumnCache
  /** In ascending order. */
  items: readonly ColumnItem[]
  /** For each data row the place of its item. */
  codes: Int32Array
  /** For each criterion that was asked: 1 for the data rows that pass it. */
  passing: WeakMap<FilterCriterion, Uint8Array>
}

function sortKey(value: CellValue, text: string): SortKey {
  if (text === '') return [3, 0]
  if (typeof value === 'number') return [0, value]
  if (typeof value === 'boolean') return [2, Number(value)]
  return [1, text.toLowerCase()]
}

function readColumn(sheet: Sheet, table: Table, c: number): Column {
  const r1 = dataR1(table)
  const codes = new Int32Array(Math.max(0, dataR2(table) - r1 + 1))
  const found: ColumnItem[] = []
  const byText = new Map<string, number>()
  /** The items of values by the number format that shows them. */
  const byFormat = new Map<string | undefined, Map<CellValue, number>>()
  for (let i = 0; i < codes.length; i++) {
    const value = sheet.getValue(r1 + i, c)
    const { numFmt } = sheet.getStyle(r1 + i, c)
    let byValue = byFormat.get(numFmt)
    if (!byValue) byFormat.set(numFmt, (byValue = new Map()))
    let code = byValue.get(value)
    if (code === undefined) {
      const text = value === null ? '' : formatValue(value, numFmt).text
      code = byText.get(text)
      if (code === undefined) {
        code = found.push({ text, row: r1 + i, sort: sortKey(value, text) }) - 1
        byText.set(text, code)
      }
      byValue.set(value, code)
    }
    codes[i] = code
  }
  const order = found.map((_, code) => code).sort((a, b) => cmpSort(found[a]!.sort, found[b]!.sort) || a - b)
  const places = new Int32Array(found.length)
  for (const [place, code] of order.entries()) places[code] = place
  for (let i = 0; i < codes.length; i++) codes[i] = places[codes[i]!]!
  const { cache, stamp, formatStamp } = sheet
  const watch = cache.watch(c, r1, dataR2(table))
  return { items: order.map(code => found[code]!), codes, passing: new WeakMap(), watch, cache, stamp, formatStamp }
}

function isCurrent(sheet: Sheet, column: Column): boolean {
  if (column.stamp === sheet.stamp) return true
  if (column.cache !== sheet.cache || column.watch.stale || column.formatStamp !== sheet.formatStamp) return false
  column.stamp = sheet.stamp
  return true
}

/** The columns that slicers have read, by their place on the sheet. */
const known = new WeakMap<Sheet, Map<string, Column>>()
/** Tables grow and move: what was read at old places is dropped in the end. */
const MOST_KNOWN = 64

function columnOf(sheet: Sheet, table: Table, c: number): Column {
  // Reading may compute formulas, which are changes, too.
  sheet.wb.finishResults()
  const key = `${c}:${dataR1(table)}:${dataR2(table)}`
  const columns = known.get(sheet) ?? new Map<string, Column>()
  const found = columns.get(key)
  if (found && isCurrent(sheet, found)) return found
  if (columns.size >= MOST_KNOWN) columns.clear()
  const column = readColumn(sheet, table, c)
  known.set(sheet, columns.set(key, column))
  return column
}

/** The data rows that a criterion lets through. */
function passingRows(sheet: Sheet, table: Table, c: number, criterion: FilterCriterion): Uint8Array {
  const { items, codes, passing } = columnOf(sheet, table, c)
  const remembered = passing.get(criterion)
  if (remembered) return remembered
  const rows = new Uint8Array(codes.length)
  const { values, blanks = false } = criterion
  if (values) {
    const texts = new Set(values)
    const passes = items.map(({ text }) => (text === '' ? blanks : texts.has(text)))
    for (let i = 0; i < codes.length; i++) rows[i] = passes[codes[i]!] ? 1 : 0
  } else {
    const r1 = dataR1(table)
    const passes = columnFilter(sheet, criterion, c, { r1: r1 - 1, r2: dataR2(table) })
    for (let i = 0; i < codes.length; i++) rows[i] = passes(sheet.getValue(r1 + i, c), r1 + i) ? 1 : 0
  }
  passing.set(criterion, rows)
  return rows
}

/** An item of a column with what the table's filters make of it. */
export interface FilteredItem {
  /** Empty for blank cells. */
  text: string
  /** Some row of it passes the filters of all other columns. */
  has: boolean
  /** The column's own filter lets it through. */
  selected: boolean
}

/** The items of a table's column of the sheet, in ascending order. */
export function tableItems(sheet: Sheet, table: Table, c: number): FilteredItem[] {
  const { items, codes } = columnOf(sheet, table, c)
  const others = Object.entries(table.criteria)
    .filter(([column]) => Number(column) !== c)
    .map(([column, criterion]) => passingRows(sheet, table, Number(column), criterion))
  const has = new Uint8Array(items.length)
  if (others.length === 0) has.fill(1)
  else {
    for (let i = 0; i < codes.length; i++) {
      if (has[codes[i]!] === 0 && others.every(rows => rows[i] === 1)) has[codes[i]!] = 1
    }
  }
  const own = table.criteria[c]
  const passes = own && passingRows(sheet, table, c, own)
  const r1 = dataR1(table)
  return items.map(({ text, row }, code) => ({
    text,
    has: has[code] === 1,
    selected: !passes || passes[row - r1] === 1,
  }))
}
