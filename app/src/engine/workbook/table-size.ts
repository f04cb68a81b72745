// Tables get more or fewer records and columns, and all that reads their records follows.
import { contains } from '../core/rects.ts'
import { FUNCS } from '../evaluate/registry.ts'
import { someNode } from '../parser/index.ts'
import { dataR1, dataR2, inTable, uniqueColumnNames } from '../tables/index.ts'
import type { Rect, Table } from '../types.ts'
import { type Cell, testOfFormulas } from './cell.ts'
import { Growth, growAreas, growReaders } from './growing.ts'
import type { Sheet } from './sheet.ts'
import type { Shift } from './shift.ts'
import { dropTableColumns, headerName, refersTo, rewriteSrefs, syncHeader, tablesChanged } from './table-operations.ts'
import type { Workbook } from './workbook.ts'

/** The records of a table, without its headings and totals. */
export const recordsOf = (table: Table): Rect => ({ r1: dataR1(table), c1: table.c1, r2: dataR2(table), c2: table.c2 })

/** Whether some cells hold whole records of a table, perhaps with cells beside them. */
export const holdsRecordsOf = (table: Table, { r1, c1, r2, c2 }: Readonly<Rect>): boolean =>
  c1 <= table.c1 && c2 >= table.c2 && r1 >= dataR1(table) && r2 <= dataR2(table)

/** Has the rules over some records of a table, and what else holds for areas, go on over all that it has now. */
export function coverRecords(sheet: Sheet, table: Table, from: Rect): void {
  growAreas(new Growth(sheet, from, recordsOf(table), { top: table.r1, hasTotals: false }))
}

/**
 * Call it before a table gets other rows, and what it returns when it has them: all that reads the table follows. With
 * `isRenewed` all its records are new ones, of which there may be fewer.
 */
export function followTableRows(sheet: Sheet, table: Table, isRenewed = false): () => void {
  const from = recordsOf(table)
  const { r1: top, totals: hasTotals } = table
  return () => growReaders(new Growth(sheet, from, recordsOf(table), { top, hasTotals, isRenewed }))
}

/**
 * The same for rows that are inserted: call it before they come, and what it returns once everything has moved. Rows
 * above the first record of a table and below its last one are among its records, which no range reaches by itself.
 */
export function followNewRecords(shift: Shift): () => void {
  const { sheet, axis, places } = shift
  if (axis !== 'row' || !places.some(({ count }) => count > 0)) return () => {}
  const before = sheet.tables.map(table => ({ table, from: recordsOf(table) }))
  return () => {
    for (const { table, from } of before) {
      const now = sheet.tables.includes(table) && shift.takes(from) ? shift.rect(from) : null
      if (!now) continue
      growReaders(
        new Growth(sheet, now, recordsOf(table), { top: table.r1, hasTotals: table.totals, isInserted: true }),
      )
    }
  }
}

/**
 * The formulas that may mean other cells when the rows of tables from `first` on come or go. In a long table most
 * formulas only name cells of their own row, and a new row must not cost a look at all of them.
 */
function formulasFollowingRows(wb: Workbook, first: number): Cell[] {
  const readsOwnRow = testOfFormulas(
    (_, { tree }) =>
      !someNode(tree, node => {
        if (node.t === 'sref') return !node.items.includes('#This Row')
        return node.t === 'name' || (node.t === 'fn' && !FUNCS.has(node.name))
      }),
  )
  const following: Cell[] = []
  for (const cell of wb.srefCells) if (cell.r >= first || !readsOwnRow(cell)) following.push(cell)
  return following
}

export function resizeTable(wb: Workbook, sheet: Sheet, table: Table, rect: Rect): void {
  const { r1, c1, c2 } = rect
  const kept = table.columns.filter((_, i) => table.c1 + i >= c1 && table.c1 + i <= c2)
  const dropped = table.columns.filter(column => !kept.includes(column)).map(column => column.name)
  const added: number[] = []
  for (let c = c1; c <= c2; c++) if (!table.columns[c - table.c1]) added.push(c)
  const texts = added.map(c => {
    const text = table.header ? headerName(sheet, r1, c) : null
    return text === null || String(text).trim() === '' ? `Column${c - c1 + 1}` : text
  })
  const names = uniqueColumnNames([...kept.map(column => column.name), ...texts]).slice(kept.length)
  const nameOf = new Map(added.map((c, i) => [c, names[i]!]))
  const columns = Array.from({ length: c2 - c1 + 1 }, (_, i) => {
    const name = nameOf.get(c1 + i)
    return name === undefined ? table.columns[c1 + i - table.c1]! : { name, total: 'none' }
  })
  if (table.header) for (const [c, name] of nameOf) syncHeader(sheet, r1, c, name)
  // Before the table takes its new place: inside it, references may stand without its name.
  dropTableColumns(wb, table, dropped)
  const followRows = followTableRows(sheet, table)
  const least = Number(table.header) + Number(table.totals)
  const before = { ...table }
  const after = { r1, c1, r2: Math.max(rect.r2, r1 + least), c2 }
  Object.assign(table, after, { columns })
  followRows()
  if (!contains(after, before)) {
    // A formula that is no longer inside the table has to name it.
    rewriteSrefs(wb, (sref, cell) =>
      sref.implicit && cell && refersTo(table, sref, cell) && !inTable(table, cell.r, cell.c)
        ? { ...sref, implicit: false }
        : sref,
    )
  }
  for (const c of Object.keys(table.criteria).map(Number)) if (c < c1 || c > c2) delete table.criteria[c]
  if (table.sort && (table.sort.col < c1 || table.sort.col > c2)) delete table.sort
  const onlyRows = before.r1 === r1 && before.c1 === c1 && before.c2 === c2
  tablesChanged(wb, onlyRows ? formulasFollowingRows(wb, Math.min(before.r2, after.r2) - 1) : undefined)
}
