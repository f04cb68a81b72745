// What others see of the data model at work: its tables with their calculated columns, and the values of measures.
import type { Measure } from './record.ts'

/** Dates are numbers; null and the empty text are blank. */
export type DaxValue = number | string | boolean | null

/** A table of the model: the columns of its sheet table, then the calculated ones. */
export interface ModelTable {
  /** As its sheet writes it. */
  readonly name: string
  readonly size: number
  readonly cols: readonly string[]
  /** Number format of each column. */
  readonly fmts: readonly string[]
  /** Names of the calculated columns. */
  readonly calc: readonly string[]
  /** The place of a column by its name in any letter case; -1 when there is none. */
  col(name: string): number
  /** The values of a column, one for each row. Errors of cells are blank. */
  values(at: number): readonly DaxValue[]
}

/** The data model with the values that its tables have now. `modelFor` gives it; ask again after any change. */
export interface Evaluator {
  /** The tables that exist, in the order of the model. */
  readonly names: readonly string[]
  table(name: string): ModelTable | null
  measure(name: string): Measure | null
  /** The value of a measure for all the data. Throws a `DaxError` with a sentence for the user. */
  measureValue(name: string): DaxValue
  /** The value of a formula for all the data; throws like `measureValue`. */
  formulaValue(text: string): DaxValue
}
