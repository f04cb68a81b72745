// The copy of a query that the editor works on, with the step that is selected in it. Only the copy changes until
// the user keeps it.
import { type ColumnType, type NewStep, newId, type Query, withTypes } from '../../../../engine/data/query/index.ts'
import { copyOf } from '../../../../engine/workbook/plain-data.ts'

export class Draft {
  readonly query: Query
  /** The workbook has no such query yet. */
  readonly isNew: boolean
  changed: boolean
  /** How many steps are applied to what shows: 0 for the source alone. */
  cur: number

  constructor(query: Query, isNew: boolean) {
    this.query = copyOf(query)
    this.query.steps ??= []
    this.isNew = isNew
    this.changed = isNew
    this.cur = this.query.steps.length
  }

  /** Adds a step after the selected one and selects it. */
  add(step: NewStep): void {
    this.query.steps.splice(this.cur++, 0, { ...step, id: step.id ?? newId() })
    this.changed = true
  }
  /** Gives a step other parameters; it keeps its name. */
  replace(k: number, step: NewStep): void {
    const { id, name } = this.query.steps[k]!
    this.query.steps[k] = { ...step, id, ...(name && { name }) }
    this.changed = true
  }
  /** Removes steps; the selection stays on the step it is on, or goes to the one before the removed ones. */
  remove(k: number, count = 1): void {
    this.query.steps.splice(k, count)
    if (this.cur > k) this.cur = Math.max(k, this.cur - count)
    this.changed = true
  }
  /** Moves a step up (-1) or down (1) and selects it. */
  move(k: number, by: -1 | 1): void {
    const { steps } = this.query
    const [step] = steps.splice(k, 1)
    if (step) steps.splice(k + by, 0, step)
    this.cur = k + by + 1
    this.changed = true
  }
  rename(k: number, name: string): void {
    const step = this.query.steps[k]
    if (!step) return
    step.name = name
    this.changed = true
  }

  /** Gives columns a type: in the selected step if that changes types and has no name of its own, else in a new one. */
  setTypes(names: readonly string[], type: ColumnType): void {
    const { steps } = this.query
    const at = this.cur - 1
    const step = steps[at]
    const cols = Object.fromEntries(names.map(name => [name, type]))
    if (step?.type === 'changeType' && !step.name) {
      steps[at] = withTypes(step, cols)
      this.changed = true
    } else this.add({ type: 'changeType', cols })
  }
}
