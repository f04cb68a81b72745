// What an entry has become in its cell where something else may have been meant: a date, a number, a share, or
// data that a query will replace.
import { addr, CODE, isSameName, listedAmount, numberOfText } from '../../core/index.ts'
import { queryOfTable } from '../../data/query/references.ts'
import { SECONDS } from '../../edit/entries/times.ts'
import { formatValue, kindOfFormat, showsDays } from '../../format/index.ts'
import { dataR1, dataR2, tableAt } from '../../tables/index.ts'
import type { CellAt } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { TypingHint } from './typed.ts'

/** A result such as 2-1, which is a day as well. */
const RESULT = /^\d{1,2}-\d{1,2}$/
/** A serial number such as 88E4 or 21E0045. Powers are mostly written as 8.8E5, 1E6 or 25e3. */
const SERIAL = /^(?!10+E)\d{2,}E\d+$|^\d+[eE]0\d+$/
/** A telephone number, a postcode, a part such as 0015E5: as a number it loses some of its signs. */
const isCode = (text: string): boolean => SERIAL.test(text) || CODE.test(text.replace(/[eE]\d+$/, ''))

/** A year, where days are not meant: 1834 is one of 1905. */
const YEAR = /^[12]\d{3}$/

/** An entry that names something, and was read as a date or a number. */
export interface Misread {
  kind: 'date' | 'year' | 'code'
  /** What it was taken for. */
  what: string
  /** What was typed. */
  meant: string | number
}

/** What a text has become that names something; null where a number was meant. */
export function misreadAs(typed: string, value: number, format: string | undefined): Misread | null {
  const date = `a date, ${formatValue(value, 'mmmm d, yyyy').text}`
  if (RESULT.test(typed)) return { kind: 'date', what: date, meant: typed }
  if (YEAR.test(typed) && showsDays(format)) return { kind: 'year', what: date, meant: value }
  return isCode(typed) ? { kind: 'code', what: `a number, ${String(value).toUpperCase()}`, meant: typed } : null
}

/** Says what 21 has become in a cell for percentages, where 21% was meant; null for all others. */
export function wholeShare(typed: string, value: number, sheet: Sheet, { r, c }: CellAt): TypingHint | null {
  const format = sheet.getStyle(r, c).numFmt
  if (value <= 1 || !/^\d+(?:\.\d+)?$/.test(typed) || kindOfFormat(format) !== 'share') return null
  // Among others above 100% it is one more.
  if ([r - 1, r + 1].some(row => row >= 0 && Number(sheet.getValue(row, c)) > 1)) return null
  const text = `${typed} is ${formatValue(value, format).text} in this cell. For ${typed}%, type the percent sign, too.`
  return { kind: 'wholeShare', text }
}

/** 1:01.20 */
const LAP = /^\d{1,2}:[0-5]\d\.\d+$/

/** Says that the seconds above a lap are no time, as 59.98 above 1:01.20: they would come last; null for all others. */
export function secondsAbove(typed: string, sheet: Sheet, { r, c }: CellAt): TypingHint | null {
  const above = LAP.test(typed) && r > 0 ? (sheet.getCell(r - 1, c)?.input ?? '') : ''
  if (!SECONDS.test(above)) return null
  const text = `Numbers such as ${above} in ${addr(r - 1, c)} count for more than any time. For seconds, type 0:${above}.`
  return { kind: 'secondsAbove', text }
}

/** Says that a query will write over what was typed into its data; null for all other cells. */
export function overQueryData(sheet: Sheet, { r, c }: CellAt): TypingHint | null {
  const table = tableAt(sheet, r, c)
  const query = table && queryOfTable(sheet.wb, table.name)
  if (!table || query?.load?.to !== 'table' || r < dataR1(table) || r > dataR2(table)) return null
  const { name } = table.columns[c - table.c1]!
  if (!query.load.cols?.some(own => isSameName(own, name))) return null
  const text = `The next refresh of "${query.name}" will replace this entry. Change it at its source, or write it into a column beside the data.`
  return { kind: 'queryData', text }
}

/** Says how a number of a list was read that has the decimal comma of another country; null for all others. */
export function commasRead(field: string, read: string): TypingHint | null {
  // In 1'250.50 and 1 250.50 only the thousands are parted otherwise.
  if (listedAmount(field.trim()) === read || numberOfText(read) === null) return null
  return { kind: 'commaList', text: `This list has decimal commas: "${field.trim()}" was read as ${read}.` }
}
