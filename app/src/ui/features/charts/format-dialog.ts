// The Format Chart dialog: how a chart looks on one tab, which cells it shows on the other.
import {
  legendOf,
  PALETTES,
  type Part,
  paletteColors,
  pivotOf,
  shadeOf,
  VARIANTS,
  variantLabel,
  variantOf,
} from '../../../engine/drawing/chart/index.ts'
import { DEFAULT_PALETTE } from '../../../engine/drawing/chart/palettes.ts'
import type { Chart, ChartSeries, LegendPlace } from '../../../engine/drawing/records.ts'
import {
  changeColor,
  changeLabels,
  changePalette,
  changeSeries,
  changeType,
  runsByRows,
  seriesFromRanges,
} from '../../../engine/edit/charts/index.ts'
import type { SheetRef } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  type ColorField,
  chk,
  colorField,
  complain,
  Dialogs,
  field,
  fields,
  inp,
  num,
  refPicker,
  remark,
  sel,
  stack,
  tabs,
  textIn,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { tellLeftOut } from './editing.ts'
import { blocksIn, sourceText } from './source-text.ts'
import { refText, setTitle, titleComplaint, titleIn, titleOfPart } from './titles.ts'

const LEGENDS: readonly (readonly [LegendPlace, string])[] = [
  ['right', 'Right'],
  ['bottom', 'Bottom'],
  ['top', 'Top'],
  ['left', 'Left'],
  ['none', 'None'],
]
const NO_RANGE = 'The chart data range is not a range of cells, for example A1:D6.'
const NOT_TOGETHER =
  'These ranges share neither their rows nor their columns. Only scatter charts show such ranges together.'
/** Sides of a chart in pixels. */
const WIDTH = { min: 80, max: 4000 }
const HEIGHT = { min: 60, max: 4000 }

const isPie = ({ type }: Chart): boolean => type === 'pie' || type === 'doughnut'

function nameText(app: App, { name }: ChartSeries): string {
  if (!name) return '(no name)'
  return 'text' in name && typeof name.text === 'string' ? name.text : refText(app, name as SheetRef)
}

/** A list that has the focus first when the part of the chart that it is about was selected. */
const first = (part: Part | null, ...kinds: Part['kind'][]): { autofocus?: true } =>
  part && kinds.includes(part.kind) ? { autofocus: true } : {}

/** Types beside line charts whose lines can have markers. */
const HAS_LINES: readonly Chart['type'][] = ['combo', 'scatter']

interface Look {
  readonly pane: HTMLElement
  /** Whether the titles can be used; the user is told when one can't. */
  check(): boolean
  apply(chart: Chart): void
}

function lookPane(app: App, chart: Chart, part: Part | null): Look {
  const own = variantOf(chart)
  // A kind that only files can make stays as it is until another one is picked.
  const kinds = VARIANTS.map(([, , label], i) => [i, label] as const)
  const type = sel(own ? kinds : [['own', variantLabel(chart)], ...kinds], own ? VARIANTS.indexOf(own) : 'own')
  const text = titleOfPart(app, chart, 'title')
  const title = sel(
    [
      ['auto', 'Automatic'],
      ['custom', 'Custom'],
      ['none', 'None'],
    ],
    chart.title === 'auto' ? 'auto' : text ? 'custom' : 'none',
  )
  const titleText = inp(text, { 'aria-label': 'Title text', ...first(part, 'title') })
  titleText.addEventListener('input', () => {
    title.value = 'custom'
  })
  const legend = sel(LEGENDS, legendOf(chart), first(part, 'legend'))
  const { dataLabels } = chart
  const labels = sel(
    [
      ['off', 'Off'],
      ['on', 'On (values)'],
      ['pct', 'Percent (pie)'],
    ],
    !dataLabels ? 'off' : dataLabels !== 'value' && isPie(chart) ? 'pct' : 'on',
    first(part, 'labels'),
  )
  const known = chart.palette === 'theme' || Object.hasOwn(PALETTES, chart.palette ?? '')
  const palettes = Object.keys(PALETTES).map(key => [key, key[0]!.toUpperCase() + key.slice(1)] as const)
  const palette = sel([['theme', 'Theme'], ...palettes], known ? chart.palette : DEFAULT_PALETTE)
  const across = inp(titleOfPart(app, chart, 'xTitle'), first(part, 'xTitle'))
  const up = inp(titleOfPart(app, chart, 'yTitle'), first(part, 'yTitle'))
  const [markersLabel, markers] = chk('Show markers on lines', chart.markers !== false)
  const width = num(chart.w, { ...WIDTH, 'aria-label': 'Width' })
  const height = num(chart.h, { ...HEIGHT, 'aria-label': 'Height' })
  const pane = fields(
    field('Chart type:', type),
    field('Title:', title, titleText),
    field('Legend:', legend),
    field('Data labels:', labels),
    field('Colors:', palette),
    field('Horizontal axis title:', across),
    field('Vertical axis title:', up),
    markersLabel,
    field('Size (px):', width, '×', height),
  )
  const startType = type.value
  const startLabels = labels.value
  const startPalette = palette.value
  const sizeOf = (box: HTMLInputElement, before: number, { min, max }: typeof WIDTH): number =>
    Math.min(max, Math.max(min, Math.round(Number(box.value)) || before))
  const titles = [titleText, across, up]
  return {
    pane,
    check: () =>
      titles.every(box => {
        const complaint = titleComplaint(app, textIn(box))
        return complaint === null || complain(box, complaint)
      }),
    apply(found) {
      const variant = VARIANTS[Number(type.value)]
      if (type.value !== startType && variant) changeType(found, variant[0], variant[1], app.sheet)
      if (found.type === 'line') found.markers = markers.checked && found.sub !== 'stacked' && found.sub !== 'percent'
      else if (markers.checked || !HAS_LINES.includes(found.type)) delete found.markers
      else found.markers = false
      found.title =
        title.value === 'none'
          ? null
          : title.value === 'auto'
            ? 'auto'
            : titleIn(app, textIn(titleText)) || 'Chart Title'
      found.legend = LEGENDS.find(([place]) => place === legend.value)?.[0] ?? 'bottom'
      if (labels.value !== startLabels) {
        changeLabels(found, labels.value === 'off' ? false : labels.value === 'on' ? 'value' : true)
      }
      if (palette.value !== startPalette) changePalette(found, palette.value)
      setTitle(found, 'xTitle', titleIn(app, textIn(across)) ?? '')
      setTitle(found, 'yTitle', titleIn(app, textIn(up)) ?? '')
      found.w = sizeOf(width, found.w, WIDTH)
      found.h = sizeOf(height, found.h, HEIGHT)
    },
  }
}

interface Data {
  readonly pane: HTMLElement
  /** Whether the range can be used; the user is told when it can't. */
  check(): boolean
  apply(chart: Chart, app: App): void
}

function dataPane(app: App, chart: Chart, part: Part | null): Data {
  const before = sourceText(app, chart)
  const [picker, box] = refPicker(app, before)
  const startRows = runsByRows(chart)
  const orientation = sel(
    [
      ['cols', 'Columns'],
      ['rows', 'Rows'],
    ],
    startRows ? 'rows' : 'cols',
  )
  const colors: (ColorField | null)[] = []
  const automatic = paletteColors(chart.palette, app.wb.theme)
  const lines = chart.series.map((series, i) => {
    const labels = series.cat ? `, labels ${refText(app, series.cat)}` : ''
    const text = `Series ${i + 1}: ${nameText(app, series)} — values ${refText(app, series.val)}${labels}`
    // The points of a pie have the colours, not its series.
    const color = isPie(chart)
      ? null
      : colorField(series.color, undefined, undefined, automatic[shadeOf(series, i) % automatic.length])
    colors.push(color)
    if (color && part?.kind === 'series' && part.series === i) color.element.setAttribute('autofocus', '')
    color?.element.setAttribute('aria-label', `Color of series ${i + 1}`)
    return el('div', { class: 'seriesLine' }, el('span', null, text), color?.element)
  })
  const pivot = pivotOf(app.wb, chart)
  const source = pivot
    ? [remark(`This chart shows the PivotTable "${pivot.name}". Change what it shows there.`)]
    : [
        fields(field('Chart data range:', picker), field('Series in:', orientation)),
        remark('Change the range and click OK to chart different cells. The series below come from the current range.'),
      ]
  const pane = stack(...source, el('div', { class: 'seriesList' }, lines))
  const plain = (text: string): string => text.trim().replaceAll('$', '')
  // The same cells may have got another column meanwhile: who names them once more wants all of them.
  let isNamedAgain = false
  box.addEventListener('input', () => {
    isNamedAgain = Boolean(chart.range)
  })
  const isNew = (): boolean => box.value.trim() !== '' && (isNamedAgain || plain(box.value) !== plain(before))
  const check = (): boolean => {
    const target = isNew() ? blocksIn(app, box.value) : null
    if (!target) return !isNew() || complain(box, NO_RANGE)
    return seriesFromRanges(target.sheet, target.blocks, { type: chart.type }) !== null || complain(box, NOT_TOGETHER)
  }
  return {
    pane,
    check,
    apply(found) {
      const byRows = orientation.value === 'rows'
      const target = isNew() || byRows !== startRows ? blocksIn(app, box.value) : null
      if (!target) {
        for (const [i, color] of colors.entries()) {
          const { color: own = null } = chart.series[i] ?? {}
          if (color && color.value !== own) changeColor(found, app.sheet, { kind: 'series', series: i }, color.value)
        }
        return
      }
      const { sheet, blocks } = target
      const s = sheet === app.sheet ? null : sheet.uid
      const made = seriesFromRanges(sheet, blocks, { byRows, type: found.type, sub: found.sub })
      if (!made) return
      const { series } = made
      for (const one of series) for (const ref of [one.name, one.cat, one.val]) if (ref && 'r1' in ref) ref.s = s
      changeSeries(found, app.sheet, series, byRows !== startRows)
      const [block] = blocks
      found.range = block && blocks.length === 1 ? { s, r1: block.r1, c1: block.c1, r2: block.r2, c2: block.c2 } : null
      tellLeftOut(made)
    },
  }
}

const operations = {
  /** Changes the selected chart: its look, or on the "data" tab the cells that it shows. */
  async formatChart(this: Dialogs, tab: 'chart' | 'data' = 'chart'): Promise<void> {
    const { app } = this
    const chart = app.findChart(app.selChart)
    if (!chart || app.drawingsLocked([chart])) return
    const part = app.chartPart
    const look = lookPane(app, chart, part)
    const data = dataPane(app, chart, part)
    const starts = tab === 'data' || (part?.kind === 'series' && !isPie(chart)) ? 'Data' : 'Chart'
    const body = tabs(
      [
        ['Chart', look.pane],
        ['Data', data.pane],
      ],
      starts,
    )
    if (!(await this.form('Format Chart', body, { width: 520, check: () => look.check() && data.check() }))) return
    app.chartAct('Format Chart', found => {
      data.apply(found, app)
      look.apply(found)
    })
  },
}
type ChartDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends ChartDialogs {}
}

export function installChartDialogs(): void {
  extend(Dialogs, operations)
}
