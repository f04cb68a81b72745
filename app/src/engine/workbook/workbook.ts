// The document: its sheets, defined names and document-wide records, and the one place through
// which cell contents change. It never calls the interface; a window that shows it listens for "calc".
import type { XLError } from '../core/index.ts'
import { contextOf } from '../evaluate/index.ts'
import { DEFAULT_THEME, type Theme } from '../styles/themes.ts'
import type {
  CellValue,
  EvalContext,
  Node,
  Rect,
  SheetRect,
  SrefNode,
  Style,
  StylePatch,
  Table,
  UserFunctionHook,
} from '../types.ts'
import { type Cell, formulasOf } from './cell.ts'
import type { Formula } from './formula.ts'
import type { InputOptions } from './input.ts'
import * as input from './input.ts'
import type { KeptBook } from './kept.ts'
import type { KeptModel } from './kept-model.ts'
import type { ChartPivot, KeptCache } from './kept-pivots.ts'
import type { SensitivityLabel } from './labels.ts'
import { markDirtyFrom } from './marking.ts'
import type { DataModel } from './model-record.ts'
import type { DefinedName } from './names.ts'
import * as names from './names.ts'
import type { Overwritten } from './overwritten.ts'
import type { Query } from './query-records.ts'
import * as recalculation from './recalc.ts'
import type { SheetData, WorkbookData } from './record.ts'
import * as record from './record.ts'
import type { ForeignRecord, ObjectRecord, WorkbookProps } from './records.ts'
import { Sheet } from './sheet.ts'
import type { SheetField } from './sheet-fields.ts'
import * as sheets from './sheets.ts'
import type { Entry, LeftCells } from './slices.ts'
import * as slices from './slices.ts'
import { spillsHitBy } from './spill.ts'
import * as structure from './structure.ts'
import type { TableAt } from './table-operations.ts'
import * as tables from './table-operations.ts'
import { resizeTable } from './table-size.ts'

export interface WorkbookEvent {
  type: 'calc'
}

/**
 * What something said before it followed cells or names elsewhere, so that undo can bring it back: a formula, its
 * number format, a name, what a sheet or the workbook keeps, or how a table's column was called that pivot tables and
 * slicers go by.
 */
export type FormulaChange =
  | { uid: number; r: number; c: number; was: Formula }
  | { uid: number; r: number; c: number; numFmt: string | null }
  | { name: string; scope: number | null; tree: Node; formula: string }
  | { uid: number; records: SheetRecords }
  | { props: Partial<WorkbookProps> }
  | { own: Partial<Workbook> }
  | { table: string; column: string; now: string }

/** Some of what a sheet keeps beside its cells. */
export type SheetRecords = { [name in SheetField]?: Sheet[name] }

/** Fewer cells are always followed one by one. */
const MANY_CELLS = 20_000

export class Workbook {
  /** In tab order. */
  sheets: Sheet[] = []
  queries: Query[] = []
  model: DataModel | null = null
  /** Defined names by key, in the order they were first defined. */
  names = new Map<string, DefinedName>()
  calcMode: 'auto' | 'manual' = 'auto'
  iterative = { enabled: false, max: 100, change: 0.001 }
  /** A cell that depends on itself, the one found last; null without any. */
  circular: Cell | null = null
  /** All such cells that were found and not mended since. */
  circles = new Set<Cell>()
  /** Arrays that read the cells they covered: circles, which stay 0 until the next calculation. */
  readonly stoppedArrays = new Set<Cell>()
  props: WorkbookProps = { title: '', author: '', created: new Date().toISOString() }
  /** How carefully the workbook is to be handled, in one word. */
  sensitivity: SensitivityLabel | null = null
  theme: Theme = DEFAULT_THEME
  /** Index of the sheet that was active when the workbook was saved. */
  activeIndex = 0
  /** Parts of the file that it came with, which nothing else keeps; null for a workbook made here. */
  kept: KeptBook | null = null
  /** Records behind pivot tables that go back as they came. */
  pivotCaches: readonly KeptCache[] = []
  chartPivots: readonly ChartPivot[] = []
  /** The data model of another program, as its file has it. */
  keptModel: KeptModel | null = null
  codeName: string | undefined = undefined
  /** The font of cells without a format, where new workbooks are to have another one than usual. */
  ownFont: Pick<Style, 'font' | 'size'> | null = null
  protection: ForeignRecord | null = null
  vba: record.MacroProject | null = null
  /** Computes calls of functions that neither the library nor a name knows. */
  udf: UserFunctionHook | null = null
  calcModeDetail: string | undefined = undefined
  /** Full path of the file, for CELL("filename"); the window fills it in. */
  filePath = ''
  /** What a file of another program lost on the way in, a sentence each. */
  importWarnings: readonly string[] = []
  /** What else opening says about such a file: what was changed or can't be used here, but is not lost. */
  importRemarks: readonly string[] = []
  /** The errors behind these sentences, for developers. */
  importFailures: readonly unknown[] = []
  /** The file that it was read from is damaged: saving must not replace it. */
  isDamaged = false

  /** How much wider than their own width columns show: formulas need more room than their results. */
  widening = 1
  /** Edits wait here for a recalculation because calculation is manual. */
  needsCalc = false
  /** While it is a list, formulas and charts rewritten by renaming or moving cells are noted in it. */
  journal: FormulaChange[] | null = null
  /** While it is there, what cells held before they are written to is noted in it. */
  overwritten: Overwritten | null = null

  /** Rises whenever a value, format, filter or hidden row of any sheet changes; guards caches. */
  stamp = 0

  /** @internal Working state of recalculation: areas whose readers must be computed, and the rest. */
  pendingRects: SheetRect[] = []
  pendingRectsManual: SheetRect[] = []
  _extraDirty = new Set<Cell>()
  /** Rows or columns moved: every formula must be computed, in a batch at its end. */
  allStale = false
  /** And indexed again before the index is read. */
  indexStale = false
  depth = 0
  /** Edited cells are noted by the code that edits them. */
  isNoted = false
  /** Formulas that the last entries have left for later. */
  left: LeftCells | null = null
  /** The entry that is under way while they stay left. */
  entering: Entry | null = null
  /** The recalculation of the edit that is under way may leave formulas for later. */
  mayLeave = false
  /** While it is a list, every formula that has been computed is noted in it: after those that it reads. */
  computed: Cell[] | null = null
  /** Formulas that are watched: each leaves when it is computed again, also when its result stays the same. */
  settled: WeakSet<Cell> | null = null
  /**
   * Formulas that can't be worked out and kept their results although cells changed that they read; null while
   * everything is computed, whatever changed.
   */
  outdated: Set<Cell> | null = null
  batchDepth = 0
  calcDay = 0
  indexOrder = 0
  /** That order when all formulas were last indexed at once. */
  indexedSince = 0
  /** Formulas that are computed without an edit, refer to tables, call SUBTOTAL, or call unknown functions. */
  volatileCells = new Set<Cell>()
  srefCells = new Set<Cell>()
  subtotalCells = new Set<Cell>()
  unknownCallCells = new Set<Cell>()
  private listeners = new Set<(event: WorkbookEvent) => void>()

  constructor() {
    this.sheets.push(new Sheet(this, 'Sheet1'))
  }

  /**
   * Whether formulas may go on from the results that they have: circles, and those that need more of
   * another workbook than is known.
   */
  get goesOnFromResults(): boolean {
    return this.iterative.enabled || (this.props.links?.length ?? 0) > 0
  }

  // ---- events ----

  /** Adds a listener; returns a function that removes it again. */
  onChange(listener: (event: WorkbookEvent) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
  emit(event: WorkbookEvent): void {
    for (const listener of [...this.listeners]) listener(event)
  }

  // ---- sheets ----

  /** A sheet by its name in any letter case; a sheet is returned as it is. */
  getSheet(name: string | Sheet): Sheet | null {
    if (typeof name !== 'string') return name
    for (const sheet of this.sheets) if (sheet.name === name) return sheet
    const key = name.toLowerCase()
    return this.sheets.find(sheet => sheet.name.toLowerCase() === key) ?? null
  }
  sheetByUid(uid: number): Sheet | null {
    return this.sheets.find(sheet => sheet.uid === uid) ?? null
  }
  uniqueSheetName(): string {
    return sheets.uniqueSheetName(this)
  }
  /** Adds an empty sheet; throws when the name is taken. */
  addSheet(name?: string, index: number = this.sheets.length): Sheet {
    return sheets.addSheet(this, name, index)
  }
  /** Adds several empty sheets side by side. */
  addSheets(count: number, index: number): Sheet[] {
    return sheets.addSheets(this, count, index)
  }
  /** The message that says why a sheet cannot have a name, or null. */
  validSheetName(name: string): string | null {
    return sheets.validSheetName(name)
  }
  /** Renames a sheet, and with it every reference; throws a message for the user. */
  renameSheet(sheet: Sheet, newName: string): void {
    sheets.renameSheet(this, sheet, newName)
  }
  deleteSheet(sheet: Sheet): void {
    sheets.deleteSheet(this, sheet)
  }
  moveSheet(sheet: Sheet, index: number): void {
    sheets.moveSheet(this, sheet, index)
  }
  copySheet(sheet: Sheet, index: number = this.sheets.indexOf(sheet) + 1): Sheet {
    return this.copySheets([sheet], index)[0]!
  }
  /** Copies of sheets that go together: what one reads of another, its copy reads of the other's copy. */
  copySheets(originals: readonly Sheet[], index: number): Sheet[] {
    return sheets.copySheets(this, originals, index)
  }
  /** Restores a sheet from its record under the same uid; null when no sheet has it. */
  replaceSheet(uid: number, data: SheetData): Sheet | null {
    return sheets.replaceSheet(this, uid, data)
  }

  // ---- defined names ----

  getName(name: string, sheet?: Sheet | null): DefinedName | null {
    return names.getName(this, name, sheet)
  }
  defineName(name: string, formula: string, scopeSheet: Sheet | null = null, comment = ''): void {
    names.defineName(this, name, formula, scopeSheet, comment)
  }
  deleteName(name: string, scopeSheet: Sheet | null = null): void {
    names.deleteName(this, name, scopeSheet)
  }

  // ---- cells ----

  /** Calls fn for every formula cell, sheets in tab order; fn may store and remove cells. */
  forEachFormula(fn: (cell: Cell) => void): void {
    for (const sheet of [...this.sheets]) formulasOf([sheet]).forEach(fn)
  }
  ctxFor(cell: Cell): EvalContext {
    return contextOf(cell)
  }
  /** Stores what a person typed; throws the parser's error and changes nothing when a formula has a mistake. */
  setInput(
    sheet: Sheet,
    r: number,
    c: number,
    text: string | number | boolean | XLError | null | undefined,
    options?: InputOptions,
  ): Cell {
    return input.setInput(this, sheet, r, c, text, options)
  }
  /** Stores a literal whose input text and value are both known. */
  setLiteral(sheet: Sheet, r: number, c: number, text: string | null, value: CellValue, options?: InputOptions): Cell {
    return input.setLiteral(this, sheet, r, c, text, value, options)
  }
  /** Stores a formula that is already parsed. */
  setFormulaAst(sheet: Sheet, r: number, c: number, tree: Node, options?: InputOptions): Cell {
    return input.setFormulaAst(this, sheet, r, c, tree, options)
  }
  /** Stores exactly this value, whatever typing its text would give. */
  setValue(sheet: Sheet, r: number, c: number, value: CellValue | undefined, options?: InputOptions): Cell {
    return input.setValue(this, sheet, r, c, value, options)
  }
  setStyle(sheet: Sheet, r: number, c: number, patch: StylePatch): void {
    input.setStyle(sheet, r, c, patch)
  }
  setStyleObj(sheet: Sheet, r: number, c: number, style: Style | null | undefined): void {
    input.setStyleObj(sheet, r, c, style)
  }
  /**
   * Gives a formula cell another tree because what it refers to moved or changed its name, or a formula that it shares
   * with other cells.
   */
  rewriteFormula(cell: Cell, tree: Node | Formula): void {
    if (this.journal && cell.formula)
      this.journal.push({ uid: cell.sheet.uid, r: cell.r, c: cell.c, was: cell.formula })
    if (this.indexStale) input.setTree(cell, tree)
    else input.storeTree(this, cell, tree)
  }

  // ---- calculation ----

  /** Notes an edited rectangle for the next recalculation. */
  _changed(sheet: Sheet, r1: number, c1: number, r2: number, c2: number): void {
    if (this.allStale || this.isNoted) return
    const area = { sheet, r1, c1, r2, c2 }
    const last = this.batchDepth > 0 ? this.pendingRects[this.pendingRects.length - 1] : undefined
    // Cells written one below the other are one edited rectangle.
    const below = last?.sheet === sheet && last.c1 === c1 && last.c2 === c2 && last.r2 + 1 === r1
    if (last && below) last.r2 = r2
    else this.pendingRects.push(area)
    for (const owner of spillsHitBy(sheet, area)) this.pendingDirty(owner)
  }
  /** Runs edits of many cells that all lie in some rectangles of a sheet: these are noted, not each cell. */
  changeWithin<T>(sheet: Sheet, rects: readonly Readonly<Rect>[], edit: () => T): T {
    const before = this.isNoted
    this.isNoted = true
    try {
      return edit()
    } finally {
      this.isNoted = before
      for (const { r1, c1, r2, c2 } of rects) this._changed(sheet, r1, c1, r2, c2)
    }
  }
  /** Has a formula computed at the next recalculation. */
  pendingDirty(cell: Cell): void {
    if (!this.allStale) this._extraDirty.add(cell)
  }
  _markDirtyFrom(rects: readonly SheetRect[]): Cell[] {
    return markDirtyFrom(rects).toArray()
  }
  /** Brings formulas up to date after edits; `force` also in manual mode. */
  recalc(force = false): void {
    slices.finishLeft(this)
    recalculation.recalc(this, force)
  }
  /**
   * Has every result hold for all edits so far, also in the middle of a batch. Call it before you read or save results
   * as a whole: a calculation may leave some of them for later. In manual mode old results stay as
   * they are, unless `force` is set.
   */
  finishResults(force = false): void {
    slices.finishLeft(this)
    recalculation.finishResults(this, force)
  }
  /** Computes every formula; with `hasResults` all but those that were loaded with a result that still holds. */
  fullRecalc(hasResults = false): void {
    slices.finishLeft(this)
    recalculation.fullRecalc(this, hasResults)
  }
  /**
   * Runs an edit that people wait for: where very many formulas depend on it, these are left for later, and each is
   * computed when it is read. Call `continueResults` from time to time until it returns true.
   */
  soon<T>(edit: () => T): T {
    const before = this.mayLeave
    this.mayLeave = true
    try {
      return edit()
    } finally {
      this.mayLeave = before
    }
  }
  /**
   * The same for an edit that only gives one cell a literal, as typing does. It doesn't wait for what earlier ones have
   * left, either.
   */
  enter<T>(sheet: Sheet, r: number, c: number, edit: () => T): T {
    return this.soon(() => slices.enter(this, sheet, r, c, edit))
  }
  /**
   * Call it inside `soon`, right before a batch that changes cells without reading results, such as undo: it needn't
   * wait for what earlier edits have left then. False where it does; the batch waits by itself.
   */
  makeWay(): boolean {
    return slices.makeWay(this)
  }
  /** Computes formulas that were left for later, for about this many milliseconds. True when none is left. */
  continueResults(milliseconds: number): boolean {
    return slices.continueResults(this, milliseconds)
  }
  computeCell(cell: Cell): void {
    recalculation.computeCell(this, cell)
  }
  /**
   * Runs edits of about this many cells in a batch. Where they are much of the workbook, everything is computed
   * once afterwards: that is quicker than to follow each edit.
   */
  writeMany<T>(cells: number, write: () => T): T {
    return this.batch(() => {
      const formulas = this.indexOrder - this.indexedSince
      const isOrdinary = this.calcMode === 'auto' && !this.iterative.enabled && this.circles.size === 0
      if (isOrdinary && cells > MANY_CELLS && cells > formulas / 4) {
        this.allStale = true
        // Otherwise each cell would be looked for in them.
        for (const sheet of this.sheets) sheet.dropAllCache()
      }
      return write()
    })
  }
  /** Runs many edits with one recalculation at the end, also when one of them fails. */
  batch<T>(fn: () => T): T {
    slices.finishLeft(this)
    this.batchDepth++
    try {
      return fn()
    } finally {
      this.batchDepth--
      if (this.batchDepth === 0) this.recalc()
    }
  }
  /** Runs edits without a recalculation after them: call `recalc` before you read results. */
  later<T>(fn: () => T): T {
    slices.finishLeft(this)
    this.batchDepth++
    try {
      return fn()
    } finally {
      this.batchDepth--
    }
  }
  /** Queues the subtotals that leave out hidden rows, after rows of a sheet were hidden or shown. */
  rowsHiddenChanged(sheet: Sheet): void {
    sheet.noteChange()
    sheet.cache.dropPartial()
    for (const cell of this.subtotalCells) {
      if (cell.formula?.index?.readsFrom(sheet)) this.pendingDirty(cell)
    }
  }

  // ---- tables ----

  allTables(): TableAt[] {
    return tables.allTables(this)
  }
  getTable(name: string): TableAt | null {
    return tables.getTable(this, name)
  }
  tableAt(sheet: Sheet, r: number, c: number): Table | null {
    return tables.tableAt(sheet, r, c)
  }
  uniqueTableName(base = 'Table'): string {
    return tables.uniqueTableName(this, base)
  }
  /** Has formulas that refer to tables follow a change of size, name or columns. */
  tablesChanged(): void {
    tables.tablesChanged(this)
  }
  addTable(sheet: Sheet, rect: Rect, options: { name?: string; style?: string | null } = {}): Table {
    return tables.addTable(this, sheet, rect, options)
  }
  renameTable(table: Table, newName: string): void {
    tables.renameTable(this, table, newName)
  }
  renameTableColumn(table: Table, index: number, newName: string): void {
    tables.renameTableColumn(this, table, index, newName)
  }
  resizeTable(sheet: Sheet, table: Table, rect: Rect): void {
    resizeTable(this, sheet, table, rect)
  }
  /** Turns a table back into plain cells; formulas keep their cells. */
  removeTable(sheet: Sheet, table: Table): void {
    tables.removeTable(this, sheet, table)
  }

  /** Passes every structured reference of formulas (with their cell) and names (with null) through fn. */
  rewriteSrefs(fn: (sref: SrefNode, cell: Cell | null) => Node): void {
    tables.rewriteSrefs(this, fn)
  }
  /** Calls fn for every slicer and timeline, those inside groups included. */
  forEachSlicer(fn: (slicer: ObjectRecord) => void): void {
    tables.forEachSlicer(this, fn)
  }

  // ---- rows and columns ----

  insertRows(sheet: Sheet, at: number, count: number): void {
    structure.insertRows(this, sheet, at, count)
  }
  deleteRows(sheet: Sheet, at: number, count: number): void {
    structure.deleteRows(this, sheet, at, count)
  }
  /** Inserts a row above each of these, at about the cost of one; a row listed twice gets two. */
  insertRowsAbove(sheet: Sheet, rows: readonly number[]): void {
    structure.insertRowsAbove(this, sheet, rows)
  }
  /** Deletes all of these rows, at about the cost of one. */
  deleteEachRow(sheet: Sheet, rows: readonly number[]): void {
    structure.deleteEachRow(this, sheet, rows)
  }
  insertCols(sheet: Sheet, at: number, count: number): void {
    structure.insertCols(this, sheet, at, count)
  }
  deleteCols(sheet: Sheet, at: number, count: number): void {
    structure.deleteCols(this, sheet, at, count)
  }

  // ---- saved record ----

  serializeSheet(sheet: Sheet): SheetData {
    return record.serializeSheet(sheet)
  }
  serialize(): WorkbookData {
    return record.serialize(this)
  }
  /** Adds a sheet from its record; the caller recalculates. */
  loadSheet(data: SheetData, index: number = this.sheets.length): Sheet {
    return record.loadSheet(this, data, index)
  }
  /** A new workbook from a saved record, calculated. */
  static deserialize(data: WorkbookData): Workbook {
    return record.deserialize(data)
  }
}
