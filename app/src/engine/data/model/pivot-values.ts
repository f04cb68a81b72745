// The values of a pivot table over the data model. Each cell stands for some items, and items for filters: the model
// works out what is left under them.
import { foldCase } from '../../core/index.ts'
import { DaxError } from '../../workbook/model-record.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import {
  type Axis,
  type Filtered,
  groupOf,
  hiddenOf,
  labeler,
  type ModelOfSource,
  type PivotCellValue,
  type PivotGroup,
  type PivotSource,
  type PivotValue,
  pivotControls,
  type Timeline,
} from '../pivot/index.ts'
import type { AggregateName } from './aggregates.ts'
import { Filter, type FilterParts, narrow } from './filter.ts'
import { columnTotal } from './functions.ts'
import { Choice } from './groups.ts'
import type { Model } from './model.ts'
import type { DaxValue } from './model-values.ts'
import { isBlank } from './model-values.ts'
import type { Column, ModelTable } from './table.ts'

/** The columns of the model by the names of their fields. */
export type Fields = ReadonlyMap<string, Column>

/** How the model sums up a column for each way that a value field knows. */
const IMPLICIT: ReadonlyMap<string, AggregateName> = new Map([
  ['sum', 'SUM'],
  ['count', 'COUNTA'],
  ['countNums', 'COUNT'],
  ['average', 'AVERAGE'],
  ['max', 'MAX'],
  ['min', 'MIN'],
  ['product', 'PRODUCT'],
  ['distinct', 'DISTINCTCOUNT'],
])

// ---- filters from items ----

/** Whether a field's values pass, by the items that they become. */
class Choices {
  private readonly fields: Fields
  private readonly source: PivotSource
  private readonly known = new Map<string, ReadonlyMap<string, Choice>>()

  constructor(source: PivotSource, fields: Fields) {
    this.source = source
    this.fields = fields
  }
  /** The values behind each item of a field, by the item's key. */
  byKey(field: string, group: PivotGroup | null): ReadonlyMap<string, Choice> {
    const name = `${group ?? ''}|${field}`
    let choices = this.known.get(name)
    if (!choices) {
      const { values } = this.fields.get(field)!.items
      const itemOf = labeler(this.source, field, group)
      const codes = new Map<string, number[]>()
      values.forEach((value, code) => {
        const { key } = itemOf(value)
        const others = codes.get(key)
        if (others) others.push(code)
        else codes.set(key, [code])
      })
      choices = new Map(
        Array.from(codes, ([key, list]) => [key, Choice.of(values.length, Int32Array.from(list))] as const),
      )
      this.known.set(name, choices)
    }
    return choices
  }
  /** Lets the values pass whose label isn't hidden. */
  hide(parts: FilterParts, field: string, group: PivotGroup | null, hidden: readonly string[]): void {
    const column = this.fields.get(field)
    if (!column || hidden.length === 0) return
    const labels = new Set(hidden.map(foldCase))
    const itemOf = labeler(this.source, field, group)
    const { values } = column.items
    const mask = Uint8Array.from(values, value => (labels.has(foldCase(itemOf(value).label)) ? 0 : 1))
    narrow(parts, column, Choice.marked(mask))
  }
  /** Lets the days pass that a timeline leaves. */
  keepDays(parts: FilterParts, { src, sel }: Timeline): void {
    const column = this.fields.get(src.field ?? '')
    if (!column || !sel) return
    const isInside = (value: DaxValue): boolean =>
      typeof value === 'number' && Math.floor(value) >= sel.from && Math.floor(value) <= sel.to
    narrow(parts, column, Choice.marked(Uint8Array.from(column.items.values, value => (isInside(value) ? 1 : 0))))
  }
}

// ---- axes ----

/** The rows of one table as records, with the blank row behind the last one. */
class TableRecords implements PivotSource {
  readonly sheet = null
  readonly range = null
  readonly fields: readonly string[]
  readonly fmts: readonly string[]
  readonly size: number
  private readonly columns: readonly Column[]

  constructor({ columns, name, size }: ModelTable) {
    this.columns = columns
    this.fields = columns.map(column => `${name}[${column.name}]`)
    this.fmts = columns.map(({ fmt }) => fmt)
    this.size = size + 1
  }
  values(at: number): readonly DaxValue[] {
    return [...this.columns[at]!.values, null]
  }
  rowOf(record: number): number {
    return record
  }
}

// ---- values ----

/** What a cell shows for a value of the model. */
function shown(value: DaxValue): PivotCellValue {
  if (isBlank(value)) return null
  return typeof value === 'number' && !Number.isFinite(value) ? String(value) : value
}

type CellValue = ReturnType<ModelOfSource['values']>

export class ModelValues implements ModelOfSource {
  readonly base: string
  readonly warn?: string
  private readonly wb: Workbook
  private readonly model: Model
  private readonly fields: Fields
  private readonly choices: Choices
  private readonly tables = new Map<ModelTable, TableRecords>()

  constructor(wb: Workbook, model: Model, source: PivotSource, fields: Fields, base: string, warn?: string) {
    this.wb = wb
    this.model = model
    this.fields = fields
    this.choices = new Choices(source, fields)
    this.base = base
    if (warn !== undefined) this.warn = warn
  }

  formatOf(name: string): string | null {
    return this.model.measure(name)?.fmt ?? null
  }

  /** What filters the whole pivot table: its hidden items, slicers and timelines. */
  private filterOf(layout: Filtered): Filter {
    const parts = this.model.everything.parts()
    const { filters = [], rows, cols } = layout
    for (const field of new Set([...filters, ...rows, ...cols])) {
      this.choices.hide(parts, field, groupOf(layout, field), hiddenOf(layout, field))
    }
    for (const control of pivotControls(this.wb, layout)) {
      const field = control.src.field ?? ''
      if (control.kind === 'timeline') this.choices.keepDays(parts, control)
      else this.choices.hide(parts, field, groupOf(layout, field), control.hiddenItems ?? [])
    }
    return new Filter(parts, null)
  }

  /** Fields of one table show its own rows: a region without sales still has a budget. */
  axis(layout: Filtered, names: readonly string[]): Axis | null {
    const tables = new Set(names.map(name => this.fields.get(name)?.table))
    const [table] = tables
    if (!table || tables.size > 1) return null
    let source = this.tables.get(table)
    if (!source) this.tables.set(table, (source = new TableRecords(table)))
    const filter = this.filterOf(layout)
    const { visible } = this.model
    const passing = visible.of(table, filter).mask.slice()
    if (!visible.hasStrays(table, filter)) passing[table.size] = 0
    return { source, passing }
  }

  values(layout: Filtered, vals: readonly PivotValue[]): CellValue {
    const all = this.filterOf(layout)
    const filters = new Map<string, Filter>()
    const filterAt = (rp: readonly string[], cp: readonly string[], key: string): Filter => {
      let filter = filters.get(key)
      if (filter) return filter
      const parts = all.parts()
      const add = (names: readonly string[], keys: readonly string[]): void =>
        keys.forEach((item, i) => {
          const field = names[i]!
          const column = this.fields.get(field)!
          const none = Choice.of(column.items.values.length, new Int32Array(0))
          narrow(parts, column, this.choices.byKey(field, groupOf(layout, field)).get(item) ?? none)
        })
      add(layout.rows, rp)
      add(layout.cols, cp)
      filters.set(key, (filter = new Filter(parts, all)))
      return filter
    }
    const results = vals.map(() => new Map<string, PivotCellValue>())
    return (rp, cp, vi) => {
      const key = `${rp.join('\u0001')}\u0002${cp.join('\u0001')}`
      const known = results[vi]!
      let value = known.get(key)
      if (value === undefined) known.set(key, (value = this.valueOf(vals[vi]!, filterAt(rp, cp, key))))
      return value
    }
  }
  private valueOf({ f, fn = 'sum', measure }: PivotValue, filter: Filter): PivotCellValue {
    try {
      if (measure) return shown(this.model.measureValue(f, filter))
      return shown(columnTotal(this.model, IMPLICIT.get(fn) ?? 'SUM', this.fields.get(f)!, filter))
    } catch (error) {
      if (error instanceof DaxError) return '#ERROR'
      throw error
    }
  }
}
