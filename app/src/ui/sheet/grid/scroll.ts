// Scrolling: the scroll bars, the mouse wheel, and bringing a cell into view. The scroll position is a
// row and a column of the sheet; what a wheel turns beyond whole rows waits for the next turn. Only rows and columns
// that are larger than the window are scrolled by parts.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { clamp } from '../../../engine/core/numbers.ts'
import type { Axis } from '../../../engine/parser/index.ts'
import type { Rect } from '../../../engine/types.ts'
import { nextShownRow, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { Grid } from './grid.ts'
import { type GridLayout, SPLIT_BAR } from './layout.ts'
import { intoFirst, linesOf, type ScrollLines, scrollFrozen, scrollTo } from './scrolled.ts'
import { zoomWithWheel } from './wheel-zoom.ts'

/** What the scroll bars span, and what the main pane shows of it. */
interface ScrollExtent {
  /** Numbers of rows and columns. */
  maxR: number
  maxC: number
  /** Unfrozen rows and columns shown, less one. */
  visR: number
  visC: number
}

/** Pixels that a wheel turns for one row, and for one column. */
export const ROW_TURN = 33
export const COL_TURN = 50

/** Rows and columns of a page before the grid has measured how many it shows. */
const USUAL = { row: 20, col: 8 }

/** Shortest thumb of a scroll bar, in pixels. */
const SHORTEST = 24

/** Parts of wheel turns that have not added up to a whole row or column yet. */
const newTurns = () => ({ row: 0, col: 0, splitRow: 0, splitCol: 0 })
const turnsOf = new WeakMap<Grid, ReturnType<typeof newTurns>>()

/** Adds to what is left of earlier turns and takes the whole lines out. */
function wholeLines(grid: Grid, kind: keyof ReturnType<typeof newTurns>, lines: number): number {
  const turns = turnsOf.get(grid) ?? newTurns()
  turnsOf.set(grid, turns)
  const sum = turns[kind] + lines
  // Fractions add up with tiny errors: 33 turns of 100 pixels must make 100 rows.
  const whole = Math.trunc(sum + Math.sign(sum) * 1e-6)
  turns[kind] = sum - whole
  return whole
}

/** First line that must be on top for line `last` to fit wholly into a pane. */
function topFor(
  last: number,
  room: number,
  frozen: number,
  sizeOf: (index: number) => number,
  previous: (i: number) => number,
): number {
  let top = last
  let free = room - sizeOf(last)
  for (let i = previous(last - 1); i >= frozen; i = previous(i - 1)) {
    free -= sizeOf(i)
    if (free < 0) break
    top = i
  }
  return top
}

/** Row that must be on top for a row to be wholly visible; the present one when it is. */
function rowIntoView(grid: Grid, layout: GridLayout, top: number, r: number): number {
  const { sheet } = grid
  const { rows, fr, hdrH, frozenH, splitR, H, z } = layout
  const end = hdrH + frozenH - SPLIT_BAR + 0.5
  if (r < fr || (splitR && rows.some(row => row.split && row.r === r && row.y + row.h <= end))) return top
  if (r < top) return r
  const last = rows.findLast(row => !row.frozen && row.y + row.h <= H)?.r ?? top
  if (r <= last) return top
  return topFor(
    r,
    H - hdrH - frozenH,
    fr,
    i => {
      grid.app.fitRows(sheet, i, i)
      return sheet.rowHeight(i) * z + grid.plPreRow(i)
    },
    i => previousShownRow(sheet, i),
  )
}
function colIntoView(grid: Grid, layout: GridLayout, left: number, c: number): number {
  const { sheet } = grid
  const { cols, fc, hdrW, frozenW, splitC, W, z } = layout
  const end = hdrW + frozenW - SPLIT_BAR + 0.5
  if (c < fc || (splitC && cols.some(col => col.split && col.c === c && col.x + col.w <= end))) return left
  if (c < left) return c
  const last = cols.findLast(col => !col.frozen && col.x + col.w <= W)?.c ?? left
  if (c <= last) return left
  return topFor(
    c,
    W - hdrW - frozenW,
    fc,
    i => sheet.colWidth(i) * z + grid.plPreCol(i),
    i => i,
  )
}

/** The first and the last frozen line that show. */
function frozenOf({ rows, cols }: GridLayout, axis: Axis): { first: number; last: number } {
  const shown = axis === 'row' ? rows.filter(row => row.frozen) : cols.filter(col => col.frozen)
  const lines = shown.map(line => ('r' in line ? line.r : line.c))
  return { first: lines[0] ?? 0, last: lines.at(-1) ?? 0 }
}

/** Scrolls the frozen part so that a line shows, where it hides some. For the others, their titles come back. */
function showFrozenLine(grid: Grid, axis: Axis, line: number): void {
  const layout = grid.computeLayout()
  const { frozen, sizeOf } = linesOf(grid, axis)
  const { first, last } = frozenOf(layout, axis)
  if (line >= frozen) scrollFrozen(grid, axis)
  else if (line < first) scrollFrozen(grid, axis, line)
  else if (line > last) {
    const room = (axis === 'row' ? layout.frozenH : layout.frozenW) / grid.z
    scrollFrozen(
      grid,
      axis,
      topFor(line, room, 0, sizeOf, i => i),
    )
  }
}

/** How far and how long a thumb stands on its track. */
function thumbAt(track: number, visible: number, span: number, first: number): { at: number; length: number } {
  const lines = Math.max(1, span)
  const length = Math.max(SHORTEST, track * Math.min(1, visible / lines))
  return { at: (track - length) * Math.min(1, first / Math.max(1, lines - visible)), length }
}

/** Scrolls to a place counted in rows or columns. Its fraction is a part of a line that is larger than the window. */
function scrollToPlace(grid: Grid, axis: Axis, place: number): void {
  const { room, part, sizeOf, next } = linesOf(grid, axis)
  const line = Math.floor(place)
  const size = sizeOf(line)
  if (size > room) scrollTo(grid, axis, line, Math.round(((place - line) * size) / part) * part)
  else scrollTo(grid, axis, next(Math.round(place)))
}

/** Where a sheet stands, counted in the same way. */
function placeOf(grid: Grid, axis: Axis): number {
  const { first, sizeOf } = linesOf(grid, axis)
  const into = intoFirst(grid, axis)
  return first + (into > 0 ? into / sizeOf(first) : 0)
}

function bindThumb(grid: Grid, axis: Axis): void {
  const isRow = axis === 'row'
  const thumb = isRow ? grid.vthumb : grid.hthumb
  const track = isRow ? grid.vs : grid.hs
  const pointer = (event: MouseEvent): number => (isRow ? event.clientY : event.clientX)
  const offset = (): number => (isRow ? thumb.offsetTop : thumb.offsetLeft)
  const length = (element: HTMLElement): number => (isRow ? element.offsetHeight : element.offsetWidth)

  thumb.addEventListener('mousedown', press => {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    thumb.classList.add('dragging')
    const start = pointer(press)
    const startAt = offset()
    const free = length(track) - length(thumb)
    const { maxR, maxC, visR, visC } = grid.ext ?? grid.scrollExtent()
    const span = isRow ? maxR - visR : maxC - visC
    const move = (event: MouseEvent): void => {
      const part = free > 0 ? clamp(startAt + pointer(event) - start, 0, free) / free : 0
      const { frozen } = linesOf(grid, axis)
      scrollToPlace(grid, axis, frozen + part * Math.max(0, span - frozen))
    }
    const release = (): void => {
      thumb.classList.remove('dragging')
      removeEventListener('mousemove', move)
      removeEventListener('mouseup', release)
    }
    addEventListener('mousemove', move)
    addEventListener('mouseup', release)
  })

  track.addEventListener('mousedown', press => {
    if (press.button !== 0) return
    press.preventDefault()
    const at = pointer(press) - (isRow ? track.getBoundingClientRect().top : track.getBoundingClientRect().left)
    grid.scrollPage(axis, at < offset() ? -1 : 1)
  })
}

/**
 * Where the page before begins: at most this many lines back, and nothing is passed that the window has no room for.
 */
function pageBefore(
  { first, frozen, room, part, sizeOf, previous }: ScrollLines,
  most: number,
): { line: number; into: number; count: number } {
  let line = first
  let left = room
  let count = 0
  for (; count < most && line > frozen; count++) {
    const above = previous(line - 1)
    left -= sizeOf(above)
    if (left < 0 && count > 0) break
    line = above
    // Of one that is larger than the window its end shows first.
    if (left < 0) return { line, into: Math.ceil(-left / part) * part, count: 1 }
  }
  return { line, into: 0, count }
}

const operations = {
  /** Rows and columns that the scroll bars span: a screen beyond cells, view and active cell. */
  scrollExtent(this: Grid): ScrollExtent {
    const { rows, cols } = this.layout ?? this.computeLayout()
    const { view, sheet } = this
    const { active } = this.app.sel
    const used = sheet.usedBounds()
    const visR = Math.max(1, rows.filter(row => !row.frozen && row.h > 0).length - 1)
    const visC = Math.max(1, cols.filter(col => !col.frozen && col.w > 0).length - 1)
    return {
      maxR: Math.min(MAX_ROWS, Math.max(used.r2 + 1, view.top + visR, active.r + 1) + Math.max(20, visR)),
      maxC: Math.min(MAX_COLS, Math.max(used.c2 + 1, view.left + visC, active.c + 1) + Math.max(8, visC)),
      visR,
      visC,
    }
  },

  /** Sizes and places the thumbs; follows every paint. */
  updateScrollbars(this: Grid): void {
    this.ext = this.scrollExtent()
    const { maxR, maxC, visR, visC } = this.ext
    const { rows, cols } = this.frozen
    const down = thumbAt(this.vs.clientHeight, visR, maxR - rows, placeOf(this, 'row') - rows)
    const right = thumbAt(this.hs.clientWidth, visC, maxC - cols, placeOf(this, 'col') - cols)
    // In whole pixels of the display: most steps through a long sheet move nothing, and the page keeps its layout.
    const px = (length: number): string => `${this.painter.pixel(length)}px`
    Object.assign(this.vthumb.style, { top: px(down.at), height: px(down.length) })
    Object.assign(this.hthumb.style, { left: px(right.at), width: px(right.length) })
  },

  /** Makes the scroll bars react to the mouse; once per window. */
  bindScrollbars(this: Grid): void {
    bindThumb(this, 'row')
    bindThumb(this, 'col')
  },

  /** Scrolls the main pane to a row; from a hidden one to the next that shows. */
  setTop(this: Grid, t: number): void {
    const frozen = this.frozen.rows
    const top = clamp(t, frozen, MAX_ROWS - 1)
    scrollTo(this, 'row', top > frozen ? Math.min(nextShownRow(this.sheet, top), MAX_ROWS - 1) : top)
  },
  /** Scrolls the main pane to a column. */
  setLeft(this: Grid, l: number): void {
    scrollTo(this, 'col', clamp(l, this.frozen.cols, MAX_COLS - 1))
  },
  /** Scrolls by visible rows or columns, back when negative; through one that is larger than the window by parts. */
  step(this: Grid, axis: Axis, n: number): void {
    const { first, frozen, last, room, part, sizeOf, next, previous } = linesOf(this, axis)
    let line = first
    let into = intoFirst(this, axis)
    for (let i = 0; i < n && line < last; i++) {
      into = sizeOf(line) > room ? into + part : 0
      if (into > 0 && into < sizeOf(line)) continue
      line = next(line + 1)
      into = 0
    }
    for (let i = 0; i > n && line + into > frozen; i--) {
      if (into > 0) into = Math.max(0, into - part)
      else {
        line = previous(line - 1)
        into = sizeOf(line) > room ? Math.ceil(sizeOf(line) / part - 1) * part : 0
      }
    }
    scrollTo(this, axis, line, into)
  },
  /** Scrolls by about what the window shows. Gives the number of rows or columns: 0 within one that is larger. */
  scrollPage(this: Grid, axis: Axis, direction: 1 | -1): number {
    const { first, frozen, last, room, part, sizeOf, next } = linesOf(this, axis)
    const into = intoFirst(this, axis)
    const size = sizeOf(first)
    const rest = size - room
    if (size > room && (direction > 0 ? into < rest : into > 0)) {
      const most = Math.ceil(rest / part) * part
      scrollTo(this, axis, first, clamp(into + direction * Math.max(part, room - part), 0, most))
      return 0
    }
    const lines = Math.max(1, (axis === 'row' ? this.ext?.visR : this.ext?.visC) ?? USUAL[axis])
    if (direction < 0) {
      const { line, into, count } = pageBefore(linesOf(this, axis), lines)
      scrollTo(this, axis, line, into)
      return line > frozen ? -count : -lines
    }
    let line = first
    for (let i = 0; i < lines && line < last; i++) line = next(line + 1)
    scrollTo(this, axis, line)
    return lines
  },

  /** Whether some of a rectangle shows. */
  isInSight(this: Grid, { r1, c1, r2, c2 }: Rect): boolean {
    const { rows, cols } = this.computeLayout()
    return rows.some(({ r }) => r >= r1 && r <= r2) && cols.some(({ c }) => c >= c1 && c <= c2)
  },
  /** Where a cell lies on the page, as far as the window shows it. */
  placeOnPage(this: Grid, r: number, c: number): DOMRect {
    this.computeLayout()
    const { x, y, w, h } = this.rectOf(r, c, r, c)
    const { left, top, width, height } = this.canvas.getBoundingClientRect()
    return new DOMRect(left + x, top + y, Math.min(w, width - x), Math.min(h, height - y))
  },
  /** Scrolls the least needed so that a cell is wholly visible, and has dialogs and notices step off it. */
  scrollIntoView(this: Grid, r: number, c: number): void {
    const { view } = this
    const layout = this.computeLayout()
    const [top, left] = [rowIntoView(this, layout, view.top, r), colIntoView(this, layout, view.left, c)]
    if (top !== view.top) scrollTo(this, 'row', top)
    if (left !== view.left) scrollTo(this, 'col', left)
    if (layout.hidesFrozen.row) showFrozenLine(this, 'row', r)
    if (layout.hidesFrozen.col) showFrozenLine(this, 'col', c)
    const isFree = (): boolean => this.app.dialogs.uncover(() => this.placeOnPage(r, c))
    while (!this.drag && !isFree() && view.left < c) this.step('col', 1)
    this.invalidate()
  },

  /** Scrolls as the wheel or a touch pad turns, or zooms with Ctrl. */
  onWheel(this: Grid, event: WheelEvent): void {
    event.preventDefault()
    const { sheet, app } = this
    const { deltaX, deltaY } = event
    const inLines = event.deltaMode === WheelEvent.DOM_DELTA_LINE
    const down = inLines ? deltaY : deltaY / ROW_TURN
    if (zoomWithWheel(this, event)) return
    const point = this.pos(event)
    if (this.withPane(this.paneAt(point.x, point.y), () => app.objWheel(point, event))) return

    const sideways = event.shiftKey || Math.abs(deltaX) > Math.abs(deltaY)
    // With Shift some systems already turn the wheel's movement sideways.
    const right = event.shiftKey && deltaY !== 0 ? down : inLines ? deltaX : deltaX / COL_TURN
    const { split } = sheet
    const layout = this.layout ?? this.computeLayout()
    const axis = sideways ? 'col' : 'row'
    // Over the frozen or split-off part.
    const isBeside = sideways ? point.x < layout.hdrW + layout.frozenW : point.y < layout.hdrH + layout.frozenH
    if (split && isBeside && (sideways ? layout.splitC : layout.splitR)) {
      if (sideways) split.left = clamp(split.left + wholeLines(this, 'splitCol', right), 0, MAX_COLS - 1)
      else split.top = clamp(split.top + wholeLines(this, 'splitRow', down), 0, MAX_ROWS - 1)
      this.invalidate()
      return
    }
    const lines = wholeLines(this, axis, sideways ? right : down)
    if (lines === 0) return
    if (isBeside && layout.hidesFrozen[axis]) scrollFrozen(this, axis, frozenOf(layout, axis).first + lines)
    else this.step(axis, lines)
  },
}
export type ScrollOperations = typeof operations
export const scrolling: ScrollOperations = operations
