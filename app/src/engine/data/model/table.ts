// The tables of the data model, column by column. Cells are read once and again only after they changed; the items of a
// column are numbered, so that filters and relationships compare small numbers instead of values.
import { isErr, isSameName } from '../../core/index.ts'
import type { Table } from '../../types.ts'
import type { ColumnCache, ColumnWatch } from '../../workbook/column-cache.ts'
import { recordsFormat } from '../../workbook/formats-of-cells.ts'
import { type CalculatedColumn, DaxError } from '../../workbook/model-record.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { TableAt } from '../../workbook/table-operations.ts'
import { Choice, Groups } from './groups.ts'
import type { DaxValue } from './model-values.ts'
import { isBlank, keyOf } from './model-values.ts'
import { type Numbers, numbersIn } from './vectors.ts'

// ---- cells ----

/** What has been read of a sheet table. */
export class TableCells {
  readonly sheet: Sheet
  readonly name: string
  readonly names: readonly string[]
  readonly fmts: readonly string[]
  readonly size: number
  private readonly r1: number
  private readonly c1: number
  private readonly columns: (readonly DaxValue[] | undefined)[] = []
  private readonly cache: ColumnCache
  private readonly watches: ColumnWatch[]
  private stamp: number

  constructor({ sheet, t }: TableAt) {
    this.sheet = sheet
    this.name = t.name
    this.names = namesOf(t)
    const { r1, size } = dataRows(t)
    this.r1 = r1
    this.c1 = t.c1
    this.size = size
    this.fmts = formatsOf(sheet, t)
    sheet.wb.finishResults()
    this.cache = sheet.cache
    this.watches = this.names.map((_, i) => this.cache.watch(t.c1 + i, r1, r1 + Math.max(0, size - 1)))
    this.stamp = sheet.stamp
  }

  values(at: number): readonly DaxValue[] {
    return (this.columns[at] ??= this.read(at))
  }
  private read(at: number): readonly DaxValue[] {
    const { sheet, r1, size } = this
    const c = this.c1 + at
    const values = new Array<DaxValue>(size)
    for (let i = 0; i < size; i++) {
      const value = sheet.getValue(r1 + i, c)
      values[i] = isErr(value) ? null : value
    }
    return values
  }

  /** Whether the sheet table still is what was read. */
  isCurrent({ sheet, t }: TableAt): boolean {
    const isSame = (a: readonly string[], b: readonly string[]): boolean =>
      a.length === b.length && a.every((text, i) => text === b[i])
    const { r1, size } = dataRows(t)
    if (sheet !== this.sheet || t.name !== this.name || r1 !== this.r1 || size !== this.size || t.c1 !== this.c1)
      return false
    if (!isSame(namesOf(t), this.names)) return false
    if (sheet.stamp === this.stamp) return true
    sheet.wb.finishResults()
    if (sheet.cache !== this.cache || this.watches.some(watch => watch.stale)) return false
    if (!isSame(formatsOf(sheet, t), this.fmts)) return false
    this.stamp = sheet.stamp
    return true
  }
}

const namesOf = ({ columns }: Table): string[] => columns.map(({ name }, i) => name || `Column${i + 1}`)
function dataRows({ r1, r2, header, totals }: Table): { r1: number; size: number } {
  const first = header ? r1 + 1 : r1
  return { r1: first, size: Math.max(0, (totals ? r2 - 1 : r2) - first + 1) }
}
function formatsOf(sheet: Sheet, t: Table): string[] {
  const { r1, size } = dataRows(t)
  return t.columns.map((_, i) => recordsFormat(sheet, r1, r1 + Math.max(0, size - 1), t.c1 + i))
}

// ---- columns ----

/** The different values of a column. Number 0 is the blank one, whether or not there is any. */
export class Items {
  readonly groups: Groups
  /** The value of each number, as the first row with it has it. */
  readonly values: readonly DaxValue[]
  private readonly numbers: ReadonlyMap<DaxValue, number>

  constructor(column: readonly DaxValue[]) {
    const codes = new Int32Array(column.length)
    const values: DaxValue[] = [null]
    const known = new Map<DaxValue, number>([
      [null, 0],
      ['', 0],
    ])
    const add = (value: DaxValue): number => {
      const key = keyOf(value)
      let code = known.get(key)
      if (code === undefined) {
        code = values.push(value) - 1
        known.set(key, code)
      }
      if (key !== value) known.set(value, code)
      return code
    }
    for (let i = 0; i < column.length; i++) {
      const value = column[i]!
      codes[i] = known.get(value) ?? add(value)
    }
    this.values = values
    this.groups = new Groups(codes, values.length)
    this.numbers = known
  }
  /** The number of a value; undefined when no row has it. */
  codeOf(value: DaxValue): number | undefined {
    return this.numbers.get(value) ?? this.numbers.get(keyOf(value))
  }
}

/** The days that a column holds. */
export interface Dates {
  /** Its numbers in ascending order. */
  readonly values: Float64Array
  /** For each of them its number among the items. */
  readonly codes: Int32Array
  /** No two of them fall on one day. */
  readonly areDays: boolean
}

let columnCount = 0

/** A calculated column that needs its own values. */
class CircleError extends DaxError {
  override readonly isCircle = true
  readonly column: Column
  constructor(column: Column) {
    super(`The column ${column.name} needs its own values.`, true)
    this.column = column
  }
}

export class Column {
  readonly table: ModelTable
  readonly name: string
  readonly fmt: string
  /** Tells it apart in the names of filters. */
  readonly id: number = ++columnCount
  readonly formula: CalculatedColumn | null
  private readonly read: () => readonly DaxValue[]
  private known: readonly DaxValue[] | null = null
  private isReading = false
  private numbered: Items | null = null
  private days: Dates | null = null
  private onlyTexts: boolean | undefined
  private plain: Numbers | null | undefined

  constructor(
    table: ModelTable,
    name: string,
    fmt: string,
    read: () => readonly DaxValue[],
    formula: CalculatedColumn | null = null,
  ) {
    this.table = table
    this.name = name
    this.fmt = fmt
    this.read = read
    this.formula = formula
  }

  /** One for each row. Those of a calculated column are worked out when they are first needed. */
  get values(): readonly DaxValue[] {
    if (this.known) return this.known
    if (this.isReading) throw new CircleError(this)
    this.isReading = true
    try {
      return (this.known = this.read())
    } catch (error) {
      if (!(error instanceof CircleError)) throw error
      this.known = new Array<DaxValue>(this.table.size).fill(null)
      if (this.formula) this.formula.error = new CircleError(this).message
      if (error.column !== this) throw error
      return this.known
    } finally {
      this.isReading = false
    }
  }
  get items(): Items {
    return (this.numbered ??= new Items(this.values))
  }
  /** The values as numbers; null when there are others. */
  get numbers(): Numbers | null {
    if (this.plain === undefined) this.plain = numbersIn(this.values)
    return this.plain
  }
  /** All values but blank ones are texts. */
  get areTexts(): boolean {
    return (this.onlyTexts ??= this.items.values.every(value => value === null || typeof value === 'string'))
  }
  get dates(): Dates {
    return (this.days ??= datesOf(this.items))
  }
  /** Numbers of items as a choice. */
  only(code: number): Choice {
    return Choice.one(this.items.values.length, code)
  }
}

function datesOf({ values }: Items): Dates {
  const codes = Int32Array.from(values.keys()).filter(code => typeof values[code] === 'number')
  codes.sort((a, b) => Number(values[a]) - Number(values[b]))
  const dates = Float64Array.from(codes, code => Number(values[code]))
  const areDays = dates.every((date, i) => i === 0 || Math.floor(date) > Math.floor(dates[i - 1]!))
  return { values: dates, codes, areDays }
}

// ---- tables ----

/**
 * A table of the model. Behind its last row stands one more, blank in every column: rows of other tables without a
 * match here belong to it.
 */
export class ModelTable {
  /** As its sheet writes it. */
  readonly name: string
  readonly size: number
  /** Those of its sheet table, then the calculated ones. */
  readonly columns: Column[] = []
  readonly cells: TableCells
  private everyRow: Choice | null = null
  private realRows: Int32Array | null = null

  constructor(cells: TableCells) {
    this.name = cells.name
    this.size = cells.size
    this.cells = cells
    cells.names.forEach((name, i) => {
      this.columns.push(new Column(this, name, cells.fmts[i]!, () => cells.values(i)))
    })
  }
  get cols(): readonly string[] {
    return this.columns.map(({ name }) => name)
  }
  get fmts(): readonly string[] {
    return this.columns.map(({ fmt }) => fmt)
  }
  get calc(): readonly string[] {
    return this.columns.filter(({ formula }) => formula).map(({ name }) => name)
  }
  /** The place of a column by its name in any letter case; -1 when there is none. */
  col(name: string): number {
    return this.columns.findIndex(column => isSameName(column.name, name))
  }
  column(name: string): Column | undefined {
    return this.columns[this.col(name)]
  }
  /** One for each row. */
  values(at: number): readonly DaxValue[] {
    return this.columns[at]?.values ?? []
  }
  /** All rows and the blank one behind them. */
  get all(): Choice {
    return (this.everyRow ??= Choice.all(this.size + 1))
  }
  /** All rows, always the same list. */
  get rows(): Int32Array {
    return (this.realRows ??= this.all.list.subarray(0, this.size))
  }
}

/** The first value of a column that stands in a second row, by these keys; null when none does. Blanks don't count. */
export function repeatedValue({ values }: Column, key: (value: DaxValue) => DaxValue): DaxValue {
  const seen = new Set<DaxValue>()
  for (const value of values) {
    if (isBlank(value)) continue
    const found = key(value)
    if (seen.has(found)) return value
    seen.add(found)
  }
  return null
}

/** Whether each value of a column that isn't blank stands in one row only, by these keys. */
export const isUnique = (column: Column, key: (value: DaxValue) => DaxValue): boolean =>
  repeatedValue(column, key) === null
