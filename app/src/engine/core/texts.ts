// Texts that sentences and searches are made of.

/** What went wrong, as the error says it. */
export const messageOf = (failure: unknown): string => (failure instanceof Error && failure.message) || String(failure)

/** How many there are of something: "1 row", "1,200 rows". */
export const counted = (count: number, one: string, several = `${one}s`): string =>
  `${count.toLocaleString('en-US')} ${count === 1 ? one : several}`

/** The regular expression that finds just this text. */
export const literalPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')

/** A text in quotation marks, as formulas, macros and delimited files hold it. */
export const inQuotes = (text: string): string => `"${text.replaceAll('"', '""')}"`

/** A name in apostrophes, as formulas hold those of sheets and tables. */
export const inApostrophes = (name: string): string => `'${name.replaceAll("'", "''")}'`

/** A text whose lines end as they do here, whatever system it comes from. */
export const plainLines = (text: string): string => text.replace(/\r\n?/g, '\n')
