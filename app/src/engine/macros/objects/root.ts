// The root of the object model: the one object that a window makes, and through which macros see its workbook. The
// classes find here what they share: cells, ranges, events, recalculation.
import { ERR } from '../../core/index.ts'
import { syncHeaders } from '../../edit/tables/typing.ts'
import { CellContext, evaluate } from '../../evaluate/index.ts'
import { parse } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { type Reference, resolveText, withoutBook } from '../../workbook/written-references.ts'
import {
  type Deferred,
  type Host,
  type MacroValue,
  type Runtime,
  runHere,
  VbaError,
  type VObject,
} from '../language/index.ts'
import { XApplication } from './application.ts'
import { XWorksheet } from './book/worksheet.ts'
import type { ChangeKind, Env } from './env.ts'
import { resultToMacro } from './function-values.ts'
import { hostOf } from './global-names.ts'
import type { Search } from './range/finding.ts'
import { XRange } from './range/range.ts'
import { RowEdits } from './row-edits.ts'

/** What a macro copied, for the pastes that follow. */
export interface MacroClip {
  readonly sheet: Sheet
  /** The used part of each area. */
  readonly areas: readonly Readonly<Rect>[]
  /** The one area as it was written; null for several. */
  readonly whole: Readonly<Rect> | null
  readonly cut: boolean
}

export class ExcelOM {
  readonly env: Env
  readonly app: XApplication
  /** Something changed since the last recalculation. */
  private calcPending = false
  /**
   * All formulas wait to be computed, each when it is read: rows, columns or cells moved, and nothing was written
   * since.
   */
  private allWait = false
  clip: MacroClip | null = null
  /** Nothing was written since something was copied: inserted cells then bring what was. */
  insertsCopy = false
  /** The last search, for FindNext. */
  find: Search | null = null
  screenUpdating = true
  displayAlerts = true
  enableEvents = true
  /** What a macro put into the status bar; false while that shows the window's own text. */
  statusText: string | false = false

  /** The shape that a macro selected; Selection means it until cells are selected again. */
  selectedShape: VObject | null = null

  /** A function is computed for a cell: it may read the workbook, but not change it. */
  udfMode = false
  /** The cell that asks for that function, as a Range; or the name of the shape that started the macro. */
  caller: XRange | string | null = null
  callerCell: Cell | null = null

  /** What is still to be done when a run ends, whether it failed or not: text that waits is written to its file. */
  readonly atEnd: Set<() => void> = new Set()

  /** Rows that the macro deleted or inserted, which is still to be done. */
  readonly rowEdits: RowEdits = new RowEdits()

  private readonly sheetObjects = new WeakMap<Sheet, XWorksheet>()
  private hostRecord: Host | null = null

  constructor(env: Env) {
    this.env = env
    this.app = new XApplication(this)
  }

  /** What a `VbaProgram` is made with. */
  get host(): Host {
    this.hostRecord ??= hostOf(this)
    return this.hostRecord
  }

  /** Call it before each run of a macro: switches that the last one left are put back. */
  startRun(): void {
    this.screenUpdating = true
    this.displayAlerts = true
    this.enableEvents = true
    this.clip = null
    this.find = null
    this.selectedShape = null
  }
  /**
   * Call it after each run, whether it failed or not: brings results up to date. Raises an error of the macro, after
   * all else is done, when something that the macro wrote doesn't get into its file.
   */
  endRun(): void {
    this.settle()
    this.calcPending = false
    this.wb.recalc()
    const last = [...this.atEnd]
    this.atEnd.clear()
    const failures: unknown[] = []
    for (const finish of last) {
      try {
        finish()
      } catch (failure) {
        failures.push(failure)
      }
    }
    if (failures.length > 0) throw failures[0]
  }

  // ---- objects ----

  get wb(): Workbook {
    return this.env.wb
  }
  get activeSheet(): Sheet {
    return this.env.activeSheet()
  }
  /** The Worksheet object of a sheet; always the same one. */
  sheetObj(sheet: Sheet): XWorksheet {
    let object = this.sheetObjects.get(sheet)
    if (!object) {
      object = new XWorksheet(this, sheet)
      this.sheetObjects.set(sheet, object)
    }
    return object
  }
  /** A Range over rectangles of a sheet; at least one. */
  range(sheet: Sheet, areas: readonly Readonly<Rect>[]): XRange {
    return new XRange(this, sheet, areas)
  }
  cellRange(sheet: Sheet, r: number, c: number): XRange {
    return new XRange(this, sheet, [{ r1: r, c1: c, r2: r, c2: c }])
  }
  get activeCell(): XRange {
    const sheet = this.activeSheet
    const { r, c } = this.env.getSel(sheet).active
    return this.cellRange(sheet, r, c)
  }
  get selection(): XRange {
    const sheet = this.activeSheet
    return this.range(sheet, this.env.getSel(sheet).ranges)
  }
  /** What Selection means: cells, or a shape. */
  get selected(): VObject {
    return this.selectedShape ?? this.selection
  }
  /** The sheet that Range and Cells mean without an object in front. */
  homeSheet(rt: Runtime): Sheet {
    const mod = rt.curMod
    const own = mod?.kind === 'document' ? this.sheetByCodeName(mod.low) : undefined
    return own ?? this.activeSheet
  }
  sheetByCodeName(low: string): Sheet | undefined {
    return this.wb.sheets.find(({ codeName }) => codeName !== undefined && codeName.toLowerCase() === low)
  }
  /** The sheet that an object was made for, as it is now: undo puts another record in its place. */
  living(sheet: Sheet): Sheet {
    const { wb } = this
    if (wb.sheets.includes(sheet)) return sheet
    const now = wb.sheetByUid(sheet.uid)
    if (!now) throw new VbaError(424, 'This sheet was deleted.')
    return now
  }

  // ---- references and formulas ----

  /** A reference or formula as this workbook understands it: macros often name the workbook, too. */
  local(text: string): string {
    return text.includes('[') ? withoutBook(text, this.env.workbookName()) : text
  }
  /** The cells that a text stands for, as a sheet sees it; null when it is no reference. */
  resolve(text: string, sheet: Sheet): Reference | null {
    this.settle()
    return resolveText(this.local(text), sheet)
  }
  /** The range or the value that a text stands for: [A1], Evaluate("SUM(A1:A3)"). */
  evaluate(text: string, rt: Runtime, sheet: Sheet = this.homeSheet(rt)): MacroValue {
    this.settle()
    const formula = this.local(text).trim().replace(/^=/, '')
    const found = resolveText(formula, sheet)
    if (found) return this.range(found.sheet, found.areas)
    let tree: Node
    try {
      tree = parse(`=${formula}`)
    } catch {
      return ERR.NAME
    }
    this.fresh()
    return resultToMacro(this, evaluate(tree, new CellContext(this.wb, sheet, 0, 0)), true)
  }

  // ---- changes ----

  /** Notes a change that results may depend on. `wrote` does it, too. */
  noteChange(): void {
    this.insertsCopy = false
    this.calcPending = true
    this.allWait = false
  }
  /** Tells that cells took other places, whole rows or columns or only some. Return what it returns. */
  moved(sheet: Sheet, rect: Readonly<Rect>, wholeLines: boolean): Deferred | undefined {
    this.env.structureChanged(sheet)
    const events = this.wrote(sheet, rect)
    this.allWait = wholeLines && this.wb.allStale && !events
    return events
  }
  /**
   * Deletes or inserts some rows as soon as it matters; see `RowEdits`. False when that must be now: for event
   * procedures, say, or for what was copied.
   */
  editLater({ sheet, first }: XRange, inserts: boolean): boolean {
    const { env, clip, rowEdits } = this
    if (clip || this.udfMode) return false
    if (this.enableEvents && env.fire('change', { sheet, range: this.range(sheet, [first]) })) return false
    if (!rowEdits.suits(sheet, inserts)) this.settle()
    if (!rowEdits.take(sheet, first, inserts)) return false
    this.insertsCopy = false
    env.structureChanged(sheet)
    env.changed(sheet, first)
    return true
  }
  /** Makes the edits of rows that wait. Call it before anything looks at the workbook while a macro runs. */
  settle(): void {
    if (!this.rowEdits.settle()) return
    this.noteChange()
    this.allWait = this.wb.allStale
  }
  /** Brings results up to date after cells were written. Call it before reading values. */
  fresh(): void {
    this.settle()
    if (!this.calcPending || this.allWait || this.udfMode) return
    const { wb } = this
    if (wb.calcMode === 'manual' && !wb.allStale) return
    this.calcPending = false
    wb.recalc()
  }
  /** The same before one cell is read: one that holds a plain value needs nothing. */
  freshFor(sheet: Sheet, r: number, c: number): void {
    if (!this.calcPending) return
    const cell = sheet.getCell(r, c)
    if (!cell?.hasInput || cell.formula) this.fresh()
  }
  /** Computes whatever waits, also in manual mode. */
  calculate(): void {
    this.settle()
    this.calcPending = false
    this.wb.recalc(true)
  }
  /**
   * Tells that cells were written. Return what it returns: event procedures of the workbook may have to run before the
   * macro goes on.
   */
  wrote(sheet: Sheet, rect: Readonly<Rect>): Deferred | undefined {
    this.noteChange()
    if (sheet.tables.length > 0) this.nameColumns(sheet, rect)
    this.env.changed(sheet, rect)
    if (!this.enableEvents) return undefined
    const handlers = this.env.fire('change', { sheet, range: this.range(sheet, [rect]) })
    if (!handlers) return undefined
    this.fresh()
    return runHere(handlers)
  }
  /** A new heading names the column of its table, and one that is gone is there again. */
  nameColumns(sheet: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): void {
    const isHeading = sheet.tables.some(t => t.header && t.r1 >= r1 && t.r1 <= r2 && t.c1 <= c2 && t.c2 >= c1)
    if (isHeading) this.wb.later(() => syncHeaders(sheet))
  }
  /** Tells of another change, one that runs no events. */
  changed(sheet: Sheet, kind?: ChangeKind): void {
    this.env.changed(sheet, null, kind)
  }
  /** Filters a sheet again, after its criteria changed. */
  refilter(sheet: Sheet): void {
    this.fresh()
    this.env.refilter(sheet)
    this.changed(sheet, 'filter')
  }

  /** Shows a sheet. Return what it returns: event procedures may run. */
  activate(sheet: Sheet): Deferred | undefined {
    const before = this.activeSheet
    if (before === sheet) return undefined
    this.selectedShape = null
    this.env.setActiveSheet(sheet)
    if (!this.enableEvents) return undefined
    const handlers = [this.env.fire('deactivate', { sheet: before }), this.env.fire('activate', { sheet })].filter(
      handler => handler !== null,
    )
    if (handlers.length === 0) return undefined
    this.fresh()
    return runHere(
      (function* () {
        for (const handler of handlers) yield* handler
        return undefined
      })(),
    )
  }

  /** Has the cell that asks for a function computed at every recalculation. */
  markVolatile(): void {
    if (this.udfMode && this.callerCell) this.wb.volatileCells.add(this.callerCell)
  }
}
