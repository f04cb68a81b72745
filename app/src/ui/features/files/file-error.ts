// Failures of opening and saving that say everything in their own sentence.
import { messageOf } from '../../../engine/core/texts.ts'

/** A failure whose message is shown as it is. With the code "cancel" the user gave up: nothing is said. */
export class FileError extends Error {
  readonly code: string
  constructor(message: string, code = 'file') {
    super(message)
    this.code = code
  }
}

/** The code of a failure that carries one. */
export const codeOf = (failure: unknown): string | null =>
  failure instanceof Error && 'code' in failure && typeof failure.code === 'string' ? failure.code : null

/** Said of workbooks that no window has room for. */
export const TOO_LARGE = 'The workbook is too large.'

/** What went wrong with a file, for its user. */
export function fileMessageOf(failure: unknown): string {
  // The runtime's messages about texts and tables beyond its limits don't help a user.
  if (failure instanceof RangeError) return TOO_LARGE
  return messageOf(failure)
}
