// System failures as sentences about the thing that could not be read.

const NOT_ALLOWED = (what: string) => `Quintabel isn't allowed to open ${what}.`

const SENTENCES = new Map([
  ['ENOENT', (what: string) => `Quintabel couldn't find ${what}. It may have been moved, renamed or deleted.`],
  ['EACCES', NOT_ALLOWED],
  ['EPERM', NOT_ALLOWED],
  ['EBUSY', (what: string) => `${what.charAt(0).toUpperCase()}${what.slice(1)} is open in another program.`],
])

/** The system's code for a failure ("ENOENT"), empty when it has none. */
export const codeOf = (failure: unknown): string =>
  failure instanceof Error && 'code' in failure ? String(failure.code) : ''

/** One sentence about why something, like "the database", could not be read. */
export function friendly(failure: unknown, what = 'the file'): string {
  const sentence = SENTENCES.get(codeOf(failure))
  if (sentence) return sentence(what)
  return failure instanceof Error ? failure.message : String(failure)
}
