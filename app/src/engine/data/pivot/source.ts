// What a pivot table reads: the records of its source, and the items that their values become.
import { foldCase, isErr, MONTH_NAMES, numToText, serialToDate, toStr } from '../../core/index.ts'
import { formatValue, isDateFormat } from '../../format/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { PivotRecord } from '../../workbook/records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { PivotGroup, PivotSource, SourceRow } from './records.ts'

// ---- records ----

interface Cells {
  sheet: Sheet
  range: Rect
  /** Names of the columns of a table whose header row is off. */
  names?: string[]
}

/** The cells behind a pivot table, header row included; null when they are gone. */
function cellsBehind(wb: Workbook, { src }: Pick<PivotRecord, 'src'>): Cells | null {
  if (src.model) return null
  if (src.table !== undefined) {
    const found = wb.getTable(src.table)
    if (!found) return null
    const { r1, c1, r2, c2, totals, header, columns } = found.t
    const range = { r1, c1, r2: totals ? r2 - 1 : r2, c2 }
    return { sheet: found.sheet, range, ...(!header && { names: columns.map(({ name }) => name) }) }
  }
  const sheet = typeof src.s === 'number' ? wb.sheetByUid(src.s) : null
  const { r1, c1, r2, c2 } = src
  if (!sheet || r1 === undefined || c1 === undefined || r2 === undefined || c2 === undefined) return null
  return { sheet, range: { r1, c1, r2, c2 } }
}

const isEmpty = (value: CellValue): boolean => value === null || value === ''

function valueAt(sheet: Sheet, r: number, c: number): CellValue {
  const value = sheet.getValue(r, c)
  return isErr(value) ? value.code : value
}

const firstRecord = ({ range, names }: Cells): number => (names ? range.r1 : range.r1 + 1)

function headOf(cells: Cells): PivotSource {
  const { sheet, range, names } = cells
  const fields: string[] = []
  const fmts: string[] = []
  for (let c = range.c1; c <= range.c2; c++) {
    const i = c - range.c1
    const header = names ? (names[i] ?? null) : valueAt(sheet, range.r1, c)
    fields.push(isEmpty(header) ? `Column${i + 1}` : String(toStr(header)))
    fmts.push(sheet.getStyle(firstRecord(cells), c).numFmt ?? 'General')
  }
  return { sheet, fields, rows: [], fmts, range }
}

/** The fields of a pivot table's source without any records, which may be many; null when the source is gone. */
export function sourceHead(wb: Workbook, pivot: Pick<PivotRecord, 'src'>): PivotSource | null {
  const cells = cellsBehind(wb, pivot)
  return cells && headOf(cells)
}

/** The records of a pivot table's source as they are now; null when the source is gone. */
export function pivotSource(wb: Workbook, pivot: Pick<PivotRecord, 'src'>): PivotSource | null {
  const cells = cellsBehind(wb, pivot)
  if (!cells) return null
  const head = headOf(cells)
  const { sheet, range } = cells
  const rows: SourceRow[] = []
  const last = Math.min(range.r2, sheet.usedBounds().r2)
  for (let r = firstRecord(cells); r <= last; r++) {
    const row = head.fields.map((_, i) => valueAt(sheet, r, range.c1 + i))
    if (!row.every(isEmpty)) rows.push({ r, row })
  }
  return { ...head, rows }
}

// ---- items ----

export type SortKey = readonly [group: 0 | 1 | 2, by: number | string]
/** What a value becomes on an axis. Values with one key are one item. */
export interface Item {
  key: string
  label: string
  sort: SortKey
}

const BLANK: Item = { key: '\0blank', label: '(blank)', sort: [2, ''] }

function dateItem(serial: number, group: PivotGroup): Item {
  const { y, m } = serialToDate(Math.floor(serial))
  if (group === 'years') return { key: `y${y}`, label: String(y), sort: [0, y] }
  if (group === 'quarters') {
    const quarter = Math.floor((m - 1) / 3) + 1
    return { key: `q${quarter}`, label: `Qtr${quarter}`, sort: [0, quarter] }
  }
  return { key: `m${m}`, label: (MONTH_NAMES[m - 1] ?? '').slice(0, 3), sort: [0, m] }
}

/** Numbers without a format show all their digits: long codes would look alike otherwise. */
const numberLabel = (value: number, fmt: string): string =>
  fmt === 'General' ? numToText(value) : formatValue(value, fmt).text

/** Whether a field holds dates, by its number format. */
export function isDateField({ fields, fmts }: PivotSource, field: string): boolean {
  const i = fields.indexOf(field)
  return i >= 0 && isDateFormat(fmts[i])
}

/** Gives the item of each value of a field; equal values share one. */
export function labeler(source: PivotSource, field: string, group?: PivotGroup | null): (value: CellValue) => Item {
  const fmt = source.fmts[source.fields.indexOf(field)] ?? 'General'
  const grouping = group && isDateFormat(fmt) ? group : null
  const make = (value: CellValue): Item => {
    if (typeof value === 'number') {
      if (grouping) return dateItem(value, grouping)
      return { key: `n${value}`, label: numberLabel(value, fmt), sort: [0, value] }
    }
    const text = isErr(value) ? value.code : String(value)
    if (typeof value === 'boolean') {
      const label = text.toUpperCase()
      return { key: `b${text}`, label, sort: [1, label] }
    }
    const folded = foldCase(text)
    return { key: `s${folded}`, label: text, sort: [1, folded] }
  }
  const items = new Map<CellValue, Item>()
  return value => {
    if (isEmpty(value)) return BLANK
    let item = items.get(value)
    if (!item) items.set(value, (item = make(value)))
    return item
  }
}

const collator = new Intl.Collator()

/** Numbers, then texts, then the blank item. */
export function cmpSort([a, x]: SortKey, [b, y]: SortKey): number {
  if (a !== b) return a - b
  return typeof x === 'number' && typeof y === 'number' ? x - y : collator.compare(String(x), String(y))
}
