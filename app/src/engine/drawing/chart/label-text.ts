// What the labels of points say: mostly the value or the share of a pie, in files also names.
import { formatValue } from '../../format/index.ts'
import type { ChartLabelText, ChartSeries, LabelPart } from '../records.ts'
import { valueText } from './axis-numbers.ts'
import { isObject } from './checked-references.ts'
import type { SeriesData } from './data.ts'

const PARTS: readonly unknown[] = ['series', 'category', 'value', 'percent'] satisfies LabelPart[]
const isPart = (part: unknown): part is LabelPart => PARTS.includes(part)

/** The labels of a series with every field usable. */
export interface LabelRules {
  /** Null: the value or the share, as its chart says. */
  readonly parts: readonly LabelPart[] | null
  readonly separator: string
  readonly format: string | null
  readonly place: 'end' | 'middle' | null
  /** Whether points have labels, and the single ones that differ. */
  readonly areShown: boolean
  readonly ofPoints: readonly (boolean | string | null | undefined)[]
}

export function labelRules({ labels, labelText, pointLabels }: ChartSeries): LabelRules {
  const { parts, separator, format, place }: ChartLabelText = isObject(labelText) ? labelText : {}
  const known = Array.isArray(parts) ? parts.filter(isPart) : []
  return {
    parts: known.length > 0 ? known : null,
    separator: typeof separator === 'string' ? separator : ', ',
    format: typeof format === 'string' && format !== '' ? format : null,
    place: place === 'end' || place === 'middle' ? place : null,
    areShown: labels !== false,
    ofPoints: Array.isArray(pointLabels) ? pointLabels : [],
  }
}

const shareText = (share: number, format: string | null): string =>
  formatValue(share, format?.includes('%') ? format : share < 0.01 ? '0.0%' : '0%').text

/** The label of a point, empty where it has none; `share` is its part of a pie. */
export function labelText(series: SeriesData, i: number, usual: LabelPart = 'value', share = Number.NaN): string {
  const { parts, separator, format, areShown, ofPoints } = series.labels
  const own = ofPoints[i] ?? areShown
  if (typeof own === 'string') return own
  if (!own) return ''
  const say: Readonly<Record<LabelPart, () => string>> = {
    series: () => series.name,
    category: () => series.categories.text(i),
    value: () => valueText(series.values[i]!, format ?? series.format),
    percent: () => (Number.isNaN(share) ? '' : shareText(share, format)),
  }
  const texts = (parts ?? [usual]).map(part => say[part]())
  return texts.filter(text => text !== '').join(separator)
}
