// What the choices of queries are called, in the order in which lists offer them.
import type { ColumnType, FilterOp, GroupOp, JoinKind, StepType } from '../../workbook/query-records.ts'

interface TypeLook {
  label: string
  /** The number format of such numbers; without one they are shown plainly. */
  fmt?: string
}
export const TYPES: { readonly [type in ColumnType]: TypeLook } = {
  any: { label: 'Any' },
  number: { label: 'Decimal Number' },
  currency: { label: 'Fixed Decimal Number', fmt: '#,##0.00' },
  whole: { label: 'Whole Number' },
  percent: { label: 'Percentage', fmt: '0.00%' },
  datetime: { label: 'Date/Time', fmt: 'm/d/yyyy h:mm' },
  date: { label: 'Date', fmt: 'm/d/yyyy' },
  time: { label: 'Time', fmt: 'h:mm:ss AM/PM' },
  duration: { label: 'Duration', fmt: '[h]:mm' },
  bool: { label: 'True/False' },
  text: { label: 'Text' },
}

/** The caption of a step that has none of its own. */
export const STEP_NAMES: { readonly [type in StepType]: string } = {
  promote: 'Promoted Headers',
  demote: 'Demoted Headers',
  changeType: 'Changed Type',
  removeCols: 'Removed Columns',
  keepCols: 'Removed Other Columns',
  rename: 'Renamed Columns',
  filter: 'Filtered Rows',
  sort: 'Sorted Rows',
  removeTop: 'Removed Top Rows',
  removeBottom: 'Removed Bottom Rows',
  keepTop: 'Kept First Rows',
  keepBottom: 'Kept Last Rows',
  removeDup: 'Removed Duplicates',
  keepDup: 'Kept Duplicates',
  removeBlank: 'Removed Blank Rows',
  replace: 'Replaced Value',
  split: 'Split Column by Delimiter',
  merge: 'Merged Columns',
  text: 'Transformed Text',
  fillDown: 'Filled Down',
  fillUp: 'Filled Up',
  unpivot: 'Unpivoted Columns',
  unpivotOther: 'Unpivoted Other Columns',
  group: 'Grouped Rows',
  index: 'Added Index',
  custom: 'Added Custom',
  duplicate: 'Duplicated Column',
  transpose: 'Transposed Table',
  append: 'Appended Query',
  join: 'Merged Queries',
  reorder: 'Reordered Columns',
  removeErrors: 'Removed Errors',
}

export const FILTER_OPS: { readonly [op in FilterOp]: string } = {
  eq: 'equals',
  ne: 'does not equal',
  gt: 'is greater than',
  ge: 'is greater than or equal to',
  lt: 'is less than',
  le: 'is less than or equal to',
  begins: 'begins with',
  notBegins: 'does not begin with',
  ends: 'ends with',
  notEnds: 'does not end with',
  contains: 'contains',
  notContains: 'does not contain',
  null: 'is blank',
  notNull: 'is not blank',
}

export const GROUP_OPS: { readonly [op in GroupOp]: string } = {
  sum: 'Sum',
  avg: 'Average',
  median: 'Median',
  min: 'Min',
  max: 'Max',
  count: 'Count Rows',
  countDistinct: 'Count Distinct Rows',
  countValues: 'Count Values',
}

export const JOINS: { readonly [kind in JoinKind]: string } = {
  left: 'Left Outer (all from first, matching from second)',
  right: 'Right Outer (all from second, matching from first)',
  full: 'Full Outer (all rows from both)',
  inner: 'Inner (only matching rows)',
  leftAnti: 'Left Anti (rows only in first)',
  rightAnti: 'Right Anti (rows only in second)',
}

/** What may stand between the fields of a text file, with its label. */
export const DELIMS: readonly (readonly [delim: string, label: string])[] = [
  ['auto', 'Detect automatically'],
  [',', 'Comma'],
  ['\t', 'Tab'],
  [';', 'Semicolon'],
  ['|', 'Pipe'],
  [' ', 'Space'],
  [':', 'Colon'],
]

/** What a text file has before the decimals of its numbers. */
export const DECIMALS = [
  ['.', 'Point (1,234.5)'],
  [',', 'Comma (1.234,5)'],
] as const

/** How a text file writes dates such as 3/4/2024. */
export const DATE_ORDERS = [
  ['month', 'Month first (12/31)'],
  ['day', 'Day first (31/12)'],
] as const

/** Encodings of text files, with their labels. */
export const ENCODINGS: readonly (readonly [encoding: string, label: string])[] = [
  ['auto', 'Detect automatically'],
  ['utf-8', 'Unicode (UTF-8)'],
  ['utf-16le', 'Unicode (UTF-16)'],
  ['windows-1252', 'Western European (Windows)'],
  ['macintosh', 'Western European (Mac)'],
  ['ibm866', 'Cyrillic (DOS)'],
  ['windows-1251', 'Cyrillic (Windows)'],
  ['koi8-r', 'Cyrillic (KOI8-R)'],
  ['windows-1250', 'Central European (Windows)'],
  ['iso-8859-2', 'Central European (ISO)'],
  ['windows-1257', 'Baltic (Windows)'],
  ['windows-1253', 'Greek (Windows)'],
  ['windows-1254', 'Turkish (Windows)'],
  ['windows-1255', 'Hebrew (Windows)'],
  ['windows-1256', 'Arabic (Windows)'],
  ['windows-874', 'Thai (Windows)'],
  ['shift_jis', 'Japanese (Shift-JIS)'],
  ['gb18030', 'Chinese Simplified (GB18030)'],
  ['big5', 'Chinese Traditional (Big5)'],
  ['euc-kr', 'Korean'],
]
