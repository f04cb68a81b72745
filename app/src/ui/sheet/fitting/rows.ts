// Rows are as high as what stands in them needs, unless their user has set their height. The engine notes every row in
// which something changed, whatever changed it; widths and fonts are compared here. Rows that a step changed get their
// height within it, those that come into view before they are painted, and all others while the window has time.
import { pause } from '../../../engine/core/platform.ts'
import { followSizes } from '../../../engine/snapshot/drawings.ts'
import type { Style } from '../../../engine/types.ts'
import { RowSet } from '../../../engine/workbook/row-set.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { DEFAULT_FONT } from '../grid/fonts.ts'
import type { LayoutRow } from '../grid/layout.ts'
import { largestSize } from '../grid/words.ts'
import { breaksTexts, heightOfLines, RowMeter } from './row-meter.ts'

/** Rows of a step that are fitted at once: enough for all that people see of it. */
const AT_ONCE = 500
/**
 * Milliseconds that fitting takes between frames and keystrokes, and rows that are measured before it looks at the
 * clock.
 */
const SLICE = 12
const FEW = 50
/** In this time the window has painted a change. */
const FRAME = 20
/** Texts of one line may lack this many pixels of the room that they would get. */
const SPARE = 2

// ---- which rows wait ----

/** Widths and fonts for which a sheet's rows were fitted. */
interface FittedFor {
  widths: Map<number, number>
  sizes: readonly number[]
  usual: number
  hidden: readonly number[]
  font: string
  showsFormulas: boolean
}
const fittedFor = new WeakMap<Sheet, FittedFor>()

const conditionsOf = (app: App, { colWidths, defaultColW, hiddenCols }: Sheet): FittedFor => ({
  widths: colWidths,
  sizes: [...colWidths].flat(),
  usual: defaultColW,
  hidden: [...hiddenCols],
  font: DEFAULT_FONT,
  showsFormulas: app.showFormulas,
})

function isAsBefore(app: App, { colWidths, defaultColW, hiddenCols }: Sheet, before: FittedFor): boolean {
  const { sizes, usual, hidden, font, showsFormulas } = before
  if (usual !== defaultColW || font !== DEFAULT_FONT || showsFormulas !== app.showFormulas) return false
  if (hidden.length !== hiddenCols.size || sizes.length !== 2 * colWidths.size) return false
  let i = 0
  for (const [c, width] of colWidths) {
    if (sizes[i] !== c || sizes[i + 1] !== width) return false
    i += 2
  }
  return hidden.every(c => hiddenCols.has(c))
}

/** Has the rows wait in which texts break into lines, in some columns or in all of them. */
function unfitBroken(sheet: Sheet, isChanged: (c: number) => boolean): void {
  sheet.cells.each(cell => {
    if (isChanged(cell.c) && cell.hasInput && breaksTexts(sheet.getStyle(cell.r, cell.c))) sheet.unfit(cell.r)
  })
  for (const { r1, r2, c1, c2 } of sheet.merges) {
    for (let c = c1; r1 === r2 && c <= c2; c++) if (isChanged(c)) sheet.unfit(r1)
  }
}

/**
 * Notes the rows that need another height because columns, or the usual font, are others than when they were fitted.
 */
function compareWidths(app: App, sheet: Sheet): void {
  const before = fittedFor.get(sheet)
  // While a column's border is dragged, its width is only shown.
  if (app.grid.drag?.type === 'resizeCol' || (before && isAsBefore(app, sheet, before))) return
  const now = conditionsOf(app, sheet)
  fittedFor.set(sheet, now)
  // Widths that were put back, or moved, came with the heights that belong to them.
  if (!before || before.widths !== now.widths) return
  if (before.font !== now.font || before.showsFormulas !== now.showsFormulas) {
    unfitBroken(sheet, () => true)
    return
  }
  const widthsBefore = new Map<number, number>()
  for (let i = 0; i < before.sizes.length; i += 2) widthsBefore.set(before.sizes[i]!, before.sizes[i + 1]!)
  const wasHidden = new Set(before.hidden)
  unfitBroken(sheet, c => (wasHidden.has(c) ? 0 : (widthsBefore.get(c) ?? before.usual)) !== sheet.colWidth(c))
}

/**
 * In a workbook that was just opened, only those rows wait that have no height of their own and hold large letters,
 * turned texts or several lines: all others were fitted by who saved it.
 */
export function unfitTallRows(sheet: Sheet): void {
  const { cells, rowHeights, defaultRowH, unfitted } = sheet
  unfitted.clear()
  // Millions of cells have a few formats.
  const known = new Map<Style, boolean>()
  const isTall = (style: Style): boolean => {
    let tall = known.get(style)
    if (tall === undefined) {
      const size = largestSize(style)
      const isLarge = size !== undefined && heightOfLines(1, size) > defaultRowH + SPARE
      known.set(style, (tall = isLarge || breaksTexts(style) || Boolean(style.rotate)))
    }
    return tall
  }
  cells.each(cell => {
    const style = cell.style ?? sheet.layerStyle(cell.r, cell.c)
    if (style) {
      if (!isTall(style)) return
    } else {
      const { value } = cell
      if (typeof value !== 'string' || !value.includes('\n')) return
    }
    if (cell.hasInput && !rowHeights.has(cell.r)) sheet.unfit(cell.r)
  })
}

// ---- fitting them ----

/** Rows that were measured here, maybe before their font was loaded. */
const measured = new WeakMap<Sheet, RowSet>()

/** Gives a row the height that its contents need, unless its user has set one; true when it has another one now. */
function fit(sheet: Sheet, meter: RowMeter, r: number): boolean {
  const { rowHeights, autoRows, defaultRowH } = sheet
  if (rowHeights.has(r) && !autoRows.has(r)) return false
  const height = meter.height(r)
  const known = measured.get(sheet) ?? new RowSet()
  measured.set(sheet, known.has(r) ? known : known.add(r))
  if (height === (rowHeights.get(r) ?? defaultRowH)) return false
  if (height === defaultRowH) {
    rowHeights.delete(r)
    autoRows.delete(r)
  } else {
    rowHeights.set(r, height)
    autoRows.add(r)
  }
  return true
}

/**
 * Fits waiting rows of a set, the first ones first, until there are none or `isEnough` says so. True when any height
 * changed.
 */
function fitWaiting(app: App, sheet: Sheet, rows: RowSet, isEnough: (count: number) => boolean): boolean {
  const { runs } = rows
  if (runs.length === 0) return false
  const waiting = RowSet.ofRuns(runs).keys()
  let isChanged = false
  followSizes(sheet, () => {
    const meter = new RowMeter(app, sheet, runs[0]!, runs.at(-1)! - 1)
    let count = 0
    for (;;) {
      const next: number[] = []
      while (next.length < FEW && !isEnough(count)) {
        const { value, done } = waiting.next()
        if (done) break
        next.push(value)
        count++
      }
      if (next.length === 0) return
      // First, and some at once: a text may be computed only now, and change what stands in other rows.
      const { unfitted } = sheet
      for (const r of next) unfitted.delete(r)
      for (const r of next) isChanged = fit(sheet, meter, r) || isChanged
    }
  })
  if (isChanged && sheet.charts.length + sheet.objects.length > 0) {
    // They lie elsewhere now.
    app.version++
    if (sheet === app.sheet) app.grid.invalidate()
  }
  return isChanged
}

/** Fits waiting rows of a sheet for a few milliseconds. */
function fitSome(app: App, sheet: Sheet): void {
  const end = performance.now() + SLICE
  fitWaiting(app, sheet, sheet.unfitted, count => count > 0 && count % FEW === 0 && performance.now() > end)
}

const busy = new WeakSet<App>()

const operations = {
  /** The rows of some sheets that wait before a change: none, unless there are very many. */
  waitingRows(this: App, sheets: readonly Sheet[]): ReadonlyMap<Sheet, RowSet> {
    for (const sheet of sheets) {
      compareWidths(this, sheet)
      if (sheet.unfitted.size <= AT_ONCE) fitWaiting(this, sheet, sheet.unfitted, () => false)
    }
    return new Map(sheets.map(sheet => [sheet, RowSet.ofRuns(sheet.unfitted.runs)]))
  },
  /** Fits the rows that have come to wait since, the first few hundred of each sheet. */
  fitNewRows(this: App, before: ReadonlyMap<Sheet, RowSet>): void {
    for (const [sheet, waited] of before) {
      compareWidths(this, sheet)
      if (sheet.unfitted.size === 0 || sheet.unfitted.equals(waited)) continue
      fitWaiting(this, sheet, sheet.unfitted.without(waited), count => count >= AT_ONCE)
    }
  },
  /** Fits the rows between two that wait; true when any of them has another height now. */
  fitRows(this: App, sheet: Sheet, r1: number, r2: number): boolean {
    compareWidths(this, sheet)
    if (sheet.unfitted.size === 0) return false
    const rows = new RowSet()
    const { runs } = sheet.unfitted
    for (let i = 0; i < runs.length; i += 2) {
      const [first, last] = [Math.max(r1, runs[i]!), Math.min(r2, runs[i + 1]! - 1)]
      if (first <= last) rows.add(first, last)
    }
    return fitWaiting(this, sheet, rows, () => false)
  },
  /** Fits the rows that are about to be shown; true when they lie elsewhere now. */
  fitShown(this: App, sheet: Sheet, rows: readonly LayoutRow[]): boolean {
    compareWidths(this, sheet)
    if (sheet.unfitted.size === 0) return false
    const shown = new RowSet()
    for (const { r } of rows) if (sheet.unfitted.has(r)) shown.add(r)
    return fitWaiting(this, sheet, shown, () => false)
  },
  /** Measures rows again, because a font was loaded. */
  refitRows(this: App): void {
    for (const sheet of this.wb.sheets) {
      const { runs = [] } = measured.get(sheet) ?? {}
      for (let i = 0; i < runs.length; i += 2) sheet.unfit(runs[i]!, runs[i + 1]! - 1)
      measured.delete(sheet)
    }
  },
  /** Fits all that are left on every sheet. Wait for it before the workbook is written somewhere. */
  async fitAllRows(this: App): Promise<void> {
    const { wb } = this
    for (const sheet of wb.sheets) {
      compareWidths(this, sheet)
      while (sheet.unfitted.size > 0 && this.wb === wb) {
        fitSome(this, sheet)
        await pause()
      }
    }
  },
  /** Fits the rows that are still left, while the window paints and takes keys. */
  fitRest(this: App): void {
    const { wb } = this
    const next = (): Sheet | undefined => [this.sheet, ...wb.sheets].find(({ unfitted }) => unfitted.size > 0)
    if (busy.has(this) || !next()) return
    busy.add(this)
    const goOn = async (): Promise<void> => {
      await new Promise(resolve => setTimeout(resolve, FRAME))
      for (let sheet = next(); sheet && this.wb === wb; sheet = next()) {
        fitSome(this, sheet)
        await pause()
      }
      busy.delete(this)
    }
    void goOn()
  },
}
type RowFitting = typeof operations
declare module '../../app.ts' {
  interface App extends RowFitting {}
}

export function installRowFitting(app: typeof App): void {
  extend(app, operations)
}
