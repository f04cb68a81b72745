// Lists of records: sorting, filtering, and taking out what is there twice.
import { isSameText, numbersFrom, serialToDate } from '../../../core/index.ts'
import { holdsCell, overlaps } from '../../../core/rects.ts'
import { type FilterTarget, filterBottom } from '../../../edit/filter/rows.ts'
import { removeRepeatedRows } from '../../../edit/lists/duplicates.ts'
import { besideTables, detectHeader, listBesideTables, listIn } from '../../../edit/lists/list.ts'
import type { SortKey } from '../../../edit/sort/order.ts'
import { mergeProblem, sortProblem } from '../../../edit/sort/plan.ts'
import { recordsOf, type SortOptions, sortBlock } from '../../../edit/sort/sort-block.ts'
import { formatValue, isDateFormat } from '../../../format/index.ts'
import { tableAt } from '../../../tables/index.ts'
import type { AutoFilter, CustomCriterion, FilterCriterion, Rect, Table } from '../../../types.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { unseenRows } from '../../../workbook/shown.ts'
import { resolveText } from '../../../workbook/written-references.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  toDate,
  VArray,
} from '../../language/index.ts'
import { clipToUsed } from '../cells.ts'
import { hexOf } from '../colors.ts'
import { arg, bool, err1004, type Members, members, num, str } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { XRange } from './range.ts'

const YES = 1
const GUESS = 0
const DESCENDING = 2

/** The list around a cell as the window's commands find it: a table, what is filtered, or records without totals. */
function listAround(sheet: Sheet, r: number, c: number): Rect | null {
  const { filter } = sheet
  const named = tableAt(sheet, r, c) ?? (filter && holdsCell(filter, r, c) ? filter : null)
  const list = named ?? listBesideTables(sheet, r, c)
  if (!list) return null
  const { r1, c1, r2, c2 } = list
  return { r1, c1, r2: named ? filterBottom(sheet, named) : r2, c2 }
}

/** The list that a single cell stands in, or the used part of what a range covers. */
function listOf({ om, sheet, first, isOneCell }: XRange): Rect {
  om.fresh()
  return (isOneCell ? listAround(sheet, first.r1, first.c1) : null) ?? clipToUsed(sheet, first)
}

/** The part of some cells above the totals at their end: these stay where they are, as in the window. */
function aboveTotals(sheet: Sheet, area: Rect): Rect {
  const isTotals = ({ totals, r2, c1, c2 }: Table): boolean =>
    totals && r2 === area.r2 && c1 <= area.c2 && c2 >= area.c1
  const r2 = sheet.tables.some(isTotals) ? area.r2 - 1 : listIn(sheet, area).r2
  return { ...area, r2: Math.max(area.r1, r2) }
}

/** A filter for a list, which leaves out the tables beside it: they have their own. */
function newFilter(range: XRange): AutoFilter {
  const { sheet, first } = range
  const isInTable = sheet.wb.tableAt(sheet, first.r1, first.c1) !== null
  const area = isInTable ? null : besideTables(sheet, aboveTotals(sheet, listOf(range)), { r: first.r1, c: first.c1 })
  if (!area) throw err1004('AutoFilter method of Range class failed')
  return { ...area, criteria: {} }
}

/** Whether a Header argument (xlYes, xlNo, xlGuess) means that the first row holds headers. */
export const hasHeader = (sheet: Sheet, area: Rect, header: number): boolean =>
  header === YES || (header === GUESS && detectHeader(sheet, area))

// ---- sorting ----

/**
 * Sorts a rectangle. Rows that a filter hides stay where they are, and so do totals at its end. Tell of the change
 * afterwards.
 */
export function sortArea(om: ExcelOM, sheet: Sheet, given: Rect, keys: readonly SortKey[], options: SortOptions): void {
  om.fresh()
  const area = options.byColumns ? given : aboveTotals(sheet, given)
  const isMerged = sheet.merges.some(merged => overlaps(merged, area))
  const by = keys.flatMap(({ col }) => col ?? [])
  const problem = options.byColumns
    ? isMerged && "Merged cells can't be sorted."
    : sortProblem(sheet, recordsOf(sheet, area, options.header), by)
  if (problem) throw err1004(problem)
  sheet.wb.later(() => sortBlock(sheet, area, keys, options))
}

/** The first cell of a sort key: a range, an address, or the heading of a column. */
function keyCell({ sheet }: XRange, key: MacroValue, rt: Runtime): Readonly<Rect> {
  if (key instanceof XRange) return key.first
  const found = typeof key === 'string' ? resolveText(str(key, rt), sheet) : null
  if (!found) throw err1004('The sort reference is not valid.')
  return found.areas[0]!
}

function sort(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet } = range
  const area = listOf(range)
  const byColumns = num(arg(args, 10, 'orientation') ?? 1, rt) === 2
  const keys: SortKey[] = []
  for (const [place, name, orderPlace, order] of [
    [0, 'key1', 1, 'order1'],
    [2, 'key2', 4, 'order2'],
    [5, 'key3', 6, 'order3'],
  ] as const) {
    const given = arg(args, place, name)
    if (given === undefined) continue
    const { r1: row, c1: col } = keyCell(range, given, rt)
    const dir = num(arg(args, orderPlace, order) ?? 1, rt) === DESCENDING ? -1 : 1
    keys.push(byColumns ? { row, dir } : { col, dir })
  }
  if (keys.length === 0) keys.push(byColumns ? { row: area.r1 } : { col: area.c1 })
  sortArea(om, sheet, area, keys, {
    header: hasHeader(sheet, area, num(arg(args, 7, 'header') ?? 2, rt)),
    caseSensitive: bool(arg(args, 9, 'matchcase') ?? false, rt),
    byColumns,
  })
  return range.sub([area]).wrote()
}

// ---- filtering ----

const COMPARISONS: readonly (readonly [sign: string, name: string])[] = [
  ['<>', 'ne'],
  ['>=', 'ge'],
  ['<=', 'le'],
  ['=', 'eq'],
  ['>', 'gt'],
  ['<', 'lt'],
]

/** One condition as macros write it: ">10", "<>", "=*abc*". */
function comparison(text: string): { op: string; v: string } {
  const found = COMPARISONS.find(([sign]) => text.startsWith(sign))
  const op = found?.[1] ?? 'eq'
  const v = text.slice(found?.[0].length ?? 0)
  if (op !== 'eq' && op !== 'ne') return { op, v }
  const begins = v.startsWith('*')
  const ends = v.length > 1 && v.endsWith('*')
  const inner = v.slice(begins ? 1 : 0, ends ? -1 : undefined)
  // Other patterns are left to the comparison, which knows them.
  if ((!begins && !ends) || /[*?~]/.test(inner) || inner === '') return { op, v }
  const kind = begins && ends ? 'contains' : ends ? 'begins' : 'ends'
  return { op: op === 'eq' ? kind : `not${kind[0]!.toUpperCase()}${kind.slice(1)}`, v: inner }
}

const TOP: ReadonlyMap<number, { percent?: boolean; bottom?: boolean }> = new Map([
  [3, {}],
  [4, { bottom: true }],
  [5, { percent: true }],
  [6, { percent: true, bottom: true }],
])
const OR = 2
const VALUES = 7
const CELL_COLOR = 8
const DYNAMIC = 11
const ABOVE_AVERAGE = 33
const BELOW_AVERAGE = 34
/** Operators that this program has no filter for: font colours, icons, no fill and the like. */
const UNKNOWN: readonly number[] = [9, 10, 12, 13, 14]
const NOT_SUPPORTED = "This kind of filter isn't supported in Quintabel macros."

/** What a column shows by the arguments of AutoFilter; null when they take its filter away. */
function criterionOf(args: MacroArgs, rt: Runtime): FilterCriterion | null {
  const first = arg(args, 1, 'criteria1')
  const second = arg(args, 3, 'criteria2')
  const operator = num(arg(args, 2, 'operator') ?? 1, rt)
  if (first === undefined) return null
  const top = TOP.get(operator)
  if (top) return { top: { n: num(first, rt), ...top } }
  if (operator === CELL_COLOR) return { fill: hexOf(num(first, rt)) }
  if (operator === DYNAMIC) {
    const kind = num(first, rt)
    if (kind !== ABOVE_AVERAGE && kind !== BELOW_AVERAGE) throw err1004(NOT_SUPPORTED)
    return { avg: kind === ABOVE_AVERAGE ? 'above' : 'below' }
  }
  if (UNKNOWN.includes(operator)) throw err1004(NOT_SUPPORTED)
  const value = first instanceof VArray ? first : scalar(first, rt)
  if (value instanceof VArray || operator === VALUES) {
    const texts = (value instanceof VArray ? value.data : [value]).map(v => str(v, rt).replace(/^=/, ''))
    return { values: texts.filter(text => text !== ''), blanks: texts.includes('') }
  }
  const one = comparison(str(value, rt))
  if (second === undefined && one.op === 'eq' && one.v === '') return { values: [], blanks: true }
  const custom: CustomCriterion = { op1: one.op, v1: one.v }
  if (second !== undefined) {
    const two = comparison(str(second, rt))
    Object.assign(custom, { op2: two.op, v2: two.v, join: operator === OR ? 'or' : 'and' })
  }
  return { custom }
}

/** The texts of a column's dates in some years (0), months (1) or days (2): kind and date in turn. */
function textsOfDates(sheet: Sheet, target: FilterTarget, c: number, groups: VArray, rt: Runtime): string[] {
  const partsOf = (serial: number, kind: number): string => {
    const { y, m, d } = serialToDate(serial)
    return [y, m, d].slice(0, kind + 1).join(' ')
  }
  const wanted: { kind: number; parts: string }[] = []
  for (let i = 0; i + 1 < groups.data.length; i += 2) {
    const kind = num(groups.data[i], rt)
    if (kind > 2) throw err1004(NOT_SUPPORTED)
    wanted.push({ kind, parts: partsOf(toDate(groups.data[i + 1], rt).v, kind) })
  }
  const texts = new Set<string>()
  for (const [r, , value] of sheet.iterValues({ r1: target.r1 + 1, c1: c, r2: filterBottom(sheet, target), c2: c })) {
    const format = sheet.getStyle(r, c).numFmt
    if (typeof value !== 'number' || !isDateFormat(format ?? '')) continue
    if (wanted.some(({ kind, parts }) => partsOf(value, kind) === parts)) texts.add(formatValue(value, format).text)
  }
  return [...texts]
}

/** One text that a column is filtered by, as if it had been ticked in the column's list. */
function listedValues(
  sheet: Sheet,
  target: FilterTarget,
  c: number,
  criterion: FilterCriterion | null,
  written: MacroValue | undefined,
): FilterCriterion | null {
  // With a sign it is a comparison.
  if (typeof written !== 'string' || written.startsWith('=')) return criterion
  const { custom } = criterion ?? {}
  if (custom?.op1 !== 'eq' || custom.op2 || !/^[^\d\s*?~.,+-]/.test(custom.v1) || /[*?~]/.test(custom.v1))
    return criterion
  const wanted = custom.v1
  const texts = new Set<string>()
  for (const [, , value] of sheet.iterValues({ r1: target.r1 + 1, c1: c, r2: filterBottom(sheet, target), c2: c })) {
    if (typeof value === 'string' && isSameText(value, wanted)) texts.add(value)
  }
  return texts.size > 0 ? { values: [...texts], blanks: false } : criterion
}

function autoFilter(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet, first } = range
  const field = arg(args, 0, 'field')
  // A range in a table filters the table.
  const table = sheet.tables.find(
    ({ header, r1, c1, r2, c2 }) => header && first.r1 >= r1 && first.r1 <= r2 && first.c1 >= c1 && first.c1 <= c2,
  )
  if (field === undefined) {
    if (table) {
      table.showFilter = !table.showFilter
      table.criteria = {}
    } else sheet.filter = sheet.filter ? null : newFilter(range)
  } else {
    const target: FilterTarget = table ?? (sheet.filter ??= newFilter(range))
    const i = Math.round(num(field, rt))
    if (i < 1 || i > target.c2 - target.c1 + 1) throw err1004('AutoFilter method of Range class failed')
    if (table) table.showFilter = true
    const c = target.c1 + i - 1
    let criterion = listedValues(sheet, target, c, criterionOf(args, rt), arg(args, 1, 'criteria1'))
    const dates = arg(args, 3, 'criteria2')
    if (dates instanceof VArray && num(arg(args, 2, 'operator') ?? 1, rt) === VALUES) {
      om.fresh()
      const { values = [], blanks = false } = criterion ?? {}
      criterion = { values: [...values, ...textsOfDates(sheet, target, c, dates, rt)], blanks }
    }
    const criteria = { ...target.criteria }
    if (criterion) criteria[c] = criterion
    else delete criteria[c]
    target.criteria = criteria
  }
  om.refilter(sheet)
  return true
}

// ---- duplicates ----

function removeDuplicates(range: XRange, args: MacroArgs, rt: Runtime): MacroResult {
  const { om, sheet } = range
  om.fresh()
  const area = aboveTotals(sheet, listOf(range))
  const columns = arg(args, 0, 'columns')
  const given = columns instanceof XRange || columns === undefined ? columns : scalar(columns, rt)
  const numbers =
    given instanceof VArray ? given.data.map(v => num(v, rt)) : given === undefined ? [] : [num(given, rt)]
  const cols = numbers.map(n => area.c1 + Math.round(n) - 1)
  if (cols.some(c => c < area.c1 || c > area.c2)) throw err1004('RemoveDuplicates method of Range class failed')
  const header = hasHeader(sheet, area, num(arg(args, 1, 'header') ?? 2, rt))
  const problem = mergeProblem(sheet, area)
  if (problem) throw err1004(problem)
  const records = { ...area, r1: area.r1 + (header ? 1 : 0) }
  const compared = cols.length > 0 ? cols : numbersFrom(area.c1, area.c2)
  sheet.wb.later(() => removeRepeatedRows(sheet, records, compared, unseenRows(sheet)))
  // Rows may have moved to where a filter hides them.
  if (sheet.filteredRows.size > 0) om.refilter(sheet)
  return range.sub([area]).wrote()
}

export const LISTS: Members<XRange> = members<XRange>({
  sort: { call: sort },
  autofilter: { call: autoFilter },
  removeduplicates: { call: removeDuplicates },
})
