// The plain records that features keep on a sheet or workbook. The store moves and saves them; what
// they mean belongs to their features.

import type { Anchor, AutoFilter, Criteria, Rect, SheetRef, Style } from '../types.ts'
import type { XmlMap } from './xml-map-records.ts'

/** A record whose fields only its own feature knows. Carried whole. */
export type ForeignRecord = { [field: string]: unknown }

/** A filter by conditions that stand on the sheet, below copies of the list's headers. */
export interface AdvancedFilter extends Rect {
  crit: Rect | null
  /** Records that repeat an earlier one are hidden, too. */
  unique: boolean
}

/** A named set of values for some cells of a sheet. */
export interface Scenario {
  name: string
  cells: { r: number; c: number; v: number | string | boolean | null }[]
  comment: string
}

/**
 * Values that are tried out in one cell or two, with the results that formulas give for them. The values and formulas
 * are the first row and column of the rectangle, the results are all others.
 */
export interface DataTable extends Rect {
  /**
   * The cell that takes the values of the first row, and the one for those of the first column. Both are null once one
   * of them was deleted: all results are `#REF!` then.
   */
  row: { r: number; c: number } | null
  col: { r: number; c: number } | null
  /** Tells the data tables of a sheet apart; one that was never filled here has none. */
  id?: string
}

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

/** Where a colour scale or data bar begins, has its middle or ends. A value may be a formula. */
export interface ScaleLimit {
  type: 'min' | 'max' | 'num' | 'percent' | 'percentile'
  val?: number | string
}

/** The format that a rule gives to cells. */
export interface RuleStyle extends Style {
  /** Colour of a thin line around each cell. */
  readonly borderColor?: string
}

/** An icon of a set, counted from that of its lowest values. */
export interface ChosenIcon {
  set: string
  idx: number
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
  /** Icons that were chosen one by one, for the lowest values first; null for none. */
  icons?: (ChosenIcon | null)[]
  /**
   * Of colour scales, one for each colour, and of data bars; without them all numbers from the lowest to the highest.
   */
  limits?: ScaleLimit[]
  /** Of averages: how many standard deviations beyond, and whether the limit itself counts. */
  deviations?: number
  equal?: boolean
  reverse?: boolean
  iconOnly?: boolean
  /** Rules below it don't apply to the cells that it hits. */
  stop?: boolean
  /** As its file had it: its format, or what it draws, and what this record said of that then. */
  kept?: { said: string; dxf?: string; xml?: string; newer?: string }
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
  /** How East Asian texts are typed into the cells, which other programs switch to. */
  imeMode?: string
  /** Where the rule stood in its file, which may have said it together with others or several times. */
  element?: number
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
  /** Cells with the day of each value, which other programs place them by. */
  dates?: SheetRef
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

/** A cell that shows a value of another workbook. */
export interface LinkedCell {
  /** Name of its own sheet. */
  sheet: string
  r: number
  c: number
  /** The one cell that its formula is, if it is no more than that. */
  srcSheet: string | null
  ref: string | null
}
/** Another workbook that formulas read. */
export interface LinkRecord {
  /** Path of its file. */
  target: string
  /** By which formulas in files call it: [1]Prices!A1. */
  n?: number
  sheets: string[]
  /** What its cells held when it was last read, as files have it; before that the part of the file knows. */
  values?: string
  cells: LinkedCell[]
  status?: string
}

/** Where a changed value stands since it moved without its whole row, and what would have to be typed there. */
export interface SortedPlace {
  r: number
  c: number
  fromInput: string | null
  toInput: string | null
}

/** A tracked change of one cell. */
export interface TrackedChange {
  sheet: string
  r: number
  c: number
  /** The cell was deleted; where it stood, another one is now. */
  isGone?: boolean
  /** Its value before and after, as people read it; null when it was empty. */
  from: string | null
  to: string | null
  /** What would have to be typed for them; formulas follow their cells. */
  fromInput: string | null
  toInput: string | null
  /** Where its value went with its record; null when that was taken out of the list. */
  now?: SortedPlace | null
  who: string
  /** Milliseconds since 1970. */
  at: number
}

/** The changes that a workbook keeps. */
export interface TrackRecord extends ForeignRecord {
  on?: boolean
  /** Changed cells are marked unless this is false. */
  highlight?: boolean
  /** The oldest first. */
  changes: TrackedChange[]
  /** How long changes are kept; for good unless it is set. */
  days?: number
  /** What keeps tracking from being turned off: a password, or nothing more than the command for it. */
  protect?: ForeignRecord
}

/** How one sheet looks in a custom view. Those in files may lack anything. */
export interface SheetLook extends ForeignRecord {
  uid: number
  name: string
  zoom: number
  view: { top: number; left: number } | null
  sel: { ranges: Rect[]; active: { r: number; c: number }; anchor: { r: number; c: number } } | null
  freeze: { rows: number; cols: number }
  split: SplitPanes | null
  showGrid: boolean
  showHeadings: boolean
  hidden: boolean
  hiddenRows?: number[]
  hiddenCols?: number[]
  filter?: AutoFilter | null
  /** What the filters of tables showed, by the tables' names. */
  tables?: { name: string; criteria: Criteria }[]
  pageSetup?: ForeignRecord | null
  printArea?: Rect | null
}
export interface CustomView extends ForeignRecord {
  name: string
  guid?: string
  active: number
  /** The view brings print settings, and hidden rows, columns and filters, unless these are false. */
  print?: boolean
  hidden?: boolean
  sheets: SheetLook[]
}

/** A named cell style that a person made. */
export interface NamedStyle {
  name: string
  style: Style
}

/** Document properties, and the workbook-wide records that features add to them. */
export interface WorkbookProps extends ForeignRecord {
  title: string
  author: string
  created: string
  watches?: WatchRecord[]
  links?: LinkRecord[]
  track?: TrackRecord
  customViews?: CustomView[]
  customStyles?: NamedStyle[]
  xmlMaps?: XmlMap[]
}
