// The advanced filter: conditions stand on the sheet, below copies of the list's headers. Those of one row must all
// hold, and each further row is another choice. A formula below a heading that the list doesn't have is asked for
// every record: it is written for the first one, and its relative references move down with the records.
import {
  areEqual,
  compareValues,
  foldCase,
  isErr,
  isSameNumber,
  numToText,
  ORDER_TESTS,
  parseInput,
  toStr,
} from '../../core/index.ts'
import { wildcardRegex } from '../../filters/wildcard.ts'
import { evalRel } from '../../rules/relative-formula.ts'
import type { CellValue, Rect, SheetRect } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'

/** Whether a record of the list meets a condition. */
type Condition = (r: number) => boolean

const textOf = (value: CellValue): string =>
  value === null ? '' : typeof value === 'number' ? numToText(value) : String(toStr(value))

/** The test of a condition that begins with a sign, or of a plain text, which records only have to begin with. */
function writtenTest(criterion: string): (value: CellValue) => boolean {
  const operator = /^(?:>=|<=|<>|[><=])/.exec(criterion)?.[0] ?? ''
  const operand = criterion.slice(operator.length)
  const wanted = parseInput(operand.trim()).value
  const inOrder = ORDER_TESTS.get(operator)
  if (inOrder) return value => typeof value === typeof wanted && value !== null && inOrder(compareValues(value, wanted))
  if (operand === '' && operator) return value => (value === null || value === '') === (operator === '=')
  const pattern = wildcardRegex(operator ? operand : `${operand}*`)
  const isEqual = (value: CellValue): boolean =>
    typeof wanted === 'number' && typeof value === 'number' ? isSameNumber(value, wanted) : pattern.test(textOf(value))
  return operator === '<>' ? value => !isEqual(value) : isEqual
}

const testOf = (criterion: CellValue): ((value: CellValue) => boolean) =>
  typeof criterion === 'number' || typeof criterion === 'boolean'
    ? value => typeof value === typeof criterion && areEqual(value, criterion)
    : writtenTest(textOf(criterion))

const headingAt = (sheet: Sheet, r: number, c: number): string => textOf(sheet.getValue(r, c)).trim()

/** The conditions of each row of criteria that has some. Throws a sentence for a heading that the list doesn't have. */
function choicesIn(list: SheetRect, criteria: SheetRect): Condition[][] {
  const { sheet, r1, c1, c2 } = list
  const columns = new Map<string, number>()
  for (let c = c2; c >= c1; c--) columns.set(foldCase(headingAt(sheet, r1, c)), c)
  const choices: Condition[][] = []
  for (let r = criteria.r1 + 1; r <= criteria.r2; r++) {
    const conditions: Condition[] = []
    for (let c = criteria.c1; c <= criteria.c2; c++) {
      const criterion = criteria.sheet.getValue(r, c)
      if (criterion === null || criterion === '') continue
      const heading = headingAt(criteria.sheet, criteria.r1, c)
      const column = heading === '' ? undefined : columns.get(foldCase(heading))
      const cell = criteria.sheet.getCell(r, c)
      if (column !== undefined) {
        const test = testOf(criterion)
        conditions.push(record => test(sheet.getValue(record, column)))
      } else if (cell?.isFormula && (typeof criterion === 'boolean' || isErr(criterion))) {
        const formula = cell.input ?? ''
        conditions.push(record => evalRel(criteria.sheet, formula, { r: r1 + 1, c }, { r: record, c }) === true)
      } else throw new Error(`The list has no column named "${heading}".`)
    }
    if (conditions.length > 0) choices.push(conditions)
  }
  return choices
}

/** What a record says, letter case apart. Lengths keep values from running together. */
function recordKey({ sheet, c1, c2 }: SheetRect, r: number): string {
  let key = ''
  for (let c = c1; c <= c2; c++) {
    const text = foldCase(textOf(sheet.getValue(r, c)))
    key += `${text.length}:${text}`
  }
  return key
}

/**
 * The rows of a list that meet criteria, from top to bottom; all without any. `unique` leaves out records that repeat
 * an earlier one of these. Throws a sentence for the user when criteria name a column that the list doesn't have.
 */
export function advancedRows(list: SheetRect, criteria: SheetRect | null, unique: boolean): number[] {
  const { sheet } = list
  const choices = criteria ? choicesIn(list, criteria) : []
  const known = new Set<string>()
  const rows: number[] = []
  const last = Math.min(list.r2, sheet.usedBounds().r2)
  for (let r = list.r1 + 1; r <= last; r++) {
    if (choices.length > 0 && !choices.some(conditions => conditions.every(holds => holds(r)))) continue
    if (unique) {
      const key = recordKey(list, r)
      if (known.has(key)) continue
      known.add(key)
    }
    rows.push(r)
  }
  return rows
}

/** The rows that a sheet's own advanced filter shows; null when its criteria make no sense any more, and all show. */
export function filteredBy(sheet: Sheet, list: Rect, crit: Rect | null, unique: boolean): number[] | null {
  try {
    return advancedRows({ sheet, ...list }, crit && { sheet, ...crit }, unique)
  } catch {
    return null
  }
}
