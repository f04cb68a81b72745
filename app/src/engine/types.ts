// The words that every module of the engine shares: what a cell holds, what a formula tree is made
// of, and the records that a sheet keeps beside its cells. Types only, so that modules which need
// each other never import each other for them.

import type { Lambda, Matrix, RangeRef, XLError } from './core/values.ts'
import type { BorderStyle } from './styles/border-lines.ts'
import type { KeptPart } from './workbook/kept.ts'
import type { Sheet } from './workbook/sheet.ts'
import type { Workbook } from './workbook/workbook.ts'

/** What a cell shows to formulas: blank (null), a number, a text, a boolean or an error value. */
export type CellValue = null | number | string | boolean | XLError

/**
 * What travels between formula nodes: cell values, unread references, arrays, functions, and
 * undefined for an omitted argument.
 */
export type Value = CellValue | undefined | RangeRef | Matrix | Lambda

/** A rectangle of cells, first and last row and column, 0-based and inclusive. */
export interface Rect {
  r1: number
  c1: number
  r2: number
  c2: number
}

/** A rectangle on one sheet. */
export interface SheetRect extends Rect {
  sheet: Sheet
}

// ---- formula trees ----

export type BinaryOp = '=' | '<>' | '<' | '>' | '<=' | '>=' | '&' | '+' | '-' | '*' | '/' | '^' | ':'

/** A reference as written: corners in the order typed, each row and column absolute or relative. */
export interface RefNode extends Written {
  t: 'ref'
  /** Sheet name as written; absent for the formula's own sheet. */
  sheet?: string | undefined
  r1: number
  c1: number
  r2: number
  c2: number
  ar1: boolean
  ac1: boolean
  ar2: boolean
  ac2: boolean
  kind: 'cell' | 'range' | 'cols' | 'rows'
  /** The cells it meant are gone: it prints and evaluates as #REF!. */
  deleted?: boolean
}

export type SrefItem = '#All' | '#Data' | '#Headers' | '#Totals' | '#This Row'

/** A reference to parts of a table by name, such as Table1[Sales] or [@Qty]. */
export interface SrefNode extends Written {
  t: 'sref'
  table?: string | undefined
  items: SrefItem[]
  c1?: string | undefined
  c2?: string | undefined
  /** Written without a table name: the table around the formula is meant. */
  implicit?: boolean
  /** All data of a table, written as its name alone: Table1 for Table1[]. */
  isBare?: boolean
  deleted?: boolean
}

export interface NameNode extends Written {
  t: 'name'
  name: string
  sheet?: string | undefined
}

/** What a node keeps of how it was typed. */
interface Written {
  /**
   * Blanks and line breaks before the signs that are the node's own, in their order: before a name and each comma or
   * parenthesis behind it, before an operator. Absent without any. An array constant with blanks has its text second.
   */
  gaps?: readonly string[]
}

/** A formula tree. Trees are values: whatever rewrites one builds a new one. */
export type Node = Written &
  (
    | {
        t: 'num'
        v: number
        /** As typed, when it is beyond the range of numbers. */
        text?: string
      }
    | { t: 'str'; v: string }
    | { t: 'bool'; v: boolean }
    | { t: 'err'; v: string }
    | RefNode
    | SrefNode
    | NameNode
    /** The name in capitals, and its letters as people see them where they are others: those of defined functions. */
    | { t: 'fn'; name: string; label?: string | undefined; args: Node[] }
    | { t: 'call'; fn: Node; args: Node[] }
    | { t: 'empty' }
    /** "plus" changes nothing: people used to begin formulas with it, and files keep it. */
    | { t: 'neg' | 'plus' | 'at' | 'pct' | 'spill' | 'paren'; a: Node }
    | { t: 'bin'; op: BinaryOp; a: Node; b: Node }
    | { t: 'arr'; rows: CellValue[][] }
  )

// ---- evaluation ----

/** LET and LAMBDA variables in force, by lower-case name. */
export type Scope = ReadonlyMap<string, Value>

/** Where a formula is evaluated. Never changed by evaluation: a change works on a copy. */
export interface EvalContext {
  wb: Workbook
  sheet: Sheet
  /** The formula's cell; absent or -1 in contexts that belong to no cell. */
  row?: number | undefined
  col?: number | undefined
  scope?: Scope | undefined
  /** How many rows further down the tree is read than it is written: filled formulas share one. */
  down?: number | undefined
  /** Calls a registered function by name with evaluated arguments, in this context. */
  callByName(name: string, args: Value[]): Value
  nameDepth?: number | undefined
  /** Notes whether an unknown function was called: the formula may have hidden the error. */
  calls?: { isUnknown: boolean } | undefined
}

export type WorksheetFunction = (args: Value[], ctx: EvalContext) => Value
export type LazyFunction = (args: readonly Node[], ctx: EvalContext) => Value

export interface FunctionOptions {
  /** Fewest and most arguments, omitted ones counted. */
  min?: number
  max?: number
  /**
   * An optional argument left empty after its comma, as in MATCH(x,A:A,), is 0 or FALSE to it. Without
   * this it takes its default, like one that was not written.
   */
  emptyIsZero?: boolean
  /** Argument positions applied element by element over arrays and ranges. */
  lift?: 'all' | readonly number[]
  /** It gives one result for each where an argument is several references, as OFFSET and INDIRECT give for arrays. */
  eachReference?: boolean
  /** Formulas with it are computed without any edit of what they read: always, or once a day. */
  volatile?: boolean | 'day'
}

interface FunctionBase extends FunctionOptions {
  /** Upper-case name under which it is registered. */
  name: string
}
export type FunctionEntry =
  (FunctionBase & { lazy?: false; f: WorksheetFunction }) | (FunctionBase & { lazy: true; f: LazyFunction })

/** Computes formula calls of macro functions; undefined when it declines. */
export type UserFunctionHook = (name: string, args: Value[], ctx: EvalContext) => Value

// ---- styles ----

export interface BorderEdge {
  style: BorderStyle
  color?: string
}
export type BorderSide = 't' | 'b' | 'l' | 'r' | 'dd' | 'du'
export type Borders = { readonly [side in BorderSide]?: BorderEdge }

export interface PatternFill {
  type: string
  color?: string | null
}

export interface GradientStop {
  pos: number
  color: string
}
export interface GradientFill {
  type: 'linear' | 'path'
  /** Direction in degrees of a linear gradient: 0 runs to the right, 90 down. */
  degree?: number
  /** Where a path gradient spreads from, as parts of the cell's width and height from its left and top edge. */
  left?: number
  right?: number
  top?: number
  bottom?: number
  stops: readonly GradientStop[]
}

/** Formats of single words in a cell. They belong to one text, and mean nothing beside another. */
export interface WordFormats {
  readonly text: string
  /** Letters in turn: how many, and their font where it isn't the cell's. */
  readonly runs: readonly { readonly n: number; readonly look?: Style }[]
  /** The text as its file has it; empty once it was changed. */
  readonly xml: string
}

/** Formatting of a cell, row, column or sheet; an absent key means the default. Shared and immutable. */
export interface Style {
  readonly numFmt?: string
  readonly font?: string
  /** Points. */
  readonly size?: number
  readonly bold?: boolean
  readonly italic?: boolean
  readonly strike?: boolean
  readonly sup?: boolean
  readonly sub?: boolean
  readonly underline?: 'single' | 'double' | 'singleAccounting' | 'doubleAccounting'
  readonly color?: string
  readonly fill?: string
  readonly pattern?: PatternFill
  readonly gradient?: GradientFill
  readonly borders?: Borders
  readonly hAlign?: 'left' | 'center' | 'right' | 'fill' | 'justify' | 'centerAcross'
  readonly vAlign?: 'top' | 'middle' | 'bottom' | 'justify'
  readonly wrap?: boolean
  readonly shrink?: boolean
  readonly indent?: number
  readonly rotate?: number
  /** false for an unlocked cell; absent means locked. */
  readonly locked?: boolean
  readonly hidden?: boolean
  readonly words?: WordFormats
  /** The file's number of a picture or record that is in the cell, where other programs see an error. */
  readonly rich?: number
  /** Tells formats of a file apart that look alike here. */
  readonly xf?: number
}

/** A change of formatting: null or undefined removes the key, and inside borders the edge. */
export type StylePatch = { readonly [K in keyof Omit<Style, 'borders'>]?: Style[K] | null | undefined } & {
  readonly borders?: { readonly [side in BorderSide]?: BorderEdge | null | undefined | false } | null | undefined
}

// ---- records a sheet keeps ----

export interface CustomCriterion {
  op1: string
  v1: string
  op2?: string | null
  v2?: string | null
  join?: 'and' | 'or'
}

/** What one column of a filter shows; one of the forms is used. */
export interface FilterCriterion {
  /** Display texts to show, and whether blank rows show. */
  values?: string[]
  blanks?: boolean
  /** A fill colour to show; null shows cells without fill. */
  fill?: string | null
  top?: { n: number; percent?: boolean; bottom?: boolean }
  avg?: 'above' | 'below'
  custom?: CustomCriterion
}

export interface SortRecord {
  /** Absolute sheet column. */
  col: number
  /** 1 ascending, -1 descending. */
  dir: number
}

/** Filter criteria by absolute sheet column. */
export type Criteria = Record<number, FilterCriterion>

/** A sheet's AutoFilter: its range with the header row on top. */
export interface AutoFilter extends Rect {
  criteria: Criteria
  sort?: SortRecord | undefined
  /** Columns whose header shows no button. */
  noButton?: number[]
}

export interface TableColumn {
  name: string
  /** Total-row function, "none" without one. */
  total: string
  label?: string | undefined
  /**
   * What a person typed into the total row instead, while that is hidden; a formula follows the cells that it reads.
   */
  ownTotal?: string
  /**
   * The whole column holds one formula. False where only the first record is left of a balance: it begins otherwise than
   * the next ones would go on.
   */
  calc?: boolean | undefined
  /** Formats that other programs give to new cells, as a file has them, by what they are for. */
  dxfs?: { [attribute: string]: string }
}

/** A named rectangle with a header row, unique column names and an optional total row. */
/** The query of a file that fills a table, and by the names of its columns the numbers of the query's fields. */
export interface TableQuery {
  part: KeptPart
  fields: [column: string, field: string | null][]
}

export interface Table extends Rect {
  name: string
  header: boolean
  totals: boolean
  columns: TableColumn[]
  style: string | null
  bandRows: boolean
  bandCols: boolean
  firstCol: boolean
  lastCol: boolean
  showFilter: boolean
  criteria: Criteria
  sort?: SortRecord | undefined
  /** Columns whose header shows no button. */
  noButton?: number[]
  /** What other programs fill it from. */
  query?: TableQuery
  dxfs?: TableColumn['dxfs']
}

/** A rectangle that a chart, sparkline or object reads; without `s` it is on its owner's own sheet. */
export interface SheetRef extends Rect {
  s?: number | null | undefined
  /** Single cells, where the reference is not one rectangle. */
  cells?: [number, number][] | undefined
  /** It ends with the result of the array formula in which it begins, however many rows or columns that has. */
  follows?: 'rows' | 'columns'
  /** The name of the cells: what that stands for is looked up again after every calculation. */
  name?: string
  /** The number of the sheet from which the name is seen. */
  namedOn?: number
}

/** Top-left cell of a chart or object, and the pixels from that cell's corner at 100% zoom. */
export interface Anchor {
  r: number
  c: number
  dx: number
  dy: number
}
