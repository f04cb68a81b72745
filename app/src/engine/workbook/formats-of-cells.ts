// The number formats of the numbers in some cells, as a column of a list has them: a few of them are looked at, and
// where some show cents, all do.
import { lowerBound } from '../core/filled-rows.ts'
import { isDecimal, round15 } from '../core/index.ts'
import { type FormatKind, finerFormat, kindOfFormat, withDecimals, withFinerFractions } from '../format/index.ts'
import type { CellValue, Rect, SheetRect } from '../types.ts'
import type { Sheet } from './sheet.ts'

/** Formats for the columns of a result; a single one is that of all columns. Null is General. */
export type Formats = readonly (string | null)[]
export const GENERAL: Formats = [null]

/** The format of a column of a result. */
export const atColumn = (formats: Formats, i: number): string | null => formats[formats.length === 1 ? 0 : i] ?? null

/** Stands for numbers without a format: null is that of texts and blank cells. */
export const PLAIN = 'General'

/** The format of a column of a result as its cells have it: null for General. */
export const withoutPlain = (format: string | null): string | null => (format === PLAIN ? null : format)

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
  if (kind === 'number' && formats.some(format => format !== first)) {
    // A number without a format may have decimals that another one's format would hide. Fractions fit the finest.
    const finer = withFinerFractions(first)
    return formats.every(format => format && withFinerFractions(format) === finer) ? finer : null
  }
  const same = known.filter(format => kindOfFormat(format) === kind)
  return same.length > 0 ? same.reduce(finerFormat) : first
}

/** What a format becomes for numbers of which some have none: decimals that these have would be hidden. */
const besidePlain = (format: string | null, formats: Formats): string | null => {
  if (!formats.includes(PLAIN)) return format
  return format === null || kindOfFormat(format) === 'number' ? PLAIN : withDecimals(format)
}
const isKnown = (format: string | null): format is string => format !== null && format !== PLAIN

/** One format for what all numbers of some formats come to, which is `PLAIN` where they are of several kinds. */
export function formatOfAll(formats: Formats): string | null {
  const known = formats.filter(isKnown)
  return besidePlain(common(known) ?? (known.length > 0 ? PLAIN : null), formats)
}

/** One format for a value that comes from any of some places: the first one's, with the decimals of the others. */
export function formatOfAny(formats: Formats): string | null {
  const known = formats.filter(isKnown)
  return besidePlain(known.length > 0 ? known.reduce(finerFormat) : null, formats)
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

/** Whether a cell has a number without a format that is no share: 850 isn't, while 0 and 0.05 may be. */
function isPlainAmount(sheet: Sheet, r: number, c: number): boolean {
  const value = sheet.getValue(r, c)
  return typeof value === 'number' && Math.abs(value) > 1 && formatAt(sheet, r, c) === null
}

/** Whether a format shows whole numbers, amounts or percentages only. */
export const hidesDecimals = (format: string): boolean => withDecimals(format) !== format

/** Whether a cell shows a number with decimals. */
export const showsDecimals = (sheet: Sheet, r: number, c: number): boolean =>
  isDecimal(sheet.getValue(r, c)) && !hidesDecimals(formatAt(sheet, r, c) ?? PLAIN)

/** What is known of a sheet's columns since it last changed: many formulas may read the same ones. */
interface Known {
  stamp: number
  /** Formats of columns, by their rows. */
  formats: Map<string, string | null>
  /** The rows that show decimals, by column. */
  decimals: Map<number, readonly number[]>
}
const found = new WeakMap<Sheet, Known>()

function knownOf(sheet: Sheet): Known {
  let known = found.get(sheet)
  if (known?.stamp !== sheet.stamp) {
    found.set(sheet, (known = { stamp: sheet.stamp, formats: new Map(), decimals: new Map() }))
  }
  return known
}

/** The format of some rows of a column. */
const columnFormat = (sheet: Sheet, r1: number, r2: number, c: number): string | null =>
  knownOf(sheet).formats.getOrInsertComputed(`${r1},${r2},${c}`, () => findFormat(sheet, r1, r2, c))

/** The same, by its first numbers: a list may begin with its heading. */
function findFormat(sheet: Sheet, r1: number, r2: number, c: number): string | null {
  const filled = sheet.filled().column(c)
  const from = lowerBound(filled, r1)
  const rows = filled.slice(from, from + SAMPLE).filter(r => r <= r2 && mayBeNumber(sheet, r, c))
  if (rows.length === 0) return common([r1, Math.min(r1 + 1, r2)].map(r => formatAt(sheet, r, c)))
  const formatOf = (r: number): string => formatAt(sheet, r, c) ?? PLAIN
  const format = formatOfAll(rows.map(formatOf))
  if (kindOfFormat(format) === 'share' && rows.some(r => isPlainAmount(sheet, r, c))) return PLAIN
  if (format === null || !hidesDecimals(format)) return format
  const next = filled[from + SAMPLE]
  if (next === undefined || next > r2) return format
  // The first amounts may be whole, and one far below them has cents.
  const shown = knownOf(sheet).decimals.getOrInsertComputed(c, () => filled.filter(r => showsDecimals(sheet, r, c)))
  const first = shown[lowerBound(shown, next)]
  return first !== undefined && first <= r2 ? formatOfAll([format, formatOf(first)]) : format
}

/** Whether a number in some rows of a column has decimals. */
function holdsDecimals(sheet: Sheet, r1: number, r2: number, c: number): boolean {
  const filled = sheet.filled().column(c)
  for (let i = lowerBound(filled, r1); i < filled.length && filled[i]! <= r2; i++) {
    if (isDecimal(sheet.getValue(filled[i]!, c))) return true
  }
  return false
}

/** A format with the decimals that some rows of its column show. */
function withOthers(format: string, sheet: Sheet, r1: number, r2: number, c: number): string {
  const others = columnFormat(sheet, r1, r2, c)
  if (isKnown(others)) return finerFormat(format, others)
  // Below 1,000 the number 250.75 has no format of its own.
  return holdsDecimals(sheet, r1, r2, c) ? withDecimals(format) : format
}

/**
 * The number format of a column of records: that of the first one, with cents if others have some. Where that has
 * nothing there, as who hasn't paid yet has no day, it is that of the others.
 */
export function recordsFormat(sheet: Sheet, r1: number, r2: number, c: number): string {
  const first = sheet.getStyle(r1, c).numFmt ?? 'General'
  if (first !== 'General') return withOthers(first, sheet, r1, r2, c)
  return sheet.getValue(r1, c) !== null ? first : (columnFormat(sheet, r1, r2, c) ?? first)
}

/** Columns of very wide references that are looked at. */
export const MOST_COLUMNS = 64

/** The formats of some cells, column by column. */
export function formatsOfCells({ sheet, r1, c1, r2, c2 }: SheetRect): Formats {
  const last = Math.min(c2, c1 + MOST_COLUMNS - 1)
  return Array.from({ length: last - c1 + 1 }, (_, i) => columnFormat(sheet, r1, r2, c1 + i))
}

/** The format of a record's cell, with the decimals that the same column has above or below it. */
export function withNear(format: string | null, sheet: Sheet, r: number, c: number): string | null {
  if (!format || !hidesDecimals(format)) return format
  const near = [
    [Math.max(0, r - SAMPLE), r - 1],
    [r + 1, r + SAMPLE],
  ] as const
  return near.reduce((own, [r1, r2]) => (r1 <= r2 ? withOthers(own, sheet, r1, r2, c) : own), format)
}

/** A cell's format for some numbers that were calculated: with the decimals that any of them has, or else as it is. */
export function formatFor(numFmt: string | undefined, values: readonly CellValue[]): string | undefined {
  const unit = kindOfFormat(numFmt) === 'share' ? 100 : 1
  const hasDecimals = values.some(value => typeof value === 'number' && !Number.isInteger(round15(value * unit)))
  return numFmt && hasDecimals ? withDecimals(numFmt) : numFmt
}

/**
 * Writes a value that was calculated, and not typed, into a cell. It shows its decimals: 5.5 would be $6 in the place
 * of $5. The caller recalculates.
 */
export function writeCalculated(sheet: Sheet, r: number, c: number, value: CellValue): void {
  sheet.wb.setValue(sheet, r, c, value, { recalc: false })
  const { numFmt } = sheet.getStyle(r, c)
  const format = formatFor(numFmt, [value])
  if (format !== numFmt) sheet.wb.setStyle(sheet, r, c, { numFmt: format! })
}

/** The one number format of the numbers in some cells; null for General, or when they differ in kind. */
export const formatOfCells = (sheet: Sheet, area: Rect): string | null =>
  withoutPlain(formatOfAll(formatsOfCells({ sheet, ...area })))
