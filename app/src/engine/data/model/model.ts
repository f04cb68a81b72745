// The data model at work: its tables with the values of now, and the formulas of measures and calculated columns. One
// serves all until a cell, a table or the model changes; what it has worked out is found again by its filters.
import { isSameName, nowSerial } from '../../core/index.ts'
import { type CalculatedColumn, type DataModel, DaxError, type Measure } from '../../workbook/model-record.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { compileFilters } from './calculate.ts'
import { compile } from './compile.ts'
import { Filter, VisibleRows } from './filter.ts'
import { compileCall } from './functions.ts'
import { Links, type LostRelation, Relation } from './links.ts'
import type { DaxValue } from './model-values.ts'
import { type DaxNode, parseDax } from './parse.ts'
import { compileRows } from './rows.ts'
import { type Env, type Language, outside, type Rows, Scope, type Step } from './scope.ts'
import { Column, ModelTable, TableCells } from './table.ts'

/** Results of a measure are kept for at most this many filters. */
const MOST_RESULTS = 200_000

/** A measure that has been used. */
interface Worked {
  step: Step
  results: Map<string, DaxValue>
  isWorking: boolean
}

/** Formulas nested too deeply end with a sentence, like all others that can't be worked out. */
function guarded<T>(work: () => T): T {
  try {
    return work()
  } catch (error) {
    if (error instanceof RangeError) throw new DaxError('This formula has too many parts inside each other.', true)
    throw error
  }
}

export class Model implements Language {
  readonly names: readonly string[]
  readonly visible: VisibleRows = new VisibleRows()
  readonly relations: readonly Relation[]
  /** No filter at all. */
  readonly everything: Filter
  private readonly record: DataModel
  private readonly tables = new Map<string, ModelTable>()
  private readonly worked = new Map<Measure, Worked>()

  /** `cells` are those of the model's tables, in its order. */
  constructor(record: DataModel, cells: readonly TableCells[]) {
    this.record = record
    this.names = cells.map(({ name }) => name)
    for (const each of cells) this.tables.set(each.name.toLowerCase(), new ModelTable(each))
    for (const formula of record.cols) this.addColumn(formula)
    const active: Relation[] = []
    const lost: LostRelation[] = []
    this.relations = record.rels.flatMap(({ ft, fc, tt, tc, active: isActive = true }) => {
      const [many, one] = [this.table(ft), this.table(tt)]
      const [from, to] = [many?.column(fc), one?.column(tc)]
      if (!from || !to) {
        if (isActive && many && one) lost.push({ from: many, to: one, column: from ? `${tt}[${tc}]` : `${ft}[${fc}]` })
        return []
      }
      const relation = new Relation(from, to)
      if (isActive) active.push(relation)
      return [relation]
    })
    this.everything = new Filter({ columns: new Map(), rows: new Map(), links: new Links(active, lost) }, null)
  }

  // ---- tables ----

  /** A table by its name in any letter case. */
  table(name: string): ModelTable | null {
    return this.tables.get(name.toLowerCase()) ?? null
  }
  /** In the order of the model. */
  get allTables(): ModelTable[] {
    return [...this.tables.values()]
  }

  private addColumn(formula: CalculatedColumn): void {
    const table = this.table(formula.table)
    if (!table) return
    const read = (): readonly DaxValue[] => this.columnValues(table, formula)
    table.columns.push(new Column(table, formula.name, formula.fmt || 'General', read, formula))
  }
  /** Rows whose formula fails are blank. When none works, the column says why. */
  private columnValues(table: ModelTable, formula: CalculatedColumn): readonly DaxValue[] {
    const values = new Array<DaxValue>(table.size).fill(null)
    let problem: DaxError | null = null
    let works = 0
    const failed = (error: unknown): void => {
      // A formula that comes back to its own column concerns the whole column.
      if (!(error instanceof DaxError) || error.isCircle) throw error
      problem ??= error
    }
    try {
      const step = this.columnStep(formula.expr, table)
      for (let i = 0; i < table.size; i++) {
        try {
          values[i] = step(i)
          works++
        } catch (error) {
          failed(error)
        }
      }
    } catch (error) {
      failed(error)
    }
    if (problem !== null && works === 0) formula.error = (problem as DaxError).message
    else delete formula.error
    return values
  }
  /** Works out a formula for any row of a table. */
  columnStep(text: string, table: ModelTable): (row: number) => DaxValue {
    const scope = new Scope(this).inside({ table, column: null })
    const step = guarded(() => scope.value(parseDax(text)))
    const at = new Int32Array(1)
    const env: Env = { filter: this.everything, at, vars: [] }
    return row => {
      at[0] = row
      return guarded(() => step(env))
    }
  }

  // ---- measures ----

  measure(name: string): Measure | null {
    return this.record.measures.find(measure => isSameName(measure.name, name)) ?? null
  }
  measureValue(name: string, filter: Filter = this.everything): DaxValue {
    const measure = this.measure(name)
    if (!measure) throw new DaxError(`The measure '${name}' was not found.`, true)
    return guarded(() => this.measureIn(measure, filter))
  }
  formulaValue(text: string): DaxValue {
    return guarded(() => new Scope(this).value(parseDax(text))(outside(this.everything)))
  }
  measureIn(measure: Measure, filter: Filter): DaxValue {
    const worked = this.workedOut(measure)
    const { results } = worked
    const known = results.get(filter.key)
    if (known !== undefined) return known
    if (worked.isWorking) throw new DaxError(`The measure '${measure.name}' refers to itself.`, true)
    worked.isWorking = true
    try {
      const value = worked.step(outside(filter))
      if (results.size >= MOST_RESULTS) results.clear()
      results.set(filter.key, value)
      return value
    } finally {
      worked.isWorking = false
    }
  }
  private workedOut(measure: Measure): Worked {
    let worked = this.worked.get(measure)
    if (!worked) {
      worked = { step: new Scope(this).value(parseDax(measure.expr)), results: new Map(), isWorking: false }
      this.worked.set(measure, worked)
    }
    return worked
  }

  // ---- parts of formulas ----

  value(node: DaxNode, scope: Scope): Step {
    try {
      return compile(node, scope, compileCall)
    } catch (error) {
      if (!(error instanceof DaxError)) throw error
      return () => {
        throw error
      }
    }
  }
  rows(node: DaxNode, scope: Scope): Rows {
    return compileRows(node, scope)
  }
  filters(args: readonly DaxNode[], scope: Scope): (env: Env) => Filter {
    return compileFilters(args, scope)
  }
}

// ---- the model of a workbook ----

interface Known {
  model: Model
  record: DataModel
  /** All that its formulas say. */
  text: string
  cells: readonly TableCells[]
}
const known = new WeakMap<Workbook, Known>()

/** All that decides over the results beside the cells. */
const textOf = ({ rels, measures, cols }: DataModel): string =>
  JSON.stringify([rels, measures, cols.map(({ error, ...column }) => column), Math.floor(nowSerial())])

const NONE: DataModel = { tables: [], rels: [], measures: [], cols: [] }

/** The workbook's data model as it is now. Ask again after any change; what didn't change isn't worked out again. */
export function modelFor(wb: Workbook): Model {
  const record = wb.model ?? NONE
  const text = textOf(record)
  const before = known.get(wb)
  const cells = record.tables.flatMap(name => {
    const found = wb.getTable(name)
    if (!found) return []
    return [before?.cells.find(cells => cells.isCurrent(found)) ?? new TableCells(found)]
  })
  const isSame = before?.record === record && before.text === text && cells.length === before.cells.length
  if (before && isSame && cells.every((each, i) => each === before.cells[i])) return before.model
  const model = new Model(record, cells)
  known.set(wb, { model, record, text, cells })
  return model
}
