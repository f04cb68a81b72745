// The data model as a workbook keeps it: names of sheet tables, how they belong together, and the formulas of measures
// and calculated columns. It holds no data of its own: the rows are always those of the sheet tables.
import { isSameName } from '../core/index.ts'
import type { PivotSrc } from './pivot-records.ts'
import { copyOf, isRecord } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'
import type { Workbook } from './workbook.ts'

/** Rows of a table that belong to one row of another. Filters flow from `tt` to `ft`, never back. */
export interface ModelRelationship {
  id: string
  /** Table and column of the many side. */
  ft: string
  fc: string
  /** Table and column of the one side, which holds each value at most once. */
  tt: string
  tc: string
  /** Only active ones carry filters, unless a formula names one; a missing value counts as active. */
  active?: boolean
}

export interface Measure {
  name: string
  /** The table that lists it. */
  table: string
  /** The formula without "=". */
  expr: string
  /** Number format; "" for General. */
  fmt: string
  desc?: string
}

export interface CalculatedColumn {
  table: string
  name: string
  /** The formula without "=", worked out for each row of the table. */
  expr: string
  fmt?: string
  /** Why it has no values. Set whenever the column is worked out. */
  error?: string
}

export interface DataModel {
  /** Names of sheet tables. Those that no longer exist are passed by. */
  tables: string[]
  rels: ModelRelationship[]
  measures: Measure[]
  cols: CalculatedColumn[]
  /** Top-left corners of the tables in the diagram, in pixels, by table name. */
  layout?: { [table: string]: { x: number; y: number } }
}

/** What is wrong with a formula or a change of the model, as a sentence for the user. */
export class DaxError extends Error {
  override name = 'DaxError'
  /** A name is missing or refers to itself: no other formula may take this for a value that is missing. */
  readonly isBroken: boolean
  /** A calculated column needs its own values. */
  readonly isCircle: boolean = false
  constructor(message: string, isBroken = false) {
    super(message)
    this.isBroken = isBroken
  }
}

const isText = (data: unknown): data is string => typeof data === 'string'

/** The usable entries of a saved list; these fields must be texts. */
function entries<T>(data: unknown, ...fields: (keyof T & string)[]): T[] {
  const isUsable = (entry: unknown): entry is T => isRecord(entry) && fields.every(field => isText(entry[field]))
  return Array.isArray(data) ? data.filter(isUsable).map(entry => copyOf(entry)) : []
}

function layoutOf(data: unknown): DataModel['layout'] {
  if (!isRecord(data)) return undefined
  const isCorner = (at: unknown): at is { x: number; y: number } =>
    isRecord(at) && Number.isFinite(at.x) && Number.isFinite(at.y)
  const corners = Object.entries(data).flatMap(([table, at]) => (isCorner(at) ? [[table, { x: at.x, y: at.y }]] : []))
  return Object.fromEntries(corners)
}

/** A saved data model with all its lists, or undefined when it isn't one. */
export function modelRecord(data: unknown): DataModel | undefined {
  if (!isRecord(data) || !Array.isArray(data.tables)) return undefined
  const layout = layoutOf(data.layout)
  return {
    tables: data.tables.filter(isText),
    rels: entries<ModelRelationship>(data.rels, 'ft', 'fc', 'tt', 'tc'),
    measures: entries<Measure & ForeignRecord>(data.measures, 'name', 'expr').map(measure => ({
      ...measure,
      table: String(measure.table ?? ''),
      fmt: String(measure.fmt ?? ''),
    })),
    cols: entries<CalculatedColumn>(data.cols, 'table', 'name', 'expr'),
    ...(layout && { layout }),
  }
}

/** The workbook's data model; an empty one is made when there is none. */
export const ensureModel = (wb: Workbook): DataModel => (wb.model ??= { tables: [], rels: [], measures: [], cols: [] })

/** Takes a sheet table into the model and gives its name; one that is there already stays where it is. */
export function addToModel(wb: Workbook, name: string): string {
  const found = wb.getTable(name)
  if (!found) throw new DaxError(`There is no table named ${name}.`)
  const { tables } = ensureModel(wb)
  if (!tables.some(other => isSameName(other, found.t.name))) tables.push(found.t.name)
  return found.t.name
}

/**
 * Takes what a pivot table reads into the model, a range as a new sheet table, and gives the table's name; null when
 * the cells are gone.
 */
export function tableForModel(wb: Workbook, { table, s, r1, c1, r2, c2 }: PivotSrc): string | null {
  if (table !== undefined) return addToModel(wb, table)
  const sheet = s === undefined ? null : wb.sheetByUid(s)
  if (!sheet || r1 === undefined || c1 === undefined || r2 === undefined || c2 === undefined) return null
  return addToModel(wb, wb.addTable(sheet, { r1, c1, r2, c2 }).name)
}
