// Why an .xls file can't be opened.

/** The message is a sentence for the user; nothing would help. */
export class XlsError extends Error {}

/** The workbook can only be opened with a password that the caller must ask for. */
export class XlsPasswordError extends Error {
  readonly code = 'need'
  constructor() {
    super('This workbook needs a password to open.')
  }
}
