// How series are drawn: with lines, markers and labels or without. A series says it for itself, or else the group of
// series that it belongs to.
import type { Chart, ChartSeries } from '../../../drawing/records.ts'
import type { Fields } from '../records.ts'

/** What is missing was not said. */
export interface Look {
  line?: boolean
  markers?: boolean
  bends?: boolean
  labels?: Chart['dataLabels']
  /** The labels name the categories. */
  hasNames?: boolean
}

/** Labels of single points count for their whole series. */
export const LABELS = 0x100c

/** A line of this kind is none. */
const NO_LINE = 5

/** What the records of a format add to a look, by their numbers. */
export const LOOKS: ReadonlyMap<number, (fields: Fields, look: Look) => unknown> = new Map([
  [0x1007, (fields: Fields, look: Look) => (look.line = fields.skip(4).u16() !== NO_LINE)],
  [
    0x1009,
    (fields: Fields, look: Look) => {
      const kind = fields.skip(8).u16()
      look.markers = kind > 0 || (fields.u16() & 1) === 1
    },
  ],
  [0x105d, (fields: Fields, look: Look) => (look.bends = (fields.u16() & 1) === 1)],
  [
    LABELS,
    (fields: Fields, look: Look) => {
      const flags = fields.u16()
      if (flags & 0x14) look.hasNames = true
      if (flags & 7) look.labels = flags & 6 ? true : (look.labels ?? 'value')
      else look.labels ??= false
    },
  ],
])

/** What the looks of all series say of their chart. */
export function looksOf(
  { type, sub }: Pick<Chart, 'type'> & { sub: string },
  looks: readonly Look[],
): Pick<Chart, 'dataLabels' | 'markers'> & { sub: string } {
  const dataLabels = looks.reduce<Chart['dataLabels']>((all, { labels }) => (all === true ? all : labels || all), false)
  const hasMarkers = looks.some(({ markers }) => markers !== false)
  if (type === 'scatter' && looks.some(({ line }) => line)) {
    return { sub: 'lines', dataLabels, ...(!hasMarkers && { markers: false }) }
  }
  if (type === 'line' && sub === 'markers' && !hasMarkers) return { sub: 'plain', dataLabels, markers: false }
  return { sub, dataLabels }
}

/** What a look says of its series, in a chart with labels or without. */
export const lookOfSeries = (
  { bends, labels }: Look,
  isLine: boolean,
  dataLabels: Chart['dataLabels'],
): Pick<ChartSeries, 'smooth' | 'labels'> => ({
  ...(isLine && bends && { smooth: true }),
  ...(dataLabels && !labels && { labels: false }),
})
