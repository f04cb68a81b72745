// Delimited text (CSV, tab-separated text, cells on the clipboard) as records of fields, and back.

/**
 * The records of a delimited text, one after the other, so that long texts need not be held twice.
 * A qualifier opens a quoted stretch only at the start of a field; doubled inside, it stands for itself.
 * Carriage returns outside quotes are dropped.
 */
export function* delimitedRecords(text: string, delimiter = ',', qualifier = '"'): Generator<string[], void> {
  const { length } = text
  // The next delimiter and line feed at or after the place of reading; found again only once passed.
  let nextDelimiter = -1
  let nextLine = -1
  let at = 0
  let record: string[] = []
  let field = ''

  const passQuoted = (): void => {
    at++
    for (;;) {
      const close = text.indexOf(qualifier, at)
      field += text.slice(at, close < 0 ? length : close)
      at = close < 0 ? length : close + 1
      if (close < 0 || text[at] !== qualifier) return
      field += qualifier
      at++
    }
  }

  while (at < length) {
    while (field === '' && text[at] === '\r') at++
    if (field === '' && text[at] === qualifier) {
      passQuoted()
      continue
    }
    if (nextDelimiter < at) nextDelimiter = placeOf(text, delimiter, at)
    if (nextLine < at) nextLine = placeOf(text, '\n', at)
    const end = Math.min(nextDelimiter, nextLine, length)
    const plain = text.slice(at, end)
    field += plain.includes('\r') ? plain.replaceAll('\r', '') : plain
    at = end + 1
    if (end === length) break
    record.push(field)
    field = ''
    if (end === nextLine) {
      yield record
      record = []
    }
  }
  if (field !== '' || record.length > 0) yield [...record, field]
}

const placeOf = (text: string, sign: string, from: number): number => {
  const place = text.indexOf(sign, from)
  return place < 0 ? Infinity : place
}

/** All records of a delimited text. */
export const parseDelimited = (text: string, delimiter = ',', qualifier = '"'): string[][] => [
  ...delimitedRecords(text, delimiter, qualifier),
]

/** Delimited text of records: fields are quoted where they hold the separator, a quote or a line feed. */
export function toDelimited(
  rows: readonly (readonly (string | number | boolean | null | undefined)[])[],
  separator: string,
): string {
  const quoted = (field: string): string =>
    field.includes(separator) || field.includes('"') || field.includes('\n')
      ? `"${field.replaceAll('"', '""')}"`
      : field
  return rows.map(row => row.map(field => quoted(String(field ?? ''))).join(separator)).join('\r\n')
}
