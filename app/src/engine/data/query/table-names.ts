// Names for the sheets and tables that queries are loaded to.
import { asSheetName } from '../../workbook/sheets.ts'
import type { Workbook } from '../../workbook/workbook.ts'

const LONGEST_TABLE = 200
const LONGEST_SHEET = 31

/** A name for a table that nothing in the workbook has, as near to the query's as tables can be called. */
export function tableNameFor(wb: Workbook, queryName: string): string {
  const plain = (queryName || 'Query')
    .replace(/[^\p{L}\p{N}_.]+/gu, '_')
    .replace(/^[^\p{L}_]+/u, '')
    .slice(0, LONGEST_TABLE)
  const isAddress = /^(?:[a-z]{1,3}\d+|r\d*(?:c\d*)?|c\d*)$/i.test(plain)
  const hasWord = /[\p{L}\p{N}]/u.test(plain)
  const base = isAddress ? `_${plain}` : hasWord ? plain : 'Query'
  const taken = new Set([...wb.allTables().map(({ t }) => t.name), ...[...wb.names.values()].map(({ name }) => name)])
  const lowered = new Set([...taken].map(name => name.toLowerCase()))
  let name = base
  for (let n = 2; lowered.has(name.toLowerCase()); n++) name = `${base}_${n}`
  return name
}

/** A name for a sheet that no other has. */
export function sheetNameFor(wb: Workbook, queryName: string): string {
  const base = asSheetName(queryName, ' ').trim() || 'Query'
  let name = base
  for (let n = 2; wb.getSheet(name) || wb.validSheetName(name) !== null; n++) {
    const suffix = ` (${n})`
    name = base.slice(0, LONGEST_SHEET - suffix.length) + suffix
  }
  return name
}
