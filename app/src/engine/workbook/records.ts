// The plain records that features keep on a sheet or workbook. The store moves and saves them; what
// they mean belongs to their features.
import type { Anchor, Rect, SheetRef, Style } from '../types.ts'

/** A record whose fields only its own feature knows. Carried whole. */
export type ForeignRecord = { [field: string]: unknown }

export interface CellNote extends ForeignRecord {
  text: string
  author: string
}

export interface IconThreshold {
  type: 'percent' | 'percentile' | 'num' | 'formula'
  val: number | string
  /** false makes the limit strict. */
  gte?: boolean
}

/** The format that a rule gives to cells. */
export interface RuleStyle extends Style {
  /** Colour of a thin line around each cell. */
  readonly borderColor?: string
}

/** A conditional-format rule. Relative references count from the first range's top-left cell. */
export interface ConditionalFormat {
  id?: string
  type: string
  ranges: Rect[]
  style?: RuleStyle
  op?: string
  v1?: number | string
  v2?: number | string
  text?: string
  period?: string
  formula?: string
  n?: number
  percent?: boolean
  color?: string
  gradient?: boolean
  colors?: string[]
  set?: string
  thresholds?: IconThreshold[]
  reverse?: boolean
  iconOnly?: boolean
  stop?: boolean
}

/** A data-validation rule over one rectangle. */
export interface Validation {
  range: Rect
  type: string
  op?: string
  v1?: number | string
  v2?: number | string
  source?: string
  formula?: string
  ignoreBlank?: boolean
  inCellDropdown?: boolean
  showInput?: boolean
  inputTitle?: string
  inputMessage?: string
  showError?: boolean
  errorStyle?: 'stop' | 'warning' | 'information'
  errorTitle?: string
  errorMessage?: string
}

export interface ChartSeriesRecord extends ForeignRecord {
  /** A reference, or literal text. */
  name?: SheetRef | { text: string } | null
  cat?: SheetRef | null
  val?: SheetRef | null
}
export interface ChartRecord extends ForeignRecord {
  id: string
  anchor: Anchor
  w: number
  h: number
  hidden?: boolean
  series: ChartSeriesRecord[]
  range?: SheetRef | null
}

/** Where a slicer or timeline filters a table. */
export interface SlicerSource extends ForeignRecord {
  table?: string
  col?: string
}
export interface ObjectRecord extends ForeignRecord {
  id: string
  kind: string
  anchor: Anchor
  children?: ObjectRecord[]
  src?: SlicerSource | string
}
export interface SparklineRecord extends ForeignRecord {
  r: number
  c: number
  src: SheetRef
}

export interface AllowRange extends ForeignRecord {
  range: Rect
}
export type SheetProtection = ForeignRecord
export interface SheetView {
  /** First visible row and column. */
  top: number
  left: number
}
export interface Background {
  src: string
}
export interface PageBreaks {
  rows: number[]
  cols: number[]
}
export interface SplitPanes {
  /** Size of the upper and left panes in pixels at 100%, 0 when that axis is not split. */
  h: number
  w: number
  /** First row and column of those panes. */
  top: number
  left: number
}

/** A cell of the Watch Window. */
export interface WatchRecord extends ForeignRecord {
  s: number
  r: number
  c: number
}

/** Document properties, and the workbook-wide records that features add to them. */
export interface WorkbookProps extends ForeignRecord {
  title: string
  author: string
  created: string
  watches?: WatchRecord[]
}

export interface QueryRecord extends ForeignRecord {
  source?: { kind?: string; item?: { table?: string } & ForeignRecord } & ForeignRecord
  load?: { table?: string } & ForeignRecord
}
