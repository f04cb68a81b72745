// Which cells a new chart shows when only one cell was selected: the table or list around it,
// without what sums up the rest or says when it was.
import type { ChartType } from '../../drawing/records.ts'
import { isDateFormat, showsDays, showsTimes } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import { currentRegion } from '../../workbook/region.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { headingsIn } from '../lists/headings.ts'
import { cellsOf, isTotalRow, listAt } from '../lists/list.ts'
import { numbersMeant } from '../lists/numbers-meant.ts'
import { countsRows, unitOf } from './series.ts'

/** Records whose sums are looked at. */
const SAMPLE = 100
/** Heading of a column that sums up others. */
const TOTAL = /^\s*(grand\s+|sub[-\s]?)?(totals?|sum|altogether)\b/i
/** Columns that are a sum of this many others whatever they are called. */
const MANY = 3

/** Whether a formula adds up several cells of its row with SUM. */
function sumsUpRow(tree: Node | null | undefined, r: number, { c1, c2 }: Rect): boolean {
  if (tree?.t === 'paren' || tree?.t === 'plus') return sumsUpRow(tree.a, r, { r1: r, c1, r2: r, c2 })
  if (tree?.t !== 'fn' || !/^(SUM|SUBTOTAL|AGGREGATE)$/.test(tree.name)) return false
  let cells = 0
  const isElsewhere = someNode(tree, node => {
    if (node.t === 'ref') cells += Math.abs(node.c2 - node.c1) + 1
    return (
      node.t === 'ref' && (node.sheet !== undefined || node.r1 !== r || node.r2 !== r || node.c1 < c1 || node.c2 > c2)
    )
  })
  return !isElsewhere && cells > 1
}

/** The columns of a list that add up others of them in each record, such as a year beside its quarters. */
function totalColumns(sheet: Sheet, list: Rect): number[] {
  const { r1, c1, r2, c2 } = list
  const last = Math.min(r2, r1 + SAMPLE)
  const isAmount = (c: number): boolean =>
    typeof sheet.getValue(last, c) === 'number' && !isDateFormat(sheet.getStyle(last, c).numFmt)
  const columns = Array.from({ length: c2 - c1 + 1 }, (_, i) => c1 + i).filter(isAmount)
  /** Whether a column is the sum of some others in all records, and of how many at least once. */
  const summed = (c: number, others: readonly number[]): number => {
    let most = 0
    for (let r = r1 + 1; r <= last; r++) {
      const values = others.map(other => sheet.getValue(r, other)).filter(value => typeof value === 'number')
      const sum = values.reduce((all, value) => all + value, 0)
      const own = sheet.getValue(r, c)
      if (typeof own !== 'number' || Math.abs(own - sum) > 1e-6 * Math.max(1, Math.abs(sum))) return 0
      most = Math.max(most, values.filter(value => value !== 0).length)
    }
    return most
  }
  return columns.filter(c => {
    if (sumsUpRow(sheet.getCell(last, c)?.f, last, list)) return true
    const heading = sheet.getValue(r1, c)
    const least = typeof heading === 'string' && TOTAL.test(heading) ? 2 : MANY
    const before = columns.filter(other => other < c)
    return (
      summed(c, before) >= least ||
      summed(
        c,
        columns.filter(other => other !== c),
      ) >= least
    )
  })
}

/**
 * The columns of times right beside a day: they say when a record was made. Hours that are calculated, or may be more
 * than a day has, are amounts.
 */
function timesOfDays(sheet: Sheet, { c1, r2, c2 }: Rect): number[] {
  const times: number[] = []
  const formatIn = (c: number): string | undefined => sheet.getStyle(r2, c).numFmt
  const saysWhen = (c: number): boolean =>
    showsTimes(formatIn(c)) && !formatIn(c)!.startsWith('[') && !sheet.getCell(r2, c)?.isFormula
  for (let c = c1 + 1; c <= c2; c++) {
    if (saysWhen(c) && (showsDays(formatIn(c - 1)) || times.at(-1) === c - 1)) times.push(c)
  }
  return times
}

/**
 * The column of numbers left of names or days that tells records apart, such as those of invoices: they are no amounts.
 * Their heading says so, or they rise from record to record.
 */
function recordNumbers(sheet: Sheet, { r1, c1, r2, c2 }: Rect): number[] {
  const last = Math.min(r2, r1 + SAMPLE)
  if (c2 - c1 < 2 || last - r1 < 3 || countsRows(sheet, c1, r1 + 1, r2)) return []
  const isNamed = (r: number): boolean =>
    typeof sheet.getValue(r, c1 + 1) === 'string' || showsDays(sheet.getStyle(r, c1 + 1).numFmt)
  const numbers: number[] = []
  for (let r = r1 + 1; r <= last; r++) {
    const number = sheet.getValue(r, c1)
    if (typeof number !== 'number' || !Number.isInteger(number) || !isNamed(r)) return []
    numbers.push(number)
  }
  const isRising = numbers.every((number, i) => i === 0 || number > numbers[i - 1]!)
  const meant = numbersMeant(String(sheet.getValue(r1, c1)), new Set(numbers).size === numbers.length)
  const areNames = meant === 'names' || (meant === null && isRising)
  return areNames && unitOf(sheet.getStyle(last, c1).numFmt) === '' ? [c1] : []
}

/** The parts of a list between some columns. */
function without(list: Rect, left: readonly number[]): Rect[] {
  const parts: Rect[] = []
  for (let c = list.c1; c <= list.c2; c++) {
    const part = parts.at(-1)
    if (left.includes(c)) continue
    if (part?.c2 === c - 1) part.c2 = c
    else parts.push({ ...list, c1: c, c2: c })
  }
  return parts
}

/** The last of the rows right below a list that sum it up; its own last one without any. */
function lastTotal(sheet: Sheet, list: Rect): number {
  const region = currentRegion(sheet, list.r1, list.c1) ?? list
  let last = list.r2
  while (last < region.r2 && isTotalRow(sheet, last + 1, list)) last++
  return last
}

/** The list around a cell with the names of its columns, below which units may stand. */
function listWithNames(sheet: Sheet, r: number, c: number): Rect | null {
  const list = listAt(sheet, r, c)
  const region = list?.hasHeader ? currentRegion(sheet, list.r1, list.c1) : null
  return region && list ? { ...list, r1: headingsIn(sheet, { ...list, r1: region.r1 }).names } : list
}

/**
 * The blocks of cells that a chart shows which was asked for in one cell; empty when nothing is there. Totals would be
 * higher than all the rest; a waterfall leads to them.
 */
export function cellsAround(sheet: Sheet, r: number, c: number, type?: ChartType): Rect[] {
  const table = sheet.wb.tableAt(sheet, r, c)
  const found = table ? { ...table, r2: table.totals ? table.r2 - 1 : table.r2 } : listWithNames(sheet, r, c)
  if (!found) return []
  const list = cellsOf(found)
  const { r1, r2 } = list
  if (type === 'waterfall')
    return [{ ...list, r2: table?.totals ? table.r2 : Math.min(r2 + 1, lastTotal(sheet, list)) }]
  const numbers = type === 'scatter' ? [] : recordNumbers(sheet, list)
  const parts = without(list, [...numbers, ...totalColumns(sheet, list), ...timesOfDays(sheet, list)])
  const hasAmounts = parts.some(part => {
    let has = false
    sheet.eachValue({ ...part, r1: Math.min(r2, r1 + 1) }, (value, row, column) => {
      has = typeof value === 'number' && !isDateFormat(sheet.getStyle(row, column).numFmt)
      return has
    })
    return has
  })
  return hasAmounts ? parts : [list]
}
