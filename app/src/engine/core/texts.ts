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

/** What follows a letter as a sign of its own, and Korean letters that aren't joined. */
const PARTS = /[\u0300-\u036f\u3099\u309a\u1100-\u11ff]/
/** Letters in parts that have a whole one, or may have. */
const APART =
  /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}][\u0300-\u036f]+|[\u3040-\u30ff][\u3099\u309a]|[\u1100-\u11ff]+/gu

/**
 * A text with whole letters, as people type them. PDFs, and lists and file names of Macs, may have "u" and two dots for
 * "ü": it looks the same, but no search or lookup would find it.
 */
export const withWholeLetters = (text: string): string =>
  PARTS.test(text) ? text.replace(APART, letter => letter.normalize()) : text

/** A name cut into words: "TotalCost" and "total_cost" are two. */
export const spaced = (name: string): string =>
  name
    .replaceAll('_', ' ')
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .replace(/\s+/g, ' ')
    .trim()
