// A query: where data comes from, the steps that reshape it, and where the result goes. The workbook keeps this
// recipe; the rows of a `QueryTable` exist only while a query runs.

import type { CellValue, Rect } from '../types.ts'
import { copyOf, isRecord } from './plain-data.ts'

// ---- tables on their way through the steps ----

export type ColumnType =
  'any' | 'number' | 'currency' | 'whole' | 'percent' | 'datetime' | 'date' | 'time' | 'duration' | 'bool' | 'text'

export interface QueryColumn {
  readonly name: string
  readonly type: ColumnType
  /** Its texts were cut out of longer ones: what they are is still to be found. */
  readonly isCut?: boolean
  /** Numbers within its texts have decimal commas. Those that were a whole text are read already. */
  readonly hasCommas?: boolean
  /** Its numbers have points all the same: they may be days, 3.10, or chapters. */
  readonly hasPoints?: boolean
}
/** One value for each column. Dates and times are numbers; the column's type tells. */
export type QueryRow = readonly CellValue[]

/**
 * What sources give and steps transform. Tables and their rows are never changed: steps share what they leave alone.
 */
export interface QueryTable {
  readonly cols: readonly QueryColumn[]
  readonly rows: readonly QueryRow[]
  /** The source itself gave the names of the columns: no row of it is taken for headers. */
  readonly named?: boolean
  /** The source itself gave the types of the columns. */
  readonly typed?: boolean
  /** How the texts of its source are written, as far as that is known by now: one entry for each separator they had. */
  readonly found?: readonly Written[]
}

// ---- sources ----

/** How a text is written; people may choose it. */
export interface WrittenAs {
  /** What parts its fields: one character, or "auto". */
  delim?: string
  /** What stands before the decimals of its numbers. */
  decimal?: '.' | ','
  /** Whether 3/4/2024 is a day in April. */
  dayFirst?: boolean
}
/**
 * What reading a source has told of how its texts are written, for what was not chosen. It is kept with the query, for
 * the next file may not tell: 1,500 could be a thousand and a half or one and a half. What is known once stays, but a
 * file that says otherwise is read as it says.
 */
export interface Written extends WrittenAs {
  /** Headings of columns with decimal commas. */
  commas?: string[]
}

/** A table or sheet of a workbook. */
export type BookPart = { table: string } | { sheet: string; range?: Rect }

interface FileSource {
  path: string
  /**
   * The end of the path that names the file from the workbook's own folder, where it was below that at the last save.
   */
  beside?: string
}

export interface SourceKinds {
  /** A delimited file; `encoding` is a name such as "utf-16le". */
  text: FileSource & { encoding?: string; found?: readonly Written[] } & WrittenAs
  workbook: FileSource & { item?: BookPart }
  /** `json` leads to a list inside the document: "" for the document itself, "$record" for it as one record. */
  json: FileSource & { item?: { json: string } }
  /** A table or sheet of this workbook. */
  table: { item?: BookPart }
  /** A table of a page, counted from 0, or a list of a JSON answer, or a delimited text. */
  web: {
    url: string
    item?: { json: string } | (({ table: number } | { csv: true }) & { dayFirst?: boolean })
    found?: readonly Written[]
  }
  /** `item` is a table or view; a statement in `sql` is run instead. */
  sqlite: FileSource & { item?: string; sql?: string }
  /** Data that was typed in. */
  blank: { cols?: string[]; rows?: (string | null)[][] }
  /** The result of another query. */
  query: { query: string }
}
export type SourceKind = keyof SourceKinds
export type SourceOf<K extends SourceKind> = { kind: K } & SourceKinds[K]
export type QuerySource = { [K in SourceKind]: SourceOf<K> }[SourceKind]

// ---- steps ----

export type FilterOp =
  | 'eq'
  | 'ne'
  | 'gt'
  | 'ge'
  | 'lt'
  | 'le'
  | 'begins'
  | 'notBegins'
  | 'ends'
  | 'notEnds'
  | 'contains'
  | 'notContains'
  | 'null'
  | 'notNull'
export type GroupOp = 'sum' | 'avg' | 'median' | 'min' | 'max' | 'count' | 'countDistinct' | 'countValues'
export type JoinKind = 'left' | 'right' | 'full' | 'inner' | 'leftAnti' | 'rightAnti'
export type TextChange = 'upper' | 'lower' | 'proper' | 'trim' | 'clean' | 'prefix' | 'suffix'

export interface SortKey {
  col: string
  dir: 'asc' | 'desc'
}
export interface Aggregate {
  name: string
  op: GroupOp
  /** Every operation but "count" needs it. */
  col?: string
}

/** The rows whose shown text is listed, those whose text is not, or those that pass one or two conditions. */
export interface FilterParameters {
  col: string
  values?: string[]
  /** Texts whose rows go; rows with texts that are new in later data stay. */
  except?: string[]
  /** With `values` and `except`: rows without a value stay. */
  blanks?: boolean
  op?: FilterOp
  value?: string | number
  join?: 'and' | 'or'
  op2?: FilterOp
  value2?: string | number
}

interface Columns {
  cols: string[]
}
/** All columns without any. */
interface SomeColumns {
  cols?: string[]
}
interface Count {
  n: number
}
type Nothing = Record<never, never>

/** What each type of step is told. Columns and queries go by their exact names. */
export interface StepParameters {
  promote: Nothing
  demote: Nothing
  /**
   * `auto` marks types that the user didn't choose, all of them or those of some columns. They give way to what later
   * data bring: cents among whole numbers, codes among numbers. Values of other kinds stay as they are, and a column
   * that later data lack is not missed. With it, columns that are not listed get the types of their values. `words`
   * lists columns of texts that may still turn out to be numbers or dates: so far all of them were words; `minutes`
   * those where 42:15 is no time of the day, as 1:02:30 beside it has told.
   */
  changeType: { cols: { [column: string]: ColumnType }; auto?: true | string[]; words?: string[]; minutes?: string[] }
  removeCols: Columns
  keepCols: Columns
  rename: { cols: { [column: string]: string } }
  filter: FilterParameters
  sort: { keys: SortKey[] }
  removeTop: Count
  removeBottom: Count
  keepTop: Count
  keepBottom: Count
  removeDup: SomeColumns
  keepDup: SomeColumns
  removeBlank: Nothing
  replace: Columns & { find?: string; replace?: string; whole?: boolean; matchCase?: boolean }
  split: { col: string; delim?: string; at?: 'each' | 'left' | 'right'; max?: number }
  merge: Columns & { sep?: string; as?: string }
  text: Columns & { fn: TextChange; arg?: string }
  fillDown: Columns
  fillUp: Columns
  /**
   * `beside` lists the columns that stayed when the step was made. Later data may bring another column, such as the
   * next month: it is turned, too, if it holds what the others hold; and one of those may be gone.
   */
  unpivot: Columns & { beside?: string[]; attr?: string; value?: string }
  unpivotOther: Columns & { attr?: string; value?: string }
  group: { keys: string[]; aggs: Aggregate[] }
  index: { start?: number; step?: number; as?: string }
  custom: { as?: string; expr: string; colType?: ColumnType }
  duplicate: { col: string; as?: string }
  transpose: Nothing
  append: { queries: string[] }
  /** `prefix` stands before the names of the columns that come in; without it, the other query's name does. */
  join: { query: string; left: string[]; right: string[]; kind?: JoinKind; cols?: string[]; prefix?: string }
  reorder: Columns
  removeErrors: SomeColumns
}
export type StepType = keyof StepParameters
export type StepOf<T extends StepType> = { id: string; type: T; name?: string } & StepParameters[T]
/** One applied step. `name` is a caption that the user gave it. */
export type QueryStep = { [T in StepType]: StepOf<T> }[StepType]
/** A step that has no identifier yet. */
export type NewStep = { [T in StepType]: Omit<StepOf<T>, 'id'> & { id?: string } }[StepType]

// ---- queries ----

/**
 * A connection only, or a table: one still to be made, at a chosen cell or on a new sheet, or the one that was loaded.
 */
export type QueryLoad = { to: 'none' } | TableLoad
export interface TableLoad {
  to: 'table'
  /** Where a new table begins; used once. */
  at?: { sheet: number; r: number; c: number }
  sheet?: number | null
  table?: string
  /** The columns of the table that came from the query, and their types then. */
  cols?: string[]
  types?: { [column: string]: ColumnType }
  /** Titles that people gave columns of the table since, by the names that the query gives them. */
  titles?: { [column: string]: string }
}

export interface Query {
  id: string
  /** No other query has it in any letter case. */
  name: string
  desc?: string
  source: QuerySource
  steps: QueryStep[]
  /** null until it is loaded for the first time. */
  load: QueryLoad | null
  refreshOnOpen?: true
  /** Refresh All passes it by. */
  refreshAll?: false
  /** Columns keep their widths when it is refreshed. */
  adjustWidth?: false
  /** Cells lose their formats when it is refreshed. */
  keepFormat?: false
  /** Why the last load failed. */
  error?: string
  /** Rows and error values of the last load. */
  rows?: number
  errors?: number
  /** Tells whether the data are still those of the last load. */
  sum?: number
  /** Entries that were typed beside the last load and for which it had no row any more. */
  lost?: number
  /** Columns that the last refresh did not find in the data any more. */
  gone?: string[]
  /** Time of the last good load, in ISO form. */
  lastRefresh?: string
}

/** What a load leaves on its query, and what means nothing once the query has no table. */
export const LOAD_NOTES = ['rows', 'errors', 'sum', 'lost', 'gone'] as const

/** What is wrong with a source or a step, as a sentence for the user. */
export class QueryError extends Error {
  override name = 'QueryError'
}

/** An identifier for a query or a step. */
export const newId = (): string => `q${Date.now().toString(36)}${Math.floor(Math.random() * 1_000_000).toString(36)}`

const isQuery = (saved: unknown): saved is Query =>
  isRecord(saved) && typeof saved.name === 'string' && isRecord(saved.source)

/** A saved query with all that code relies on, or undefined when it isn't one. */
export function queryRecord(saved: unknown): Query | undefined {
  if (!isQuery(saved)) return undefined
  const { id, steps, load, source, ...query } = copyOf(saved)
  if ('found' in source && !(Array.isArray(source.found) && source.found.every(isRecord))) delete source.found
  if ('beside' in source && typeof source.beside !== 'string') delete source.beside
  return {
    ...query,
    source,
    id: typeof id === 'string' ? id : newId(),
    steps: Array.isArray(steps) ? steps.filter(step => isRecord(step) && typeof step.type === 'string') : [],
    load: isRecord(load) ? load : null,
  }
}
