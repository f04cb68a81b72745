// Writes results of queries into sheet tables, as `load-plan.ts` has worked out: old cells go, and new ones are
// written. What people added to the table comes along: columns beside the query's, total row, formats and filters.
import { KEY, MAX_ROWS, rememberingValues } from '../../core/index.ts'
import { without } from '../../core/rects.ts'
import { besideIn, clearBeside, putBeside } from '../../edit/blocks/beside.ts'
import { type Contents, putStyle, readCell, wipe, writeInput, writeValues } from '../../edit/blocks/index.ts'
import type { Known } from '../../edit/lists/shared-formulas.ts'
import { noteColumnsByNumber } from '../../edit/readers/by-number.ts'
import { noteReadersByPlace } from '../../edit/readers/by-place.ts'
import { isFilled } from '../../edit/room.ts'
import { columnFormula } from '../../edit/tables/calculated.ts'
import { isSameDown, shiftAst } from '../../parser/index.ts'
import { dataR1, dataR2, uniqueColumnNames } from '../../tables/index.ts'
import type { CellValue, Criteria, Node, Rect, Style, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import { ColumnsMove } from '../../workbook/columns-move.ts'
import { followCells } from '../../workbook/following.ts'
import { BlockMove } from '../../workbook/movement.ts'
import type { ColumnType, Query } from '../../workbook/query-records.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { mergeStyle } from '../../workbook/style.ts'
import { dropTableColumns, dropTableReferences, writeHeader } from '../../workbook/table-operations.ts'
import { followTableRows } from '../../workbook/table-size.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { sumOfColumns, sumOfRow } from './content-sum.ts'
import type { Work } from './environment.ts'
import { dataArea, type LoadPlan } from './load-plan.ts'
import { countStrayedMarks, type Formats, readFormats } from './marks.ts'
import { formatOf, hasSeconds, queryErrors } from './query-values.ts'
import { loadedTable } from './references.ts'
import { sheetNameFor, tableNameFor } from './table-names.ts'

const lower = (text: string): string => text.toLowerCase()

// ---- what comes along ----

/** A column that people added. One that is calculated except in some rows goes on in new ones as its last rows do. */
type AddedColumn =
  | { first: Contents; isCalculated: true }
  | { cells: (Contents | null)[]; isCalculated: false; usual: (Known & { style: Style | undefined }) | null }

interface Kept {
  /** By the old table's columns; styles are the cells' own. */
  headers: (Style | undefined)[]
  totals: (Contents | null)[]
  /** By the places of added columns in the old table. */
  added: Map<number, AddedColumn>
}

const ownStyle = (sheet: Sheet, r: number, c: number): Style | undefined => sheet.getCell(r, c)?.style

function readOwn(sheet: Sheet, r: number, c: number): Contents | null {
  const cell = sheet.getCell(r, c)
  return cell ? { ...readCell(sheet, r, c), style: cell.style } : null
}

/** The formula that new rows of a column go on with, perhaps not that of its first row; null where people type. */
export function goingOn(sheet: Sheet, table: Table, i: number): Known | null {
  const { calc } = table.columns[i]!
  const known = calc ? columnFormula(sheet, table, i) : null
  if (known) return known
  const r = dataR1(table)
  const tree = sheet.getCell(r, table.c1 + i)?.f
  return tree && (calc || hasOneFormula(sheet, table, i)) ? { r, tree } : null
}

/** Whether a column holds one formula from its first data row to its last. */
function hasOneFormula(sheet: Sheet, table: Table, i: number): boolean {
  const c = table.c1 + i
  const r1 = dataR1(table)
  const first = sheet.getCell(r1, c)
  const tree = first?.f
  if (!tree) return false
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
  if (first && hasOneFormula(sheet, table, i)) return { first, isCalculated: true }
  const cells: (Contents | null)[] = []
  for (let r = r1; r <= dataR2(table); r++) cells.push(readOwn(sheet, r, c))
  const known = table.columns[i]!.calc ? columnFormula(sheet, table, i) : null
  return { cells, isCalculated: false, usual: known && { ...known, style: ownStyle(sheet, known.r, c) } }
}

function readKept(sheet: Sheet, table: Table, from: readonly number[], queryCols: number): Kept {
  const places = table.columns.map((_, i) => table.c1 + i)
  return {
    headers: places.map(c => (table.header ? ownStyle(sheet, table.r1, c) : undefined)),
    totals: places.map(c => (table.totals ? readOwn(sheet, table.r2, c) : null)),
    added: new Map(from.slice(queryCols).map(i => [i, readAdded(sheet, table, i)])),
  }
}

// ---- writing ----

/** Types whose values look alike in a format that was chosen for one of them. */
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
function writeAdded(sheet: Sheet, table: Table, c: number, oldFirst: number, column: AddedColumn): number {
  const [r1, r2] = [dataR1(table), dataR2(table)]
  const calculate = (from: number, tree: Node, first: number, style: Style | undefined): void => {
    for (let r = first; r <= r2; r++) {
      putStyle(sheet, r, c, style)
      sheet.wb.setFormulaAst(sheet, r, c, shiftAst(tree, r - from, 0), { recalc: false, keepFormat: true })
    }
  }
  if (column.isCalculated) {
    calculate(oldFirst, column.first.f!, r1, column.first.style)
    return 0
  }
  const { cells, usual } = column
  if (usual) calculate(usual.r, usual.tree, r1 + cells.length, usual.style)
  let lost = 0
  for (const [i, cell] of cells.entries()) {
    if (!cell) continue
    if (r1 + i > r2) {
      // Formulas of a calculated column go with their rows.
      if (cell.f ? !usual : cell.input !== null) lost++
      continue
    }
    putStyle(sheet, r1 + i, c, cell.style)
    writeInput(sheet, r1 + i, c, cell, 0, 0)
  }
  return lost
}

/** Cells that are written between two pauses. */
const CELLS_AT_ONCE = 30_000

/** Writes the query's own cells over what stands there; gives their sum. */
function* writeData(plan: LoadPlan, sheet: Sheet, formats: Formats | null): Work<number> {
  const { wb, cols, rows, from } = plan
  const { r1, c1, r2 } = dataArea(plan)
  const styles = cols.map((_, c) => styleOf(plan, c, formats?.usual[c]))
  // Without it, cells would only show the last line.
  const wrapped = styles.map(style => mergeStyle(style, { wrap: true }))
  const hasLines = (value: CellValue): boolean => typeof value === 'string' && value.includes('\n')
  const own = formats?.own ?? new Map<number, Style | undefined>()
  /** Cells that look otherwise than their column go on showing numbers as it does. */
  const renewed = styles.map((style, c) => {
    const numFmt = style?.numFmt ?? null
    return rememberingValues((old: Style | undefined) =>
      old?.numFmt === formats?.usual[c]?.numFmt ? mergeStyle(old, { numFmt }) : old,
    )
  })
  let sum = 0
  const rowsAtOnce = Math.max(Math.floor(CELLS_AT_ONCE / cols.length), 1)
  for (let start = r1; start <= r2; start += rowsAtOnce) {
    const count = Math.min(rowsAtOnce, r2 - start + 1)
    const values = new Array<CellValue>(count * cols.length).fill(null)
    for (let r = 0, i = 0; r < count; r++) {
      const row = rows[start - r1 + r]
      for (let c = 0; c < cols.length; c++) values[i++] = row?.[c] ?? null
      sum = (sum + sumOfRow(cols.length, c => row?.[c])) | 0
    }
    const styleAt = (i: number): Style | undefined => {
      const c = i % cols.length
      const key = own.size > 0 ? KEY(start + Math.floor(i / cols.length), c1 + from[c]!) : -1
      if (own.has(key)) return renewed[c]!(own.get(key))
      return (hasLines(values[i]!) ? wrapped : styles)[c]
    }
    wb.later(() => writeValues(sheet, { r: start, c: c1 }, cols.length, values, styleAt))
    yield
  }
  return sum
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

/** Gives columns of the old table their new names, as if these had been typed over the headings. */
function renameColumns({ wb, cols, names, from }: LoadPlan, table: Table): void {
  const renamed = from.slice(0, cols.length).flatMap((place, i) => {
    const isSame = place < 0 || lower(table.columns[place]!.name) === lower(names[i]!)
    return isSame ? [] : [{ place, name: names[i]! }]
  })
  // Two columns may have changed their names with each other.
  const free = uniqueColumnNames([...table.columns.map(({ name }) => name), ...renamed.map(({ name }) => name)])
  const isTaken = renamed.some(({ name }) => table.columns.some(column => lower(column.name) === lower(name)))
  if (isTaken)
    for (const [i, { place }] of renamed.entries()) wb.renameTableColumn(table, place, free.at(i - renamed.length)!)
  for (const { place, name } of renamed) wb.renameTableColumn(table, place, name)
}

/** Takes notes, links and sparklines of some cells along by some rows and columns. */
type Carried = readonly [area: Rect, dr: number, dc: number]

function carryBeside(sheet: Sheet, carried: readonly Carried[], cleared: Rect): void {
  const beside = carried.map(([area, dr, dc]) => [besideIn(sheet, area), dr, dc] as const)
  clearBeside(sheet, cleared)
  for (const [what, dr, dc] of beside) putBeside(what, sheet, dr, dc)
}

/** Has the columns of the old table take along what refers to their cells and belongs to them. */
function moveColumns(sheet: Sheet, before: Readonly<Rect>, now: readonly (number | null)[], last: number): void {
  const below = { ...before, r1: before.r2 + 1, r2: MAX_ROWS - 1 }
  const end = isFilled(sheet, below) ? before.r2 : below.r2
  const move = new ColumnsMove(sheet, before, now, last, end)
  followCells(move, { ...before, r2: end })
  const moved = (range: Rect): Rect[] => (move.takes(range) ? [move.rect(range) ?? []].flat() : [range])
  for (const rule of sheet.condFormats) rule.ranges = rule.ranges.flatMap(moved)
  sheet.condFormats = sheet.condFormats.filter(({ ranges }) => ranges.length > 0)
  sheet.validations = sheet.validations.flatMap(rule => moved(rule.range).map(range => ({ ...rule, range })))
  const carried = now.flatMap((c, i): Carried[] => {
    const was = before.c1 + i
    return c === null ? [] : [[{ ...before, c1: was, c2: was }, 0, c - was]]
  })
  carryBeside(sheet, carried, before)
}

/** Has all that refers to cells of the old table follow them to where they will be. The table takes its new place. */
function followTable({ area, names, from }: LoadPlan, sheet: Sheet, table: Table): void {
  const { r1, c1, r2, c2 } = table
  const placeNow = new Map(from.map((was, i) => [was, area.c1 + i]))
  const now = table.columns.map((_, i) => placeNow.get(i) ?? null)
  const isMoved = now.length !== names.length || now.some((c, i) => c !== area.c1 + i)
  if (isMoved) moveColumns(sheet, { r1, c1, r2, c2 }, now, area.c2)
  table.c2 = area.c2
  const followRows = followTableRows(sheet, table, true)
  table.r2 = area.r2
  followRows()
  if (!table.totals || area.r2 === r2) return
  const totals = { ...area, r1: r2, r2 }
  followCells(new BlockMove(sheet, totals, sheet, { r: area.r2, c: area.c1 }), totals)
  carryBeside(sheet, [[totals, area.r2 - r2, 0]], totals)
}

/**
 * Gives the old table its new size and columns, and its cells their contents except for the query's data. Returns how
 * many entries of people have no row any more.
 */
function renewTable(plan: LoadPlan, sheet: Sheet, table: Table): number {
  const { wb, query, cols, area, names, from, dropped } = plan
  dropTableColumns(wb, table, dropped)
  renameColumns(plan, table)
  const before = { ...table }
  followTable(plan, sheet, table)
  const kept = readKept(sheet, before, from, cols.length)
  for (const rest of without(before, dataArea(plan))) wipe(sheet, rest)
  const columns = names.map((name, i) => {
    const { calc, ...column } = before.columns[from[i]!] ?? { name, total: 'none' }
    const added = i < cols.length ? undefined : kept.added.get(from[i]!)
    return { ...column, name, ...((added?.isCalculated || added?.usual) && { calc: true }) }
  })
  Object.assign(table, { columns, criteria: movedCriteria(before.criteria, from, area.c1) })
  delete table.sort

  let lost = 0
  for (const [i, name] of names.entries()) {
    const c = area.c1 + i
    const old = from[i]!
    if (table.header) {
      if (old >= 0 && query.keepFormat !== false) putStyle(sheet, area.r1, c, kept.headers[old])
      writeHeader(sheet, area.r1, c, name)
    }
    const column = i < cols.length ? undefined : kept.added.get(old)
    if (column) lost += writeAdded(sheet, table, c, dataR1(before), column)
    const total = old < 0 ? null : kept.totals[old]
    if (!total) continue
    putStyle(sheet, area.r2, c, total.style)
    writeInput(sheet, area.r2, c, total, 0, 0)
  }
  return lost
}

/** Whether each row of a column has a text that no other one has, as names and codes do. */
function areNames(sheet: Sheet, c: number, r1: number, r2: number): boolean {
  const met = new Set<CellValue>()
  for (let r = r1; r <= r2; r++) {
    const value = sheet.getValue(r, c)
    if (typeof value !== 'string' || met.has(value)) return false
    met.add(value)
  }
  return true
}

/** What people added to records that will stand elsewhere, or nowhere: entries, notes and formats keep their cells. */
function countStrayed(
  plan: LoadPlan,
  sheet: Sheet,
  table: Table,
  formats: Formats,
): { entries: number; marks: number } {
  const { cols, rows, from } = plan
  const [r1, r2] = [dataR1(table), dataR2(table)]
  const known = cols.flatMap((_, i) => (from[i]! < 0 ? [] : [[i, table.c1 + from[i]!] as const]))
  const findNames = () => {
    const naming = known.find(([, c]) => areNames(sheet, c, r1, r2))
    return naming ? { naming, all: new Set(rows.map(row => row[naming[0]])) } : null
  }
  // Most tables have nothing beside them that asks for it.
  let names: ReturnType<typeof findNames> | undefined
  const isOther = (r: number): boolean => {
    const row = rows[r - r1]
    if (names === undefined) names = findNames()
    if (names) {
      // Ticks and the like are the same in many records, and may all change in one.
      const [i, c] = names.naming
      const name = sheet.getValue(r, c)
      if (row?.[i] === name) return false
      if (names.all.has(name)) return true
    }
    const changed = known.filter(([i, c]) => String(sheet.getValue(r, c) ?? '') !== String(row?.[i] ?? ''))
    // A record may get other values, such as a new price.
    return 2 * changed.length > known.length
  }
  let entries = 0
  for (const i of from.slice(cols.length)) {
    if (hasOneFormula(sheet, table, i)) continue
    const usual = table.columns[i]!.calc ? columnFormula(sheet, table, i) : null
    // Running balances begin otherwise than they go on, whatever the first record is.
    const isOwn = ({ f, input }: Cell, r: number): boolean =>
      f ? !usual || (r > r1 && !isSameDown(usual.tree, f, r - usual.r)) : input !== null
    for (let r = r1; r <= r2; r++) {
      const cell = sheet.getCell(r, table.c1 + i)
      // Those below the last row are counted when they are lost.
      if (cell && isOwn(cell, r) && r - r1 < rows.length && isOther(r)) entries++
    }
  }
  const data = { r1, c1: table.c1, r2, c2: table.c2 }
  return { entries, marks: countStrayedMarks(sheet, data, formats, isOther) }
}

/** Whether the data were changed since they were loaded. Where the columns are others now, that isn't known. */
function* isChanged({ query, cols, from, dropped }: LoadPlan, sheet: Sheet, table: Table): Work<boolean> {
  const places = from.slice(0, cols.length)
  if (query.sum === undefined || dropped.length > 0 || places.some(place => place < 0)) return false
  return (yield* sumOfColumns(sheet, table, places)) !== query.sum
}

export interface Loaded {
  sheet: Sheet
  table: Table
  /** Entries that people typed beside records which now stand elsewhere, or nowhere. */
  strayed: number
  /** Cells with notes or formats of their own that are left from such records. */
  strayedMarks: number
  /** Where formulas that read single records by their place show others now than the entries beside them name. */
  misled: Sheet[]
  /** Formulas that take a column of the table by its number, which is another column now. */
  misnumbered: Cell[]
  /** The data that were replaced weren't those that the query had loaded. */
  wasChanged: boolean
  /** The query's columns are others than before, or the table is new. */
  isReshaped: boolean
}

/**
 * Writes what was planned, and notes it on the query, as work that can pause. A new sheet comes behind `after`. The
 * caller makes it a step, has it calculated once, and filters the sheet again.
 */
export function* loadWork(plan: LoadPlan, after: Sheet): Work<Loaded> {
  const { wb, query, cols, rows, old, names, titles } = plan
  const sheet = plan.sheet ?? wb.addSheet(sheetNameFor(wb, query.name), wb.sheets.indexOf(after) + 1)
  const before = query.load?.to === 'table' ? query.load.cols : undefined
  const wasChanged = old ? yield* isChanged(plan, sheet, old) : false
  const formats = old && readFormats(plan, sheet, old)
  const strayed = old && formats ? countStrayed(plan, sheet, old, formats) : { entries: 0, marks: 0 }
  const readers = old && noteReadersByPlace(sheet, { ...old, r1: dataR1(old), r2: dataR2(old) })
  const isMoved = plan.from.some((place, i) => place >= 0 && place !== i)
  const numbers = old && isMoved ? noteColumnsByNumber(sheet, { ...old }) : null
  const lost = old ? wb.later(() => renewTable(plan, sheet, old)) : 0
  const table = old ?? wb.later(() => newTable(plan, sheet))
  query.sum = yield* writeData(plan, sheet, formats)
  wb.tablesChanged()

  const own = names.slice(0, cols.length)
  const types = own.map((name, i): [string, ColumnType] => [name, cols[i]!.type])
  query.load = { to: 'table', sheet: sheet.uid, table: table.name, cols: own, types: Object.fromEntries(types) }
  if (Object.keys(titles).length > 0) query.load.titles = { ...titles }
  query.rows = rows.length
  query.lastRefresh = new Date().toISOString()
  delete query.gone
  setOrDrop(query, 'errors', queryErrors(plan))
  setOrDrop(query, 'lost', lost)
  const isReshaped = !old || own.map(lower).join('\n') !== before?.map(lower).join('\n')
  const misled = readers?.(dataArea(plan)) ?? []
  return {
    sheet,
    table,
    strayed: strayed.entries + lost,
    strayedMarks: strayed.marks,
    misled,
    misnumbered: numbers?.(table, plan.from) ?? [],
    wasChanged,
    isReshaped,
  }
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
