// Pivot tables over the data model: their fields are the columns of all its tables, their records the rows of one table
// with what those rows belong to in others.
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { dataModel, modelField, type PivotSource, type PivotValue, pivotControls, type Reader } from '../pivot/index.ts'
import { type Model, modelFor } from './model.ts'
import type { DaxValue } from './model-values.ts'
import { type Fields, ModelValues } from './pivot-values.ts'
import type { Column, ModelTable } from './table.ts'

const NOT_RELATED = 'Relationships between tables may be needed.'

// ---- which table gives the records ----

/** The tables whose rows a pivot table is about. */
function tablesUsed(wb: Workbook, model: Model, layout: Reader, countMeasures: boolean): ModelTable[] {
  const { rows = [], cols = [], filters = [], vals = [] } = layout
  const ofField = (field: string | undefined) => model.table(modelField(field ?? '')?.table ?? '')
  const ofValue = ({ f, measure }: PivotValue) =>
    measure ? (countMeasures ? model.table(model.measure(f)?.table ?? '') : null) : ofField(f)
  const controls = pivotControls(wb, layout)
  const used = [
    ...[...rows, ...cols, ...filters].map(ofField),
    ...vals.map(ofValue),
    ...controls.map(({ src }) => ofField(src.field)),
  ]
  return [...new Set(used.filter(table => table !== null))]
}

/** The largest table that all others can be looked up from; one whose columns are summed up goes first. */
function baseOf(wb: Workbook, model: Model, layout: Reader): { base: ModelTable; warn?: string } {
  const { links } = model.everything
  const summed = new Set(
    (layout.vals ?? []).filter(({ measure }) => !measure).map(({ f }) => modelField(f)?.table.toLowerCase()),
  )
  const score = (table: ModelTable): number => table.size + (summed.has(table.name.toLowerCase()) ? 1e9 : 0)
  for (const countMeasures of [true, false]) {
    const used = tablesUsed(wb, model, layout, countMeasures)
    const candidates = model.allTables.filter(table => used.every(other => links.path(table, other)))
    const [first, ...others] = candidates
    if (first) return { base: others.reduce((best, table) => (score(table) > score(best) ? table : best), first) }
  }
  return { base: tablesUsed(wb, model, layout, true)[0] ?? model.allTables[0]!, warn: NOT_RELATED }
}

// ---- records ----

const fieldsOf = (tables: readonly ModelTable[]): Fields =>
  new Map(tables.flatMap(table => table.columns.map(column => [`${table.name}[${column.name}]`, column] as const)))

class ModelRecords implements PivotSource {
  readonly sheet: Sheet
  readonly range = null
  readonly fields: readonly string[]
  readonly fmts: readonly string[]
  readonly size: number
  readonly model: ModelValues
  private readonly evaluator: Model
  private readonly table: ModelTable
  private readonly columns: readonly Column[]
  private readonly lists: (readonly DaxValue[] | undefined)[] = []

  constructor(wb: Workbook, model: Model, table: ModelTable, warn: string | undefined) {
    const fields = fieldsOf(model.allTables)
    this.evaluator = model
    this.table = table
    this.sheet = table.cells.sheet
    this.fields = [...fields.keys()]
    this.columns = [...fields.values()]
    this.fmts = this.columns.map(({ fmt }) => fmt)
    this.size = table.size
    this.model = new ModelValues(wb, model, this, fields, table.name, warn)
  }

  values(at: number): readonly DaxValue[] {
    return (this.lists[at] ??= this.read(this.columns[at]!))
  }
  private read(column: Column): readonly DaxValue[] {
    if (column.table === this.table) return column.values
    const rows = this.evaluator.everything.links.related(this.table, column.table)
    const { values } = column
    return Array.from({ length: this.size }, (_, i) => (rows ? (values[rows[i]!] ?? null) : null))
  }
  others(at: number): readonly DaxValue[] {
    const column = this.columns[at]!
    if (column.table === this.table) return []
    const { values, groups } = column.items
    return groups.rowsOf(0).length > 0 ? values : values.slice(1)
  }
  rowOf(record: number): number {
    return record
  }
}

/** Sources by their base table, as long as the model stays the same. */
const known = new WeakMap<Model, Map<string, ModelRecords>>()

/** The source of pivot tables over the data model; null when it has no table. */
export function modelSource(wb: Workbook, layout: Reader): PivotSource | null {
  const model = modelFor(wb)
  if (model.names.length === 0) return null
  const { base, warn } = baseOf(wb, model, layout)
  let sources = known.get(model)
  if (!sources) known.set(model, (sources = new Map()))
  const key = `${base.name}|${warn ?? ''}`
  let source = sources.get(key)
  if (!source) sources.set(key, (source = new ModelRecords(wb, model, base, warn)))
  return source
}

dataModel.source = modelSource
dataModel.tables = wb => modelFor(wb).allTables
