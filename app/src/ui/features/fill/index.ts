// The fill commands: dragging and double-clicking the fill handle, Fill Down, Right, Up and Left, series, and typing
// what stands in the cell above.

import { MAX_ROWS, numbersFrom, toStr } from '../../../engine/core/index.ts'
import { contains, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { WITHOUT_RECALC } from '../../../engine/edit/blocks/index.ts'
import { type SeriesOptions, seriesLines, writeSeries } from '../../../engine/edit/fill/progression.ts'
import { fillRange } from '../../../engine/edit/fill/write.ts'
import { listAt } from '../../../engine/edit/lists/list.ts'
import { hidesFormula } from '../../../engine/edit/locked.ts'
import { showsData } from '../../../engine/edit/room.ts'
import { typedNumber } from '../../../engine/format/index.ts'
import { isSameDown, print } from '../../../engine/parser/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenColumns } from '../../sheet/fitting/columns.ts'
import { toast } from '../../widgets/index.ts'
import { replacing } from '../../window/hidden-cells.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { cellsIn, cellsOf } from '../../window/undo/index.ts'
import { clearLinks } from '../entry/clear.ts'
import { installAutoSum } from './auto-sum.ts'
import { installFlashFill } from './flash-fill.ts'
import { installJustify } from './justify.ts'

const FILLED_BELOW = 'The cell below is filled. Drag the handle to fill over what is there.'

/** Up to this many of the filled cells tell how wide their columns must be. */
const MOST_SEEN = 500

/** Makes room for the numbers that were filled in. */
function fit(app: App, sheet: Sheet, range: Rect): void {
  const { r1, c1, r2, c2 } = range
  const rows = Math.ceil(MOST_SEEN / (c2 - c1 + 1))
  for (let r = r1; r <= Math.min(r2, r1 + rows - 1); r++) widenColumns(app, sheet, { r1: r, c1, r2: r, c2 })
}

/** Empties what lies below the part of the source that stays. False when refused. */
function shrink(app: App, source: Rect, bottom: number): boolean {
  const { sheet, wb } = app
  const rest = { ...source, r1: bottom + 1 }
  const unseen = unseenRows(sheet)
  const cleared = app.act('Clear', cellsOf(sheet, [rest]), () => {
    for (const { r, c, hasInput } of cellsIn(sheet, rest)) {
      if (hasInput && !unseen.has(r)) wb.setLiteral(sheet, r, c, null, null, WITHOUT_RECALC)
    }
    clearLinks(sheet, rest)
    return true
  })
  if (cleared) app.setSelection({ ...source, r2: bottom })
  return cleared === true
}

type Direction = 'down' | 'up' | 'right' | 'left'

/** The row above or below another one, without hidden ones. */
const rowAbove = (sheet: Sheet, r: number): number => unseenRows(sheet).previousOutside(r - 1)
const rowBelow = (sheet: Sheet, r: number): number => unseenRows(sheet).nextOutside(r + 1)

/** Where a range is filled from, and for a single row or column the neighbour that it takes in. */
const DIRECTIONS: {
  readonly [direction in Direction]: { area: (g: Rect, sheet: Sheet) => Rect; source: (area: Rect) => Rect }
} = {
  down: {
    area: (g, sheet) => ({ ...g, r1: g.r1 === g.r2 ? rowAbove(sheet, g.r1) : rowBelow(sheet, g.r1 - 1) }),
    source: g => ({ ...g, r2: g.r1 }),
  },
  up: {
    area: (g, sheet) => ({ ...g, r2: g.r1 === g.r2 ? rowBelow(sheet, g.r2) : rowAbove(sheet, g.r2 + 1) }),
    source: g => ({ ...g, r1: g.r2 }),
  },
  right: { area: g => (g.c1 === g.c2 ? { ...g, c1: g.c1 - 1 } : g), source: g => ({ ...g, c2: g.c1 }) },
  left: { area: g => (g.c1 === g.c2 ? { ...g, c2: g.c2 + 1 } : g), source: g => ({ ...g, c1: g.c2 }) },
}

/** The first row below a range that shows something in its columns; past the sheet without any. */
function firstFilledBelow(sheet: Sheet, { c1, c2, r2 }: Rect): number {
  const unseen = unseenRows(sheet)
  let first = MAX_ROWS
  for (const { rows } of sheet.filled().within({ r1: r2 + 1, c1, r2: MAX_ROWS - 1, c2 })) {
    first = Math.min(first, rows.find(r => !unseen.has(r)) ?? first)
  }
  return first
}

/**
 * The last row down to which the records below a formula all calculate alike, each from its own row: who has changed
 * the formula on top of them means them, too. Without two of them it is the row of the formula.
 */
function lastCalculated(sheet: Sheet, { r1, c1, r2, c2 }: Rect, most: number): number {
  const columns = numbersFrom(c1, c2)
  if (r1 !== r2 || !columns.every(c => sheet.getCell(r2, c)?.f)) return r2
  const first = rowBelow(sheet, r2)
  const isLikeFirst = (r: number): boolean =>
    columns.every(c => {
      const [known, own] = [sheet.getCell(first, c)?.f, sheet.getCell(r, c)?.f]
      return !!known && !!own && isSameDown(known, own, r - first)
    })
  let last = r2
  for (let r = first; r <= most && isLikeFirst(r); r = rowBelow(sheet, r)) last = r
  return last > first ? last : r2
}

const operations = {
  /**
   * Continues a range of the active sheet through a larger one, or empties what lies outside a smaller one. False when
   * refused.
   */
  fillDrag(this: App, source: Rect, target: Rect & { shrink?: boolean }, ctrl: boolean): unknown {
    if (target.shrink) return shrink(this, source, target.r2)
    const { sheet } = this
    const whole = {
      r1: Math.min(source.r1, target.r1),
      c1: Math.min(source.c1, target.c1),
      r2: Math.max(source.r2, target.r2),
      c2: Math.max(source.c2, target.c2),
    }
    const area = this.clipRange(whole)
    const from = this.clipRange(source)
    const write = (): true => {
      fillRange(sheet, from, area, { ctrl, unseen: unseenRows(sheet) })
      fit(this, sheet, area)
      return true
    }
    const repeat = (): unknown => this.fillDrag(source, target, ctrl)
    return replacing(this, sheet, area, from, () => {
      const done = this.writeRecords('Auto Fill', sheet, area, write, { repeat, isFill: true })
      if (done) this.setSelection(whole, this.sel.active)
      return done === true
    })
  },

  /**
   * Fills the current range down as far as its list goes, also beside a column with gaps, such as one of remarks or
   * of money that came in. Only formulas that a new one replaces are written over, and totals below the list are no
   * part of it. False when refused.
   */
  fillDownDoubleClick(this: App): unknown {
    const { sheet, range } = this
    const last = listAt(sheet, range.r2, range.c1)?.r2 ?? range.r2
    if (last <= range.r2) return undefined
    const filled = firstFilledBelow(sheet, range)
    const replaced = lastCalculated(sheet, range, last)
    const r2 = Math.max(Math.min(last, filled - 1), replaced)
    const done = r2 > range.r2 ? this.fillDrag(range, { ...range, r2 }, false) : undefined
    // Further down the old formula may go on.
    if (r2 === range.r2 || (r2 === replaced && r2 < last && done)) toast(FILLED_BELOW, 6000)
    return done
  },

  /**
   * Copies the first cells of the current range through the rest of it; a single row or column is
   * copied into. False when refused.
   */
  fillDir(this: App, direction: Direction): unknown {
    const { sheet } = this
    const { area, source } = DIRECTIONS[direction]
    const target = area(this.clipRange(this.range), sheet)
    // Without a row that shows it ends before it begins.
    if (!contains(WHOLE_SHEET, target) || target.r1 > target.r2) return undefined
    const write = (): void => {
      fillRange(sheet, source(target), target, { mode: 'copy', unseen: unseenRows(sheet) })
      fit(this, sheet, target)
    }
    return replacing(this, sheet, target, source(target), () => {
      const repeat = (): unknown => this.fillDir(direction)
      const done = this.writeRecords('Fill', sheet, target, write, { repeat, isFill: true })
      if (done) this.tellOthersLeft()
      return done === true
    })
  },

  /** Fills the current range with a series, or goes beyond it to a given value; asks before it replaces data there. */
  fillSeries(this: App, options: SeriesOptions): void {
    const { sheet } = this
    const { rows, type } = options
    const range = this.clipRange(this.range)
    const again = (): void => this.fillSeries(options)
    if (type === 'autofill') {
      const source = rows ? { ...range, c2: range.c1 } : { ...range, r2: range.r1 }
      const change = (): void => {
        fillRange(sheet, source, range, { unseen: unseenRows(sheet) })
        fit(this, sheet, range)
      }
      if (this.act('Fill Series', cellsOf(sheet, [range]), change, again)) this.tellOthersLeft()
      return
    }
    const lines = seriesLines(sheet, range, { ...options, unseen: unseenRows(sheet) })
    if (lines.length === 0) return
    const last = lines.reduce((most, { places }) => Math.max(most, places.at(-1)!), 0)
    const area = rows ? { ...range, c2: last } : { ...range, r2: last }
    const write = (): void => {
      writeSeries(sheet, lines, rows)
      fit(this, sheet, area)
    }
    const fill = (): void => {
      if (this.writeRecords('Fill Series', sheet, area, write, { repeat: again, isFill: true })) this.tellOthersLeft()
    }
    if (!showsData(sheet, area, range)) fill()
    else void this.dialogs.confirm(OCCUPIED).then(agrees => agrees && this.sheet === sheet && fill())
  },

  /** Begins to edit the active cell with the formula of the cell above, or with its value. */
  copyFromAbove(this: App, formula: boolean): void {
    const { sheet, editor } = this
    const { r, c } = this.sel.active
    const from = rowAbove(sheet, r)
    if (from < 0) return
    const value = sheet.getValue(from, c)
    const shown = typeof value === 'number' ? typedNumber(value, sheet.getStyle(from, c).numFmt) : String(toStr(value))
    const above = sheet.getCell(from, c)
    const typed = above?.f ? `=${this.typedReference(print(above.f), { r, c })}` : editor.editText(from, c)
    const isShown = formula && !hidesFormula(sheet, from, c)
    editor.begin({ mode: 'edit', initial: isShown ? typed : shown })
  },
}
type Filling = typeof operations
declare module '../../app.ts' {
  interface App extends Filling {}
}

export function installFilling(app: typeof App): void {
  extend(app, operations)
  installFlashFill(app)
  installAutoSum(app)
  installJustify(app)
}
