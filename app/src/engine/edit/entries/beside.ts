// What is typed among texts that look like it is one of them: below the results 0-0 and 4-0, or over 2-3, the entry 2-1
// is no day in February, below the codes 0815 and 4711 the entry 4712 is no number, nor is 12E5 below 12A5 and 13B7,
// 1.10 comes after 1.9.4, and among numbers of chemicals 1918-02-1 is one. Among telephone numbers, others keep their 0 or
// plus sign. Months that a text file had as 05/2026 are texts, and 06/2026 below them is one, too.
import { CODE } from '../../core/index.ts'
import { formatCategory } from '../../format/index.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { isFilled } from '../room.ts'
import { countsOn, ListedColumns } from './columns.ts'
import { CHEMICAL } from './kinds.ts'
import { SECONDS } from './times.ts'

/** A result or a range. */
const PAIR = /^\d{1,3}([-/])\d{1,3}$/
/** A month with its year, or the number of an invoice. */
const MONTH = /^\d{1,2}[-/]\d{4}$/
/** Codes, also such as 0015E5, and lists of them. */
const NAMES = /^\d+(?:[eE]\d{1,3})?(?:\s*[;,|/+&]\s*\d+(?:[eE]\d{1,3})?)*$/
const DIGITS = /^\d+(?:[eE]\d{1,3})?$/
/** Telephone numbers, perhaps with signs between their digits: 0351 123456, +49 351/123456. */
const PHONE = /^[+0][\d /()-]{6,}$/
/** Codes of letters and digits. A single one may be the heading of measurements, such as CO2. */
const LETTERED = /^(?=.*\d)(?=.*[A-Za-z])[A-Za-z\d./-]+$/

/** Whether a text is a part of what has a code: the divided field 07 is 07a and 07b. */
const isPartOfCode = (text: string): boolean => /^\d+[a-z]$/i.test(text)

/** Rows above that are looked at. */
const ROWS_ABOVE = 20

/** The text that stands in a cell; blank where there is none. */
function textAt(sheet: Sheet, r: number, c: number): string {
  const value = r < 0 || c < 0 ? null : sheet.getValue(r, c)
  return typeof value === 'string' ? value : ''
}

/** Whether the cell above or below one, or itself, holds a text that passes a test. */
const isAmong = (sheet: Sheet, r: number, c: number, test: (text: string) => boolean): boolean =>
  [r - 1, r, r + 1].some(row => test(textAt(sheet, row, c)))

function isPairBeside(sheet: Sheet, r: number, c: number, sign: string): boolean {
  const isPair = (text: string): boolean => PAIR.exec(text)?.[1] === sign
  if (isAmong(sheet, r, c, isPair)) return true
  // A column of dates may stand beside one of results.
  const isBelowNumber = r > 0 && typeof sheet.getValue(r - 1, c) === 'number'
  return !isBelowNumber && [c - 1, c + 1].some(col => isPair(textAt(sheet, r, col)))
}

/** The codes and lists of codes right above a cell, the nearest first. */
export function namesAbove(sheet: Sheet, r: number, c: number): string[] {
  const names: string[] = []
  for (let row = r - 1; row >= Math.max(0, r - ROWS_ABOVE); row--) {
    const value = sheet.getValue(row, c)
    if (typeof value === 'string' && isPartOfCode(value)) continue
    if (typeof value !== 'string' || !NAMES.test(value)) break
    names.push(value)
  }
  return names
}

/**
 * Gives a column the names above it. A single one may be a postcode above a number of people, and digits among them are
 * texts already, and speak for no numbers.
 */
export function addNames(columns: ListedColumns, c: number, above: readonly string[]): void {
  if (above.length > 1) for (const name of above) if (!/^[1-9]\d*$/.test(name)) columns.add(c, name)
}

function isNameBeside(sheet: Sheet, r: number, c: number, text: string): boolean {
  if (/^[0+]\d/.test(text)) {
    // Headings of chapters without a code may stand between.
    const nearest = [r - 1, r - 2, r - 3].find(row => row >= 0 && sheet.getValue(row, c) !== null) ?? -1
    const others = [nearest, r, r + 1].map(row => textAt(sheet, row, c))
    return others.some(other => NAMES.test(other) || (PHONE.test(other) && PHONE.test(text)))
  }
  const column = new ListedColumns()
  addNames(column, 0, namesAbove(sheet, r, c))
  return column.typed(0, text) === null
}

/**
 * Whether a power such as 12E5 stands among codes that have other letters, and perhaps some that are texts of digits.
 */
function isLetteredBeside(sheet: Sheet, r: number, c: number): boolean {
  const isLettered = (row: number): boolean => LETTERED.test(textAt(sheet, row, c))
  const isCode = (row: number): boolean => isLettered(row) || DIGITS.test(textAt(sheet, row, c))
  if (isLettered(r) || isLettered(r + 1)) return true
  return isCode(r - 1) && isCode(r - 2) && (isLettered(r - 1) || isLettered(r - 2))
}

/**
 * Whether a number such as 1.10 comes next after the positions above it: 1.9.4, or all from 1.1 to 1.9. A few of them
 * may be prices, whose last zeros were not kept.
 */
function isNextPosition(sheet: Sheet, r: number, c: number, text: string): boolean {
  const valueAt = (row: number): string => (row < 0 ? '' : String(sheet.getValue(row, c)))
  if (countsOn([valueAt(r - 3), valueAt(r - 2), valueAt(r - 1)], text)) {
    const [whole, part] = text.split('.')
    const count = Number(part) - 1
    return Array.from({ length: count }, (_, i) => valueAt(r - count + i)).every((v, i) => v === `${whole}.${i + 1}`)
  }
  let row = r - 1
  while (row > r - ROWS_ABOVE && row > 0 && sheet.getValue(row, c) === null) row--
  const above = row < 0 ? null : sheet.getValue(row, c)
  if (typeof above !== 'string' || !/^\d+(?:\.\d+)+$/.test(above)) return false
  const [before, own] = [above.split('.'), text.split('.')]
  const last = own.length - 1
  return own.every((part, i) => (i < last ? part === before[i] : Number(part) === Number(before[i]) + 1))
}

/** How laps such as 4:25.6 are shown, with their decimals. */
const LAP_FORMAT = /^(?:mm|\[h\]:mm):ss(\.0+)$/

/**
 * The format of the nearest number above a cell that has one: in its list, some may have no time, or DNF in place of one,
 * and between 1 1/2 and 3/4 may stand 2.
 */
function formatAbove(sheet: Sheet, r: number, c: number): string | undefined {
  for (let row = r - 1; row >= Math.max(0, r - ROWS_ABOVE); row--) {
    const { numFmt = 'General' } = sheet.getStyle(row, c)
    if (numFmt !== 'General' && typeof sheet.getValue(row, c) === 'number') return numFmt
    if (!isFilled(sheet, { r1: row, c1: Math.max(0, c - 1), r2: row, c2: c + 1 })) return undefined
  }
  return undefined
}

/** 3/4, which is a day as well. */
const FRACTION = /^(\d{1,3})\/([1-9]\d{0,2})$/

/**
 * An entry as it is meant below others or in place of one: among laps such as 4:25.6, 4:31 are minutes and no hours, and
 * 58.7 are seconds; below 1 1/2, 3/4 is no day.
 */
export function meantAmong(sheet: Sheet, r: number, c: number, entry: string): string {
  const text = entry.trim()
  const isSeconds = SECONDS.test(text)
  const [, numerator, denominator] = FRACTION.exec(text) ?? []
  if (!isSeconds && !denominator && !/^\d{1,4}:[0-5]\d$/.test(text)) return entry
  const { numFmt = 'General' } = sheet.getStyle(r, c)
  const shown = numFmt === 'General' ? formatAbove(sheet, r, c) : numFmt
  if (denominator) {
    const [part, whole] = [Number(numerator), Number(denominator)]
    return formatCategory(shown) === 'Fraction' ? `${Math.floor(part / whole)} ${part % whole}/${whole}` : entry
  }
  const [, decimals] = LAP_FORMAT.exec(shown ?? '') ?? []
  if (decimals === undefined) return entry
  return isSeconds ? `0:${text}` : text + decimals
}

/** Has hours that were typed below times with seconds show theirs, too: 43:20 would look like minutes there. */
export function showSeconds(sheet: Sheet, r: number, c: number): void {
  const { numFmt } = sheet.getStyle(r, c)
  if (numFmt !== 'h:mm' && numFmt !== '[h]:mm') return
  const above = formatAbove(sheet, r, c)
  if (above === 'h:mm:ss' || above === '[h]:mm:ss') sheet.wb.setStyle(sheet, r, c, { numFmt: `${numFmt}:ss` })
}

/** Whether an entry typed into a cell stays a text because of what stands there and around it. */
export function isTextBeside(sheet: Sheet, r: number, c: number, entry: string): boolean {
  const text = entry.trim()
  const { numFmt = 'General' } = sheet.getStyle(r, c)
  if (numFmt !== 'General') return false
  const sign = PAIR.exec(text)?.[1]
  // Two fields, rooms or classes that were joined have both codes.
  if (sign) return isPairBeside(sheet, r, c, sign) || namesAbove(sheet, r, c).length > 1
  if (MONTH.test(text)) return isAmong(sheet, r, c, other => MONTH.test(other))
  if (CHEMICAL.test(text)) return isAmong(sheet, r, c, other => CHEMICAL.test(other))
  if (/^\d+\.\d+$/.test(text)) return isNextPosition(sheet, r, c, text)
  if (!DIGITS.test(text) && !CODE.test(text)) return false
  return isNameBeside(sheet, r, c, text) || (!/^\d+$/.test(text) && isLetteredBeside(sheet, r, c))
}
