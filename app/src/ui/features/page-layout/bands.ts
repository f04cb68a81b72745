// Where the pages lie on a sheet that is shown as pages: worked out once for every change of the workbook.
import { MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import type { PageLayout } from '../../../engine/pages/layout.ts'
import { colSpan, rowSpan, type Span } from '../../../engine/pages/layout.ts'
import { type PageSize, pageSizeOf } from '../../../engine/pages/paper.ts'
import { PageStrip } from '../../../engine/pages/strip.ts'
import { type PageSetup, pageSetupOf } from '../../../engine/workbook/page-setup.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { nextShownCol, nextShownRow } from '../../../engine/workbook/shown.ts'

/** Pixels between two pages, at any zoom. */
export const BETWEEN = 14

export interface Bands {
  /** The pages that are printed; null on a blank sheet. */
  layout: PageLayout | null
  setup: PageSetup
  /** Paper and margins, in pixels of paper. */
  size: PageSize
  /** Pixels of paper to one of the sheet. */
  scale: number
  rows: PageStrip
  cols: PageStrip
}

const sizeOfSpan = (span: Span | null, sizeOf: (i: number) => number): number => {
  let size = 0
  if (span) for (let i = span.first; i <= span.last; i++) size += sizeOf(i)
  return size
}

/** The line behind the last one that has a size of its own. */
function evenFrom(...collections: readonly { keys(): Iterable<number> }[]): number {
  let last = -1
  for (const collection of collections) for (const i of collection.keys()) if (i > last) last = i
  return last + 1
}

export function bandsOf(sheet: Sheet, layout: PageLayout | null): Bands {
  const setup = layout?.setup ?? pageSetupOf(sheet)
  const size = layout?.size ?? pageSizeOf(setup)
  const scale = layout?.scale ?? Math.min(4, Math.max(0.1, (Number(setup.scale) || 100) / 100))
  const rowHeight = (r: number): number => sheet.rowHeight(r)
  const colWidth = (c: number): number => sheet.colWidth(c)
  const titleRows = layout ? layout.titleRows : rowSpan(setup.titleRows)
  const titleCols = layout ? layout.titleCols : colSpan(setup.titleCols)
  const area = layout?.area
  const rows = new PageStrip({
    count: MAX_ROWS,
    printed: area ? { first: area.r1, last: area.r2 } : null,
    starts: area ? [area.r1, ...layout.rowBreaks] : [],
    room: size.roomH / scale,
    titles: titleRows,
    titleSize: sizeOfSpan(titleRows, rowHeight),
    sizeOf: rowHeight,
    next: r => nextShownRow(sheet, r),
    evenFrom: evenFrom(sheet.rowHeights, sheet.hiddenRows, sheet.filteredRows),
  })
  const cols = new PageStrip({
    count: MAX_COLS,
    printed: area ? { first: area.c1, last: area.c2 } : null,
    starts: area ? [area.c1, ...layout.colBreaks] : [],
    room: size.roomW / scale,
    titles: titleCols,
    titleSize: sizeOfSpan(titleCols, colWidth),
    sizeOf: colWidth,
    next: c => nextShownCol(sheet, c),
    evenFrom: evenFrom(sheet.colWidths, sheet.hiddenCols),
  })
  return { layout, setup, size, scale, rows, cols }
}

/** The space before a line in pixels of the canvas: margins and the gap between pages. 0 inside a page. */
export function spaceBefore(
  strip: PageStrip,
  i: number,
  before: number,
  room: number,
  after: number,
  z: number,
): number {
  const page = strip.pageOf(i)
  if (page.first !== i) return 0
  const own = (before + page.titles) * z
  if (i === 0) return own
  const last = strip.pageOf(i - 1)
  return last.first === i ? own : own + spaceBehind(last, room, after) * z + BETWEEN
}

/** What is left of the paper behind the lines of a page, in pixels of the sheet. */
export const spaceBehind = ({ used, titles }: { used: number; titles: number }, room: number, after: number): number =>
  Math.max(0, room - used - titles) + after
