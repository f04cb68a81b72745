// The text that a file held when it was opened, line by line. What was not changed since is written as it stands
// there: its quotes, its line ends, how many fields a line has, and numbers and dates as they were written.

import { DelimitedText, quotedField } from '../../core/delimited.ts'
import { listedAmount, parseInput } from '../../core/index.ts'
import { type TextSigns, withPoint } from '../../core/text-signs.ts'
import { withWholeLetters } from '../../core/texts.ts'
import type { ListedColumns } from '../../edit/entries/columns.ts'
import { isPhone } from '../../edit/entries/phones.ts'
import { isFormulaText } from '../../workbook/input.ts'
import { columnsOfText } from './read.ts'

/** A file's text and the signs that it was read with. */
export interface TextSource {
  text: string
  signs: TextSigns
}

/** Whether a cell still is what a field was read as, although it would be written in another way. */
export type IsUnchanged = (c: number, field: string) => boolean

/**
 * Times without seconds, without hours or without minutes, and months with a short year: their
 * column may tell that they mean more.
 */
const SHORT = /^\s*(?:\d{1,2}:\d\d(?:[.,]\d+)?|[1-5]\d[.,]\d+|[a-z]+-\d\d)\s*$/i
/** Texts of files that may have such months, or short times beside longer ones or laps. */
const MAY_HAVE_MONTHS = /(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*-\d\d(?!\d)/i
const SHORT_TIME = /(?<![\d:])\d\d?:\d\d(?![\d:])/
const OTHER_TIME = /\d:\d\d[:.]\d/
const LAP_WITH_COMMA = /\d:\d\d,\d/

/** Whether a text may have columns that make more of their fields: only then it is worth reading these. */
const mayBeShort = ({ text, signs }: TextSource): boolean =>
  MAY_HAVE_MONTHS.test(text) ||
  (SHORT_TIME.test(text) && (OTHER_TIME.test(text) || (signs.decimal === ',' && LAP_WITH_COMMA.test(text))))

/** Lines that are passed over in search of the one that a changed row was. */
const MOST_PASSED = 5

/** Lines between two pauses. */
const LINES_A_STEP = 5000

const lineEndOf = (line: string): string => /(?:\r*\n|\r)$/.exec(line)?.[0] ?? ''

/** How many fields there are up to the last that holds something. */
function filled(fields: readonly string[]): number {
  let count = fields.length
  while (count > 0 && fields[count - 1]!.trim() === '') count--
  return count
}

export class SourceLines {
  readonly #text: string
  readonly #signs: TextSigns
  /** Where each line begins, and the end of the text. */
  readonly #starts: number[] = [0]
  /** Lines by what they say, to find those again that were moved. */
  readonly #places = new Map<number, number>()
  /** The formulas of the text, as they stand there. */
  readonly formulas = new Set<string>()
  /** Whether it has amounts such as 950.50-: then 3- may be a number, too. */
  readonly #hasMinusBehind: boolean
  /** What parts the thousands of its amounts, if not what is usual. */
  #thousands: string | undefined
  /** What the columns told when the text was read; null where it has nothing that they could tell. */
  #columns: ListedColumns | null = null
  /** Fields that their column made more of, by their new column and as they stand there: what they were read as. */
  readonly #short = new Map<string, { c: number; field: string; meant: string }>()
  /** Fields of the widest line, up to its last that holds something. */
  #widest = 0
  /** Blank lines at the end begin here. */
  #blankFrom = 0
  /** The line that the next row is expected to be. */
  #at = 0
  /** The line end that is due before the next line. */
  #due: string | null = null

  private constructor({ text, signs }: TextSource) {
    this.#text = text
    this.#signs = signs
    this.#hasMinusBehind = /[.,]\d+-(?!\d)/.test(text)
  }

  /**
   * Looks through a text, with pauses at which nothing is written yet. Without `keepsShort`, fields that only their
   * column explains are written so that they need no explanation.
   */
  static *reading(source: TextSource, keepsShort = true): Generator<number, SourceLines> {
    const lines = new SourceLines(source)
    const { text, signs } = source
    if (keepsShort && mayBeShort(source)) lines.#columns = (yield* columnsOfText(text, signs)).columns
    const reader = new DelimitedText(text, signs.separator)
    for (let record = reader.next(), i = 0; record; record = reader.next(), i++) {
      lines.#starts.push(reader.at)
      const count = filled(record)
      lines.#widest = Math.max(lines.#widest, count)
      if (count > 0) {
        lines.#places.set(lines.#markOf(lines.#columns ? record.map((field, c) => lines.#meant(c, field)) : record), i)
        for (const field of record) {
          if (isFormulaText(field)) lines.formulas.add(field)
          lines.#thousands ??= lines.#thousandsIn(field)
        }
        lines.#blankFrom = i + 1
      }
      if (i % LINES_A_STEP === LINES_A_STEP - 1) yield 0
    }
    return lines
  }

  /** A number with the thousands parted as in this text: 1'234.50 for 1,234.50. */
  withThousands(field: string): string {
    if (!this.#thousands) return field
    const parted = field.replace(/(?<=\d),(?=\d{3}(?!\d))/g, this.#thousands)
    // Beside decimal points, 1 300 without cents would be read as a text.
    return this.#signs.decimal === '.' && this.#plain(parted) === parted ? field : parted
  }

  #thousandsIn(field: string): string | undefined {
    const sign = /\d(['’\u00a0\u202f ])\d{3}(?!\d)/.exec(field)?.[1]
    return sign && !isPhone(field) && this.#plain(field) !== field ? sign : undefined
  }

  /**
   * The text of a row, with the line end before it. `columns` is how many the sheet has, and `filled` how many up to the
   * last that holds something.
   */
  line(row: readonly string[], columns: { all: number; filled: number }, isUnchanged: IsUnchanged): string {
    // Lines as long as the widest one stay so beside a new column: other programs refuse those that lack a field.
    const width = columns.filled > this.#widest && filled(row) > 0 ? columns.filled : 0
    let place = this.#at
    let fields = this.#fields(place)
    if (!this.#saysSame(fields, row)) {
      const moved = this.#places.get(this.#markOf(row))
      const found = moved === undefined ? null : this.#fields(moved)
      if (found && this.#saysSame(found, row)) {
        place = moved!
        fields = found
      } else {
        place = this.#closest(place, row)
        this.#at = place + 1
        const changed = this.#changed(place, row, { gone: this.#widest - columns.all, width }, isUnchanged)
        return this.#after(changed, this.#line(place))
      }
    }
    this.#at = place + 1
    const line = this.#line(place)
    const more = fields.length < this.#widest ? 0 : Math.max(0, width - fields.length)
    return this.#after(line.slice(0, line.length - lineEndOf(line).length) + this.#signs.separator.repeat(more), line)
  }

  /** What follows the last row: blank lines, and a line end if the file had one. */
  end(): string {
    const rest = this.#text.slice(this.#starts[Math.max(this.#at, this.#blankFrom)] ?? this.#text.length)
    const hasEnd = lineEndOf(this.#text) !== ''
    return hasEnd ? (this.#due ?? '') + rest : ''
  }

  #after(text: string, line: string): string {
    const before = this.#due ?? ''
    this.#due = lineEndOf(line) || this.#usualEnd
    return before + text
  }

  get #usualEnd(): string {
    return lineEndOf(this.#text.slice(0, this.#starts[1])) || '\r\n'
  }

  /** A line with its end; nothing below the last one. */
  #line(place: number): string {
    const end = this.#text.length
    return this.#text.slice(this.#starts[place] ?? end, this.#starts[place + 1] ?? end)
  }

  #fields(place: number, bounds?: number[]): string[] {
    if (place >= this.#starts.length - 1) return []
    return new DelimitedText(this.#line(place), this.#signs.separator).next(bounds) ?? []
  }

  /**
   * A field in one way of writing: letters may be in parts, and numbers may part their thousands in several ways.
   */
  #plain(field: string): string {
    const letters = withWholeLetters(field)
    const whole = this.#hasMinusBehind ? letters.replace(/^(\d+)-$/, '-$1') : letters
    return this.#signs.decimal === ',' ? (withPoint(whole) ?? whole) : listedAmount(whole)
  }

  /** What a field of a column was read as: 42:15 among the times of runners as 0:42:15. */
  #meant(c: number, field: string): string {
    return this.#columns && SHORT.test(field) ? (this.#columns.typed(c, this.#plain(field)) ?? field) : field
  }

  #isSame(c: number, field: string | undefined, now: string): boolean {
    if (field === now) return true
    if (field === undefined || field.trim() === '') return now === ''
    const meant = this.#meant(c, field)
    const isSame = this.#plain(meant) === this.#plain(now)
    if (isSame && meant !== field) this.#short.set(`${c} ${field}`, { c, field, meant })
    return isSame
  }

  /** Whether the text that was written is read as this one was: columns that were sorted or cut may tell less. */
  *isReadAlike(text: string): Generator<number, boolean> {
    if (this.#short.size === 0) return true
    const { columns } = yield* columnsOfText(text, this.#signs)
    const valueIn = (typed: string): unknown => parseInput(typed).value
    return this.#short
      .values()
      .every(({ c, field, meant }) => valueIn(columns.typed(c, this.#plain(field)) ?? `'${field}`) === valueIn(meant))
  }

  #saysSame(fields: readonly string[], row: readonly string[]): boolean {
    const count = filled(row)
    if (filled(fields) !== count) return false
    for (let c = 0; c < count; c++) if (!this.#isSame(c, fields[c], row[c]!)) return false
    return true
  }

  /** The line that a changed row most likely was, where the next one isn't like it: some were deleted in between. */
  #closest(next: number, row: readonly string[]): number {
    const half = filled(row) / 2
    for (let place = next; place <= next + MOST_PASSED; place++) {
      const fields = this.#fields(place)
      const same = row.filter((now, c) => now !== '' && this.#isSame(c, fields[c], now)).length
      if (same > 0 && same >= half) return place
    }
    return next
  }

  #markOf(fields: readonly string[]): number {
    let mark = 0
    for (let c = filled(fields) - 1; c >= 0; c--) {
      const text = fields[c]!.trim() === '' ? '' : this.#plain(fields[c]!)
      for (let i = 0; i < text.length; i++) mark = (Math.imul(mark, 31) + text.charCodeAt(i)) | 0
      mark = Math.imul(mark + 1, 17)
    }
    return mark
  }

  /**
   * A new or changed row, in the manner of a line: the fields that are the same stay, and new ones are quoted like old
   * ones. So many columns were deleted since, or so many fields a line has that was as long as any.
   */
  #changed(
    place: number,
    row: readonly string[],
    columns: { gone: number; width: number },
    isUnchanged: IsUnchanged,
  ): string {
    const { separator } = this.#signs
    const model = Math.min(place, Math.max(0, this.#blankFrom - 1))
    const line = this.#line(model)
    const bounds: number[] = []
    const fields = this.#fields(model, bounds)
    const written = (c: number): string => line.slice(bounds[2 * c], bounds[2 * c + 1])
    const least = fields.length < this.#widest ? 0 : columns.width
    const width = Math.max(fields.length - Math.max(0, columns.gone), filled(row), least)
    return Array.from({ length: width }, (_, c) => {
      const now = row[c] ?? ''
      const own = fields[c]
      if (own !== undefined && (this.#isSame(c, own, now) || isUnchanged(c, own))) return written(c)
      // A column came or went beside it.
      const moved = now === '' ? undefined : [c - 1, c + 1].find(other => fields[other] === now)
      if (moved !== undefined) return written(moved)
      const isQuoted = own !== undefined && written(c).startsWith('"')
      return isQuoted ? `"${now.replaceAll('"', '""')}"` : quotedField(now, separator)
    }).join(separator)
  }
}
