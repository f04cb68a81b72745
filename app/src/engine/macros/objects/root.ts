// The root of the object model: the one object that a window makes, and through which macros see its workbook. It
// hands the language its names and objects, and the classes what they share: cells, ranges, events, recalculation.
import type { Rect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Deferred, Runtime, VObject } from '../language/index.ts'
import { runHere } from '../language/index.ts'
import { XWorksheet } from './book/worksheet.ts'
import type { ChangeKind, Env } from './env.ts'
import { XRange } from './range/range.ts'

/** What a macro copied, for the pastes that follow. */
export interface MacroClip {
  readonly sheet: Sheet
  readonly g: Readonly<Rect>
  readonly cut: boolean
}

export class ExcelOM {
  readonly env: Env
  /** Cells were written since the last recalculation. */
  calcPending = false
  clip: MacroClip | null = null
  screenUpdating = true
  displayAlerts = true
  enableEvents = true
  /** What a macro put into the status bar; false while that shows the window's own text. */
  statusText: string | false = false
  /** A function is computed for a cell: `guard` refuses whatever would change the workbook. */
  udfMode = false
  /** The cell that asks for that function, as a Range; or the name of the shape that started the macro. */
  caller: XRange | string | null = null
  private readonly sheetObjects = new WeakMap<Sheet, XWorksheet>()

  constructor(env: Env) {
    this.env = env
  }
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
  /** The sheet that Range and Cells mean without an object in front. */
  homeSheet(rt: Runtime): Sheet {
    const mod = rt.curMod
    const own = mod?.kind === 'document' ? this.sheetByCodeName(mod.low) : undefined
    return own ?? this.activeSheet
  }
  sheetByCodeName(low: string): Sheet | undefined {
    return this.wb.sheets.find(sheet => sheet.codeName?.toLowerCase() === low)
  }

  /** Brings results up to date after cells were written. Call it before reading values. */
  fresh(): void {
    if (!this.calcPending) return
    this.calcPending = false
    this.wb.recalc()
  }
  /**
   * Tells that cells were written. Return what it returns: event procedures of the workbook may have to run before the
   * macro goes on.
   */
  wrote(sheet: Sheet, rect: Readonly<Rect>): Deferred | undefined {
    this.calcPending = true
    this.env.changed(sheet, rect)
    if (!this.enableEvents || this.udfMode) return undefined
    const handlers = this.env.fire('change', { sheet, range: this.range(sheet, [rect]) })
    if (!handlers) return undefined
    this.fresh()
    return runHere(handlers)
  }
  /** Tells of another change, one that runs no events. */
  changed(sheet: Sheet, kind?: ChangeKind): void {
    this.env.changed(sheet, null, kind)
  }

  /** Objects for New; null for a name that isn't known. */
  newObject(_name: string): VObject | null {
    return null
  }
}
