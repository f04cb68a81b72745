// Sorting, filtering and tables as macro lines.
import { contains, isWholeCol, overlaps, sameRect } from '../../../../engine/core/rects.ts'
import { type FilterTarget, isTableFilter, nameOf } from '../../../../engine/edit/filter/rows.ts'
import type { SortKey } from '../../../../engine/edit/sort/order.ts'
import { dataR1, dataR2, tableAt } from '../../../../engine/tables/index.ts'
import type { CustomCriterion, FilterCriterion, Rect, Table } from '../../../../engine/types.ts'
import { currentRegion } from '../../../../engine/workbook/region.ts'
import { recordsOf } from '../../../../engine/workbook/table-size.ts'
import { contentLines } from './contents.ts'
import { isFixed } from './script.ts'
import type { RecordedStep } from './step.ts'
import { addressOf, textLiteral, trueOrFalse } from './writing.ts'

// ---- lists ----

/** Rows or columns that a list has less than the block of cells around it, such as a title and totals. */
export const lessThan = (block: string, lines: 'Rows' | 'Columns', before: number, behind: number): string =>
  before + behind === 0 ? '' : `${block}.${lines}.Count - ${before + behind}`

/**
 * The cells of a list. One that the program found by itself is found again by the macro, however long it is then; cells
 * that were selected are named.
 */
function listText(step: RecordedStep, area: Rect): string {
  const { sheet, at, relative } = step
  const chosen = at.ranges.at(-1)!
  if (!isFixed(at) && sameRect(chosen, area)) return 'Selection'
  // Who selects a part of a list, or its whole columns, leaves it to the program where the list ends.
  const isPart = isWholeCol(chosen) || (contains(area, chosen) && !sameRect(area, chosen))
  const isChosen = !isPart && overlaps(chosen, area) && !sheet.merges.some(merge => sameRect(merge, chosen))
  const around = isChosen ? null : currentRegion(sheet, area.r1, area.c1)
  if (!around || !contains(around, { ...area, r2: Math.min(area.r2, around.r2) })) return step.cells(area)
  const { r1, c1 } = around
  const block = `${relative ? 'ActiveCell' : step.cells({ r1, c1, r2: r1, c2: c1 })}.CurrentRegion`
  const [above, left] = [area.r1 - r1, area.c1 - c1]
  const rows = lessThan(block, 'Rows', above, Math.max(0, around.r2 - area.r2))
  const columns = lessThan(block, 'Columns', left, around.c2 - area.c2)
  if (!rows && !columns) return block
  const start = above + left > 0 ? `${block}.Offset(${above}, ${left})` : block
  return `${start}.Resize(${[rows, columns].join(', ').replace(/, $/, '')})`
}

/** The same for records that stay in their list: a table may have blank ones, where the block around it would end. */
function recordsText(step: RecordedStep, area: Rect): string {
  const table = tableAt(step.sheet, area.r1, area.c1)
  // Without its duplicates it has become shorter.
  const isWhole = table?.header && area.r2 >= dataR2(table) && sameRect({ ...table, r2: area.r2 }, area)
  if (!isWhole) return listText(step, area)
  return `${step.relative ? 'ActiveCell.ListObject' : tableNamed(table.name)}.Range`
}

// ---- sorting ----

const MOST_KEYS = 3
const NOT_SORTED = "' Sort (Quintabel couldn't record its settings)"

/** A sort by at most three columns. */
function sortLine(step: RecordedStep, range: Rect, keys: readonly SortKey[], more: string): string {
  const { r1: r } = range
  const list = recordsText(step, range)
  const parts = keys.map(({ col: c = 0, dir = 1 }, i) => {
    // Counted from the active cell, the first row is another one each time.
    const isCounted = step.relative && list.startsWith('ActiveCell.')
    const key = isCounted ? `${list}.Cells(1, ${c - range.c1 + 1})` : step.cells({ r1: r, c1: c, r2: r, c2: c })
    return `Key${i + 1}:=${key}, Order${i + 1}:=${dir < 0 ? 'xlDescending' : 'xlAscending'}`
  })
  return `${list}.Sort ${parts.join(', ')}, ${more}`
}

export function sortLines(step: RecordedStep): string[] {
  const asked = step.asked.get('sortRange')
  if (!asked) return [NOT_SORTED]
  const [{ r1, c1, r2, c2 }, keys, header, byRows = true, caseSensitive = false] = asked
  if (!byRows || keys.some(({ by, list, col }) => by || list || col === undefined)) return [NOT_SORTED]
  const more = `Header:=${header ? 'xlYes' : 'xlNo'}${caseSensitive ? ', MatchCase:=True' : ''}`
  // Macros would take one cell for the list around it.
  if (r1 === r2 && c1 === c2) return []
  const lines: string[] = []
  // Sorted lists keep the order of rows that are alike: the last columns come first.
  for (let last = keys.length; last > 0; ) {
    const first = last > MOST_KEYS ? Math.max(MOST_KEYS, last - MOST_KEYS) : 0
    lines.push(sortLine(step, { r1, c1, r2, c2 }, keys.slice(first, last), more))
    last = first
  }
  return lines
}

export function duplicateLines(step: RecordedStep): string[] | null {
  const asked = step.asked.get('removeDuplicates')
  if (!asked) return null
  const [{ r1, c1, r2, c2 }, cols, header] = asked
  const [only, ...others] = cols.map(c => c - c1 + 1)
  const columns = others.length > 0 ? `Array(${[only, ...others].join(', ')})` : only
  return [
    `${recordsText(step, { r1, c1, r2, c2 })}.RemoveDuplicates Columns:=${columns}, Header:=${header ? 'xlYes' : 'xlNo'}`,
  ]
}

// ---- filtering ----

const SIGNS: { readonly [op: string]: (value: string) => string } = {
  eq: v => `=${v}`,
  ne: v => `<>${v}`,
  gt: v => `>${v}`,
  ge: v => `>=${v}`,
  lt: v => `<${v}`,
  le: v => `<=${v}`,
  begins: v => `=${v}*`,
  ends: v => `=*${v}`,
  contains: v => `=*${v}*`,
  notBegins: v => `<>${v}*`,
  notEnds: v => `<>*${v}`,
  notContains: v => `<>*${v}*`,
}
const comparison = (op: string, value: string): string => textLiteral((SIGNS[op] ?? SIGNS['eq']!)(value))

function customText({ op1, v1, op2, v2, join }: CustomCriterion): string {
  const first = `Criteria1:=${comparison(op1, v1)}`
  if (!op2) return first
  return `${first}, Operator:=${join === 'or' ? 'xlOr' : 'xlAnd'}, Criteria2:=${comparison(op2, v2 ?? '')}`
}

/** Texts that a single criterion would take for a comparison, a number or a pattern. */
const MEANS_MORE = /^[<>=+\-.\d'#]|[*?~]/

/** What one column shows, as arguments; null for what macros have no words for. */
function criterionText({ values, blanks, custom, top, avg, fill }: FilterCriterion): string | null {
  if (custom) return customText(custom)
  if (top) {
    const kind = `xl${top.bottom ? 'Bottom' : 'Top'}10${top.percent ? 'Percent' : 'Items'}`
    return `Criteria1:="${top.n}", Operator:=${kind}`
  }
  if (avg)
    return `Criteria1:=${avg === 'above' ? 'xlFilterAboveAverage' : 'xlFilterBelowAverage'}, Operator:=xlFilterDynamic`
  if (fill || !values) return null
  const [only] = values
  if (values.length === 1 && !blanks && !MEANS_MORE.test(only!)) return `Criteria1:=${textLiteral(only!)}`
  const list = [...values.map(textLiteral), ...(blanks ? ['"="'] : [])]
  return `Criteria1:=Array(${list.join(', ')}), Operator:=xlFilterValues`
}

/** The lines for the columns of one filter whose criteria changed. */
function columnLines(cells: string, before: FilterTarget['criteria'], { c1, criteria }: FilterTarget): string[] {
  const inOrder = (record: object): number[] =>
    Object.keys(record)
      .map(Number)
      .sort((a, b) => a - b)
  const columns = [...new Set([...inOrder(criteria), ...inOrder(before)])]
  return columns.flatMap(c => {
    const now = criteria[c]
    if (JSON.stringify(now) === JSON.stringify(before[c])) return []
    const field = c - c1 + 1
    if (!now) return [`${cells}.AutoFilter Field:=${field}`]
    const text = criterionText(now)
    return text
      ? [`${cells}.AutoFilter Field:=${field}, ${text}`]
      : [`' Filter on column ${field} (Quintabel couldn't record this kind of filter)`]
  })
}

export const tableNamed = (name: string): string => `ActiveSheet.ListObjects(${textLiteral(name)})`

export function filterLines(step: RecordedStep): string[] {
  const { sheet } = step
  const before = step.before(['filter', 'tables'])
  if (!before) return []
  const lines: string[] = []
  if (!before.filter !== !sheet.filter) lines.push('Selection.AutoFilter')
  if (sheet.filter) {
    const cells = step.relative ? step.fixed(sheet.filter) : `ActiveSheet.${step.fixed(sheet.filter)}`
    lines.push(...columnLines(cells, before.filter?.criteria ?? {}, sheet.filter))
  }
  for (const table of sheet.tables) {
    const earlier = before.tables.find(({ name }) => name === table.name)
    if (earlier) lines.push(...columnLines(`${tableNamed(table.name)}.Range`, earlier.criteria, table))
  }
  return lines
}

const isFiltering = ({ criteria }: FilterTarget): boolean => Object.keys(criteria).length > 0

/** Shows all rows again, but leaves other filters of the sheet alone. */
export function clearFilterLines(step: RecordedStep): string[] {
  const { filter, tables } = step.sheet
  const left = [filter, ...tables].some(target => target && isFiltering(target))
  if (!left) return ['ActiveSheet.ShowAllData']
  const before = step.before(['filter', 'tables'])
  const cleared = [before?.filter, ...(before?.tables ?? [])].flatMap(target => {
    if (!target || !isFiltering(target)) return []
    const name = nameOf(target)
    const now = name === null ? filter : tables.find(own => own.name === name)
    return now && !isFiltering(now) ? [target] : []
  })
  return cleared.map(target =>
    isTableFilter(target) ? `${tableNamed(target.name)}.AutoFilter.ShowAllData` : 'ActiveSheet.AutoFilter.ShowAllData',
  )
}

// ---- tables ----

const USUAL_STYLE = 'TableStyleMedium2'

export function newTableLines(step: RecordedStep): string[] | null {
  const [area, hasHeaders = true] = step.asked.get('doCreateTable') ?? []
  const known = new Set(step.before(['tables'])?.tables.map(({ name }) => name))
  const table = step.sheet.tables.find(({ name }) => !known.has(name))
  if (!table) return null
  const { name, style } = table
  // Without headers of their own, the cells are the records.
  const source = area && !hasHeaders ? step.fixed(area) : listText(step, table)
  const line = `ActiveSheet.ListObjects.Add(xlSrcRange, ${source}, , ${hasHeaders ? 'xlYes' : 'xlNo'}).Name = ${textLiteral(name)}`
  return style === USUAL_STYLE ? [line] : [line, `${tableNamed(name)}.TableStyle = ${textLiteral(style ?? '')}`]
}

const FLAGS: readonly (readonly [
  field: 'header' | 'totals' | 'showFilter' | 'bandRows' | 'bandCols' | 'firstCol' | 'lastCol',
  member: string,
])[] = [
  ['header', 'ShowHeaders'],
  ['totals', 'ShowTotals'],
  ['showFilter', 'ShowAutoFilterDropDown'],
  ['bandRows', 'ShowTableStyleRowStripes'],
  ['bandCols', 'ShowTableStyleColumnStripes'],
  ['firstCol', 'ShowTableStyleFirstColumn'],
  ['lastCol', 'ShowTableStyleLastColumn'],
]
const TOTALS: { readonly [total: string]: string } = {
  none: 'None',
  sum: 'Sum',
  average: 'Average',
  count: 'Count',
  countNums: 'CountNums',
  min: 'Min',
  max: 'Max',
  stdDev: 'StdDev',
  var: 'Var',
}

/** The lines for what changed at the tables of the sheet: names, rows that show, totals, looks and size. */
export const tableLines = (step: RecordedStep): string[] => changedTables(step, table => step.fixed(table))

/**
 * The same after an entry into some cells. A table that took them in has more records the next time, and takes them in,
 * too.
 */
export const tablesAfterEntry = (step: RecordedStep, cells: 'ActiveCell' | 'Selection'): string[] =>
  changedTables(step, ({ name }) => `Range(${tableNamed(name)}.Range, ${cells})`)

function changedTables(step: RecordedStep, sizeOf: (table: Table) => string): string[] {
  const { sheet } = step
  if (!step.changes('tables')) return []
  const before = step.before(['tables'])?.tables ?? []
  const gone = before.filter(({ name }) => !sheet.tables.some(own => own.name === name))
  const added = sheet.tables.filter(({ name }) => !before.some(own => own.name === name))
  const lines: string[] = []
  if (gone.length === 1 && added.length === 1) {
    lines.push(`${tableNamed(gone[0]!.name)}.Name = ${textLiteral(added[0]!.name)}`)
  } else for (const { name } of gone) lines.push(`${tableNamed(name)}.Unlist`)
  for (const table of sheet.tables) {
    const earlier = before.find(({ name }) => name === table.name)
    if (!earlier) continue
    const object = tableNamed(table.name)
    const hasRowsMore = earlier.header !== table.header || earlier.totals !== table.totals
    for (const [field, member] of FLAGS) {
      if (earlier[field] !== table[field]) lines.push(`${object}.${member} = ${trueOrFalse(table[field])}`)
    }
    if (earlier.style !== table.style) lines.push(`${object}.TableStyle = ${textLiteral(table.style ?? '')}`)
    if (!hasRowsMore && addressOf(earlier) !== addressOf(table)) lines.push(`${object}.Resize ${sizeOf(table)}`)
    if (hasRowsMore) continue
    for (const [i, { total }] of table.columns.entries()) {
      if (!earlier.columns[i] || earlier.columns[i].total === total) continue
      lines.push(`${object}.ListColumns(${i + 1}).TotalsCalculation = xlTotalsCalculation${TOTALS[total] ?? 'None'}`)
    }
  }
  return lines
}

/** Changed cells where a table with totals may have got records: these come first, so that its totals make room. */
export function recordContentLines(step: RecordedStep): string[] {
  const known = step.before(['tables'])?.tables ?? []
  for (const table of step.sheet.tables) {
    const before = known.find(({ name, totals }) => totals && name === table.name)
    if (!before || !table.totals || before.r2 >= table.r2) continue
    const added = Array.from({ length: table.r2 - before.r2 }, () => `${tableNamed(table.name)}.ListRows.Add`)
    return [...added, ...contentLines(step, recordsOf(table))]
  }
  return contentLines(step)
}

/** Records and columns of the table that is selected come or go, one after the other. */
export const tablePartLines =
  (list: 'ListRows' | 'ListColumns', isNew: boolean) =>
  (step: RecordedStep): string[] | null => {
    const range = step.at.ranges.at(-1)!
    const table = step.sheet.tables.find(own => contains(own, { ...range, r2: range.r1, c2: range.c1 }))
    if (!table) return null
    // Tab in the last cell adds a record behind it.
    if (list === 'ListRows' && isNew && !step.asked.get('insertTableRows')) return [`Selection.ListObject.${list}.Add`]
    const [first, last, start] =
      list === 'ListRows' ? [range.r1, range.r2, dataR1(table)] : [range.c1, range.c2, table.c1]
    const at = Math.max(0, first - start) + 1
    const line = isNew ? `Selection.ListObject.${list}.Add ${at}` : `Selection.ListObject.${list}(${at}).Delete`
    return Array.from({ length: last - first + 1 }, () => line)
  }
