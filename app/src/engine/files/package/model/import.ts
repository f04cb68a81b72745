// Makes the data model of another program the workbook's own. Its tables must stand on sheets: those that the workbook
// has already are used, others get a new sheet with all their values.
import { foldCase, isSameName, MAX_ROWS } from '../../../core/index.ts'
import {
  type DaxValue,
  ensureModel,
  formulaProblem,
  qualifyColumns,
  renameTablesIn,
} from '../../../data/model/index.ts'
import { writeValues } from '../../../edit/blocks/index.ts'
import { formatValue, isDateFormat, LONGEST_DATE } from '../../../format/index.ts'
import type { CellValue } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { asSheetName, freshSheetName } from '../../../workbook/sheets.ts'
import { freshTableName } from '../../../workbook/table-operations.ts'
import type { Workbook } from '../../../workbook/workbook.ts'
import type { DataModelFile, FileColumn, FileTable } from './read.ts'

const MOST_ROWS = MAX_ROWS - 1

/** A name that a table may have, made of the one that it has in the model. */
export function tableNameFor(name: string): string {
  const plain = name.replace(/[^A-Za-z\d_.\\]/g, '_')
  const begun = /^[A-Za-z_\\]/.test(plain) ? plain : `_${plain}`
  const isReference = /^[A-Z]{1,3}\d+$/i.test(begun) || /^[RC]\d*$/i.test(begun) || /^R\d+C\d+$/i.test(begun)
  return (isReference ? `_${begun}` : begun).slice(0, 255)
}

/** Columns whose values stand on a sheet; calculated ones do where their formulas can't be worked out here. */
const isData = ({ expr }: FileColumn): boolean => expr === undefined
const isStored = (column: FileColumn): boolean =>
  isData(column) || (column.values !== undefined && formulaProblem(column.expr ?? '') !== null)

// ---- tables on sheets ----

/** The workbook's table that a table of the model is, when it has all its data. */
function tableThere(wb: Workbook, { name, id, columns }: FileTable): string | null {
  for (const candidate of [name, tableNameFor(name), id]) {
    const found = wb.getTable(candidate)?.t
    const has = (column: FileColumn): boolean =>
      found?.columns.some(other => isSameName(other.name, column.name)) ?? false
    if (found && columns.filter(isData).every(has)) return found.name
  }
  return null
}

/** The number format of a column, by its type and values. */
function formatOf({ type, values = [] }: FileColumn): string | null {
  if (type === 'Currency') return '$#,##0.00'
  if (type !== 'Date') return null
  const numbers = values.filter(value => typeof value === 'number')
  if (numbers.length > 0 && numbers.every(value => value < 1)) return 'h:mm:ss AM/PM'
  return numbers.some(value => !Number.isInteger(value)) ? 'm/d/yyyy h:mm' : 'm/d/yyyy'
}

/** Rows whose texts decide the widths of columns. */
const MEASURED_ROWS = 50
/** Letters that a filter's button beside a heading covers. */
const BUTTON = 2

/** Letters of the longest value that a column shows: the largest and smallest numbers are those with most digits. */
function longestShown(values: readonly DaxValue[], numFmt: string | null): number {
  const length = (value: DaxValue): number =>
    typeof value === 'number' && numFmt ? formatValue(value, numFmt).text.length : String(value ?? '').length
  const longest = Math.max(0, ...values.slice(0, MEASURED_ROWS).map(length))
  if (numFmt === null) return longest
  if (isDateFormat(numFmt)) return Math.max(longest, length(LONGEST_DATE))
  let [low, high] = [0, 0]
  for (const value of values) {
    if (typeof value !== 'number') continue
    if (value < low) low = value
    else if (value > high) high = value
  }
  return Math.max(longest, length(low), length(high))
}

const widthOf = ({ name, values = [] }: FileColumn, numFmt: string | null): number => {
  const longest = Math.max(name.length + BUTTON, longestShown(values, numFmt))
  return Math.min(240, Math.max(64, 8 * longest + 12))
}

/** Puts a table of the model on a sheet of its own. */
function putOnSheet(wb: Workbook, { name, columns }: FileTable): { sheet: Sheet; table: string; isCut: boolean } {
  const stored = columns.filter(isStored)
  const all = Math.max(0, ...stored.map(({ values = [] }) => values.length))
  const rows = Math.min(MOST_ROWS, all)
  const width = Math.max(1, stored.length)
  const sheet = wb.addSheet(freshSheetName(wb, asSheetName(name, ' ').trim() || 'Model'))
  const cells = new Array<CellValue>((rows + 1) * width).fill(null)
  stored.forEach((column, c) => {
    cells[c] = column.name
    const values: readonly DaxValue[] = column.values ?? []
    for (let r = 0; r < rows; r++) cells[(r + 1) * width + c] = values[r] ?? null
    const numFmt = formatOf(column)
    if (numFmt) sheet.colStyles.set(c, { numFmt })
    sheet.colWidths.set(c, widthOf(column, numFmt))
  })
  writeValues(sheet, { r: 0, c: 0 }, width, cells)
  const rect = { r1: 0, c1: 0, r2: Math.max(1, rows), c2: width - 1 }
  const table = wb.addTable(sheet, rect, { name: freshTableName(wb, tableNameFor(name)) })
  // Names that a sheet would write otherwise, such as those with a number format.
  stored.forEach((column, c) => {
    table.columns[c]!.name = column.name
  })
  return { sheet, table: table.name, isCut: all > rows }
}

// ---- the model ----

export interface ImportedModel {
  /** The sheets that were added for tables. */
  sheets: Sheet[]
  /** The name of a table on its sheet, by its name in the file. */
  tableOf(name: string): string | null
}

/** Gives the workbook a data model; `warn` gets a sentence for whatever couldn't come with it. */
export function importExcelModel(
  wb: Workbook,
  { tables, rels, measures }: DataModelFile,
  warn: (sentence: string) => void = () => {},
): ImportedModel {
  const model = ensureModel(wb)
  const sheets: Sheet[] = []
  let isCut = false
  let isUnread = false
  const names = new Map<string, string>()
  for (const table of tables) {
    let name = tableThere(wb, table)
    const isThere = name !== null
    if (name === null) {
      const made = putOnSheet(wb, table)
      sheets.push(made.sheet)
      name = made.table
      isCut ||= made.isCut
      isUnread ||= table.columns.some(column => isStored(column) && column.error !== undefined)
    }
    names.set(foldCase(table.name), name)
    if (!model.tables.some(other => isSameName(other, name))) model.tables.push(name)
    for (const column of table.columns) {
      const { expr } = column
      if (expr === undefined || (!isThere && isStored(column))) continue
      if (model.cols.some(other => other.table === name && other.name === column.name)) continue
      const problem = formulaProblem(expr)
      model.cols.push({ table: name, name: column.name, expr, ...(problem !== null && { error: problem }) })
    }
  }

  const tableOf = (name: string): string | null => names.get(foldCase(name)) ?? null
  const renamed = (text: string): string =>
    renameTablesIn(text, name => {
      const now = tableOf(name)
      return now === name ? null : now
    })
  for (const column of model.cols) column.expr = renamed(column.expr)
  for (const rel of rels) {
    const ends = { ft: tableOf(rel.ft) ?? rel.ft, fc: rel.fc, tt: tableOf(rel.tt) ?? rel.tt, tc: rel.tc }
    const isKnown = model.rels.some(
      other => other.ft === ends.ft && other.fc === ends.fc && other.tt === ends.tt && other.tc === ends.tc,
    )
    if (!isKnown) model.rels.push({ id: `r${model.rels.length + 1}`, ...ends, active: rel.active })
  }

  const isMeasure = (name: string): boolean => measures.some(measure => isSameName(measure.name, name))
  /** Those that were made by dragging serve single pivot tables, unless a formula names them. */
  const isNamed = (name: string): boolean =>
    measures.some(({ expr, isImplicit }) => !isImplicit && expr.toLowerCase().includes(`[${name.toLowerCase()}]`))
  for (const { table, name, expr, fmt, isImplicit } of measures) {
    if (isImplicit && !isNamed(name)) continue
    if (model.measures.some(other => isSameName(other.name, name))) continue
    const home = tables.find(other => isSameName(other.name, table))
    const isColumn = (column: string): boolean =>
      !isMeasure(column) && (home?.columns.some(other => isSameName(other.name, column)) ?? false)
    const qualified = home ? qualifyColumns(expr, home.name, isColumn) : expr
    model.measures.push({ name, table: tableOf(table) ?? table, expr: renamed(qualified), fmt })
  }

  if (sheets.length > 0) {
    const where = sheets.length === 1 ? 'a new sheet' : `${sheets.length} new sheets`
    warn(`Tables that were only in Excel's Data Model were put on ${where}, so you can see and use them.`)
  }
  if (isCut) {
    warn('A Data Model table had more rows than a sheet can hold; the first 1,048,575 rows were brought over.')
  }
  if (isUnread) {
    warn("Some columns of the Data Model couldn't be read and were left empty.")
  }
  return { sheets, tableOf }
}
