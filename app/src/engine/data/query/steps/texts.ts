// Steps that change values: replacing, changing texts, and columns cut into parts or joined.
import { isDecimal } from '../../../core/numbers.ts'
import { withPoint } from '../../../core/text-signs.ts'
import { literalPattern } from '../../../core/texts.ts'
import type { CellValue } from '../../../types.ts'
import {
  type QueryColumn,
  QueryError,
  type QueryTable,
  type StepOf,
  type TextChange,
} from '../../../workbook/query-records.ts'
import type { Work } from '../environment.ts'
import { convert, isBlank, shower } from '../query-values.ts'
import { eachRow, mapColumns, mapRows, placeOf, placesOf, retyped, uniqueName, writtenLike } from './table.ts'

/** A new text out of an old one of a column: a number that has come out of it is written as it is typed here. */
function comingFrom({ hasCommas }: QueryColumn, old: string, now: string): string {
  const isRead = !hasCommas || now === old || withPoint(old) !== null
  return isRead ? now : (withPoint(now) ?? now)
}

// ---- replacing ----

/** Replaces a text wherever it occurs, in any letter case. */
function replacerInAnyCase(find: string, by: string): (text: string) => string {
  const pattern = new RegExp(literalPattern(find), 'giu')
  return text => text.replace(pattern, () => by)
}

function replacer(column: QueryColumn, step: StepOf<'replace'>): (value: CellValue) => CellValue {
  const { type } = column
  const { find = '', replace: by = '', whole, matchCase } = step
  const inText = matchCase === false ? replacerInAnyCase(find, by) : (text: string): string => text.split(find).join(by)
  const typed = type === 'any' || type === 'text' ? by : convert(by, type)
  const show = shower(type)
  return value => {
    if (typeof value === 'string' && value !== '' && !whole) {
      return find === '' ? value : comingFrom(column, value, inText(value))
    }
    if (isBlank(value) ? find !== '' : show(value) !== find) return value
    return type === 'any' && typeof value === 'number' ? convert(by, 'number') : typed
  }
}

export function* replace(table: QueryTable, step: StepOf<'replace'>): Work<QueryTable> {
  const places = placesOf(table, step.cols)
  const by = convert(step.replace ?? '', 'number')
  // A column of whole numbers that gets 2.5 is one of decimals.
  const wholes = isDecimal(by) ? places.filter(c => table.cols[c]!.type === 'whole') : []
  const cols = retyped(table.cols, wholes, 'number')
  return yield* mapColumns(
    { cols, rows: table.rows },
    places.map(c => [c, replacer(cols[c]!, step)]),
  )
}

// ---- changing texts ----

/** Every word with a capital; what follows an apostrophe or a digit is no word of its own. */
export const titleCase = (text: string): string =>
  text.toLowerCase().replace(/(^|[^\p{L}\p{M}\p{N}'’])(\p{L})/gu, (_, before, letter) => before + letter.toUpperCase())

const CHANGES: { readonly [fn in TextChange]: (text: string, arg: string) => string } = {
  upper: text => text.toUpperCase(),
  lower: text => text.toLowerCase(),
  proper: titleCase,
  trim: text => text.trim().replace(/\s+/g, ' '),
  clean: text => text.replace(/[\0-\x1f\x7f]/g, ''),
  prefix: (text, arg) => arg + text,
  suffix: (text, arg) => text + arg,
}

export function* text(table: QueryTable, { cols, fn, arg = '' }: StepOf<'text'>): Work<QueryTable> {
  const places = placesOf(table, cols)
  if (!Object.hasOwn(CHANGES, fn)) throw new QueryError('That text change is not known.')
  const change = CHANGES[fn]
  const changed = yield* mapColumns(
    table,
    places.map(c => {
      const show = shower(table.cols[c]!.type)
      return [c, value => (isBlank(value) || typeof value === 'object' ? value : change(show(value), arg))]
    }),
  )
  return { cols: retyped(table.cols, places, 'text'), rows: changed.rows }
}

// ---- one column into several, several into one ----

/** The largest number of columns that a split makes by itself. */
const MOST_PARTS = 1000

function cutter(delim: string, at: StepOf<'split'>['at']): (text: string) => string[] {
  if (at !== 'left' && at !== 'right') return text => text.split(delim)
  return text => {
    const place = at === 'left' ? text.indexOf(delim) : text.lastIndexOf(delim)
    return place < 0 ? [text] : [text.slice(0, place), text.slice(place + delim.length)]
  }
}

export function* split(table: QueryTable, step: StepOf<'split'>): Work<QueryTable> {
  const { col, delim = ',', at, max = MOST_PARTS } = step
  const c = placeOf(table, col)
  if (delim === '') throw new QueryError('Pick a delimiter to split the column by.')
  const column = table.cols[c]!
  const show = shower(column.type)
  const cutUp = cutter(delim, at)
  const parts: CellValue[][] = []
  let most = 1
  yield* eachRow(table.rows, row => {
    const whole = isBlank(row[c]) ? null : show(row[c]!)
    const cells = whole === null ? [null] : cutUp(whole).map(part => comingFrom(column, whole, part))
    if (cells.length > most) most = cells.length
    parts.push(cells)
  })
  const count = Math.max(Math.min(most, max), 1)

  const others = table.cols.filter((_, other) => other !== c)
  const made: QueryColumn[] = []
  for (let i = 1; i <= count; i++) {
    const name = uniqueName([...others, ...made], `${col}.${i}`)
    made.push({ ...writtenLike([column]), name, type: 'text', isCut: true })
  }
  const rows = yield* mapRows(table.rows, (row, r) => {
    const cells = parts[r]!
    if (cells.length > count) cells.push(cells.splice(count - 1).join(delim))
    while (cells.length < count) cells.push(null)
    return [...row.slice(0, c), ...cells, ...row.slice(c + 1)]
  })
  return { cols: table.cols.toSpliced(c, 1, ...made), rows }
}

export function* merge(table: QueryTable, { cols, sep = '', as }: StepOf<'merge'>): Work<QueryTable> {
  const places = placesOf(table, cols)
  if (places.length < 2) throw new QueryError('Pick two or more columns to merge.')
  const kept = table.cols.flatMap((_, c) => (places.includes(c) ? [] : [c]))
  const first = Math.min(...places)
  const shows = places.map(c => shower(table.cols[c]!.type))
  const name = uniqueName(
    kept.map(c => table.cols[c]!),
    as || 'Merged',
  )
  const rows = yield* mapRows(table.rows, row => {
    const merged = kept.map(c => row[c]!)
    merged.splice(first, 0, places.map((c, i) => shows[i]!(row[c]!)).join(sep))
    return merged
  })
  const keptCols = kept.map(c => table.cols[c]!)
  return { cols: keptCols.toSpliced(first, 0, { name, type: 'text' }), rows }
}
