// Tables that go along with moved or copied cells, and formulas that read their own row of a table which doesn't.
import { isErr, numbersFrom } from '../../core/index.ts'
import { isSameName } from '../../core/letter-case.ts'
import { contains, holdsCell, movedBy, overlaps, sameRect, sharedPart, WHOLE_SHEET } from '../../core/rects.ts'
import { isSameDown, mapSrefs, shiftAst, someNode } from '../../parser/index.ts'
import { cellsIn } from '../../snapshot/cells.ts'
import { colIndex, dataR1, dataR2, inTable, resolveSref, tableAt } from '../../tables/index.ts'
import type { Node, Rect, SrefNode, Table } from '../../types.ts'
import type { Cell } from '../../workbook/cell.ts'
import type { BlockMove } from '../../workbook/movement.ts'
import { columnsOf } from '../../workbook/moves.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { CellPos } from '../../workbook/selection.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { nameOfCopy, removeTable } from '../../workbook/table-operations.ts'
import { moveCriteria } from '../../workbook/table-shift.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { WITHOUT_RECALC } from './contents.ts'

/** The tables that lie in a rectangle with all their cells. */
export const tablesIn = ({ tables }: Sheet, rect: Rect): Table[] => tables.filter(table => contains(rect, table))

/** Whether a table that moves with the cells of a rectangle would come to lie on a part of another one. */
export function tableInWay(from: Sheet, rect: Rect, to: Sheet, { r, c }: CellPos): boolean {
  const [dr, dc] = [r - rect.r1, c - rect.c1]
  const going = tablesIn(from, rect)
  const others = to.tables.filter(table => !going.includes(table) && !contains(movedBy(rect, dr, dc), table))
  return going.some(table => others.some(other => overlaps(movedBy(table, dr, dc), other)))
}

/** Turns the tables that a block covers into plain cells: others come to their place. */
function dissolveCovered(sheet: Sheet, area: Rect, but: readonly Table[] = []): void {
  for (const table of tablesIn(sheet, area)) if (!but.includes(table)) removeTable(sheet.wb, sheet, table)
}

/** Whether nothing else in a workbook has a name: the table comes from another one, or is gone. */
const isFree = (wb: Workbook, name: string): boolean => !wb.getTable(name) && !wb.getName(name, null)

/**
 * Makes copies of tables where their cells are copied to, each with a name of its own; where another table is, the
 * cells come alone. Gives the names of the copies by those of the tables in small letters.
 */
export function pasteTables(tables: readonly Table[], sheet: Sheet, dr: number, dc: number): Map<string, string> {
  const names = new Map<string, string>()
  for (const table of tables) {
    const place = movedBy(table, dr, dc)
    if (!contains(WHOLE_SHEET, place) || sheet.tables.some(other => overlaps(other, place))) continue
    const { sort: _, query: __, ...copy } = copyOf(table)
    const name = isFree(sheet.wb, table.name) ? table.name : nameOfCopy(sheet.wb, table.name)
    const noButton = copy.noButton?.map(c => c + dc)
    // All of its rows are pasted: nothing is filtered.
    sheet.tables.push({ ...copy, ...place, name, criteria: {}, ...(noButton && { noButton }) })
    names.set(table.name.toLowerCase(), name)
  }
  return names
}

/** Moves the tables that lie in a block. Comes before its cells do: their formulas look for the table around them. */
export function moveTables(movement: BlockMove): Table[] {
  const { sheet, to, block, target } = movement
  const going = tablesIn(sheet, block)
  if (going.length === 0) return going
  dissolveCovered(to, target, going)
  for (const table of going) {
    moveCriteria(table, columnsOf(movement, table))
    Object.assign(table, movement.rect(table))
  }
  if (to !== sheet) {
    sheet.tables = sheet.tables.filter(table => !going.includes(table))
    to.tables = [...to.tables, ...going]
  }
  return going
}

/**
 * The table of which a rectangle holds whole columns, with their headings, but not all of them; undefined for other
 * cells.
 */
export const tableOfColumns = ({ tables }: Sheet, { r1, c1, r2, c2 }: Readonly<Rect>): Table | undefined =>
  tables.find(table => {
    const isPart = c1 >= table.c1 && c2 <= table.c2 && c2 - c1 < table.c2 - table.c1
    return table.header && isPart && r1 <= table.r1 && r2 >= dataR2(table)
  })

/** The table within which whole columns of it are moved; undefined for other movements. */
export function tableOfMovedColumns({ sheet, to, block, target, dr, dc }: BlockMove): Table | undefined {
  const table = to === sheet && dr === 0 && dc !== 0 ? tableOfColumns(sheet, block) : undefined
  return table && target.c1 >= table.c1 && target.c2 <= table.c2 ? table : undefined
}

/**
 * Has columns that were moved within their table keep their names, and with these all that refers to them. Where they
 * were, the columns are that they were moved over.
 */
export function moveColumns(table: Table, { block, target, dc }: BlockMove): void {
  const isIn = ({ c1, c2 }: Rect, c: number): boolean => c >= c1 && c <= c2
  const before = table.columns
  const all = before.map((_, i) => table.c1 + i)
  const left = all.filter(c => isIn(block, c) && !isIn(target, c))
  const covered = all.filter(c => isIn(target, c) && !isIn(block, c))
  const place = (c: number): number => (isIn(block, c) ? c + dc : (left[covered.indexOf(c)] ?? c))
  // Totals that were not moved stay where they are.
  const isWithTotals = !table.totals || block.r2 >= table.r2
  const columns = [...before]
  for (const [i, column] of before.entries()) {
    const at = place(table.c1 + i) - table.c1
    const { total, label, ownTotal } = before[at]!
    columns[at] = isWithTotals ? column : { ...column, total, label, ...(ownTotal !== undefined && { ownTotal }) }
  }
  table.columns = columns
  moveCriteria(table, place)
}

/**
 * A formula with plain references for what it reads in its own row of a table, unless `isKept` says of a table and the
 * cells that the formula can go on naming them.
 */
export function withPlainRows(
  tree: Node,
  { sheet, r, c }: { sheet: Sheet; r: number; c: number },
  isKept: (table: Table, area: Rect, sref: SrefNode) => boolean,
): Node {
  return mapSrefs(tree, sref => {
    const area = sref.items.includes('#This Row') ? resolveSref(sheet.wb, sref, sheet, r, c) : null
    const table = area && !isErr(area) && sheet.tables.find(own => contains(own, area))
    if (!area || isErr(area) || !table || isKept(table, area, sref)) return sref
    const { r1, c1, r2, c2 } = area
    const kind = r1 === r2 && c1 === c2 ? 'cell' : 'range'
    return { t: 'ref', r1, c1, r2, c2, ar1: false, ac1: false, ar2: false, ac2: false, kind }
  })
}

/**
 * The formula of a moved cell, as it reads the same cells of a table's row afterwards. `going` are the tables that
 * move.
 */
export const movedOutOfRow = (tree: Node, r: number, c: number, movement: BlockMove, going: readonly Table[]): Node => {
  const { sheet, to, dr } = movement
  return withPlainRows(tree, { sheet, r, c }, (table, area) => {
    if (going.includes(table)) return true
    const row = r + dr
    const there = { ...area, r1: row, r2: row }
    const now = movement.takes(area) ? movedBy(area, dr, movement.dc) : area
    return to === sheet && isDataRow(table, row) && sameRect(now, there)
  })
}

/**
 * Has formulas beside the tables that lie in some cells go on reading the same records when these go to other rows:
 * they can't call them their own any more. Call it before anything moves.
 */
export function leaveRows(sheet: Sheet, moving: Rect): void {
  const { wb } = sheet
  const going = tablesIn(sheet, moving)
  if (going.length === 0) return
  const isBeside = ({ r, c }: CellPos): boolean => !holdsCell(moving, r, c) && going.some(table => isDataRow(table, r))
  for (const cell of [...wb.srefCells]) {
    if (cell.sheet !== sheet || !cell.f || !isBeside(cell)) continue
    const tree = withPlainRows(cell.f, cell, table => !going.includes(table))
    if (tree === cell.f) continue
    wb.overwritten?.note(cell)
    wb.rewriteFormula(cell, tree)
  }
}

const isDataRow = (table: Table, r: number): boolean => r >= dataR1(table) && r <= dataR2(table)

/**
 * The formula of a copied cell of a table's total row before it is written into another cell of that row: what it reads
 * of the column above it, it reads of the other one there.
 */
export function totalOfColumn(tree: Node, sheet: Sheet, from: CellPos, to: CellPos): Node {
  const table = from.c === to.c ? null : tableAt(sheet, from.r, from.c)
  if (!table?.totals || from.r !== table.r2 || to.r !== table.r2 || !inTable(table, to.r, to.c)) return tree
  const [own, now] = [from, to].map(({ c }) => String(table.columns[c - table.c1]!.name)) as [string, string]
  const isOwn = ({ c1, c2 }: SrefNode): boolean =>
    c1 !== undefined && isSameName(c1, own) && (c2 === undefined || isSameName(c2, own))
  return mapSrefs(tree, sref =>
    isOwn(sref) && (sref.table === undefined || isSameName(sref.table, table.name))
      ? { ...sref, c1: now, ...(sref.c2 !== undefined && { c2: now }) }
      : sref,
  )
}

/**
 * The formula of a copied cell before it is written into another one: it names the copies of tables that come along,
 * and reads the cells beside it where no table is there whose row it could read.
 */
export function copiedWithTables(
  tree: Node,
  from: { sheet: Sheet; r: number; c: number },
  to: { sheet: Sheet; r: number; c: number },
  names: ReadonlyMap<string, string>,
): Node {
  const there = tableAt(to.sheet, to.r, to.c)
  const own = from.sheet === to.sheet ? totalOfColumn(tree, to.sheet, from, to) : tree
  const named =
    names.size === 0
      ? own
      : mapSrefs(own, sref => {
          const table = names.get(sref.table?.toLowerCase() ?? '')
          return table === undefined ? sref : { ...sref, table }
        })
  const hasColumns = (table: Table, { c1, c2 }: SrefNode): boolean =>
    [c1, c2].every(name => name === undefined || colIndex(table, name) >= 0)
  return withPlainRows(named, from, (table, _, sref) =>
    sref.implicit && there
      ? isDataRow(there, to.r) && hasColumns(there, sref)
      : from.sheet === to.sheet && isDataRow(table, to.r),
  )
}

/** Whether a formula refers to the table around it without the table's name. */
export const isUnnamed = (tree: Node | null | undefined): boolean =>
  tree ? someNode(tree, node => node.t === 'sref' && node.implicit === true) : false

/** Has a formula that has come into a table refer to it without its name. */
export function unname(table: Table, cell: Cell | undefined): void {
  const tree = cell?.f && mapSrefs(cell.f, sref => (sref.table === table.name ? { ...sref, implicit: true } : sref))
  if (tree && tree !== cell.f) cell.sheet.wb.rewriteFormula(cell, tree)
}

/** Has formulas of a column in some rows name columns as that of the record `known` does, where they read the same. */
function writeLike(sheet: Sheet, known: number, c: number, { r1, r2 }: Rect): void {
  const own = sheet.getCell(known, c)?.f
  const plain = own && withPlainRows(own, { sheet, r: known, c }, () => false)
  if (!own || !plain || plain === own) return
  for (const { r, f } of cellsIn(sheet, { r1, c1: c, r2, c2: c })) {
    if (f && isSameDown(plain, f, r - known))
      sheet.wb.setFormulaAst(sheet, r, c, shiftAst(own, r - known, 0), WITHOUT_RECALC)
  }
}

/**
 * Has formulas that came into tables name the columns where the other records do, and read the same: what is calculated
 * otherwise later on is so in them, too.
 */
export function nameColumns(sheet: Sheet, area: Rect): void {
  for (const table of sheet.tables) {
    const [first, last] = [dataR1(table), dataR2(table)]
    for (const part of sharedPart({ ...table, r1: first, r2: last }, area)) {
      // A record that was there before.
      const known = part.r1 > first ? first : part.r2 + 1
      if (known <= last) for (const c of numbersFrom(part.c1, part.c2)) writeLike(sheet, known, c, part)
    }
  }
}

/**
 * Call it before cells of a rectangle are carried to the right with the tables around them, which follow later, and
 * what it returns when both are there: formulas that don't name their table go on without its name.
 */
export function keepUnnamed(sheet: Sheet, block: Rect, dc: number): () => void {
  const places = sheet.tables.flatMap(table =>
    sharedPart(table, block).flatMap(part =>
      cellsIn(sheet, part).flatMap(({ r, c, f }) => (isUnnamed(f) ? [{ table, r, c: c + dc }] : [])),
    ),
  )
  return () => {
    for (const { table, r, c } of places) unname(table, sheet.getCell(r, c))
  }
}
