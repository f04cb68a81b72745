// How a text writes its numbers and dates: 1.234,5 and 31/12/2024, or 1,234.5 and 12/31/2024. The whole column, or the
// whole text, tells what a single field doesn't. What it has told once holds for later texts that say nothing of it:
// 1,500 alone could be either.
import { parseTime, rememberingValues, wholeYear } from '../../../core/index.ts'
import { decimalOf, listedWithPoint, tabsIn, withPoint } from '../../../core/text-signs.ts'
import { PhoneColumns } from '../../../edit/entries/phones.ts'
import type { CellValue } from '../../../types.ts'
import type { QueryRow, QueryTable, Written, WrittenAs } from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { parseIso } from '../query-values.ts'

type Rows = readonly QueryRow[]

/** The part of a text that is a table: titles may stand above and notes below. */
interface Body {
  /** The heading of a column, or its place where that has none. */
  headingOf(c: number): string
  /**
   * How many more fields of a kind a column has than different words; less than 0 also when more than a few of its
   * fields are `other`.
   */
  lead(c: number, isOfKind: (field: string) => boolean, other: RegExp): number
}

/** A column that begins with this many more words is one of words. */
const MANY_WORDS = 1000
/** Among this many fields of a kind, another one is a slip. */
const FIELDS_A_SLIP = 5

function bodyOf(rows: Rows): Body {
  const isFull = (row: QueryRow): boolean => row.filter(value => value !== null).length >= 0.6 * row.length
  const first = Math.max(1, rows.findIndex(isFull) + 1)
  const lastFull = rows.findLastIndex(isFull)
  // Of a table with many blanks only the header may be full: then all rows count.
  const last = lastFull < first ? rows.length - 1 : lastFull
  const firstFilled = rows[last]?.findIndex(value => value !== null)
  return {
    headingOf: c => String(rows[first - 1]?.[c] ?? c).trim(),
    lead(c, isOfKind, other) {
      let [fields, others] = [0, 0]
      const words = new Set<string>()
      for (let r = first; r <= last; r++) {
        const field = rows[r]![c]
        if (typeof field !== 'string' || words.has(field) || field.trim() === '') continue
        if (isOfKind(field)) fields++
        else if (other.test(field)) others++
        // The last row may begin with "Total".
        else if (/\d/.test(field) || r < last || r === first || c !== firstFilled) words.add(field)
        if (words.size > fields + MANY_WORDS) return -1
      }
      return others * FIELDS_A_SLIP > fields ? -1 : fields - words.size
    },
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

/** Numbers whose point can't part thousands. */
const POINTED = /^[-+]?(?:0|\d*)\.\d+$/
const SURELY_POINTED = /^[-+]?(?:0\.\d+|\d*\.(?:\d{1,2}|\d{4,}))$/
/** 1,500 could be either; 12,5 and 0,500 are sure. */
const SURE = /,(?!\d{3}(?!\d))|\.\d{3},|(?<![\d.])0,/
/** Where the comma isn't usual, 1,2 may be a list; only such as 12,50 and 0,500, 1,2345 and 1,234E-5 are sure. */
const SURE_ELSEWHERE = /,(?:\d\d|\d{4,})(?!\d)|(?<![\d.,])0,\d{3}|,\d+[eE]/

const isNumber = (field: string): boolean => withPoint(field) !== null
const NOTHING = /(?!)/

interface Commas {
  /** Columns of numbers with decimal commas. */
  columns: readonly number[]
  /** All numbers have them, wherever they stand. */
  isAll?: boolean
  /** What the numbers tell of later texts. */
  told: Written
}
const NO_COMMAS: Commas = { columns: [], told: {} }

function* findCommas(rows: Rows, text: string, delimiter: string, known: Written): Work<Commas> {
  // Between semicolons the comma is usual, between tabs many numbers may tell it.
  const isUsual = delimiter === ';' || (delimiter === '\t' && tabsIn(text).decimal === ',')
  const mayHaveCommas = delimiter === ',' ? QUOTED.test(text) : decimalOf(text) === ','
  const hasPoints = !mayHaveCommas && delimiter !== ','
  const { decimal, commas = [] } = known
  if (!mayHaveCommas && decimal !== ',' && commas.length === 0) {
    return { columns: [], told: hasPoints ? { decimal: '.' } : {} }
  }

  const body = bodyOf(rows)
  // Where the sign is known, half of the fields are enough.
  const least = decimal === ',' ? 0 : 1
  const numbers: number[] = []
  for (let c = 0; c < (rows[0]?.length ?? 0); c++) {
    if (body.lead(c, isNumber, POINTED) >= least || commas.includes(body.headingOf(c))) numbers.push(c)
    yield
  }
  const holds = (c: number, sign: RegExp): boolean => rows.some(row => typeof row[c] === 'string' && sign.test(row[c]))
  const sign = isUsual ? SURE : SURE_ELSEWHERE
  const isSure = (field: CellValue | undefined): boolean =>
    typeof field === 'string' && sign.test(field) && isNumber(field)
  const sure = numbers.filter(c => rows.some(row => isSure(row[c])))
  // A sure column tells how to read the others: 1.500 is a thousand and a half there. So it is between semicolons.
  const tellsAll = sure.length > 0 && (isUsual || sure.some(c => holds(c, /\.\d{3},\d/)))
  if (tellsAll) {
    return { columns: numbers, isAll: isUsual, told: { decimal: ',', commas: sure.map(body.headingOf) } }
  }

  const isKnown = (c: number): boolean => commas.includes(body.headingOf(c))
  const all = rows[0]?.keys() ?? []
  const isOver = hasPoints && Iterator.from(all).some(c => isKnown(c) && holds(c, SURELY_POINTED))
  if (isOver) return NO_COMMAS
  // Where fields are cut at semicolons, the comma is the decimal sign, unless the numbers have said otherwise.
  if (decimal === ',' || (isUsual && decimal === undefined)) return { columns: numbers, isAll: true, told: {} }
  const own = numbers.filter(c => sure.includes(c) || isKnown(c))
  return { columns: own, told: own.length > 0 ? { commas: own.map(body.headingOf) } : {} }
}

/** One and a half, or a thousand and a half where the comma parts thousands. */
const EITHER = /^[-+]?\d{1,3}(?:,\d{3})+$/

/** Gives numbers with decimal commas points: all in these columns, elsewhere those that would be read as others. */
function* withPoints(rows: readonly CellValue[][], columns: readonly number[], isAll = false): Work<void> {
  const numbers = new Set(columns)
  for (let c = 0; c < (rows[0]?.length ?? 0); c++) {
    const isNumeric = numbers.has(c)
    if (!isNumeric && !isAll) continue
    const phones = new PhoneColumns()
    const typed = rows.map(row => {
      const field = row[c]
      if (typeof field !== 'string' || !(isNumeric || EITHER.test(field))) return field
      const number = listedWithPoint(field) ?? field
      phones.add(0, field, number)
      return number
    })
    for (const [i, value] of typed.entries()) if (value !== undefined && !phones.has(0)) rows[i]![c] = value
    yield
  }
}

/** Has the numbers of a text read as they are written, and gives what they tell of it. */
function* readNumbers(
  rows: readonly CellValue[][],
  text: string,
  delimiter: string,
  chosen: Written['decimal'],
  known: Written,
): Work<Commas & { isAll: boolean }> {
  if (chosen === '.') return { ...NO_COMMAS, isAll: false }
  if (chosen === ',') {
    const body = bodyOf(rows)
    const columns = [...(rows[0]?.keys() ?? [])]
    const numbers = columns.filter(c => body.lead(c, isNumber, NOTHING) >= 0)
    yield* withPoints(rows, numbers, true)
    return { columns: numbers, told: {}, isAll: true }
  }
  const { columns, isAll = false, told } = yield* findCommas(rows, text, delimiter, known)
  yield* withPoints(rows, columns, isAll)
  return { columns, told, isAll }
}

// ---- dates ----

const DATE = /^(\d{1,2})([/.-])(\d{1,2})\2(\d{4}|(?<=\d\d.\d\d.)\d\d)(?:[T ](\d\d?:\d\d.*))?$/

/** A date such as 31/12/2024 as 2024-12-31; null for any other text. */
function dayFirstDate(field: string): string | null {
  const parts = DATE.exec(field.trim())
  if (!parts) return null
  const [, day = '', , month = '', year = '', time] = parts
  const iso = `${year.length > 2 ? year : wholeYear(Number(year))}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  if (!parseIso(iso)) return null
  if (time === undefined) return iso
  const typed = time.replace(',', '.')
  return parseTime(typed) && `${iso} ${typed}`
}

type ReadDate = (field: string) => string | null

/** Dates that can't have the day first. */
const isMonthFirst = (field: string): boolean => Number(DATE.exec(field.trim())?.[3]) > 12

/** The columns that hold dates below their header, at least `least` more than different words. */
function dateColumns({ cols, rows }: QueryTable, read: ReadDate, least: number): number[] {
  const body = bodyOf(rows)
  const isDate = (field: CellValue | undefined): boolean => typeof field === 'string' && read(field) !== null
  const isEither = (field: string): boolean => isDate(field) || isMonthFirst(field)
  return cols.flatMap((_, c) =>
    body.lead(c, isEither, NOTHING) >= least && rows.some(row => isDate(row[c])) ? [c] : [],
  )
}

/** Whether the dates of a table have the day first; undefined where they could be read either way. */
function isDayFirst(table: QueryTable): boolean | undefined {
  const read = rememberingValues(dayFirstDate)
  let sure = 0
  for (const c of dateColumns(table, read, 1)) {
    for (const row of table.rows) {
      const field = row[c]
      if (typeof field !== 'string') continue
      const [, day, separator] = DATE.exec(field.trim()) ?? []
      if (isMonthFirst(field)) sure--
      else if ((separator === '.' || Number(day) > 12) && read(field)) sure++
    }
  }
  return sure === 0 ? undefined : sure > 0
}

/** The table with such dates in the form that everything reads alike. */
function withDayFirst(table: QueryTable): QueryTable {
  const read = rememberingValues(dayFirstDate)
  const places = dateColumns(table, read, 0)
  if (places.length === 0) return table
  const rows = table.rows.map(row => {
    const copy = row.slice()
    for (const c of places) copy[c] = (typeof row[c] === 'string' && read(row[c])) || row[c]!
    return copy
  })
  return { ...table, rows }
}

// ---- both ----

/** What is known already stays; what is new joins it. */
function joined(known: Written, told: Written): Written {
  const commas = known.decimal === '.' ? [] : [...new Set([...(known.commas ?? []), ...(told.commas ?? [])])]
  return { ...told, ...known, ...(commas.length > 0 && { commas }) }
}

/**
 * The table of a text with its numbers and dates as they are typed here. `chosen` is what people say of the text,
 * `known` what earlier texts of the same source told; comes with what is known by now.
 */
export function* readWritten(
  table: QueryTable,
  text: string,
  delimiter: string,
  chosen: WrittenAs,
  known: Written,
): Work<[QueryTable, Written]> {
  const rows = table.rows as CellValue[][]
  const { told, columns, isAll } = yield* readNumbers(rows, text, delimiter, chosen.decimal, known)
  const proven = chosen.dayFirst === undefined ? isDayFirst(table) : undefined
  // Who has commas before the decimals begins dates with the day.
  const isFirst = chosen.dayFirst ?? proven ?? known.dayFirst ?? (isAll || told.decimal === ',')
  const found = joined(known, { ...told, ...(proven !== undefined && { dayFirst: proven }) })
  const read = isFirst ? withDayFirst(table) : table
  if (!isAll) return [read, found]
  const cols = read.cols.map((col, c) => ({
    ...col,
    hasCommas: true,
    ...(!columns.includes(c) && { hasPoints: true }),
  }))
  return [{ ...read, cols }, found]
}
