// Parts of a chart under the mouse: the resting pointer is told what a point means, and a click on a selected chart
// selects the part that Delete and Format then mean.
import { type Part, partAt, pointName } from '../../../engine/drawing/chart/index.ts'
import { inBox, type Mark, type Scene } from '../../../engine/drawing/chart/scene.ts'
import type { Chart } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import type { Box, Point } from '../../sheet/grid/index.ts'
import { SheetTip } from '../../sheet/hover/tip.ts'
import { showMenu } from '../../widgets/index.ts'
import { say } from '../../widgets/spoken.ts'
import { chartFont } from './paint-marks.ts'
import { laidOutOnSheet } from './screen.ts'

const ACCENT = '#e8772e'
/** Points that get a handle when their series is selected. */
const MOST_HANDLES = 40
const HANDLE = 6

const state: {
  /** The selected part of the selected chart. */
  chartPart: Part | null
  /** The part under the mouse. */
  hoveredPart: Part | null
  chartTip: SheetTip | null
} = { chartPart: null, hoveredPart: null, chartTip: null }

/** The part of a chart at a point of the canvas. */
function partUnder(app: App, chart: Chart, { x, y }: Point): Part | null {
  const { grid, sheet } = app
  const box = grid.chartRect(chart)
  return partAt(laidOutOnSheet(app, chart, sheet).scene, (x - box.x) / grid.z, (y - box.y) / grid.z)
}

/** What a click selects: points only where they can have a colour of their own. */
function selectable(chart: Chart, part: Part | null): Part | null {
  if (!part || part.kind === 'plot') return null
  const { kind, series = 0, point } = part
  if (kind === 'trend') return { kind, series, ...(point !== undefined && { point }) }
  if (kind === 'errors') return { kind, series }
  if (kind !== 'series') return { kind }
  const hasColors = chart.type === 'pie' || chart.type === 'doughnut' || chart.type === 'waterfall'
  return { kind: 'series', series, ...(hasColors && point !== undefined && { point }) }
}

/** What parts are called. */
export const PART_NAMES: Readonly<Record<Part['kind'], string>> = {
  title: 'chart title',
  xTitle: 'axis title',
  yTitle: 'axis title',
  categoryAxis: 'axis',
  valueAxis: 'axis',
  secondAxis: 'axis',
  legend: 'legend',
  labels: 'data labels',
  series: 'series',
  trend: 'trendline',
  errors: 'error bars',
  plot: 'chart',
}

/** Which of its axes a part of a chart is; bars lie, so their axes are changed over. */
function axisInWords({ type }: Chart, kind: Part['kind']): string | undefined {
  if (kind === 'secondAxis') return 'secondary axis'
  if (kind !== 'categoryAxis' && kind !== 'valueAxis') return
  return (kind === 'valueAxis') === (type === 'bar') ? 'horizontal axis' : 'vertical axis'
}

/** A chart or a part of it in words: what it is, and what stands there. */
function inWords(app: App, chart: Chart, part: Part | null): string {
  const { scene, data } = laidOutOnSheet(app, chart, app.sheet)
  const { kind } = part ?? { kind: 'title' }
  const name = part && pointName(data, part)
  const texts = kind === 'title' || kind === 'xTitle' || kind === 'yTitle' ? scene.marks : []
  const written = texts.flatMap(mark => (mark.t === 'text' && mark.of?.kind === kind ? mark.text : []))
  const words = [
    part ? (axisInWords(chart, kind) ?? PART_NAMES[kind]) : (chart.name ?? 'Chart'),
    name?.heading,
    name?.text,
    written.join(' '),
  ]
  return words.filter(Boolean).join(', ')
}
/** Has screen readers say what is selected of the selected chart. */
export function sayChart(app: App): void {
  const chart = app.findChart(app.selChart)
  // Without a page it can't be heard, and nothing to measure texts with.
  if (chart && 'OffscreenCanvas' in globalThis) say(app, inWords(app, chart, app.chartPart))
}

const isSame = (a: Part, b: Part): boolean => a.kind === b.kind && a.series === b.series && a.point === b.point

/** The parts of a chart that can be selected, as they come from the top. */
function partsOf(chart: Chart, scene: Scene): Part[] {
  const found: Part[] = []
  for (const { of } of scene.marks) {
    const part = selectable(chart, of ?? null)
    if (part && !found.some(other => isSame(other, part))) found.push(part)
  }
  return found
}

const isMeant = ({ of }: Mark, { kind, series, point }: Part): boolean =>
  of?.kind === kind &&
  (series === undefined || of.series === series) &&
  (point === undefined || of.point === undefined || of.point === point)

export const parts = {
  ...state,

  /** The mouse has left all charts. */
  chartLeft(this: App): void {
    this.hoveredPart = null
    this.chartTip?.hide()
  },
  /** The mouse rests on a chart. */
  chartHovered(this: App, chart: Chart, point: Point): void {
    this.hoveredPart = partUnder(this, chart, point)
    const name = this.hoveredPart && pointName(laidOutOnSheet(this, chart, this.sheet).data, this.hoveredPart)
    if (!name) {
      this.chartTip?.hide()
      return
    }
    if (!this.chartTip) {
      this.chartTip = new SheetTip(this)
      for (const leaves of ['mouseleave', 'wheel']) {
        this.grid.canvas.addEventListener(leaves, () => this.chartTip?.hide(), { passive: true })
      }
    }
    this.chartTip.show(name.heading, name.text)
    const { box } = this.chartTip
    this.chartTip.place(point.x + 14, point.y + 16, {
      left: point.x - 10 - box.offsetWidth,
      top: point.y - 10 - box.offsetHeight,
    })
  },
  /** Selects the part under the mouse, for the menu that opens there. */
  pickHoveredPart(this: App, chart: Chart): void {
    this.chartPart = selectable(chart, this.hoveredPart)
    this.chartTip?.hide()
    this.grid.invalidate()
  },
  /** Selects the next part of the selected chart, or the one before; after the last one the whole chart. */
  selectNextPart(this: App, step: 1 | -1): void {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    const all = [null, ...partsOf(chart, laidOutOnSheet(this, chart, this.sheet).scene)]
    const now = this.chartPart
    const at = all.findIndex(part => (now && part ? isSame(now, part) : now === part))
    this.chartPart = all.at((at + step) % all.length) ?? null
    this.grid.invalidate()
    sayChart(this)
  },
  /** Opens the menu of the selected chart, for those who use the keyboard. */
  openChartMenu(this: App): void {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    this.hoveredPart = this.chartPart
    const { x, y } = this.grid.chartRect(chart)
    const canvas = this.grid.canvas.getBoundingClientRect()
    showMenu(this.chartMenuItems('more', chart), canvas.x + x + 40, canvas.y + y + 40)
  },
  /** A press on a chart: one that was selected before has the pressed part selected. */
  chartPressed(this: App, chart: Chart, point: Point, wasSelected: boolean): void {
    this.chartTip?.hide()
    this.chartPart = wasSelected ? selectable(chart, partUnder(this, chart, point)) : null
    this.grid.invalidate()
  },
}

/** Marks the selected part on the canvas: frames around texts and bars, handles on the points of lines. */
export function markPart(
  context: CanvasRenderingContext2D,
  scene: Scene,
  part: Part,
  box: Box,
  scale: number,
  family: string,
): void {
  const handles: [number, number][] = []
  context.save()
  context.strokeStyle = ACCENT
  context.lineWidth = 1.5
  context.setLineDash([])
  for (const mark of scene.marks) {
    if (!isMeant(mark, part)) continue
    switch (mark.t) {
      case 'text': {
        context.font = chartFont(family, mark.size * scale)
        const w = context.measureText(mark.text).width + 8
        const h = mark.size * 1.5 * scale
        const x = mark.align === 'left' ? -4 : mark.align === 'right' ? 4 - w : -w / 2
        context.save()
        context.translate(box.x + mark.x * scale, box.y + mark.y * scale)
        context.rotate(((mark.turn ?? 0) * Math.PI) / 180)
        context.strokeRect(x, -h / 2, w, h)
        context.restore()
        break
      }
      case 'box': {
        const { x, y, w, h } = mark
        if (w * scale < 2 * HANDLE || h * scale < 2 * HANDLE) handles.push([x + w / 2, y + h / 2])
        else handles.push([x, y], [x + w, y], [x + w, y + h], [x, y + h])
        break
      }
      case 'slice': {
        const angle = (mark.from + mark.to) / 2
        for (const radius of [mark.inner, mark.outer]) {
          if (radius === 0) continue
          handles.push([mark.x + Math.sin(angle) * radius, mark.y - Math.cos(angle) * radius])
        }
        if (mark.inner === 0) handles.push([mark.x, mark.y])
        break
      }
      case 'path':
      case 'dots': {
        const step = 2 * Math.max(1, Math.ceil(mark.points.length / 2 / MOST_HANDLES))
        for (let i = 0; i < mark.points.length; i += step) {
          const [x, y] = [mark.points[i]!, mark.points[i + 1]!]
          if (!mark.within || inBox(mark.within, x, y, 1)) handles.push([x, y])
        }
        break
      }
    }
  }
  context.fillStyle = '#ffffff'
  for (const [px, py] of handles) {
    const x = box.x + px * scale - HANDLE / 2
    const y = box.y + py * scale - HANDLE / 2
    if (Number.isNaN(x) || Number.isNaN(y)) continue
    context.fillRect(x, y, HANDLE, HANDLE)
    context.strokeRect(x, y, HANDLE, HANDLE)
  }
  context.restore()
}
