// What a pivot table reads: the records of its source, kept column by column. A source stays the same object until
// one of its cells changes, so everything worked out from it is found again by it: the next field or slicer that a
// user clicks costs no reading.
import { isBlank, isErr, toStr } from '../../core/index.ts'
import { totalsAmong } from '../../edit/lists/totals.ts'
import { isDateFormat, typedNumber } from '../../format/index.ts'
import type { CellValue, Rect } from '../../types.ts'
import type { ColumnCache, ColumnWatch } from '../../workbook/column-cache.ts'
import { recordsFormat } from '../../workbook/formats-of-cells.ts'
import type { PivotLayout, PivotSrc, PivotValue } from '../../workbook/pivot-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Filtered } from './filter.ts'

/** A pivot table as far as its source must know it: what the data model reads depends on the fields. */
export type Reader = Pick<PivotLayout, 'src'> & Partial<Filtered>

/** The fields behind a pivot table. */
export interface PivotHead {
  readonly sheet: Sheet | null
  readonly fields: readonly string[]
  /** Number format of each field. */
  readonly fmts: readonly string[]
  /** The cells that are read, with the header row. */
  readonly range: Rect | null
}

/** The records behind a pivot table. They never change: when cells do, there is another source. */
export interface PivotSource extends PivotHead {
  /** How many records there are. */
  readonly size: number
  /** The values of a field, one for each record. Errors are the texts that cells show for them. */
  values(at: number): readonly CellValue[]
  /** The row of the sheet, or of the data model's base table, behind a record. */
  rowOf(record: number): number
  /** Values of a field that no record may have and that are items all the same. */
  others?(at: number): readonly CellValue[]
  /** What the data model adds to its source. */
  readonly model?: ModelOfSource
}

/** Records that show the items of an axis; 0 in `passing` leaves one out. */
export interface Axis {
  source: PivotSource
  passing: Uint8Array | null
}

/** How the data model sums up instead of adding records. */
export interface ModelOfSource {
  /** Name of the table whose rows are the records. */
  readonly base: string
  readonly warn?: string
  /** The number format of a measure; null when there is no such measure. */
  formatOf(measure: string): string | null
  /** What shows the items of some fields; null for the records of the source. */
  axis(layout: Filtered, fields: readonly string[]): Axis | null
  /** Gives the value of a cell from the keys of its row and column items and the place of the value field. */
  values(
    layout: Filtered,
    vals: readonly PivotValue[],
  ): (rp: readonly string[], cp: readonly string[], vi: number) => string | number | boolean | null
}

/** What pivot tables ask the data model. The module that calculates it sets this. */
export const dataModel: {
  /** Reads the source of pivot tables over it. */
  source(wb: Workbook, layout: Reader): PivotSource | null
  /** Its tables with the names of their columns. */
  tables(wb: Workbook): readonly { readonly name: string; readonly cols: readonly string[] }[]
} = { source: () => null, tables: () => [] }

interface Cells {
  sheet: Sheet
  range: Rect
  /** Names of the columns of a table whose header row is off. */
  names?: string[]
}

/** The cells behind a pivot table, header row included; null when they are gone. */
function cellsBehind(wb: Workbook, src: PivotSrc): Cells | null {
  if (src.table !== undefined) {
    const found = wb.getTable(src.table)
    if (!found) return null
    const { r1, c1, r2, c2, totals, header, columns } = found.t
    const range = { r1, c1, r2: totals ? r2 - 1 : r2, c2 }
    return { sheet: found.sheet, range, ...(!header && { names: columns.map(({ name }) => name) }) }
  }
  const sheet = src.s === undefined ? null : wb.sheetByUid(src.s)
  const { r1, c1, r2, c2 } = src
  if (!sheet || r1 === undefined || c1 === undefined || r2 === undefined || c2 === undefined) return null
  return { sheet, range: { r1, c1, r2, c2 } }
}

const firstRecord = ({ range, names }: Cells): number => (names ? range.r1 : range.r1 + 1)

/** The name of a field: its heading, and of a day or a month the date, which stays the same under other formats. */
function nameOf(heading: CellValue, numFmt: string | undefined): string {
  if (isErr(heading)) return heading.code
  return typeof heading === 'number' && isDateFormat(numFmt) ? typedNumber(heading, numFmt) : String(toStr(heading))
}

function headOf(cells: Cells): PivotHead {
  const { sheet, range, names } = cells
  const fields: string[] = []
  const fmts: string[] = []
  for (let c = range.c1; c <= range.c2; c++) {
    const i = c - range.c1
    const header = names ? (names[i] ?? null) : sheet.getValue(range.r1, c)
    fields.push(isBlank(header) ? `Column${i + 1}` : nameOf(header, sheet.getStyle(range.r1, c).numFmt))
    fmts.push(recordsFormat(sheet, firstRecord(cells), range.r2, c))
  }
  return { sheet, fields, fmts, range }
}

/** The rows that hold a record, counted from the first one; null when all do. Totals among them would count twice. */
function recordRows(sheet: Sheet, body: Rect, first: readonly CellValue[]): Int32Array | null {
  const { r1, c1, c2 } = body
  const totals = new Set(totalsAmong(sheet, body))
  if (totals.size === 0 && !first.some(isBlank)) return null
  const rows: number[] = []
  for (let i = 0; i < first.length; i++) {
    if (totals.has(r1 + i)) continue
    let isRecord = !isBlank(first[i]!)
    for (let c = c1 + 1; c <= c2 && !isRecord; c++) isRecord = !isBlank(sheet.getValue(r1 + i, c))
    if (isRecord) rows.push(i)
  }
  return rows.length === first.length ? null : Int32Array.from(rows)
}

/** The last row of a rectangle that may hold something. */
const lastUsed = (sheet: Sheet, { r1, r2 }: Rect): number =>
  r2 - r1 <= sheet.cells.size ? r2 : Math.min(r2, sheet.usedBounds().r2)

/** Records in the rows of a sheet; rows without any value are none. */
class SheetRecords implements PivotSource {
  readonly sheet: Sheet
  readonly fields: readonly string[]
  readonly fmts: readonly string[]
  readonly range: Rect
  readonly size: number
  /** The cells below the headers. */
  private readonly body: Rect
  /** Places of the records among the rows below the headers; null when every row is one. */
  private readonly rows: Int32Array | null
  private readonly columns: (readonly CellValue[] | undefined)[] = []
  private readonly cache: ColumnCache
  private readonly watches: ColumnWatch[]
  private stamp: number

  constructor(cells: Cells, { fields, fmts }: PivotHead, places: readonly number[]) {
    const { sheet, range } = cells
    this.sheet = sheet
    this.range = range
    this.fields = fields
    this.fmts = fmts
    sheet.wb.finishResults()
    const r1 = firstRecord(cells)
    this.body = { ...range, r1, r2: lastUsed(sheet, range) }
    const { c1, c2 } = this.body
    const lists = this.read([0, ...places])
    this.rows = recordRows(sheet, this.body, lists[0]!)
    this.size = this.rows?.length ?? lists[0]!.length
    for (const [i, at] of [0, ...places].entries()) this.columns[at] = this.records(lists[i]!)
    this.cache = sheet.cache
    this.watches = fields.map((_, i) => this.cache.watch(Math.min(c1 + i, c2), r1, range.r2))
    this.stamp = sheet.stamp
  }

  /** Reads some columns together: cells of a row mostly lie side by side in memory. */
  private read(places: readonly number[]): CellValue[][] {
    const { sheet, body } = this
    const rows = Math.max(0, body.r2 - body.r1 + 1)
    const lists = places.map(() => new Array<CellValue>(rows))
    for (let i = 0; i < rows; i++) {
      for (let k = 0; k < places.length; k++) {
        const value = sheet.getValue(body.r1 + i, body.c1 + places[k]!)
        lists[k]![i] = isErr(value) ? value.code : value
      }
    }
    return lists
  }
  private records(column: readonly CellValue[]): readonly CellValue[] {
    return this.rows ? Array.from(this.rows, row => column[row]!) : column
  }

  values(at: number): readonly CellValue[] {
    this.load([at])
    return this.columns[at] ?? []
  }
  /** Reads the columns of some fields that have not been read. */
  load(places: readonly number[]): void {
    const missing = places.filter(at => !this.columns[at])
    if (missing.length === 0) return
    const lists = this.read(missing)
    for (const [i, at] of missing.entries()) this.columns[at] = this.records(lists[i]!)
  }
  rowOf(record: number): number {
    return this.body.r1 + (this.rows ? this.rows[record]! : record)
  }

  /** Whether the cells still are what was read. */
  isCurrent(cells: Cells, { fields, fmts }: PivotHead): boolean {
    const { sheet, range } = this
    const isSame = (a: readonly string[], b: readonly string[]): boolean =>
      a.length === b.length && a.every((text, i) => text === b[i])
    if (firstRecord(cells) !== this.body.r1 || cells.range.r2 !== range.r2 || cells.range.c1 !== range.c1) return false
    if (!isSame(fields, this.fields) || !isSame(fmts, this.fmts)) return false
    if (sheet.stamp === this.stamp) return true
    if (sheet.cache !== this.cache || this.watches.some(watch => watch.stale)) return false
    this.stamp = sheet.stamp
    return true
  }
}

/** The sources that were read last, of each sheet. */
const known = new WeakMap<Sheet, SheetRecords[]>()
/** As many pivot tables may read different cells of a sheet without reading them again and again. */
const MOST_KNOWN = 4

/** The places of the fields that a pivot table names. */
function placesUsed({ rows = [], cols = [], filters = [], vals = [] }: Reader, fields: readonly string[]): number[] {
  const names = new Set([...rows, ...cols, ...filters, ...vals.map(({ f }) => f)])
  return [...names].map(name => fields.indexOf(name)).filter(at => at > 0)
}

function recordsOf(cells: Cells, layout: Reader): PivotSource {
  const { sheet } = cells
  sheet.wb.finishResults()
  const head = headOf(cells)
  const sources = known.get(sheet) ?? []
  const places = placesUsed(layout, head.fields)
  const current = sources.find(source => source.isCurrent(cells, head)) ?? new SheetRecords(cells, head, places)
  current.load(places)
  const { range } = cells
  const others = sources.filter(
    source => source !== current && !(source.range.r1 === range.r1 && source.range.c1 === range.c1),
  )
  known.set(sheet, [current, ...others].slice(0, MOST_KNOWN))
  return current
}

/** The fields of a pivot table's source without any records, which may be many; null when the source is gone. */
export function sourceHead(wb: Workbook, layout: Reader): PivotHead | null {
  if (layout.src.model) return dataModel.source(wb, layout)
  const cells = cellsBehind(wb, layout.src)
  return cells && headOf(cells)
}

/** The records of a pivot table's source as they are now; null when the source is gone. */
export function pivotSource(wb: Workbook, layout: Reader): PivotSource | null {
  if (layout.src.model) return dataModel.source(wb, layout)
  const cells = cellsBehind(wb, layout.src)
  return cells && recordsOf(cells, layout)
}
