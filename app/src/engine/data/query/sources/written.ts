// Numbers and dates of text files as people write them in other countries: 1.234,5 and 31/12/2024. The whole column, or
// the whole file, tells what a single field doesn't.
import { parseTime, wholeYear } from '../../../core/index.ts'
import { decimalOf, withPoint } from '../../../core/text-signs.ts'
import type { CellValue } from '../../../types.ts'
import type { QueryRow, QueryTable } from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { parseIso, remembered } from '../query-values.ts'

/** For each word in a column, this many of its fields must be of the column's kind. */
const FIELDS_A_WORD = 4

/**
 * Tells whether a column holds fields of a kind, between the header and the end of a table: titles may stand above and
 * notes below, and its last row may begin with "Total". A few words such as "n/a" don't count; anything with digits does.
 */
function columnTest(rows: QueryTable['rows']): (c: number, isOfKind: (field: string) => boolean) => boolean {
  const isFull = (row: QueryRow): boolean => row.filter(value => value !== null).length >= 0.6 * row.length
  const first = Math.max(1, rows.findIndex(isFull) + 1)
  const lastFull = rows.findLastIndex(isFull)
  // Of a table with many blanks only the header may be full: then all rows count.
  const last = lastFull < first ? rows.length - 1 : lastFull
  const firstFilled = rows[last]?.findIndex(value => value !== null)
  return (c, isOfKind) => {
    let [fields, words] = [0, 0]
    for (let r = first; r <= last; r++) {
      const field = rows[r]![c]
      if (typeof field !== 'string' || field.trim() === '') continue
      if (isOfKind(field)) fields++
      else if (/\d/.test(field)) return false
      else if (r < last || r === first || c !== firstFilled) words++
    }
    return words * FIELDS_A_WORD <= fields
  }
}

// ---- numbers ----

/** Between commas, a number with a decimal comma stands in quotes. */
const QUOTED = /"[-+]?[\d.]*\d,\d\d-?"/

/** Whether people who write a language have a comma before the decimals. */
export function hasDecimalComma(language: string | undefined): boolean {
  try {
    return language !== undefined && new Intl.NumberFormat(language).format(1.5).includes(',')
  } catch {
    return false
  }
}

/** Whether a text may hold numbers with decimal commas at all. */
export const mayHaveCommas = (text: string, delimiter: string): boolean =>
  delimiter === ',' ? QUOTED.test(text) : decimalOf(text) === ','

/** Gives numbers with decimal commas points, in columns that hold hardly anything else. */
export function* setPoints(rows: readonly CellValue[][], delimiter: string): Work<void> {
  const isSemicolon = delimiter === ';'
  // 1,500 could be either; 12,5 and 0,500 are sure. Where the comma isn't usual, 1,2 may be a list, and only 12,50 is sure.
  const sign = isSemicolon ? /,(?!\d{3}(?!\d))|\.\d{3},|(?<![\d.])0,/ : /,\d\d(?!\d)/
  const isSure = (field: CellValue | undefined): boolean =>
    typeof field === 'string' && sign.test(field) && withPoint(field) !== null
  const isAll = columnTest(rows)
  const numbers: number[] = []
  for (let c = 0; c < (rows[0]?.length ?? 0); c++) {
    if (isAll(c, field => withPoint(field) !== null)) numbers.push(c)
    yield
  }
  const sure = numbers.filter(c => rows.some(row => isSure(row[c])))
  // A sure column tells how to read the others: 1.500 is a thousand and a half there. So it is between semicolons.
  const holds = (c: number, sign: RegExp): boolean => rows.some(row => typeof row[c] === 'string' && sign.test(row[c]))
  const tellsAll = sure.length > 0 && (isSemicolon || sure.some(c => holds(c, /\.\d{3},\d/)))
  const changed = tellsAll ? numbers : isSemicolon ? numbers.filter(c => !holds(c, /\d,/)) : sure
  for (const c of changed) {
    for (const row of rows) {
      const field = row[c]
      if (typeof field === 'string') row[c] = withPoint(field) ?? field
    }
    yield
  }
}

// ---- dates ----

const DAY_FIRST = /^(\d{1,2})([/.-])(\d{1,2})\2(\d{4}|(?<=\d\d.\d\d.)\d\d)(?:[T ](\d\d?:\d\d.*))?$/

/** A date such as 31/12/2024 as 2024-12-31; null for any other text. */
function dayFirstDate(field: string): string | null {
  const parts = DAY_FIRST.exec(field.trim())
  if (!parts) return null
  const [, day = '', , month = '', year = '', time] = parts
  const iso = `${year.length > 2 ? year : wholeYear(Number(year))}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  if (!parseIso(iso)) return null
  if (time === undefined) return iso
  const typed = time.replace(',', '.')
  return parseTime(typed) && `${iso} ${typed}`
}

type ReadDate = (field: string) => string | null

/** The columns that hold dates with the day first below their header, and hardly anything else. */
function dayFirstColumns({ cols, rows }: QueryTable, read: ReadDate): number[] {
  const isAll = columnTest(rows)
  const isDate = (field: CellValue | undefined): boolean => typeof field === 'string' && read(field) !== null
  return cols.flatMap((_, c) => (isAll(c, isDate) && rows.some(row => isDate(row[c])) ? [c] : []))
}

/** Whether a text file writes dates with the day first: some of them can't be read otherwise. */
export function isDayFirst(table: QueryTable): boolean {
  const isSure = (field: CellValue | undefined): boolean => {
    const [, day, separator] = DAY_FIRST.exec(String(field ?? '').trim()) ?? []
    return separator === '.' || Number(day) > 12
  }
  return dayFirstColumns(table, remembered(dayFirstDate)).some(c => table.rows.some(row => isSure(row[c])))
}

/** The table with such dates in the form that everything reads alike. */
export function withDayFirst(table: QueryTable): QueryTable {
  const read = remembered(dayFirstDate)
  const places = dayFirstColumns(table, read)
  if (places.length === 0) return table
  const rows = table.rows.map(row => {
    const copy = row.slice()
    for (const c of places) copy[c] = (typeof row[c] === 'string' && read(row[c])) || row[c]!
    return copy
  })
  return { ...table, rows }
}
