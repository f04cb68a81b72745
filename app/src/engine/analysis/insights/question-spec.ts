// What a question about a list asks, in the terms of the list.
import type { Scale } from './profile.ts'
import type { Aggregate } from './shown.ts'

/** Records that pass: those with a value, or of a year, a month or a month of a year. */
export interface QuestionFilter {
  field: string
  value?: string
  year?: number
  /** 1 to 12. */
  month?: number
}

/** What a question asks. */
export interface QuestionSpec {
  /** Name of the column that is summed up; null counts records. */
  measure: string | null
  agg: Aggregate
  /** The different values of `measure` are counted. */
  distinct?: boolean
  /** Name of the column that groups; null asks for one value. */
  by: string | null
  /** Only of dates. */
  scale: Scale | 'auto' | null
  /** Those of one column are alternatives. */
  filters: QuestionFilter[]
  /** How many groups are kept. */
  top: number | null
  order: 'asc' | 'desc' | null
  /** It asks which group is the highest or lowest. */
  which: boolean
  /** Words that were passed over. */
  unread?: string[]
}

export interface Unanswered {
  error: string
  need?: 'measure'
}
