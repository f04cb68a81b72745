// What is selected and how it moves: cells, whole rows and columns, the step of an arrow key, the jump of
// Ctrl+arrow. Mouse, keyboard, menus and commands all select through these operations.
import { MAX_COLS, MAX_ROWS, parseArea } from '../../../engine/core/index.ts'
import { clamp } from '../../../engine/core/numbers.ts'
import { contains, holdsCell, overlaps, rectBetween, sameRect, WHOLE_SHEET } from '../../../engine/core/rects.ts'
import { besideRecord } from '../../../engine/edit/tables/typing.ts'
import type { Rect } from '../../../engine/types.ts'
import { clipToUsed, currentRegion, dataEdge } from '../../../engine/workbook/region.ts'
import type { CellPos, Selection } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { hiddenCells } from './hidden.ts'
import { maySelect, nextField, openCellFrom } from './open-cells.ts'
import { stepFrom } from './steps.ts'

const LAST_ROW = MAX_ROWS - 1
const LAST_COL = MAX_COLS - 1

const isSingle = ({ r1, c1, r2, c2 }: Rect): boolean => r1 === r2 && c1 === c2

/** A rectangle grown until no merged area of the sheet crosses its edge. */
function expandMerges(sheet: Sheet, rect: Rect): Rect {
  const grown = { ...rect }
  for (let changed = sheet.merges.length > 0; changed; ) {
    changed = false
    for (const m of sheet.merges) {
      if (!overlaps(m, grown) || contains(grown, m)) continue
      grown.r1 = Math.min(grown.r1, m.r1)
      grown.c1 = Math.min(grown.c1, m.c1)
      grown.r2 = Math.max(grown.r2, m.r2)
      grown.c2 = Math.max(grown.c2, m.c2)
      changed = true
    }
  }
  return grown
}

/** The area that selections of a sheet stay in, or null. */
const scrollAreaOf = ({ scrollArea = '' }: Sheet): Rect | null =>
  /^[A-Z\d:]+$/.test(scrollArea) ? parseArea(scrollArea) : null

/**
 * The next visible cell of a range; after the last comes the first. It goes row by row
 * for a sideways step, else column by column. Hidden cells and what a merged area covers are passed over.
 */
function stepInside(sheet: Sheet, range: Rect, from: CellPos, dr: number, dc: number): CellPos {
  const forward = dr + dc > 0
  const step = forward ? 1 : -1
  const shownRow = (r: number): number => (forward ? nextShownRow(sheet, r) : previousShownRow(sheet, r))
  const shownCol = (c: number): number => (forward ? nextShownCol(sheet, c) : previousShownCol(sheet, c))
  const first = { r: shownRow(forward ? range.r1 : range.r2), c: shownCol(forward ? range.c1 : range.c2) }
  if (!holdsCell(range, first.r, first.c)) return from
  let { r, c } = from
  for (let rounds = 0; rounds < 2; ) {
    if (dc !== 0) {
      c = shownCol(c + step)
      if (c < range.c1 || c > range.c2) [r, c] = [shownRow(r + step), first.c]
    } else {
      r = shownRow(r + step)
      if (r < range.r1 || r > range.r2) [r, c] = [first.r, shownCol(c + step)]
    }
    if (!holdsCell(range, r, c)) {
      ;({ r, c } = first)
      rounds++
    }
    const merged = sheet.mergeAt(r, c)
    if (!merged || (merged.r1 === r && merged.c1 === c)) return { r, c }
    if (dr > 0) r = merged.r2
    else if (dc > 0) c = merged.c2
    // Backward, the area's first cell is still to come in its first row or column.
    else if (dr < 0) r = merged.c1 === c ? merged.r1 + 1 : merged.r1
    else c = merged.r1 === r ? merged.c1 + 1 : merged.c1
  }
  return from
}

/** Where a step leaves the active cell: a merged area at its edge, in the column or row in which the keyboard came. */
function edgeOf(sheet: Sheet, { active, lane }: Selection, dr: number, dc: number): CellPos {
  const merged = sheet.mergeAt(active.r, active.c)
  if (!merged) return active
  if (dr !== 0) return { r: dr > 0 ? merged.r2 : merged.r1, c: lane && 'c' in lane ? lane.c : active.c }
  return { r: lane && 'r' in lane ? lane.r : active.r, c: dc > 0 ? merged.c2 : merged.c1 }
}

const DIRECTIONS = new Map<string, readonly [number, number]>([
  ['down', [1, 0]],
  ['up', [-1, 0]],
  ['right', [0, 1]],
  ['left', [0, -1]],
])

/** Makes a range the current one in place of the last. */
function replaceRange(app: App, range: Rect): void {
  app.sel.ranges[app.sel.ranges.length - 1] = range
}

/** Selects a range, or adds it to what is selected. */
function takeRange(app: App, range: Rect, active: CellPos, anchor: CellPos, add: boolean): void {
  app.sel = { ranges: add ? [...app.sel.ranges, range] : [range], active: { ...active }, anchor: { ...anchor } }
}

/** The moving end of the selection, from which the keyboard extends it. */
const movingEnd = ({ cursor, active }: Selection): CellPos => cursor ?? active

/** The range between the active cell and another one. Sideways, whole columns stay whole, and so do rows downward. */
function rangeTo(app: App, to: CellPos): Rect {
  const { sel, range } = app
  const from = movingEnd(sel)
  const between = rectBetween(sel.active, to)
  if (to.r === from.r && app.isWholeCol(range)) return { ...between, r1: 0, r2: LAST_ROW }
  if (to.c === from.c && app.isWholeRow(range)) return { ...between, c1: 0, c2: LAST_COL }
  return between
}

/** Extends the selection by keyboard: its moving end goes to a cell. */
function extendCursor(app: App, to: CellPos, range: Rect): void {
  if (!maySelect(app.sheet, range)) return
  app.sel.cursor = { r: to.r, c: to.c }
  replaceRange(app, range)
  app.grid.scrollIntoView(to.r, to.c)
  app.afterSelect()
}

const operations = {
  /** Whether Enter is moving the active cell: inside a larger selection it goes round in it. */
  enterMoves: false,

  /** A rectangle with its corners in order. */
  normRange(this: App, rect: Rect): Rect {
    return rectBetween({ r: rect.r1, c: rect.c1 }, { r: rect.r2, c: rect.c2 })
  },
  /** A rectangle grown until it cuts no merged area of the active sheet. */
  expandMerges(this: App, rect: Rect): Rect {
    return expandMerges(this.sheet, rect)
  },
  /** Whole rows and columns of the active sheet cut at its used area. */
  clipRange(this: App, rect: Rect): Rect {
    return clipToUsed(this.sheet, rect)
  },
  inSelection(this: App, r: number, c: number): boolean {
    return this.sel.ranges.some(range => holdsCell(range, r, c))
  },

  /** Follows every change of the selection. Selecting cells ends the selection of charts and objects. */
  afterSelect(this: App): void {
    this.selectDrawings([])
    this.grid.invalidate()
    this.refreshUI()
  },
  /** Selects a cell, extends the current range to it, or adds it to the selection. */
  selectCell(this: App, r: number, c: number, extending = false, add = false): void {
    const area = scrollAreaOf(this.sheet) ?? WHOLE_SHEET
    const to = {
      r: clamp(r, area.r1, area.r2),
      c: clamp(c, area.c1, area.c2),
    }
    const range = this.expandMerges(rectBetween(extending ? this.sel.anchor : to, to))
    if (!maySelect(this.sheet, range)) return
    if (extending) {
      replaceRange(this, range)
      this.sel.cursor = to
    } else {
      takeRange(this, range, { r: range.r1, c: range.c1 }, to, add)
    }
    this.afterSelect()
  },
  /** Drags the selection over a cell. The sheet stays: dragging scrolls it at its edge. */
  extendTo(this: App, r: number, c: number): void {
    this.selectCell(r, c, true)
  },
  /** Selects a whole column, extends the selection to it, or adds it. */
  selectCols(this: App, c: number, extending = false, add = false): void {
    const from = extending ? this.sel.anchor.c : c
    const range = { r1: 0, c1: Math.min(from, c), r2: LAST_ROW, c2: Math.max(from, c) }
    if (!maySelect(this.sheet, range)) return
    const top = this.grid.frozen.rows > 0 ? 0 : this.grid.view.top
    const active = { r: Math.min(LAST_ROW, nextShownRow(this.sheet, top)), c }
    if (extending) {
      replaceRange(this, range)
      this.sel.cursor = { r: this.sel.active.r, c }
    } else takeRange(this, range, active, active, add)
    this.afterSelect()
  },
  extendCols(this: App, c: number): void {
    this.selectCols(c, true)
  },
  /** Selects a whole row, extends the selection to it, or adds it. */
  selectRows(this: App, r: number, extending = false, add = false): void {
    const from = extending ? this.sel.anchor.r : r
    const range = { r1: Math.min(from, r), c1: 0, r2: Math.max(from, r), c2: LAST_COL }
    if (!maySelect(this.sheet, range)) return
    const left = this.grid.frozen.cols > 0 ? 0 : this.grid.view.left
    const active = { r, c: Math.min(LAST_COL, nextShownCol(this.sheet, left)) }
    if (extending) {
      replaceRange(this, range)
      this.sel.cursor = { r, c: this.sel.active.c }
    } else takeRange(this, range, active, active, add)
    this.afterSelect()
  },
  extendRows(this: App, r: number): void {
    this.selectRows(r, true)
  },
  /** Selects the block of data around the active cell, and the whole sheet the second time. */
  selectAll(this: App): void {
    const { ranges, active, anchor } = this.sel
    const region = currentRegion(this.sheet, active.r, active.c)
    const isNews = region && !isSingle(region) && !(ranges.length === 1 && sameRect(ranges[0]!, region))
    const range = isNews ? region : { ...WHOLE_SHEET }
    if (!maySelect(this.sheet, range)) return
    takeRange(this, range, active, anchor, false)
    this.afterSelect()
  },
  /** Makes one rectangle the selection; its top-left cell is active unless another is given. */
  setSelection(this: App, rect: Rect, active?: CellPos): void {
    const range = this.normRange(rect)
    const at = active ?? { r: range.r1, c: range.c1 }
    takeRange(this, range, at, at, false)
    this.afterSelect()
  },
  /** The block of filled cells of the active sheet around a cell, however large; null around blank ones. */
  currentRegion(this: App, r: number, c: number): Rect | null {
    return currentRegion(this.sheet, r, c)
  },

  /**
   * Moves the active cell by a step, or extends the selection by it. Tab goes round inside a larger selection, and
   * from record to record in a table.
   */
  moveActive(this: App, dr: number, dc: number, extending = false, tabMode = false): void {
    const { sel, sheet } = this
    // A merged area counts as the one cell that it shows.
    const own = sheet.mergeAt(sel.active.r, sel.active.c)
    const isMulti = sel.ranges.length > 1 || !(isSingle(this.range) || (own && sameRect(own, this.range)))
    if (!extending && isMulti && (tabMode || this.enterMoves)) {
      sel.active = stepInside(sheet, this.range, sel.active, dr, dc)
      this.grid.scrollIntoView(sel.active.r, sel.active.c)
      this.afterSelect()
      return
    }
    if (extending) {
      const to = stepFrom(sheet, movingEnd(sel), dr, dc)
      extendCursor(this, to, this.expandMerges(rangeTo(this, to)))
      return
    }
    const from = edgeOf(sheet, sel, dr, dc)
    const field = tabMode && dc !== 0 ? nextField(sheet, from, dc) : null
    const reached =
      field ?? ((tabMode && dc !== 0 && besideRecord(sheet, sel.active, dc)) || stepFrom(sheet, from, dr, dc))
    const target = sheet.mergeAt(reached.r, reached.c)
    const next = target ? { r: target.r1, c: target.c1 } : reached
    const to = maySelect(sheet, rectBetween(next, next)) ? next : openCellFrom(sheet, next, dr, dc, tabMode)
    if (!to) return
    this.selectCell(to.r, to.c)
    if (to === next && target) this.sel.lane = dr !== 0 ? { c: reached.c } : { r: reached.r }
    this.grid.scrollIntoView(to.r, to.c)
  },
  /** Jumps to the edge of the data in one of the four directions, or extends the selection to it. */
  jumpEdge(this: App, dr: number, dc: number, extending = false): void {
    const { sel } = this
    const from = extending ? movingEnd(sel) : edgeOf(this.sheet, sel, dr, dc)
    const to = dataEdge(this.sheet, from.r, from.c, dr, dc)
    if (!to) return
    if (extending) {
      extendCursor(this, to, rangeTo(this, to))
      return
    }
    this.selectCell(to.r, to.c)
    if (this.sheet.mergeAt(to.r, to.c)) this.sel.lane = dr !== 0 ? { c: to.c } : { r: to.r }
    this.grid.scrollIntoView(to.r, to.c)
  },
  /** Goes to the last cell of the sheet that has something and shows, or extends the selection to the last of all. */
  jumpLast(this: App, extending = false): void {
    const { sheet } = this
    const used = sheet.usedBounds()
    let [r, c] = [Math.max(0, used.r2), Math.max(0, used.c2)]
    if (!extending) {
      // What is typed next must not go into a record that a filter hides.
      r = Math.max(0, previousShownRow(sheet, r))
      c = Math.max(0, previousShownCol(sheet, c))
    }
    this.selectCell(r, c, extending)
    this.grid.scrollIntoView(r, c)
  },
  /** Goes to the first cell from one on that shows, or extends the selection to that one. */
  selectFirst(this: App, r: number, c: number, extending = false): void {
    const { sheet } = this
    if (extending) this.selectCell(r, c, true)
    else this.selectCell(Math.min(LAST_ROW, nextShownRow(sheet, r)), Math.min(LAST_COL, nextShownCol(sheet, c)))
  },
  /** Moves on after Enter as the options say; `up` (Shift) goes the opposite way. */
  moveAfterEnter(this: App, up = false): void {
    if (!this.options.moveAfterEnter && !up) {
      this.afterSelect()
      return
    }
    const [dr, dc] = DIRECTIONS.get(this.options.enterDirection) ?? [1, 0]
    const sign = up ? -1 : 1
    this.enterMoves = true
    try {
      this.moveActive(dr * sign, dc * sign)
    } finally {
      this.enterMoves = false
    }
  },
}
type SelectionOperations = typeof operations
declare module '../../app.ts' {
  interface App extends SelectionOperations {}
}

export function installSelection(app: typeof App): void {
  extend(app, operations)
  extend(app, hiddenCells)
}
