// Text files: what their bytes say, and delimited text as rows of fields. Files of a million lines are read in slices.

import { MAX_COLS } from '../../../core/address.ts'
import { DelimitedText } from '../../../core/delimited.ts'
import { textIn } from '../../../core/platform.ts'
import { NAMED_SEPARATOR } from '../../../core/text-signs.ts'
import { withWholeLetters } from '../../../core/texts.ts'
import type { CellValue } from '../../../types.ts'
import { QueryError, type QueryTable, type Written, type WrittenAs } from '../../../workbook/query-records.ts'
import { finish, type Work } from '../environment.ts'
import { numberedColumns } from '../steps/table.ts'
import { checkSize } from './size.ts'
import { readWritten } from './written.ts'

// ---- encodings ----

const BYTES_TRIED = 2000

/**
 * The encoding that the first bytes tell: by a mark, or because UTF-16 has a byte 0 in each digit, blank and line
 * break, always on the same side.
 */
function markedEncoding(bytes: Uint8Array): string | null {
  const [a, b, c] = bytes
  if (a === 0xff && b === 0xfe) return 'utf-16le'
  if (a === 0xfe && b === 0xff) return 'utf-16be'
  if (a === 0xef && b === 0xbb && c === 0xbf) return 'utf-8'
  const start = bytes.subarray(0, BYTES_TRIED)
  const zeros = [0, 0] as [number, number]
  for (let i = 0; i < start.length; i++) if (start[i] === 0) zeros[i % 2]!++
  const [first, second] = zeros
  if ((first > 0 && second > 0) || (first + second) * 20 < start.length || first === second) return null
  return first > 0 ? 'utf-16be' : 'utf-16le'
}

/**
 * The text of a file's bytes. A mark at its start decides, then the encoding that was chosen; without either it is
 * UTF-8, or Western European where that fails.
 */
export function decodeText(bytes: Uint8Array, encoding?: string): string {
  for (const name of [markedEncoding(bytes), encoding === 'auto' ? null : encoding, 'utf-8']) {
    const text = name ? textIn(name, bytes) : null
    if (text !== null) return text
  }
  return textIn('windows-1252', bytes) ?? ''
}

// ---- delimiters ----

/** In the order in which they win when they fit equally well. */
const DELIMITERS = [',', '\t', ';', '|']
const LINES_TRIED = 20

/** Characters of a line that are looked at. */
const LONGEST_LINE = 200_000

/** The first lines of a text that aren't blank, as far as they are looked at. */
function firstLines(text: string, count: number): string[] {
  const lines: string[] = []
  for (let at = 0; at < text.length && lines.length < count; ) {
    const end = text.indexOf('\n', at)
    const line = text.slice(at, Math.min(end < 0 ? text.length : end, at + LONGEST_LINE))
    if (line.trim() !== '') lines.push(line.endsWith('\r') ? line.slice(0, -1) : line)
    at = end < 0 ? text.length : end + 1
  }
  return lines
}

/**
 * How often the most frequent of some numbers of fields occurs, and that number. One field is no cut; nor are two below
 * a line of one, for that is a list of texts with a sign inside.
 */
function usualCount(counts: readonly number[]): { lines: number; fields: number } {
  const usual = { lines: 0, fields: 0 }
  for (const fields of new Set(counts)) {
    const lines = counts.filter(count => count === fields).length
    if (fields > (counts[0]! > 1 ? 1 : 2) && lines > usual.lines) Object.assign(usual, { lines, fields })
  }
  return usual
}

/**
 * The character that cuts most of the first lines into equally many fields: a title may stand above them. One that cut
 * earlier texts of the same source does so again, unless another cuts more of the lines.
 */
export function detectDelimiter(text: string, known?: string): string {
  const named = NAMED_SEPARATOR.exec(text)?.[1]
  if (named) return named
  const lines = firstLines(text, LINES_TRIED)
  const usual = (delimiter: string) => usualCount(lines.map(line => parseCsv(line, delimiter)[0]?.length ?? 0))
  let best = known ?? ','
  let most = known === undefined ? { lines: 0, fields: 0 } : { ...usual(known), fields: Infinity }
  for (const delimiter of DELIMITERS) {
    const found = usual(delimiter)
    if (found.lines < most.lines || (found.lines === most.lines && found.fields <= most.fields)) continue
    best = delimiter
    most = found
  }
  return best
}

// ---- fields ----

const ROWS_AT_ONCE = 4096

/** Longer fields are no values of a table: the text is something else. */
const LONGEST_FIELD = 1_000_000

/**
 * The fields of the next line whose columns are aligned with blanks: several may stand between them. An empty text in
 * quotes is a field.
 */
function nextAligned(reader: DelimitedText): string[] | null {
  const bounds: number[] = []
  return reader.next(bounds)?.filter((_, i) => bounds[2 * i]! < bounds[2 * i + 1]!) ?? null
}

/** The rows of a delimited text, each a list of its fields. */
function* csvRows(text: string, delimiter = ','): Work<string[][]> {
  const rows: string[][] = []
  const reader = new DelimitedText(text, delimiter, '"', MAX_COLS)
  let width = 0
  const next = () => (delimiter === ' ' ? nextAligned(reader) : reader.next())
  for (let start = 0, row = next(); row; start = reader.at, row = next()) {
    rows.push(row)
    if (reader.at - start > LONGEST_FIELD && row.some(({ length }) => length > LONGEST_FIELD)) {
      throw new QueryError(`Row ${rows.length} of this text is too long for a cell. Is it a table?`)
    }
    if (row.length > width) checkSize(rows.length, (width = row.length))
    if (rows.length % ROWS_AT_ONCE > 0) continue
    checkSize(rows.length, width)
    yield
  }
  return rows
}

export const parseCsv = (text: string, delimiter = ','): string[][] => finish(csvRows(text, delimiter))

// ---- rows as a table ----

export const maxLen = (rows: readonly (readonly unknown[])[]): number =>
  rows.reduce((most, row) => Math.max(most, row.length), 0)

/**
 * A table of rows that have no headers yet. The rows become the table's own: all get one length, and no empty texts.
 */
export function rowsTable(rows: CellValue[][]): QueryTable {
  const width = maxLen(rows)
  for (const row of rows) {
    for (let c = 0; c < row.length; c++) if (row[c] === '' || row[c] === undefined) row[c] = null
    while (row.length < width) row.push(null)
  }
  return { cols: numberedColumns(width), rows }
}

const isOne = (delimiter: string | undefined): delimiter is string => delimiter?.length === 1

/**
 * Delimited text as a table, its numbers and dates as they are typed here. `chosen` is what people say of the text,
 * `known` what earlier ones of the same source told, by their separators.
 */
export function* textTable(text: string, chosen: WrittenAs = {}, known: readonly Written[] = []): Work<QueryTable> {
  const usual = known.find(({ delim }) => isOne(delim))?.delim
  const delim = isOne(chosen.delim) ? chosen.delim : detectDelimiter(text, usual)
  const table = rowsTable(yield* csvRows(withWholeLetters(text.replace(NAMED_SEPARATOR, '')), delim))
  // A text that isn't cut at all says nothing of how others are.
  const key = table.cols.length > 1 ? { delim } : {}
  const own = known.find(written => written.delim === key.delim) ?? key
  const [read, found] = yield* readWritten(table, text, delim, chosen, own)
  return {
    ...read,
    found: known.includes(own) ? known.map(written => (written === own ? found : written)) : [...known, found],
  }
}
