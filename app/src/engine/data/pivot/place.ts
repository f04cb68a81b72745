// Puts pivot tables on their sheets. First it is worked out what a table shows now and what stands in its way; only
// then its old cells go and the new ones are written, as plain values with styles.
import { MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { areaAt } from '../../core/rects.ts'
import { stepAside } from '../../drawing/stepping-aside.ts'
import { type AreaProblem, areaProblem } from '../../edit/area-problem.ts'
import { wipe, writeValues } from '../../edit/blocks/index.ts'
import { formatValue } from '../../format/index.ts'
import type { CellValue, Rect, Style } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { type Pivot, shownRects } from '../../workbook/pivot-records.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { internStyle } from '../../workbook/style.ts'
import { noteChartLooks } from './charts.ts'
import { computePivot, fieldsHeld, type PivotCell, type PivotResult, TOO_LARGE } from './compute.ts'
import { continueBeside, type FormulasBeside, formulasBeside, moveBeside, rowsDown } from './formulas-beside.ts'
import { isHeading, isStrong, PivotLook } from './look.ts'
import { noteNewItems } from './new-items.ts'
import { readersOf } from './readers.ts'
import { mixedYears } from './years.ts'

/** What a pivot table would show, and where. */
export interface PivotPlan {
  readonly sheet: Sheet
  readonly pivot: Pivot
  readonly result: PivotResult | { error: string }
  /** The cells that it shows so far, and the record that laid them out. */
  readonly before: readonly Rect[]
  readonly was: Pivot
  /** Rectangle around all its new cells, and the rows of it that only hold report filters. */
  readonly out: Rect
  readonly top: number
  /** Formulas of the user that go along with its rows. */
  readonly beside: FormulasBeside | null
  /** What stands in the way; null when there is room. */
  readonly problem: AreaProblem | null
}

/** Rows and columns of the box that a pivot table without fields shows. */
const BOX = { rows: 18, cols: 3 }

const isNotice = (result: PivotPlan['result']): result is { error: string } | PivotResult =>
  'error' in result || result.empty

/**
 * Works out a pivot table and looks whether it has room. Changes nothing. `stored` is the one on the sheet, when
 * `pivot` is a copy of it with other settings.
 */
export function planPivot(sheet: Sheet, pivot: Pivot, stored: Pivot = pivot): PivotPlan {
  const result = computePivot(sheet.wb, pivot)
  const size = 'error' in result || result.empty ? BOX : { rows: result.h, cols: result.w }
  const out = areaAt(pivot.anchor, size.rows, size.cols)
  const top = isNotice(result) ? 0 : (result as PivotResult).top
  // Whether the sheet's protection allows it is asked of the whole change.
  const problems = shownRects({ out, top, filters: [] }).map(rect => areaProblem(sheet, rect, stored, true))
  const isTooLarge = 'error' in result && result.error === TOO_LARGE
  const fits = !isTooLarge && out.r2 < MAX_ROWS && out.c2 < MAX_COLS
  const problem =
    problems.find(found => found && found.kind !== 'data' && found.kind !== 'array') ?? problems.find(Boolean) ?? null
  return {
    sheet,
    pivot,
    result,
    before: shownRects(stored),
    was: stored === pivot ? pivot : copyOf(stored),
    out,
    top,
    beside: isNotice(result) ? null : formulasBeside(sheet, stored, out),
    problem: fits ? problem : { kind: 'edge', what: isTooLarge ? 'what a sheet can hold' : 'the edge of the sheet' },
  }
}

/**
 * Writes what was planned in place of what the pivot table showed before, and gives the formulas that read another column
 * of it than before. The caller makes it a step and recalculates.
 */
export function writePivot({ sheet, pivot, result, before, was, out, top, beside }: PivotPlan): Cell[] {
  const readers = readersOf(sheet, was, beside)
  noteChartLooks(sheet, pivot)
  const letters = takeNoticeWidths(sheet, before) ? new Map<number, Letters>() : lettersIn(sheet, before)
  for (const rect of before) wipe(sheet, rect)
  if ('error' in result) writeNotice(sheet, pivot, result.error)
  else if (result.empty) writeNotice(sheet, pivot, NO_FIELDS)
  else writeCells(sheet, pivot, result, letters)
  pivot.out = out
  pivot.top = top
  const levels = levelsOf(result)
  if (levels) pivot.levels = levels
  else delete pivot.levels
  pivot.mixedYears = mixedYears(sheet.wb, pivot)
  noteNewItems(sheet.wb, pivot)
  const missing = missingFields(pivot, result)
  if (missing.length > 0) pivot.missing = missing
  else delete pivot.missing
  // From here on its record says all about it.
  delete pivot.stale
  delete pivot.kept
  delete pivot.dress
  const down = beside ? rowsDown(sheet, beside, pivot) : 0
  const misled = readers?.follow(pivot, down) ?? []
  if (beside) continueBeside(sheet, down === 0 ? beside : moveBeside(sheet, beside, down), pivot)
  if (before.length > 0) stepAside(sheet, before, shownRects(pivot))
  return misled
}

/** How deep the rows of a compact report are; blank where all are items of one field. */
function levelsOf(result: PivotPlan['result']): string {
  const cells = 'error' in result ? [] : result.cells
  const levels = cells.map(({ indent }) => indent?.toString(36) ?? '').join('')
  return /[^0]/.test(levels) ? levels : ''
}

/** The fields of a pivot table that a layout doesn't show. */
function missingFields(pivot: Pivot, result: PivotPlan['result']): string[] {
  const fieldsOf = ({ rows, cols, filters, vals }: Pivot): string[] => [
    ...[...rows, ...cols, ...filters],
    ...vals.map(({ f }) => f),
  ]
  const held = new Set('error' in result || result.empty ? [] : fieldsOf(fieldsHeld(pivot, result.src)))
  return [...new Set(fieldsOf(pivot))].filter(field => !held.has(field))
}

/** Empties the cells that a pivot table shows. */
export function clearPivotCells(sheet: Sheet, pivot: Pivot): void {
  for (const rect of shownRects(pivot)) wipe(sheet, rect)
}

// ---- a pivot table without fields ----

const NO_FIELDS = 'To build a report, choose fields from the PivotTable Fields list'

/** The text runs over all columns of the box. */
const noticeWidth = (text: string): number => Math.ceil((text.length * 5.9) / BOX.cols)

/**
 * Gives columns that were widened for the text without fields their usual width again; false where it doesn't stand.
 */
function takeNoticeWidths(sheet: Sheet, [shown]: readonly Rect[]): boolean {
  if (!shown || sheet.getValue(shown.r1 + 2, shown.c1) !== NO_FIELDS) return false
  for (let c = shown.c1; c < shown.c1 + BOX.cols; c++) {
    if (sheet.colWidths.get(c) === noticeWidth(NO_FIELDS)) sheet.colWidths.delete(c)
  }
  return true
}

function writeNotice(sheet: Sheet, { anchor, name }: Pivot, text: string): void {
  const { rows, cols } = BOX
  const values = new Array<CellValue>(rows * cols).fill(null)
  values[0] = name
  values[2 * cols] = text
  const edge = { style: 'thin', color: '#A6A6A6' } as const
  const styleAt = (i: number): Style | undefined => {
    const r = Math.floor(i / cols)
    const c = i % cols
    return internStyle({
      fill: '#F2F2F2',
      ...(r === 0 && { bold: true }),
      ...(r === 2 && { color: '#595959' }),
      borders: {
        ...(r === 0 && { t: edge }),
        ...(r === rows - 1 && { b: edge }),
        ...(c === 0 && { l: edge }),
        ...(c === cols - 1 && { r: edge }),
      },
    })
  }
  wipe(sheet, areaAt(anchor, rows, cols))
  writeValues(sheet, anchor, cols, values, styleAt)
  for (let c = anchor.c; c < anchor.c + cols; c++) widen(sheet, c, noticeWidth(text))
}

// ---- cells ----

function writeCells(
  sheet: Sheet,
  pivot: Pivot,
  { cells, h, w, top, labelCols }: PivotResult,
  before: ReadonlyMap<number, Letters>,
): void {
  const { r: r0, c: c0 } = pivot.anchor
  widenColumns(sheet, c0, cells, before)
  const headed = cells.reduce((last, { kind, r }) => (isHeading(kind) ? Math.max(last, r) : last), top - 1)
  const frame = { ...areaAt({ r: r0 + top, c: c0 }, h - top, w), body: r0 + headed + 1 }
  const last = cells.findLast(({ kind }) => kind !== 'grand')
  const hasTotal = last?.kind === 'grandLabel' || (last?.r ?? 0) < h - 1
  const look = new PivotLook(sheet, pivot, pivot.headsOnly ? null : { ...frame, hasTotal })
  const totalRows = new Set(cells.filter(({ kind }) => kind === 'grandLabel').map(({ r }) => r))
  const isBeside = ({ kind, r }: PivotCell): boolean => kind === 'grand' && labelCols > 0 && !totalRows.has(r)
  const write = (from: number, rows: number, cols: number): void => {
    if (rows === 0) return
    const at = { r: r0 + from, c: c0 }
    const values = new Array<CellValue>(rows * cols).fill(null)
    const styles = new Array<Style | undefined>(rows * cols)
    /** Rows whose blank cells look like their headings or totals. */
    const bands = new Map<number, 'colCaption' | 'grand'>()
    for (const cell of cells) {
      const r = cell.r - from
      if (r < 0 || r >= rows) continue
      const i = r * cols + cell.c
      values[i] = cell.v
      const isCut = isHeading(cell.kind) && typeof cell.v === 'string' && widthOf(cell) > sheet.colWidth(c0 + cell.c)
      styles[i] = look.of(at.r + r, c0 + cell.c, isBeside(cell) ? 'grandColumn' : cell.kind, cell, isCut)
      if (isHeading(cell.kind)) bands.set(r, 'colCaption')
      else if (cell.kind === 'grandLabel') bands.set(r, 'grand')
    }
    for (let i = 0; i < values.length; i++) {
      const r = Math.floor(i / cols)
      const band = bands.get(r)
      styles[i] ??= band ? look.of(at.r + r, c0 + (i % cols), band) : look.plain(at.r + r, c0 + (i % cols))
    }
    wipe(sheet, areaAt(at, rows, cols))
    writeValues(sheet, at, cols, values, i => styles[i])
  }
  write(0, top, Math.min(w, 2))
  write(top, h - top, w)
}

// ---- column widths ----

const MOST_WIDTH = 320
/** Cells that are looked at: what is further down is rarely wider. */
const MOST_MEASURED = 50_000

const textOf = ({ v, fmt = 'General' }: PivotCell): string =>
  typeof v === 'number' ? formatValue(v, fmt).text : String(v)

/** About the width in pixels that a cell needs. */
function widthOf(cell: PivotCell): number {
  const { kind, indent = 0 } = cell
  const letters = textOf(cell).length * (isStrong(kind) ? 7.6 : 7)
  return Math.ceil(letters + 14 + 9 * indent + (kind === 'colHead' || kind === 'filterValue' ? 6 : 0))
}

/** Longer texts fit no column, so they say nothing about how wide one is. */
const MOST_LETTERS = MOST_WIDTH / 7

/** The lengths of the longest text and of the longest number in a column. */
interface Letters {
  text: number
  number: number
}

/** What each column of some rectangles shows. */
function lettersIn(sheet: Sheet, rects: readonly Rect[]): Map<number, Letters> {
  const letters = new Map<number, Letters>()
  let count = 0
  for (const rect of rects) {
    sheet.eachValue(rect, (v, r, c) => {
      const kind = typeof v === 'number' ? 'number' : 'text'
      const { length } = typeof v === 'number' ? formatValue(v, sheet.getStyle(r, c).numFmt).text : String(v ?? '')
      if (length < MOST_LETTERS) {
        const longest = letters.get(c) ?? { text: 0, number: 0 }
        longest[kind] = Math.max(longest[kind], length)
        letters.set(c, longest)
      }
      return ++count > MOST_MEASURED
    })
  }
  return letters
}

/**
 * Has columns show what is in them; none gets narrower. Where nothing is longer than before, a width that the user or
 * another program chose stays. Long headings say nothing about numbers: they go on over the next cells, numbers don't.
 */
function widenColumns(
  sheet: Sheet,
  c0: number,
  cells: readonly PivotCell[],
  before: ReadonlyMap<number, Letters>,
): void {
  const widths = new Map<number, Record<keyof Letters, number>>()
  const longer = { text: new Set<number>(), number: new Set<number>() }
  for (const cell of cells.slice(0, MOST_MEASURED)) {
    const { c, v, kind } = cell
    if (v === null || v === '' || kind === 'colCaption') continue
    const { text = 0, number = 0 } = before.get(c0 + c) ?? {}
    const is = typeof v === 'number' ? 'number' : 'text'
    const width = widths.get(c) ?? { text: 0, number: 0 }
    width[is] = Math.max(width[is], widthOf(cell))
    widths.set(c, width)
    if (textOf(cell).length > (is === 'number' ? number : Math.max(text, number))) longer[is].add(c)
  }
  for (const [c, { text, number }] of widths) {
    if (longer.text.has(c)) widen(sheet, c0 + c, Math.max(text, number))
    else if (longer.number.has(c)) widen(sheet, c0 + c, number)
  }
}
function widen(sheet: Sheet, c: number, width: number): void {
  const now = sheet.colWidths.get(c) ?? sheet.defaultColW
  if (width > now && now < MOST_WIDTH) sheet.colWidths.set(c, Math.min(MOST_WIDTH, width))
}
