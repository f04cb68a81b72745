// The steps of queries. Each makes a new table of the one it gets and leaves that as it was; rows that a step
// does not change are shared by both.

import { QueryError, type QueryTable, type StepOf, type StepType } from '../../../workbook/query-records.ts'
import { finish, type StepContext, type Work } from '../environment.ts'
import * as columns from './columns.ts'
import { append, join } from './combine.ts'
import { custom } from './custom.ts'
import { group, unpivot, unpivotOther } from './groups.ts'
import * as rows from './rows.ts'
import { merge, replace, split, text } from './texts.ts'

type Apply<T extends StepType> = (
  table: QueryTable,
  step: StepOf<T>,
  context: StepContext,
) => QueryTable | Work<QueryTable>

const STEPS: { readonly [T in StepType]: Apply<T> } = {
  promote: columns.promote,
  demote: columns.demote,
  changeType: columns.changeType,
  removeCols: columns.removeCols,
  keepCols: columns.keepCols,
  rename: columns.rename,
  reorder: columns.reorder,
  duplicate: columns.duplicate,
  index: columns.index,
  transpose: columns.transpose,
  filter: rows.filter,
  sort: rows.sort,
  removeTop: rows.removeTop,
  removeBottom: rows.removeBottom,
  keepTop: rows.keepTop,
  keepBottom: rows.keepBottom,
  removeDup: rows.removeDup,
  keepDup: rows.keepDup,
  removeBlank: rows.removeBlank,
  removeErrors: rows.removeErrors,
  fillDown: rows.fillDown,
  fillUp: rows.fillUp,
  replace,
  split,
  merge,
  text,
  unpivot,
  unpivotOther,
  group,
  custom,
  append,
  join,
}

/** What a step makes of a table, as work that can pause. Throws a `QueryError` when the step doesn't fit the table. */
export function* stepWork<T extends StepType>(
  table: QueryTable,
  step: StepOf<T>,
  context: StepContext,
): Work<QueryTable> {
  if (!Object.hasOwn(STEPS, step.type)) throw new QueryError(`The step '${step.type}' is not known.`)
  const made = STEPS[step.type](table, step, context)
  return 'cols' in made ? made : yield* made
}

/** The same at a stretch. */
export const applyStep = <T extends StepType>(table: QueryTable, step: StepOf<T>, context: StepContext): QueryTable =>
  finish(stepWork(table, step, context))

export { typesStep, withTypes } from './columns.ts'
export { passesFilter, testFilter } from './filter.ts'
export { uniqueName } from './table.ts'
export { titleCase } from './texts.ts'
