// Lays a chart out: title and legend take their room, the chart's type fills the rest.

import { isColor } from '../../core/colors.ts'
import type { Chart, ChartType } from '../records.ts'
import { layBarsAndLines, signOf } from './bars-and-lines.ts'
import { layBoxes } from './box-chart.ts'
import { CLEAR } from './checked.ts'
import type { ChartData, SeriesData } from './data.ts'
import {
  addAxisTitles,
  addLegend,
  addTitle,
  besideAxisTitles,
  innerRoom,
  type LegendEntry,
  type Sketch,
} from './frame.ts'
import { layFunnel } from './funnel.ts'
import { layHistogram } from './histogram.ts'
import { paletteOn, visibleOn } from './palettes.ts'
import { layPie, pieEntries } from './pie.ts'
import { layRadar } from './radar.ts'
import { layScatter } from './scatter.ts'
import { type Box, LIGHT, type Look, type Measure, type Scene, TEXT } from './scene.ts'
import { laySunburst } from './sunburst.ts'
import { layTreemap, treeEntries } from './treemap.ts'
import { trendEntries } from './trend-lines.ts'
import { layWaterfall, waterfallEntries } from './waterfall.ts'

interface Kind {
  lay(sketch: Sketch, data: ChartData, room: Box): Box
  /** Names of the series when absent. */
  entries?(data: ChartData, look: Look): LegendEntry[]
  /** Has axes that can have titles. */
  hasAxes?: boolean
}

const PIE: Kind = { lay: layPie, entries: pieEntries }
const SERIES: Kind = { lay: layBarsAndLines, hasAxes: true }
const HISTOGRAM: Kind = { lay: layHistogram, hasAxes: true }

const KINDS: Readonly<Record<ChartType, Kind>> = {
  column: SERIES,
  bar: SERIES,
  line: SERIES,
  area: SERIES,
  combo: SERIES,
  pie: PIE,
  doughnut: PIE,
  scatter: { lay: layScatter, hasAxes: true },
  radar: { lay: layRadar },
  histogram: HISTOGRAM,
  pareto: HISTOGRAM,
  box: { lay: layBoxes, hasAxes: true },
  waterfall: { lay: layWaterfall, entries: waterfallEntries, hasAxes: true },
  funnel: { lay: layFunnel },
  treemap: { lay: layTreemap, entries: treeEntries },
  sunburst: { lay: laySunburst, entries: treeEntries },
}

/** Types that show one series only. */
const SINGLE: readonly ChartType[] = ['histogram', 'pareto', 'funnel']

/** Whether a type has axes, and so can have titles beside them. */
export const hasAxes = (type: ChartType): boolean => KINDS[type].hasAxes === true

function signFor(data: ChartData, series: SeriesData): LegendEntry['sign'] {
  const { type, sub } = data.chart
  if (type === 'scatter') return sub !== 'lines' ? 'dot' : data.chart.markers ? 'marked' : 'line'
  if (type === 'radar') return sub === 'filled' ? 'box' : sub === 'plain' ? 'line' : 'marked'
  if (series.kind === 'line' && series.lineWidth === 0) return 'dot'
  return type === 'box' ? 'box' : signOf(data, series)
}

function seriesEntries(data: ChartData, look: Look): LegendEntry[] {
  const { chart } = data
  const shown = SINGLE.includes(chart.type) ? data.series.slice(0, 1) : data.series
  const entries = shown
    .filter(({ isUnlisted }) => !isUnlisted)
    .map(
      (series): LegendEntry => ({
        text: series.name,
        color: series.color,
        sign: signFor(data, series),
        dash: series.dash,
        shape: series.marker.shape,
        outline: series.outline,
        of: { kind: 'legend', series: series.place },
      }),
    )
  return [...entries, ...trendEntries(data, look)]
}

/** The data in colours that show on a background. */
function coloredFor(data: ChartData, background: string): ChartData {
  const { chart } = data
  const colors = paletteOn(background, chart.colors)
  const shown = (color: string): string =>
    color === CLEAR ? color : (colors[chart.colors.indexOf(color)] ?? visibleOn(background, color))
  return {
    ...data,
    chart: {
      ...chart,
      colors,
      sliceColors: slices => chart.sliceColors(slices).map(shown),
      up: shown(chart.up),
      down: shown(chart.down),
      total: shown(chart.total),
    },
    series: data.series.map(series => ({ ...series, color: shown(series.color) })),
  }
}

/** The colours around the points of a chart: those that its record names, else the usual ones. */
export function lookOf({ background, textColor }: Chart, look: Look): Look {
  const text = isColor(textColor) ? { text: textColor, title: textColor } : {}
  return isColor(background) || isColor(textColor)
    ? { ...look, ...text, ...(isColor(background) && { area: background }) }
    : look
}

const EMPTY = 'This chart has no numbers to show.'

/** Everything that a chart of a size in pixels at 100% zoom consists of. */
export function layOutChart(read: ChartData, w: number, h: number, measure: Measure, look: Look = LIGHT): Scene {
  const sketch: Sketch = { marks: [], measure, look }
  const data = coloredFor(read, read.chart.plotFill ?? look.area)
  const { chart } = data
  const kind = KINDS[chart.type]
  let room = addTitle(sketch, data, innerRoom(w, h))
  const hasNumbers = data.series.some(({ values }) => values.some(value => !Number.isNaN(value)))
  if (!hasNumbers) {
    const x = room.x + room.w / 2
    const y = room.y + room.h / 2
    sketch.marks.push({ t: 'text', text: EMPTY, x, y, size: TEXT, color: look.text, align: 'center' })
    return { w, h, marks: sketch.marks, plot: room }
  }
  room = addLegend(sketch, (kind.entries ?? seriesEntries)(data, look), chart.legend, room)
  const inner = kind.hasAxes ? besideAxisTitles(data, room) : room
  const behind = sketch.marks.length
  const plot = kind.lay(sketch, data, inner)
  if (chart.plotFill && kind.hasAxes) sketch.marks.splice(behind, 0, { t: 'box', ...plot, fill: chart.plotFill })
  if (kind.hasAxes) addAxisTitles(sketch, data, room, plot)
  return { w, h, marks: sketch.marks, plot, ...(chart.isClear && { isClear: true }) }
}
