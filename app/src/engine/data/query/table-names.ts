// Names for the sheets and tables that queries are loaded to.
import { asSheetName, freshSheetName, inBrackets } from '../../workbook/sheets.ts'
import { freshTableName } from '../../workbook/table-operations.ts'
import type { Workbook } from '../../workbook/workbook.ts'

const LONGEST_TABLE = 200

/** A name for a table that nothing in the workbook has, as near to the query's as tables can be called. */
export function tableNameFor(wb: Workbook, queryName: string): string {
  const plain = (queryName || 'Query')
    .replace(/[^\p{L}\p{N}_.]+/gu, '_')
    .replace(/^[^\p{L}_]+/u, '')
    .slice(0, LONGEST_TABLE)
  const isAddress = /^(?:[a-z]{1,3}\d+|r\d*(?:c\d*)?|c\d*)$/i.test(plain)
  const hasWord = /[\p{L}\p{N}]/u.test(plain)
  return freshTableName(wb, isAddress ? `_${plain}` : hasWord ? plain : 'Query')
}

/** A name for a sheet that no other has. */
export const sheetNameFor = (wb: Workbook, queryName: string): string =>
  freshSheetName(wb, asSheetName(queryName, ' ').trim() || 'Query', inBrackets)
