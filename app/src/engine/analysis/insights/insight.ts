// What Analyze Data finds and answers: a sentence, a small chart, and what can be inserted for it.

import type { PivotSpec } from './pivot-spec.ts'
import type { Pair } from './statistics.ts'

/** The small chart of a card. */
export interface CardChart {
  type: 'bar' | 'pie' | 'line' | 'column' | 'scatter' | 'stacked'
  labels: readonly string[]
  values: readonly number[]
  /** Places of what the sentence names. */
  highlight?: readonly number[]
  fmt?: string
  /** Only of "scatter". */
  points?: readonly Pair[]
  /** Only of "stacked": one value for each label. */
  series?: readonly { name: string; values: readonly number[] }[]
}

/** What a card puts into the workbook: a pivot table with its chart, or a chart of columns of the source. */
export type InsertSpec =
  | { as: 'pivot'; spec: PivotSpec; chart?: 'pie' | 'bar' | 'line' | 'stacked'; name?: string }
  | { as: 'scatter'; x: number; y: number }
  | { as: 'column'; value: number; label: number | null }

export interface Insight {
  /** Its kind and the places of its columns. */
  id: string
  kind: 'majority' | 'rank' | 'low' | 'trend' | 'peak' | 'time' | 'correlation' | 'outlier' | 'count' | 'breakdown'
  score: number
  title: string
  sub: string
  chart: CardChart
  insert: InsertSpec | null
}
