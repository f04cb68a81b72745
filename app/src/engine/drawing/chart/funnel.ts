// Funnels: how much is left from stage to stage, as bars around one middle.
import { valueText } from './axis-numbers.ts'
import { namesBeside, writeBeside } from './category-labels.ts'
import type { ChartData } from './data.ts'
import type { Sketch } from './frame.ts'
import { shortText } from './label-text.ts'
import { textOver } from './palettes.ts'
import { placeLabels, type WantedLabel } from './point-labels.ts'
import { type Box, TEXT } from './scene.ts'
import { slotsOf } from './slots.ts'

/** Room between two bars, in widths of a bar. */
const GAP = 0.06

export function layFunnel(sketch: Sketch, data: ChartData, room: Box): Box {
  const { marks } = sketch
  const { chart, categories } = data
  const [series] = data.series
  if (!series) return room
  const { values, color, format, place } = series
  const slots = slotsOf({ ...categories, format: undefined }, values.length, true)
  const names = namesBeside(sketch, slots, room.h, room.w * 0.4)
  const plot: Box = { ...room, x: room.x + names.depth, w: Math.max(1, room.w - names.depth) }
  const most = values.reduce((high, value) => Math.max(high, Math.abs(value) || 0), 0) || 1
  const each = plot.h / slots.count
  const at = (slot: number): number => plot.y + (slot + 0.5) * each
  writeBeside(sketch, names, plot.x, at)
  const height = each / (1 + GAP)
  const middle = plot.x + plot.w / 2
  const labels: WantedLabel[] = []
  // Of bars thinner than a pixel one is drawn for each.
  const step = Math.max(1, Math.floor(1 / each))
  for (let i = 0; i < values.length; i += step) {
    const value = values[i]!
    if (Number.isNaN(value)) continue
    const w = (Math.abs(value) / most) * plot.w
    const box: Box = { x: middle - w / 2, y: at(i) - height / 2, w, h: height }
    marks.push({ t: 'box', ...box, fill: color, of: { kind: 'series', series: place, point: i } })
    if (chart.labels === 'none' || each < TEXT) continue
    labels.push({
      series: place,
      text: valueText(value, format),
      short: shortText(value, format),
      spots: size => [
        { x: middle, y: at(i), color: textOver(color), within: box },
        { x: middle + w / 2 + 5 + size.w / 2, y: at(i) },
      ],
    })
  }
  placeLabels(sketch, labels, { room })
  return plot
}
