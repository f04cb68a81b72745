// Tables and filters after rows or columns of their sheet were inserted or deleted.
import { MAX_ROWS } from '../core/index.ts'
import { dataR1, dataR2, uniqueColumnNames } from '../tables/index.ts'
import type { AutoFilter, Table } from '../types.ts'
import type { Movement } from './movement.ts'
import { mapHiddenTotals } from './rule-formulas.ts'
import type { Sheet } from './sheet.ts'
import { Shift } from './shift.ts'
import { dropTableColumns, dropTableReferences, writeHeader } from './table-operations.ts'

/** Moves what a filter keeps by column to where `column` says that each is now; a deleted column's criterion goes. */
export function moveCriteria<T extends Pick<AutoFilter, 'criteria'> & Partial<Pick<AutoFilter, 'sort' | 'noButton'>>>(
  filter: T,
  column: (c: number) => number | null,
): T {
  const criteria = Object.entries(filter.criteria)
  filter.criteria = {}
  for (const [was, criterion] of criteria) {
    const c = column(Number(was))
    if (c !== null) filter.criteria[c] = criterion
  }
  if (filter.noButton) filter.noButton = filter.noButton.map(column).filter(c => c !== null)
  if (!filter.sort) return filter
  const col = column(filter.sort.col)
  filter.sort = col === null ? undefined : { ...filter.sort, col }
  return filter
}

/** Gives a table its new rows; false when it cannot remain a table. */
function shiftRows(table: Table, shift: Shift): boolean {
  const rows = shift.span(table.r1, table.r2)
  if (!rows || (table.header && shift.index(table.r1) === null)) return false
  const hasData = shift.span(dataR1(table), dataR2(table)) !== null
  if (table.totals && shift.index(table.r2) === null) table.totals = false
  else if (table.totals && !hasData) {
    // All data rows are gone: the total row becomes the one empty row that a table keeps.
    table.totals = false
    const { sheet, wb } = shift
    for (let c = table.c1; c <= table.c2; c++) {
      if (sheet.getCell(rows[1], c)) wb.setInput(sheet, rows[1], c, null, { recalc: false })
    }
  }
  table.r1 = rows[0]
  table.r2 = Math.max(rows[1], rows[0] + Number(table.header))
  return table.r2 < MAX_ROWS
}

/** Gives a table its new columns and lists the names of those that are gone; null when all are. */
function shiftCols(table: Table, shift: Shift): string[] | null {
  const span = shift.span(table.c1, table.c2)
  if (!span) return null
  const before = table.columns
  const inserted = shift.places.find(({ at, count }) => count > 0 && at > table.c1 && at <= table.c2)
  const [c1, c2] = span
  if (inserted) {
    const { at, count } = inserted
    const place = at - table.c1
    const added = Array.from({ length: Math.min(count, c2 - at + 1) }, (_, i) => `Column${place + i + 1}`)
    const names = uniqueColumnNames([...before.map(column => column.name), ...added]).slice(before.length)
    const columns = names.map(name => ({ name, total: 'none' }))
    table.columns = [...before.slice(0, place), ...columns, ...before.slice(place)].slice(0, c2 - c1 + 1)
    if (table.header) for (const [i, name] of names.entries()) writeHeader(shift.sheet, table.r1, at + i, name)
  } else table.columns = before.filter((_, i) => shift.index(table.c1 + i) !== null)
  table.c1 = c1
  table.c2 = c2
  moveCriteria(table, shift.index)
  return before.filter(column => !table.columns.includes(column)).map(column => column.name)
}

/** Whether a table begins inside another one. */
const startsIn = (table: Table, other: Table): boolean =>
  table.r1 > other.r1 && table.r1 <= other.r2 && table.c1 <= other.c2 && table.c2 >= other.c1

/** Has the tables of a sheet, and the formulas that they keep, follow cells that moved. */
export function followTables(tables: Table[], movement: Movement, own: Sheet): Table[] {
  mapHiddenTotals(tables, tree => movement.formula(tree, own))
  return own === movement.sheet && movement instanceof Shift ? moveTables(tables, movement) : tables
}

/** Moves the tables of the shifted sheet; formulas can no longer refer to what is gone of them. */
function moveTables(tables: Table[], shift: Shift): Table[] {
  const { wb, sheet } = shift
  const lost: Table[] = []
  const lostColumns: { table: Table; names: string[] }[] = []
  const kept = tables.filter(table => {
    if (!shift.takes(table)) return true
    if (shift.axis === 'row') {
      if (shiftRows(table, shift)) return true
    } else {
      const names = shiftCols(table, shift)
      if (names && names.length > 0) lostColumns.push({ table, names })
      if (names) return true
    }
    lost.push(table)
    return false
  })
  // A table left without data takes the row below as its empty one, unless that is another table's.
  const grown = shift.axis === 'row' ? kept.filter(table => table.r2 === table.r1 + Number(table.header)) : []
  const crowded = new Set(grown.filter(table => kept.some(other => other !== table && startsIn(other, table))))
  sheet.tables = kept.filter(table => !crowded.has(table))
  for (const { table, names } of lostColumns) dropTableColumns(wb, table, names)
  for (const table of [...lost, ...crowded]) dropTableReferences(wb, table)
  return sheet.tables
}
