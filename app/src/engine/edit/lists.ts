// What counts as a list: records below each other, with or without headers on top. People write titles above lists and
// totals below them: those stay where they are when a list is sorted, filtered or made a table.
import { isErr, MAX_ROWS } from '../core/index.ts'
import { isDateFormat } from '../format/index.ts'
import { someNode } from '../parser/index.ts'
import { cellsIn } from '../snapshot/cells.ts'
import { resolveSref } from '../tables/index.ts'
import type { Node, Rect } from '../types.ts'
import type { Cell } from '../workbook/cell.ts'
import { currentRegion, dataBottom } from '../workbook/region.ts'
import type { Sheet } from '../workbook/sheet.ts'

// ---- headers ----

/** Whether a cell says a year, or is a date: what headers of months and years hold. */
function isPeriod(sheet: Sheet, r: number, c: number): boolean {
  const value = sheet.getValue(r, c)
  if (typeof value !== 'number') return false
  return isDateFormat(sheet.getStyle(r, c).numFmt) || (Number.isInteger(value) && value >= 1900 && value <= 2100)
}

/** What a column says about the first row of a list: 1 for headers, -1 against them, 0 for neither. */
function voteFor(sheet: Sheet, r: number, c: number): number {
  const top = sheet.getValue(r, c)
  if (top === null) return 0
  if (sheet.getStyle(r, c).bold && !sheet.getStyle(r + 1, c).bold) return 1
  if (typeof top === 'string') return Number(typeof sheet.getValue(r + 1, c) !== 'string')
  if (typeof top !== 'number') return 0
  return isPeriod(sheet, r, c) && !isPeriod(sheet, r + 1, c) ? 1 : -1
}

/** Whether the first row of a rectangle looks like headers: some column says so, and none says otherwise. */
export function detectHeader(sheet: Sheet, { r1, c1, r2, c2 }: Rect): boolean {
  if (r1 === r2) return false
  const votes = filledColumns(sheet, { c1, c2 }).map(c => voteFor(sheet, r1, c))
  return votes.includes(1) && !votes.includes(-1)
}

const filledColumns = (sheet: Sheet, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): number[] =>
  sheet
    .filled()
    .filledColumns()
    .filter(c => c >= c1 && c <= c2)

// ---- totals ----

/** Whether a formula in some column reads more than one row of that column: itself, or by a name or a table. */
export function readsOwnColumn(sheet: Sheet, c: number, formula: Node): boolean {
  const { wb } = sheet
  let rows = 0
  const visit = (tree: Node): boolean =>
    someNode(tree, node => {
      if (node.t === 'name') {
        const named = tree === formula ? wb.getName(node.name, sheet)?.ast : undefined
        return named !== undefined && visit(named)
      }
      if (node.t === 'sref') {
        const area = resolveSref(wb, node, sheet, -1, -1)
        return !isErr(area) && area.sheet === sheet && area.c1 <= c && c <= area.c2
      }
      if (node.t !== 'ref' || node.deleted) return false
      const isOwn = node.sheet === undefined || wb.getSheet(node.sheet) === sheet
      const [left, right] = node.c1 <= node.c2 ? [node.c1, node.c2] : [node.c2, node.c1]
      if (isOwn && left <= c && c <= right) rows += Math.abs(node.r2 - node.r1) + 1
      return rows > 1
    })
  return visit(formula)
}

/** Whether a formula is the one above it, filled down: records are numbered and added up that way. */
function repeatsAbove({ sheet, r, c, formula }: Cell): boolean {
  const above = sheet.getCell(r - 1, c)?.formula
  return !!above && !!formula && above.isAt(r, formula.treeAt(r))
}

/** Whether a row sums up those above it: one of its formulas reads several rows of its own column. */
const isTotal = (sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean =>
  cellsIn(sheet, { r1: r, c1, r2: r, c2 }).some(
    cell => cell.f !== null && readsOwnColumn(sheet, cell.c, cell.f) && !repeatsAbove(cell),
  )

/** What a row begins with that has the total of a list, though no formula adds it up. */
const TOTAL = /^\s*(grand\s+)?total\b/i

/** Whether a row sums up the rows of a list above it, or at least says so. */
export function isTotalRow(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  if (isTotal(sheet, r, { c1, c2 })) return true
  const [first] = sheet.iterValues({ r1: r, c1, r2: r, c2 })
  return typeof first?.[2] === 'string' && TOTAL.test(first[2])
}

/** Whether a row has a SUBTOTAL in some columns that reads cells above it in its own one. Lists number rows by others. */
export function isSubtotalRow(sheet: Sheet, r: number, { c1, c2 }: Pick<Rect, 'c1' | 'c2'>): boolean {
  for (let c = c1; c <= c2; c++) {
    const tree = sheet.getCell(r, c)?.f
    if (tree?.t !== 'fn' || tree.name !== 'SUBTOTAL') continue
    const isAbove = (node: Node): boolean =>
      node.t === 'ref' && node.sheet === undefined && node.c1 <= c && c <= node.c2 && node.r2 < r
    if (tree.args.slice(1).some(isAbove)) return true
  }
  return false
}

/** The last of the totals right below a rectangle; its own last row without any. */
export function lastTotal(sheet: Sheet, { r2, ...columns }: Rect): number {
  let last = r2
  while (last < MAX_ROWS - 1 && isTotal(sheet, last + 1, columns)) last++
  return last
}

/** The last row of a rectangle that is no total; rows up to `least` are never looked at. */
function lastRecord(sheet: Sheet, { r2, ...columns }: Rect, least: number): number {
  let last = r2
  while (last > least && isTotal(sheet, last, columns)) last--
  return last
}

// ---- lists ----

/** Rows of a title above the headers at most. */
const MOST_TITLES = 4

/** The first row of a list below its title. */
function firstRow(sheet: Sheet, area: Rect): number {
  const columns = filledColumns(sheet, area)
  const filledIn = (r: number): number => columns.filter(c => sheet.getValue(r, c) !== null).length
  let r1 = area.r1
  while (r1 < area.r2 && r1 - area.r1 < MOST_TITLES && filledIn(r1) <= 1) r1++
  return r1 > area.r1 && filledIn(r1) > 1 && detectHeader(sheet, { ...area, r1 }) ? r1 : area.r1
}

/** The list among some cells: without a title above its headers and without totals below its records. */
export function listIn(sheet: Sheet, area: Rect): Rect {
  const { c1, c2 } = area
  const r1 = firstRow(sheet, area)
  return { r1, c1, r2: lastRecord(sheet, area, r1 + 1), c2 }
}

/** The same without a last row that only says that it is a total: for what adds records up. */
export function recordsIn(sheet: Sheet, area: Rect): Rect {
  const list = listIn(sheet, area)
  let { r2 } = list
  while (r2 > list.r1 + 1 && isTotalRow(sheet, r2, list)) r2--
  return { ...list, r2 }
}

/** The list around a position; null when there is nothing. */
export function listAt(sheet: Sheet, r: number, c: number): Rect | null {
  const region = currentRegion(sheet, r, c)
  return region && listIn(sheet, region)
}
/** The same for what adds records up. */
export function recordsAt(sheet: Sheet, r: number, c: number): Rect | null {
  const region = currentRegion(sheet, r, c)
  return region && recordsIn(sheet, region)
}

/** The last row of a list with the records that were added below it since. */
export const listBottom = (sheet: Sheet, list: Rect): number =>
  lastRecord(sheet, { ...list, r2: dataBottom(sheet, list) }, list.r2)
