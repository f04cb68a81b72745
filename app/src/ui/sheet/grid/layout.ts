// Where everything lies on the canvas. The layout lists only the rows and columns that reach the
// canvas; positions are in pixels of the page at the sheet's zoom, not rounded.
//
// A sheet scrolls by whole rows and columns. Two things need more than that: a row that is higher than the window is
// scrolled by parts, and frozen rows that would fill the window show only some of them.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { Axis } from '../../../engine/parser/index.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownCol, nextShownRow, previousShownCol, previousShownRow } from '../../../engine/workbook/shown.ts'
import type { Box } from './drag.ts'

export interface LayoutRow {
  r: number
  /** Top edge; above the pane when the first row is scrolled by a part of it. */
  y: number
  /** 0 when hidden. Of a long run of hidden rows only the first ones and the last are listed. */
  h: number
  /** A frozen row, or one of the upper pane of a split window. */
  frozen?: boolean
  /** A row of the upper pane of a split window. */
  split?: boolean
}
export interface LayoutCol {
  c: number
  x: number
  /** 0 when hidden, with the same gaps in long runs. */
  w: number
  frozen?: boolean
  split?: boolean
}

/** A part of the canvas that scrolls by itself. */
export interface Pane {
  rows: LayoutRow[]
  cols: LayoutCol[]
  x: number
  y: number
  w: number
  h: number
  rowMap: Map<number, LayoutRow>
  colMap: Map<number, LayoutCol>
  /** The first row and column that show in it. */
  r0: number
  c0: number
}

export interface GridLayout {
  /** Size of the canvas. */
  W: number
  H: number
  /** Width of all that stands left of the cells, and height of all above them. */
  hdrW: number
  hdrH: number
  /** Outline bands, 0 without groups. */
  olW: number
  olH: number
  /** Ruler of the Page Layout view, else 0. */
  rul: number
  /** In Page Layout view. */
  pl: boolean
  /** Deepest outline levels, 0 without groups. */
  maxRowLevel: number
  maxColLevel: number
  rows: LayoutRow[]
  cols: LayoutCol[]
  /** By index; a row or column shown in two panes is found in the main one. */
  rowMap: Map<number, LayoutRow>
  colMap: Map<number, LayoutCol>
  /** Frozen rows and columns in force. */
  fr: number
  fc: number
  /** Size of the frozen or split-off part beside the headers. */
  frozenH: number
  frozenW: number
  /** Some frozen rows or columns don't show, because all of them would leave no room to scroll. */
  hidesFrozen: { row: boolean; col: boolean }
  z: number
  splitR: boolean
  splitC: boolean
  /** Corner, top, left and main, those that exist. */
  panes: Pane[]
}

/** The space that the Page Layout view puts before rows and columns. */
export interface PageGaps {
  ruler: number
  beforeRow(r: number): number
  beforeCol(c: number): number
}

/** How one axis of a sheet is scrolled beside its first row or column. */
export interface Scrolled {
  /** Pixels of the first line at 100% zoom that are scrolled out; counts only where it is larger than its pane. */
  into: number
  /** The first frozen line that shows where not all do; without one, the last of them show. */
  frozenFrom: number | undefined
}
const NOT_SCROLLED: Scrolled = { into: 0, frozenFrom: undefined }

/** What the layout asks of the canvas. */
export interface Surface {
  W: number
  H: number
  /** Width of a header label. */
  labelWidth(text: string): number
  /** Deepest outline level of rows or columns, for those who remember it. */
  deepestLevel?(axis: Axis): number
  scrolled?: { readonly [axis in Axis]: Scrolled }
}

/** At most this many hidden lines are listed one by one; the rest of their run is skipped. */
const LISTED = 32
/** Part of the window that frozen lines take at most. */
const MOST_FROZEN = 2 / 3

/** One axis while it is laid out. */
interface AxisPlan {
  /** Where the first line starts, and where the canvas ends. */
  start: number
  end: number
  count: number
  z: number
  sizeOf(index: number): number
  /** Skips hidden lines, towards larger and smaller indexes. */
  nextShown(index: number): number
  previousShown(index: number): number
  /** First line of the main pane, and number of frozen lines before it. */
  first: number
  frozen: number
  /** The split-off pane: its size on the canvas and its first line. */
  split: { size: number; first: number } | null
  gapBefore: ((index: number) => number) | null
  scrolled: Scrolled
}

interface Line {
  i: number
  at: number
  size: number
  kind: 'split' | 'frozen' | 'main'
}

/** Pixels of the bar between the panes of a split window. */
export const SPLIT_BAR = 6

/**
 * The first of the frozen lines to show and the one behind the last: all of them, or as many as leave room to scroll.
 */
function shownFrozen(plan: AxisPlan): [from: number, to: number] {
  const { start, end, z, frozen, sizeOf, nextShown, previousShown, scrolled } = plan
  const most = (end - start) * MOST_FROZEN
  const endFrom = (from: number): number => {
    const first = nextShown(from)
    let room = most
    let i = first
    for (; i < frozen; i = nextShown(i + 1)) {
      room -= sizeOf(i) * z
      if (room < 0 && i > first) break
    }
    return Math.min(i, frozen)
  }
  if (endFrom(0) === frozen) return [0, frozen]
  let last = frozen
  let room = most
  for (let i = previousShown(frozen - 1); i >= 0; i = previousShown(i - 1)) {
    room -= sizeOf(i) * z
    if (room < 0 && last < frozen) break
    last = i
  }
  const from = Math.min(scrolled.frozenFrom ?? last, last)
  return [from, endFrom(from)]
}

interface LaidAxis {
  lines: Line[]
  frozenSize: number
  hidesFrozen: boolean
}

function layAxis(plan: AxisPlan): LaidAxis {
  const { start, z, count, scrolled } = plan
  const lines: Line[] = []

  const fill = (kind: Line['kind'], first: number, from: number, to: number, last = count): number => {
    let at = from
    let hidden = 0
    for (let i = first; i < last && at < to; i++) {
      if (kind === 'main' && plan.gapBefore) at += plan.gapBefore(i)
      const size = plan.sizeOf(i) * z
      lines.push({ i, at, size, kind })
      at += size
      hidden = size === 0 ? hidden + 1 : 0
      if (hidden >= LISTED) i = Math.max(i, Math.min(plan.nextShown(i + 1), last) - 2)
    }
    return at
  }

  let at = start
  let hidesFrozen = false
  if (plan.split) {
    fill('split', plan.split.first, at, at + plan.split.size)
    at += plan.split.size + SPLIT_BAR
  } else if (plan.frozen > 0) {
    const [from, to] = shownFrozen(plan)
    hidesFrozen = to - from < plan.frozen
    // A single one may be larger than the window.
    at = Math.min(fill('frozen', from, at, plan.end, to), start + (plan.end - start) * MOST_FROZEN)
  }
  const isLarger = plan.sizeOf(plan.first) * z > plan.end - at
  fill('main', plan.first, at - (isLarger ? scrolled.into * z : 0), plan.end)
  return { lines, frozenSize: at - start, hidesFrozen }
}

const marks = (kind: Line['kind']): { frozen?: true; split?: true } =>
  kind === 'main' ? {} : kind === 'frozen' ? { frozen: true } : { frozen: true, split: true }

const deepest = (levels: ReadonlyMap<number, number>): number => {
  let most = 0
  for (const level of levels.values()) if (level > most) most = level
  return most
}

const byRow = (rows: readonly LayoutRow[]): Map<number, LayoutRow> => new Map(rows.map(row => [row.r, row]))
const byCol = (cols: readonly LayoutCol[]): Map<number, LayoutCol> => new Map(cols.map(col => [col.c, col]))

/** The panes that rows and columns make of the cells' part of the canvas; `frozen` is the size of the first ones. */
function panesOf(
  rows: readonly LayoutRow[],
  cols: readonly LayoutCol[],
  cells: Box,
  frozen: { w: number; h: number },
  { top, left }: { top: number; left: number },
): Pane[] {
  const { x, y, w, h } = cells
  const above = { rows: rows.filter(row => row.frozen), y, h: frozen.h }
  const below = { rows: rows.filter(row => !row.frozen), y: y + frozen.h, h: h - frozen.h }
  const before = { cols: cols.filter(col => col.frozen), x, w: frozen.w }
  const behind = { cols: cols.filter(col => !col.frozen), x: x + frozen.w, w: w - frozen.w }
  const panes: Pane[] = []
  for (const down of above.rows.length > 0 ? [above, below] : [below]) {
    for (const across of before.cols.length > 0 ? [before, behind] : [behind]) {
      panes.push({
        ...down,
        ...across,
        rowMap: byRow(down.rows),
        colMap: byCol(across.cols),
        r0: down === above ? above.rows[0]!.r : top,
        c0: across === before ? before.cols[0]!.c : left,
      })
    }
  }
  return panes
}

/**
 * Lays a sheet out on a canvas, from its scroll position on, which is first moved behind the frozen
 * rows and columns. With `pages`, in pages: without frozen or split panes.
 */
export function layOut(sheet: Sheet, surface: Surface, pages: PageGaps | null = null): GridLayout {
  const { W, H } = surface
  const z = (sheet.zoom || 100) / 100
  const fr = pages ? 0 : sheet.freeze.rows
  const fc = pages ? 0 : sheet.freeze.cols
  const rul = pages?.ruler ?? 0
  sheet.view ??= { top: fr, left: fc }
  const { view } = sheet
  view.top = Math.max(view.top, fr)
  view.left = Math.max(view.left, fc)

  const maxRowLevel = surface.deepestLevel?.('row') ?? deepest(sheet.rowLevels)
  const maxColLevel = surface.deepestLevel?.('col') ?? deepest(sheet.colLevels)
  const band = (levels: number): number => (levels > 0 ? Math.round((levels + 1) * 14 * z + 4) : 0)
  const olW = band(maxRowLevel)
  const olH = band(maxColLevel)
  const hdrH = (sheet.showHeadings ? Math.round(20 * z) : 0) + olH + rul

  const split = pages || fr > 0 || fc > 0 ? undefined : sheet.split
  const splitR = split !== undefined && split.h > 0 && split.h * z < H - hdrH - 12
  const splitC = split !== undefined && split.w > 0 && split.w * z < W - 40

  const topmost = Math.max(view.top, split?.top ?? 0)
  const lastLabel = Math.min(MAX_ROWS, topmost + Math.ceil(H / (sheet.defaultRowH * z)) + 1)
  const labels = sheet.showHeadings
    ? Math.max(Math.round(28 * z), Math.ceil(surface.labelWidth(String(lastLabel)) + 14 * z))
    : 0
  const hdrW = labels + olW + rul

  const rowPlan = layAxis({
    start: hdrH,
    end: H,
    count: MAX_ROWS,
    z,
    sizeOf: r => sheet.rowHeight(r),
    nextShown: r => nextShownRow(sheet, r),
    previousShown: r => previousShownRow(sheet, r),
    first: view.top,
    frozen: fr,
    split: splitR ? { size: split.h * z, first: Math.max(0, split.top) } : null,
    gapBefore: pages && (r => pages.beforeRow(r)),
    scrolled: surface.scrolled?.row ?? NOT_SCROLLED,
  })
  const colPlan = layAxis({
    start: hdrW,
    end: W,
    count: MAX_COLS,
    z,
    sizeOf: c => sheet.colWidth(c),
    nextShown: c => nextShownCol(sheet, c),
    previousShown: c => previousShownCol(sheet, c),
    first: view.left,
    frozen: fc,
    split: splitC ? { size: split.w * z, first: Math.max(0, split.left) } : null,
    gapBefore: pages && (c => pages.beforeCol(c)),
    scrolled: surface.scrolled?.col ?? NOT_SCROLLED,
  })
  const rows: LayoutRow[] = rowPlan.lines.map(({ i, at, size, kind }) => ({ r: i, y: at, h: size, ...marks(kind) }))
  const cols: LayoutCol[] = colPlan.lines.map(({ i, at, size, kind }) => ({ c: i, x: at, w: size, ...marks(kind) }))
  const frozenH = rowPlan.frozenSize
  const frozenW = colPlan.frozenSize

  return {
    W,
    H,
    hdrW,
    hdrH,
    olW,
    olH,
    rul,
    pl: pages !== null,
    maxRowLevel,
    maxColLevel,
    rows,
    cols,
    rowMap: byRow(rows),
    colMap: byCol(cols),
    fr,
    fc,
    frozenH,
    frozenW,
    hidesFrozen: { row: rowPlan.hidesFrozen, col: colPlan.hidesFrozen },
    z,
    splitR,
    splitC,
    panes: panesOf(rows, cols, { x: hdrW, y: hdrH, w: W - hdrW, h: H - hdrH }, { w: frozenW, h: frozenH }, view),
  }
}
