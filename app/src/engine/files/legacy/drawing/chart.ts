// Charts of .xls files: a stream of records inside that of their sheet. Each record adds to the series, label or
// group of series that was begun last.
import type {
  Chart,
  ChartErrorBars,
  ChartSeries,
  ChartTrend,
  ChartType,
  LegendPlace,
  OwnValues,
} from '../../../drawing/records.ts'
import { textOn } from '../../../styles/readable.ts'
import type { ReadChart } from '../../package/drawing/chart-read.ts'
import { type NamedRef, parseRef } from '../../package/drawing/chart-references.ts'
import { type Fields, RecordWalk } from '../records.ts'
import { AXIS_RECORDS, AxesReader, axesOf } from './chart-axes.ts'
import { joinedBars, readErrorBars, readTrend } from './chart-helpers.ts'
import { LABELS, LOOKS, type Look, lookOfSeries, looksOf } from './chart-looks.ts'

const ONE_TYPE = 'Combination charts were opened as one chart type.'
const BUBBLES = 'Bubble charts were opened as scatter charts.'
const FLAT = 'Some chart types (3-D, surface, pie of pie) were opened as the nearest flat chart.'

const SHAPES = 'Shapes inside charts of this .xls file were left out.'
const NO_VALUES = 'Some series of charts were left out: their values are no cells, and the file has not saved them.'

interface Series {
  name: NamedRef | { text: string } | null
  cat: NamedRef | null
  val: NamedRef | null
  /** How many values it had. */
  count: number
  group: number
  /** Of its line, and of the areas that it fills. */
  lineColor?: string
  fillColor?: string
  /** Its areas aren't filled: others seem to float over it. */
  isClear?: boolean
  hasFormat?: boolean
  look: Look
  /** A trend line or error bars of another series, which has this number, from 1. */
  owner: number
  /** The values and names that it showed when the file was saved, for want of cells. */
  saved: { val: OwnValues['values']; cat: OwnValues['values'] }
  trend?: ChartTrend
  errorBars?: ChartErrorBars
}
interface Label {
  text: string
  ref: NamedRef | null
  /** It was deleted, but stayed in the file. */
  isDeleted: boolean
}
interface Group {
  index: number
  type: ChartType
  sub: string
  isSecondary: boolean
  /** Bubbles have none, though they have a format for lines: that of their edges. */
  mayHaveLines: boolean
  look: Look
}

class ChartReader {
  readonly series: Series[] = []
  readonly groups: Group[] = []
  readonly pointColors: string[] = []
  readonly axes = new AxesReader()
  title: Chart['title'] = null
  titles: { value?: string | NamedRef; category?: string | NamedRef } = {}
  legend: LegendPlace = 'none'
  /** What the chart says besides its series. */
  readonly own: Pick<Chart, 'gap' | 'hiddenCells' | 'background'> = {}
  /** The colour that was chosen for texts. */
  textColor: string | undefined
  /** Whether the frame around everything is read. */
  isFrame = false
  /** What the last record began, and what is read now. */
  part: Series | Label | null = null
  group = 0
  /** The point that is formatted; -1 for the whole series, null for neither. */
  point: number | null = null
  /** The look that the format adds to. */
  look: Look | null = null
  /** What the saved values that are read now belong to; null for something else. */
  saved: keyof Series['saved'] | null = null
  readonly warn: (sentence: string) => void
  private readonly decode: (tokens: Uint8Array) => string

  constructor(decode: (tokens: Uint8Array) => string, warn: (sentence: string) => void) {
    this.decode = decode
    this.warn = warn
  }

  get lastSeries(): Series | null {
    return this.part && 'group' in this.part ? this.part : null
  }
  /** Whether a format is not that of a single point. */
  get isWhole(): boolean {
    return this.point === WHOLE || !this.lastSeries
  }
  get label(): Label | null {
    return this.part && 'ref' in this.part ? this.part : null
  }

  reference(tokens: Uint8Array): NamedRef | null {
    try {
      return tokens.length > 0 ? parseRef(this.decode(tokens)) : null
    } catch {
      return null
    }
  }

  addGroup(type: ChartType, sub: string, mayHaveLines = true): void {
    const isSecondary = this.axes.isSecond ?? this.group > 0
    this.groups.push({ index: this.group, type, sub, isSecondary, mayHaveLines, look: {} })
  }
}

/** Points that may be missing between two saved ones. */
const MOST_MISSING = 1000

/** A value that a series showed: its place, its series, and the value behind its cell format. */
function readSaved(fields: Fields, { saved, series }: ChartReader, value: (fields: Fields) => string | number): void {
  const at = fields.u16()
  const values = saved && series[fields.u16()]?.saved[saved]
  if (!values || at > values.length + MOST_MISSING) return
  while (values.length < at) values.push(null)
  values[at] = value(fields.skip(2))
}

const CELLS = 2
const DELETED = 0x40
const AUTOMATIC = 1

/** Where a name, values or categories come from. */
function readSource(fields: Fields, chart: ChartReader): void {
  const role = fields.u8()
  const kind = fields.u8()
  const tokens = fields.skip(4).take(fields.u16())
  const ref = kind === CELLS ? chart.reference(tokens) : null
  const { lastSeries, label } = chart
  if (lastSeries && role === 0) lastSeries.name = ref
  else if (lastSeries && role === 1) lastSeries.val = ref
  else if (lastSeries && role === 2) lastSeries.cat = ref
  else if (label && role === 0) label.ref = ref
}

function readText(fields: Fields, { lastSeries, label }: ChartReader): void {
  const text = fields.skip(2).text(1)
  if (lastSeries) lastSeries.name ??= { text }
  else if (label) label.text = text
}

function beginLabel(fields: Fields, chart: ChartReader): void {
  chart.part = { text: '', ref: null, isDeleted: false }
  chart.look = null
  if (fields.left < 26) return
  const color = `#${fields.skip(4).take(3).toHex()}`
  const flags = fields.skip(17).u16()
  chart.part.isDeleted = (flags & DELETED) !== 0
  if (!(flags & AUTOMATIC)) chart.textColor ??= color
}

const TITLE = 1
const VALUE_AXIS = 2
const CATEGORY_AXIS = 3

function readTitle(fields: Fields, chart: ChartReader): void {
  const { label } = chart
  if (!label || label.isDeleted) return
  const own = (usual: string): string | NamedRef =>
    label.ref ? { ...label.ref, shown: label.text || usual } : label.text || usual
  const place = fields.u16()
  if (place === TITLE) chart.title = own('auto')
  else if (place === VALUE_AXIS) chart.titles.value ??= own('Axis Title')
  else if (place === CATEGORY_AXIS) chart.titles.category ??= own('Axis Title')
}

const stackedSub = (flags: number, usual: string): string => (flags & 2 ? 'percent' : flags & 1 ? 'stacked' : usual)

/** Room between groups of bars, in hundredths of a bar. */
const USUAL_GAP = 150
const LEGENDS: readonly LegendPlace[] = ['bottom', 'right', 'top', 'right', 'left']

/** Where a colour is followed by what it is for, in records of formats. */
const BEHIND_COLOR = { lineColor: 1, fillColor: 5, markerColor: 5 }
/** The kind of a line or of a fill that doesn't show. */
const NOTHING = { lineColor: 5, fillColor: 0, markerColor: 0 }

/** A colour of a whole series or of a single point; one that the program chose has a flag. */
function readColor(fields: Fields, chart: ChartReader, name: keyof typeof NOTHING): void {
  const { point, lastSeries, isFrame } = chart
  if (!isFrame && (point === null || !lastSeries)) return
  const color = `#${fields.take(3).toHex()}`
  const kind = fields.skip(BEHIND_COLOR[name]).u16()
  const isAutomatic = (fields.skip(name === 'lineColor' ? 2 : 0).u16() & 1) === 1
  if (isAutomatic) return
  const isSeen = kind !== NOTHING[name]
  if (point === null || !lastSeries) {
    if (name === 'fillColor' && !(isSeen && color === '#ffffff')) chart.own.background = isSeen ? color : null
    return
  }
  if (point === WHOLE && !isSeen) lastSeries.isClear ||= name === 'fillColor'
  else if (point === WHOLE) lastSeries[name === 'fillColor' ? name : 'lineColor'] ??= color
  else if (chart.series.length === 1 && name === 'fillColor' && isSeen && point < MOST_COLORS)
    chart.pointColors[point] = color
}
const WHOLE = 0xffff
const MOST_COLORS = 5000

const SAVED: readonly (keyof Series['saved'] | undefined)[] = [undefined, 'val', 'cat']

type Reader = (fields: Fields, chart: ChartReader) => void

/** Each record: what it adds to the chart. */
const RECORDS: ReadonlyMap<number, Reader> = new Map<number, Reader>([
  [
    0x1003,
    (fields, chart) => {
      const count = fields.left < 8 ? 0 : fields.skip(6).u16()
      const saved = { val: [], cat: [] }
      const series: Series = { name: null, cat: null, val: null, count, group: 0, look: {}, owner: 0, saved }
      chart.series.push(series)
      chart.part = series
      chart.point = null
    },
  ],
  [0x005d, (_, chart) => chart.warn(SHAPES)],
  [0x1051, readSource],
  [0x100d, readText],
  [
    0x1045,
    (fields, { lastSeries }) => {
      if (lastSeries) lastSeries.group = fields.u16()
    },
  ],
  [
    0x104a,
    (fields, { lastSeries }) => {
      if (lastSeries) lastSeries.owner = fields.u16()
    },
  ],
  [
    0x104b,
    (fields, { lastSeries }) => {
      if (lastSeries) lastSeries.trend = readTrend(fields)
    },
  ],
  [
    0x105b,
    (fields, { lastSeries }) => {
      if (lastSeries) lastSeries.errorBars = readErrorBars(fields, lastSeries.val)
    },
  ],
  // The format of a series or of a group, up to its end.
  [
    0x1006,
    (fields, chart) => {
      chart.point = fields.u16()
      const { lastSeries, groups } = chart
      chart.look = (lastSeries ?? groups.at(-1))?.look ?? null
      // Series have lines until a format takes them away.
      if (lastSeries) lastSeries.hasFormat = true
    },
  ],
  [
    0x1032,
    (_, chart) => {
      chart.isFrame = chart.series.length === 0
    },
  ],
  [
    0x1044,
    (fields, { own }) => {
      if (!(fields.u16() & 2)) own.hiddenCells = true
    },
  ],
  [
    0x1034,
    (_, chart) => {
      chart.isFrame = false
      chart.point = null
      chart.look = null
    },
  ],
  [0x1007, (fields, chart) => readColor(fields, chart, 'lineColor')],
  [0x1009, (fields, chart) => readColor(fields, chart, 'markerColor')],
  [0x100a, (fields, chart) => readColor(fields, chart, 'fillColor')],
  // Titles: a label, and what it belongs to.
  [0x1025, beginLabel],
  [0x1027, readTitle],
  [
    0x1015,
    (fields, chart) => {
      chart.legend = fields.left < 17 ? 'right' : (LEGENDS[fields.skip(16).u8()] ?? 'right')
    },
  ],
  // Groups of series that are drawn in one way.
  [
    0x1014,
    (fields, chart) => {
      chart.group = fields.left < 20 ? chart.groups.length : fields.skip(18).u16()
      chart.part = null
    },
  ],
  [
    0x1017,
    (fields, chart) => {
      const gap = fields.skip(2).u16()
      const flags = fields.u16()
      if (gap !== USUAL_GAP) chart.own.gap = gap / 100
      chart.addGroup(flags & 1 ? 'bar' : 'column', stackedSub(flags >> 1, 'clustered'))
    },
  ],
  [0x1018, (fields, chart) => chart.addGroup('line', stackedSub(fields.u16(), 'markers'))],
  [0x101a, (fields, chart) => chart.addGroup('area', stackedSub(fields.u16(), 'plain'))],
  [0x1019, (fields, chart) => chart.addGroup(fields.skip(2).u16() > 0 ? 'doughnut' : 'pie', 'plain')],
  [
    0x101b,
    (fields, chart) => {
      const hasBubbles = fields.left >= 6 && (fields.skip(4).u16() & 1) === 1
      if (hasBubbles) chart.warn(BUBBLES)
      chart.addGroup('scatter', 'plain', !hasBubbles)
    },
  ],
  [0x103e, (_, chart) => chart.addGroup('radar', 'plain')],
  [0x1040, (_, chart) => chart.addGroup('radar', 'filled')],
  [
    0x103f,
    (_, chart) => {
      chart.warn(FLAT)
      chart.addGroup('area', 'plain')
    },
  ],
  [
    0x1061,
    (_, chart) => {
      chart.warn(FLAT)
      chart.addGroup('pie', 'plain')
    },
  ],
  [0x103a, (_, chart) => chart.warn(FLAT)],
  // What the chart showed when it was saved: first whether numbers or names follow, then those of all series.
  [
    0x1065,
    (fields, chart) => {
      chart.saved = SAVED[fields.u16()] ?? null
    },
  ],
  [0x0203, (fields, chart) => readSaved(fields, chart, own => own.f64())],
  [0x0204, (fields, chart) => readSaved(fields, chart, own => own.text())],
])

const COMBINED: ReadonlyMap<ChartType, ChartSeries['kind']> = new Map([
  ['column', 'column'],
  ['bar', 'column'],
  ['line', 'line'],
  ['area', 'area'],
])
const AS_LINES: ReadonlySet<ChartType> = new Set(['line', 'scatter', 'radar'])

const groupOf = ({ groups }: ChartReader, own: Series): Group =>
  groups.find(({ index }) => index === own.group) ?? groups[0]!

const withSaved = (ref: NamedRef | null, values: OwnValues['values']): NamedRef | null =>
  ref && (values.length > 0 ? { ...ref, saved: { values } } : ref)

/** `helpers` are the trend lines and error bars of a series. */
function seriesOf(chart: ChartReader, own: Series, isCombo: boolean, helpers: readonly Series[] = []): ChartSeries {
  const group = groupOf(chart, own)
  const isLine = AS_LINES.has(group.type)
  const color = isLine ? own.lineColor : own.fillColor
  const { name, saved } = own
  // Cells of other workbooks, and those that are gone, leave what they showed.
  const [cat, val] = [withSaved(own.cat, saved.cat), withSaved(own.val, saved.val)]
  const trends = helpers.flatMap(({ trend, name }): ChartTrend[] =>
    trend ? [{ ...trend, ...(name && 'text' in name && { name: name.text }) }] : [],
  )
  const errorBars = joinedBars(helpers.flatMap(({ errorBars }) => errorBars ?? []))
  return {
    name,
    cat,
    val,
    ...(!cat && saved.cat.length > 0 && { ownCat: { values: saved.cat } }),
    ...(!val && { ownVal: { values: saved.val } }),
    ...(trends.length > 0 && { trends }),
    ...(errorBars.length > 0 && { errorBars }),
    ...(color && { color }),
    ...(!isLine && own.isClear && { clear: true }),
    ...(isCombo && { kind: COMBINED.get(group.type)!, ...(group.isSecondary && { axis: 'secondary' as const }) }),
  }
}

function built(chart: ChartReader): ReadChart | null {
  const { groups, titles, pointColors } = chart
  const [first] = groups
  const isShown = ({ val, saved }: Series): boolean => val !== null || saved.val.length > 0
  if (chart.series.some(one => !isShown(one) && one.owner === 0 && one.count > 0)) chart.warn(NO_VALUES)
  const own = chart.series.filter(one => isShown(one) && one.owner === 0)
  if (!first || own.length === 0) return null
  const isCombo = groups.length > 1 && groups.every(({ type }) => COMBINED.has(type))
  if (groups.length > 1 && !isCombo) chart.warn(ONE_TYPE)
  const helpers = Map.groupBy(chart.series, ({ owner }) => chart.series[owner - 1])
  const looks = own.map((one): Look => {
    const { look, mayHaveLines } = groupOf(chart, one)
    return { line: one.hasFormat === true, ...look, ...one.look, ...(!mayHaveLines && { line: false }) }
  })
  const { sub, ...shown } = looksOf(first, looks)
  const series = own.map((one, i) => ({
    ...seriesOf(chart, one, isCombo, helpers.get(one)),
    ...lookOfSeries(looks[i]!, AS_LINES.has(groupOf(chart, one).type), shown.dataLabels),
  }))
  const hasSecond = series.some(({ axis }) => axis === 'secondary')
  const [x, y] = first.type === 'bar' ? [titles.value, titles.category] : [titles.category, titles.value]
  // Over a white chart the usual grey of texts reads well.
  const { background } = chart.own
  const textColor = background === undefined ? undefined : (chart.textColor ?? (background && textOn(background)))
  const isRound = /^(?:pie|doughnut)$/.test(first.type)
  const bars = groups.find(({ type }) => type === 'column' || type === 'bar')?.sub
  return {
    type: isCombo ? 'combo' : first.type,
    sub: isCombo ? (hasSecond ? 'colLineSec' : series[0]!.kind === 'area' ? 'areaCol' : 'colLine') : sub,
    series,
    title: chart.title,
    // Labels have no names here: without a legend the parts of a pie would have no names.
    legend: chart.legend === 'none' && isRound && looks.some(({ hasNames }) => hasNames) ? 'right' : chart.legend,
    ...shown,
    ...chart.own,
    ...(isCombo && (bars === 'stacked' || bars === 'percent') && { stacked: bars }),
    ...(textColor && { textColor }),
    palette: 'lagoon',
    ...((x || y) && { axisTitles: { ...(x && { x }), ...(y && { y }) } }),
    ...(isRound && pointColors.length > 0 && { pointColors: Array.from(pointColors) }),
    ...axesOf(chart.axes, first.type === 'bar'),
  }
}

const START = 0x0809
const END = 0x000a

/**
 * Reads the chart whose records begin at a place of the stream; null for one that shows no cells. `decode` gives the
 * text of a reference, `warn` is told what was changed.
 */
export function readChartStream(
  stream: Uint8Array,
  start: number,
  decode: (tokens: Uint8Array) => string,
  warn: (sentence: string) => void,
): ReadChart | null {
  const chart = new ChartReader(decode, warn)
  const walk = new RecordWalk(stream, start)
  walk.step()
  for (let depth = 1; depth > 0 && walk.step(); ) {
    if (walk.type === START) depth++
    else if (walk.type === END) depth--
    else if (depth === 1) {
      RECORDS.get(walk.type)?.(walk.fields(), chart)
      AXIS_RECORDS.get(walk.type)?.(walk.fields(), chart.axes)
      if (chart.look && (chart.isWhole || walk.type === LABELS)) LOOKS.get(walk.type)?.(walk.fields(), chart.look)
    }
  }
  return built(chart)
}
