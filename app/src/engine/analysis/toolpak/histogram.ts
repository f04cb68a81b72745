// Counts numbers into bins. A bin holds the numbers up to its edge and above the next smaller edge.
import { round15 } from '../../core/index.ts'
import { type DataShape, type InputData, variable, variableOrBlock } from './inputs.ts'
import { bad, Out } from './out.ts'

export interface HistogramOptions extends DataShape {
  /** Adds a second table with the largest bins first. */
  pareto?: boolean
  cumulative?: boolean
  chart?: boolean
}

/** Evenly spaced edges from the smallest number to the largest. */
function evenEdges(values: readonly number[]): number[] {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (const x of values) {
    if (x < low) low = x
    if (x > high) high = x
  }
  if (low === high) return [low]
  const k = Math.max(1, Math.floor(Math.sqrt(values.length)))
  const edges = Array.from({ length: k }, (_, i) => (i === 0 ? low : round15(low + (high - low) * (i / k))))
  return [...edges, high]
}

/** How many values each edge collects, and at the end how many are above all of them. */
function countInto(edges: readonly number[], values: readonly number[]): number[] {
  const counts = edges.map(() => 0)
  const order = edges.map((_, i) => i).sort((i, j) => edges[i]! - edges[j]! || i - j)
  const sorted = Float64Array.from(order, i => round15(edges[i]!))
  let more = 0
  for (const value of values) {
    const x = round15(value)
    let from = 0
    let to = sorted.length
    while (from < to) {
      const middle = (from + to) >> 1
      if (sorted[middle]! < x) from = middle + 1
      else to = middle
    }
    if (from === sorted.length) more++
    else counts[order[from]!]!++
  }
  return [...counts, more]
}

export function histogram(data: InputData, binData: InputData | null, options: HistogramOptions): Out {
  const { values, format } = variableOrBlock(data, options)
  if (values.length === 0) bad('Input range contains no numbers.')
  const bins = binData && variable(binData, { labels: options.labels ?? false }, 'Bin')
  if (bins?.values.length === 0) bad('Bin range contains no numbers.')
  const edges = bins ? bins.values : evenEdges(values)
  const counts = countInto(edges, values)
  const items = counts.map((count, i) => ({ label: edges[i] ?? 'More', count }))

  const out = new Out()
  const width = options.cumulative ? 3 : 2
  const write = (c: number, list: typeof items): void => {
    out.row(0, c, [bins?.label ?? 'Bin', 'Frequency', options.cumulative ? 'Cumulative %' : undefined])
    let running = 0
    list.forEach(({ label, count }, i) => {
      running += count
      out.row(1 + i, c, [label, count])
      if (typeof label === 'number') out.like(1 + i, c, format)
      if (!options.cumulative) return
      out.set(1 + i, c + 2, running / values.length)
      out.pct(1 + i, c + 2)
    })
    out.table(0, c, list.length, c + width - 1)
  }
  write(0, items)
  // "More" is the last item, so a stable sort leaves it behind its equals.
  if (options.pareto)
    write(
      width,
      items.toSorted((a, b) => b.count - a.count),
    )
  if (options.chart) {
    const binCol = options.pareto ? width : 0
    const cumCol = options.cumulative ? binCol + 2 : null
    out.charts.push({ kind: 'histogram', rows: items.length, binCol, freqCol: binCol + 1, cumCol })
  }
  return out
}
