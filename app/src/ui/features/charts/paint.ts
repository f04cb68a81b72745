// Charts on any canvas: the sheet, printed pages, pictures and thumbnails. A chart is read and laid out once,
// and again only when its record, its cells or the document theme have changed.
import { type ChartData, readChart } from '../../../engine/drawing/chart/data.ts'
import { layOutChart, lookOf } from '../../../engine/drawing/chart/layout.ts'
import { type Box, LIGHT, type Look, type Measure, type Scene } from '../../../engine/drawing/chart/scene.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { Theme } from '../../../engine/styles/themes.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import { chartFont, paintScene } from './paint-marks.ts'

export interface LaidOut {
  readonly data: ChartData
  readonly scene: Scene
  readonly look: Look
  /** Family of the texts. */
  readonly font: string
}
interface Kept extends LaidOut {
  readonly record: string
  readonly theme: Theme
}

/** Charts by sheet and id: undo puts other records in the place of those it brings back. */
const kept = new WeakMap<Sheet, Map<string, Kept>>()

/** At most this many deleted charts are kept, for undo. */
const MOST_GONE = 10

/** Widths remembered before they are forgotten. */
const MOST_WIDTHS = 5000
const widths = new Map<string, number>()
let ruler: PaintContext | undefined

/** Measures in a font at 100% zoom. */
const measureIn =
  (family: string): Measure =>
  (text, size) => {
    const key = `${size}|${family}|${text}`
    let width = widths.get(key)
    if (width !== undefined) return width
    ruler ??= new OffscreenCanvas(1, 1).getContext('2d')!
    ruler.font = chartFont(family, size)
    width = ruler.measureText(text).width
    if (widths.size >= MOST_WIDTHS) widths.clear()
    widths.set(key, width)
    return width
  }

/** Has every chart laid out again, after fonts were loaded. */
export function forgetCharts(): void {
  widths.clear()
  fontsLoaded++
}
let fontsLoaded = 0

/** What decides how a chart looks, besides its cells; its place and name don't. */
const recordKey = (chart: Chart, look: Look): string =>
  JSON.stringify({ ...chart, anchor: 0, z: 0, name: 0, alt: 0 }) + look.area + fontsLoaded

/** A chart of a sheet as it is now. The same object comes back as long as nothing about it has changed. */
export function laidOut(chart: Chart, sheet: Sheet, look: Look = LIGHT): LaidOut {
  look = lookOf(chart, look)
  const { theme } = sheet.wb
  let charts = kept.get(sheet)
  if (!charts) kept.set(sheet, (charts = new Map()))
  const record = recordKey(chart, look)
  const known = charts.get(chart.id)
  if (known?.record === record && known.theme === theme && known.data.isCurrent()) return known
  const font = theme.fonts.minor || 'Calibri'
  const data = readChart(chart, sheet, theme)
  const scene = layOutChart(data, chart.w, chart.h, measureIn(font), look)
  data.watch()
  const made = { record, theme, data, scene, look, font }
  if (charts.size > sheet.charts.length + MOST_GONE) {
    for (const id of charts.keys()) if (!sheet.charts.some(other => other.id === id)) charts.delete(id)
  }
  charts.set(chart.id, made)
  return made
}

/**
 * Paints a chart of a sheet. `box` is its place on the canvas, in the canvas's units; `scale` is how many of
 * these a pixel of the chart at 100% zoom takes.
 */
export function paintChart(context: PaintContext, chart: Chart, sheet: Sheet, box: Box, scale: number): void {
  const { scene, font, look } = laidOut(chart, sheet)
  paintScene(context, scene, look, font, box, scale)
}
