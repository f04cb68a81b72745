// Delimited text (CSV, tab-separated text, cells on the clipboard) as records of fields, and back.

/** Finds a sign again and again: looks only when the last place found was passed. */
class Finder {
  readonly #text: string
  readonly #sign: string
  #place = -1
  constructor(text: string, sign: string) {
    this.#text = text
    this.#sign = sign
  }
  /** The first place from `at` on; the end of the text when there is none. */
  from(at: number): number {
    if (this.#place < at) {
      const place = this.#text.indexOf(this.#sign, at)
      this.#place = place < 0 ? this.#text.length : place
    }
    return this.#place
  }
}

/**
 * Reads a delimited text record by record, so that long texts need not be held twice. CR, LF or both end a record.
 * A qualifier opens a quoted text only at the start of a field, and only when the one that closes it stands before a
 * delimiter, a line end or the end: in `"Zur Linde" GmbH` and `"see letter` it is a sign like any other.
 */
export class DelimitedText {
  /** Where the next record begins. */
  at = 0
  readonly #text: string
  readonly #delimiter: string
  readonly #qualifier: string
  readonly #most: number
  readonly #delimiters: Finder
  readonly #qualifiers: Finder
  readonly #feeds: Finder
  readonly #returns: Finder

  /** Of a record with more than `most` fields, one more is read and the rest passed by: nothing has room for them. */
  constructor(text: string, delimiter = ',', qualifier = '"', most = 0xffff_fffe) {
    this.#text = text
    this.#most = most
    this.#delimiter = delimiter
    this.#qualifier = qualifier
    this.#delimiters = new Finder(text, delimiter)
    this.#qualifiers = new Finder(text, qualifier)
    this.#feeds = new Finder(text, '\n')
    this.#returns = new Finder(text, '\r')
  }

  /** The fields of the next record, null after the last. `bounds` gets the start and end of each in the text. */
  next(bounds?: number[]): string[] | null {
    const text = this.#text
    if (this.at >= text.length) return null
    const end = this.#lineEnd(this.at)
    if (!bounds && this.#qualifiers.from(this.at) >= end) {
      const line = text.slice(this.at, end)
      this.#passLineEnd(end)
      return line.split(this.#delimiter, this.#most + 1)
    }
    const record: string[] = []
    for (;;) {
      const start = this.at
      record.push(this.#quoted() ?? this.#plain())
      bounds?.push(start, this.at)
      if (text[this.at] !== this.#delimiter) break
      if (record.length > this.#most) {
        this.at = this.#lineEnd(this.at)
        break
      }
      this.at++
    }
    this.#passLineEnd(this.at)
    return record
  }

  #lineEnd(at: number): number {
    return Math.min(this.#feeds.from(at), this.#returns.from(at))
  }

  /** Some programs put several CR before the LF. */
  #passLineEnd(at: number): void {
    const text = this.#text
    let feed = at
    while (text[feed] === '\r') feed++
    this.at = text[feed] === '\n' ? feed + 1 : at + 1
  }

  #plain(): string {
    const start = this.at
    this.at = Math.min(this.#delimiters.from(start), this.#lineEnd(start))
    return this.#text.slice(start, this.at)
  }

  /** The quoted text that begins here; null when there is none. */
  #quoted(): string | null {
    const text = this.#text
    const qualifier = this.#qualifier
    if (text[this.at] !== qualifier) return null
    let close = text.indexOf(qualifier, this.at + 1)
    while (close > 0 && text[close + 1] === qualifier) close = text.indexOf(qualifier, close + 2)
    if (close < 0) return null
    let end = close + 1
    while (text[end] === ' ' && this.#delimiter !== ' ') end++
    if (end < text.length && text[end] !== this.#delimiter && text[end] !== '\n' && text[end] !== '\r') return null
    const inside = text.slice(this.at + 1, close)
    // Cells that are copied have line breaks or tabs. With both, two marks that belong to different cells have met.
    if (this.#delimiter === '\t' && inside.includes('\t') && /[\r\n]/.test(inside)) return null
    this.at = end
    return inside.replaceAll(qualifier + qualifier, qualifier)
  }
}

/** The records of a delimited text, one after the other. */
export function* delimitedRecords(text: string, delimiter = ',', qualifier = '"'): Generator<string[], void> {
  const reader = new DelimitedText(text, delimiter, qualifier)
  for (let record = reader.next(); record; record = reader.next()) yield record
}

/** All records of a delimited text. */
export const parseDelimited = (text: string, delimiter = ',', qualifier = '"'): string[][] => [
  ...delimitedRecords(text, delimiter, qualifier),
]

/** A field as delimited text has it: in quotes where it holds the separator, a quote or a line end. */
export const quotedField = (field: string, separator: string): string =>
  field.includes(separator) || field.includes('"') || field.includes('\n') || field.includes('\r')
    ? `"${field.replaceAll('"', '""')}"`
    : field

/** Delimited text of records. */
export const toDelimited = (
  rows: readonly (readonly (string | number | boolean | null | undefined)[])[],
  separator: string,
): string => rows.map(row => row.map(field => quotedField(String(field ?? ''), separator)).join(separator)).join('\r\n')
