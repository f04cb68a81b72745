// The AutoFilter of a sheet: what its columns are filtered by. The rows that it hides are marked as hidden like all
// others; here they follow the filter, so that they come back when it is cleared.
import { refilter } from '../../edit/filter/refilter.ts'
import { formatValue } from '../../format/index.ts'
import type { AutoFilter, FilterCriterion, Rect } from '../../types.ts'
import { RowSet } from '../../workbook/row-set.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { customFrom } from '../package/filter-columns.ts'
import { rowsHiddenBy } from '../package/filters.ts'
import { errorText, type Fields, rk } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

/** Comparisons by their numbers, as packages name them. */
const OPERATORS = ['', 'lessThan', 'equal', 'lessThanOrEqual', 'greaterThan', 'notEqual', 'greaterThanOrEqual']

interface Comparison {
  op: string
  val: string
  /** Length of a text that stands behind both comparisons. */
  length?: number
}

/** Kinds of values. */
const NOTHING = 0
const PACKED = 2
const NUMBER = 4
const TEXT = 6
const FLAG = 8
const BLANKS = 12
const NO_BLANKS = 14

function readComparison(fields: Fields): Comparison | null {
  const kind = fields.u8()
  const op = OPERATORS[fields.u8()] ?? ''
  const [low, length] = [fields.u32(), fields.u32()]
  const bytes = new DataView(new ArrayBuffer(8))
  bytes.setUint32(0, low, true)
  bytes.setUint32(4, length, true)
  switch (kind) {
    case NOTHING:
      return null
    case PACKED:
      return { op, val: String(rk(low | 0)) }
    case NUMBER:
      return { op, val: String(bytes.getFloat64(0, true)) }
    case TEXT:
      return { op, val: '', length: length & 0xff }
    case FLAG:
      return { op, val: bytes.getUint8(1) ? errorText(low & 0xff) : low & 0xff ? 'TRUE' : 'FALSE' }
    case BLANKS:
      return { op: 'equal', val: '' }
    case NO_BLANKS:
      return { op: 'notEqual', val: '' }
    default:
      return null
  }
}

const IS_RANK = 0x10

function readCriterion(fields: Fields, flags: number): FilterCriterion | null {
  if (flags & IS_RANK) return { top: { n: flags >> 7, bottom: !(flags & 0x20), percent: (flags & 0x40) !== 0 } }
  const comparisons = [readComparison(fields), readComparison(fields)].filter(own => own !== null)
  for (const own of comparisons) {
    if (own.length) own.val = fields.characters(own.length, (fields.u8() & 1) === 1)
  }
  const [first, second] = comparisons.map(customFrom)
  if (!first || (comparisons.length > 1 && !second)) return null
  const custom = { op1: first.op, v1: first.v }
  const join: 'and' | 'or' = flags & 3 ? 'or' : 'and'
  return { custom: second ? { ...custom, op2: second.op, v2: second.v, join } : custom }
}

export const FILTER_RECORDS: RecordReaders = [
  [
    0x009b,
    (_, sheet) => {
      sheet.isFiltered = true
    },
  ],
  [
    0x009e,
    (fields, { criteria }) => {
      const column = fields.u16()
      criteria.set(column, readCriterion(fields, fields.u16()))
    },
  ],
  // Younger filters, such as lists of values.
  [0x087e, (fields, { criteria }) => criteria.set(fields.skip(12).u16(), null)],
]

const UNKNOWN = "Some filters use settings Quintabel doesn't have yet. The rows they hid are shown."

/** The list of values that a column still shows, as if it were filtered by them. */
function shownValues(sheet: Sheet, { r1, r2 }: Rect, c: number): FilterCriterion {
  const values = new Set<string>()
  let blanks = false
  for (let r = r1 + 1; r <= r2; r++) {
    if (sheet.hiddenRows.has(r)) continue
    const { text } = formatValue(sheet.getValue(r, c), sheet.getStyle(r, c).numFmt)
    if (text === '') blanks = true
    else values.add(text)
  }
  return { values: [...values], blanks }
}

/** Finds the criterion of one column that can't be read: whether a list of values hides the same rows. */
function hasFound(sheet: Sheet, filter: AutoFilter, column: number): boolean {
  const { r1, r2, criteria } = filter
  criteria[column] = shownValues(sheet, filter, column)
  const rows = Array.from({ length: r2 - r1 }, (_, i) => r1 + 1 + i)
  const hidden = new Set(rowsHiddenBy(sheet, criteria, r1, r2, rows))
  if (rows.every(r => hidden.has(r) === sheet.hiddenRows.has(r))) return true
  delete criteria[column]
  return false
}

/** Has the rows that a filter hides follow it. To be called once the sheet is calculated. */
export function finishFilter(sheet: Sheet, { isFiltered, criteria, globals }: SheetReading): void {
  const { filter } = sheet
  if (!filter || !isFiltered) return
  for (const [column, criterion] of criteria) if (criterion) filter.criteria[filter.c1 + column] = criterion
  const unknown = [...criteria.keys()].filter(column => !criteria.get(column))
  const isWhole =
    criteria.size > 0 &&
    (unknown.length === 0 || (unknown.length === 1 && hasFound(sheet, filter, filter.c1 + unknown[0]!)))
  if (!isWhole) globals.warnings.add(UNKNOWN)
  const { hiddenRows } = sheet
  // What an unknown filter hides would stay hidden for good.
  const theirs = isWhole
    ? rowsHiddenBy(sheet, filter.criteria, filter.r1, filter.r2, hiddenRows)
    : [...hiddenRows].filter(r => r > filter.r1 && r <= filter.r2)
  const filtered = new Set(theirs)
  sheet.hiddenRows = new RowSet([...hiddenRows].filter(r => !filtered.has(r)))
  refilter(sheet)
}
