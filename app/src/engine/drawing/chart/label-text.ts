// What the labels of points say: mostly the value or the share of a pie, in files also names.
import { formatValue, isDateFormat } from '../../format/index.ts'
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

const UNITS = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const
const DIGITS = /\d[\d.,]*/

/** A number in a few digits, with what its format writes around it: "$128K" for $128,400. */
export function shortText(value: number, format: string | undefined): string {
  const text = valueText(value, format)
  const size = Math.abs(value)
  const isPlain = DIGITS.test(text) && !text.includes('%') && !isDateFormat(format) && !/[/:e]/i.test(text)
  if (!isPlain || text.replace(DIGITS, '').match(DIGITS)) return text
  const rounded = (number: number): string => (number < 9.95 ? String(Number(number.toFixed(1))) : number.toFixed(0))
  // What rounds to a whole unit is written as one: 999,600 is 1M.
  const [unit, sign] = UNITS.find(([unit]) => size >= unit * 0.9995) ?? [1, '']
  const short = text.replace(DIGITS, rounded(size / unit) + sign)
  return short.length < text.length ? short : text
}

/** Part of a whole whose areas must have room for their amounts, or none has one. */
const MOSTLY = 0.5

/** The amounts of areas, empty where they have no room. All are rounded if that gives more of them room. */
export function amountsIn<T extends { readonly value: number }>(
  areas: readonly T[],
  format: string | undefined,
  fits: (area: T, amount: string) => boolean,
): (area: T) => string {
  const [full, short] = [valueText, shortText].map(write => (area: T) => write(area.value, format)) as [Say<T>, Say<T>]
  const say = areas.some(area => !fits(area, full(area)) && fits(area, short(area))) ? short : full
  const sum = (some: readonly T[]): number => some.reduce((total, { value }) => total + value, 0)
  const withRoom = areas.filter(area => fits(area, say(area)))
  if (sum(withRoom) < sum(areas) * MOSTLY) return () => ''
  const shown = new Set(withRoom)
  return area => (shown.has(area) ? say(area) : '')
}
type Say<T> = (area: T) => string

/** What the label of a point says, and the same with its number in a few digits. */
export interface LabelTexts {
  readonly text: string
  readonly short: string
}

/** The label of a point, empty where it has none; `share` is its part of a pie. */
export function labelTexts(series: SeriesData, i: number, usual: LabelPart = 'value', share = Number.NaN): LabelTexts {
  const { parts, separator, format, areShown, ofPoints } = series.labels
  const own = ofPoints[series.placeOf(i)] ?? areShown
  if (typeof own === 'string') return { text: own, short: own }
  if (!own) return { text: '', short: '' }
  const say = (write: typeof valueText): string => {
    const texts: Readonly<Record<LabelPart, () => string>> = {
      series: () => series.name,
      category: () => series.categories.text(i),
      value: () => write(series.values[i]!, format ?? series.format),
      percent: () => (Number.isNaN(share) ? '' : shareText(share, format)),
    }
    const said = (parts ?? [usual]).map(part => texts[part]())
    return said.filter(text => text !== '').join(separator)
  }
  return { text: say(valueText), short: say(shortText) }
}

export const labelText = (...point: Parameters<typeof labelTexts>): string => labelTexts(...point).text
