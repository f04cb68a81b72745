// One worksheet: its cells and everything laid out on it. The workbook performs every edit; the
// sheet tells what is at a position, how it is formatted and how large it is.

import { FilledRows } from '../core/filled-rows.ts'
import { areaOf, KC, KEY, KR, Matrix, RangeRef } from '../core/index.ts'
import type { Chart } from '../drawing/records.ts'
import type { AutoFilter, CellValue, Rect, Style, Table } from '../types.ts'
import { Cell } from './cell.ts'
import { CellMap } from './cell-map.ts'
import { ColumnCache } from './column-cache.ts'
import { type Read, RectIndex } from './dependencies.ts'
import type { KeptSheet } from './kept.ts'
import type { KeptPivot } from './kept-pivots.ts'
import type { Pivot } from './pivot-records.ts'
import type {
  AdvancedFilter,
  AllowRange,
  Background,
  CellNote,
  ConditionalFormat,
  DataTable,
  ForeignRecord,
  ObjectRecord,
  PageBreaks,
  Scenario,
  SheetProtection,
  SheetView,
  SparklineRecord,
  SplitPanes,
  Validation,
} from './records.ts'
import { spilledFormat } from './result-format.ts'
import { NotedRows, RowSet } from './row-set.ts'
import { SpillCells } from './spill-cells.ts'
import { EMPTY_STYLE, internStyle } from './style.ts'
import type { Workbook } from './workbook.ts'

/** Column width and row height of a new sheet in pixels at 100% zoom. */
export const DEFAULT_COL_W = 64
export const DEFAULT_ROW_H = 20

/** More changed columns than this at once have everything forgotten that was read. */
const CACHED_COLUMNS_AT_ONCE = 65

/** Rectangles of so few cells are visited whole, without looking up which of them are filled. */
const FEW_POSITIONS = 10_000

/** The index of filled rows takes in this many changes, and one more for every 50 cells; then it is built again. */
const FEW_CHANGES = 1000

/** Visits the positions of a rectangle row by row; ends early on true. */
function eachOf({ r1, c1, r2, c2 }: Rect, visit: (r: number, c: number) => boolean | undefined): void {
  for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) if (visit(r, c)) return
}

/** Numbers of sheets, shared by all workbooks of a window; a sheet's number never changes. */
let lastUid = 0

/** The next free sheet number. */
export const nextUid = (): number => ++lastUid
/** Keeps a number that a saved sheet brings along from being given out again. */
export function claimUid(uid: number): void {
  lastUid = Math.max(lastUid, uid)
}

export class Sheet {
  readonly wb: Workbook
  name: string
  readonly uid: number

  /** Hyperlink targets by cell key. */
  links = new Map<number, string>()
  /** Stored cells by cell key, in the order they were first stored. */
  cells = new CellMap()
  /** Pixels at 100% zoom, where they differ from the default. */
  colWidths = new Map<number, number>()
  rowHeights = new Map<number, number>()
  hiddenRows = new RowSet()
  /** Rows that people and macros inserted: a list may still pass over them, also when its workbook is opened again. */
  insertedRows = new RowSet()
  hiddenCols = new Set<number>()
  colStyles = new Map<number, Style>()
  rowStyles = new Map<number, Style>()
  merges: Rect[] = []
  freeze = { rows: 0, cols: 0 }
  tabColor: string | null = null
  hidden = false
  showGrid = true
  showHeadings = true
  /** Percent. */
  zoom = 100
  filter: AutoFilter | null = null
  /** Rows that filters hide. `computeFilteredRows` finds them again. */
  filteredRows = new RowSet()
  comments = new Map<number, CellNote>()
  condFormats: ConditionalFormat[] = []
  validations: Validation[] = []
  charts: Chart[] = []
  objects: ObjectRecord[] = []
  sparklines: SparklineRecord[] = []
  tables: Table[] = []
  pivots: Pivot[] = []
  /** Pivot tables of other programs that can't be built again, and the slicers and timelines that only filter those. */
  keptPivots: KeptPivot[] = []
  /** Outline levels 1 to 7. */
  rowLevels = new Map<number, number>()
  colLevels = new Map<number, number>()
  rowCollapsed = new Set<number>()
  colCollapsed = new Set<number>()
  /** Rows that sum up groups stand above them, columns left of them. */
  summaryAbove = false
  summaryLeft = false
  protection: SheetProtection | null = null

  /** What formulas read of this sheet: cells and small rectangles, and large ones. */
  depCells = new RectIndex<Read>()
  bigDeps = new RectIndex<Read>()
  /** Area of each spilled array by its owner's key, and the cells that they cover. */
  spills = new Map<number, Rect>()
  readonly spillCells: SpillCells = new SpillCells()
  /** The last row and column that any spilled array has ever covered. */
  spillReach = { r2: -1, c2: -1 }
  /** Formulas whose array found no room. */
  blockedSpills = new Set<Cell>()

  defaultColW = DEFAULT_COL_W
  defaultRowH = DEFAULT_ROW_H

  /** Name of the sheet in macros. */
  codeName: string | undefined = undefined
  /** Formatting of the whole sheet, below that of columns and rows. */
  allStyle: Style | undefined = undefined
  /** Rows whose height follows their contents. */
  autoRows = new Set<number>()
  /** Columns that were fitted to their contents: they may grow when numbers need more room. */
  autoCols = new Set<number>()
  veryHidden = false
  /** A1 text of the area that selections stay in. */
  scrollArea: string | undefined = undefined
  pageSetup: ForeignRecord | null = null
  view: SheetView | null = null
  printArea: Rect | null = null
  breaks: PageBreaks | null = null
  background: Background | undefined = undefined
  /** What its file had and no feature reads; null for a sheet made here. */
  kept: KeptSheet | null = null
  split: SplitPanes | undefined = undefined
  advFilter: AdvancedFilter | null = null
  solver: ForeignRecord | null = null
  scenarios: Scenario[] = []
  dataTables: DataTable[] = []
  allowRanges: AllowRange[] = []
  /** The selection saved with the sheet, for the window that opens it. */
  savedSel: ForeignRecord | undefined = undefined

  /** Rises whenever a value, format, filter or hidden row of the sheet changes; guards caches. */
  stamp: number
  /** Rises whenever cells may show their values in another format. */
  formatStamp = 0
  private cellsRead: ColumnCache | null = null
  _bounds: Rect | null = null
  private filledRows: FilledRows | null = null
  private readonly changedRows = new NotedRows()

  constructor(wb: Workbook, name: string, uid: number = nextUid()) {
    this.wb = wb
    this.name = name
    this.uid = uid
    this.stamp = ++wb.stamp
  }

  // ---- cells ----

  getCell(r: number, c: number): Cell | undefined {
    return this.cells.at(r, c)
  }

  /** The stored cell, made blank and unstyled when missing; the caller removes it if it stays so. */
  ensureCell(r: number, c: number): Cell {
    let cell = this.cells.at(r, c)
    if (!cell) {
      cell = new Cell(this, r, c)
      this.cells.add(cell)
    }
    return cell
  }

  /** What formulas and the display see at a position: through formulas and spilled arrays. */
  getValue(r: number, c: number): CellValue {
    const cell = this.cells.at(r, c)
    if (cell !== undefined) {
      if (cell.formula !== null) {
        if (cell.dirty) this.wb.computeCell(cell)
        const result = cell.result
        return result instanceof Matrix ? (result.get(0, 0) as CellValue) : result
      }
      if (cell.hasInput) return cell.value
    }
    return this.spillCells.size === 0 ? null : this.spilledValue(r, c)
  }

  private spilledValue(r: number, c: number): CellValue {
    const owner = this.spillCells.ownerAt(r, c)
    if (!owner) return null
    if (owner.dirty) this.wb.computeCell(owner)
    const result = owner.result
    const row = r - owner.r
    const col = c - owner.c
    if (!(result instanceof Matrix) || row >= result.rows || col >= result.cols) return null
    return result.get(row, col) as CellValue
  }

  /** Rows of each column that hold an input or are covered by a spilled array. */
  filled(): FilledRows {
    if (this.filledRows) return this.filledRows
    const index = new FilledRows()
    this.cells.each(cell => {
      if (cell.hasInput) index.set(cell.r, cell.c, true)
    })
    for (const key of this.spillCells.keys()) index.set(KR(key), KC(key), true)
    this.filledRows = index
    return index
  }
  /** Tells the index of filled rows that a position may have become filled or blank. */
  noteFilled(r: number, c: number): void {
    if (!this.filledRows) return
    // Sorting in this many changes costs more than a new index.
    if (this.filledRows.changed > FEW_CHANGES + this.cells.size / 50) {
      this.filledRows = null
      return
    }
    this.filledRows.set(r, c, this.cells.at(r, c)?.hasInput === true || this.spillCells.ownerAt(r, c) !== undefined)
  }
  /** Forgets the index of filled rows, after many positions changed at once. */
  dropFilled(): void {
    this.filledRows = null
  }

  /** The last row and the last column of a rectangle that hold something; null when none does. */
  filledEnd(rect: Rect): { r: number; c: number } | null {
    return this.filled().end(rect)
  }

  /** Visits the positions of a rectangle that may hold something, row by row; ends early on true. */
  eachPosition(rect: Rect, visit: (r: number, c: number) => boolean | undefined): void {
    const area = areaOf(rect)
    if (area <= FEW_POSITIONS && area <= this.cells.size + this.spillCells.size) {
      eachOf(rect, visit)
      return
    }
    // Lists made beforehand: computing a value may store cells and spill areas.
    const columns = this.filled().within(rect)
    const [first] = columns
    if (!first) return
    if (columns.length === 1) {
      for (const r of first.rows) if (visit(r, first.c)) return
      return
    }
    const filled = columns.reduce((sum, { rows }) => sum + rows.length, 0)
    const r2 = columns.reduce((last, { rows }) => Math.max(last, rows.at(-1)!), rect.r1)
    const used = { r1: rect.r1, c1: first.c, r2, c2: columns.at(-1)!.c }
    if (filled > areaOf(used) / 2) eachOf(used, visit)
    else {
      const keys = Float64Array.from(columns.flatMap(({ c, rows }) => rows.map(r => KEY(r, c)))).sort()
      for (const key of keys) if (visit(KR(key), KC(key))) return
    }
  }

  /** Visits the non-blank values of a rectangle row by row; ends early when `visit` returns true. */
  eachValue(rect: Rect, visit: (v: CellValue, r: number, c: number) => boolean | undefined): void {
    this.eachPosition(rect, (r, c) => {
      const v = this.getValue(r, c)
      return v !== null && visit(v, r, c)
    })
  }

  /** The non-blank values of a rectangle as [row, column, value], row by row. */
  iterValues(rect: Rect): [number, number, CellValue][] {
    const out: [number, number, CellValue][] = []
    this.eachValue(rect, (v, r, c) => {
      out.push([r, c, v])
      return undefined
    })
    return out
  }

  /** The rectangle of the stored cells, spilled arrays left out. Empty: ends at -1. */
  private storedBounds(): Rect {
    this._bounds ??= this.cells.around(cell => cell.hasInput || !!cell.style)
    return this._bounds
  }

  /** The used rectangle: every cell with an input or a style, and every spilled array. Empty: ends at -1. */
  usedBounds(): Rect {
    const stored = this.storedBounds()
    let { r2, c2 } = stored
    if (this.spills.size === 0 || (this.spillReach.r2 <= r2 && this.spillReach.c2 <= c2)) return stored
    for (const area of this.spills.values()) {
      if (area.r2 > r2) r2 = area.r2
      if (area.c2 > c2) c2 = area.c2
    }
    return { r1: stored.r1, c1: stored.c1, r2, c2 }
  }
  /** Notes that something showed a change that stamps tell of. */
  noteChange(): void {
    this.stamp = ++this.wb.stamp
  }
  /** Forgets the used rectangle, after cells or styles changed directly. */
  invalidateBounds(): void {
    this._bounds = null
    this.formatStamp++
    this.noteChange()
  }
  /** Widens the used rectangle over a position that came into use. */
  growBounds(r: number, c: number): void {
    this.noteChange()
    const used = this._bounds
    if (!used) return
    if (used.r2 < 0) {
      this._bounds = { r1: r, c1: c, r2: r, c2: c }
      return
    }
    if (r >= used.r1 && r <= used.r2 && c >= used.c1 && c <= used.c2) return
    this._bounds = {
      r1: Math.min(used.r1, r),
      c1: Math.min(used.c1, c),
      r2: Math.max(used.r2, r),
      c2: Math.max(used.c2, c),
    }
  }
  /** Notes that a position went out of use; only at an edge must the rectangle be found again. */
  shrinkBounds(r: number, c: number): void {
    this.noteChange()
    const used = this._bounds
    if (used && (r === used.r1 || r === used.r2 || c === used.c1 || c === used.c2)) this._bounds = null
  }

  // ---- spilled arrays ----

  /** What a spill reference to the cell (A1#) stands for; null when it stands for nothing. */
  spillRange(r: number, c: number): RangeRef | null {
    const cell = this.getCell(r, c)
    if (!cell?.formula) return null
    if (cell.dirty) this.wb.computeCell(cell)
    const area = this.spills.get(cell.key)
    if (area) return new RangeRef(this, area.r1, area.c1, area.r2, area.c2)
    return typeof cell.result === 'object' && cell.result !== null ? null : new RangeRef(this, r, c, r, c)
  }

  /** The formula cell whose spilled array covers a position, its own position included. */
  spillOwnerAt(r: number, c: number): Cell | null {
    return this.spillCells.ownerAt(r, c) ?? null
  }

  // ---- formats and sizes ----

  /** What a cell without formatting of its own shows. */
  layerStyle(r: number, c: number): Style | undefined {
    return this.rowStyles.get(r) ?? this.colStyles.get(c) ?? this.allStyle
  }
  /** The formatting that shows at a position: in an array, numbers without a format of their own have the formula's. */
  getStyle(r: number, c: number): Style {
    const style = this.cells.at(r, c)?.style ?? this.layerStyle(r, c) ?? EMPTY_STYLE
    return this.spillCells.size === 0 || style.numFmt !== undefined ? style : this.spilledStyle(r, c, style)
  }
  private spilledStyle(r: number, c: number, style: Style): Style {
    const owner = this.spillCells.ownerAt(r, c)
    if (!owner || (owner.r === r && owner.c === c)) return style
    const numFmt = spilledFormat(owner, r, c)
    return numFmt === null ? style : (internStyle({ ...style, numFmt }) ?? style)
  }
  /** Pixels at 100% zoom as the column shows; 0 when hidden. */
  colWidth(c: number): number {
    return this.ownColWidth(c) * this.wb.widening
  }
  /** Pixels that the column has when its results show, as they are stored; 0 when hidden. */
  ownColWidth(c: number): number {
    return this.hiddenCols.has(c) ? 0 : (this.colWidths.get(c) ?? this.defaultColW)
  }
  rowHeight(r: number): number {
    return this.isRowHidden(r) ? 0 : (this.rowHeights.get(r) ?? this.defaultRowH)
  }
  /** Notes that rows may need another height, for what stands in them or how it looks. */
  unfit(first: number, last: number = first): void {
    this.changedRows.add(first, last)
  }
  /** Rows that were noted since their height was fitted to them. Windows do that, who have fonts. */
  get unfitted(): RowSet {
    return this.changedRows.rows
  }
  set unfitted(rows: RowSet) {
    this.changedRows.rows = rows
  }
  /** Hidden by hand or by a filter. */
  isRowHidden(r: number): boolean {
    return this.hiddenRows.has(r) || this.filteredRows.has(r)
  }
  isRowFiltered(r: number): boolean {
    return this.filteredRows.has(r)
  }
  /** Whether the cell's formula calls SUBTOTAL or AGGREGATE, which other subtotals leave out. */
  isSubtotalCell(r: number, c: number): boolean {
    const cell = this.getCell(r, c)
    return cell !== undefined && this.wb.subtotalCells.has(cell)
  }
  /** The merged area that contains a position, or null. */
  mergeAt(r: number, c: number): Rect | null {
    for (const m of this.merges) if (r >= m.r1 && r <= m.r2 && c >= m.c1 && c <= m.c2) return m
    return null
  }

  /** Forgets which formulas read this sheet, before all of them are indexed again. */
  forgetReaders(): void {
    this.depCells = new RectIndex()
    this.bigDeps = new RectIndex()
  }

  // ---- what formulas have read ----

  /** Reads cells for formulas that others are likely to follow over the same columns. */
  get cache(): ColumnCache {
    this.cellsRead ??= new ColumnCache(this)
    return this.cellsRead
  }
  /** Forgets what formulas have read of some columns, or only of some of their rows. */
  dropColCache(c1: number, c2: number = c1, r1?: number, r2: number | undefined = r1): void {
    if (!this.cellsRead) return
    if (c2 - c1 >= CACHED_COLUMNS_AT_ONCE) this.cellsRead = null
    else for (let c = c1; c <= c2; c++) this.cellsRead.delete(c, r1, r2)
  }
  /** Forgets what was read of a formula's value, and of the array that it spilled. */
  dropValueCache(cell: Cell): void {
    if (!this.cellsRead) return
    this.dropColCache(cell.c, cell.c, cell.r)
    const area = this.spills.size > 0 ? this.spills.get(cell.key) : undefined
    if (area) this.dropColCache(area.c1, area.c2, area.r1, area.r2)
  }
  dropAllCache(): void {
    this.cellsRead = null
  }
}
