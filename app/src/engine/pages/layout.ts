// How a sheet falls into pages. Preview, printer, PDF files and both page views all go by this one layout.
import { MAX_COLS, nameToCol } from '../core/index.ts'
import type { Rect } from '../types.ts'
import { type PageSetup, pageSetupOf } from '../workbook/page-setup.ts'
import type { Sheet } from '../workbook/sheet.ts'
import { nextShownCol, nextShownRow } from '../workbook/shown.ts'
import { type PageSize, pageSizeOf } from './paper.ts'
import { inItsCell, isBlankPage, printedAreas, type TextEnd } from './printed-area.ts'

/** Rows or columns side by side, first and last. */
export interface Span {
  first: number
  last: number
}

export interface PageLayout {
  /** What is printed; the first area of several, to which the breaks belong as well. */
  area: Rect
  /** Pages in print order. */
  list: Rect[]
  /** First row and column of every page row and page column but the first. */
  rowBreaks: number[]
  colBreaks: number[]
  setup: PageSetup
  size: PageSize
  /** Size on paper of a pixel of the sheet: 1 at 100%. */
  scale: number
  /** Rows and columns that the pages after them repeat. */
  titleRows: Span | null
  titleCols: Span | null
  /** Height and width of printed headings, in pixels of the sheet; 0 without them. */
  headingH: number
  headingW: number
}

/** Rows such as "$1:$3"; null for anything else. */
export function rowSpan(text: unknown): Span | null {
  const [, from, to] = /^\s*\$?(\d+)\s*(?::\s*\$?(\d+)\s*)?$/.exec(String(text ?? '')) ?? []
  if (!from) return null
  const [a, b] = [Number(from) - 1, Number(to ?? from) - 1]
  return a < 0 || b < 0 || Math.max(a, b) >= 2 ** 20 ? null : { first: Math.min(a, b), last: Math.max(a, b) }
}
/** Columns such as "$A:$B"; null for anything else. */
export function colSpan(text: unknown): Span | null {
  const [, from, to] = /^\s*\$?([a-z]{1,3})\s*(?::\s*\$?([a-z]{1,3})\s*)?$/i.exec(String(text ?? '')) ?? []
  if (!from) return null
  const [a, b] = [nameToCol(from.toUpperCase()), nameToCol((to ?? from).toUpperCase())]
  return Math.max(a, b) >= MAX_COLS ? null : { first: Math.min(a, b), last: Math.max(a, b) }
}

/** One axis of the printed area, without its hidden lines. */
interface Axis {
  first: number
  last: number
  indexes: Int32Array
  sizes: Float64Array
  /** Lines that every page behind them repeats, and their size. */
  titles: Span | null
  titleSize: number
  /** Lines at which the user has set a page break. */
  manual: ReadonlySet<number>
}

function axisOf(
  first: number,
  last: number,
  sizeOf: (i: number) => number,
  next: (i: number) => number,
  titles: Span | null,
  manual: readonly number[],
): Axis {
  const indexes = new Int32Array(last - first + 1)
  const sizes = new Float64Array(last - first + 1)
  let n = 0
  for (let i = next(first); i <= last; i = next(i + 1)) {
    const size = sizeOf(i)
    if (size <= 0) continue
    indexes[n] = i
    sizes[n++] = size
  }
  let titleSize = 0
  if (titles) for (let i = next(titles.first); i <= titles.last; i = next(i + 1)) titleSize += sizeOf(i)
  return {
    first,
    last,
    indexes: indexes.subarray(0, n),
    sizes: sizes.subarray(0, n),
    titles,
    titleSize,
    manual: new Set(manual),
  }
}

/** The first line of every page but the first. Pages behind the titles have less room by their size. */
function breaksOf({ indexes, sizes, titles, titleSize, manual }: Axis, room: number, byHand: boolean): number[] {
  const breaks: number[] = []
  const roomFrom = (i: number): number => (titles && i > titles.last ? Math.max(1, room - titleSize) : room)
  let left = roomFrom(indexes[0] ?? 0)
  let isFirst = true
  let wanted = false
  let at = 0
  for (let n = 0; n < indexes.length; n++) {
    const i = indexes[n]!
    // A break at a hidden line counts for the next one that shows.
    if (byHand && manual.size > 0) for (; at <= i; at++) wanted ||= n > 0 && manual.has(at)
    const size = sizes[n]!
    if (!isFirst && (wanted || size > left + 0.01)) {
      breaks.push(i)
      left = roomFrom(i)
    }
    wanted = false
    isFirst = false
    left -= size
  }
  return breaks
}

const HEADING_H = 20
const headingWidth = (lastRow: number): number => Math.max(30, String(lastRow + 1).length * 8 + 10)

const isLimit = (pages: unknown): pages is number => typeof pages === 'number' && pages >= 1

/** The largest whole percent from 10 to 100 with which a sheet fits its pages. */
function fittingScale(fits: (scale: number) => boolean): number {
  let [low, high] = [10, 100]
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if (fits(middle / 100)) low = middle
    else high = middle - 1
  }
  return low / 100
}

/** Texts, and so columns, differ by no more than this part from program to program. */
const NEAR = 1.15

/**
 * The size of a sheet that is made to fit pages. Where that of its file is about the same it stays: a little larger,
 * its last rows could fall on a page that their author has never seen.
 */
function scaleFor(fits: (scale: number) => boolean, { fittedScale }: PageSetup): number {
  const own = fittingScale(fits)
  const before = (Number(fittedScale) || 0) / 100
  return before < own && own <= before * NEAR ? before : own
}

const usualScale = (percent: unknown): number => Math.min(400, Math.max(10, Number(percent) || 100)) / 100

function spans(first: number, last: number, breaks: readonly number[]): Span[] {
  const starts = [first, ...breaks]
  return starts.map((start, i) => ({ first: start, last: (starts[i + 1] ?? last + 1) - 1 }))
}

/** More than is ever printed: one cell in the last corner of a sheet would make forty million. */
const MOST_PAGES = 500_000

/**
 * Lays a sheet out in pages; null when there is nothing to print. Throws when it takes too many.
 * `textEnd` tells how far texts run on.
 */
export function layOutPages(sheet: Sheet, textEnd: TextEnd = inItsCell): PageLayout | null {
  const layouts = printedAreas(sheet, textEnd).map(area => layOutArea(sheet, area))
  const [first] = layouts
  if (first && !sheet.printArea) dropBlankEnd(sheet, first, textEnd)
  if (!first || layouts.length === 1) return first ?? null
  // All areas are printed in one size.
  const scale = Math.min(...layouts.map(layout => layout.scale))
  const all = layouts.map(layout => (layout.scale === scale ? layout : layOutArea(sheet, layout.area, scale)))
  return { ...all[0]!, list: all.flatMap(({ list }) => list) }
}

/** Takes off the last pages on which nothing is to be seen: the last columns may have cells only further up. */
function dropBlankEnd(sheet: Sheet, { list, setup }: PageLayout, textEnd: TextEnd): void {
  if (setup.gridlines || setup.headings) return
  while (list.length > 1 && isBlankPage(sheet, list.at(-1)!, textEnd)) list.pop()
}

function layOutArea(sheet: Sheet, area: Rect, given?: number): PageLayout {
  const setup = pageSetupOf(sheet)
  const size = pageSizeOf(setup)
  const titleRows = rowSpan(setup.titleRows)
  const titleCols = colSpan(setup.titleCols)
  const { rows: byHandRows = [], cols: byHandCols = [] } = sheet.breaks ?? {}
  const { r1, c1, r2, c2 } = area
  const rowHeight = (r: number): number => sheet.rowHeight(r)
  const colWidth = (c: number): number => sheet.colWidth(c)
  const down = axisOf(r1, r2, rowHeight, r => nextShownRow(sheet, r), titleRows, byHandRows)
  const across = axisOf(c1, c2, colWidth, c => nextShownCol(sheet, c), titleCols, byHandCols)
  const headingH = setup.headings ? HEADING_H : 0
  const headingW = setup.headings ? headingWidth(r2) : 0
  const rowBreaksAt = (scale: number, byHand: boolean): number[] =>
    breaksOf(down, size.roomH / scale - headingH, byHand)
  const colBreaksAt = (scale: number, byHand: boolean): number[] =>
    breaksOf(across, size.roomW / scale - headingW, byHand)

  const { fitWide, fitTall } = setup
  const isFitting = isLimit(fitWide) || isLimit(fitTall)
  const fits = (percent: number): boolean =>
    (!isLimit(fitWide) || colBreaksAt(percent, false).length < fitWide) &&
    (!isLimit(fitTall) || rowBreaksAt(percent, false).length < fitTall)
  const scale = given ?? (isFitting ? scaleFor(fits, setup) : usualScale(setup.scale))

  // Titles that leave no room for anything else are not repeated.
  if (down.titleSize >= size.roomH / scale - headingH) down.titles = null
  if (across.titleSize >= size.roomW / scale - headingW) across.titles = null
  const rowBreaks = rowBreaksAt(scale, !isLimit(fitTall))
  const colBreaks = colBreaksAt(scale, !isLimit(fitWide))
  const pagesDown = spans(r1, r2, rowBreaks)
  const pagesAcross = spans(c1, c2, colBreaks)
  if (pagesDown.length * pagesAcross.length > MOST_PAGES) throw new Error('The sheet takes too many pages.')
  const page = (rows: Span, cols: Span): Rect => ({ r1: rows.first, c1: cols.first, r2: rows.last, c2: cols.last })
  const list =
    setup.order === 'over'
      ? pagesDown.flatMap(rows => pagesAcross.map(cols => page(rows, cols)))
      : pagesAcross.flatMap(cols => pagesDown.map(rows => page(rows, cols)))
  return {
    area,
    list,
    rowBreaks,
    colBreaks,
    setup,
    size,
    scale,
    titleRows: down.titles,
    titleCols: across.titles,
    headingH,
    headingW,
  }
}
