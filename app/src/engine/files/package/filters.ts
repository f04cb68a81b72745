// The filters of sheets and tables. Their ranges are read with the sheet, their criteria once the cells can say
// what they show.

import { foldCase } from '../../core/index.ts'
import { escText, kid, tag, type XmlNode } from '../../core/xml.ts'
import { filteredBy } from '../../edit/filter/advanced.ts'
import { addHidden, bottomWithTotals } from '../../edit/filter/rows.ts'
import { columnFilter } from '../../filters/index.ts'
import { formatValue } from '../../format/index.ts'
import type { AutoFilter, Criteria, Table } from '../../types.ts'
import { outlineGroups } from '../../workbook/outline.ts'
import type { AdvancedFilter } from '../../workbook/records.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { showsDay } from './days-1904.ts'
import type { BookFeature, BookReading, SheetFeature, SheetWriting } from './features.ts'
import {
  criteriaFrom,
  type FilteredCell,
  type FilterWriting,
  filterColumnsXml,
  readFilterColumns,
  sortFrom,
  sortStateXml,
  withoutButton,
} from './filter-columns.ts'
import { isOwnPackage } from './properties.ts'
import { absoluteArea, decodeRange, encodeRange } from './references.ts'

const UNKNOWN = "Some filters use settings Quintabel doesn't have yet. The rows they hide were kept hidden."

/** The cells of a column below a filter's header row. */
function* cellsOf(sheet: Sheet, c: number, r1: number, r2: number): Generator<FilteredCell> {
  for (const [r, , v] of sheet.iterValues({ r1, c1: c, r2, c2: c })) {
    const fmt = sheet.getStyle(r, c).numFmt
    yield { v, fmt, text: formatValue(v, fmt).text }
  }
}

/** What the filters of a sheet are written with, of one that goes down to some row. */
export function filterWriting({ sheet, out }: SheetWriting, { r1, r2 }: Pick<AutoFilter, 'r1' | 'r2'>): FilterWriting {
  const daily = new Map<string | undefined, boolean>()
  return {
    colorDxf: color => out.styles.colorDxf(color),
    *dates(c) {
      for (const [r, , v] of sheet.iterValues({ r1: r1 + 1, c1: c, r2, c2: c })) {
        if (typeof v !== 'number') continue
        const fmt = sheet.getStyle(r, c).numFmt
        let isDaily = daily.get(fmt)
        if (isDaily === undefined) daily.set(fmt, (isDaily = showsDay(fmt)))
        if (isDaily) yield { serial: v, text: formatValue(v, fmt).text }
      }
    },
  }
}

/** The first of some colours that a cell of a column has; undefined when none has any. */
function fillAmong(sheet: Sheet, c: number, r1: number, r2: number, colors: readonly string[]): string | undefined {
  const fills = new Set<unknown>()
  for (const [r] of sheet.iterValues({ r1, c1: c, r2, c2: c })) fills.add(sheet.getStyle(r, c).fill)
  return colors.find(color => fills.has(color))
}

/** What an `autoFilter` element of a file means over these cells; `complete` tells whether nothing was left out. */
export function readCriteria(
  book: BookReading,
  sheet: Sheet,
  element: XmlNode,
  { r1, c1, r2 }: Pick<AutoFilter, 'r1' | 'c1' | 'r2'>,
): { criteria: Criteria; complete: boolean } {
  const { dxfs, dxfFronts } = book.st
  // Other programs mean a text in any letter case; this one names each that it shows.
  const fold = isOwnPackage(book) ? (text: string) => text : foldCase
  const criteria: Criteria = {}
  let complete = true
  for (const spec of readFilterColumns(element)) {
    const c = c1 + spec.colId
    // Some programs name a cell's colour in front of a pattern, and black behind it: the cells tell which one counts.
    const dxfFill = (id: number): string | null => {
      const [own, ...others] = [dxfs[id]?.fill, dxfFronts[id]].filter(color => typeof color === 'string')
      return (others.some(color => color !== own) && fillAmong(sheet, c, r1 + 1, r2, [own!, ...others])) || own || null
    }
    const criterion = criteriaFrom(spec, () => cellsOf(sheet, c, r1 + 1, r2), fold, dxfFill)
    if (criterion) criteria[c] = criterion
    else complete = false
  }
  return { criteria, complete }
}

/** The rows that criteria hide, of some that are hidden in the file: those come back when the filter is cleared. */
export function rowsHiddenBy(
  sheet: Sheet,
  criteria: Criteria,
  r1: number,
  r2: number,
  hidden: Iterable<number>,
): number[] {
  const tests = Object.entries(criteria).map(([column, criterion]) => {
    const c = Number(column)
    return { c, passes: columnFilter(sheet, criterion, c, { r1, r2 }) }
  })
  return [...hidden].filter(r => r > r1 && r <= r2 && tests.some(({ c, passes }) => !passes(sheet.getValue(r, c), r)))
}

function apply(book: BookReading, sheet: Sheet, target: AutoFilter | Table, element: XmlNode, r2: number): void {
  const { criteria, complete } = readCriteria(book, sheet, element, { ...target, r2 })
  if (Object.keys(criteria).length === 0 && complete) return
  target.criteria = criteria
  if (!complete) {
    book.warnings.add(UNKNOWN)
    return
  }
  const hidden = [...sheet.hiddenRows]
  // What folded groups hide is also hidden without the filter.
  const folded = new RowSet()
  for (const { a, b, collapsed } of outlineGroups(sheet, 'row')) if (collapsed) folded.add(a, b)
  for (const r of rowsHiddenBy(sheet, criteria, target.r1, r2, folded)) sheet.filteredRows.add(r)
  // Also rows that would pass now: their values changed since the filter ran, and clearing it shows them again.
  const bottom = bottomWithTotals(sheet, target, r2)
  const isOwn = (r: number): boolean => r > target.r1 && r <= bottom && !folded.has(r)
  for (const r of hidden) if (isOwn(r)) sheet.filteredRows.add(r)
  // A new set: taking thousands of rows out one by one is slow.
  if (hidden.some(isOwn)) sheet.hiddenRows = new RowSet(hidden.filter(r => !isOwn(r)))
}

/** Has the rows that an advanced filter hid come back when it is cleared. */
function applyAdvanced(sheet: Sheet, filter: AdvancedFilter): void {
  const hidden = new RowSet()
  for (const r of sheet.hiddenRows) if (r > filter.r1 && r <= filter.r2) hidden.add(r)
  const hides = (unique: boolean): boolean => {
    const own = new RowSet()
    const shown = filteredBy(sheet, filter, filter.crit, unique)
    if (shown) addHidden(own, filter.r1, filter.r2, shown)
    return own.equals(hidden)
  }
  filter.unique = !hides(false) && hides(true)
  for (const r of hidden) sheet.filteredRows.add(r)
  sheet.hiddenRows.delete(filter.r1 + 1, filter.r2)
}

export const filterCriteria: BookFeature = {
  read(book) {
    for (const [i, sheet] of book.wb.sheets.entries()) {
      const extra = book.extras[i]
      if (sheet.advFilter) applyAdvanced(sheet, sheet.advFilter)
      if (extra?.afSpec && sheet.filter) apply(book, sheet, sheet.filter, extra.afSpec, sheet.filter.r2)
      for (const [at, table] of sheet.tables.entries()) {
        const spec = extra?.tables[at]?.spec
        if (spec && table.header) apply(book, sheet, table, spec, table.r2 - (table.totals ? 1 : 0))
      }
      // Totals that were calculated before took in what the filters hide.
      if (sheet.filteredRows.size > 0) book.wb.rowsHiddenChanged(sheet)
    }
    book.wb.recalc()
  },
}

export const autoFilter: SheetFeature = {
  read({ part, data, extra }) {
    const element = kid(part, 'autoFilter')
    const range = decodeRange(element?.attrs.get('ref') ?? '')
    if (!element || !range) return
    const sort = sortFrom(kid(element, 'sortState'))
    data.filter = { ...range, criteria: {}, ...(sort && { sort }), ...withoutButton(element, range.c1) }
    extra.afSpec = element
  },
  // The name says again what the element says.
  readName: (data, name) => data.filter !== undefined && /^_xlnm\._filterdatabase$/i.test(name),
  write: {
    autoFilter(writing) {
      const { filter } = writing.sheet
      if (!filter) return ''
      const columns = filterColumnsXml(filter, filterWriting(writing, filter))
      return tag('autoFilter', { ref: encodeRange(filter) }, columns + sortStateXml(filter))
    },
  },
  writeNames({ sheet, index }) {
    if (!sheet.filter) return ''
    const { r1, c1, r2, c2 } = sheet.filter
    const attributes = { name: '_xlnm._FilterDatabase', localSheetId: String(index), hidden: 1 }
    return tag('definedName', attributes, escText(absoluteArea(sheet.name, { r1, c1, r2, c2 })))
  },
}
