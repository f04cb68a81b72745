// What a part of a chart is called: for the resting mouse, and for menus and undo.
import { valueText } from './axis-numbers.ts'
import type { ChartData } from './data.ts'
import type { Part } from './scene.ts'
import { partsOf } from './shares.ts'

export interface PointName {
  readonly heading: string
  readonly text: string
}

/** Names a point: its series, its category and what its cell shows. Null for parts that need no name. */
export function pointName({ chart, series, categories }: ChartData, part: Part): PointName | null {
  if (part.says !== undefined) return { heading: '', text: part.says }
  if (part.kind !== 'series' && part.kind !== 'errors') return null
  const own = series.find(({ place }) => place === part.series)
  if (!own) return null
  const { point } = part
  if (point === undefined || point < 0) return { heading: own.name, text: '' }
  const value = own.values[point] ?? Number.NaN
  const amount = Number.isNaN(value) ? '' : valueText(value, own.format)
  if (chart.type === 'scatter') {
    const x = own.categories.numbers()?.[point] ?? Number.NaN
    return {
      heading: own.name,
      text: `${valueText(Number.isNaN(x) ? point + 1 : x, own.categories.format)}, ${amount}`,
    }
  }
  const category = categories.text(point)
  if (chart.type !== 'pie' && chart.type !== 'doughnut') return { heading: own.name, text: `${category}: ${amount}` }
  const parts = partsOf(own)
  const whole = parts.reduce((sum, part) => sum + part, 0)
  const share = whole === 0 ? 0 : ((parts[point] ?? 0) / whole) * 100
  return { heading: category, text: `${amount} (${share.toFixed(share < 10 ? 1 : 0)}%)` }
}
