// The menus of a chart: its type, its elements, its colours, and all of them on the right mouse button.
import {
  type AxisName,
  axesOf,
  CHART_TITLE,
  type ChartData,
  CX_TYPES,
  hasAxes,
  hasAxisRules,
  hasSecondAxis,
  labelsOf,
  legendOf,
  PALETTES,
  type Part,
  paletteColors,
  readChart,
  titleOf,
  VARIANTS,
  variantOf,
} from '../../../engine/drawing/chart/index.ts'
import { DEFAULT_PALETTE } from '../../../engine/drawing/chart/palettes.ts'
import type { Chart, ChartType, LegendPlace } from '../../../engine/drawing/records.ts'
import {
  AXIS_PARTS,
  automaticColor,
  changeColor,
  changePalette,
  changeType,
  isAxisPart,
  showAxis,
  switchTotal,
  totalsOf,
} from '../../../engine/edit/charts/index.ts'
import type { App } from '../../app.ts'
import { PLACEMENTS } from '../../sheet/anchors.ts'
import { type MenuItem, paletteNode, toast } from '../../widgets/index.ts'
import { call, dialog } from '../../window/calls.ts'
import type { Offer } from '../../window/commands.ts'
import { offered } from '../../window/menus.ts'
import { errorBarMenu } from './error-bars.ts'
import { PART_NAMES } from './pointed-parts.ts'
import { laidOutOnSheet } from './screen.ts'
import { newAxisTitles, setTitle, type TitlePart, titleComplaint, titleIn, titleOfPart } from './titles.ts'
import { trendMenu } from './trends.ts'

/** Icons of the chart types, and of those sub-types that look different. */
const CHART_ICONS: Readonly<Partial<Record<string, string>>> = {
  column: 'chartCol',
  'column stacked': 'chartColStacked',
  'column percent': 'chartColPercent',
  bar: 'chartBar',
  'bar stacked': 'chartBarStacked',
  'bar percent': 'chartBarPercent',
  line: 'chartLine',
  area: 'chartArea',
  pie: 'chartPie',
  doughnut: 'chartDoughnut',
  scatter: 'chartScatter',
  combo: 'chartCombo',
  histogram: 'chartHist',
  pareto: 'chartPareto',
  box: 'chartBox',
  waterfall: 'chartWaterfall',
  funnel: 'chartFunnel',
  radar: 'chartRadar',
  treemap: 'chartTreemap',
  sunburst: 'chartSunburst',
}
export const chartIcon = (type: ChartType, sub = ''): string =>
  CHART_ICONS[`${type} ${sub}`] ?? CHART_ICONS[type] ?? 'chartCol'

const LEGENDS: readonly (readonly [place: LegendPlace, label: string])[] = [
  ['right', 'Right'],
  ['bottom', 'Bottom'],
  ['top', 'Top'],
  ['left', 'Left'],
  ['none', 'None'],
]

const isPie = ({ type }: Chart): boolean => type === 'pie' || type === 'doughnut'

function typeEntries(app: App, chart: Chart): MenuItem[] {
  const own = variantOf(chart)
  return VARIANTS.map(variant => {
    const [type, sub, label] = variant
    const run = (): void => app.chartAct('Change Chart Type', found => changeType(found, type, sub, app.sheet))
    return { label, icon: chartIcon(type, sub), ...(variant === own && { checked: true }), run }
  })
}

/** A palette's name with a strip of its colours. */
const strip = (label: string, colors: readonly string[]): string =>
  `<span class="paletteStrip">${colors.map(color => `<i style="background:${color}"></i>`).join('')}</span>${label}`

const capitalised = (word: string): string => word[0]!.toUpperCase() + word.slice(1)

function colorEntries(app: App, chart: Chart): MenuItem[] {
  const chosen = chart.palette ?? DEFAULT_PALETTE
  const entry = (key: string, label: string, count: number): MenuItem => ({
    html: strip(label, paletteColors(key, app.wb.theme).slice(0, count)),
    checked: chosen === key,
    run: () => app.chartAct('Change Colors', found => changePalette(found, key)),
  })
  return [
    { header: 'Colors' },
    entry('theme', 'Theme colors', 6),
    ...Object.entries(PALETTES).map(([key, colors]) => entry(key, capitalised(key), colors.length)),
  ]
}

/** The axes of a chart that can be changed. */
function axesIn({ type, series }: Chart): { axis: AxisName; label: string }[] {
  if (!hasAxisRules(type) || type === 'radar') return []
  const isFlat = type === 'bar'
  const axes = [
    [isFlat ? 'value' : 'category', 'Horizontal'],
    [isFlat ? 'category' : 'value', 'Vertical'],
    ['second', 'Secondary Vertical'],
  ] as const
  return (hasSecondAxis({ type, series }) ? axes : axes.slice(0, 2)).map(([axis, label]) => ({ axis, label }))
}

const axisEntries = (app: App, chart: Chart): MenuItem[] =>
  axesIn(chart).map(({ axis, label }) => {
    const { hidden } = axesOf(chart)[axis]
    return { label, checked: !hidden, run: () => app.chartAct('Axes', found => showAxis(found, axis, hidden)) }
  })

/** Trend lines or error bars: of the series that was clicked or is the only one, or else of each by its name. */
function linesOf(app: App, chart: Chart, { series }: ChartData, menuOf: typeof trendMenu): MenuItem[] {
  const picked = app.chartPart?.series ?? (series.length > 1 ? undefined : 0)
  const [entry] = menuOf(app, chart, picked ?? 0)
  if (!entry) return []
  const ofEach = series.flatMap(({ name }, place) =>
    menuOf(app, chart, place).map(({ sub = [] }) => ({ label: name, sub })),
  )
  return [picked === undefined ? { ...entry, sub: ofEach } : entry]
}

/** The dialogs of a chart's axes. */
const axisDialogs = (app: App, chart: Chart): MenuItem[] =>
  axesIn(chart).map(({ axis, label }) => ({
    label: `${label} Axis...`,
    run: () => void app.dialogs.formatAxis(axis),
  }))

/** Says which series of the selected chart are without labels because there is no room for them. */
function tellUnlabeled(app: App): void {
  const chart = app.findChart(app.selChart)
  if (!chart || labelsOf(chart) === 'none') return
  const { data, scene } = laidOutOnSheet(app, chart, app.sheet)
  const labeled = new Set(scene.marks.flatMap(({ of }) => (of?.kind === 'labels' ? (of.series ?? []) : [])))
  const without = data.series.filter(({ place }) => !labeled.has(place)).map(({ name }) => name)
  // Types that show one series write their numbers where it has room.
  if (!hasAxes(chart.type) || CX_TYPES.includes(chart.type) || without.length === 0) return
  const names = without.length > 3 ? `${without.length} series` : without.join(', ')
  const whose = labeled.size === 0 ? '' : ` of ${names}`
  toast(`There is no room for the numbers${whose}. They show when the chart is larger.`, 6000)
}

function elementEntries(app: App, chart: Chart): MenuItem[] {
  const change =
    (label: string, fn: (found: Chart) => void): (() => void) =>
    () =>
      app.chartAct(label, fn)
  const { axisTitles } = chart
  const data = readChart(chart, app.sheet, app.wb.theme)
  const hasTitle = titleOf(data) !== null
  const hasOwn = titleOf({ ...data, chart: { ...data.chart, autoTitle: true } }) !== null
  const hasLabels = labelsOf(chart) !== 'none'
  const legend = legendOf(chart)
  const entries: MenuItem[] = [
    {
      label: 'Chart Title',
      checked: hasTitle,
      run: () => {
        app.chartAct('Chart Title', found => {
          found.title = hasTitle ? null : hasOwn ? 'auto' : CHART_TITLE
        })
        // What is typed next is meant for a new one.
        app.chartPart = hasTitle ? null : { kind: 'title' }
      },
    },
  ]
  const axes = axisEntries(app, chart)
  if (axes.length > 0) entries.push({ label: 'Axes', sub: axes })
  if (!isPie(chart) && hasAxes(chart.type)) {
    entries.push({
      label: 'Axis Titles',
      checked: Boolean(axisTitles),
      run: change('Axis Titles', found => {
        found.axisTitles = axisTitles ? null : newAxisTitles(app, found)
      }),
    })
  }
  entries.push(
    {
      label: 'Data Labels',
      checked: hasLabels,
      run: () => {
        app.chartAct('Data Labels', found => {
          found.dataLabels = !hasLabels
        })
        tellUnlabeled(app)
      },
    },
    {
      label: 'Legend',
      sub: LEGENDS.map(([place, label]) => ({
        label,
        checked: legend === place,
        run: change('Legend', found => {
          found.legend = place
        }),
      })),
    },
  )
  entries.push(...linesOf(app, chart, data, trendMenu), ...linesOf(app, chart, data, errorBarMenu))
  if (chart.type === 'line') {
    entries.push({
      label: 'Markers',
      checked: chart.markers !== false,
      run: change('Markers', found => {
        found.markers = chart.markers === false
      }),
    })
  }
  return entries
}

/** How a series is drawn, for a combination. */
function kindEntries(app: App, chart: Chart, place: number): Offer[] {
  const series = chart.series[place]
  if (chart.type !== 'combo' || !series) return []
  const change =
    (fn: (own: Chart['series'][number]) => void): (() => void) =>
    () =>
      app.chartAct('Format Series', found => {
        const own = found.series[place]
        if (own) fn(own)
      })
  const kinds = [
    ['column', 'Columns'],
    ['line', 'Line'],
    ['area', 'Area'],
  ] as const
  const drawn = series.kind ?? (place === 0 ? 'column' : 'line')
  return [
    {
      label: 'Draw Series As',
      sub: kinds.map(([kind, label]) => ({
        label,
        checked: drawn === kind,
        run: change(own => {
          own.kind = kind
        }),
      })),
    },
    {
      label: 'Secondary Axis',
      checked: series.axis === 'secondary',
      run: change(own => {
        if (own.axis === 'secondary') delete own.axis
        else own.axis = 'secondary'
      }),
    },
  ]
}

/** Asks for another text of the title or of an axis title. */
async function askForText(app: App, chart: Chart, part: TitlePart): Promise<void> {
  const name = inTitleCase(PART_NAMES[part])
  const check = (text: string): string | null => titleComplaint(app, text)
  const text = await app.dialogs.prompt(name, 'Text:', titleOfPart(app, chart, part), { check })
  const title = text === null ? null : titleIn(app, text)
  if (title !== null) app.chartAct(name, found => setTitle(found, part, title))
}

/** Whether a bar of a waterfall stands on the axis. */
function totalEntries(app: App, chart: Chart, point: number | undefined): Offer[] {
  if (chart.type !== 'waterfall' || point === undefined) return []
  const checked = totalsOf(chart, app.sheet).includes(point)
  const run = (): void => app.chartAct('Set as Total', found => switchTotal(found, app.sheet, point))
  return [{ label: 'Set as Total', checked, run }]
}

/** What can be done with the part that was clicked. */
function partEntries(app: App, chart: Chart, part: Part | null): Offer[] {
  const { kind } = part ?? {}
  if (kind === 'title' || kind === 'xTitle' || kind === 'yTitle') {
    return [{ label: 'Edit Text...', icon: 'textbox', run: () => void askForText(app, chart, kind) }, { sep: true }]
  }
  if (!part) return []
  if (kind && isAxisPart(kind)) {
    const run = (): void => void app.dialogs.formatAxis(AXIS_PARTS[kind])
    return [{ label: 'Format Axis...', icon: 'formatCells', run }, { sep: true }]
  }
  const { series = 0, point } = part
  if (kind === 'trend') return [...trendMenu(app, chart, series, point), { sep: true }]
  if (kind === 'errors') return [...errorBarMenu(app, chart, series), { sep: true }]
  if (kind !== 'series') return []
  const pick = (color: string | null): void =>
    app.chartAct('Series Color', found => changeColor(found, app.sheet, part, color))
  const automatic = automaticColor(chart, app.sheet, part)
  const label = point === undefined ? 'Series Color' : isPie(chart) ? 'Slice Color' : 'Bar Color'
  return [
    ...totalEntries(app, chart, point),
    {
      label,
      icon: 'fill',
      sub: () => [{ node: paletteNode(pick, { noneLabel: null, autoLabel: 'Automatic', automatic }) }],
    },
    ...kindEntries(app, chart, series),
    ...trendMenu(app, chart, series),
    ...errorBarMenu(app, chart, series),
    { sep: true },
  ]
}

const inTitleCase = (words: string): string => words.split(' ').map(capitalised).join(' ')

const placementEntries = (app: App, { placement = 'twoCell' }: Chart): MenuItem[] =>
  PLACEMENTS.map(([own, label]) => ({
    label,
    checked: placement === own,
    run: () =>
      app.chartAct('Placement', found => {
        found.placement = own
      }),
  }))

function allEntries(app: App, chart: Chart): MenuItem[] {
  const deleted = inTitleCase(PART_NAMES[app.chartPart?.kind ?? 'plot'])
  return offered(app, [
    { label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: call('copyChart', true) },
    { label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: call('copyChart') },
    { label: 'Copy as Picture', icon: 'picture', does: call('copyAsPicture') },
    app.chartClipFresh && { label: 'Paste', icon: 'paste', kbd: 'Ctrl+V', does: call('paste') },
    { sep: true },
    ...partEntries(app, chart, app.chartPart),
    { label: 'Change Chart Type', icon: chartIcon(chart.type, chart.sub), sub: typeEntries(app, chart) },
    { label: 'Chart Elements', icon: 'addChartPart', sub: elementEntries(app, chart) },
    { label: 'Colors', icon: 'fill', sub: colorEntries(app, chart) },
    { label: 'Select Data...', icon: 'chartData', does: dialog('formatChart', 'data') },
    { label: 'Format Chart...', icon: 'formatCells', kbd: 'Enter', does: dialog('formatChart') },
    { sep: true },
    { label: 'Bring to Front', icon: 'bringForward', does: call('zOrder', 'front') },
    { label: 'Send to Back', icon: 'sendBackward', does: call('zOrder', 'back') },
    { label: 'Placement', sub: placementEntries(app, chart) },
    { sep: true },
    { label: 'Edit Alt Text...', icon: 'accessibility', does: call('editChartAltText') },
    { label: 'Save as Picture...', icon: 'picture', does: call('saveChartPicture') },
    { label: `Delete ${deleted}`, icon: 'deleteCells', kbd: 'Del', does: call('deleteInChart') },
  ])
}

/** The menus of a chart by their kinds. */
const MENUS: { readonly [kind: string]: (app: App, chart: Chart) => MenuItem[] } = {
  type: typeEntries,
  style: colorEntries,
  elements: elementEntries,
  trendline: (app, chart) => linesOf(app, chart, readChart(chart, app.sheet, app.wb.theme), trendMenu),
  errorBars: (app, chart) => linesOf(app, chart, readChart(chart, app.sheet, app.wb.theme), errorBarMenu),
  axes: axisDialogs,
  axisTitles: (app, chart) => elementEntries(app, chart).filter(({ label }) => label === 'Axis Titles'),
}

export const menus = {
  /** The entries of one of a chart's menus, such as "type" or "elements", or "more" with all that can be done. */
  chartMenuItems(this: App, kind: string, chart: Chart): MenuItem[] {
    const entries = MENUS[kind]
    if (entries) return entries(this, chart)
    this.pickHoveredPart(chart)
    return allEntries(this, chart)
  },
}
