// Which filters a sheet has, and which rows they hide. None of this knows the window.
import { lowerBound } from '../../core/filled-rows.ts'
import { columnFilter } from '../../filters/index.ts'
import type { AutoFilter, Rect, Table } from '../../types.ts'
import type { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { listBottom } from '../lists/list.ts'
import { isSubtotalRow, summedUpIn } from '../lists/totals.ts'

/** What filters rows: a sheet's AutoFilter, or a table with a header row. */
export type FilterTarget = AutoFilter | Table

export const isTableFilter = (target: FilterTarget): target is Table => 'columns' in target

/** The name that a filter is found by again, undo having replaced its record: its table's; null for the AutoFilter. */
export const nameOf = (target: FilterTarget): string | null => (isTableFilter(target) ? target.name : null)

export const findFilter = (sheet: Sheet, name: string | null): FilterTarget | null =>
  (name === null ? sheet.filter : sheet.tables.find(table => table.name === name)) ?? null

/** The filters of a sheet whose buttons are shown, its AutoFilter first. */
export function targetsOf({ filter, tables }: Sheet): FilterTarget[] {
  const ofTables = tables.filter(({ header, showFilter }) => header && showFilter)
  return filter ? [filter, ...ofTables] : ofTables
}

/** Whether a cell shows the button of a filter. */
export const showsButton = (target: FilterTarget, r: number, c: number): boolean =>
  r === target.r1 && c >= target.c1 && c <= target.c2 && !target.noButton?.includes(c)

/**
 * The last row that a filter tests: a table's total row is none, and an AutoFilter takes in the records added below it.
 */
export function filterBottom(sheet: Sheet, target: FilterTarget): number {
  if (isTableFilter(target)) return target.totals ? target.r2 - 1 : target.r2
  return listBottom(sheet, target)
}

/** The last of the subtotals that follow the last row of a filter; that row without any. */
export function bottomWithTotals(sheet: Sheet, target: FilterTarget, bottom: number): number {
  let last = bottom
  while (sheet.rowLevels.size > 0 && isSubtotalRow(sheet, last + 1, target)) last++
  return last
}

/** The records of a filter that some columns let through: all of its columns, or all but one. */
export function recordsShown(sheet: Sheet, target: FilterTarget, except?: number): number[] {
  const { r1, criteria } = target
  const r2 = filterBottom(sheet, target)
  const tests = Object.entries(criteria)
    .map(([column, criterion]) => ({ c: Number(column), criterion }))
    .filter(({ c }) => c !== except)
    .map(({ c, criterion }) => ({ c, passes: columnFilter(sheet, criterion, c, { r1, r2 }) }))
  const hasGroups = sheet.rowLevels.size > 0
  const rows: number[] = []
  for (let r = r1 + 1; r <= r2; r++) {
    if (hasGroups && isSubtotalRow(sheet, r, target)) continue
    if (tests.every(({ c, passes }) => passes(sheet.getValue(r, c), r))) rows.push(r)
  }
  return rows
}

/** The rows that a filter shows: the records that pass, and the subtotals of groups that have some. */
export function rowsShown(sheet: Sheet, target: FilterTarget): number[] {
  const records = recordsShown(sheet, target)
  if (sheet.rowLevels.size === 0) return records
  const rows = [...records]
  for (let r = target.r1 + 1; r <= filterBottom(sheet, target); r++) {
    const group = summedUpIn(sheet, r, target)
    const next = group && records[lowerBound(records, group.r1)]
    if (group && next != null && next <= group.r2) rows.push(r)
  }
  return rows.sort((a, b) => a - b)
}

/** Adds the rows between a header and a last row that are not among those shown. */
export function addHidden(hidden: RowSet, r1: number, r2: number, shown: readonly number[]): void {
  let above = r1
  for (const r of [...shown, r2 + 1]) {
    if (r > above + 1) hidden.add(above + 1, r - 1)
    above = r
  }
}

/**
 * Selected cells as the data of a chart, a table or a PivotTable: with the records that a filter hides below the last one
 * that shows. Those that it hides between the others are selected, too.
 */
export function withHiddenEnd(sheet: Sheet, cells: Rect): Rect {
  const list = targetsOf(sheet).find(
    ({ r1, c1, c2 }) => cells.r1 >= r1 && cells.r2 > r1 && cells.c1 >= c1 && cells.c2 <= c2,
  )
  const bottom = list ? filterBottom(sheet, list) : cells.r2
  const isToEnd = cells.r2 < bottom && sheet.filteredRows.nextOutside(cells.r2 + 1) > bottom
  return isToEnd ? { ...cells, r2: bottom } : cells
}
