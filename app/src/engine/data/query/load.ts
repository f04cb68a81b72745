// Results of queries as sheet tables. First it is worked out where a result goes and what it would cover; only then
// old cells go and new ones are written. What people added to the table comes along: columns beside the query's,
// total row, formats and filters.
import { addr, MAX_COLS, MAX_ROWS } from '../../core/index.ts'
import { without } from '../../core/rects.ts'
import { areaProblem } from '../../edit/area-problem.ts'
import { type Contents, putStyle, readCell, wipe, writeInput, writeValues } from '../../edit/blocks/index.ts'
import { isStructureProtected } from '../../edit/obstacles.ts'
import { isSameDown, shiftAst } from '../../parser/index.ts'
import { dataR1, dataR2, uniqueColumnNames } from '../../tables/index.ts'
import type { CellValue, Criteria, Rect, Style, Table } from '../../types.ts'
import {
  type ColumnType,
  type Query,
  type QueryColumn,
  QueryError,
  type QueryTable,
} from '../../workbook/query-records.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { mergeStyle } from '../../workbook/style.ts'
import { dropTableColumns, dropTableReferences, writeHeader } from '../../workbook/table-operations.ts'
import { followTableRows } from '../../workbook/table-size.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { Work } from './environment.ts'
import { formatOf, hasSeconds, queryErrors } from './query-values.ts'
import { loadedTable } from './references.ts'
import { sheetNameFor, tableNameFor } from './table-names.ts'

// ---- planning ----

export interface LoadPlan {
  readonly wb: Workbook
  readonly query: Query
  readonly cols: readonly QueryColumn[]
  readonly rows: QueryTable['rows']
  /** null for a new sheet. */
  readonly sheet: Sheet | null
  /** The table that is filled again. */
  readonly old: Table | null
  readonly area: Rect
  /** Names of the table's new columns: those of the query, then those that people added. */
  readonly names: readonly string[]
  /** For each new column, its place in the old table; -1 for a new one. */
  readonly from: readonly number[]
  /** Names of old columns that the query doesn't give any more. */
  readonly dropped: readonly string[]
}

const lower = (text: string): string => text.toLowerCase()
const placeOf = (names: readonly string[], name: string): number => names.indexOf(lower(name))

/** The columns of an old table that people added beside those of its query. */
function addedColumns(old: Table | null, query: Query, current: readonly string[]): number[] {
  if (!old) return []
  const before = query.load?.to === 'table' ? query.load.cols : undefined
  if (!before) return []
  const own = new Set([...before, ...current].map(lower))
  return old.columns.flatMap(({ name }, i) => (own.has(lower(name)) ? [] : [i]))
}

/** Works out where a result goes. Changes nothing; throws a sentence for the user when it can't go there. */
export function planLoad(wb: Workbook, query: Query, result: QueryTable): LoadPlan {
  const { rows } = result
  const cols: readonly QueryColumn[] = result.cols.length > 0 ? result.cols : [{ name: 'Column1', type: 'any' }]
  const name = `"${query.name}"`
  if (rows.length + 2 > MAX_ROWS) {
    const count = rows.length.toLocaleString()
    throw new QueryError(
      `${name} has ${count} rows, more than a sheet can hold. Filter it in the Power Query Editor, or load it as a connection only.`,
    )
  }
  const found = loadedTable(wb, query)
  const at = query.load?.to === 'table' ? query.load.at : undefined
  const sheet = found?.sheet ?? (at ? wb.sheetByUid(at.sheet) : null) ?? null
  const old = found?.t ?? null
  // A file that is just being written, or whose export failed: formulas over the table would lose all its columns.
  if (old && result.cols.length === 0) {
    throw new QueryError(`The source of ${name} is empty now, so its table keeps the data that it has.`)
  }
  const corner: CellPos = old ? { r: old.r1, c: old.c1 } : sheet && at ? { r: at.r, c: at.c } : { r: 0, c: 0 }
  if (!sheet && isStructureProtected(wb)) {
    throw new QueryError(
      `The workbook is protected, so no worksheet can be added for ${name}. Unprotect it first (Review > Protect Workbook).`,
    )
  }
  if (sheet?.protection) {
    throw new QueryError(
      `The sheet "${sheet.name}" is protected, so ${name} can't be loaded there. Unprotect it first (Review > Unprotect Sheet).`,
    )
  }

  const titles = new Map(Object.entries((query.load?.to === 'table' && old && query.load.titles) || {}))
  const queryNames = uniqueColumnNames(
    uniqueColumnNames(cols.map(col => col.name)).map(given => titles.get(given) ?? given),
  )
  const own = addedColumns(old, query, queryNames)
  const oldNames = old?.columns.map(column => lower(column.name)) ?? []
  const names = uniqueColumnNames([...queryNames, ...own.map(i => old!.columns[i]!.name)])
  const from = [...queryNames.map(column => placeOf(oldNames, column)), ...own]
  const kept = new Set(from)
  const dropped = old?.columns.filter((_, i) => !kept.has(i)).map(column => column.name) ?? []

  const headerRows = old ? Number(old.header) : 1
  const height = headerRows + Math.max(rows.length, 1) + Number(old?.totals ?? false)
  const area = { r1: corner.r, c1: corner.c, r2: corner.r + height - 1, c2: corner.c + names.length - 1 }
  const place = addr(corner.r, corner.c)
  if (area.c2 >= MAX_COLS) throw new QueryError(`${name} has more columns than fit on the sheet from ${place}.`)
  if (area.r2 >= MAX_ROWS) throw new QueryError(`${name} has more rows than fit on the sheet from ${place}.`)
  // What the old table covers is its own.
  const added = old ? without(area, old) : [area]
  const problem = sheet && added.map(part => areaProblem(sheet, part, old)).find(Boolean)
  if (problem) {
    throw new QueryError(
      old
        ? `The new data from ${name} would cover ${problem.what} next to its table. Move them, or load the query to a new worksheet (Load To).`
        : `The data from ${name} would cover ${problem.what} at ${place}. Pick an empty place, or load it to a new worksheet.`,
    )
  }
  return { wb, query, cols, rows, sheet, old, area, names, from, dropped }
}

/** Where the query's own data stands in the new table. */
function dataArea({ area, old, cols, rows }: LoadPlan): Rect {
  const r1 = area.r1 + (old ? Number(old.header) : 1)
  return { r1, c1: area.c1, r2: r1 + Math.max(rows.length, 1) - 1, c2: area.c1 + cols.length - 1 }
}

// ---- what comes along ----

/** A column that people added. */
type AddedColumn = { first: Contents; isCalculated: true } | { cells: (Contents | null)[]; isCalculated: false }

interface Kept {
  /** By the old table's columns; styles are the cells' own. */
  headers: (Style | undefined)[]
  firsts: (Style | undefined)[]
  totals: (Contents | null)[]
  /** By the places of added columns in the old table. */
  added: Map<number, AddedColumn>
}

const ownStyle = (sheet: Sheet, r: number, c: number): Style | undefined => sheet.getCell(r, c)?.style

function readOwn(sheet: Sheet, r: number, c: number): Contents | null {
  const cell = sheet.getCell(r, c)
  return cell ? { ...readCell(sheet, r, c), style: cell.style } : null
}

/** Whether a column holds one formula from its first data row to its last. */
export function isCalculated(sheet: Sheet, table: Table, i: number): boolean {
  const c = table.c1 + i
  const r1 = dataR1(table)
  const first = sheet.getCell(r1, c)
  const tree = first?.f
  if (!tree) return false
  if (table.columns[i]!.calc) return true
  for (let r = r1 + 1; r <= dataR2(table); r++) {
    const cell = sheet.getCell(r, c)
    if (!cell?.formula) return false
    if (cell.formula !== first.formula && !isSameDown(tree, cell.f!, r - r1)) return false
  }
  return true
}

function readAdded(sheet: Sheet, table: Table, i: number): AddedColumn {
  const c = table.c1 + i
  const r1 = dataR1(table)
  const first = readOwn(sheet, r1, c)
  if (first && isCalculated(sheet, table, i)) return { first, isCalculated: true }
  const cells: (Contents | null)[] = []
  for (let r = r1; r <= dataR2(table); r++) cells.push(readOwn(sheet, r, c))
  return { cells, isCalculated: false }
}

function readKept(sheet: Sheet, table: Table, from: readonly number[], queryCols: number): Kept {
  const places = table.columns.map((_, i) => table.c1 + i)
  const hasData = dataR1(table) <= dataR2(table)
  return {
    headers: places.map(c => (table.header ? ownStyle(sheet, table.r1, c) : undefined)),
    firsts: places.map(c => (hasData ? ownStyle(sheet, dataR1(table), c) : undefined)),
    totals: places.map(c => (table.totals ? readOwn(sheet, table.r2, c) : null)),
    added: new Map(from.slice(queryCols).map(i => [i, readAdded(sheet, table, i)])),
  }
}

// ---- writing ----

/** Types whose values look alike in a format that somebody chose for one of them. */
const ALIKE: readonly (readonly ColumnType[])[] = [
  ['any', 'text', 'whole', 'number', 'currency', 'percent'],
  ['date', 'datetime'],
]

/** The format of the query's column `c`: what the old one had, as far as it fits the new type. */
function styleOf({ query, cols, rows, names }: LoadPlan, c: number, before: Style | undefined): Style | undefined {
  const { type } = cols[c]!
  const fmt = formatOf(type, type === 'duration' && rows.some(row => hasSeconds(row[c])))
  const kept = query.keepFormat === false ? undefined : before
  const types = query.load?.to === 'table' ? query.load.types : undefined
  const oldType = types && Object.hasOwn(types, names[c]!) ? types[names[c]!]! : null
  if (kept && oldType) {
    const isChosen = ![formatOf(oldType, false), formatOf(oldType, true)].includes(kept.numFmt)
    const fits = oldType === type || ALIKE.some(alike => alike.includes(type) && alike.includes(oldType))
    if (isChosen && fits) return kept
  }
  return mergeStyle(kept, { numFmt: fmt ?? null })
}

/** Gives an added column its cells back, in their old rows; returns how many entries have no row any more. */
function writeAdded(sheet: Sheet, table: Table, c: number, dc: number, oldFirst: number, column: AddedColumn): number {
  const [r1, r2] = [dataR1(table), dataR2(table)]
  if (column.isCalculated) {
    const { f, style } = column.first
    for (let r = r1; r <= r2; r++) {
      putStyle(sheet, r, c, style)
      sheet.wb.setFormulaAst(sheet, r, c, shiftAst(f!, r - oldFirst, dc), { recalc: false, keepFormat: true })
    }
    return 0
  }
  let lost = 0
  for (const [i, cell] of column.cells.entries()) {
    if (!cell) continue
    if (r1 + i > r2) {
      if (cell.f || cell.input !== null) lost++
      continue
    }
    putStyle(sheet, r1 + i, c, cell.style)
    writeInput(sheet, r1 + i, c, cell, 0, dc)
  }
  return lost
}

/** Cells that are written between two pauses. */
const CELLS_AT_ONCE = 30_000

/** Writes the query's own cells over what stands there. */
function* writeData(plan: LoadPlan, sheet: Sheet, firsts: readonly (Style | undefined)[]): Work<void> {
  const { wb, cols, rows, from } = plan
  const { r1, c1, r2 } = dataArea(plan)
  const styles = cols.map((_, c) => styleOf(plan, c, from[c]! < 0 ? undefined : firsts[from[c]!]))
  // Without it, cells would only show the last line.
  const wrapped = styles.map(style => mergeStyle(style, { wrap: true }))
  const hasLines = (value: CellValue): boolean => typeof value === 'string' && value.includes('\n')
  const rowsAtOnce = Math.max(Math.floor(CELLS_AT_ONCE / cols.length), 1)
  for (let start = r1; start <= r2; start += rowsAtOnce) {
    const count = Math.min(rowsAtOnce, r2 - start + 1)
    const values = new Array<CellValue>(count * cols.length).fill(null)
    for (let r = 0, i = 0; r < count; r++) {
      const row = rows[start - r1 + r]
      for (let c = 0; c < cols.length; c++) values[i++] = row?.[c] ?? null
    }
    const styleAt = (i: number): Style | undefined => (hasLines(values[i]!) ? wrapped : styles)[i % cols.length]
    wb.later(() => writeValues(sheet, { r: start, c: c1 }, cols.length, values, styleAt))
    yield
  }
}

/** Criteria go with their columns; those of dropped ones go. */
const movedCriteria = (criteria: Criteria, from: readonly number[], c1: number): Criteria =>
  Object.fromEntries(
    from.flatMap((old, i) => {
      const criterion = old < 0 ? undefined : criteria[c1 + old]
      return criterion ? [[c1 + i, criterion]] : []
    }),
  )

function newTable({ wb, query, names, area }: LoadPlan, sheet: Sheet): Table {
  for (const [i, name] of names.entries()) writeHeader(sheet, area.r1, area.c1 + i, name)
  return wb.addTable(sheet, area, { name: tableNameFor(wb, query.name) })
}

/** Gives the old table its new size and columns, and its cells their contents but for the query's data. */
function renewTable(plan: LoadPlan, sheet: Sheet, table: Table): { firsts: (Style | undefined)[]; lost: number } {
  const { wb, query, cols, area, names, from, dropped } = plan
  const before = { ...table }
  dropTableColumns(wb, table, dropped)
  const kept = readKept(sheet, before, from, cols.length)
  const followRows = followTableRows(sheet, table)
  for (const rest of without(before, dataArea(plan))) wipe(sheet, rest)
  const columns = names.map((name, i) => {
    const { calc, ...column } = before.columns[from[i]!] ?? { name, total: 'none' }
    const isCalculated = i >= cols.length && kept.added.get(from[i]!)?.isCalculated
    return { ...column, name, ...(isCalculated && { calc: true }) }
  })
  Object.assign(table, area, { columns, criteria: movedCriteria(before.criteria, from, area.c1) })
  delete table.sort
  followRows()

  let lost = 0
  for (const [i, name] of names.entries()) {
    const c = area.c1 + i
    const old = from[i]!
    if (table.header) {
      if (old >= 0 && query.keepFormat !== false) putStyle(sheet, area.r1, c, kept.headers[old])
      writeHeader(sheet, area.r1, c, name)
    }
    const column = i < cols.length ? undefined : kept.added.get(old)
    if (column) lost += writeAdded(sheet, table, c, i - old, dataR1(before), column)
    const total = old < 0 ? null : kept.totals[old]
    if (!total) continue
    putStyle(sheet, area.r2, c, total.style)
    writeInput(sheet, area.r2, c, total, area.r2 - before.r2, i - old)
  }
  return { firsts: kept.firsts, lost }
}

export interface Loaded {
  sheet: Sheet
  table: Table
  /** The query's columns are others than before, or the table is new. */
  isReshaped: boolean
}

/**
 * Writes what was planned, and notes it on the query, as work that can pause. A new sheet comes behind `after`. The caller
 * makes it a step, has it calculated once, and filters the sheet again.
 */
export function* loadWork(plan: LoadPlan, after: Sheet): Work<Loaded> {
  const { wb, query, cols, rows, old, names } = plan
  const sheet = plan.sheet ?? wb.addSheet(sheetNameFor(wb, query.name), wb.sheets.indexOf(after) + 1)
  const { cols: before, titles } = query.load?.to === 'table' ? query.load : {}
  const { firsts, lost } = old ? wb.later(() => renewTable(plan, sheet, old)) : { firsts: [], lost: 0 }
  const table = old ?? wb.later(() => newTable(plan, sheet))
  yield* writeData(plan, sheet, firsts)
  wb.tablesChanged()

  const own = names.slice(0, cols.length)
  const types = own.map((name, i): [string, ColumnType] => [name, cols[i]!.type])
  query.load = { to: 'table', sheet: sheet.uid, table: table.name, cols: own, types: Object.fromEntries(types) }
  if (old && titles) query.load.titles = titles
  query.rows = rows.length
  query.lastRefresh = new Date().toISOString()
  delete query.gone
  setOrDrop(query, 'errors', queryErrors(plan))
  setOrDrop(query, 'lost', lost)
  const isReshaped = !old || own.map(lower).join('\n') !== before?.map(lower).join('\n')
  return { sheet, table, isReshaped }
}

/** Counts of 0 aren't kept. */
function setOrDrop(query: Query, field: 'errors' | 'lost', count: number): void {
  if (count > 0) query[field] = count
  else delete query[field]
}

// ---- removing ----

type Drawing = Sheet['objects'][0]

/** Drawing objects without those that filter a table, and without groups that held nothing else. */
const withoutFiltersOf = (objects: readonly Drawing[], table: string): Drawing[] =>
  objects.flatMap(object => {
    const { kind, src, children } = object
    const isFilter = kind === 'slicer' || kind === 'timeline'
    if (isFilter && typeof src === 'object' && src.table && lower(src.table) === lower(table)) return []
    if (!children) return [object]
    const kept = withoutFiltersOf(children, table)
    if (kept.length === children.length) return [object]
    return kept.length > 0 ? [{ ...object, children: kept }] : []
  })

/** Removes the table that a query has filled, with its cells and what filters it. */
export function removeLoad(wb: Workbook, query: Query): void {
  const found = loadedTable(wb, query)
  if (!found) return
  const { sheet, t: table } = found
  dropTableReferences(wb, table)
  wipe(sheet, table)
  sheet.tables = sheet.tables.filter(other => other !== table)
  for (const other of wb.sheets) other.objects = withoutFiltersOf(other.objects, table.name)
  wb.tablesChanged()
}
