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

export const TOO_OLD =
  'which is older than Quintabel can open. Open it in Excel and save it as an Excel Workbook (.xlsx).'
export const EXCEL_95 = `This is an Excel 5.0/95 workbook, ${TOO_OLD}`
export const UNKNOWN_FILE = 'This file is not an Excel 97-2003 workbook Quintabel can read.'
