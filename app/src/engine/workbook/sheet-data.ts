// The saved form of one sheet, apart from what its cells hold: layout, rules and the records of
// features. Reading takes what is usable and gives everything else its default.
import { MAX_COLS, MAX_ROWS } from '../core/index.ts'
import { uniqueColumnNames } from '../tables/index.ts'
import type { AutoFilter, CellValue, Criteria, Node, Rect, SortRecord, Style, Table, TableColumn } from '../types.ts'
import { copyOf, isCol, isIndex, isRecord, isRect, isRow, listOf } from './plain-data.ts'
import type {
  AllowRange,
  Background,
  CellNote,
  ChartRecord,
  ConditionalFormat,
  ForeignRecord,
  ObjectRecord,
  PageBreaks,
  PivotRecord,
  SheetProtection,
  SheetView,
  SparklineRecord,
  SplitPanes,
  Validation,
} from './records.ts'
import { RowSet } from './row-set.ts'
import { savedStyle } from './saved-style.ts'
import { DEFAULT_COL_W, DEFAULT_ROW_H, type Sheet } from './sheet.ts'
import { internStyle } from './style.ts'

/**
 * Row, column, input (null for a styled blank cell) and place of the style in the sheet's list, -1
 * without one. File readers may add the value (for a formula its last saved result) and a formula's
 * tree, which then counts in place of the input.
 */
export type CellEntry = [
  r: number,
  c: number,
  input: string | null,
  style: number,
  value?: CellValue | undefined,
  tree?: Node,
]

export interface SheetData {
  name: string
  uid?: number
  codeName?: string
  cells: CellEntry[]
  /** Keys of cells formatted as Text that hold something else, because it was typed before. */
  asTyped?: number[]
  styles?: Style[]
  links?: [key: number, target: string][]
  colWidths?: [c: number, pixels: number][]
  rowHeights?: [r: number, pixels: number][]
  hiddenRows?: number[]
  hiddenCols?: number[]
  colStyles?: [c: number, style: number][]
  rowStyles?: [r: number, style: number][]
  merges?: Rect[]
  freeze?: { rows: number; cols: number }
  tabColor?: string | null
  hidden?: boolean
  veryHidden?: true
  scrollArea?: string
  showGrid?: boolean
  showHeadings?: boolean
  zoom?: number
  filter?: AutoFilter | null
  comments?: [key: number, note: CellNote][]
  condFormats?: ConditionalFormat[]
  validations?: Validation[]
  protection?: SheetProtection | null
  defaultColW?: number
  defaultRowH?: number
  pageSetup?: ForeignRecord | null
  view?: SheetView | null
  allStyle?: Style
  autoRows?: number[]
  printArea?: Rect | null
  breaks?: PageBreaks | null
  tables?: Table[]
  rowLevels?: [r: number, level: number][]
  colLevels?: [c: number, level: number][]
  rowCollapsed?: number[]
  colCollapsed?: number[]
  advFilter?: ForeignRecord
  solver?: ForeignRecord
  scenarios?: ForeignRecord[]
  dataTables?: ForeignRecord[]
  allowRanges?: AllowRange[]
  pivots?: PivotRecord[]
  charts?: ChartRecord[]
  background?: Background
  split?: SplitPanes
  objects?: ObjectRecord[]
  sparklines?: SparklineRecord[]
  /** The window's selection on the sheet. */
  sel?: ForeignRecord
}

/** The distinct styles of a sheet, in the order of their first use. */
export class StyleTable {
  readonly styles: Style[] = []
  private readonly places = new Map<Style, number>()

  place(style: Style | undefined): number {
    if (!style) return -1
    let place = this.places.get(style)
    if (place === undefined) {
      place = this.styles.push(style) - 1
      this.places.set(style, place)
    }
    return place
  }
}

// ---- writing ----

/** A list's copy, or undefined when there is nothing in it. */
const filled = <T>(list: readonly T[]): T[] | undefined => (list.length > 0 ? copyOf([...list]) : undefined)

/** Everything about a sheet but its name and cells; what has no value is undefined. */
export function layoutData(sheet: Sheet, styles: StyleTable): Omit<SheetData, 'name' | 'cells'> {
  const styled = (byIndex: ReadonlyMap<number, Style>): [number, number][] =>
    [...byIndex].map(([i, style]) => [i, styles.place(style)])
  return {
    styles: styles.styles,
    links: [...sheet.links],
    colWidths: [...sheet.colWidths],
    rowHeights: [...sheet.rowHeights],
    hiddenRows: [...sheet.hiddenRows],
    hiddenCols: [...sheet.hiddenCols],
    colStyles: styled(sheet.colStyles),
    rowStyles: styled(sheet.rowStyles),
    merges: copyOf(sheet.merges),
    freeze: { ...sheet.freeze },
    tabColor: sheet.tabColor,
    hidden: sheet.hidden,
    veryHidden: sheet.veryHidden || undefined,
    scrollArea: sheet.scrollArea || undefined,
    showGrid: sheet.showGrid,
    showHeadings: sheet.showHeadings,
    zoom: sheet.zoom,
    filter: copyOf(sheet.filter),
    comments: copyOf([...sheet.comments]),
    condFormats: copyOf(sheet.condFormats),
    validations: copyOf(sheet.validations),
    protection: copyOf(sheet.protection),
    defaultColW: sheet.defaultColW,
    defaultRowH: sheet.defaultRowH,
    pageSetup: copyOf(sheet.pageSetup),
    view: copyOf(sheet.view),
    allStyle: sheet.allStyle,
    autoRows: [...sheet.autoRows],
    printArea: copyOf(sheet.printArea),
    breaks: copyOf(sheet.breaks),
    tables: filled(sheet.tables),
    rowLevels: filled([...sheet.rowLevels]),
    colLevels: filled([...sheet.colLevels]),
    rowCollapsed: filled([...sheet.rowCollapsed]),
    colCollapsed: filled([...sheet.colCollapsed]),
    advFilter: copyOf(sheet.advFilter) ?? undefined,
    solver: copyOf(sheet.solver) ?? undefined,
    scenarios: filled(sheet.scenarios),
    dataTables: filled(sheet.dataTables),
    allowRanges: filled(sheet.allowRanges),
    pivots: filled(sheet.pivots),
    charts: filled(sheet.charts),
    background: copyOf(sheet.background),
    split: sheet.split && (sheet.split.h || sheet.split.w) ? { ...sheet.split } : undefined,
    objects: filled(sheet.objects),
    sparklines: filled(sheet.sparklines),
  }
}

/** Takes the fields without a value out of a record. */
export function withoutGaps<T extends object>(record: T): T {
  for (const [field, value] of Object.entries(record)) if (value === undefined) Reflect.deleteProperty(record, field)
  return record
}

// ---- reading ----

const CELL_KEYS = MAX_ROWS * MAX_COLS

/** The usable [index, value] pairs of a list, as a map. */
function mapOf<T>(data: unknown, limit: number, isUsable: (value: unknown) => value is T): Map<number, T> {
  const map = new Map<number, T>()
  if (!Array.isArray(data)) return map
  for (const pair of data) {
    if (Array.isArray(pair) && isIndex(pair[0], limit) && isUsable(pair[1])) map.set(pair[0], copyOf(pair[1]))
  }
  return map
}
const indexesOf = (data: unknown, limit: number): Set<number> =>
  new Set(Array.isArray(data) ? data.filter(i => isIndex(i, limit)) : [])

const isText = (data: unknown): data is string => typeof data === 'string'
const isCount = (data: unknown): data is number => isIndex(data, Number.MAX_SAFE_INTEGER)
const isSize = (data: unknown): data is number => typeof data === 'number' && Number.isFinite(data) && data >= 0
const isLevel = (data: unknown): data is number => isIndex(data, 8) && data > 0
const isNote = (data: unknown): data is CellNote => isRecord(data) && isText(data.text)

/** A positive size, or the default. */
const sizeOr = (data: unknown, fallback: number): number => (isSize(data) && data > 0 ? data : fallback)
const recordOr = <T>(data: unknown, fallback: T): ForeignRecord | T => (isRecord(data) ? copyOf(data) : fallback)
const count = (data: unknown): number => (isSize(data) ? data : 0)

const isAt = (data: unknown): boolean => isRecord(data) && isRow(data.r) && isCol(data.c)
const isChart = (data: unknown): data is ChartRecord =>
  isRecord(data) && isAt(data.anchor) && Array.isArray(data.series) && data.series.every(isRecord)
const isObject = (data: unknown): data is ObjectRecord =>
  isRecord(data) && isAt(data.anchor) && isText(data.kind) && isListIfAny(data.children)
const isSparkline = (data: unknown): data is SparklineRecord => isAt(data) && isRecord(data) && isRecord(data.src)
const isPivot = (data: unknown): data is PivotRecord => isRecord(data) && isAt(data.anchor) && isRecord(data.src)
const isTextIfAny = (data: unknown): boolean => data === undefined || isText(data)
const isListIfAny = (data: unknown): boolean => data === undefined || (Array.isArray(data) && data.every(isRecord))
const isValidation = (data: unknown): data is Validation =>
  isRecord(data) && isRect(data.range) && isText(data.type) && isTextIfAny(data.formula)
const isAllowRange = (data: unknown): data is AllowRange => isRecord(data) && isRect(data.range)
const isCondFormat = (data: unknown): data is ConditionalFormat =>
  isRecord(data) &&
  isText(data.type) &&
  isTextIfAny(data.formula) &&
  isListIfAny(data.thresholds) &&
  Array.isArray(data.ranges) &&
  data.ranges.some(isRect)

function condFormats(data: unknown): ConditionalFormat[] {
  return listOf(data, isCondFormat).map(rule => {
    const usable = { ...rule, ranges: rule.ranges.filter(isRect) }
    if (rule.style !== undefined) usable.style = copyOf(savedStyle(rule.style))
    return usable
  })
}

/** Filter criteria by column, without those for no column. */
function criteriaOf(data: unknown): Criteria {
  const criteria: Criteria = {}
  if (!isRecord(data)) return criteria
  for (const [c, criterion] of Object.entries(data)) {
    if (isCol(Number(c)) && isRecord(criterion)) criteria[Number(c)] = copyOf(criterion)
  }
  return criteria
}

/** The last sort of a filter, when it is usable. */
const sortOf = (data: unknown): SortRecord | undefined =>
  isRecord(data) && isCol(data.col) && typeof data.dir === 'number'
    ? { ...data, col: data.col, dir: data.dir }
    : undefined

function filterOf(data: unknown): AutoFilter | null {
  if (!isRecord(data) || !isRect(data)) return null
  return { ...copyOf(data), criteria: criteriaOf(data.criteria), sort: sortOf(data.sort) }
}

/** A table's columns, as many as it is wide. */
function columnsOf(data: unknown, width: number): TableColumn[] {
  const saved: unknown[] = Array.isArray(data) ? data.slice(0, width) : []
  const names = uniqueColumnNames(Array.from({ length: width }, (_, i) => nameOf(saved[i])))
  return names.map((name, i) => {
    const column = recordOr(saved[i], null)
    return { ...column, name, total: isText(column?.total) ? column.total : 'none' }
  })
}
const nameOf = (data: unknown): string | null => (isRecord(data) && isText(data.name) ? data.name : null)

function tableOf(data: unknown): Table | null {
  if (!isRecord(data) || !isRect(data) || !isText(data.name)) return null
  return {
    ...copyOf(data),
    name: data.name,
    header: data.header !== false,
    totals: data.totals === true,
    columns: columnsOf(data.columns, data.c2 - data.c1 + 1),
    style: isText(data.style) ? data.style : null,
    bandRows: data.bandRows !== false,
    bandCols: data.bandCols === true,
    firstCol: data.firstCol === true,
    lastCol: data.lastCol === true,
    showFilter: data.showFilter !== false,
    criteria: criteriaOf(data.criteria),
    sort: sortOf(data.sort),
  }
}

function freezeOf(data: unknown): { rows: number; cols: number } {
  if (!isRecord(data)) return { rows: 0, cols: 0 }
  return { rows: isRow(data.rows) ? data.rows : 0, cols: isCol(data.cols) ? data.cols : 0 }
}

function breaksOf(data: unknown): PageBreaks | null {
  if (!isRecord(data)) return null
  return { rows: [...indexesOf(data.rows, MAX_ROWS)], cols: [...indexesOf(data.cols, MAX_COLS)] }
}

function splitOf(data: unknown): SplitPanes | undefined {
  if (!isRecord(data)) return undefined
  const split = { h: count(data.h), w: count(data.w), top: count(data.top), left: count(data.left) }
  return split.h || split.w ? split : undefined
}

/** Gives a new sheet everything of its record but the cells; `styles` is the record's list, read. */
export function loadLayout(sheet: Sheet, data: SheetData, styles: readonly (Style | undefined)[]): void {
  const styled = (pairs: unknown, limit: number): Map<number, Style> => {
    const byIndex = new Map<number, Style>()
    for (const [i, place] of mapOf(pairs, limit, isCount)) {
      const style = styles[place]
      if (style) byIndex.set(i, style)
    }
    return byIndex
  }
  sheet.links = mapOf(data.links, CELL_KEYS, isText)
  if (isText(data.codeName)) sheet.codeName = data.codeName
  sheet.solver = recordOr(data.solver, null)
  sheet.allStyle = internStyle(savedStyle(data.allStyle))
  sheet.autoRows = indexesOf(data.autoRows, MAX_ROWS)
  sheet.savedSel = recordOr(data.sel, undefined)
  sheet.colWidths = mapOf(data.colWidths, MAX_COLS, isSize)
  sheet.rowHeights = mapOf(data.rowHeights, MAX_ROWS, isSize)
  sheet.hiddenRows = new RowSet(indexesOf(data.hiddenRows, MAX_ROWS))
  sheet.hiddenCols = indexesOf(data.hiddenCols, MAX_COLS)
  sheet.colStyles = styled(data.colStyles, MAX_COLS)
  sheet.rowStyles = styled(data.rowStyles, MAX_ROWS)
  sheet.merges = listOf(data.merges, isRect)
  sheet.freeze = freezeOf(data.freeze)
  sheet.tabColor = isText(data.tabColor) ? data.tabColor : null
  sheet.hidden = data.hidden === true
  sheet.veryHidden = data.veryHidden === true
  sheet.scrollArea = isText(data.scrollArea) ? data.scrollArea : undefined
  sheet.showGrid = data.showGrid !== false
  sheet.showHeadings = data.showHeadings !== false
  sheet.zoom = sizeOr(data.zoom, 100)
  sheet.filter = filterOf(data.filter)
  sheet.comments = mapOf(data.comments, CELL_KEYS, isNote)
  sheet.condFormats = condFormats(data.condFormats)
  sheet.validations = listOf(data.validations, isValidation)
  sheet.protection = recordOr(data.protection, null)
  sheet.defaultColW = sizeOr(data.defaultColW, DEFAULT_COL_W)
  sheet.defaultRowH = sizeOr(data.defaultRowH, DEFAULT_ROW_H)
  sheet.pageSetup = recordOr(data.pageSetup, null)
  sheet.view = isRecord(data.view) ? { top: count(data.view.top), left: count(data.view.left) } : null
  sheet.printArea = isRect(data.printArea) ? copyOf(data.printArea) : null
  sheet.breaks = breaksOf(data.breaks)
  sheet.tables = (Array.isArray(data.tables) ? data.tables : []).map(tableOf).filter(table => table !== null)
  sheet.rowLevels = mapOf(data.rowLevels, MAX_ROWS, isLevel)
  sheet.colLevels = mapOf(data.colLevels, MAX_COLS, isLevel)
  sheet.rowCollapsed = indexesOf(data.rowCollapsed, MAX_ROWS)
  sheet.colCollapsed = indexesOf(data.colCollapsed, MAX_COLS)
  sheet.advFilter = recordOr(data.advFilter, null)
  sheet.scenarios = listOf(data.scenarios, isRecord)
  sheet.dataTables = listOf(data.dataTables, isRecord)
  sheet.allowRanges = listOf(data.allowRanges, isAllowRange)
  sheet.pivots = listOf(data.pivots, isPivot)
  sheet.charts = listOf(data.charts, isChart)
  sheet.background = isRecord(data.background) && isText(data.background.src) ? { src: data.background.src } : undefined
  sheet.split = splitOf(data.split)
  sheet.objects = listOf(data.objects, isObject)
  sheet.sparklines = listOf(data.sparklines, isSparkline)
}
