// The dialogs that filter a column by comparisons, and by its largest or smallest numbers.
import type { CustomCriterion } from '../../../../engine/types.ts'
import { extend } from '../../../compose.ts'
import {
  Dialogs,
  holdsNoForeignNumber,
  inp,
  num,
  radio,
  remark,
  sel,
  sentence,
  side,
  stack,
} from '../../../widgets/dialogs.ts'

const OPERATORS = new Map([
  ['eq', 'equals'],
  ['ne', 'does not equal'],
  ['begins', 'begins with'],
  ['notBegins', 'does not begin with'],
  ['ends', 'ends with'],
  ['notEnds', 'does not end with'],
  ['contains', 'contains'],
  ['notContains', 'does not contain'],
  ['gt', 'is greater than'],
  ['ge', 'is greater than or equal to'],
  ['lt', 'is less than'],
  ['le', 'is less than or equal to'],
])
const FOR_NUMBERS = ['eq', 'ne', 'gt', 'ge', 'lt', 'le']
/** Those by which records are above or below a value. */
const IN_ORDER = ['gt', 'ge', 'lt', 'le']
const FOR_TEXTS = ['eq', 'ne', 'begins', 'notBegins', 'ends', 'notEnds', 'contains', 'notContains', 'gt', 'lt']

const WILDCARDS = 'Use ? to represent any single character. Use * to represent any series of characters.'

/** The operators for a kind of column, and those that its criterion has already. */
function operatorsFor(isNumeric: boolean, { op1, op2 }: Partial<CustomCriterion>): [string, string][] {
  const usual = isNumeric ? FOR_NUMBERS : FOR_TEXTS
  return [...OPERATORS].filter(([operator]) => usual.includes(operator) || operator === op1 || operator === op2)
}

const operations = {
  /** Filters a column of the active filter by one or two comparisons. */
  async customFilter(this: Dialogs, column: number, isNumeric = false): Promise<void> {
    const { app } = this
    const filter = app.activeFilter()
    if (!filter) return
    const before: Partial<CustomCriterion> = filter.criteria[column]?.custom ?? {}
    const operators = operatorsFor(isNumeric, before)
    const op1 = sel(operators, before.op1 ?? operators[0]![0], { 'aria-label': 'First comparison' })
    const v1 = inp(before.v1, { 'aria-label': 'First value', autofocus: true })
    const op2 = sel([['', ''], ...operators], before.op2 ?? '', { 'aria-label': 'Second comparison' })
    const v2 = inp(before.v2, { 'aria-label': 'Second value' })
    const [and, isAnd] = radio('filterJoin', 'And', before.join !== 'or', 'and')
    const [or] = radio('filterJoin', 'Or', before.join === 'or', 'or')
    const body = stack('Show rows where:', side(op1, v1), sentence(and, or), side(op2, v2), remark(WILDCARDS))
    const isGood = (op: HTMLSelectElement, value: HTMLInputElement): boolean =>
      !isNumeric || !IN_ORDER.includes(op.value) || holdsNoForeignNumber(value)
    const check = (): boolean => isGood(op1, v1) && isGood(op2, v2)
    if (!(await this.form('Custom AutoFilter', body, { width: 480, check }))) return
    const custom: CustomCriterion = {
      op1: op1.value,
      v1: v1.value,
      op2: op2.value || null,
      v2: v2.value,
      join: isAnd.checked ? 'and' : 'or',
    }
    app.setFilterCriteria(column, { custom }, filter)
  },

  /** Shows only the rows with the largest or smallest numbers of a column of the active filter. */
  async top10Filter(this: Dialogs, column: number): Promise<void> {
    const { app } = this
    const filter = app.activeFilter()
    if (!filter) return
    const end = sel(
      [
        ['top', 'Top'],
        ['bottom', 'Bottom'],
      ],
      'top',
      { 'aria-label': 'Which end' },
    )
    const count = num(10, { min: 1, step: 1, 'aria-label': 'How many', autofocus: true })
    const unit = sel(
      [
        ['items', 'Items'],
        ['percent', 'Percent'],
      ],
      'items',
      { 'aria-label': 'Unit' },
    )
    if (!(await this.form('Top 10 AutoFilter', sentence(end, count, unit)))) return
    const n = Math.max(1, Number(count.value) || 10)
    const top = { n, percent: unit.value === 'percent', bottom: end.value === 'bottom' }
    app.setFilterCriteria(column, { top }, filter)
  },
}
type FilterDialogs = typeof operations
declare module '../../../widgets/dialogs.ts' {
  interface Dialogs extends FilterDialogs {}
}

export function installFilterDialogs(): void {
  extend(Dialogs, operations)
}
