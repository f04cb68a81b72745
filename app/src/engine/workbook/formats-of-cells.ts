// The number formats of the numbers in some cells, as a column of a list has them: a few of them are looked at, and
// where some show cents, all do.
import { lowerBound } from '../core/filled-rows.ts'
import { type FormatKind, finerFormat, kindOfFormat, withDecimals } from '../format/index.ts'
import type { Rect, SheetRect } from '../types.ts'
import type { Sheet } from './sheet.ts'

/** Formats for the columns of a result; a single one is that of all columns. Null is General. */
export type Formats = readonly (string | null)[]
export const GENERAL: Formats = [null]

/** The format of a column of a result. */
export const atColumn = (formats: Formats, i: number): string | null => formats[formats.length === 1 ? 0 : i] ?? null

/** Stands for numbers without a format, where these are to be told from texts. */
export const PLAIN = 'General'

/** Filled cells that are looked at for a column's format. */
const SAMPLE = 24

/** Kinds that stand beside others in a column, and the one that shows all of them. */
const WIDER: ReadonlyMap<FormatKind, FormatKind> = new Map([
  ['day', 'moment'],
  ['clock', 'time'],
])
const widerKind = (format: string): FormatKind => WIDER.get(kindOfFormat(format)) ?? kindOfFormat(format)

/** One format for all of some: null when they are of several kinds. */
export function common(formats: Formats): string | null {
  const known = formats.filter(format => format !== null)
  const [first] = known
  if (first === undefined) return null
  const kind = widerKind(first)
  if (!known.every(format => widerKind(format) === kind)) return null
  // A number without a format may have decimals that another one's format would hide.
  if (kind === 'number' && formats.some(format => format !== first)) return null
  const same = known.filter(format => kindOfFormat(format) === kind)
  return same.length > 0 ? same.reduce(finerFormat) : first
}

/** The number format of a cell; null for General and for texts. */
export const formatAt = (sheet: Sheet, r: number, c: number): string | null => {
  const { numFmt } = sheet.getStyle(r, c)
  return kindOfFormat(numFmt) === 'any' ? null : numFmt!
}

/** Whether a filled cell may show a number: it holds one, a formula or a part of an array. */
function mayBeNumber(sheet: Sheet, r: number, c: number): boolean {
  const cell = sheet.getCell(r, c)
  return !cell?.hasInput || cell.isFormula || typeof cell.value === 'number'
}

/** The format of some rows of a column, by its first numbers: a list may begin with its heading. */
function columnFormat(sheet: Sheet, r1: number, r2: number, c: number): string | null {
  if (r1 === r2) return formatAt(sheet, r1, c)
  const filled = sheet.filled().column(c)
  const from = lowerBound(filled, r1)
  const rows = filled.slice(from, from + SAMPLE).filter(r => r <= r2 && mayBeNumber(sheet, r, c))
  return common((rows.length > 0 ? rows : [r1, r1 + 1]).map(r => formatAt(sheet, r, c)))
}

/** Whether a number in some rows of a column has decimals. */
function holdsDecimals(sheet: Sheet, r1: number, r2: number, c: number): boolean {
  const filled = sheet.filled().column(c)
  return filled.some(r => r >= r1 && r <= r2 && Math.abs(Number(sheet.getValue(r, c))) % 1 > 0)
}

/**
 * The number format of a column of records: that of the first one, with cents if others have some. Where that has
 * nothing there, as who hasn't paid yet has no day, it is that of the others.
 */
export function recordsFormat(sheet: Sheet, r1: number, r2: number, c: number): string {
  const first = sheet.getStyle(r1, c).numFmt ?? 'General'
  if (first === 'General' && sheet.getValue(r1, c) !== null) return first
  const others = columnFormat(sheet, r1, r2, c)
  // Below 1,000 the number 250.75 has no format of its own.
  if (others === null) return holdsDecimals(sheet, r1, r2, c) ? withDecimals(first) : first
  return first === 'General' ? others : finerFormat(first, others)
}

/** Whether some rows of a column may hold numbers, as far as its first cells tell. */
function holdsNumbers(sheet: Sheet, r1: number, r2: number, c: number): boolean {
  const filled = sheet.filled().column(c)
  const from = lowerBound(filled, r1)
  return filled.slice(from, from + SAMPLE).some(r => r <= r2 && mayBeNumber(sheet, r, c))
}

/** Columns of very wide references that are looked at. */
export const MOST_COLUMNS = 64

/** The formats of some cells, column by column. With `marksPlain` columns of numbers without a format are `PLAIN`. */
export function formatsOfCells({ sheet, r1, c1, r2, c2 }: SheetRect, marksPlain = false): Formats {
  const last = Math.min(c2, c1 + MOST_COLUMNS - 1)
  return Array.from({ length: last - c1 + 1 }, (_, i) => {
    const c = c1 + i
    return columnFormat(sheet, r1, r2, c) ?? (marksPlain && holdsNumbers(sheet, r1, r2, c) ? PLAIN : null)
  })
}

/** Whether a format shows whole numbers, amounts or percentages only. */
const hidesDecimals = (format: string): boolean => withDecimals(format) !== format

/** The format of a record's cell, with the decimals that the same column has above or below it. */
export function withNear(format: string | null, sheet: Sheet, r: number, c: number): string | null {
  if (!format || !hidesDecimals(format)) return format
  const near = [
    [Math.max(0, r - SAMPLE), r - 1],
    [r + 1, r + SAMPLE],
  ] as const
  const others = near.flatMap(([first, last]) => (first <= last ? (columnFormat(sheet, first, last, c) ?? []) : []))
  return others.reduce(finerFormat, format)
}

/** The one number format of the numbers in some cells; null for General, or when they differ in kind. */
export const formatOfCells = (sheet: Sheet, area: Rect): string | null => common(formatsOfCells({ sheet, ...area }))
