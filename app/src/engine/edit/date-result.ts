// Formulas whose result is a date or a time. Their cells show it as one, not as a number such as 46388.
import { isDateFormat } from '../format/index.ts'
import type { Node, RefNode } from '../types.ts'
import type { Sheet } from '../workbook/sheet.ts'

const DATE = 'm/d/yyyy'
const DATE_TIME = 'm/d/yyyy h:mm'
const TIME = 'h:mm AM/PM'

const MADE_BY = new Map([
  ['DATE', DATE],
  ['DATEVALUE', DATE],
  ['EDATE', DATE],
  ['EOMONTH', DATE],
  ['NOW', DATE_TIME],
  ['TIME', TIME],
  ['TIMEVALUE', TIME],
  ['TODAY', DATE],
  ['WORKDAY', DATE],
  ['WORKDAY.INTL', DATE],
])

/** Functions that give values of their arguments back, and of which ones. */
const TAKEN_FROM = new Map([
  ['FILTER', [0]],
  ['IF', [1, 2]],
  ['IFERROR', [0]],
  ['INDEX', [0]],
  ['LARGE', [0]],
  ['MAX', [0]],
  ['MAXIFS', [0]],
  ['MIN', [0]],
  ['MINIFS', [0]],
  ['SMALL', [0]],
  ['SORT', [0]],
  ['UNIQUE', [0]],
  ['XLOOKUP', [2]],
])

function formatOfCells(sheet: Sheet, { sheet: name, r1, c1, r2, c2, deleted }: RefNode): string | null {
  const source = name === undefined ? sheet : sheet.wb.getSheet(name)
  // Other columns may hold something else.
  if (!source || deleted || c1 !== c2) return null
  // A list may begin with its heading.
  const formats = [r1, Math.min(r1 + 1, r2)].map(r => source.getStyle(r, c1).numFmt)
  return formats.find(isDateFormat) ?? null
}

function formatOfCall(sheet: Sheet, name: string, args: readonly Node[]): string | null {
  const made = MADE_BY.get(name)
  if (made) return made
  for (const i of TAKEN_FROM.get(name) ?? []) {
    const format = dateFormatOf(sheet, args[i])
    if (format) return format
  }
  return null
}

/** The number format for a formula of a sheet that gives a date or a time; null for all others. */
export function dateFormatOf(sheet: Sheet, formula: Node | null | undefined): string | null {
  if (formula?.t === 'ref') return formatOfCells(sheet, formula)
  if (formula?.t === 'fn') return formatOfCall(sheet, formula.name, formula.args)
  if (formula?.t === 'paren') return dateFormatOf(sheet, formula.a)
  if (formula?.t !== 'bin' || (formula.op !== '+' && formula.op !== '-')) return null
  const a = dateFormatOf(sheet, formula.a)
  const b = dateFormatOf(sheet, formula.b)
  if (formula.op === '+') return a ?? b
  // Between two dates lie days, between two times a time.
  return a && b && /[dy]/i.test(a) ? null : a
}
